/*
 * Tests what a drawing's menu offers and what its entries do, from copies and hiding to alerts and
 * order drafts. chartWith builds a real ChartDrawings and DrawingEditor over a scope with fixed
 * prices; a test then runs an entry, or a function behind it, and reads the drawings list or the
 * draftOrder mock. Tool calls and the offset between two accounts' clocks are mocked. The offered
 * risk and the chart kind and scale of a symbol outlive a test, so tests that change them put them
 * back with onTestFinished.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { because } from "../../../shared/refusals/refusals.ts";
import { parseTimeframe, STANDARD_TIMEFRAMES } from "../../base/chart/timeframes.ts";
import { canRun } from "../../base/widgets/commands.ts";
import { DrawingEditor } from "../../drawings/editor.ts";
import { type DrawingInput, unsavedDrawing } from "../../drawings/record.ts";
import { ChartDrawings } from "../../drawings/store/chart-drawings.ts";
import { drawingAlertEntries } from "../alerts/drawing-entries.ts";
import { copiedDrawing, copyDrawing, duplicateDrawing, pasteDrawing } from "../drawing-copies.ts";
import { chartKindOf, priceScaleOf } from "../symbol-prefs.ts";
import { keepRisk, offerRisk, riskOf } from "../trading/planned-order.ts";
import { drawingMenu } from "./drawing-menu.ts";

/**
 * vi.mock is lifted above the imports, so the function that its factory hands out has to be made
 * by vi.hoisted, or it would not exist yet.
 */
const callTool = vi.hoisted(() => vi.fn());
vi.mock("../../base/data/call-tool.ts", () => ({ callTool }));

/** The clock of account b is three hours behind that of a. */
vi.mock("../../account/server-clock.ts", () => ({
  // In seconds: asked for b against a it gives -10800, for a against b 10800, and 0 for an account
  // against itself.
  clockAhead: (account: string, of: string) => (account === of ? 0 : account === "b" ? -10_800 : 10_800),
}));

/**
 * Two hours long, which is two candles on H1, and 20 high. Times are in seconds.
 */
const TREND: DrawingInput = {
  kind: "trend",
  points: [
    { t: 0, p: 2300 },
    { t: 7200, p: 2320 },
  ],
};

/** A chart on H1 with one drawing; changes show at once, and the store never answers. */
function chartWith(input: DrawingInput, account = "a") {
  // The entries change this store directly, so a test can read drawings.list right after a run.
  const drawings = new ChartDrawings({
    symbol: "XAUUSD",
    account,
    call: () => new Promise(() => {}),
    rested() {},
  });
  void drawings.add(input);
  const editor = new DrawingEditor(drawings);
  const scope = {
    symbol: "XAUUSD",
    awaited: false,
    digits: 2,
    plan: parseTimeframe("H1")!,
    bid: 2310,
    ask: 2310.2,
    lastClose: 2310,
    baseName: (name: string) => name,
    editor,
    draftOrder: vi.fn(),
  };
  // Builds the menu anew at each call, so it sees the first drawing as it stands then. The start
  // of a label is enough, since some labels go on with a name or a timeframe; where none matches,
  // the test fails on undefined.
  const entry = (label: string) =>
    drawingMenu(scope, drawings.list[0].id).find((item) => item.label.startsWith(label))!;
  return { drawings, scope, entry };
}

// Without a price the copy of the trend moves 10800 s, or three H1 candles, to the right and 3
// down, and that of the level at 2300 goes 1.15 down. With 2400.5 the first point takes that
// price, the times stay, and the second point keeps its distance of 20.
test.each([
  [
    TREND,
    undefined,
    [
      [10_800, 2297],
      [18_000, 2317],
    ],
  ],
  [
    TREND,
    2400.5,
    [
      [0, 2400.5],
      [7200, 2420.5],
    ],
  ],
  [{ ...TREND, kind: "hline" as const, points: [TREND.points[0]] }, undefined, [[10_800, 2298.85]]],
])("a copy lies beside its drawing, or at the price asked for (%#)", (input, price, points) => {
  // The original is locked to show that a copy takes over the colour but not the lock. The copy is
  // also what is selected afterwards.
  const { drawings, scope } = chartWith({ ...input, color: 4, locked: true });
  duplicateDrawing(scope, drawings.list[0], price);
  expect(scope.editor.selected.get()).toMatchObject({
    color: 4,
    locked: false,
    points: points.map(([t, p]) => ({ t, p })),
  });
});

