import { isFor, refuse, toUser } from "../../shared/refusals/refusals.ts";
import { directionOf } from "../analysis/positions.ts";
import type { Position } from "../bridge/records.ts";
import { noteFilled } from "../risk/filled.ts";
import { ct } from "../text/ct.ts";
import { carryOut, type Job, newsAhead } from "./job.ts";
import { unfit } from "./moves/move.ts";
import { guardAsked, guardEvent, guardNote, guardPending, openExecution, remember } from "./moves/order.ts";
import { notice } from "./moves/turns.ts";
import { isCaseTaken } from "./taken-over.ts";

/** The share of the way from the entry to the stop that wakes the guard. */
const NEAR_STOP = 0.7;
const NEWS_AHEAD_MIN = 30;

async function positionsOf(job: Job): Promise<Position[]> {
  const { tickets } = openExecution(job.read());
  return (await job.broker.getPositions()).filter(({ ticket }) => tickets.includes(ticket));
}

/** Raises the event that the guard is to be woken for, if there is one. */
export async function guardWatch(job: Job): Promise<void> {
  const { status, symbol, hand } = job.read();
  const notes = job.notes();
  if (status !== "active" || guardPending(notes)) return;
  const [position] = await positionsOf(job);
  if (!position) return;

  const { type, price_open, price_current: price, sl } = position;
  const direction = directionOf(type);
  const distance = (price_open - sl) * direction;
  const lost = (price_open - price) * direction;
  const gone = lost / distance;
  const askedOfStop = guardAsked(notes, "near_stop", job.now());
  if (askedOfStop && lost <= 0 && !hand.recovered) job.move(remember({ recovered: true }));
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
  if (!next || Number(askedOfNews?.data?.time) >= next.time) return;
  const { currency, event, minutes: n, time } = next;
  const text = ct("Berita besar {currency} {event} {n} menit lagi, dan posisi masih terbuka.", { currency, event, n });
  job.move(guardEvent("news", text, { time }));
}

/** The case's open positions. The guard acts on no others. */
async function held(job: Job): Promise<Position[]> {
  const positions = await positionsOf(job);
  if (positions.length > 0) return positions;
  throw refuse("case_position_closed", { number: job.read().id });
}

/** Acts on one position after the other. If the rest stays, the case still tells of those that were done. */
async function actOn(
  job: Job,
  positions: readonly Position[],
  preview: (ticket: number) => Promise<{ confirm_token: string }>,
  told: (tickets: string) => string,
): Promise<void> {
  const done: number[] = [];
  try {
    for (const { ticket, symbol, volume } of positions) {
      const reply = await carryOut(
        job,
        () => preview(ticket),
        () => isCaseTaken(job),
      );
      done.push(ticket);
      const why = await noteFilled(job.guard, [{ reply, closes: { ticket, symbol, volume } }]);
      if (isFor(why, "closed_in_part")) job.move(notice(why.map(toUser).join(" ")));
    }
  } catch (error) {
    if (done.length > 0) job.move(notice(told(done.map((ticket) => `#${ticket}`).join(", "))));
    throw error;
  }
}

/** A stop is never widened or removed. */
export async function guardMoveStop(job: Job, sl: number, reason: string): Promise<void> {
  const positions = await held(job);
  const stops = job.read().hand.stops ?? [];
  // Leave out positions that have this stop already, so that a call that broke off half-way can be made again.
  const toMove = positions.filter((position) => position.sl !== sl || !stops.includes(sl));
  for (const { type, sl: stop, price_current: price } of toMove) {
    const closer = type === "BUY" ? sl > stop && sl < price : (stop === 0 || sl < stop) && sl > price;
    if (closer) continue;
    const where = type === "BUY" ? `above ${stop} and below ${price}` : `below ${stop} and above ${price}`;
    throw unfit(`the stop can only move closer to the price: for this ${type} it must be ${where}`);
  }
  job.move(remember({ stops: [...stops, sl] }));
  const told = (tickets: string) =>
    ct("Penjaga sudah menggeser SL posisi {tickets} ke {sl}: {reason}", { tickets, sl, reason });
  await actOn(job, toMove, (ticket) => job.guard.previewModify(ticket, sl), told);
  job.move(guardNote(reason, { action: "moved_stop", sl, from: positions[0].sl }));
}

export async function guardClose(job: Job, reason: string): Promise<void> {
  const positions = await held(job);
  const told = (tickets: string) => ct("Penjaga sudah menutup posisi {tickets}: {reason}", { tickets, reason });
  await actOn(job, positions, (ticket) => job.guard.previewClose(ticket), told);
  job.move(guardNote(reason, { action: "closed", price: positions[0].price_current }));
}
