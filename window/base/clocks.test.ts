/*
 * Checks the clock arithmetic against one fixed moment in UTC, so no result hangs on the zone or
 * clock of the computer that runs it. The last test drives `tellTime` itself with fake timers and
 * a fake `document`.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { clockOffsetOf, countdownText, tellTime, zoneClockText, zoneDayStart, zoneHoursText } from "./clocks.ts";

const HOUR = 3_600_000;
const evening = Date.parse("2024-06-03T18:30:00Z");

test("a zone's clock and the begin of its day", () => {
  expect(zoneClockText(evening, "wib", 0)).toBe("01.30");
  // 18:30 UTC is already 01:30 of the next day in WIB, and that day began at 17:00 UTC.
  expect(new Date(zoneDayStart(evening, "wib", 0)).toISOString()).toBe("2024-06-03T17:00:00.000Z");
  expect(zoneClockText(evening, "server", 3 * HOUR)).toBe("21.30");
  expect(new Date(zoneDayStart(evening, "server", 3 * HOUR)).toISOString()).toBe("2024-06-02T21:00:00.000Z");
  expect([zoneHoursText(13, 22, "wib"), zoneHoursText(22, 2, "wib")]).toEqual(["20–05 WIB", "05–09 WIB"]);
});

test("the broker's clock offset, to the quarter hour", () => {
  // 21:32 is 182 minutes ahead, which rounds to twelve quarters.
  expect(clockOffsetOf("2024-06-03T21:32:00Z", evening)).toBe(3 * HOUR);
  expect(clockOffsetOf("2024-06-03T16:00:00Z", evening)).toBe(-2.5 * HOUR);
  expect([clockOffsetOf(undefined, evening), clockOffsetOf("now", evening)]).toEqual([null, null]);
});

test("what is left, with days only when there are some", () => {
  expect([59_000, -5, 86_400_000, 90_061_999].map(countdownText)).toEqual([
    "00:00:59",
    "00:00:00",
    "1 hari 00:00:00",
    "1 hari 01:01:01",
  ]);
});

test("a clock that is told every minute is right again within a second of the computer's sleep", () => {
  vi.useFakeTimers({ now: evening });
  vi.stubGlobal("document", Object.assign(new EventTarget(), { hidden: false }));
  const told: number[] = [];
  const end = tellTime(60_000, (now) => told.push(now - evening));
  onTestFinished(() => {
    end();
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  vi.advanceTimersByTime(70_000);
  // Moves the clock without running a timer, as a sleep does; the next look, one second on, finds
  // far more than 59.5 seconds gone and tells.
  vi.setSystemTime(evening + 9 * HOUR);
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([60_000, 9 * HOUR + 1000]);
});
