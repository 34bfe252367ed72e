import { isFor } from "./refusals/refusals.ts";
import type { Reason } from "./refusals/wording.ts";

/** Whether a slow terminal hasn't told all of an order by its answer. The program reads the rest later. */
export const isUnread = (why: readonly Reason[] | undefined): boolean =>
  isFor(why, "levels_unchecked", "volume_unread");

/** What their user must know once the rest was `read`. */
export const onceRead = (why: readonly Reason[], read: readonly Reason[]): Reason[] => [
  ...why.filter((reason) => !isUnread([reason]) && !read.some(({ code }) => code === reason.code)),
  ...read,
];
