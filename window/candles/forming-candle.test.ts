/*
 * Checks how bids reshape the last candle between polls, and when that candle counts as over.
 * Identity matters as much as the figures: a list that didn't change must stay the same object.
 */
import { expect, test } from "vitest";
import { followBid, lastIsOver } from "./forming-candle.ts";

const closed = { time: "2024-06-03T09:00:00Z", open: 1.23, high: 1.24, low: 1.22, close: 1.2342, tick_volume: 9 };
const forming = { time: "2024-06-03T10:00:00Z", open: 1.2342, high: 1.235, low: 1.234, close: 1.2345, tick_volume: 4 };

test("a bid that changes nothing leaves the very same list", () => {
  const candles = [closed, forming];
  const follow = followBid(candles);
  expect(follow(1.2345)).toBe(candles);
  // The first call builds a new list; the second finds the close already at 1.236 and returns that
  // list.
  expect(follow(1.236)).toBe(follow(1.236));
  expect(follow(undefined)).toBe(candles);
  expect(followBid([])(1.2)).toEqual([]);
});

test("the last candle follows the bid and keeps the extremes that it has seen", () => {
  const follow = followBid([closed, forming]);
  follow(1.236);
  follow(1.233);
  const [first, last] = follow(1.2344);
  expect(first).toBe(closed);
  expect(last).toEqual({ ...forming, high: 1.236, low: 1.233, close: 1.2344 });
  expect(forming.close).toBe(1.2345);
  // An ended candle ignores 1.24, though it is above the high.
  expect(follow(1.24, true).at(-1)).toBe(last);
});

test("a candle is over at its end, not a moment before", () => {
  const end = Date.parse("2024-06-03T11:00:00Z") / 1000;
  const over = (now: number) => lastIsOver([closed, forming], now, (start) => start + 3600);
  expect([over(end - 0.01), over(end), lastIsOver([], end, () => 0)]).toEqual([false, true, false]);
});
