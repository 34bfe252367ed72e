import { isFor } from "./refusals/refusals.ts";
import type { Reason } from "./refusals/wording.ts";

/** Whether a slow terminal hasn't told all of an order by its answer. The program reads the rest later. */
export const isUnread = (why: readonly Reason[] | undefined): boolean =>
  isFor(why, "levels_unchecked", "volume_unread");

/** Whether a position lacks a level that was ordered. The program goes on trying to set it. */
export const isLeftOut = (why: readonly Reason[] | undefined): boolean =>
  isFor(why, "opened_without_stop", "opened_without_target", "stop_set_late");

/** What is told anew as long as it holds: a position of which a part was closed may be gone by now. */
const isOfThen = (reason: Reason): boolean =>
  isUnread([reason]) || isLeftOut([reason]) || isFor([reason], "closed_in_part");

/** What their user must know once the rest was `read`, or what was left out is set. */
export const onceRead = (why: readonly Reason[], read: readonly Reason[]): Reason[] => [
  ...why.filter((reason) => !isOfThen(reason) && !read.some(({ code }) => code === reason.code)),
  ...read,
];
