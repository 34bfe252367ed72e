/*
 * Drives the multi-chart store as the screen, the user and an AI would, then checks the charts
 * shown, the stored state and whether order presses are held. Each test gets a fake storage and an
 * account of its own through `enter`, which first stops following the account before. `charts`
 * puts the state into one line with a star at the active chart, so that order, symbols and
 * timeframes are compared at once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { layoutForCount } from "../../../shared/chart-layouts.ts";
import { bareChart } from "../../base/chart/view/testing.ts";
import { asActor } from "../../base/data/actor.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { isPressHeld } from "../../base/state/held-presses.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { resetScreenStores } from "../screen-store.ts";
import { chosenSymbol, chosenTimeframe, setSymbol, setTimeframe } from "../state.ts";
import { READY_TIMEFRAME_SETS } from "./arrangement.ts";
import { movedDivider } from "./divider.ts";
import {
  activateChart,
  applyTfSet,
  changeSlot,
  chooseLayout,
  closeChart,
  followMainChart,
  maxedChart,
  openWorkspace,
  resizeSplit,
  savedWorkspaces,
  saveWorkspace,
  shownCharts,
  toggleMaxed,
  toggleSync,
} from "./multi-chart.ts";
import { placeOf } from "./places.ts";

let storage: Map<string, string>;
let stop = () => {};
let accounts = 0;

/** As the screen does when it is shown. */
function enter(account: string): void {
  // A follower left running would still answer each symbol change, and clear the mark that another
  // screen has led here.
  stop();
  setCurrentAccountKey(account);
  stop = followMainChart(account);
}

vi.useFakeTimers();

beforeEach(() => {
  // No press is held any more for what the test before has changed.
  vi.advanceTimersByTime(3000);
  storage = fakeStorage();
  enter(`demo:${++accounts}`);
});
afterEach(resetScreenStores);

const charts = () => {
  const { slots, active } = shownCharts();
  return slots.map(({ symbol, tf }, at) => `${at === active ? "*" : ""}${symbol.slice(0, 3)} ${tf}`).join(", ");
};
const show = (count: number) => chooseLayout(layoutForCount(count));
/**
 * The timeframe m60 becomes H1 once its chart is the main one; beside another chart it stays m60.
 */
const TWO = {
  lay: "c(x,x)",
  slots: [
    { symbol: "BTCUSD", tf: "D1" },
    { symbol: "EURUSD", tf: "m60" },
  ],
  active: 1,
};

// Activating chart 3 holds presses although both charts show gold: another active index is enough.
test("new charts take free timeframes, and the active one survives a smaller layout", () => {
  show(4);
  expect(charts()).toBe("*XAU H1, XAU M5, XAU M15, XAU H4");
  expect(isPressHeld("chart")).toBe(false);
  activateChart(3);
  expect([chosenTimeframe.get(), isPressHeld("chart")]).toEqual(["H4", true]);
  show(2);
  expect(charts()).toBe("XAU H1, *XAU H4");
});

test("a larger layout brings back the charts that a smaller one put away, each in its place", () => {
  show(4);
  changeSlot(1, { symbol: "EURUSD" });
  activateChart(2);
  const before = shownCharts();
  for (const count of [2, 1, 2, 4]) show(count);
  expect(shownCharts()).toEqual(before);
});

// changeSlot holds presses on a new symbol whoever calls it, while a plain setSymbol does so only
// when an actor is set. A new timeframe alone holds nothing.
test.each<[string, boolean, () => void]>([
  ["the user's choice", false, () => setSymbol("EURUSD")],
  ["an AI's click", true, () => asActor({ source: "chat" }, () => setSymbol("EURUSD"))],
  ["an AI's request", true, () => changeSlot(0, { symbol: "EURUSD" })],
  ["an AI's request for another timeframe", false, () => changeSlot(0, { tf: "D1" })],
])("a single chart changed by %s holds the next quick order back: %s", (_, held, change) => {
  setSymbol("XAUUSD");
  change();
  expect(isPressHeld("chart")).toBe(held);
});

// Closing the active last chart activates the one before it, and closing the active first one the
// next. When an earlier chart goes, the active one stays active and its index falls by one.
test.each([
  [3, 2, 2, "XAU H1, *XAU M5"],
  [3, 2, 0, "XAU M5, *XAU M15"],
  [2, 0, 0, "*XAU M5"],
])("of %i charts with %i active, closing %i", (count, active, closed, left) => {
  show(count);
  activateChart(active);
  closeChart(closed);
  expect(charts()).toBe(left);
});

// Fifteen would be left, but one more chart goes with the closed one. It must not be the active
// chart, which moves from index 15 to 13.
test("closing one of sixteen leaves fourteen, and the orders' symbol stays that of the active chart", () => {
  show(16);
  changeSlot(15, { symbol: "EURUSD" });
  activateChart(15);
  closeChart(0);
  expect([shownCharts().slots.length, shownCharts().active, chosenSymbol.get()]).toEqual([14, 13, "EURUSD"]);
});

// With only symbols synced, BTCUSD reaches all three charts and W1 just the changed one. Syncing
// timeframes then spreads the active chart's D1, and the ready set turns that sync off again,
// since its charts differ in nothing but timeframe.
test("a change stays with its chart unless it is synced", () => {
  show(3);
  changeSlot(1, { symbol: "EURUSD" });
  setTimeframe("D1");
  expect(charts()).toBe("*XAU D1, EUR M5, XAU M15");
  toggleSync("symbol");
  changeSlot(2, { symbol: "BTCUSD", tf: "W1" });
  expect(charts()).toBe("*BTC D1, BTC M5, BTC W1");
  toggleSync("tf");
  expect(charts()).toBe("*BTC D1, BTC D1, BTC D1");
  applyTfSet(READY_TIMEFRAME_SETS[0]);
  expect(charts()).toBe("*BTC M1, BTC M5, BTC M15");
});

