import { type UIEvent, useState } from "react";

/** The height of a row in the style sheet. */
export const ROW_PX = 46;
const IN_SIGHT = 10;
/** Three more than fit: some are cut by an edge, and headings shift others. */
export const DRAWN_ROWS = IN_SIGHT + 3;

/**
 * One letter finds sixty entries, of which ten are seen. Answers the first that is to be drawn: by where the list is
 * scrolled to, or by the selected one when it is about to be scrolled into sight.
 */
export function useFoundRows(count: number, selected: number, query: string) {
  const [top, setTop] = useState(0);
  const [followed, setFollowed] = useState({ selected, query });
  if (followed.selected !== selected || followed.query !== query) {
    setFollowed({ selected, query });
    setTop(Math.max(selected - IN_SIGHT + 1, Math.min(top, selected)));
  }
  return {
    first: Math.max(0, Math.min(top - 2, count - DRAWN_ROWS)),
    onScroll: ({ currentTarget }: UIEvent) => setTop(Math.floor(currentTarget.scrollTop / ROW_PX)),
  };
}
