/*
 * Drives the alert watcher through whole scenarios on a fake clock and checks what it stores, logs
 * and asks for. Tests put alerts in the shared store, set a bid and run passes by hand. The
 * watcher reads prices, candles, lines and scripts through one mocked bridge call, and firings end
 * up in the log, toasts, Telegram or a team case. Because the store, log and toasts are module
 * state shared by the tests, the setup has to come before the first pass. A test that needs other
 * data wraps the default bridge reply and passes the remaining calls on to it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { candlesOf } from "../../../core/studies/testing.ts";
import type { AppAlertRecord } from "../../../shared/app-alerts.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { caseGoesOnText } from "../case-goes-on.ts";
import { CHART_ALERT_NOTIFY, type PriceAlert } from "../records.ts";
import { handleAlertRequest } from "../requests/handle.ts";
import { scriptTroubleOf } from "../script-trouble.ts";
import { addAlert, alertLog, patchAlert, priceAlerts, settleTeamAlerts } from "../store.ts";
import { alertWith, studySource } from "../testing.ts";
import { startWatching, stopWatching, whyUnwatched } from "../watching.ts";
import { teamWaitsText } from "../words.ts";
import { fireAlert, tellCutShort } from "./fire.ts";
import { alertToasts, closeAlertToast } from "./toasts.ts";
import { AlertWatcher, watchAlerts } from "./watcher.ts";
import { Wicks } from "./wicks.ts";

/**
 * Built in a hoisted block because imports run before ordinary statements: the bridge has to be on
 * the global object before the modules under test are loaded.
 */
const zuv = vi.hoisted(
  () =>
    Object.assign(globalThis, {
      zuv: {
        ...{ tool: vi.fn(), telegramSend: vi.fn(), getSettings: vi.fn(), getStatus: vi.fn() },
        alertFired: vi.fn(),
        desktopNote: vi.fn(),
      },
    }).zuv,
);
/**
 * Mock factories are moved above the imports too, so what they use must be hoisted with them. The
 * set holds the sounds that are playing now, which lets a test count them.
 */
const { runScript, sounding } = vi.hoisted(() => ({ runScript: vi.fn(), sounding: new Set<object>() }));
vi.mock("../../studies/scripts/run-script.ts", async (original) => ({ ...(await original<object>()), runScript }));
vi.mock("../../sound/alert-sound.ts", () => ({
  // The rest array is a new object at each call, so two sounds with equal settings are two entries
  // in the set. The returned function stops the sound by taking out that one entry.
  playAlertSound: (...sound: unknown[]) => {
    sounding.add(sound);
    return () => sounding.delete(sound);
  },
}));

const HISTORY = candlesOf(Array(3000).fill(1));
/**
 * Both points have the price 5, so this ray is level, and a test can tell its value at a bar
 * without working out a slope.
 */
const LINE = { id: 1, kind: "ray", points: [0, 9].map((t) => ({ t, p: 5 })) };
let drawn: object[];
let scripts: object[];
let bid: number;
let watcher: AlertWatcher;

// The fake clock comes first, so that whatever is stamped or scheduled during a test follows it.
// The alert list itself is not emptied here; a test sets its own through watch or priceAlerts.
beforeEach(() => {
  vi.useFakeTimers();
  fakeStorage();
  fakeStorage("sessionStorage");
  alertLog.clear();
  bid = 1;
  drawn = [LINE];
  setCurrentAccountKey("mine");
  scripts = [{ id: 4, code: "" }];
  watcher = new AlertWatcher("mine");
  // The mock is reset as well as given its reply again, since tests replace the implementation and
  // count the calls. It reads bid, drawn and scripts when called, so changing those variables is
  // enough to change the next answer.
  zuv.tool.mockReset().mockImplementation(async (name, { count, start = 0 }) => {
    // start counts bars back from the newest. A count of 1000 with start 1000 gives slice(-2000,
    // 2000), the thousand before the newest thousand; a start of 3000 gives an empty page, as when
    // the history has run out.
    const data = {
      get_symbol_info: { bid, digits: 5 },
      get_candles: { candles: HISTORY.slice(-start - count, HISTORY.length - start) },
      list_chart_drawings: { drawings: drawn },
      list_chart_scripts: { scripts },
    }[String(name)];
    // A tool that isn't in the table is refused with "no". That covers open_team_case, so unless a
    // test answers it itself, a firing for the team is noted as not opened.
    return data ? { ok: true, data } : { ok: false, error: "no" };
  });
});
afterEach(() => {
  // Toasts outlive a test, and each may still hold a timer and a sound. They are closed while the
  // clock is still the fake one on which they were shown.
  for (const { id } of alertToasts.get()) closeAlertToast(id);
  vi.useRealTimers();
});

const watch = (...list: Partial<PriceAlert>[]) => priceAlerts.set(list.map(alertWith));
const asked = (tool: string) => zuv.tool.mock.calls.filter(([name]) => name === tool).map(([, args]) => args);
/**
 * Writes a read of candles as count@start, so "1000@2000" is a thousand bars that end 2000 bars
 * before the newest.
 */
const pages = () => asked("get_candles").map(({ count, start = 0 }) => `${count}@${start}`);
/**
 * The bid and the clock are set before the pass, so the pass sees both at once. The timers are
 * advanced synchronously, and nothing is awaited until the pass itself, which lets a test start
 * two passes back to back.
 */
async function passAt(price: number, afterMs = 2000) {
  bid = price;
  vi.advanceTimersByTime(afterMs);
  await watcher.pass();
}

test("nothing is asked for alerts that aren't watched, and what the price did during a pause is no cross", async () => {
  watch({}, { id: "b", account: "other" });
  await passAt(1);
  // While the alert is paused the bid is not read at all. After it is resumed, 1.2 lies beyond the
  // level of 1.1 and the last price seen was 1, but that older price doesn't count. The pass at
  // 1.2 becomes the new starting point, and coming down to exactly 1.1 is then a cross.
  void patchAlert("a", { state: "paused" });
  await passAt(1.05);
  expect(asked("get_symbol_info")).toEqual([{ symbol: "EURUSD", account: "mine" }]);
  void patchAlert("a", { state: "active" });
  await passAt(1.2);
  expect(alertLog.get()).toEqual([]);
  await passAt(1.1);
  expect(alertLog.get()).toMatchObject([{ alert: "a", price: 1.1, text: "EURUSD Melintas 1,10000", read: false }]);
});

