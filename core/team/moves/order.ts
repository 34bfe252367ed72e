import { isDeepStrictEqual } from "node:util";
import { isPausing } from "../../../shared/pause.ts";
import type { HeldOrders } from "../../../shared/refusals/orders.ts";
import type { DeskHand, PositionCloser, TeamCase, TeamExecution, TeamNote } from "../../../shared/team.ts";
import { NOISE } from "../../analysis/round.ts";
import { exact } from "../../analysis/sum.ts";
import type { PendingOrder, Position } from "../../bridge/records.ts";
import { flat } from "../../desks/flat.ts";
import { iso } from "../../iso.ts";
import { elsewhere, type Move, SENTENCE, turn } from "./move.ts";
import { end, notice } from "./turns.ts";

export const remember =
  (hand: DeskHand): Move =>
  (now) => ({ hand: { ...now.hand, ...hand } });

/** Nothing of the case is sent by itself any more: its order waits for its user's press. `hand`: why only this one does. */
export const leftToPress =
  (why: string, hand: Pick<DeskHand, "was_auto"> = {}): Move =>
  (now, at) => ({ ...notice(why)(now, at), mode: "advisor", hand: { ...now.hand, ...hand } });

/** Others have made the same trade meanwhile: only its user's next press adds to that. `why`: for one who has pressed nothing. */
export const besideOthers =
  (orders: readonly HeldOrders[], why?: string): Move =>
  (now, at) => ({
    ...(why && notice(why)(now, at)),
    mode: "advisor",
    hand: {
      ...now.hand,
      // A case that is opened again would take what came meanwhile for known, and add to it by itself.
      was_auto: undefined,
      beside: [...(now.hand.beside ?? []), ...orders.flatMap(({ tickets }) => tickets)],
    },
  });

/** Notes the levels of the case's orders and positions, and the orders' ends, which nobody but the team has set. */
export const seenWith =
  (entries: readonly (PendingOrder | Position)[]): Move =>
  ({ hand }) => {
    // A level that can't be read tells nothing.
    const told = entries.filter(({ sl, tp }) => Number.isFinite(sl) && Number.isFinite(tp));
    const levels = told.map((entry) => {
      const { ticket, sl, tp } = entry;
      return [ticket, { sl, tp, ...("time_expiration" in entry && { end: entry.time_expiration }) }];
    });
    const seen = { ...hand.seen, ...Object.fromEntries(levels) };
    return isDeepStrictEqual(seen, hand.seen ?? {}) ? undefined : { hand: { ...hand, seen } };
  };

/** Adds a notice only if the case doesn't have it yet: every look at the broker may find the same again. */
export const noticeOnce =
  (text: string): Move =>
  (now, at) =>
    at.notes().some((note) => note.text === flat(text, SENTENCE)) ? undefined : notice(text)(now, at);

/** The order can't be looked for, or cancelled, now: the case says so, and waits. */
export const unsure =
  (text: string): Move =>
  (now, at) =>
    now.summary === text ? undefined : { ...notice(text)(now, at), summary: text };

/**
 * Some positions lack the plan's protection rule; the case says so, and why, until they have it. One that has ended goes on
 * saying how.
 */
export const unruled =
  (why: string | null, hand: DeskHand): Move =>
  (now) => ({ summary: now.outcome ? now.summary : why, hand: { ...now.hand, ...hand } });

/** What became of the protection rule. */
export const ruleNote =
  (text: string, data: TeamNote["data"]): Move =>
  () => ({ notes: [{ role: "app", kind: "guard", text: flat(text, SENTENCE), data }] });

/** The case once it is known what became of its order. */
const settled = (now: TeamCase): TeamCase => ({ ...now, hand: { ...now.hand, sending: undefined } });

/** Nothing reached the broker. */
export const notSent =
  (why: string): Move =>
  (now, at) => {
    const known = settled(now);
    return { ...end("failed", why)(known, at), hand: known.hand };
  };

export const simulated =
  (lot: number, price: number): Move =>
  (now) => {
    turn(now, "app", "approved");
    const text = `Simulation: ${now.plan?.side} ${lot} ${now.symbol} would be sent.`;
    return {
      status: "done",
      outcome: "simulated",
      summary: text,
      hand: settled(now).hand,
      notes: [{ role: "app", kind: "simulated", text, data: { lot, price } }],
    };
  };

/** `filledAt` (ms): when its first order filled, if any has. */
export const executed =
  (sent: Pick<TeamExecution, "tickets" | "lot" | "price">, filledAt: number | undefined): Move =>
  (now, { time }) => {
    turn(now, "app", "approved");
    if (sent.tickets.length === 0) throw new Error("an executed case needs the ticket of its order");
    // The order may be found long after it was sent: its time counts from the sending.
    const sent_at = now.hand.sending?.at ?? iso(time);
    const text = `${now.plan?.side} ${sent.lot} ${now.symbol}`;
    const was = now.risk.lock?.lot;
    const isFilled = filledAt !== undefined;
    return {
      status: isFilled ? "active" : "waiting_entry",
      summary: null,
      hand: settled(now).hand,
      execution: {
        ...sent,
        sent_at,
        filled_at: isFilled ? iso(filledAt) : null,
        closed_at: null,
        profit: null,
        r: null,
      },
      notes: [{ role: "app", kind: isFilled ? "filled" : "order_placed", text, data: { ...sent, was }, at: filledAt }],
    };
  };

