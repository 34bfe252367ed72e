/*
 * Tests the schedule functions through `schedule.ts`, which passes on the record module's exports.
 * Refusals are checked both as plain text and as the error a caller gets, followed by first runs,
 * the broker's clock and the reading of older tasks. All moments derive from one fixed `now`,
 * which `readSchedule` takes as an argument, while `serverOffsetMin` reads the system clock and
 * needs it set.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  legacySchedule,
  readSchedule,
  repeatWord,
  type Schedule,
  scheduleInput,
  scheduleProblem,
  serverOffsetMin,
  taskSchedule,
} from "./schedule.ts";

/**
 * The smallest sound repeat; the table below spreads it and spoils one thing at a time. It has no
 * zone, so the default must be filled in.
 */
const repeat: Schedule = { kind: "repeat", days: [1], times: ["09:00"] };
/**
 * A Monday, 07:00 in Jakarta, so that day's 09:00 run is still ahead.
 */
const now = Date.parse("2026-03-02T00:00:00Z");
/**
 * The account's time is in seconds, `now` in milliseconds. The cast lets the stub give just the
 * one field that is read.
 */
const brokerAhead = (seconds: number) => ({ getAccount: async () => ({ server_time: now / 1000 + seconds }) as never });

describe("a caller's schedule", () => {
  // Typed as plain objects because some rows, such as the kind "hourly", don't fit `Schedule`.
  it.each<[object, string]>([
    [{ kind: "hourly" }, "schedule.kind must be once, repeat, session or candle"],
    [{ ...repeat, tz: "WIB" }, 'unknown time zone "WIB"; use an IANA name such as Asia/Jakarta'],
    [
      { kind: "once", date: "2026-3-2", time: "09:00" },
      "a schedule of kind once needs date (YYYY-MM-DD) and time (HH:MM)",
    ],
    [
      { kind: "once", date: "2026-02-30", time: "09:00" },
      "a schedule of kind once needs date (YYYY-MM-DD) and time (HH:MM)",
    ],
    [{ ...repeat, days: [7] }, "a repeating schedule needs days: numbers 0 (Sunday) to 6 (Saturday)"],
    [{ kind: "repeat", times: ["09:00"] }, "a repeating schedule needs days: numbers 0 (Sunday) to 6 (Saturday)"],
    [{ ...repeat, times: ["9:00"] }, "a repeating schedule needs times: clock times as HH:MM"],
    [{ ...repeat, times: Array(13).fill("09:00") }, "at most 12 clock times a day"],
    [{ ...repeat, every_min: 29, until: "10:00" }, "every_min must be at least 30"],
    [{ ...repeat, every_min: 30 }, "every_min needs until (HH:MM)"],
    [{ ...repeat, every_min: 30, until: "09:00" }, "until must be later than the first time of the day"],
    [{ kind: "session", session: "sydney" }, "a session schedule needs session: asia, london or newyork"],
    [{ kind: "session", session: "asia", offset_min: -181 }, "offset_min must be between -180 and 180"],
    [{ kind: "candle", timeframe: "M15" }, "a candle schedule needs timeframe: H1, H4 or D1"],
    [{ ...repeat, end: { date: "soon" } }, "end.date must be YYYY-MM-DD"],
    [{ ...repeat, end: { count: 0 } }, "end.count must be a whole number from 1"],
  ])("%j is refused: %s", async (schedule, problem) => {
    expect(scheduleProblem(schedule as Schedule)).toBe(problem);
    // No broker is passed, so the M15 row also shows that the record is checked before a broker is
    // asked for.
    await expect(readSchedule(schedule as Schedule, undefined, now)).rejects.toThrow(problem);
  });

  it("is completed, with its first run", async () => {
    expect(await readSchedule(repeat, undefined, now)).toEqual({
      schedule: { ...repeat, tz: "Asia/Jakarta", missed: "catch_up" },
      due: Date.parse("2026-03-02T02:00:00Z"),
    });
    // Well formed, but 22 hours before `now`, so the refusal comes from the search for a first run
    // and not from `scheduleProblem`.
    const gone: Schedule = { kind: "once", date: "2026-03-01", time: "09:00" };
    await expect(readSchedule(gone, undefined, now)).rejects.toThrow(
      "that schedule has no run left: its date and time have passed",
    );
  });

  it("never brings a broker's clock of its own", () => {
    const candle = { kind: "candle", timeframe: "H4" };
    // Shows that the record passes without the extra key, so the failure below is due to that key
    // alone.
    expect(scheduleInput.safeParse(candle).success).toBe(true);
    expect(scheduleInput.safeParse({ ...candle, server_offset_min: 15 }).success).toBe(false);
  });
});

