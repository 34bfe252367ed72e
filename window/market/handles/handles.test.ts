/*
 * Tests how callers outside the screen read and change the charts, and how their changes are taken
 * back. Requests go through the chart view, the layout check and the market screen handle; undo
 * goes through snapshots, where `before` is the state to return to and `left` is what the AI left
 * behind. What differs between `left` and the present is the user's own work and has to survive.
 * The stores are shared by the module, so they are reset after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AccountView } from "../../../shared/status.ts";
import { setKnownAccounts } from "../../account/hidden-numbers.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { hideDraw, lockAll } from "../../drawings/prefs.ts";
import { chooseLayout, followMainChart, savedWorkspaces, saveWorkspace, shownCharts } from "../charts/multi-chart.ts";
import { note } from "../messages.ts";
import { resetScreenStores } from "../screen-store.ts";
import { chosenSymbol, gotoRequest, setSymbol } from "../state.ts";
import { chartKindOf } from "../symbol-prefs.ts";
import { chartViewHandle, reportLoaded } from "./chart-view.ts";
import { requestedLayout } from "./layout-request.ts";
import { type MarketScreenHandle, marketScreenHandle } from "./market-screen.ts";
import { marketFor, registerChartView, registerMarketScreen, requireControl } from "./reach.ts";
import { restore, snapshot } from "./snapshot.ts";
import { takeBackCharts, takeBackList } from "./take-back.ts";
import { userTouches } from "./user-touches.ts";

/**
 * Drops a final m, so that XAUUSDm and XAUUSD name the same symbol.
 */
const baseName = (name: string) => name.replace(/m$/, "");
const view = chartViewHandle(baseName);

beforeEach(() => {
  fakeStorage();
  // Long after whatever was stopped in the tests before.
  vi.useFakeTimers({ now: Date.now() + 3_600_000 });
  // Without a report the chart would count as loading, and moves on the present candles would
  // wait.
  reportLoaded({ symbol: "XAUUSD", tf: "H1", brokerSymbol: "XAUUSDm" });
});
afterEach(() => {
  resetScreenStores();
  vi.useRealTimers();
});

test("while the user works the charts, and for four seconds after, no AI changes the screen; their own routine does", () => {
  userTouches.onWheelCapture();
  vi.advanceTimersByTime(3999);
  // At 3999 ms the refusal still holds; one millisecond later, at 4000, the same request passes.
  expect(() => requireControl({})).toThrow("the user is working the chart");
  requireControl({ by_user: true });
  vi.advanceTimersByTime(1);
  requireControl({});
});

test("a move that can't be made changes nothing, not even which chart is active", () => {
  chooseLayout("c(x,x)");
  expect(view.set({ chart: 2, timeframe: "X9" })).toMatch('unknown timeframe "X9"');
  // The timeframe is valid here, so the chart number alone is what refuses it.
  expect(view.set({ chart: 3, timeframe: "D1" })).toMatch("chart must be 1 to 2: 2 charts are shown");
  expect(shownCharts().active).toBe(0);
  expect(view.set({ chart: 2, timeframe: "D1", label: "AI Chat" })).toBeUndefined();
  expect(shownCharts()).toMatchObject({ active: 1, slots: [{ tf: "H1" }, { tf: "D1" }] });
  expect(note.get()?.text).toBe("AI Chat memindahkan chart ke XAUUSD D1.");
});

test.each([
  ["the window hears late that its account is the active one", ["demo", "real", "real"], true],
  ["its user goes to another while the screen opens", ["real", "real", "demo"], false],
])("a request for one account gets that one's charts alone: %s", async (_, [before, soon, later], gets) => {
  vi.stubGlobal("location", { hash: "#/otomasi" });
  setCurrentAccountKey(before);
  // Any other error also counts as true: just the refusal over the wrong account is told apart.
  const asked = marketFor({ op: "view_set", account: "real" }).then(
    () => true,
    (error: Error) => !error.message.includes('for account "real", while the app window shows "demo"'),
  );
  await vi.advanceTimersByTimeAsync(30);
  setCurrentAccountKey(soon);
  await vi.advanceTimersByTimeAsync(300);
  setCurrentAccountKey(later);
  // The screen registers 330 ms after the request, so the account changes twice while the request
  // still waits for it.
  const leaves = [registerMarketScreen({} as MarketScreenHandle), registerChartView(view)];
  await vi.advanceTimersByTimeAsync(3000);
  expect(await asked).toBe(gets);
  // Takes the registrations back, or later tests would find this screen.
  for (const leave of leaves) leave();
  setCurrentAccountKey(undefined);
});

