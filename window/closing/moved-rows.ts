import { useLayoutEffect, useRef } from "react";
import { holdPresses } from "../base/state/held-presses.ts";

interface Listed {
  ticket: number;
}

const closedHere = new Set<number>();

/** The user closes this one: that the rows below it move up is no surprise to them. */
export const noteOwnClose = (ticket: number): void => void closedHere.add(ticket);

/** Whether a row has left its place by another's doing: the broker's, an AI's, or the user's own in MetaTrader. */
export function hasMoved(before: readonly Listed[], now: readonly Listed[]): boolean {
  const expected = before.filter(({ ticket }) => !closedHere.has(ticket));
  const seen = now.filter(({ ticket }) => !closedHere.has(ticket));
  const places = new Map(seen.map(({ ticket }, place) => [ticket, place]));
  return expected.some(({ ticket }, place) => (places.get(ticket) ?? place) !== place);
}

/**
 * A press on a row that has just come under the hand closes nothing at once: its button asks first. `watched` is false
 * while no hand is near rows that move all the time.
 */
export function useHeldRows(rows: readonly Listed[], watched = true): void {
  const before = useRef(rows);
  useLayoutEffect(() => {
    if (watched && hasMoved(before.current, rows)) holdPresses("row");
    before.current = rows;
  }, [rows, watched]);
}
