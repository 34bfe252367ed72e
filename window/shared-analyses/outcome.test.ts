/*
 * Checks analysisOutcome on hand-written candles, then outcomeFromHistory on made-up history. The
 * second part moves `now` further from a fixed posting and expects the same price spikes to give
 * the same verdict. Cases start from one long analysis that risks 10 to gain 30, so its target
 * pays 3 R.
 */
import { expect, test } from "vitest";
import { type AnalysisOutcome, analysisOutcome, type JudgedAnalysis } from "./outcome.ts";
import { outcomeFromHistory } from "./outcome-history.ts";
import { DAY, madeUpHistory } from "./testing.ts";

const MINUTE = 60_000;
const OFFSET = 180 * MINUTE;
const createdAt = "2024-06-03T09:02:00.000Z";
const posted = Date.parse(createdAt);
const long: JudgedAnalysis = { direction: "BUY", entry: 100, sl: 90, tp: 130, createdAt };

type Span = [minutesAfterPosting: number, low: number, high: number];

// A price of 101 counts as entered at once, since 1 is no more than a tenth of the 10 at risk. The
// short's target pays 20 / 10 = 2 R.
test.each<[string, Partial<JudgedAnalysis>, Span[], AnalysisOutcome | undefined]>([
  ["the candle of the posting doesn't count", {}, [[-2, 80, 140]], { state: "waiting" }],
  ["posted at its entry", { price: 101 }, [], { state: "running" }],
  ["entry and stop in one candle", {}, [[3, 90, 105]], { state: "sl", r: -1 }],
  ["entry and target in one candle", {}, [[3, 100, 130]], { state: "tp", r: 3 }],
  ["the service's ratio holds", { rr: 2.456 }, [[3, 100, 130]], { state: "tp", r: 2.46 }],
  ["both levels", {}, [[3, 85, 135]], { state: "sl", r: -1, both: true }],
  [
    "the target before the entry",
    {},
    [
      [3, 110, 130],
      [8, 99, 110],
    ],
    { state: "missed" },
  ],
  ["the entry too late", {}, [[7 * 1440 + 3, 99, 101]], { state: "expired" }],
  ["a short's stop", { direction: "SELL", sl: 110, tp: 80 }, [[3, 99, 110]], { state: "sl", r: -1 }],
  ["a short's target", { direction: "SELL", sl: 110, tp: 80 }, [[3, 80, 100]], { state: "tp", r: 2 }],
  ["no direction", { direction: "NONE" }, [[3, 85, 135]], undefined],
])("%s", (_, fields, spans, outcome) => {
  const candles = spans.map(([after, low, high]) => ({
    time: new Date(posted + OFFSET + after * MINUTE).toISOString(),
    low,
    high,
  }));
  // Now is only a day after the posting, so "expired" must come from the late candle's own time.
  expect(analysisOutcome({ ...long, ...fields }, candles, OFFSET, posted + DAY)).toEqual(outcome);
});

/** The target, and in the same hour (or day) the stop: coarser candles would call it a loss. */
const targetThenStop = (at: number, gap: number): [number, number][] => [
  [at + OFFSET, 130],
  [at + OFFSET + gap, 90],
];

test.each([1, 4, 6, 12, 45, 90])("the outcome is the same after %d days", async (age) => {
  const now = posted + age * DAY;
  const judge = (spikes: [number, number][], analysis = long) =>
    outcomeFromHistory(analysis, madeUpHistory(now + OFFSET, age + 9, spikes), OFFSET, now);
  expect(await judge(targetThenStop(posted + 10 * MINUTE, 10 * MINUTE))).toEqual({ state: "tp", r: 3 });
  expect(await judge([])).toEqual({ state: "running" });
  expect(await judge([], { ...long, entry: 95 })).toEqual({ state: age > 7 ? "expired" : "waiting" });
  // At the younger ages the spikes below would still lie in the future.
  if (age < 12) return;
  // The seam is the first full hour after the expiry, so these spikes still fall on five-minute
  // candles.
  expect(await judge(targetThenStop(posted + 7 * DAY - 30 * MINUTE, 10 * MINUTE))).toEqual({ state: "tp", r: 3 });
  // Candles are hourly by now, so the stop comes two hours after the target to land in another
  // one.
  expect(await judge(targetThenStop(posted + 9 * DAY, 120 * MINUTE))).toEqual({ state: "tp", r: 3 });
});

test("a history that doesn't reach back to the posting gives no verdict", async () => {
  const now = posted + 60 * DAY;
  const read = madeUpHistory(now, 20);
  expect(await outcomeFromHistory(long, read, 0, now)).toBeUndefined();
  // This reader ignores `start` and answers the latest page each time; the search must notice and
  // give up.
  expect(await outcomeFromHistory(long, (timeframe) => read(timeframe, 0), 0, now)).toBeUndefined();
});