/** What of a case's orders is open by now, and what still waits for its price. */
interface Fill {
  price: number;
  lot: number;
  waits: number;
}

export const filled =
  ({ price, lot, waits }: Fill, at: number): Move =>
  (now) => {
    if (now.status !== "waiting_entry" || !now.execution) throw elsewhere(now, "is not waiting for an entry");
    const of = now.execution.lot;
    const isPart = lot < of - NOISE;
    const text = isPart ? `${lot} of ${of} lots filled at ${price}` : `Filled at ${price}`;
    return {
      status: "active",
      summary: null,
      execution: { ...now.execution, price, filled_at: iso(at) },
      hand: { ...now.hand, opened: lot, waiting: (isPart && waits) || undefined },
      notes: [{ role: "app", kind: "filled", text, data: { price, ...(isPart && { lot, of }) }, at }],
    };
  };

/** More has filled of what still waited. */
export const filledOn =
  ({ price: average, lot, waits }: Fill): Move =>
  (now) => {
    const price = exact(average);
    const execution = openExecution(now);
    const of = execution.lot;
    // Of what had filled before, some may have closed.
    const all = Math.max(lot, exact(of - waits));
    return {
      execution: { ...execution, price },
      hand: { ...now.hand, opened: lot, waiting: exact(of - all) || undefined },
      notes: [
        { role: "app", kind: "filled", text: `${all} of ${of} lots filled at ${price}`, data: { price, lot: all, of } },
      ],
    };
  };

/** Some orders of a case may be cancelled in MT5 while the others go on waiting. */
export const standing =
  (lot: number): Move =>
  ({ status, execution }) =>
    status === "waiting_entry" && execution && execution.lot !== lot ? { execution: { ...execution, lot } } : undefined;

export function openExecution(now: TeamCase): TeamExecution {
  if (now.status !== "active" || !now.execution) throw elsewhere(now, "has no open position");
  return now.execution;
}

export const closed =
  (result: Pick<TeamExecution, "lot" | "profit" | "r">, at: number, closers: readonly PositionCloser[] = []): Move =>
  (now) => ({
    status: "reviewing",
    outcome: "executed",
    summary: null,
    execution: { ...openExecution(now), ...result, closed_at: iso(at) },
    notes: [{ role: "app", kind: "closed", text: "Position closed", data: { ...result, closers }, at }],
  });

export const guardNote =
  (text: string, data: TeamNote["data"]): Move =>
  (now) => {
    openExecution(now);
    return { notes: [{ role: "guard", kind: "guard", text: flat(text, SENTENCE), data }] };
  };

type GuardEventKind = "near_stop" | "news";

export const guardEvent =
  (kind: GuardEventKind, text: string, data: Record<string, unknown>): Move =>
  (now) => {
    openExecution(now);
    return {
      ...(kind === "near_stop" && { hand: { ...now.hand, recovered: undefined } }),
      notes: [{ role: "app", kind: "guard_event", text: flat(text, SENTENCE), data: { ...data, kind } }],
    };
  };

export const guardSkip =
  (why: string): Move =>
  () => ({ notes: [{ role: "app", kind: "guard_skip", text: flat(why, SENTENCE) }] });

export const isGuardDecision = ({ role, kind }: TeamNote): boolean => role === "guard" && kind === "guard";

const isAnswer = (note: TeamNote): boolean => note.kind === "guard_skip" || isGuardDecision(note);

/** The event that the guard has not answered yet. The program's own notes on the position answer nothing. */
export function guardPending(notes: readonly TeamNote[]): TeamNote | undefined {
  const last = notes.findLast((note) => note.kind === "guard_event" || isAnswer(note));
  return last?.kind === "guard_event" ? last : undefined;
}

/** The first and the longest. */
const PAUSES_MS = [10 * 60_000, 4 * 3_600_000] as const;

/**
 * The last event of this kind, unless the guard is to be asked about it again: that is when it could not be asked, after a
 * pause that grows with each failure.
 */
export function guardAsked(notes: readonly TeamNote[], kind: GuardEventKind, time: number): TeamNote | undefined {
  const event = notes.findLast((note) => note.kind === "guard_event" && note.data?.kind === kind);
  const answers = notes.filter(isAnswer);
  const last = answers.at(-1);
  if (!event || !last || answers.find(({ id }) => id > event.id)?.kind !== "guard_skip") return event;
  const failures = answers.length - 1 - answers.findLastIndex(isGuardDecision);
  return isPausing(failures, time - Date.parse(last.at), PAUSES_MS) ? event : undefined;
}