test("a range is shown at once on the same candles, and on others when they have come", () => {
  view.set({ back_seconds: 86_400, by_user: true });
  // The spacing is the length of an H1 bar in seconds.
  expect(gotoRequest.get()).toMatchObject({ back: 86_400, spacing: 3600 });
  expect(note.get()).toBeNull();

  view.set({ symbol: "EURUSDm", from: 100, to: 200 });
  expect(view.get()).toMatchObject({ name: "EURUSD", symbol: undefined, loading: true });
  // The earlier move went back by seconds and had no `at`, so undefined here shows that the new
  // one hasn't been made.
  expect(gotoRequest.get()?.at).toBeUndefined();
  reportLoaded({ symbol: "EURUSD", tf: "H1", brokerSymbol: "EURUSDm" });
  expect(gotoRequest.get()).toMatchObject({ at: 100, to: 200 });
});

test.each([
  [{ charts: 17 }, "charts must be 1 to 16"],
  [{ charts: 11 }, "no layout has 11 charts; the counts are 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 16"],
  [{ charts: 1, slots: [{}, {}] }, "2 slots were given for 1 chart(s)"],
  [{ slots: [{}, { timeframe: "X9" }] }, 'chart 2: unknown or unavailable timeframe "X9"'],
  [{ charts: 2, active: 3 }, "active must be 1 to 2"],
  [{ sync: { zoom: true } }, 'unknown sync option "zoom"; the options are symbol, tf, cross, draw, time'],
])("the layout %j is refused", (request, refusal) => {
  // Each request passes the checks that come before the one it fails. The fourth, for instance,
  // gives two slots and no count, so two charts are assumed and its second timeframe is reached.
  expect(requestedLayout(shownCharts(), request, baseName)).toBe(refusal);
});

test("charts that are asked for by name don't follow the active one in that", () => {
  chooseLayout("c(x,x)");
  const synced = { ...shownCharts(), sync: { ...shownCharts().sync, symbol: true, tf: true } };
  const slots = [{ timeframe: "D1" }, { timeframe: "H4" }];
  // Chart 1 is active and gets D1, chart 2 gets H4, so timeframes can't stay synced. No symbol was
  // asked for, so that sync stays.
  expect(requestedLayout(synced, { slots }, baseName)).toMatchObject({ sync: { symbol: true, tf: false } });
  // Here the active chart alone is named, and nothing is asked that differs from it.
  expect(requestedLayout(synced, { slots: [{ timeframe: "D1" }] }, baseName)).toMatchObject({ sync: { tf: true } });
});

test("a whole way back also reaches what belonged to the symbol before", () => {
  const before = snapshot();
  chartKindOf("XAUUSD").set("line");
  setSymbol("EURUSD");
  // The chart kind is kept per symbol, so going back has to reach XAUUSD's even while EURUSD is
  // shown.
  expect(restore(before)).toBe(true);
  expect([chosenSymbol.get(), chartKindOf("XAUUSD").get()]).toEqual(["XAUUSD", "candles"]);
});

test("undo leaves the chart that the user changed since, and a layout of their own", () => {
  chooseLayout("c(x,x)");
  const before = shownCharts();
  const left = requestedLayout(
    before,
    { charts: 4, slots: [{ symbol: "EURUSDm" }, { timeframe: "d1" }], sync: { time: true } },
    baseName,
  );
  if (typeof left === "string") throw new Error(left);
  // The first two charts take what was asked and keep the rest; the third and fourth are filled in
  // by the new layout.
  expect(left.slots.map(({ symbol, tf }) => `${symbol} ${tf}`)).toEqual([
    "EURUSD H1",
    "XAUUSD D1",
    "XAUUSD M15",
    "XAUUSD H4",
  ]);

  // With nothing changed since, the whole earlier state returns.
  expect(takeBackCharts(before, left, left)).toEqual(before);
  // The user has changed chart 1 and gone to the fourth. Chart 1 keeps BTCUSD and chart 2 goes
  // back from D1, while the active chart is the earlier one, as the fourth is gone again.
  const now = { ...left, active: 3, slots: left.slots.with(0, { ...left.slots[0], symbol: "BTCUSD" }) };
  expect(takeBackCharts(before, left, now)).toEqual({ ...before, slots: [now.slots[0], before.slots[1]] });
  // A layout that differs from the one left is the user's, so its four charts stay and just the
  // sync returns.
  const own = { ...left, lay: "c(x,x,x,x)" };
  expect(takeBackCharts(before, left, own)).toEqual({ ...own, sync: before.sync });
});

