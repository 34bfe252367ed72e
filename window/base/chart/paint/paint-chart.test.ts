/*
 * Checks the chart painter by what reaches the canvas. A canvas that takes notes stands in for a
 * real one: paint runs paintChart on it and hands back the noted shapes, and told turns them into
 * short strings that a table can compare. Further tests cover whole device pixels, the cost of
 * very long histories, what a study contributes, and the order of the texts. The expected numbers
 * rest on the frame from frameOf, where a price p lies at 400 - p and a bar takes 10 pixels unless
 * a test changes that.
 */
import { expect, test } from "vitest";
import { candlesOf, realistic } from "../../../../core/studies/testing.ts";
import { CHART_KINDS, type ChartKindId } from "../kinds/chart-kinds.ts";
import type { PriceBar } from "../kinds/price-bar.ts";
import type { StudyView } from "../study-view.ts";
import type { ChartFrame } from "./frame.ts";
import { paintChart } from "./paint-chart.ts";
import { candleBodyWidth } from "./pixels.ts";
import type { PlotItem } from "./plot-item.ts";
import { studyPlotItems } from "./study-items.ts";
import { frameOf, notingCanvas, THEME } from "./testing.ts";
import { contrastInk, themeColor } from "./theme.ts";

function paint(changes: Partial<ChartFrame>) {
  const { ctx, painted } = notingCanvas();
  paintChart(ctx, frameOf(changes), THEME);
  // Runs for every painted frame, so a painter that leaves an opacity, a dash or a baseline behind
  // fails whichever test used it.
  expect([ctx.globalAlpha, ctx.getLineDash(), ctx.textBaseline]).toEqual([1, [], "middle"]);
  return painted;
}

/**
 * Gives the kind of shape, its colour and its coordinates, as in "fillRect up 3,280,5,20"; a dash
 * is only noted as present, not its lengths.
 */
const told = (changes: Partial<ChartFrame>) =>
  paint(changes).map(({ how, color, at, dash }) => `${how} ${color} ${at}${dash.length > 0 ? " dashed" : ""}`);

const series = (kind: ChartKindId, candles: PriceBar[]): PlotItem[] => [
  { type: "candles", kind, candles, first: 0, last: candles.length - 1, base: 100, box: 10 },
];

/**
 * The changes are spread last, so they win over the defaults.
 */
const view = (changes: Partial<StudyView>): StudyView => ({
  ...{ uid: "u", type: "t", name: "n", pane: false, hidden: false, collapsed: false, height: 130, digits: 2 },
  ...{ levels: [], plots: [], ...changes },
});

const plot = (key: string, values: (number | null)[], kind: "line" | "hist" | "dots" = "line") => ({
  ...{ key, label: key, kind, color: 1, width: 1, show: true, values },
});

test("bodies have odd widths up to 11", () => {
  // Odd widths leave the same number of pixels on both sides of a one-pixel wick. Slot 4 allows at
  // most 2.99, which leaves no full pixel for each side and gives 1; slot 4.1 allows 3.09 and
  // gives 3.
  expect([1, 4, 4.1, 5, 8, 10, 18, 100].map((slot) => candleBodyWidth(slot))).toEqual([1, 1, 3, 3, 5, 5, 11, 11]);
});

test("colours by reference, and the ink that reads on one", () => {
  // A number beyond the theme's colours falls back to the ink, and a text without "@" passes
  // through unchanged.
  expect(["@up", "@2", "@7", "#123"].map((ref) => themeColor(THEME, ref))).toEqual(["up", "d2", "ink", "#123"]);
  expect(["#ffff00", "#0000ff"].map(contrastInk)).toEqual(["#000000", "#ffffff"]);
});

/**
 * Open 100, high 130, low 90, close 120: the wick runs from y 270 to 310 and the body from 280 to
 * 300.
 */
const rising = candlesOf([[100, 130, 90, 120]]);
const WICK = "stroke up 5.5,270,5.5,310";

