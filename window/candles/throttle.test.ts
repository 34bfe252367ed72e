/*
 * Drives the throttle with made-up times instead of a clock, as one sequence: each call depends on
 * what the calls before it left held.
 */
import { expect, test } from "vitest";
import { timeOfSeconds } from "../base/chart/candle-time.ts";
import { seriesThrottle } from "./throttle.ts";

const series = (count: number, open = 1) =>
  Array.from({ length: count }, (_, i) => ({
    time: timeOfSeconds(i * 60),
    open,
    high: open,
    low: open,
    close: open,
    tick_volume: 1,
  }));

test("a moving bar is held back for the rest of the period; a new bar or symbol passes at once", () => {
  const throttle = seriesThrottle();
  // Equal contents in separate arrays: toBe tells by identity which one came back.
  const [first, taken, moved, longer, other] = [series(3), series(3), series(3), series(4), series(4, 2400)];
  expect(throttle(first, 250, 990).series).toBe(first);
  // Taken at 1000, so the next of the same shape waits until 1000 + 250 = 1250.
  expect(throttle(taken, 250, 1000).series).toBe(taken);
  const held = throttle(moved, 250, 1100);
  expect(held.series).toBe(taken);
  expect(held.passesAt).toBe(1250);
  expect(throttle(moved, 250, 1250).series).toBe(moved);
  expect(throttle(longer, 250, 1251).series).toBe(longer);
  // Same count and times as the series before; only the oldest open, 2400 against 1, lets it
  // through.
  expect(throttle(other, 250, 1252).series).toBe(other);
  expect(throttle(other, 250, 1253).passesAt).toBeUndefined();
});