test("an alert has its own account's prices; an old one without has the active account's, and no team of a chance account", async () => {
  const team = { ...CHART_ALERT_NOTIFY, team: "Look" };
  const alert = { op: "gt", notify: team } as const;
  // The watcher for "mine" fires the alert without an account, the one for "other" fires its own,
  // and "away" has no watcher here. The log has the newest entry first, so index 1 is the alert
  // without an account: its firing is told, but it opens no case on an account that was merely
  // active.
  watch({ ...alert, account: "other" }, { ...alert, id: "old" }, { ...alert, id: "away", account: "away" });
  await passAt(1.2);
  await new AlertWatcher("other").pass();
  await vi.waitFor(() => expect(alertLog.get()[1].note).toContain("akun tempat permintaannya dibuat tidak diketahui"));
  expect(alertLog.get().map(({ alert }) => alert)).toEqual(["a", "old"]);
  await vi.waitFor(() => expect(asked("open_team_case")).toMatchObject([{ account: "other" }]));

  // Gives the account to the alert that had none, and leaves those that name one as they were.
  settleTeamAlerts("only");
  expect(priceAlerts.get().map(({ account }) => account)).toEqual(["other", "only", "away"]);
});

test("who stops an alert hears of the case that it has opened, as long as that may open a position", async () => {
  const answer = zuv.tool.getMockImplementation()!;
  let status = "analysing";
  // One reply stands for opening a case and for reading it again. It takes the status at the time
  // of the call, so changing the variable later changes what the alert is told about the same
  // case.
  zuv.tool.mockImplementation(async (name, args) =>
    /team_case$/.test(name) ? { ok: true, data: { id: 7, status } } : answer(name, args),
  );
  watch({ op: "gt", account: "mine", notify: { ...CHART_ALERT_NOTIFY, team: "Look" } });
  const told = () => caseGoesOnText(priceAlerts.get()[0]);
  expect(await told()).toBeUndefined();
  await passAt(1.2);
  await vi.waitFor(async () => expect(await told()).toContain("#7"));
  status = "active";
  expect(await told()).toBeUndefined();
});

test("an alert whose last case had an order says so, until its condition has been false", async () => {
  const answer = zuv.tool.getMockImplementation()!;
  // The refusal carries a coded reason with the case's number. It is this reason, and not the
  // error text, that holds the number 7 that the waiting text shows.
  const why = [because("team_alert_holds_on", { number: 7 })];
  zuv.tool.mockImplementation(async (name, args) =>
    name === "open_team_case" ? { ok: false, error: "holds on", why } : answer(name, args),
  );
  const notify = { ...CHART_ALERT_NOTIFY, team: "Look" };
  watch({ op: "gt", trigger: "every", account: "mine", case: 7, notify });
  const told = () => teamWaitsText(priceAlerts.get()[0]);
  await passAt(1.2);
  // Read before waitFor, which moves the fake clock at each of its checks. Any later reading would
  // differ from the time that the second request sends along as the beginning of the wait.
  const since = Date.now();
  await vi.waitFor(() => expect(told()).toContain("#7"));
  await passAt(1.3, 60_000);
  await vi.waitFor(() => expect(asked("open_team_case")).toHaveLength(2));
  expect(asked("open_team_case")[1]).toMatchObject({ earlier: { case: 7, since } });
  // At 1 the condition "above 1.1" is false, and this ends the wait: the next time it holds is a
  // new occasion and not a continuation of the old one.
  await passAt(1);
  expect(told()).toBeUndefined();
});

const LOOKS_ABOVE = { op: "gt", account: "mine", notify: { ...CHART_ALERT_NOTIFY, team: "Look" } } as const;

// Each row changes an alert so that its condition is already true at the bid of 1.2 right after
// the change. The team should get occasions that begin, so such an alert has to see its condition
// false once before it may fire for the team.
test.each<[string, Partial<PriceAlert>, () => Promise<boolean>]>([
  ["switched on again", {}, () => patchAlert("a", { state: "active" })],
  ["moved on the chart", {}, () => patchAlert("a", { state: "active", price: 1.05 })],
  ["moved past the price", { price: 1.5 }, () => patchAlert("a", { price: 1.05 })],
  ["made to fire once", { trigger: "every" }, () => patchAlert("a", { trigger: "once" })],
  ["given the team", { trigger: "every", notify: CHART_ALERT_NOTIFY }, () => patchAlert("a", LOOKS_ABOVE)],
  ["new", { state: "paused" }, () => addAlert(alertWith({ ...LOOKS_ABOVE, id: "b" }))],
])("what holds already opens no team case when the alert is %s", async (_, fields, change) => {
  watch({ ...LOOKS_ABOVE, ...fields });
  await passAt(1);
  await passAt(1.2);
  // Counted before the change because the rows differ: with the level at 1.5, or with the alert
  // paused, nothing has fired at 1.2 yet, while in the others a firing is already logged.
  const fired = alertLog.get().length;
  await change();
  await passAt(1.3, 60_000);
  expect(alertLog.get()).toHaveLength(fired);
  expect(teamWaitsText(priceAlerts.get()[0])).toContain("sudah terpenuhi");
  // One pass at 1 makes the condition false and lifts the wait. The same 1.3 that was held back
  // before then fires.
  await passAt(1);
  expect(teamWaitsText(priceAlerts.get()[0])).toBeUndefined();
  await passAt(1.3);
  expect(alertLog.get()).toHaveLength(fired + 1);
});

test("an active alert that nobody can watch says why", async () => {
  const line = { op: "gt", price: 0, line: { drawing: 7, name: "" } } as const;
  // The points are in reversed order, so the ray runs towards the past and has no value at the
  // present bar. Its reason is "end", unlike that of drawing 7, which isn't on the chart at all.
  drawn = [{ ...LINE, id: 8, points: LINE.points.toReversed() }];
  const leftwards = { ...line, line: { drawing: 8, name: "" } };
  watch({}, { symbol: "EURUSDc" }, { ...line, account: "mine" }, leftwards, { account: "away" });
  const why = () => priceAlerts.get().map((alert) => whyUnwatched(alert));
  const answer = zuv.tool.getMockImplementation()!;
  // Renaming the tool for one symbol makes the default reply refuse it, so a single alert lacks a
  // price while the others go on as usual.
  zuv.tool.mockImplementation((name, args) => answer(args.symbol === "EURUSDc" ? "unknown" : name, args));
  expect(why()).toEqual(Array(5).fill("account"));
  startWatching("mine");
  await passAt(1);
  expect(why()).toEqual([undefined, "price", "line", "end", "account"]);
  // Set on a line that was drawn since.
  const fresh = alertWith({ ...line, account: "mine", created: Date.now() + 1 });
  expect(whyUnwatched(fresh)).toBeUndefined();
  vi.advanceTimersByTime(2);
  await watcher.pass();
  expect(whyUnwatched(fresh)).toBe("line");
  stopWatching("mine");
  await passAt(1);
  expect(why()).toEqual(Array(5).fill("account"));
});

