/*
 * Checks both conversions against Date.parse, with dates that change between calls and so replace
 * the remembered day.
 */
import { expect, test } from "vitest";
import { secondsOfTime, timeOfSeconds } from "./candle-time.ts";

test("times agree with the calendar, in whatever order the days come", () => {
  const times = ["2024-02-29T23:59:59Z", "2024-02-29T00:00:00Z", "1970-01-01T09:05:07Z", "2024-03-01T10:40:30Z"];
  for (const time of times) expect(secondsOfTime(time)).toBe(Date.parse(time) / 1000);
  for (const time of times) expect(timeOfSeconds(Date.parse(time) / 1000)).toBe(time);
  // Milliseconds change nothing, as only fixed places up to the seconds are read.
  expect(secondsOfTime("2024-03-01T10:40:30.000Z")).toBe(secondsOfTime(times[3]));
});
