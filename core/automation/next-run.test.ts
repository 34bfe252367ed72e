/*
 * Checks how the next run of each kind of schedule is found, with fixed moments so that the clock
 * of the machine plays no part. The schedule tests go through one helper, which feeds each run
 * back in as the start of the next search; so they also show that a run at the very start is
 * passed over. Expected moments are in UTC, while the schedules count in their own zone, WIB where
 * none is given.
 */
import { describe, expect, it } from "vitest";
import { dayTimes, nextRun, nextWib } from "./next-run.ts";
import type { TaskRepeat } from "./records.ts";
import type { Schedule } from "./schedule-record.ts";

/** The next runs after a moment, as UTC text to the minute. */
function runs(schedule: Schedule, after: string, count = 1): (string | undefined)[] {
  // Without the Z the text would be read in the machine's own zone.
  let at: number | undefined = Date.parse(`${after}Z`);
  return Array.from({ length: count }, () => {
    // Once no run is left it stays so, and the list still gets its full length.
    at = at === undefined ? undefined : nextRun(schedule, at);
    return at === undefined ? undefined : new Date(at).toISOString().slice(0, 16);
  });
}

describe("a single run", () => {
  // The end lies before the run and changes nothing: a single run is answered before any end is
  // looked at.
  const once: Schedule = { kind: "once", date: "2026-03-02", time: "08:30", end: { date: "2026-01-01" } };
  it("happens once, in WIB unless told otherwise", () => {
    expect(runs(once, "2026-03-01T00:00", 2)).toEqual(["2026-03-02T01:30", undefined]);
    expect(runs({ ...once, tz: "Europe/London" }, "2026-03-01T00:00")).toEqual(["2026-03-02T08:30"]);
    expect(runs(once, "2026-03-02T01:30")).toEqual([undefined]);
    expect(runs({ kind: "once", date: "2026-03-02" }, "2026-03-01T00:00")).toEqual([undefined]);
  });
});

describe("a repeating schedule", () => {
  // Steps count from the earliest time, not the first listed: 09:00 here, though 13:15 comes
  // first. The last time counts if a step meets it, as 11:00 does by 60 minutes but not by 45.
  it.each([
    [{ times: ["16:00", "09:00", "16:00"] }, ["09:00", "16:00"]],
    [{ times: ["09:00"], every_min: 45, until: "11:00" }, ["09:00", "09:45", "10:30"]],
    [{ times: ["09:00"], every_min: 60, until: "11:00" }, ["09:00", "10:00", "11:00"]],
    [{ times: ["13:15", "09:00"], every_min: 120, until: "13:00" }, ["09:00", "11:00", "13:00", "13:15"]],
    [{ times: ["23:00"], every_min: 30, until: "23:59" }, ["23:00", "23:30"]],
    [{ times: ["25:00"], every_min: 30, until: "23:59" }, []],
  ])("of %j runs at %j", (given, times) => expect(dayTimes({ kind: "repeat", ...given })).toEqual(times));

  it("goes from day to day, over the weekend and a week ahead", () => {
    // The search starts at Friday's 06:00 itself, so Friday's 20:00 is the first found.
    const workdays: Schedule = { kind: "repeat", days: [5, 1], times: ["06:00", "20:00"] };
    // 06:00 WIB is 23:00 UTC of the day before.
    expect(runs(workdays, "2026-03-05T23:00", 4)).toEqual([
      "2026-03-06T13:00",
      "2026-03-08T23:00",
      "2026-03-09T13:00",
      "2026-03-12T23:00",
    ]);
    const sundays: Schedule = { kind: "repeat", days: [0], times: ["10:00"], tz: "UTC" };
    // The only match is seven days ahead, so a search of just six further days would find nothing.
    expect(runs(sundays, "2026-03-01T10:00")).toEqual(["2026-03-08T10:00"]);
    expect(runs({ kind: "repeat", days: [], times: ["10:00"] }, "2026-03-01T10:00")).toEqual([undefined]);
  });

  it("keeps its clock time when the zone changes to summer time and back", () => {
    const daily: Schedule = { kind: "repeat", days: [0, 1, 2, 3, 4, 5, 6], times: ["08:00"], tz: "America/New_York" };
    // Summer time starts on 8 March before 08:00, so only 23 hours lie between the first two runs.
    expect(runs(daily, "2026-03-07T00:00", 3)).toEqual(["2026-03-07T13:00", "2026-03-08T12:00", "2026-03-09T12:00"]);
    expect(runs(daily, "2026-10-31T00:00", 2)).toEqual(["2026-10-31T12:00", "2026-11-01T13:00"]);
  });

  it("still runs on its last day, in its own zone", () => {
    // Wednesday's run would be at 18:00 UTC on 3 March, still the last day in UTC, but it is 4
    // March in WIB.
    const ending: Schedule = { kind: "repeat", days: [1, 2, 3], times: ["01:00"], end: { date: "2026-03-03" } };
    expect(runs(ending, "2026-03-01T00:00", 3)).toEqual(["2026-03-01T18:00", "2026-03-02T18:00", undefined]);
  });
});