test("what the price crossed while the line was cut is told once it is back", async () => {
  vi.stubGlobal("reportError", vi.fn());
  onTestFinished(() => void vi.unstubAllGlobals());
  // Starts and stops a complete watch for each price, so the two share no watcher object. The
  // cross from 1 to 1.2 can be found only because the last price seen outlives the watch that saw
  // it.
  const watching = async (price: number) => {
    bid = price;
    const stop = watchAlerts("mine");
    await vi.advanceTimersByTimeAsync(2500);
    stop();
  };
  watch({ op: "cross_up" }, { id: "b", op: "cross_down" });
  await watching(1);
  await watching(1.2);
  expect(alertLog.get()).toMatchObject([{ alert: "a", price: 1.2 }]);
});

test("a level that the bid meets and leaves between two passes fires, if the alert was waiting there before", async () => {
  // The two candles at 9 are from before the alerts were set. They lie above 1.1, so the alerts
  // that wait for a higher price would fire in the first passes if old candles counted.
  const minutes = [9, 9, 1];
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) => {
    if (name !== "get_candles") return answer(name, args);
    return { ok: true, data: { candles: candlesOf(minutes) } };
  });
  watcher = new AlertWatcher("mine", new Wicks("mine"));
  const waiting = { trigger: "every" } as const;
  watch(
    { ...waiting, op: "cross_up" },
    { ...waiting, id: "b", op: "lt", price: 0.5 },
    { ...waiting, id: "c", op: "gt" },
  );
  const counts = () => priceAlerts.get().map(({ count }) => count);
  for (let i = 0; i < 3; i++) await passAt(1, 20_000);
  expect(counts()).toEqual([0, 0, 0]);
  // The bid itself stays at 1 in every pass, so the 1.2 can come from nowhere but the candle. That
  // is also the price which the log gives, and not the bid at the time of the pass.
  minutes.push(1.2);
  await passAt(1, 20_000);
  expect(counts()).toEqual([1, 0, 1]);
  expect(alertLog.get()).toMatchObject([{ price: 1.2 }, { price: 1.2 }]);
  // The spike stays among the candles during these quiet passes. The final counts of one each show
  // that it isn't taken for a new firing, though the alerts may fire repeatedly.
  for (let i = 0; i < 6; i++) await passAt(1, 20_000);
  minutes.push(0.4);
  await passAt(1, 20_000);
  expect(counts()).toEqual([1, 1, 1]);
});

test("so does one that it meets and leaves while the line is cut, seconds after the alert was set", async () => {
  // A list gives a candle's open, high, low and close. This one has already been down to 0.4 when
  // the alert at 0.5 is set, so that low says nothing about what happened afterwards.
  const minutes = [1, [1, 1, 0.4, 1]];
  const answer = zuv.tool.getMockImplementation()!;
  let isCut = false;
  zuv.tool.mockImplementation(async (name, args) => {
    if (isCut) return { ok: false, error: "no" };
    return name === "get_candles" ? { ok: true, data: { candles: candlesOf(minutes) } } : answer(name, args);
  });
  // A pass in which the tools fail stands for the cut, and the next one, after the given time, for
  // the return. The bid is 1 on both sides, so a firing must come from the candles.
  const cutFor = async (ms: number) => {
    isCut = true;
    await passAt(1);
    isCut = false;
    await passAt(1, ms);
    return alertLog.get().map(({ alert }) => alert);
  };
  watcher = new AlertWatcher("mine", new Wicks("mine"));
  const [other, waiting] = [{ price: 9 }, { op: "cross_down", price: 0.5 }] as const;
  watch(other);
  await passAt(1);
  watch(other, { id: "b", ...waiting }, { id: "c", ...waiting, price: 0.3 });
  await passAt(1);
  expect(await cutFor(20_000)).toEqual([]);
  // The same candle now has a new low, and that must have come after the alert was set. 0.35 is
  // below the level of 0.5 but not below 0.3, so "b" is told and "c" goes on waiting until a later
  // candle reaches 0.2.
  minutes[1] = [1, 1, 0.35, 1];
  expect(await cutFor(20_000)).toEqual(["b"]);
  expect(alertLog.get()[0].text).toContain("saat ZUV tidak memantau");
  minutes.push([1, 1, 0.2, 1]);
  expect(await cutFor(12_000)).toEqual(["c", "b"]);
  expect(alertLog.get()[0].text).toContain("saat ZUV tidak memantau");
});

test.each([
  ["as far back as it was away", 3000, { state: "fired", unseen: undefined }],
  ["as far as there are candles, and says so", 1200, { state: "active", unseen: { bars: 1200 } }],
])("a level that the bid has met and left during a day's sleep is looked for %s", async (_, most, after) => {
  const minutes = Array(100).fill(1);
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) => {
    if (name !== "get_candles") return answer(name, args);
    // Cuts off everything older than the newest candles that there are to be, then pages within
    // the rest. The watcher meets the end of the history as a short or empty page and not as an
    // error.
    const [{ count, start = 0 }, candles] = [args, candlesOf(minutes, 1).slice(-most)];
    return { ok: true, data: { candles: candles.slice(-start - count, candles.length - start) } };
  });
  zuv.getStatus.mockResolvedValue({ accounts: [] });
  watcher = new AlertWatcher("mine", new Wicks("mine"));
  watch({});
  await passAt(1);
  // The spike has 1440 candles after it, and there are 1542 in all. With up to 3000 available it
  // is found; with 1200 it is out of reach, so the alert stays active and records that 1200 bars
  // were looked at.
  minutes.push(1, 1.2, ...Array(1440).fill(1));
  await passAt(1, 1442 * 60_000);
  expect(priceAlerts.get()).toMatchObject([after]);
});

