/*
 * Checks session figures and hourly spreads on the same candles, whose times are two hours ahead
 * of UTC. Both functions must take that offset off first, and must ignore the last entry.
 */
import { expect, test } from "vitest";
import { sessionStats, spreadByHour } from "./session-stats.ts";
import { brokerCandles } from "./testing.ts";

/** Two UTC days of four-hour candles from midnight on, seen on a broker's clock two hours ahead. */
const days = brokerCandles(
  [
    [10, 12, 9, 11, 100],
    [11, 14, 10, 13, 300],
    [13, 15, 12, 12, 200],
    [12, 13, 11, 13, 200],
    [13, 16, 13, 15, 100],
    [15, 15, 14, 14, 100],
    [14, 15, 13, 13, 0],
    [13, 13, 12, 12, 0],
    1000,
  ],
  240,
).map((candle, i) => ({ ...candle, time: candle.time + 2 * 3600, spread: 10 + i }));

test("sessions by UTC day, the forming candle left out", () => {
  // Asia ranges over 5 and 3 on the two days and moves by 3 and -2. Its second day has no ticks
  // and counts as a share of 0, so 40% and 0% average to 20. The last entry would fall at 08:00
  // and give London a second day.
  expect(sessionStats(days, 2, 2)).toEqual({
    asia: {
      ...{ utc_hours: "00:00-07:00", days: 2, avg_range: 4, max_range: 5, closed_up_pct: 50 },
      ...{ avg_move: 0.5, volume_share_pct: 20 },
    },
    london: {
      ...{ utc_hours: "07:00-16:00", days: 1, avg_range: 4, max_range: 4, closed_up_pct: 0 },
      ...{ avg_move: 0, volume_share_pct: 40 },
    },
    new_york: {
      ...{ utc_hours: "12:00-21:00", days: 1, avg_range: 5, max_range: 5, closed_up_pct: 100 },
      ...{ avg_move: 2, volume_share_pct: 40 },
    },
  });
  // The average move of 0.5 is rounded to whole prices here.
  expect(sessionStats(days, 2, 0).asia).toMatchObject({ avg_move: 1 });
  expect(sessionStats(days.slice(0, 3), 2, 2).new_york).toEqual({ days: 0 });
});

test("spreads by the hour in Jakarta", () => {
  // Jakarta is seven hours ahead of UTC, so the candle of 20:00 UTC belongs to 03:00. Two candles
  // fall on 07:00, with spreads of 10 and 16.
  expect(spreadByHour(days, 2)).toEqual([
    { hour_wib: "03:00", avg_spread: 15, max_spread: 15, samples: 1 },
    { hour_wib: "07:00", avg_spread: 13, max_spread: 16, samples: 2 },
    { hour_wib: "11:00", avg_spread: 14, max_spread: 17, samples: 2 },
    { hour_wib: "15:00", avg_spread: 12, max_spread: 12, samples: 1 },
    { hour_wib: "19:00", avg_spread: 13, max_spread: 13, samples: 1 },
    { hour_wib: "23:00", avg_spread: 14, max_spread: 14, samples: 1 },
  ]);
});