// Drawing 7 has a risk of its own, 20, while 8 has none and so reads the 300 that was offered
// last. The copy must get 20, though it is made after the 300.
test("a planned position that is copied has the risk of its original, whatever was typed for another since", () => {
  const points = [2300, 2290, 2320].map((p) => ({ t: 0, p }));
  const { drawings, scope } = chartWith({ kind: "long", points });
  drawings.take([{ ...drawings.list[0], id: 7 }]);
  // Puts back 10, which the test of the order form below expects as risk_usd.
  onTestFinished(() => void offerRisk(10));
  keepRisk(7, 20);
  offerRisk(300);
  expect([riskOf(7), riskOf(8)]).toEqual([20, 300]);
  duplicateDrawing(scope, drawings.find(7)!);
  expect(riskOf(drawings.list.at(-1)!.id)).toBe(20);
});

// The trend rises from 2300 to 2320, a factor of 1.008696. From the latest close of 1.39 that
// leads to 1.402087, and from 1.5 to 1.513043, both rounded to the 6 digits of the other symbol.
test.each([
  [undefined, [1.39, 1.402087]],
  [1.5, [1.5, 1.513043]],
])("pasted on another symbol it lies at %s or at the latest price, as high in percent", (price, prices) => {
  const { drawings, scope } = chartWith(TREND);
  copyDrawing(scope, drawings.list[0]);
  const pound = { ...scope, digits: 6, lastClose: 1.39, baseName: () => "GBPUSD" };
  pasteDrawing(pound, copiedDrawing.get()!, price);
  expect(drawings.list.at(-1)?.points.map(({ p }) => p)).toEqual(prices);
});

// 90000 is 01:00 on the second day; three hours less gives 79200, 22:00 on the day before. On D1 a
// time at the very start of a day, 86400, stays as it is: moved by the clock it would fall into
// the previous daily candle.
test.each([
  ["H1", 90_000, 79_200],
  ["D1", 90_000, 79_200],
  ["D1", 86_400, 86_400],
])("pasted on another account, on %s, it lies in its place by that broker's clock", (tf, t, there) => {
  const vline: DrawingInput = { kind: "vline", points: [{ t, p: 2300 }] };
  const { drawings, scope } = chartWith(vline);
  copyDrawing(scope, drawings.list[0]);
  // This chart already has a drawing of its own, so the pasted one is the last in its list.
  const other = chartWith(TREND, "b");
  pasteDrawing({ ...other.scope, plan: parseTimeframe(tf)! }, copiedDrawing.get()!);
  expect(other.drawings.list.at(-1)?.points).toEqual([{ t: there, p: 2300 }]);
});

// Null means every timeframe, so hiding on H1 leaves the standard ones without H1. If H1 was the
// sole one, nothing is left, and the drawing is hidden as a whole instead of getting an empty
// list.
test.each([
  [null, { tfs: STANDARD_TIMEFRAMES.filter((tf) => tf !== "H1"), hidden: false }],
  [["H1"], { hidden: true }],
])("hidden on H1, a drawing for %s stays on the others, and never comes to all", (tfs, after) => {
  const { drawings, entry } = chartWith({ ...TREND, tfs });
  entry("Sembunyikan di H1").run();
  expect(drawings.list[0]).toMatchObject(after);
});

test("a ray takes an alert only if it leads to the right, and a trend line either way", () => {
  const { scope } = chartWith(TREND);
  // One flag for each alert entry that the drawing gets: whether it can be run. The lists of one
  // below also check that there is a single entry.
  const takes = (kind: "ray" | "trend", points: DrawingInput["points"]) =>
    drawingAlertEntries(scope, unsavedDrawing(7, "XAUUSD", { kind, points })).map(canRun);
  const leftwards = TREND.points.toReversed();
  expect([takes("ray", TREND.points), takes("ray", leftwards), takes("trend", leftwards)]).toEqual([
    [true],
    [false],
    [true],
  ]);
  // A line that slopes over bricks, or on a logarithmic scale, runs elsewhere over the candles that an alert reads.
  const level = TREND.points.map(({ t }) => ({ t, p: 2300 }));
  // Both settings are kept by symbol outside the chart built here, so they are cleared when the
  // test ends, even if an expectation fails halfway.
  const [kind, scale] = [chartKindOf("XAUUSD"), priceScaleOf("XAUUSD")];
  onTestFinished(() => void [kind.clear(), scale.clear()]);
  // Under either change the sloping line loses its alert, while the level keeps it because its
  // price is the same at any time.
  for (const change of [() => kind.set("renko"), () => scale.set({ mode: "log", invert: false })]) {
    change();
    expect([takes("trend", TREND.points), takes("trend", level)]).toEqual([[false], [true]]);
    // Takes renko back before the logarithmic scale is set, so that the second round tests the
    // scale alone.
    kind.clear();
  }
});