test("a channel that the bid has left, entered or passed through while nobody watched is told after", async () => {
  const minutes: (number | number[])[] = [1, 1, 1];
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) =>
    name === "get_candles" ? { ok: true, data: { candles: candlesOf(minutes) } } : answer(name, args),
  );
  watcher = new AlertWatcher("mine", new Wicks("mine"));
  // The high of 1.3 leaves the channel from 0.9 to 1.1 and goes right through the one from 1.15 to
  // 1.2. Leaving is logged with the extreme, 1.3, but entering with 1.2, the furthest price that
  // is still inside the channel.
  const [around, above, far] = [
    { price: 1.1, price2: 0.9 },
    { price: 1.2, price2: 1.15 },
    { price: 1.6, price2: 1.5 },
  ];
  watch(
    { id: "left", op: "exit", ...around },
    { id: "outside", op: "outside", ...around },
    { id: "entered", op: "enter", ...above },
    { id: "inside", op: "inside", ...above },
    { id: "not left", op: "exit", price: 2, price2: 0.5 },
    { id: "through", op: "enter", ...far },
    { id: "over", op: "enter", price: 1.8, price2: 1.75 },
  );
  await passAt(1);
  minutes.push([1, 1.3, 1, 1], 1);
  await passAt(1, 1_800_000);
  const told = () => alertLog.get().map(({ alert, price }) => [alert, price]);
  const first = [
    ["left", 1.3],
    ["outside", 1.3],
    ["entered", 1.2],
    ["inside", 1.2],
  ];
  // Both sides are sorted because alerts that fire in the same pass are compared here without
  // regard to their order.
  expect(told().sort()).toEqual([...first].sort());
  expect(alertLog.get()[0].text).toContain("saat ZUV tidak memantau");
  // The high of 1.7 passes through 1.5 to 1.6, which is told with 1.6. From that candle's close at
  // 1.7 the next one is at 1.9, so the channel from 1.75 to 1.8 is jumped over and its alert stays
  // silent.
  minutes.push([1, 1.7, 1, 1.7], 1.9);
  await passAt(1.9, 1_800_000);
  expect(told().sort()).toEqual([...first, ["through", 1.6]].sort());
});

test("an alert whose time was up before anybody looked again tells what came before its end, and nothing after", async () => {
  const closes = [1, 1, 1];
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) => {
    // The server's time follows the fake clock, so the expiry times and the candles are measured
    // on the same day.
    if (name === "get_account_summary") return { ok: true, data: { server_time: new Date().toISOString() } };
    return name === "get_candles" ? { ok: true, data: { candles: candlesOf(closes) } } : answer(name, args);
  });
  vi.setSystemTime("2024-01-01T02:30:00Z");
  const at = (hour: number) => Date.UTC(2024, 0, 1, hour);
  const study = { op: "gt", price: 1.1, source: studySource("sma", "ma", { n: 1 }) } as const;
  watcher = new AlertWatcher("mine", new Wicks("mine"));
  watch(
    { id: "met", expires: at(6) },
    { id: "early", expires: at(3) },
    { id: "study met", expires: at(6), ...study },
    { id: "study early", expires: at(3), ...study },
    { id: "paused", expires: at(3), state: "paused" },
    { id: "other's", expires: at(3), account: "other" },
  );
  await passAt(1);
  // Four hours on, it is just past 06:30, and the bar with 1.2 has two more after it, which makes
  // it the one from 04:00. That is before the end at 06:00 but after the one at 03:00. The bid is
  // 1.2 as well, yet it comes after both ends and must not save the early alerts.
  closes.push(1, 1.2, 1, 1);
  await passAt(1.2, 4 * 3_600_000);
  // The paused alert is left as it is, though its time is up. The one on another account does
  // expire here: ending an alert takes no price of its account.
  expect(priceAlerts.get().map(({ state }) => state)).toEqual([
    ...["fired", "expired", "fired", "expired"],
    ...["paused", "expired"],
  ]);
  expect(alertLog.get().map(({ alert }) => alert)).toEqual(["met", "study met"]);
});

test("so is what closed on the other side of a line or a study's level, and came back, but puts no team to work", async () => {
  const closes = [1, 1, 1, 1, 1];
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) =>
    name === "get_candles" ? { ok: true, data: { candles: candlesOf(closes) } } : answer(name, args),
  );
  // Added to the store after the first pass, the "late" copy of this alert has no judged candle to
  // go on from. The bar at 6 is therefore history for it, while the other three had been waiting
  // since before that bar.
  const above = { op: "cross_up", price: 0, line: { drawing: 1, name: "Ray" } } as const;
  const late = { ...above, id: "late" };
  watch(
    above,
    { id: "b", op: "gt", price: 5, source: studySource("sma", "ma", { n: 1 }) },
    { ...above, id: "team", notify: { ...CHART_ALERT_NOTIFY, team: "Look" } },
  );
  await passAt(1);
  priceAlerts.set([...priceAlerts.get(), alertWith(late)]);
  // The close of 6 is above the level of 5, and the bars after it are back at 1. By the time of
  // the pass nothing holds any more, which is why the firing is told but opens no case.
  closes.push(6, 1, 1, 1);
  await passAt(1, 100_000);
  const counts = () => priceAlerts.get().map(({ count }) => count);
  expect(counts()).toEqual([1, 1, 1, 0]);
  expect(alertLog.get()).toMatchObject(Array(3).fill({ price: 6 }));
  await passAt(1, 100_000);
  expect(counts()).toEqual([1, 1, 1, 0]);
  expect(asked("open_team_case")).toEqual([]);
});

