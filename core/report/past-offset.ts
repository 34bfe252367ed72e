import { bucketKey, DAY, dayKey, startOfDay } from "../analysis/performance/days.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import type { EventStore } from "../store/events.ts";

/** Summer time begins and ends on a Sunday, so that day counts to the week after it. */
const mondayOf = (time: number): number => startOfDay(bucketKey(dayKey(time + DAY), "weekly"));

/**
 * The hours that the broker's clock was ahead of UTC in the week of this time on it. `offset`: what it is ahead now, which
 * also counts for a week in which nobody heard of a deal as it was made.
 */
export function pastOffset(events: EventStore, time: number, offset: number, now = Date.now()): number {
  const monday = mondayOf(time);
  if (monday === mondayOf(now / 1000 + offset * 3600)) return offset;
  const ahead = events.clockAhead(monday, monday + 6 * DAY);
  const then = ahead === undefined ? offset : serverUtcOffsetHours(ahead, 0);
  // Summer time moves a clock by an hour. Whatever differs more was told late.
  return Math.abs(then - offset) <= 1 ? then : offset;
}