// Each row holds a name, changes to the frame and the shapes in painting order. In the hollow row
// the close of 120 is above its open, hence the panel fill, but below the earlier 150, hence the
// down colour. The kagi pieces overlap around the flip at y 290. The shifted line's tone at index
// 1 colours the segment that ends at bar 2. The cloud's two pieces share the edge at 15.5. In the
// last row two equal tints become one rectangle 20 wide, painted before the prices although listed
// after them.
test.each<[string, Partial<ChartFrame>, string[]]>([
  ["a candle", { series: series("candles", rising) }, [WICK, "fillRect up 3,280,5,20"]],
  [
    "an inverted one",
    { series: series("candles", rising), y: (price) => price },
    ["stroke up 5.5,90,5.5,130", "fillRect up 3,100,5,20"],
  ],
  [
    "a border of its own",
    { series: series("candles", rising), look: { wick: false, parts: { borderUp: "edge" } } },
    ["fillRect up 3,280,5,20", "strokeRect edge 3.5,280.5,4,19"],
  ],
  ["only the wick", { series: series("candles", rising), look: { body: false, borders: false } }, [WICK]],
  [
    "hollow: a doji is filled, a rise under the close before is hollow and down",
    { series: series("hollow", candlesOf([150, [100, 130, 90, 120]])), look: { wick: false } },
    ["fillRect up 3,250,5,1", "fillRect panel 13,280,5,20", "strokeRect down 13.5,280.5,4,19"],
  ],
  [
    "a forming brick is a dashed outline",
    { series: series("renko", [{ ...rising[0], high: 120, low: 100, forming: true }]) },
    ["fillRect panel 3,280,5,20", "strokeRect up 3.5,280.5,4,19 dashed"],
  ],
  [
    "bodies by volume",
    { series: series("volume", candlesOf([100, 50, 0].map((v) => [1, 1, 1, 1, v]))), slot: 20, look: { wick: false } },
    ["fillRect up 5,399,11,1", "fillRect up 28,399,5,1", "fillRect up 50,399,1,1"],
  ],
  [
    "a kagi line that turns thick",
    { series: series("kagi", [{ ...rising[0], thick: false, flip: 110 }]) },
    ["fillRect down 5,290,1,11", "fillRect up 4,279,3,13"],
  ],
  [
    "a gap is never bridged",
    { series: studyPlotItems(view({ plots: [plot("a", [1, 2, null, 4, 5])] }), 0, 4) },
    ["stroke d1 5.5,399,15.5,398", "stroke d1 35.5,396,45.5,395"],
  ],
  [
    "a shifted line takes its tones along, beyond the last bar",
    {
      series: studyPlotItems(
        view({ plots: [plot("a", [null, 1, 2, 3])], draw: { shift: { a: 1 }, lineTones: { a: [null, "up", null] } } }),
        0,
        2,
      ),
    },
    ["stroke up 15.5,399,25.5,398", "stroke d1 25.5,398,35.5,397"],
  ],
  [
    "a histogram's tone decides over its sign",
    { series: studyPlotItems(view({ plots: [{ ...plot("a", [9, 9], "hist"), signed: true }], tone: [1, 0] }), 0, 1) },
    ["fillRect up 3,391,5,9", "fillRect down 13,391,5,9"],
  ],
  [
    "a cloud's pieces meet",
    { series: [{ type: "cloud", first: 0, last: 2, a: [2, 0, 0], b: [1, 1, 1], up: "@up", down: "@down" }] },
    ["fill up 5.5,398,15.5,400,15.5,399,5.5,399", "fill down 15.5,400,25.5,400,25.5,399,15.5,399"],
  ],
  [
    "tints lie under the prices, without seams",
    { series: [...series("highlow", rising), ...studyPlotItems(view({ draw: { bg: [2, 2, null, "up"] } }), 0, 3)] },
    ["fillRect d2 0,0,20,400", "fillRect up 30,0,10,400", "fillRect d0 3,270,5,40"],
  ],
])("%s", (_name, changes, expected) => expect(told(changes)).toEqual(expected));

test.each([1, 1.25, 1.5, 2, 3])("at a pixel ratio of %d all bars fill whole pixels", (ratio) => {
  const candles = realistic(60);
  const kinds = ["candles", "volume", "bars", "columns", "highlow"] as const;
  // A slot of 7.3 and a price scale of 9.7 put bars and prices at fractional positions, so whole
  // pixels come only from the painter's own rounding.
  const shapes = kinds.flatMap((kind) =>
    paint({ ratio, slot: 7.3, y: (p) => (120 - p) * 9.7, series: series(kind, candles) }),
  );
  // Of a stroke, the middle runs through the middle of a pixel.
  const edges = shapes.flatMap(({ how, at }) =>
    at.map((v, k) => v * ratio + (how === "stroke" && k % 2 === 0 ? 0.5 : 0)),
  );
  // Without a least count, an empty list of edges would pass the next check.
  expect(edges.length).toBeGreaterThan(1200);
  // The tolerance absorbs the rounding of dividing by the ratio and multiplying by it again.
  expect(edges.filter((edge) => Math.abs(edge - Math.round(edge)) > 1e-6)).toEqual([]);
});