test("a workspace that another account has is told with that account", () => {
  const accounts = ["demo", "real"].map((key) => ({ key, label: `My ${key}` }) as AccountView);
  setKnownAccounts(accounts);
  setCurrentAccountKey("real");
  saveWorkspace("Monday");
  setCurrentAccountKey("demo");
  const { openWorkspace } = marketScreenHandle({ baseName, tabs: [], drawingTool: () => null });
  // Saved as Monday and found as monday: the case of the letters doesn't hide it. Friday exists on
  // neither account, so its message ends without a hint.
  expect(() => openWorkspace("monday")).toThrow('the workspaces are none yet. Account "My real" has one of that name');
  expect(() => openWorkspace("Friday")).toThrow(/none yet$/);
});

test("undo on another account gives back the charts of the one on which the AI worked, once that is shown again", () => {
  // Returns the function that stops following, which has to be called before the next account is
  // entered.
  const enter = (account: string) => {
    setCurrentAccountKey(account);
    return followMainChart(account);
  };
  let leave = enter("demo");
  const before = snapshot();
  view.set({ symbol: "EURUSDm", timeframe: "D1", by_user: true });
  chooseLayout("r(c(x,x),c(x,x))");
  saveWorkspace("The AI's");
  const left = snapshot();
  leave();
  leave = enter("real");
  const shown = shownCharts();
  // Demo's charts aren't shown now. The undo succeeds, yet what real shows stays equal; its effect
  // is seen when demo is entered again.
  expect(restore(before, left)).toBe(true);
  expect(shownCharts()).toEqual(shown);
  leave();
  leave = enter("demo");
  expect(snapshot()).toMatchObject({ multi: before.multi, workspaces: [] });
  leave();
  setCurrentAccountKey(undefined);
});

test("undo gives back a workspace that an AI saved over, but not over what the user saved since", () => {
  const lays = () => savedWorkspaces().map(({ name, lay }) => `${name} ${lay}`);
  saveWorkspace("Morning");
  saveWorkspace("Evening");
  const before = snapshot();
  chooseLayout("c(x,x)");
  // The AI saves over two workspaces and adds a third, all with two charts.
  for (const name of ["Morning", "Evening", "The AI's"]) saveWorkspace(name);
  const left = snapshot();
  chooseLayout("c(x,x,x)");
  saveWorkspace("Evening");
  saveWorkspace("Night");
  expect(restore(before, left)).toBe(true);
  // Morning returns to its one chart, Evening stays as the user saved it last, the AI's own is
  // gone, and Night is kept.
  expect(lays()).toEqual(["Morning x", "Evening c(x,x,x)", "Night c(x,x,x)"]);
  // Without `left` there is no telling whose a workspace is, and all three stay.
  restore(before);
  expect(lays()).toHaveLength(3);
});

test("undo gives back the sight of the drawings and the alerts' sound, and a routine's way back leaves both", () => {
  const before = snapshot();
  chartSettings.patch({ alertVolume: 0 });
  hideDraw.set(true);
  lockAll.set(true);
  const left = snapshot();
  // A change made after the AI's, which both ways back have to leave alone.
  chartSettings.patch({ vGrid: true });
  restore(before);
  // Restoring with `before` alone is the routine's way back; undo also passes `left`, and that
  // brings back the sight, the lock and the sound.
  expect(hideDraw.get()).toBe(true);
  expect(restore(before, left)).toBe(true);
  expect([hideDraw.get(), lockAll.get()]).toEqual([false, false]);
  expect(chartSettings.get()).toEqual({ ...before.settings, vGrid: true });
});

/**
 * Has one field for the AI to change and one for the user, so the two can be told apart in one
 * study.
 */
const study = (uid: string, n = 14, hidden = false) => ({ uid, n, hidden });
const [a, b, c] = ["a", "b", "c"].map((uid) => study(uid));

// The lists stand in the order before, left by the AI, now, and expected. In the last case n goes
// from 9 back to 14, while the user's hidden stays true.
test.each([
  ["an added one goes, the user's stays", [a], [a, b], [a, b, c], [a, c]],
  ["an added one that the user changed stays", [], [a], [study("a", 9)], [study("a", 9)]],
  ["a removed one returns to its place", [a, b], [b], [b, c], [a, b, c]],
  ["one that the user put back is not there twice", [a], [], [a], [a]],
  ["one that the user removed stays away", [a], [study("a", 9)], [], []],
  [
    "of a changed one only the AI's field goes back",
    [a],
    [study("a", 9)],
    [study("a", 9, true)],
    [study("a", 14, true)],
  ],
])("undoing studies: %s", (_, before, left, now, back) => {
  expect(takeBackList(before, left, now)).toEqual(back);
});
