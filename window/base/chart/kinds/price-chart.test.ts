/*
 * Checks the price-built charts, the automatic box size, Heikin Ashi and the kinds' labels. Bars
 * are mostly compared as short texts of opens and closes, made by `told` from small lists of
 * prices. Two longer runs compare a live chart, which keeps its closed bars between calls, with a
 * fresh build, and count what a quote reads.
 */
import { expect, test } from "vitest";
import type { Candle } from "../../../../core/studies/records.ts";
import { candlesOf, realistic, rounded } from "../../../../core/studies/testing.ts";
import { setLang } from "../../../../shared/i18n/t.ts";
import { MAX_BARS_A_MOVE, MAX_PRICE_BARS } from "./bar-collector.ts";
import { defaultBoxSize, steadyBoxSize } from "./box-size.ts";
import { CHART_KINDS, chartKindLabel, isPriceChartKind, type PriceChartKindId } from "./chart-kinds.ts";
import { heikinAshi } from "./heikin-ashi.ts";
import type { PriceBar, PriceChartOptions } from "./price-bar.ts";
import { buildPriceChart, livePriceChart } from "./price-chart.ts";

const closes = (...prices: number[]) => candlesOf(prices);

/** The bars once all these candles have closed: the live one behind them has not moved yet. */
const settled = (kind: PriceChartKindId, candles: Candle[], options: PriceChartOptions = {}) =>
  buildPriceChart(kind, [...candles, ...closes(candles[candles.length - 1].close)], options);

/** Such as "100>110 110>113?": a forming bar ends in a question mark. */
const told = (bars: PriceBar[]) =>
  rounded(bars)
    .map(({ open, close, forming }) => `${open}>${close}${forming ? "?" : ""}`)
    .join(" ");

/**
 * Taken from the table, so that a new price kind is put through the live chart test without a
 * change here.
 */
const PRICE_KINDS = CHART_KINDS.map(({ id }) => id).filter(isPriceChartKind);

// In the first case 104 snaps to the edge at 100 and 110 completes a brick. The close of 91 is
// still short of 90, the next edge below that brick, so only 90 makes the falling one. Tables with
// `buildPriceChart` treat their last candle as live; those with `settled` have one more behind it.
test.each([
  ["renko turns after two boxes", settled("renko", closes(104, 110, 119.99, 91, 90), { box: 10 }), "100>110 100>90"],
  ["renko with decimal boxes", settled("renko", closes(0.1, 0.3), { box: 0.1 }), "0.1>0.2 0.2>0.3"],
  ["renko without a box", settled("renko", closes(1, 50), { box: 0 }), ""],
  ["a brick on its way", buildPriceChart("renko", closes(100, 110, 113), { box: 10 }), "100>110 110>113?"],
  ["a live close makes no brick", buildPriceChart("renko", closes(100, 110, 75), { box: 10 }), "100>110 100>75?"],
  ["a live close within the brick", buildPriceChart("renko", closes(100, 110, 105), { box: 10 }), "100>110"],
  [
    "a live close at a brick's very edge",
    buildPriceChart("renko", closes(1.0768, 1.0752, 1.0752), { box: 0.0016 }),
    "1.0768>1.0752",
  ],
  ["no closed brick", buildPriceChart("renko", closes(100, 130), { box: 10 }), ""],
  ["line break must break three", settled("linebreak", closes(10, 11, 12, 13, 10, 9)), "10>11 11>12 12>13 12>9"],
  ["line break of one", settled("linebreak", closes(10, 11, 12, 10.5), { lines: 1 }), "10>11 11>12 11>10.5"],
  ["the live candle's line", buildPriceChart("linebreak", closes(10, 11, 12), {}), "10>11 11>12?"],
  ["no line while nothing moves", buildPriceChart("linebreak", closes(10, 10, 10), {}), ""],
  ["kagi turns at exactly a box", settled("kagi", closes(10, 11, 12, 15, 15, 14, 13), { box: 2 }), "10>15 15>13"],
  ["kagi takes the live candle", buildPriceChart("kagi", closes(10, 12, 14), { box: 2 }), "10>14"],
  [
    "X and O turn after three boxes",
    settled("pnf", closes(10, 12, 10.5, 9.5, 11.9, 12), { box: 1 }),
    "10>13 12>9 10>13",
  ],
  ["range cuts a move", buildPriceChart("range", candlesOf([[0, 25, 0, 25]]), { box: 10 }), "0>10 10>20 20>25?"],
  ["range walks to the high first", settled("range", candlesOf([[10, 14, 0, 2]]), { box: 10 }), "10>4 4>2?"],
  ["a range bar of exactly a box stays open", settled("range", closes(0, 10), { box: 10 }), "0>10?"],
])("%s", (_name, bars, expected) => expect(told(bars)).toBe(expected));