test("50,000 bars in sight make shapes by the pixel and not by the bar, and lose no spike", () => {
  const candles = realistic(50_000);
  // Both high and close are raised, so kinds that read either one meet the spike. It must be set
  // before the closes are copied into the study's values.
  candles[31_234] = { ...candles[31_234], high: 390, close: 390 };
  const values = candles.map(({ close }) => close);
  const study = view({
    plots: [plot("a", values), plot("b", values, "hist"), plot("c", values, "dots")],
    fill: { upper: values, lower: values, color: 0 },
    draw: { bg: values.map((_, i) => i % 3), marks: values.map((v, i) => ({ i, v, dir: 1, tone: "up" })) },
  });
  for (const items of [...CHART_KINDS.map(({ id }) => series(id, candles)), studyPlotItems(study, 0, 49_999)]) {
    // At 0.02 pixels a bar, 50 bars share each pixel and the whole history spans 1000 pixels.
    const painted = paint({ slot: 0.02, series: items });
    expect(painted.length).toBeLessThan(5000);
    expect(Math.max(...painted.map(({ at }) => at.length))).toBeLessThan(5000);
    // Bar 31,234 lies near x 625 and its price of 390 at y 10. Any neighbouring pair of numbers
    // close to these counts as the spike.
    const hasSpike = (at: number[]) => at.some((x, k) => Math.abs(x - 625) < 3 && Math.abs(at[k + 1] - 10) < 2);
    const isColumns = items[0].type === "candles" && items[0].kind === "columns";
    // Columns are exempt from the spike check, but not from the limits on size.
    if (!isColumns) expect(painted.some(({ at }) => hasSpike(at))).toBe(true);
  }
});

test("a hidden or failed study paints nothing, and of the others only what is in sight", () => {
  const mark = (i: number) => ({ i, v: 1, dir: 1 as const, tone: 0 });
  const box = (i1: number, i2: number | null) => ({ i1, i2, top: 2, bottom: 1, tone: 0 });
  const study = view({
    plots: [plot("a", []), { ...plot("b", []), show: false }],
    draw: { marks: [mark(9), mark(10)], boxes: [box(1, 9), box(1, null), box(21, null)], hlines: [] },
  });
  // In sight are bars 10 to 20, ends included. The mark at 9 and the box that ends at 9 fall out,
  // as does the box that starts at 21; the box from 1 without an end reaches into view. The plot
  // with show false and the empty hlines yield no item.
  expect(studyPlotItems(study, 10, 20)).toMatchObject([
    { type: "boxes", items: [{ i1: 1, i2: null, v1: 2, v2: 1, color: "@0" }] },
    { type: "line" },
    { type: "marks", items: [{ i: 10 }] },
  ]);
  expect(
    [{ hidden: true }, { error: "no" }].flatMap((state) => studyPlotItems({ ...study, ...state }, 10, 20)),
  ).toEqual([]);
});

test("a frame's texts, in their order and all on the middle line; what others paint has its place among them", () => {
  const pane = { lo: 0, hi: 9, ticks: [7], digits: 0, levels: [], series: [] };
  const { ctx, painted } = notingCanvas();
  const write = (text: string) => () => ctx.fillText(text, 0, 0);
  const frame = frameOf({
    ticks: [50, 210],
    bid: 200,
    bidNote: "00:10",
    look: { lastColor: "#ffff00" },
    tags: [
      { price: 100, color: "" },
      { price: 300, color: "", text: "×2" },
    ],
    series: [{ type: "marks", first: 0, last: 0, items: [{ i: 0, v: 1, dir: 1, color: "@up", text: "B" }] }],
    panes: [
      { ...pane, top: 400, height: 30, y: () => 415 },
      { ...pane, top: 430, height: 60, y: () => 460 },
    ],
    cross: { x: 5, time: "09:05" },
  });
  paintChart(ctx, frame, THEME, { behind: write("behind"), over: write("over"), front: write("front") });
  const texts = painted.filter(({ text }) => text);
  // Tick 210 has no figure because it lies under the last price's tag at 200. A tag's own text
  // replaces its price, as "×2" does for 300. The first pane is only 30 high and therefore folded,
  // so just the second shows its 7.
  expect(texts.map(({ text }) => text).join(" ")).toBe("50 behind B 100 ×2 over 200 00:10 7 front 09:05");
  // The mark's text sets a baseline of its own and must put the frame's back, or the texts after
  // it would be listed here too.
  expect(texts.filter(({ baseline }) => baseline !== "middle").map(({ text }) => text)).toEqual(["B"]);
});

test("from far out, a value that a quote renewed in place is still seen", () => {
  const values = new Array<number | null>(20_000).fill(100).fill(null, 0, 5000);
  // Both calls paint the same array object, so a result remembered by the array's identity would
  // miss the change made between them.
  const corners = () =>
    paint({ slot: 0.05, series: studyPlotItems(view({ plots: [plot("a", values)] }), 0, 19_999) })[0].at;
  // The first 5000 values are null, so the line starts at 5000 × 0.05 = 250; a precision of -1
  // allows 5 pixels either way.
  expect(corners()[0]).toBeCloseTo(250, -1);
  values[19_999] = 390;
  expect(corners()).toContain(10);
});
