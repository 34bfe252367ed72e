/*
 * Checks the chart drawings layer by layer, on short rows of prices whose swings can be counted by
 * hand. Most cases go through one helper that turns the drawings into text, with times as bar
 * numbers, so that an expectation reads as label, bar and price. Equal levels, previous days,
 * session boxes and trend lines are also tested directly, without the drawing step. The last test
 * uses a long series to reach the limit on a set's size.
 */
import { expect, test } from "vitest";
import { type Row, realistic } from "../studies/testing.ts";
import { type ChartAnalysisOptions, chartAnalysis } from "./chart-analysis.ts";
import { equalLevels, previousLevels } from "./liquidity-levels.ts";
import { sessionBoxes } from "./session-boxes.ts";
import { brokerCandles } from "./testing.ts";
import { trendLines } from "./trend-lines.ts";

const HOUR = 3600;
/**
 * A Monday at midnight, which the tests of weeks and sessions count from.
 */
const START = Date.UTC(2024, 0, 1) / 1000;

/** The drawings as text, their times in bars. */
function drawn(rows: Row[], options: Partial<ChartAnalysisOptions>, daily: Row[] = []): string[] {
  const all = { tfSeconds: HOUR, wing: 1, ...options };
  // The added 1000 is the forming candle. It must leave no trace in the structure, but its time
  // sets where zones end.
  const { items } = chartAnalysis(brokerCandles([...rows, 1000]), brokerCandles(daily, 1440), all);
  return items.map(({ text, points, far }) => {
    const places = points.map(({ t, p }) => `${(t - START) / HOUR}:${p}`);
    return [text, ...places, ...(far ? ["far"] : [])].join(" ");
  });
}

/**
 * With a wing of 1, the highs are 4, 6 and 8 at bars 1, 4 and 8, and the lows 3, 2 and 7 at bars
 * 2, 6 and 9. The first high and the first low have none before them to be compared with, so they
 * get no label.
 */
const waves = [2, 4, 3, 5, 6, 4, 2, 7, 8, 7, 9];

test("breaks from the candle that made their level, and labelled swings", () => {
  expect(drawn(waves, { layers: ["structure"] })).toEqual([
    ...["CHoCH 4:6 7:6", "BOS 8:8 10:8"],
    ...["HH 8:8", "HL 9:7"],
  ]);
  expect(drawn(waves, { layers: ["structure"], density: "full" })).toEqual([
    ...["BOS 1:4 3:4", "CHoCH 2:3 6:3", "CHoCH 4:6 7:6", "BOS 8:8 10:8"],
    ...["HH 4:6", "LL 6:2", "HH 8:8", "HL 9:7"],
  ]);
});

test("zones reach past the last candle; compact keeps the nearest on either side of the price", () => {
  // Each price lies 10 above the one before, so the candles on either side of bars 1 to 4 leave a
  // gap. The last runs from 40 to 60; the forming candle is bar 6, and 12 bars more give 18.
  const rows = [1, 2, 3, 4, 5, 6].map((price) => 10 * price);
  expect(drawn(rows, { layers: ["zones"] })).toEqual(["FVG bullish 4:40 18:60"]);
  expect(drawn(rows, { layers: ["zones"], density: "full" })).toHaveLength(4);
  // Thirty narrow candles bring the average range down. The oldest gap ends 30 below the price,
  // which is then more than four ranges away.
  const quiet = new Array(30).fill([60, 60.5, 59.5, 60]);
  const [first] = drawn([...rows, ...quiet], { layers: ["zones"], density: "full" });
  expect(first).toBe("FVG bullish 1:10 48:30 far");
});

test("levels at the same price share a line, a high and a low never do", () => {
  // The 7 is today's forming day, so the levels come from the day before it.
  const daily = [[5, 8, 5, 6], 7];
  // The market turned at 8 twice, and twice at 5.
  const rows = [6, 8, 5, 8, 5, 6];
  // A shared line keeps the time of the level that came first, here the previous day's 0 and not
  // bar 1.
  expect(drawn(rows, { layers: ["liquidity"] }, daily)).toEqual(["PDH + EQH 0:8", "PDL + EQL 0:5"]);
  // The day's low and the equal highs are both at 8 and still get a line each.
  expect(drawn(rows, { layers: ["liquidity"] }, [[8, 9, 8, 8], 7])).toEqual([
    "PDH 0:9",
    "PDL 0:8",
    "EQH 1:8",
    "EQL 2:5",
  ]);
});

test("previous day and week, without weekends", () => {
  // From Monday on; today is the Monday after.
  const days = brokerCandles([5, 9, 3, 9, 6, 1, 99, 7], 1440);
  const told = (count: number) =>
    previousLevels(days.slice(0, count)).map(({ label, price, time }) => {
      return `${label} ${price} ${(time - START) / 86_400}`;
    });
  // Saturday's 1 and Sunday's 99 are passed over, so Friday is the previous day. Of the two 9s,
  // the week's high takes the earlier.
  expect(told(8)).toEqual(["PDH 6 4", "PDL 6 4", "PWH 9 1", "PWL 3 2"]);
  expect(told(3)).toEqual(["PDH 9 1", "PDL 9 1"]);
  expect(told(1)).toEqual([]);
});