test("a level between bid and ask offers no limit order, which would be refused there", () => {
  // 2310.1 lies between the bid of 2310 and the ask of 2310.2. It isn't below the bid, so the
  // entry is worded as a sell limit, but it can't be run.
  const { entry } = chartWith({ kind: "hline", points: [{ t: 0, p: 2310.1 }] });
  expect(canRun(entry("Buat sell limit"))).toBe(false);
});

test("a locked level above the bid offers a sell limit, and can't be deleted", () => {
  const { scope, entry } = chartWith({ kind: "hline", points: [TREND.points[1]], locked: true });
  entry("Buat sell limit").run();
  // The entry also passes a changer. toHaveBeenCalledWith treats a key that is undefined like a
  // missing one, so this holds as long as the drawing has none.
  expect(scope.draftOrder).toHaveBeenCalledWith({ symbol: "XAUUSD", side: "SELL", type: "limit", price: 2320 });
  expect(canRun(entry("Hapus"))).toBe(false);
});

const TOO_SMALL = because("minimum_lot_risks_more", { least: 0.01, loss: 256, own: 256, currency: "USD" });
const CUT = because("risk_cut_to_limit", { asked: 10, most: 5 });

// The planned entry is 2310. At a bid of 2312 it becomes a limit order there, with the lot from
// the answer; a lot of 0 takes its reasons along as noLot, and a failed call gives 0 without any.
// At 2309.9 the draft is a market order without a price, and insteadOf keeps the planned price,
// the risk and the reasons for a smaller lot.
test.each([
  [2312, { ok: true, data: { lots: 0.03 } }, { type: "limit", price: 2310, volume: 0.03 }],
  [
    2312,
    { ok: true, data: { lots: 0, why: [TOO_SMALL] } },
    { type: "limit", price: 2310, volume: 0, noLot: [TOO_SMALL] },
  ],
  [2312, { ok: false, error: "no answer" }, { type: "limit", price: 2310, volume: 0 }],
  [
    2309.9,
    { ok: true, data: { lots: 0.02, why: [CUT] } },
    { type: "market", price: undefined, volume: 0.02, insteadOf: { price: 2310, risk: 10, why: [CUT] } },
  ],
])(
  "a planned position at 2310, with a bid of %d, takes the lot of its own entry to the order form, or none (%#)",
  async (bid, sized, order) => {
    const info = { ok: true, data: { bid, ask: bid + 0.2, point: 0.01, stops_level: 0 } };
    // Answers by the tool's name: the symbol's prices for get_symbol_info, and the case's own
    // answer for anything else.
    callTool.mockImplementation(async (tool) => (tool === "get_symbol_info" ? info : sized));
    const points = [2310, 2300, 2330].map((p) => ({ t: 0, p }));
    const { scope, entry } = chartWith({ kind: "long", points });
    entry("Pakai di form order").run();
    // The entry starts the work without handing back a promise, so the test has to wait until the
    // draft arrives.
    await vi.waitFor(() => expect(scope.draftOrder).toHaveBeenCalled());
    expect(scope.draftOrder).toHaveBeenCalledWith({ symbol: "XAUUSD", side: "BUY", sl: 2300, tp: 2330, ...order });
    // The lot is asked for at the price of the order itself: 2310 for the limit order, and no
    // entry price for the market order.
    const asked = { symbol: "XAUUSD", side: "BUY", risk_usd: 10, sl_price: 2300, entry_price: order.price };
    expect(callTool).toHaveBeenLastCalledWith("calc_lot_size", asked);
  },
);