test("the bricks of one candle are a second apart, and the first has the volume", () => {
  // The jump from 100 to 130 passes three boxes at once. Bars that shared one time could not be
  // told apart by it, hence the steps of a second.
  expect(settled("renko", closes(100, 130), { box: 10 }).map(({ time, tick_volume }) => [time, tick_volume])).toEqual([
    ["2024-01-01T01:00:00Z", 200],
    ["2024-01-01T01:00:01Z", 0],
    ["2024-01-01T01:00:02Z", 0],
  ]);
});

test("a kagi line changes its thickness at the last shoulder or waist, and the next starts so", () => {
  // The fourth line rises from 12 to 18 and passes the shoulder at 15, so it turns thick there.
  // The fifth starts thick and turns thin below the waist at 12. The sixth starts thin and stays
  // so, since 14 is under the shoulder at 18.
  const lines = settled("kagi", closes(20, 10, 15, 12, 18, 11, 14), { box: 2 });
  expect(lines.map(({ thick, flip }) => [thick, flip])).toEqual([
    [false, undefined],
    [false, undefined],
    [false, undefined],
    [false, 15],
    [true, 12],
    [false, undefined],
  ]);
});

test.each(PRICE_KINDS)(
  "%s: quotes and new candles give what a fresh build gives, and change no bar given before",
  (kind) => {
    const all = realistic(400);
    const build = livePriceChart();
    const given: [PriceBar[], string][] = [];
    // Goes on by one or two candles at a time: 1, 3, 4, 6, 7. So the live chart has to take up one
    // closed candle as well as several.
    for (let n = 1; n <= all.length; n += 1 + (n % 3))
      for (const move of [1.3, -0.9, 0]) {
        // The quote is a new record, but the closed candles stay the same ones, by which the live
        // chart knows them again. With the second and third move nothing but the live candle
        // differs.
        const live = all[n - 1];
        const close = live.close + move;
        const quoted = { ...live, close, high: Math.max(live.high, close), low: Math.min(live.low, close) };
        // Now and then the oldest candle leaves.
        const candles = [...all.slice(Math.floor(n / 150), n - 1), quoted];
        // `build` carries its collector from call to call, while `buildPriceChart` starts with
        // none, so equal texts show that carrying on loses nothing.
        const bars = build(kind, candles, { box: 0.4 });
        expect(JSON.stringify(bars)).toBe(JSON.stringify(buildPriceChart(kind, candles, { box: 0.4 })));
        given.push([bars, JSON.stringify(bars)]);
      }
    // Two empty lists would be equal as well, so this makes sure that there were bars to compare.
    expect(given.at(-1)?.[0].length).toBeGreaterThan(5);
    // The texts were taken when the bars were handed out. A later build that wrote into a record
    // it had already given would show up here.
    for (const [bars, then] of given) expect(JSON.stringify(bars)).toBe(then);
  },
);

