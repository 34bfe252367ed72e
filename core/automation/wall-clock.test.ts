/*
 * Checks the conversion between a zone's clock times and UTC instants in both directions, with the
 * days on which clocks change as the hard cases. `utc` turns readable text into the arguments of
 * `wallToUtc` and gives the instant back as text, to the minute.
 */
import { describe, expect, it } from "vitest";
import { mins, validZone, wallOf, wallToUtc, ymd } from "./wall-clock.ts";

/** "2026-03-29 01:30" on a zone's clocks, as UTC text. */
function utc(zone: string, wall: string): string {
  const [date, time] = wall.split(" ");
  const [y, mo, d] = date.split("-").map(Number);
  return new Date(wallToUtc(zone, y, mo, d, mins(time))).toISOString().slice(0, 16);
}

describe("the instant of a clock time", () => {
  // In London 01:30 on 29 March doesn't exist: the corrections swing between 00:30 and 01:30 UTC
  // and end on 00:30, and the later of the two candidates, 01:30, is returned. Of a repeated hour
  // New York gets the first pass and London the second, because the search starts from the wanted
  // time read as UTC.
  it.each([
    ["Asia/Jakarta", "2026-01-01 00:00", "2025-12-31T17:00"],
    ["Asia/Kathmandu", "2026-01-01 12:00", "2026-01-01T06:15"],
    ["America/New_York", "2026-07-01 08:00", "2026-07-01T12:00"],
    // The hour that summer time skips, and the one that it repeats.
    ["Europe/London", "2026-03-29 01:30", "2026-03-29T01:30"],
    ["America/New_York", "2026-03-08 02:30", "2026-03-08T07:30"],
    ["America/New_York", "2026-11-01 01:30", "2026-11-01T05:30"],
    ["Europe/London", "2026-10-25 01:30", "2026-10-25T01:30"],
    ["UTC", "2026-02-30 10:00", "2026-03-02T10:00"],
  ])("%s %s is %s UTC", (zone, wall, instant) => expect(utc(zone, wall)).toBe(instant));

  it("reads back as that clock time, through all of a year's changes", () => {
    for (const zone of ["Europe/London", "America/New_York", "Australia/Lord_Howe", "Asia/Tokyo"]) {
      for (let day = 1; day <= 365; day++) {
        // The day counts on from 1 January, so day 32 is 1 February.
        const at = wallToUtc(zone, 2026, 1, day, 9 * 60 + 5);
        const date = new Date(Date.UTC(2026, 0, day));
        const expected = {
          y: 2026,
          mo: date.getUTCMonth() + 1,
          d: date.getUTCDate(),
          wd: date.getUTCDay(),
          h: 9,
          mi: 5,
        };
        expect(wallOf(zone, at)).toEqual(expected);
      }
    }
  });
});

it("knows the zones of the database only", () => {
  expect(["Asia/Jakarta", "UTC", undefined].every(validZone)).toBe(true);
  expect(["WIB", "", "Mars/Base"].some(validZone)).toBe(false);
});

it("writes dates with leading zeros", () => expect(ymd({ y: 2026, mo: 3, d: 7 })).toBe("2026-03-07"));
