/*
 * Pins down where bars of joined timeframes begin and end, and how candles are merged into them.
 * The first table takes a time, finds its bar's start, then feeds that start to the end
 * calculation. The other tests share one short list of candles, joined whole and then by the tail
 * alone, with the full join as the measure for the partial one.
 */
import { expect, test } from "vitest";
import { resampleCandles, resampleTail, timeframeBarEnd, timeframeBucket } from "./resample.ts";
import { parseTimeframe } from "./timeframes.ts";

const tf = (id: string) => parseTimeframe(id)!;
/**
 * Reads a clock text as UTC and gives seconds; a date alone stands for its midnight.
 */
const at = (text: string) => Date.parse(`${text.includes("T") ? text : `${text}T00:00`}Z`) / 1000;
const candle = (clock: string, open: number, close: number) => ({
  time: `2024-06-03T${clock}:00Z`,
  open,
  high: Math.max(open, close) + 1,
  low: Math.min(open, close) - 1,
  close,
  tick_volume: 10,
});

test.each([
  ["M45", "2024-06-03T11:14", "2024-06-03T10:30", "2024-06-03T11:15"],
  ["H5", "2024-06-03T23:00", "2024-06-03T20:00", "2024-06-04"],
  ["H5", "2024-06-04T00:30", "2024-06-04", "2024-06-04T05:00"],
  ["W1", "2024-06-08T12:00", "2024-06-02", "2024-06-09"],
  ["W2", "1970-01-20", "1970-01-18", "1970-02-01"],
  ["D7", "2024-06-08", "2024-06-06", "2024-06-13"],
  ["MN3", "2024-12-31", "2024-10-01", "2025-01-01"],
  ["MN5", "2024-02-10", "2023-10-01", "2024-03-01"],
])("the %s bar that holds %s lasts from %s to %s", (id, time, start, end) => {
  expect(timeframeBucket(tf(id), at(time))).toBe(at(start));
  expect(timeframeBarEnd(tf(id), at(start))).toBe(at(end));
});

/**
 * The 45-minute bars begin at 09:45, 10:30, 11:15 and 12:00. No candle falls into the one of
 * 11:15, so three bars come out, not four.
 */
const QUARTERS = [
  candle("10:15", 5, 6),
  candle("10:30", 6, 9),
  candle("11:00", 9, 4),
  candle("12:15", 4, 5),
  candle("12:30", 5, 7),
];

test("candles are joined by their bar; gaps stay gaps and the candles stay as they were", () => {
  const before = structuredClone(QUARTERS);
  expect(resampleCandles(QUARTERS, tf("M45"))).toEqual([
    candle("09:45", 5, 6),
    { ...candle("10:30", 6, 4), high: 10, tick_volume: 20 },
    { ...candle("12:00", 4, 7), tick_volume: 20 },
  ]);
  expect(QUARTERS).toEqual(before);
  // A timeframe that needs no joining returns the very same array, hence toBe.
  expect(resampleCandles(QUARTERS, tf("M15"))).toBe(QUARTERS);
});

test("joining only the tail gives the same bars, wherever the lists part", () => {
  const bars = resampleCandles(QUARTERS, tf("M45"));
  for (let same = 0; same <= QUARTERS.length; same++) {
    const changed = QUARTERS.slice(same).map((old) => ({ ...old, high: 99 }));
    const candles = [...QUARTERS.slice(0, same), ...changed, candle("12:45", 7, 8)];
    const again = resampleTail(bars, candles, same, tf("M45"));
    expect(again).toEqual(resampleCandles(candles, tf("M45")));
    // With one shared candle the 09:45 bar itself is joined again. From two on, the last shared
    // candle lies in a later bar, so the first must remain the same object.
    if (same > 1) expect(again[0]).toBe(bars[0]);
  }
});