test("so is what a study did hours ago; of what is older, a notice and the alert itself say that nobody has looked", async () => {
  const closes = [1, 1, 1, 1, 1];
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) =>
    name === "get_candles" ? { ok: true, data: { candles: candlesOf(closes) } } : answer(name, args),
  );
  zuv.getStatus.mockResolvedValue({ accounts: [] });
  watch({ op: "gt", price: 5, trigger: "every", source: studySource("sma", "ma", { n: 1 }) });
  await passAt(1);
  // Adds one bar at 6, then the given number of quiet hours, and moves the clock by as much. It
  // returns the number of log entries, the number of notices that stay, and what an AI is told
  // about the alert.
  const awayFor = async (bars: number) => {
    closes.push(6, ...Array(bars).fill(1));
    await passAt(1, bars * 3_600_000);
    const [{ not_watched }] = (await handleAlertRequest({ op: "list" })) as AppAlertRecord[];
    return [alertLog.get().length, alertToasts.get().filter(({ stays }) => stays).length, not_watched];
  };
  startWatching("mine");
  onTestFinished(() => stopWatching("mine"));
  expect(await awayFor(900)).toEqual([1, 0, undefined]);
  // The bar at 6 is now the 1101st from the end, beyond the 1001 that are checked, so the log
  // doesn't grow and a notice says so. After the next, short absence the alert's own remark is
  // gone, while the notice stays until it is closed.
  expect(await awayFor(1100)).toEqual([1, 1, expect.stringContaining("only the last 1001 bars were checked")]);
  expect(await awayFor(9)).toEqual([2, 1, undefined]);
});

test("a price that crosses just after a candle has closed is judged by that candle, once it can be read", async () => {
  const closes = [1, 1, 1, 1, 6];
  let isReadable = true;
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) => {
    if (name !== "get_candles") return answer(name, args);
    return isReadable ? { ok: true, data: { candles: candlesOf(closes) } } : { ok: false, error: "no" };
  });
  const mean = { price: 5, source: studySource("sma", "ma", { n: 1 }) };
  watch(
    { and: [{ op: "gt", ...mean }] },
    { id: "b", and: [{ op: "lt", ...mean }] },
    { id: "c", price: 1.15 },
    { id: "d", op: "move_up", price: 0.15, bars: 1 },
  );
  await passAt(1);
  // Makes the bar at 6 the last closed one, but its reading fails. The alert on the price alone
  // fires at once; those that need a candle have to wait, since the last closed one they know is
  // out of date.
  closes.push(1);
  isReadable = false;
  await passAt(1.2);
  expect(alertLog.get()).toMatchObject([{ alert: "c" }]);
  isReadable = true;
  // On the old candles the last close was 1, so "b" would have been met, and for "d" 1.2 would
  // have been a rise of 0.2. With the bar at 6 closed neither is true, and just "a" follows. Its
  // cross is not lost, although the bid was already at 1.2 in the pass before.
  await passAt(1.2);
  expect(alertLog.get()).toMatchObject([{ alert: "a" }, { alert: "c" }]);
});

test("a level that was crossed while nobody could look is told late, but puts no team to work", async () => {
  const team = { account: "mine", notify: { ...CHART_ALERT_NOTIFY, team: "Look" } };
  const every = { ...team, id: "every", op: "cross_up", trigger: "every" } as const;
  watch({}, { ...team, id: "once" }, { ...team, id: "holds", op: "gt" }, every);
  await passAt(1);
  // After 61 seconds without a look nobody knows when the level was crossed. The two cross alerts
  // with a team are told late without it, but "above 1.1" is still true now, so that one is
  // treated as current.
  await passAt(1.2, 61_000);
  const told = () => alertLog.get().map(({ alert, text }) => [alert, text.includes("Tim Trading AI tidak dimulai")]);
  await vi.waitFor(() =>
    expect(Object.fromEntries(told())).toEqual({ a: false, once: true, holds: false, every: true }),
  );
  expect(priceAlerts.get()).toMatchObject([{}, { state: "fired", noTeam: true }, { noTeam: undefined }, {}]);
  // What holds now, or is crossed anew, puts it to work.
  await passAt(1, 60_000);
  expect(asked("open_team_case")).toHaveLength(1);
  // This cross is seen within two seconds, so the repeating alert opens its case after all. It is
  // the second request; the first came from the alert whose condition still held.
  await passAt(1.2);
  await vi.waitFor(() => expect(asked("open_team_case")).toHaveLength(2));
});

test("so is one whose new price MT5 has only some seconds after the computer woke", async () => {
  const team = { account: "mine", notify: { ...CHART_ALERT_NOTIFY, team: "Look" } };
  watch(team);
  // After the hour's pause the bid stays at its old value for three passes, as when the terminal
  // hasn't reconnected yet. Looking again doesn't end the gap; a changed price does, so the cross
  // to 1.2 still counts as late.
  for (const pause of [0, 2000, 3_600_000, 2000, 2000]) await passAt(1, pause);
  await passAt(1.2);
  await vi.waitFor(() => expect(alertLog.get()[0]?.text).toContain("Tim Trading AI tidak dimulai"));
  expect(asked("open_team_case")).toEqual([]);
});

test("nor is what it did before an alert was set, though another alert had the symbol watched", async () => {
  watch({ id: "b", price: 9 });
  await passAt(1);
  // The symbol's last price of 1 is known from the other alert, but the new one wasn't there to
  // see it. Its first pass at 1.2 is its starting point, and the return to 1.1 is its first cross.
  watch({ id: "b", price: 9 }, {});
  await passAt(1.2);
  expect(alertLog.get()).toEqual([]);
  await passAt(1.1);
  expect(alertLog.get()).toMatchObject([{ alert: "a" }]);
});

test.each([{ price: 1.2 }, { price2: 1.3 }, { op: "cross" }] as const)(
  "nor is what it did before the alert was edited: %j",
  async (edited) => {
    // Each edit would be met by the move from 1 to 1.2: the channel becomes 1.15 to 1.2 or 1.1 to
    // 1.3, or the alert becomes a cross of 1.1. The price seen before the edit must not serve as
    // the other side, so it takes one more way down and up.
    watch({ op: "enter", price: 1.1, price2: 1.15 });
    await passAt(1);
    void patchAlert("a", edited);
    await passAt(1.2);
    expect(alertLog.get()).toEqual([]);
    await passAt(1);
    await passAt(1.2);
    expect(alertLog.get()).toMatchObject([{ alert: "a" }]);
  },
);

test("passes don't overlap, and keep what the user changed meanwhile", async () => {
  watch({ op: "gt" });
  // Both passes are started before either is awaited, and the name is changed while the first
  // still waits for its price. A single call and a count of 1 show that the second start does no
  // work of its own, and the name survives the saving of the result.
  const passes = [passAt(1.2), passAt(1.2)];
  void patchAlert("a", { name: "Mine" });
  await Promise.all(passes);
  expect(priceAlerts.get()).toMatchObject([{ name: "Mine", count: 1 }]);
  expect(zuv.tool).toHaveBeenCalledOnce();
});

