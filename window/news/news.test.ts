/*
 * Pins down how minutes are worded, which releases count as important now and in what order, and
 * when a missing figure is waited for.
 */
import { expect, test } from "vitest";
import { awaitsFigure, type CalendarEvent, highImpactSoon, relativeMinutesText } from "./news.ts";

test("minutes to or from a release, in words", () => {
  expect([0, 45, 60, 135, -5, -180].map(relativeMinutesText)).toEqual([
    "0 menit lagi",
    "45 menit lagi",
    "1 jam lagi",
    "2 jam 15 menit lagi",
    "5 menit lalu",
    "3 jam lalu",
  ]);
});

test("news matters from an hour before now to three hours ahead, and only of high importance", () => {
  const at = (minutes: number, importance: CalendarEvent["importance"] = "high") =>
    ({ id: minutes, importance, minutes_from_now: minutes }) as CalendarEvent;
  const events = [at(-61), at(-60), at(10, "moderate"), at(180), at(181)];
  expect(highImpactSoon(events).map(({ id }) => id)).toEqual([-60, 180]);
  // A release that is out ranks as if 30 minutes further away. The distances are 3, 32, 50 and
  // 120, so -2 comes after 3 but -20 before 120.
  expect(highImpactSoon([at(-20), at(-2), at(3), at(120)]).map(({ id }) => id)).toEqual([3, -2, -20, 120]);
  expect(highImpactSoon(undefined)).toEqual([]);
});

test.each([
  [{}, true],
  [{ minutes_from_now: 1 }, false],
  [{ minutes_from_now: -11 }, false],
  [{ actual: 250 }, false],
  [{ forecast: null }, true],
  [{ forecast: null, previous: null }, false],
])("the figure of a release that is just out, but for %j, is waited for: %s", (more, awaited) => {
  // Waited for as it stands; each row replaces some fields. Without a forecast, the previous 175
  // still tells that a figure is due.
  const out = { actual: null, forecast: 180, previous: 175, minutes_from_now: 0 };
  expect(awaitsFigure({ ...out, ...more } as CalendarEvent)).toBe(awaited);
});