describe("the broker's clock", () => {
  const candle: Schedule = { kind: "candle", timeframe: "H4" };
  // Pins the clock to the moment the stub counts from; otherwise the offsets would depend on the
  // day the test runs.
  beforeEach(() => void vi.setSystemTime(now));
  afterEach(() => void vi.useRealTimers());

  it("is read to the quarter hour", async () => {
    // 6749 seconds is just under 112.5 minutes, the middle between two quarters, so it goes down
    // to 105; 7199 goes up to 120.
    expect(await Promise.all([7199, 6749, -18_000].map((s) => serverOffsetMin(brokerAhead(s))))).toEqual([
      120, 105, -300,
    ]);
    const { schedule, due } = await readSchedule(candle, brokerAhead(3 * 3600), now);
    expect(schedule.server_offset_min).toBe(180);
    // At three hours ahead the broker's clock shows 03:00, and the H4 candle closes at 04:00
    // there, which is 01:00 UTC.
    expect(due).toBe(Date.parse("2026-03-02T01:00:00Z"));
  });

  it("is needed for candles, and is not taken from a terminal that has none yet", async () => {
    const message = "a candle schedule needs MT5 connected, to read the broker's clock";
    await expect(readSchedule(candle, undefined, now)).rejects.toThrow(message);
    // This makes the server time 0, the year 1970, far beyond the 14 hours that an offset may
    // reach.
    await expect(readSchedule(candle, brokerAhead(-now / 1000), now)).rejects.toThrow(message);
    const cut = { getAccount: () => Promise.reject(new Error("MT5 bridge is not connected")) };
    await expect(readSchedule(candle, cut, now)).rejects.toThrow("MT5 bridge is not connected");
  });
});

describe("tasks of older installs", () => {
  it("read as schedules in WIB", () => {
    // Already 06:30 on 2 March in Jakarta, so the date must be taken from the wall clock there,
    // not from the UTC text.
    const dueAt = "2026-03-01T23:30:00.000Z";
    const tz = "Asia/Jakarta";
    expect(legacySchedule("once", "06:30", dueAt)).toEqual({ kind: "once", tz, date: "2026-03-02", time: "06:30" });
    expect(legacySchedule("weekdays", "08:30", dueAt)).toEqual({
      kind: "repeat",
      tz,
      days: [1, 2, 3, 4, 5],
      times: ["08:30"],
    });
    expect(legacySchedule("daily", "08:30", dueAt)?.days).toHaveLength(7);
    expect(legacySchedule("daily", null, dueAt)).toBeUndefined();
    // `toBe` asks for the very same object: a stored schedule wins over the older words beside it.
    expect(taskSchedule({ due_at: dueAt, data: { schedule: repeat, repeat: "once", at_wib: "06:30" } })).toBe(repeat);
    expect(taskSchedule({ due_at: dueAt, data: { repeat: "once", at_wib: "06:30" } })?.kind).toBe("once");
  });

  // The order of days doesn't matter, but five days with a Saturday aren't a workweek. A session
  // is "daily" although it runs Monday to Friday, as only a repeat can give "weekdays".
  it.each<[Schedule, string]>([
    [{ kind: "once" }, "once"],
    [{ kind: "repeat", days: [5, 4, 3, 2, 1] }, "weekdays"],
    [{ kind: "repeat", days: [1, 2, 3, 4, 6] }, "daily"],
    [{ kind: "session" }, "daily"],
  ])("sum %j up as %s", (schedule, word) => expect(repeatWord(schedule)).toBe(word));
});