test("candles are shared and reused; a long move has its history paged once", async () => {
  const move = { op: "move_up", price: 9 } as const;
  watch(move, move, { ...move, tf: "D2" }, { ...move, tf: "H5", bars: 400 });
  await passAt(1);
  await passAt(1);
  // The two equal alerts share one read, and the pass two seconds later adds none. For the move
  // over 400 bars of five hours at least 2000 hourly candles are needed, hence the pages of a
  // thousand.
  expect(pages()).toEqual(["300@0", "600@0", "1000@0", "1000@1000", "1000@2000"]);
  // After 18 seconds the three newest pages are read again, which makes eight, but the older pages
  // are kept because closed candles don't change. The rise from 1 to 10 is exactly 9, which is
  // enough for all four alerts.
  await passAt(10, 18_000);
  expect(pages()).toHaveLength(8);
  expect(alertLog.get()).toHaveLength(4);
});

test("after the computer's clock was set back, candles and lines are read anew at once", async () => {
  watch({ op: "cross", price: 0, line: { drawing: 1, name: "" } });
  await passAt(1);
  // With the clock an hour back, the time of the last reading lies in the future. Judged by age
  // alone the data would look fresh for another hour, so each is expected to be read a second
  // time.
  vi.setSystemTime(Date.now() - 3_600_000);
  await passAt(1);
  const newest = pages().filter((page) => page.endsWith("@0"));
  expect([newest.length, asked("list_chart_drawings").length]).toEqual([4, 2]);
});

test("a slow study has the bars to settle in, and a line those back to where it begins", async () => {
  watch({ op: "gt", price: 0.5, source: studySource("tema", "tema", { n: 150 }) });
  await passAt(1);
  expect([pages(), priceAlerts.get()[0].count]).toEqual([["754@0"], 1]);

  // The line's price is the number of bars from the end divided by a thousand: 1.501 at its first
  // point and 0.501 at its second. At the last closed bar, the second from the end, that is 0.002,
  // the level which the message shows.
  const [from, to] = [-1501, -501].map((back) => ({ t: Date.parse(HISTORY.at(back)!.time) / 1000, p: -back / 1000 }));
  drawn = [{ ...LINE, points: [from, to] }];
  const line = { drawing: 1, name: "" };
  watch({ op: "gt", price: 0, tf: "M5", trigger: "every", line, message: "{{level}}" });
  await passAt(1, 5000);
  await passAt(1, 20_000);
  // The first are the symbol's hours.
  expect(pages().slice(1)).toEqual(["1000@0", "500@0", "1000@500", "1000@1500", "500@0"]);
  expect(alertLog.get()[0].text).toBe("0,00200");
  expect(alertLog.get()[1].name).toBe("EURUSD H1: tema Lebih besar dari 0,50000");
});

test.each([
  // A hundred and twenty hours and 29 minutes after its first point, in a Friday's last hour.
  ["S30", "1,20483"],
  // The last closed bar opened 113 hours after it.
  ["H4", "1,13000"],
])("on %s, too, a line from before a weekend passes over that", async (tf, level) => {
  // Day 0 is Sunday and day 6 is Saturday, and both give 0 here, so the weekend has no candles.
  // The line has to be measured in hours of trading, or it would go on climbing while the market
  // is closed.
  const hours = candlesOf(Array(500).fill(1)).filter(({ time }) => new Date(time).getUTCDay() % 6 > 0);
  const opened = Date.parse(hours.at(-1)!.time);
  // Sixty bars of 30 seconds fill the first half of the last hour. The last is still open, and the
  // one before it begins 29 minutes into the hour.
  const bars = hours.slice(-60).map((bar, i) => ({ ...bar, time: new Date(opened + i * 30_000).toISOString() }));
  const fours = hours.filter(({ time }) => new Date(time).getUTCHours() % 4 === 0);
  const answer = zuv.tool.getMockImplementation()!;
  zuv.tool.mockImplementation(async (name, args) => {
    const candles = { get_candles: args.timeframe === "H4" ? fours : hours, get_tick_bars: bars }[String(name)];
    return candles ? { ok: true, data: { candles } } : answer(name, args);
  });
  // The two points are a hundred trading hours apart and the price goes from 0 to 1, so the line
  // rises by 0.01 an hour. 120 hours give 1.2 and another 29 minutes 0.00483, together the 1.20483
  // expected on S30; 113 hours give 1.13 on H4.
  drawn = [{ ...LINE, points: [-121, -21].map((back, i) => ({ t: Date.parse(hours.at(back)!.time) / 1000, p: i })) }];
  watch({ op: "lt", price: 0, tf, trigger: "every", line: { drawing: 1, name: "" }, message: "{{level}}" });
  await passAt(1);
  expect(alertLog.get()[0].text).toBe(level);
});

test("neither a line that is laid over the last candles nor a pause that ends makes a cross of them", async () => {
  const line = { op: "cross", price: 0, line: { drawing: 1, name: "" } } as const;
  const sloped = (p: number) => {
    // The second point lies on the last closed bar. With 1.1 there the line is at 0.8 one bar
    // earlier, so closes that stay at 1 are first above the line and then below it. That looks
    // like a cross, though it was the line that moved.
    const points = [-4, -2].map((back, i) => ({ t: Date.parse(HISTORY.at(back)!.time) / 1000, p: i ? p : 0.5 }));
    drawn = [{ ...LINE, points }];
  };
  const states = () => priceAlerts.get().map(({ state }) => state);
  watch(line);
  sloped(0.9);
  await passAt(1);
  sloped(1.1);
  // The longer wait lets the line be read again; otherwise the pass would still go by the old
  // slope.
  await passAt(1, 6000);
  await passAt(1);
  void patchAlert("a", { state: "paused" });
  void patchAlert("a", { state: "active" });
  await passAt(1);
  expect(states()).toEqual(["active"]);
  // Makes the alert look as if the last bar that it judged were long past. The same two candles
  // are now new to it and fire, which shows that this stamp is what held them back before.
  void patchAlert("a", { lastStamp: 1 });
  await passAt(1);
  expect(states()).toEqual(["fired"]);
});

