/*
 * Wakes the guard over a case's open positions and carries out what it decides. A watch adds a
 * guard_event note, which stays pending until a guard note or a skip answers it, and no further
 * event is raised meanwhile. A stop move or a close first passes its checks, then goes to the
 * broker one position at a time. Before each of these the wish is kept in the case's `hand`, so
 * that a later look can tell what came of it if the answer is lost.
 */
import { quoted } from "../../shared/outside-ai.ts";
import { isFor, refuse, toUser } from "../../shared/refusals/refusals.ts";
import { fateOf } from "../../shared/result.ts";
import type { DeskHand } from "../../shared/team.ts";
import { closedByBroker, inTimeOrder, isClosing, stopHit } from "../analysis/deals.ts";
import { directionOf } from "../analysis/positions.ts";
import type { Deal, Position } from "../bridge/records.ts";
import { movedSinceRead } from "../desks/known-prices.ts";
import { closesAlone } from "../desks/own-words.ts";
import { noteFilled } from "../risk/filled.ts";
import { ct } from "../text/ct.ts";
import { carryOut, type Job, newsAhead } from "./job.ts";
import { unfit } from "./moves/move.ts";
import {
  guardAsked,
  guardEvent,
  guardNote,
  guardPending,
  isGuardDecision,
  openExecution,
  remember,
} from "./moves/order.ts";
import { notice } from "./moves/turns.ts";
import { samePrice } from "./readings.ts";
import { isCaseTaken } from "./taken-over.ts";

/** The share of the way from the entry to the stop that wakes the guard. */
const NEAR_STOP = 0.7;
const NEWS_AHEAD_MIN = 30;

/**
 * Throws unless the case is active, through openExecution, so the watch checks the status before
 * it asks.
 */
async function positionsOf(job: Job): Promise<Position[]> {
  const { tickets } = openExecution(job.read());
  return (await job.broker.getPositions()).filter(({ ticket }) => tickets.includes(ticket));
}

/** Raises the event that the guard is to be woken for, if there is one. */
export async function guardWatch(job: Job): Promise<void> {
  const { status, symbol, hand } = job.read();
  const notes = job.notes();
  if (status !== "active" || guardPending(notes)) return;
  // Only the first position found is measured, also where the case has several.
  const [position] = await positionsOf(job);
  if (!position) return;

  const { type, price_open, price_current: price, sl } = position;
  const direction = directionOf(type);
  // For a BUY opened at 100 with its stop at 90 and the price at 93, distance is 10, lost is 7 and
  // gone is 0.7, which wakes the guard. A stop at the entry or on its profit side gives a distance
  // of zero or less, and no event.
  const distance = (price_open - sl) * direction;
  const lost = (price_open - price) * direction;
  const gone = lost / distance;
  const askedOfStop = guardAsked(notes, "near_stop", job.now());
  // Once the price is back at the entry or better, a new approach to the stop counts as a new
  // event. Raising that event clears the mark again.
  if (askedOfStop && lost <= 0 && !hand.recovered) job.move(remember({ recovered: true }));
  // A stop of 0 means none, and would otherwise look like a very distant one for a BUY. The tiny
  // tolerance keeps a share of exactly 0.7 from failing by rounding.
  if ((!askedOfStop || hand.recovered) && sl > 0 && distance > 0 && gone >= NEAR_STOP - 1e-9) {
    const text = ct("Harga sudah menempuh {n}% jarak dari entry ke SL.", { n: Math.round(gone * 100) });
    return void job.move(guardEvent("near_stop", text, { price, sl }));
  }
  // If the calendar can't be read, the guard isn't woken: the position still has its stop.
  const ahead = await job.broker
    .getSymbolInfo(symbol)
    .then((info) => newsAhead(job.broker, info, NEWS_AHEAD_MIN))
    .catch(() => undefined);
  const next = ahead?.[0];
  const askedOfNews = guardAsked(notes, "news", job.now());
  // Without an earlier event the left side is NaN, so the comparison fails and the guard is woken.
  // Otherwise only a release later than the one already asked about wakes it.
  if (!next || Number(askedOfNews?.data?.time) >= next.time) return;
  const { currency, event, minutes: n, time } = next;
  const release = { currency, event: quoted(event), n };
  const text = ct("Berita besar {currency} {event} {n} menit lagi, dan posisi masih terbuka.", release);
  job.move(guardEvent("news", text, { time }));
}

/** The case's open positions. The guard acts on no others. */
async function held(job: Job): Promise<Position[]> {
  const positions = await positionsOf(job);
  if (positions.length > 0) return positions;
  throw refuse("case_position_closed", { number: job.read().id });
}

/**
 * Without `sl` it is a wish to close. The ticket is added for each position in turn.
 */
type Wish = Omit<NonNullable<DeskHand["guarding"]>, "ticket">;

const doneText = ({ sl, reason }: Wish, tickets: string) =>
  sl === undefined
    ? ct("Penjaga sudah menutup posisi {tickets}: {reason}", { tickets, reason })
    : ct("Penjaga sudah menggeser SL posisi {tickets} ke {sl}: {reason}", { tickets, sl, reason });