test.each<[string, number[], number, string[]]>([
  ["within the tolerance, at the outer price", [1, 5, 2, 5.2, 1], 0.3, ["EQH 5.2"]],
  ["too far apart", [1, 5, 2, 5.2, 1], 0.1, []],
  ["passed since", [1, 5, 2, 5, 1, 6], 0, []],
  ["three make one", [1, 5, 2, 5, 3, 5, 1], 0, ["EQH 5"]],
  ["lows", [9, 5, 8, 5, 9], 0, ["EQL 5"]],
])("equal levels: %s", (_name, prices, tolerance, expected) => {
  // This list has no forming candle: the function is given closed ones only.
  const levels = equalLevels(brokerCandles(prices), 1, tolerance);
  expect(levels.map(({ label, price }) => `${label} ${price}`)).toEqual(expected);
});

test("session boxes of the last candle's UTC day", () => {
  // Three hours ahead of UTC: the day begins with bar 3.
  const candles = brokerCandles([9, 9, 9, 5, 6, 7, 6, 6, 6, 6, 4, 8]);
  const boxes = sessionBoxes(candles, HOUR, 3).map((box) => ({
    ...box,
    from: (box.from - START) / HOUR,
    to: (box.to - START) / HOUR,
  }));
  // Asia leaves out the 9s, which belong to the UTC day before. London ends at 12, the close of
  // the last candle, and not at the session's own end.
  expect(boxes).toEqual([
    { name: "Asia", from: 3, to: 10, high: 7, low: 5 },
    { name: "London", from: 10, to: 12, high: 8, low: 4 },
  ]);
  // Candles of two hours get no boxes, and neither does a chart without the broker's offset.
  expect(sessionBoxes(candles, 2 * HOUR, 3)).toEqual([]);
  expect(drawn([5], { layers: ["sessions"] })).toEqual([]);
});

test("trend lines through swings that no close has left behind", () => {
  const lines = (prices: number[]) =>
    trendLines(brokerCandles(prices), 1, 0.1).map(
      ({ side, a, b, touches }) => `${side} ${a.price} ${b.price} ${touches}`,
    );
  // The line climbs 1 a bar from the 3 at bar 3. It is at 7 on bar 7, where the last candle makes
  // the third touch.
  expect(lines([5, 1, 5, 3, 7, 5, 9, 7])).toEqual(["up 3 5 3"]);
  expect(lines([5, 9, 5, 7, 3, 5, 1])).toEqual(["down 7 5 2"]);
  // The 6 lies over the 5: the line goes back to the 1.
  expect(lines([9, 1, 9, 6, 9, 5, 9])).toEqual(["up 1 5 2"]);
  // The same line, but the last close of 2 lies far below the 7 that it has reached by then.
  expect(lines([5, 1, 5, 3, 7, 5, 9, 2])).toEqual([]);
});

test("the fib runs from the earlier to the later of the last swings", () => {
  const options = { tfSeconds: HOUR, wing: 1, layers: ["fib"] } as const;
  const { items, range, price } = chartAnalysis(brokerCandles([3, 9, 5, 7, 6]), [], options);
  // The 7 at bar 3 is the last closed candle, so it isn't a swing yet. The fib runs from the 9 at
  // bar 1 to bar 4 + 12 = 16.
  expect(items[0]).toMatchObject({
    points: [
      { t: START + HOUR, p: 9 },
      { t: START + 16 * HOUR, p: 5 },
    ],
    prices: [5, 9],
  });
  // Where the price is now counts, and not where the last candle closed.
  expect(price).toBe(6);
  // The last close of 7 would count as premium, since the middle itself belongs to the upper half;
  // the current 6 doesn't.
  expect(range).toEqual({ low: 5, high: 9, equilibrium: 7, price_in: "discount" });
  // Here only the 9 is a swing. Without a low there is neither a fib nor a range.
  expect(chartAnalysis(brokerCandles([3, 9, 5, 1000]), [], options)).toMatchObject({ items: [], left_out: 0 });
});

test("a set holds the thirty drawings nearest to the price, in the order of their layers", () => {
  const candles = realistic(300).map((candle) => ({ ...candle, time: Date.parse(candle.time) / 1000, spread: 10 }));
  // The reverse of the drawing order. The places found must therefore fall, which shows that the
  // order asked for has no effect.
  const layers = ["trend", "fib", "sessions", "liquidity", "zones", "structure"] as const;
  const { items, left_out } = chartAnalysis(candles, candles.slice(0, 15), {
    ...{ tfSeconds: HOUR, serverOffsetHours: 2, layers, density: "full" },
  });
  expect(items).toHaveLength(30);
  expect(left_out).toBeGreaterThan(0);
  const places = items.map(({ layer }) => layers.indexOf(layer));
  expect(places).toEqual(places.toSorted((a, b) => b - a));
});