test("a script runs once on its candles, and its plot fires", async () => {
  const plots = [{ values: [] }, { label: "Buy", values: Array(3000).fill(3) }];
  runScript.mockResolvedValue({ ok: true, out: { inputs: [{ label: "n", def: 1 }], plots } });
  const source = studySource("script:4", "p1", { n: 5, word: "x" });
  watch({ op: "gt", source }, { op: "lt", source });
  await passAt(1);
  await passAt(1);
  // Two alerts in two passes lead to one run, since they share the script, the candles and the
  // inputs. Of the two values set on the source only the number n reaches the script.
  expect(runScript.mock.calls).toEqual([["", expect.anything(), { n: 5 }]]);
  expect(priceAlerts.get().map(({ count }) => count)).toEqual([1, 0]);
});

test("an alert whose script fails, has lost the line or is gone says so until it runs again, to an AI as well", async () => {
  const values = Array(3000).fill(1);
  // The id makes the difference between a script that fails and one that is gone: with 5 in the
  // list, the alert's script 4 no longer exists. The 30 seconds between runs give the watcher time
  // to read the scripts again.
  const told = async (result: object, id = 4) => {
    scripts = [{ id, code: "" }];
    runScript.mockResolvedValue(result);
    await passAt(1, 30_000);
    const [{ not_watched }] = (await handleAlertRequest({ op: "list" })) as AppAlertRecord[];
    return [scriptTroubleOf(priceAlerts.get()[0])?.text, not_watched];
  };
  startWatching("mine");
  onTestFinished(() => stopWatching("mine"));
  watch({ op: "gt", price: 9, source: { ...studySource("script:4", "p0"), label: "Buy" } });
  expect([
    await told({ ok: false, error: "no", line: 3 }),
    await told({ ok: true, out: { inputs: [], plots: [] } }),
    await told({ ok: true, out: { inputs: [], plots: [{ label: "Buy", values }] } }),
    await told({}, 5),
  ]).toEqual([
    [expect.stringContaining("Baris 3: no"), expect.stringContaining("fails at line 3: no")],
    [expect.stringContaining("Buy tidak ada lagi di script"), expect.stringContaining("no longer draws Buy")],
    [undefined, undefined],
    [expect.stringContaining("sudah dihapus"), expect.stringContaining("has been deleted")],
  ]);
});

test("a script that was rewritten fires an alert by the line and the inputs on which it was set, or not at all", async () => {
  const line = (label: string, value: number) => ({ label, values: Array(3000).fill(value) });
  const run = (plots: object[], input: string) => ({ ok: true, out: { plots, inputs: [{ label: input, def: 1 }] } });
  // The alert holds a position, p0, as well as the label Buy. In the first run p0 is the line at 9
  // and Buy is at 0, so a firing there would mean that the position was followed instead of the
  // label.
  const source = { ...studySource("script:4", "p0", { Period: 5 }), label: "Buy" };
  const alert = { op: "gt", price: 1, trigger: "every", source } as const;
  const counted = async (result: object) => {
    runScript.mockResolvedValue(result);
    // The second alert uses the same source as an extra condition beside a price that is always
    // above 0. So the rules for renamed lines and lost inputs are checked there as well.
    watch(alert, { op: "gt", price: 0, and: [alert] });
    await passAt(1, 120_000);
    return priceAlerts.get().map((one) => [one.count, scriptTroubleOf(one)?.ai]);
  };
  const inputGone = expect.stringContaining('no longer has the input "Period"');
  expect([
    await counted(run([line("Trend", 9), line("Buy", 0)], "Period")),
    await counted(run([line("Trend", 0), line("Buy", 9)], "Period")),
    await counted(run([line("Buy", 9)], "Length")),
  ]).toEqual([
    [
      [0, undefined],
      [0, undefined],
    ],
    [
      [1, undefined],
      [1, undefined],
    ],
    [
      [0, inputGone],
      [0, inputGone],
    ],
  ]);
});

test("an old alert stays with its script's line from its first run on", async () => {
  const line = (label: string, value: number) => ({ label, values: Array(3000).fill(value) });
  const run = async (label: string, ...plots: object[]) => {
    runScript.mockResolvedValue({ ok: true, out: { plots, inputs: [{ label, def: 3 }] } });
    await passAt(1, 120_000);
    return priceAlerts.get().map((one) => [one.count, scriptTroubleOf(one)?.ai]);
  };
  // No label is kept here, as in an alert from before labels were stored. The first run has to
  // settle which line p0 means, and later runs must keep to that line even if another takes its
  // position.
  const source = studySource("script:4", "p0", { Period: 5 });
  const alert = { op: "gt", price: 1, trigger: "every" } as const;
  // The script was changed before: the name of the second alert still tells which line was meant.
  watch(
    { ...alert, source },
    { id: "b", op: "gt", price: 0, trigger: "every", and: [{ ...alert, source: { ...source, name: "Mine (Sell)" } }] },
  );
  const gone = expect.stringContaining('no longer has the input "Period"');
  // In the first run p0 is Buy at 0, while the name "Mine (Sell)" leads the second alert to the
  // line at 9. In the next run Buy has moved to the second place with 9, so the first alert fires
  // there. Once the input is gone both counts stay as they are.
  expect([
    await run("Period", line("Buy", 0), line("Sell", 9)),
    await run("Period", line("Trend", 0), line("Buy", 9), line("Sell", 0)),
    await run("Length", line("Buy", 9), line("Sell", 9)),
  ]).toEqual([
    [
      [0, undefined],
      [1, undefined],
    ],
    [
      [1, undefined],
      [1, undefined],
    ],
    [
      [1, gone],
      [1, gone],
    ],
  ]);
});

test("an alert gets its symbol's digits, and the account that has all its lines", async () => {
  const line = (drawing: number) => ({ op: "gt", price: 0, line: { drawing, name: "" } }) as const;
  watch({ ...line(1), digits: 2, fixDigits: true }, { ...line(1), and: [line(2)] });
  await passAt(1);
  const [whole, broken] = priceAlerts.get();
  expect([whole.digits, whole.fixDigits, whole.account, broken.account]).toEqual([5, undefined, "mine", undefined]);
});

const fire = (name: string, notify: object, copy?: number) =>
  fireAlert({
    copy,
    ...{ alert: "a", name, symbol: "EURUSD", text: "Up", price: 1, account: "mine" },
    notify: { ...CHART_ALERT_NOTIFY, ...notify },
  });