test.each(["renko", "range"] as const)(
  "%s: a tiny box keeps the newest bars, and a quote reads no closed candle",
  (kind) => {
    let reads = 0;
    // Each candle counts the reads of its fields. Comparing two candles by identity reads no field
    // and is not counted.
    const candles = realistic(50_000, 25).map(
      (candle) =>
        new Proxy(candle, {
          get(target, key) {
            reads++;
            return Reflect.get(target, key);
          },
        }),
    );
    const build = livePriceChart();
    const bars = build(kind, candles, { box: 0.01 });
    const live = candles[candles.length - 1];
    expect(bars.length).toBeGreaterThanOrEqual(MAX_PRICE_BARS);
    expect(bars.at(-1)?.close).toBeCloseTo(live.close, 1);
    // The small surplus over 0.01 allows for rounding. Forming bars are left out because renko's
    // outline may span many boxes.
    expect(bars.every(({ high, low, forming }) => forming || high - low < 0.0100001)).toBe(true);

    const jumped = candles.with(-1, { ...live, close: 1e6, high: 1e6 });
    // Set to zero only now, as spreading `live` above has read its fields. The jumped candle is a
    // plain record and counts nothing.
    reads = 0;
    const next = build(kind, jumped, { box: 0.01 });
    expect(reads).toBe(0);
    expect(next[0]).toBe(bars[0]);
    // A jump to a million is some hundred million boxes of 0.01, so without the limit on a single
    // move this would not end in reasonable time.
    expect(next.length).toBeLessThanOrEqual(MAX_PRICE_BARS + MAX_BARS_A_MOVE);
    expect(next.at(-1)?.close).toBe(1e6);
  },
);

// Two candles are too few for a mean, so 500 gives a thousandth, 0.5. In the second case the range
// 0.0001234 is cut to 0.00012, and the live candle's high of 2 has no say. A thousandth of 1 is
// raised to the point, 0.01.
test.each([
  ["too few candles", closes(500, 501), 2, 0.5],
  [
    "two figures of the true range, without the live candle",
    candlesOf([1, [1, 1.0001234, 1, 1], [1, 2, 1, 1]]),
    5,
    0.00012,
  ],
  ["nothing moves", closes(2000, 2000, 2000), 2, 2],
  ["never under a point", closes(1, 1, 1), 2, 0.01],
])("the automatic box: %s", (_name, candles, digits, box) => expect(defaultBoxSize(candles, digits)).toBe(box));

test("an automatic box stays until the candles have outgrown it", () => {
  const boxOf = steadyBoxSize();
  // Of three candles only the middle one is measured, so the box comes out as `size`.
  const spanning = (size: number) => candlesOf([1, 2, 3].map(() => [100, 100 + size, 100, 100]));
  const boxes = [10, 12, 14, 16, 12, 9].map((size) => boxOf("XAUUSD M1", spanning(size), 2));
  const beside = ["EURUSD M1", "XAUUSD M1"].map((of) => boxOf(of, spanning(12), 2));
  // Each size is held against the box in use, not the size before: 14 is 1.4 times 10 and changes
  // nothing, 16 is 1.6 times and does. Later 12 keeps 16, but 9 replaces it. The other name starts
  // with its own 12 and leaves the 9 alone.
  expect([...boxes, ...beside]).toEqual([10, 10, 10, 16, 16, 9, 12, 9]);
});

test("Heikin Ashi opens in the middle of the computed body before", () => {
  const candles = candlesOf([
    [10, 12, 9, 11],
    [13, 15, 13, 15],
  ]);
  // The second candle's low becomes 10.5, since its computed open lies under its real low of 13.
  expect(heikinAshi(candles)).toMatchObject([
    { open: 10.5, high: 12, low: 9, close: 10.5 },
    { open: 10.5, high: 15, low: 10.5, close: 14, time: candles[1].time },
  ]);
});

test("kinds are named in the language of the moment", () => {
  // The table was made at import, before this call, so the English names show that they are
  // translated when read.
  setLang("en");
  expect(["hollow", "pnf", "range", "other"].map(chartKindLabel)).toEqual([
    "Hollow candles",
    "Point & figure",
    "Range",
    "other",
  ]);
  // The language is shared by the whole module, so it is put back for whatever runs after.
  setLang("id");
});
