import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../../shared/error-text.ts";
import { because, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { closedFor, inTimeOrder, isByHand, isClosing, stopHit, wasAskedFor } from "../../analysis/deals.ts";
import { NOISE } from "../../analysis/round.ts";
import type { Deal } from "../../bridge/records.ts";
import { inNameOf, PROGRAM } from "../../call/call.ts";
import { doneBy } from "../declined.ts";
import type { TradeGuard } from "../guard.ts";
import type { StoredPreview } from "../open-previews.ts";
import { type AssistantEntries, entriesBeforeOrder } from "../ownership.ts";
import { LOST_MS } from "../persistence.ts";
import type { Bundle } from "./bundle.ts";
import { type BracketSending, holdBack } from "./end-sending.ts";

/** A second, with the usual pause: so much later a terminal may list what has opened or filled, and its deal. */
const LISTED_PAUSES = 8;

/** The tickets, of those that have come of each whole, that were listed at a look. */
const listed = new WeakMap<ReadonlyMap<number, number>, Set<number>>();

/**
 * Why a new order doesn't follow the others of its grid, or of its entry with several targets: one of these was closed or
 * cancelled in MT5 itself, if only in part, or stopped out. Nothing there tells that more is coming, and several are closed one
 * after the other: whoever has begun with that wants no more. A target that was reached ends nothing. `entries`: as they were
 * just read.
 */
export async function endedOutside(
  guard: TradeGuard,
  preview: StoredPreview,
  entries: AssistantEntries,
): Promise<Reason | undefined> {
  const grid = guard.previews.wholeOf(preview);
  const whole = grid ?? [...guard.brackets].find((bracket) => bracket.coming().includes(preview));
  const tickets = whole?.tickets;
  if (!tickets || guard.mode !== "LIVE") return undefined;
  const missing = missingOf(tickets.keys(), entries);
  const seen = listed.get(tickets) ?? new Set();
  listed.set(tickets, seen);
  for (const ticket of tickets.keys()) if (!missing.includes(ticket)) seen.add(ticket);
  const gone = missing.length > 0 ? await lastDeals(guard, missing) : new Map<number, Deal | undefined>();
  const unseen = [...gone].flatMap(([ticket, deal]) => (deal || seen.has(ticket) ? [] : ticket));
  for (const ticket of await openedOf(guard, unseen)) gone.delete(ticket);
  const reduced = await reducedByHand(guard, tickets, entries);
  // Its user, or its target, has ended it in this program meanwhile.
  if (whole.declined) return whole.declined;
  const ended = [...gone].filter(([, deal]) => isEnd(deal, preview, grid));
  if (ended.length + reduced.length === 0) {
    for (const ticket of gone.keys()) tickets.delete(ticket);
    return undefined;
  }
  const isStopped = ended.length > 0 && ended.every(([, deal]) => deal && closedFor(deal) === "SL");
  const reason =
    ended.length > 0
      ? because("ended_in_mt5", { tickets: ended.map(([ticket]) => ticket), ...(isStopped && { by: "stop" }) })
      : because("ended_in_mt5", { tickets: reduced, by: "part" });
  if (grid) holdBack(grid, reason);
  // An AI that reads of the missing rest would send it at once.
  if (reduced.length > 0 || ended.some(([, deal]) => !deal || isByHand(deal)))
    guard.declined.add(preview.by, doneBy(preview));
  return reason;
}

/** The positions of which somebody has closed a part in MT5. The broker may also have filled less than was ordered. */
async function reducedByHand(
  { broker }: TradeGuard,
  tickets: ReadonlyMap<number, number>,
  { positions }: AssistantEntries,
): Promise<number[]> {
  const smaller = positions.filter(({ ticket, volume }) => volume < (tickets.get(ticket) ?? 0) - NOISE);
  if (smaller.length === 0) return [];
  const closes = (await broker.getHistory(1)).filter((deal) => isClosing(deal) && isByHand(deal));
  return smaller.flatMap(({ ticket }) => (closes.some((deal) => deal.position_id === ticket) ? ticket : []));
}

const missingOf = (tickets: Iterable<number>, { positions, orders, unlisted }: AssistantEntries): number[] => {
  const listed = [...positions, ...orders].filter(({ ticket }) => !unlisted.includes(ticket));
  return [...tickets].filter((ticket) => !listed.some((entry) => entry.ticket === ticket));
};

/** Of those that are really gone, the deal that has closed each; none for an order that was cancelled. */
async function lastDeals(guard: TradeGuard, tickets: readonly number[]): Promise<Map<number, Deal | undefined>> {
  let missing = tickets;
  for (let pauses = 0; ; pauses++) {
    const deals = inTimeOrder(await guard.broker.getHistory(1)).filter(isClosing);
    const gone = new Map(missing.map((ticket) => [ticket, deals.findLast((deal) => deal.position_id === ticket)]));
    if (pauses === LISTED_PAUSES || ![...gone.values()].includes(undefined)) return gone;
    await sleep(guard.opts.lostMs ?? LOST_MS);
    await guard.broker.prime({});
    missing = missingOf(missing, await entriesBeforeOrder(guard));
  }
}

/** Those of these tickets that have opened a position, which the terminal is then only late to list: no deal has closed it. */
async function openedOf({ audit, broker, opts }: TradeGuard, tickets: readonly number[]): Promise<number[]> {
  if (tickets.length === 0) return [];
  const asked = audit.askedWith(opts.accountKey ?? "", tickets);
  const deals = await broker.getHistory(1);
  return tickets.filter(
    (ticket) => asked.get(ticket)?.type === "market" || deals.some((deal) => deal.position_id === ticket),
  );
}

function isEnd(deal: Deal | undefined, { request }: StoredPreview, grid?: Bundle): boolean {
  const reason = deal && closedFor(deal);
  if (!deal || reason === "TP") return !deal;
  if (!grid) return true;
  // The expert closes it at its total target, and tells so.
  if (reason === "EXPERT") return grid.basket === undefined;
  // Each order of a grid may have a stop of its own.
  const stop = request.action === "open" ? request.sl : undefined;
  return reason !== "SL" || Math.abs((stopHit(deal) ?? 0) - (stop ?? 0)) < NOISE;
}

/**
 * Closes what was on its way of an entry with several targets while all that had come of it was closed in MT5: whoever did that
 * takes it for gone. Answers what must be told of it.
 */
export async function closeLate(guard: TradeGuard, symbol: string, { tickets }: BracketSending): Promise<Reason[]> {
  const { opts } = guard;
  const late = await lateOf(guard, tickets).catch((error): number[] => {
    opts.log?.("whether an entry was closed while it was being sent could not be read:", errorText(error));
    return [];
  });
  const why: Reason[] = [];
  for (const ticket of late) {
    try {
      const close = async () => guard.confirm((await guard.previewClose(ticket, undefined, true)).confirm_token);
      await inNameOf(PROGRAM, close);
      why.push(because("closed_after_others", { ticket }));
    } catch (error) {
      why.push(because("close_refused", { ticket, why: reasonsOf(error) }));
    }
  }
  if (why.length > 0) opts.onTrouble?.({ event: "warning", symbol, why });
  return why;
}

/** By its deals, in whose order the broker has carried them out. */
async function lateOf({ broker }: TradeGuard, tickets: ReadonlyMap<number, number>): Promise<number[]> {
  const listed = (await broker.getPositions()).filter(({ ticket }) => tickets.has(ticket));
  if (listed.length === tickets.size) return [];
  const open = new Map<number, number>();
  let late: number[] | undefined;
  for (const deal of inTimeOrder(await broker.getHistory(1))) {
    const { position_id: ticket, volume } = deal;
    if (!tickets.has(ticket)) continue;
    const left = (open.get(ticket) ?? 0) + (isClosing(deal) ? -volume : volume);
    if (left > NOISE) open.set(ticket, left);
    else open.delete(ticket);
    if (open.size === 0 && wasAskedFor(deal)) late ??= [];
    else if (!isClosing(deal)) late?.push(ticket);
  }
  return late?.filter((ticket) => open.has(ticket)) ?? [];
}