test("the main process is told of each firing, on the account whose price it watched", async () => {
  await fire("Name", {}, 7);
  const fired = {
    copy: 7,
    alert_id: "a",
    name: "Name",
    symbol: "EURUSD",
    text: "Up",
    price: 1,
    at: new Date().toISOString(),
  };
  expect(zuv.alertFired).toHaveBeenLastCalledWith("mine", expect.objectContaining(fired));
});

test("four toasts stay, each with its sound, for as long as that lasts", async () => {
  // Five are fired and four stay, the newest first, so "1" has to go together with its sound.
  // Those with 0 seconds are gone after 15 seconds, while "2" keeps its own 30.
  for (const name of "12345") await fire(name, { seconds: name === "2" ? 30 : 0 });
  const shown = () => [
    alertToasts
      .get()
      .map(({ title }) => title)
      .join(""),
    sounding.size,
  ];
  expect(shown()).toEqual(["5432", 4]);
  vi.advanceTimersByTime(15_000);
  expect(shown()).toEqual(["2", 1]);
  vi.advanceTimersByTime(15_000);
  expect(shown()).toEqual(["", 0]);
});

test("notices name the account, and what Telegram or the team didn't get is noted on its own entry", async () => {
  zuv.getStatus.mockResolvedValue({
    accounts: ["mine", "other"].map((key) => ({ key, alias: null, label: `${key} 1` })),
  });
  // The first firing is refused with a reason, and the later ones can't reach the service at all.
  // Since all three run at once, each result has to find its own log entry; writing to the newest
  // would mix them up.
  zuv.telegramSend.mockResolvedValueOnce({ ok: false, error: "too many" }).mockRejectedValue(new Error("gone"));
  const look = "Look for a setup. ".repeat(40).trim();
  // The team's instruction has spaces around it and is over 700 characters long. It is expected in
  // the request trimmed but whole, followed by what fired.
  await Promise.all([{}, {}, { team: ` ${look} ` }].map((more) => fire("Name", { telegram: true, ...more })));
  expect(zuv.telegramSend).toHaveBeenCalledWith("🔔 Name (mine 1)\nUp");
  const request = `${look} (alert terpicu: Name\nUp)`;
  expect(asked("open_team_case")).toEqual([{ symbol: "EURUSD", request, origin: "alert", account: "mine" }]);
  expect(alertLog.get().map(({ note }) => note)).toEqual([
    "Peluang tim tidak dibuka: no",
    "Telegram tidak terkirim: Telegram tidak bisa dihubungi.",
    "Telegram tidak terkirim: too many",
  ]);
});

test.each([
  { cut: "the program's end", opened: false, wait: 0 },
  { cut: "the program's end right after its case was open", opened: true, wait: 0 },
  // The program may still be opening it.
  { cut: "the page's end", opened: false, wait: 900_000 },
])("after $cut, a firing is told again if the team didn't get it, and opens no case late", async (about) => {
  const { cut, opened, wait } = about;
  vi.stubGlobal("reportError", vi.fn());
  const since = Date.now();
  const notify = { ...CHART_ALERT_NOTIFY, team: "Look" };
  const fired = { id: cut, alert: "a", name: "Name", symbol: "EURUSD", text: "Up", price: 1, account: "mine" };
  watch({ state: "fired", account: "mine", notify });
  alertLog.set([{ ...fired, at: since, read: true, telling: { notify, since } }]);
  // A start later than the firing means that the program which was to open the case has ended, so
  // the answer can be looked up at once. An earlier start means it is still the same program, and
  // its request may yet succeed within the 15 minutes.
  zuv.getStatus.mockResolvedValue({ accounts: [], app: { since: wait ? since - 1 : since + 1 } });
  const cases = opened ? [{ id: 7, symbol: "EURUSD", created_at: new Date(since).toISOString() }] : [];
  zuv.tool.mockResolvedValue({ ok: true, data: { cases } });
  tellCutShort("mine");
  // Called twice to show that a firing already being followed up isn't taken on again: the cases
  // are listed once.
  tellCutShort("mine");
  await vi.advanceTimersByTimeAsync(wait / 2);
  expect(asked("list_team_cases")).toHaveLength(wait ? 0 : 1);
  await vi.advanceTimersByTimeAsync(wait / 2);
  // If the case was opened, the entry keeps its text and stays read, and the alert gets the case's
  // number. If not, the text gains a line saying that the team wasn't started, the entry becomes
  // unread, and the alert is marked as without a team.
  const text = opened ? "Up" : expect.stringMatching(/^Up\nTerpicu .*Tim Trading AI tidak dimulai\.$/);
  expect(alertLog.get()).toMatchObject([{ at: since, text, read: opened }]);
  expect(alertLog.get()[0].telling).toBeUndefined();
  expect(priceAlerts.get()).toMatchObject([opened ? { case: 7 } : { noTeam: true }]);
  expect(asked("open_team_case")).toEqual([]);
});

test("a notice leads to its alert's account, and tells where the team wasn't put to work after all", async () => {
  zuv.getStatus.mockResolvedValue({ accounts: [] });
  await fire("Name", { toast: true, system: true, team: "Look" });
  // The notice goes out at once and isn't held up by the team's answer. After the refusal the same
  // notice is sent again with a longer body, and the toast is changed in place, so there is still
  // one.
  const [[first], [second]] = zuv.desktopNote.mock.calls.slice(-2);
  expect(first).toMatchObject({ title: "Name", body: "Up", route: "alert", account: "mine" });
  const text = "Up\nPeluang tim tidak dibuka: no";
  expect(second).toEqual({ ...first, body: text });
  expect(alertToasts.get()).toMatchObject([{ title: "Name", text }]);
});

test("what the team is to get is noted with the firing until it has answered", async () => {
  let answer = (_: object) => {};
  // The bridge's answer is held back, so the state in between can be seen. The note in the log
  // entry must exist before the answer comes, because it is what lets a firing that was cut off be
  // followed up later.
  zuv.tool.mockReturnValue(new Promise((answered) => (answer = answered)));
  const done = fire("Name", { team: "Look" });
  expect(alertLog.get()).toMatchObject([{ telling: { notify: { team: "Look" } } }]);
  answer({ ok: true, data: { id: 7 } });
  await done;
  expect(alertLog.get()[0].telling).toBeUndefined();
});