test("an enlarged chart stays so while another screen is shown, but not on another account", () => {
  show(4);
  toggleMaxed(1);
  resetScreenStores();
  enter(`demo:${accounts}`);
  expect(maxedChart.get()).toBe(1);
  enter("other");
  expect(maxedChart.get()).toBeNull();
});

// The new account's EURUSD becomes the main symbol before anything follows it, so the first
// account's record must stay the same to the letter.
test("an account's charts are read before anything is written over them", () => {
  show(4);
  const first = storage.get(`zuv.multi.demo:${accounts}`);
  storage.set("zuv.multi.real:7", JSON.stringify({ ...TWO, sync: { symbol: false } }));
  enter("real:7");
  expect(charts()).toBe("BTC D1, *EUR H1");
  expect(storage.get(`zuv.multi.demo:${accounts}`)).toBe(first);

  // Another screen chooses a symbol, and leads here.
  stop();
  setSymbol("USDJPY");
  enter("real:7");
  expect(charts()).toBe("BTC D1, *USD H1");
});

test("a chart goes on at the date that it was left at, unless another screen has led to a symbol", () => {
  const place = placeOf(`demo:${accounts}`);
  place.left = bareChart().camera.leave("XAUUSD H1");
  enter(`demo:${accounts}`);
  expect(place.left).toBeDefined();
  // A symbol that is chosen while nothing follows counts as led here, and that drops the date.
  stop();
  setSymbol("XAUUSD");
  enter(`demo:${accounts}`);
  expect(place.left).toBeUndefined();
});

test("each account has its own single chart, unless another screen has led to a symbol", () => {
  const first = `demo:${accounts}`;
  setSymbol("XAUUSD");
  enter("real:8");
  setSymbol("BTCUSD");
  setTimeframe("M5");
  enter(first);
  expect(charts()).toBe("*XAU H1");
  enter("real:8");
  expect(charts()).toBe("*BTC M5");

  // Being led here skips the stored timeframe as well as the symbol, so M5 stays from the account
  // before.
  stop();
  setSymbol("USDJPY");
  enter(first);
  expect(charts()).toBe("*USD M5");
});

test.each([
  ["opens with its own chart", { lay: "x", slots: [{ symbol: "XAUUSD", tf: "H1" }] }, undefined, ["XAUUSD", "H1"]],
  ["shows the symbol that another screen leads to", TWO, "USDJPY", ["USDJPY", "M15"]],
])("after a start on another account, one %s", async (_, charts, led, shown) => {
  storage.set("zuv.symbol", "BTCUSD");
  storage.set("zuv.tf", "M15");
  storage.set("zuv.multi.real:9", JSON.stringify({ ...charts, sync: {} }));
  // Fresh modules stand for a new start, with no account followed yet. The symbol is set only
  // after the import, as the module has to be subscribed to notice that it was led.
  vi.resetModules();
  const [{ followMainChart }, state] = await Promise.all([import("./multi-chart.ts"), import("../state.ts")]);
  if (led) state.setSymbol(led);
  followMainChart("real:9")();
  expect([state.chosenSymbol.get(), state.chosenTimeframe.get()]).toEqual(shown);
});

// An unknown layout or a broken slot discards the whole record in favour of a single chart. A
// wrong active index or wrong sizes cost only themselves, and the surplus slot is dropped.
test.each([
  [{ ...TWO, lay: "c(x, x)" }, "*XAU H1"],
  [{ ...TWO, slots: [TWO.slots[0], { symbol: 5 }] }, "*XAU H1"],
  [{ ...TWO, active: 2, sizes: "none", slots: [...TWO.slots, TWO.slots[0]] }, "*BTC D1, EUR m60"],
])("stored %j shows %s", (state, shown) => {
  storage.set(`zuv.multi.real:${accounts}0`, JSON.stringify(state));
  enter(`real:${accounts}0`);
  expect(charts()).toBe(shown);
});

test("a workspace brings back its charts and sizes; a ninth is refused, a known name replaced in place", () => {
  for (const name of "abcdefgh") saveWorkspace(name);
  show(2);
  resizeSplit("0", [1.4, 0.6]);
  activateChart(1);
  expect([saveWorkspace("i"), saveWorkspace("b")]).toEqual([false, true]);
  // Back to default sizes, so that 1.4 and 0.6 can come only from the workspace opened below.
  resizeSplit("0", undefined);
  const [a, b] = savedWorkspaces();
  openWorkspace(a);
  expect(charts()).toBe("*XAU H1");
  openWorkspace(b);
  expect([charts(), shownCharts().sizes["c(x,x)"]]).toEqual(["XAU H1, *XAU M5", { 0: [1.4, 0.6] }]);
});

// In the second row the total is 4 and the least weight 0.48, so the neighbour can give only 0.52.
// Ten children can't each have 0.12, so their least is 10 × 0.5 / 10 = 0.5.
test.each([
  [[1, 1], 0.1, [1.2, 0.8]],
  [[1, 1, 2], 5, [1.52, 0.48, 2]],
  [[1.5, 1], -5, [0.3, 2.2]],
  [Array(10).fill(1), 5, [1.5, 0.5, ...Array(8).fill(1)]],
])("a divider of %j moved by %d", (weights, share, moved) => {
  expect(movedDivider(weights, 1, share)).toEqual(moved.map((weight) => expect.closeTo(weight)));
});