/** Acts on one position after the other. If the rest stays, the case still tells of those that were done. */
async function actOn(
  job: Job,
  positions: readonly Position[],
  wish: Wish,
  preview: (ticket: number) => Promise<{ confirm_token: string }>,
): Promise<void> {
  const done: number[] = [];
  try {
    for (const { ticket, symbol, volume } of positions) {
      // Stored before anything is sent: if the answer never comes, noteGuarding still knows which
      // position was meant and why.
      job.move(remember({ guarding: { ticket, ...wish } }));
      const reply = await carryOut(
        job,
        () => preview(ticket),
        () => isCaseTaken(job),
      );
      // Counted as done before the fill is noted, so a failure there still leaves this position in
      // the notice below.
      done.push(ticket);
      const why = await noteFilled(job.guard, [{ reply, closes: { ticket, symbol, volume } }]);
      if (isFor(why, "closed_in_part")) job.move(notice(why.map(toUser).join(" ")));
    }
    job.move(remember({ guarding: undefined }));
  } catch (error) {
    // Only a refusal proves that nothing changed. After any other failure the wish stays, for
    // noteGuarding to settle.
    if (fateOf(error) === "refused") job.move(remember({ guarding: undefined }));
    if (done.length > 0) job.move(notice(doneText(wish, done.map((ticket) => `#${ticket}`).join(", "))));
    // Thrown on so that the callers don't write their guard note, which would answer the pending
    // event.
    throw error;
  }
}

/**
 * Tells what came of the guard's wish when its answer was lost, once the broker shows it or the position has closed. `deals`:
 * those of a case that is over.
 */
export function noteGuarding(job: Job, positions: readonly Position[], deals?: readonly Deal[]): void {
  const one = job.read();
  const { guarding } = one.hand;
  if (!guarding) return;
  const { ticket, sl, reason } = guarding;
  const position = positions.find((each) => each.ticket === ticket);
  const last = deals && inTimeOrder(deals).findLast((deal) => deal.position_id === ticket && isClosing(deal));
  // An open position shows its stop itself; for a closed one, the stop counts only if its last
  // closing deal hit it.
  const stop = position?.sl ?? (last && stopHit(last));
  // A deal without a reason counts as one made by a program. Without `deals` this is undefined, so
  // a wish to close stays open until the case is over.
  const isClosed = last && !closedByBroker(last) && (last.reason ?? "EXPERT") === "EXPERT";
  const isDone = sl === undefined ? isClosed : stop !== undefined && samePrice(one, stop, sl);
  // While the case goes on, the change may still show at the next look.
  if (!isDone && !deals) return;
  job.move(remember({ guarding: undefined }));
  const latest = job.notes().findLast((note) => note.kind === "guard_event" || isGuardDecision(note));
  // It has thought better of what wasn't done.
  if (!isDone && latest && isGuardDecision(latest)) return;
  const facts = { ticket: `#${ticket}`, reason };
  const unanswered =
    sl === undefined
      ? ct("Penjaga meminta posisi {ticket} ditutup, tetapi posisi itu tertutup sebelum MT5 menjawab: {reason}", facts)
      : ct(
          "Penjaga meminta SL posisi {ticket} digeser ke {sl}, tetapi posisi itu tertutup sebelum MT5 menjawab: {reason}",
          { ...facts, sl },
        );
  job.move(notice(isDone ? doneText(guarding, facts.ticket) : unanswered));
}

/** A stop is never widened or removed. */
export async function guardMoveStop(job: Job, sl: number, reason: string): Promise<void> {
  const positions = await held(job);
  // The levels the guard has asked for before. A position that has this stop without the guard
  // having asked for it isn't skipped, and is refused below as no closer.
  const stops = job.read().hand.stops ?? [];
  // Leave out positions that have this stop already, so that a call that broke off half-way can be made again.
  const toMove = positions.filter((position) => position.sl !== sl || !stops.includes(sl));
  // Every position is checked before the first is changed. With a BUY's stop at 90 and the price
  // at 100, 95 passes, while 85 would widen the stop and 101 lies beyond the price. A SELL without
  // a stop takes any level above the price.
  for (const { type, sl: stop, price_current: price } of toMove) {
    const closer = type === "BUY" ? sl > stop && sl < price : (stop === 0 || sl < stop) && sl > price;
    if (closer) continue;
    const where = type === "BUY" ? `above ${stop} and below ${price}` : `below ${stop} and above ${price}`;
    throw unfit(`the stop can only move closer to the price: for this ${type} it must be ${where}`);
  }
  // Kept even if sending fails, so that a repeated call can skip the positions already moved.
  job.move(remember({ stops: [...stops, sl] }));
  await actOn(job, toMove, { sl, reason }, (ticket) => job.guard.previewModify(ticket, sl));
  job.move(guardNote(reason, { action: "moved_stop", sl, from: positions[0].sl }));
}

export async function guardClose(job: Job, reason: string): Promise<void> {
  if (closesAlone(job.guard, [job.read().request])) {
    throw unfit("the user closes this position by themselves: its stop stays. Call report_guard or guard_move_stop");
  }
  const positions = await held(job);
  // Only a near_stop event carries a price; after a news event, or with none pending, the number
  // below is NaN.
  const event = guardPending(job.notes());
  const moved = movedSinceRead(positions[0], job.read().plan?.sl ?? 0, Number(event?.data?.price));
  if (moved) {
    throw unfit(
      `${moved}. Nothing was closed. If your reason still holds at this price, call guard_close_position again; else report_guard or guard_move_stop`,
    );
  }
  await actOn(job, positions, { reason }, (ticket) => job.guard.previewClose(ticket));
  // The price is the one read before closing, not the one at which the position was closed.
  job.move(guardNote(reason, { action: "closed", price: positions[0].price_current }));
}
