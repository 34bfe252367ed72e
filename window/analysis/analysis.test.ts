/*
 * Checks how daily history is paged, where a price falls among pivot levels, and how the seasonal
 * chart is laid out and read. A fake call serves slices of a made-up candle list, so no broker is
 * needed. The expected texts are Indonesian, with a decimal comma.
 */
import { expect, test } from "vitest";
import { pivots } from "../../core/analysis/pivots.ts";
import { typedCalls } from "../base/data/tools.ts";
import { fetchDailyHistory } from "./daily-history.ts";
import { pivotSlot } from "./pivot-table.tsx";
import { dayAt, pathValueAt, seasonDayLabel, seasonLayout, signedPercentText } from "./season-layout.ts";

/**
 * Fixed, so that page counts can be worked out: 3 years want 20 December 2022, which is 1259 days
 * back and so on the second page of 1000.
 */
const NOW = Date.UTC(2026, 5, 1);

test.each([
  { what: "until the wanted start", years: 3, days: 9000, pages: 2, bars: 2000 },
  { what: "five pages at most", years: 20, days: 9000, pages: 5, bars: 5000 },
  { what: "until it ends", years: 10, days: 1200, pages: 2, bars: 1200 },
  { what: "until an old expert repeats itself", years: 10, days: 9000, paging: false, pages: 2, bars: 1000 },
  { what: "until a page fails, which is told", years: 10, days: 9000, failsAt: 2000, pages: 3, bars: 2000 },
])("daily history is read $what", async ({ years, days, paging = true, failsAt, pages, bars }) => {
  // Newest first, one candle a day: an index is also the number of days back, as `start` counts.
  const all = Array.from({ length: days }, (_, i) => ({ time: new Date(NOW - i * 86_400_000).toISOString() }));
  let asked = 0;
  const call = typedCalls(async (_name, { start }) => {
    asked += 1;
    if (start === failsAt) return { ok: false, error: "timed out" };
    // Without paging, every start gets the newest 1000 again. Each page is turned oldest first,
    // since the reader takes a page's age from its first candle.
    const from = paging ? Number(start) : 0;
    return { ok: true, data: { candles: all.slice(from, from + 1000).reverse() } };
  });
  expect(await fetchDailyHistory(call, "XAUUSD", years, NOW)).toEqual({
    bars: all.slice(0, bars).reverse(),
    error: failsAt ? "timed out" : undefined,
  });
  expect(asked).toBe(pages);
});

test("the price stands before the first pivot that it has reached", () => {
  const levels = pivots({ open: 100, high: 110, low: 90, close: 100, tick_volume: 1 }, "classic");
  expect([999, 100, 99.9, 1].map((price) => pivotSlot(levels, price))).toEqual([0, 3, 4, 7]);
});

const path = (day: number, pct: number) => [
  { day: 0, pct: 0 },
  { day, pct },
];

test("the years' chart holds every line on round steps, with labels apart and inside", () => {
  // The three falling lines end within 0.2 points of each other, so their labels are spread 18
  // apart instead of overlapping.
  const lines = [path(100, -4), path(364, 21), path(364, -4.1), path(364, -4.2)];
  const { grid, years, labels } = seasonLayout(
    lines.map((points, i) => ({ year: 2026 - i, points })),
    [],
  );
  expect(grid.map(({ label }) => label)).toEqual(["−5%", "0%", "+5%", "+10%", "+15%", "+20%", "+25%"]);
  expect(years[1].path).toBe("M48.0 228.0L766.0 48.2");
  expect(labels.map(({ year, y }) => [year, Math.round(y)])).toEqual([
    [2025, 52],
    [2026, 260],
    [2024, 278],
    [2023, 296],
  ]);
});

test("a day is read off the chart", () => {
  expect([47, 48, 768].map(dayAt)).toEqual([undefined, 0, 365]);
  expect([0, 59, 365].map(seasonDayLabel)).toEqual(["1 Jan", "1 Mar", "31 Des"]);
  // A line gives the value of its last point reached, still does so one day past its end at day
  // 100, and gives none after two.
  expect([99, 101, 102].map((day) => pathValueAt(path(100, 4), day))).toEqual([0, 4, undefined]);
  expect([12.54, -0.04, -3].map((pct) => signedPercentText(pct))).toEqual(["+12,5", "0,0", "−3,0"]);
});