describe("a schedule by market session", () => {
  // The weekday is that of the opening, before the offset: an hour ahead of Tokyo's Monday opening
  // is still Sunday in UTC.
  it.each<[Schedule, string, string[]]>([
    // London changes its clocks over this weekend, New York changed three weeks before.
    [{ kind: "session", session: "london" }, "2026-03-27T00:00", ["2026-03-27T08:00", "2026-03-30T07:00"]],
    [{ kind: "session", session: "newyork" }, "2026-03-06T00:00", ["2026-03-06T13:00", "2026-03-09T12:00"]],
    [{ kind: "session", session: "asia" }, "2026-03-01T12:00", ["2026-03-02T00:00", "2026-03-03T00:00"]],
    [{ kind: "session", session: "asia", offset_min: -60 }, "2026-03-01T12:00", ["2026-03-01T23:00"]],
    [{ kind: "session", session: "asia", offset_min: 180 }, "2026-03-02T02:59", ["2026-03-02T03:00"]],
    [{ kind: "session" }, "2026-03-02T08:00", ["2026-03-03T08:00"]],
  ])("%j after %s runs at %j", (schedule, after, expected) => {
    expect(runs(schedule, after, expected.length)).toEqual(expected);
  });
});

describe("a schedule by candle", () => {
  // Candles are cut on the broker's clock: at -330 minutes, 10:00 UTC is 04:30 there, so the H1
  // candle closes at 05:00, which is 10:30 UTC.
  it.each<[Schedule, string, string[]]>([
    // The broker is two hours ahead: Friday's last candle closes at 22:00 UTC, Monday's first H4 candle at 02:00.
    [{ kind: "candle", timeframe: "H4" }, "2026-03-06T18:00", ["2026-03-06T22:00", "2026-03-09T02:00"]],
    [
      { kind: "candle", timeframe: "H1", server_offset_min: 180 },
      "2026-03-06T20:30",
      ["2026-03-06T21:00", "2026-03-08T22:00"],
    ],
    [
      { kind: "candle", timeframe: "D1", server_offset_min: 120 },
      "2026-03-06T10:00",
      ["2026-03-06T22:00", "2026-03-09T22:00"],
    ],
    [{ kind: "candle", timeframe: "H1", server_offset_min: -330 }, "2026-03-04T10:00", ["2026-03-04T10:30"]],
  ])("%j after %s runs at %j", (schedule, after, expected) => {
    expect(runs(schedule, after, expected.length)).toEqual(expected);
  });

  it("ends with its last day", () => {
    // The zone decides here: 22:00 UTC is still 6 March, but in WIB it would be 05:00 on the 7th,
    // past the end.
    const ending: Schedule = { kind: "candle", timeframe: "D1", tz: "UTC", end: { date: "2026-03-06" } };
    expect(runs(ending, "2026-03-06T10:00", 2)).toEqual(["2026-03-06T22:00", undefined]);
  });
});

// 08:30 WIB is 01:30 UTC. On Friday 25 December that has passed by 02:00 UTC, so "weekdays" goes
// on to Monday. In the last row the WIB day has just begun, at 17:00 UTC.
it.each<[string, TaskRepeat, string, string]>([
  ["08:30", "once", "2026-12-21T00:30Z", "2026-12-21T01:30Z"],
  ["08:30", "once", "2026-12-21T01:30Z", "2026-12-22T01:30Z"],
  ["08:30", "weekdays", "2026-12-25T02:00Z", "2026-12-28T01:30Z"],
  ["00:15", "daily", "2026-12-21T17:00Z", "2026-12-21T17:15Z"],
])("%s WIB, %s, after %s is %s", (clock, repeat, from, next) => {
  expect(nextWib(clock, repeat, Date.parse(from))).toBe(Date.parse(next));
});

it("a clock time needs two digits each", () => {
  expect(() => nextWib("8:30", "once", 0)).toThrow("at_wib must be HH:MM, e.g. 08:30");
});
