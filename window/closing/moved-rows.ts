import { useLayoutEffect, useRef } from "react";
import { holdPresses, isPressHeld } from "../base/state/held-presses.ts";

interface Listed {
  ticket: number;
}

const closedHere = new Set<number>();

/** The user closes this one: that the rows below it move up is no surprise to them. */
export const noteOwnClose = (ticket: number): void => void closedHere.add(ticket);

/** The rows that have left their places by another's doing: the broker's, an AI's, or the user's own in MetaTrader. */
export function movedRows(before: readonly Listed[], now: readonly Listed[]): number[] {
  const expected = before.filter(({ ticket }) => !closedHere.has(ticket));
  const seen = now.filter(({ ticket }) => !closedHere.has(ticket));
  const places = new Map(seen.map(({ ticket }, place) => [ticket, place]));
  return expected.flatMap(({ ticket }, place) => ((places.get(ticket) ?? place) === place ? [] : [ticket]));
}

/** From seeing that a row has moved to the press that takes it into account. */
const AIM_MS = 500;

// A busy window hears late of a press, and what counts is when it was made.
let pressedAt: number | undefined;
for (const type of ["click", "keydown"])
  globalThis.document?.addEventListener(type, ({ timeStamp }) => (pressedAt = timeStamp), true);

/** One list's rows that moved while no hand was near it. The same position may stand still in another list. */
export class MovedRows {
  /** From when on a press on a row is meant for it; on the page's clock. */
  readonly #meantFrom = new Map<number, number>();

  /** A hand that was on its way already still means what stood there. */
  note(tickets: readonly number[]): void {
    const seen = (from: number) => {
      for (const ticket of tickets) this.#meantFrom.set(ticket, from);
    };
    seen(Number.POSITIVE_INFINITY);
    // A busy window paints late, too, and nobody sees the move before that.
    requestAnimationFrame(() => seen(performance.now() + AIM_MS));
  }

  /** Whether a press on this row may have been meant for another. */
  isHeld(ticket: number): boolean {
    return isPressHeld("row") || (pressedAt ?? performance.now()) < (this.#meantFrom.get(ticket) ?? 0);
  }
}

/**
 * A press on a row that has just come under the hand closes nothing at once: its button asks first. `unwatched` is given
 * while no hand is near rows that move all the time, and notes them.
 */
export function useHeldRows(rows: readonly Listed[], unwatched?: MovedRows): void {
  const before = useRef(rows);
  useLayoutEffect(() => {
    const moved = movedRows(before.current, rows);
    before.current = rows;
    if (moved.length === 0) return;
    if (unwatched) unwatched.note(moved);
    else holdPresses("row");
  }, [rows, unwatched]);
}

/**
 * The same for trades that stand at their prices on a chart: whichever of them another closes, the rest may come to stand
 * elsewhere, or leave a group that asked nothing real. `symbol` is the chart's.
 */
export function useHeldLines(trades: readonly (Listed & { symbol: string })[] | undefined, symbol?: string): void {
  const before = useRef({ symbol, tickets: [] as number[] });
  useLayoutEffect(() => {
    if (!trades) return;
    const tickets = trades.flatMap((trade) => (trade.symbol === symbol ? [trade.ticket] : []));
    const gone = before.current.tickets.some((ticket) => !tickets.includes(ticket) && !closedHere.has(ticket));
    if (gone && before.current.symbol === symbol) holdPresses("row");
    before.current = { symbol, tickets };
  }, [trades, symbol]);
}
