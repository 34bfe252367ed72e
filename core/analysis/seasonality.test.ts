/*
 * Runs a small hand-made history of daily closes through seasonality, with the clock fixed at 1
 * June 2024, so that 2024 is the running year and earlier ones can be full.
 */
import { expect, test } from "vitest";
import { rounded } from "../studies/testing.ts";
import { seasonality } from "./seasonality.ts";

const NOW = Date.UTC(2024, 5, 1);
const bars = (closes: Record<string, number>) =>
  Object.entries(closes).map(([day, close]) => ({ time: `${day}T00:00:00Z`, open: 100, close }));
const months = (known: Record<number, number>) => Array.from({ length: 12 }, (_, m) => known[m] ?? null);

/**
 * 2021 starts in March and isn't full, but its last close of 100 is the base of 2022. The close of
 * 0 and the unreadable date must be skipped: December 2023 is then measured from 118.8, giving
 * -50.
 */
const history = bars({
  "2021-03-03": 90,
  "2021-12-31": 100,
  "2022-01-01": 105,
  "2022-01-31": 110,
  "2022-03-15": 99,
  "2022-12-30": 99,
  "2023-01-04": 118.8,
  "2023-02-01": 0,
  someday: 5,
  "2023-12-01": 59.4,
  "2024-01-10": 118.8,
});

test("months are measured from the last close before them, and only full years are averaged", () => {
  const { years, average, rose, fullYears, averagePath } = rounded(seasonality(history, NOW, 10));
  expect(years).toMatchObject([
    { year: 2024, full: false, total: 100 },
    { year: 2023, full: true, total: -40, months: months({ 0: 20, 11: -50 }) },
    { year: 2022, full: true, total: -1, months: months({ 0: 10, 2: -10, 11: 0 }) },
  ]);
  expect(years[2].points.map(({ day }) => day)).toEqual([0, 0.5, 30, 73, 363]);
  expect([fullYears, average, rose[0], rose[11]]).toEqual([2, months({ 0: 15, 2: -10, 11: -25 }), 2, 0]);
  // On day 3 the years stand at 5 and 20, so 12.5. The path ends at 333, the last multiple of 3
  // within the shorter year's 334 days.
  expect([0, 1, 10, averagePath.length - 1].map((i) => averagePath[i])).toEqual([
    { day: 0, pct: 0 },
    { day: 3, pct: 12.5 },
    { day: 30, pct: 15 },
    { day: 333, pct: 9.5 },
  ]);
});

// The limit of 1 applies to full years; the running one comes on top.
test("the newest years are kept, and one alone has no average path", () => {
  expect(seasonality(history, NOW, 1)).toMatchObject({ years: [{ year: 2024 }, { year: 2023 }], averagePath: [] });
});

// 10 January is day 9 and still counts as a start; 11 January is day 10 and doesn't.
test.each([
  ["2023-01-10", "2023-12-01", 1],
  ["2023-01-11", "2023-12-29", 0],
  ["2023-01-02", "2023-11-30", 0],
])("a history from %s to %s has %i full years", (from, to, count) => {
  expect(seasonality(bars({ [from]: 101, [to]: 102 }), NOW, 10).fullYears).toBe(count);
});
