import { useLayoutEffect, useRef } from "react";
import { holdPresses, isPressHeld } from "../base/state/held-presses.ts";
import { meansAnother } from "../base/state/stray-keys.ts";

interface Listed {
  ticket: number;
  profit?: number;
}

const closedHere = new Set<number>();

/** The user closes this one: that the rows below it move up is no surprise to them, but when it does may be. */
export const noteOwnClose = (ticket: number): void => void closedHere.add(ticket);

/** The rows that have left their places. */
function movedRows(before: readonly Listed[], now: readonly Listed[]): number[] {
  const places = new Map(now.map(({ ticket }, place) => [ticket, place]));
  return before.flatMap(({ ticket }, place) => ((places.get(ticket) ?? place) === place ? [] : [ticket]));
}

/** The rows whose profit has gone: what took it would cut a loss now. */
function lostRows(before: readonly Listed[], now: readonly Listed[]): number[] {
  const gains = new Set(before.flatMap(({ ticket, profit = 0 }) => (profit > 0 ? [ticket] : [])));
  return now.flatMap(({ ticket, profit = 0 }) => (profit <= 0 && gains.has(ticket) ? [ticket] : []));
}

/** Whether the keyboard is on a button in this row. */
function hasKeyboard(ticket: number): boolean {
  const button = globalThis.document?.activeElement?.closest("button");
  return button?.closest("[data-ticket]")?.getAttribute("data-ticket") === String(ticket);
}

/** Whether any has by another's doing: the broker's, an AI's, or the user's own in MetaTrader. */
export function othersMoved(before: readonly Listed[], now: readonly Listed[]): boolean {
  const notOwn = ({ ticket }: Listed) => !closedHere.has(ticket);
  return movedRows(before.filter(notOwn), now.filter(notOwn)).length > 0;
}

/** From seeing that a row has moved to the press that takes it into account. */
const AIM_MS = 500;
/**
 * The same for a hand that is there already, and may be pressing again because the broker was slow. Where the row moved within
 * half a second of a press, nobody has had to wait: then it counts from the press, which an unsteady hand may repeat.
 */
const AGAIN_MS = 1000;

// A busy window hears late of a press, and what counts is when it was made.
let pressedAt: number | undefined;
for (const type of ["click", "keydown"])
  globalThis.document?.addEventListener(
    type,
    ({ timeStamp, target }) => {
      // The page tells of a slide only with its next frame.
      for (let at = target as Element | null; at; at = at.parentElement) if (seenTops.has(at)) noteSlide(at);
      pressedAt = timeStamp;
    },
    true,
  );

/** From when on a press is meant for a row that moves under the hand now. */
function meantOncePainted(): (painted: number) => number {
  const latest = pressedAt ?? Number.NEGATIVE_INFINITY;
  const isPrompt = performance.now() - latest < AIM_MS;
  return (painted) => (isPrompt ? latest : painted) + AGAIN_MS;
}

/** A busy window paints late, too, and nobody sees what has changed before that. */
function noteOncePainted(
  meantFrom: Map<number, number>,
  tickets: readonly number[],
  from: (painted: number) => number,
): void {
  const note = (time: number) => {
    for (const ticket of tickets) meantFrom.set(ticket, time);
  };
  note(Number.POSITIVE_INFINITY);
  requestAnimationFrame(() => note(from(performance.now())));
}

/** How far each list was scrolled when it was last seen. */
const seenTops = new WeakMap<Element, number>();
/** Of the rows that have slid: from when on a press on one is meant for it. */
const slid = new Map<number, number>();
/** By so much a list that stands at its end may seem not to. */
const ROUGH_PX = 1;

/**
 * A list that is scrolled to its end slides down as it gets shorter, with all rows that keep their places in it. Nobody
 * scrolls up to an end, so that it stands there tells the one from the other.
 */
function noteSlide(list: Element): void {
  const { scrollTop, scrollHeight, clientHeight } = list;
  const slidPx = (seenTops.get(list) ?? 0) - scrollTop;
  seenTops.set(list, scrollTop);
  if (slidPx <= 2 * ROUGH_PX || scrollHeight - clientHeight - scrollTop > ROUGH_PX) return;
  const rows = [...list.querySelectorAll("[data-ticket]")];
  const tickets = rows.map((row) => Number(row.getAttribute("data-ticket")));
  noteOncePainted(slid, tickets, meantOncePainted());
}

globalThis.document?.addEventListener("scroll", ({ target }) => target !== document && noteSlide(target as Element), {
  capture: true,
  passive: true,
});

/** One list's rows that have moved. The same position may stand still in another list. */
export class MovedRows {
  /** From when on a press on a row is meant for it; on the page's clock. */
  readonly #meantFrom = new Map<number, number>();
  readonly #takesProfits: boolean;

  /** `takesProfits`: the buttons of the rows in profit read TAKE CUAN, and the others don't. */
  constructor(takesProfits = false) {
    this.#takesProfits = takesProfits;
  }

  /**
   * A hand that was on its way already still means what stood there. Another's doing comes as a surprise, too: it holds
   * every row, and for longer, but not while the list is `unwatched`, with no hand near rows that move all the time.
   */
  change(before: readonly Listed[], now: readonly Listed[], unwatched = false): void {
    const lost = this.#takesProfits ? lostRows(before, now) : [];
    if (lost.some(hasKeyboard)) meansAnother();
    const tickets = [...movedRows(before, now), ...lost];
    const meantFrom = unwatched ? (painted: number) => painted + AIM_MS : meantOncePainted();
    if (tickets.length > 0) noteOncePainted(this.#meantFrom, tickets, meantFrom);
    if (!unwatched && othersMoved(before, now)) holdPresses("row");
  }

  /** Whether a press on this row may have been meant for another. */
  isHeld(ticket: number): boolean {
    const meantFrom = Math.max(this.#meantFrom.get(ticket) ?? 0, slid.get(ticket) ?? 0);
    return isPressHeld("row") || (pressedAt ?? performance.now()) < meantFrom;
  }
}

/**
 * What a button that closes several has on offer. A hand that was on its way already means those that could be seen there
 * when it set out.
 */
export class OfferedRows {
  #offered: readonly number[] = [];
  /** From when on a press is meant for a position, too; on the page's clock. */
  readonly #meantFrom = new Map<number, number>();
  readonly #lastThere = new Map<number, number>();
  readonly #knownMs: number;

  /** `knownMs`: one that has been away for no longer is no surprise. */
  constructor(knownMs = 0) {
    this.#knownMs = knownMs;
  }

  change(now: readonly Listed[]): void {
    const at = performance.now();
    for (const ticket of this.#offered) this.#lastThere.set(ticket, at);
    this.#offered = now.map(({ ticket }) => ticket);
    const come = this.#offered.filter((ticket) => !(at - this.#lastThere.get(ticket)! <= this.#knownMs));
    if (come.length > 0) noteOncePainted(this.#meantFrom, come, (painted) => painted + AIM_MS);
  }

  /** Whether a press that closes these may have been meant for fewer. */
  isHeld(tickets: readonly number[]): boolean {
    return tickets.some((ticket) => (pressedAt ?? performance.now()) < (this.#meantFrom.get(ticket) ?? 0));
  }
}

/** A press on a row that has just come under the hand closes nothing at once: its button asks first. */
export function useHeldRows(rows: readonly Listed[], moved: MovedRows, unwatched = false): void {
  const before = useRef(rows);
  useLayoutEffect(() => {
    moved.change(before.current, rows, unwatched);
    before.current = rows;
  }, [rows, moved, unwatched]);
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
