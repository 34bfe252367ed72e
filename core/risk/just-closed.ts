import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { closedType, inTimeOrder, isByHand, isClosing, wasAskedFor } from "../analysis/deals.ts";
import { groupBy } from "../analysis/group-by.ts";
import { orderSide } from "../analysis/positions.ts";
import { exact, sum } from "../analysis/sum.ts";
import type { Deal, OpenRequest, Position } from "../bridge/records.ts";
import { byAi, lastingName, theCall } from "../call/call.ts";
import type { EndedWait } from "../store/late-notes.ts";
import { newOrderOf } from "./also-sent.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";

/** Whoever opens the same later than this has thought of it anew. */
const RECENT_MS = 10 * 60_000;

/** No close waits longer to learn of earlier ones. */
const LOOK_MS = 3000;

/** A position that somebody has closed, or an order that they have ended while it waited. */
export interface JustClosed {
  /** The number of a conditional order. */
  ticket: number;
  volume: number;
  /** The AI that did, if nobody else has closed a part. */
  ai?: string;
  /** Of an order: how it waited. */
  waited?: Pick<EndedWait, "order" | "conditional">;
}

/**
 * What others than the present AI have closed on this side lately, or ended while it waited for that: its own would bring that
 * back. What has ended at its stop or target isn't among it.
 */
export async function justClosed(
  { audit, broker, declined, opts }: TradeGuard,
  { symbol, side }: Pick<OpenRequest, "symbol" | "side">,
  ms = RECENT_MS,
): Promise<JustClosed[]> {
  const { by, arranged } = theCall();
  if (by.kind !== "ai" || arranged) return [];
  const ended = declined.endedByOthers().flatMap(({ id: ticket, ai, order, conditional }): JustClosed[] => {
    const waited = conditional?.order ?? order;
    if (waited?.symbol !== symbol) return [];
    const isLike = (conditional?.order.side ?? orderSide(order!.type)) === side;
    return isLike ? [{ ticket, volume: waited.volume, ai, waited: { order, conditional } }] : [];
  });
  const [deals, { server_time: now }] = await Promise.all([broker.getHistory(1), broker.getAccount()]);
  const isLike = (deal: (typeof deals)[number]) =>
    deal.symbol === symbol &&
    isClosing(deal) &&
    closedType(deal).position_type === side &&
    deal.time >= now - ms / 1000;
  const closes = groupBy(inTimeOrder(deals).filter(isLike), (deal) => deal.position_id);
  if (closes.size === 0) return ended;
  const open = new Set((await broker.getPositions()).map(({ ticket }) => ticket));
  const closed = [...closes].flatMap(([ticket, parts]): JustClosed[] => {
    if (open.has(ticket)) return [];
    const closers = isByHand(parts.at(-1)!) ? [null] : audit.closersOf(opts.accountKey ?? "", ticket);
    if (closers.every((ai) => ai === lastingName(by))) return [];
    // Where several have closed a part each, none of them has closed so much.
    const [ai, ...more] = parts.some(isByHand) ? [] : audit.closersOf(opts.accountKey ?? "", ticket, true);
    return [{ ticket, volume: exact(sum(parts, ({ volume }) => volume)), ...(ai && more.length === 0 && { ai }) }];
  });
  return [...closed, ...ended];
}

/**
 * The lots of these open positions that were lately closed by their user in MT5, or by another program there. None for their
 * user: they know what their own hand did.
 */
async function closedOutside(
  { audit, broker, closes, opts }: TradeGuard,
  tickets: readonly number[],
): Promise<ReadonlyMap<number, number>> {
  const none = new Map<number, number>();
  if (!byAi()) return none;
  const read = async () => {
    const [deals, { server_time: now }] = await Promise.all([broker.getHistory(1), broker.getAccount()]);
    // What has left stands in the log only once it was answered.
    const isFromHere = (ticket: number) =>
      closes.hasAsked(ticket) || audit.closersOf(opts.accountKey ?? "", ticket, true).length > 0;
    const parts = deals.filter(
      (deal) =>
        tickets.includes(deal.position_id) &&
        deal.time >= now - RECENT_MS / 1000 &&
        isClosing(deal) &&
        (isByHand(deal) || (wasAskedFor(deal) && !isFromHere(deal.position_id))),
    );
    const byTicket = groupBy(inTimeOrder(parts), ({ position_id }) => position_id);
    // Nothing was closed yet of what turned a position round.
    const since = (some: readonly Deal[]) => some.slice(some.findLastIndex(({ entry }) => entry === "INOUT") + 1);
    return new Map([...byTicket].map(([ticket, some]) => [ticket, exact(sum(since(some), ({ volume }) => volume))]));
  };
  return Promise.race([read(), sleep(LOOK_MS, none, { ref: false })]).catch((error) => {
    // What can't be read is no reason to keep anybody from closing.
    opts.log?.("what was closed in MT5 could not be read:", errorText(error));
    return none;
  });
}

/** What whoever closes these positions, or a part of one, must know of the parts that were just closed. */
export async function partsJustClosed(
  guard: TradeGuard,
  positions: readonly Pick<Position, "ticket" | "volume">[],
  isWhole: boolean,
): Promise<Reason[]> {
  // Only an AI that was asked to close decides on what its user has kept: no desk waits for the history.
  if (isWhole && theCall().by.kind !== "ai") return [];
  const outside = await closedOutside(
    guard,
    positions.map(({ ticket }) => ticket),
  );
  return positions.flatMap((position) =>
    guard.closes.justClosedWarnings(position, guard.now(), outside.get(position.ticket) ?? 0, isWhole),
  );
}

/** Who knows of the open position doesn't know of this yet. */
export const asKnown = ({ ticket }: JustClosed): string => `closed ${ticket}`;

/** For orders that one AI has ended while they waited, or their user. */
function replaces(symbol: string, ended: readonly JustClosed[], since?: true): Reason {
  const listed = ended.flatMap(({ ticket, waited }) => (waited?.order ? { ...waited.order, ticket } : []));
  const orders = [...groupBy(listed, ({ type }) => type)].map(([type, some]) => ({
    type,
    volume: exact(sum(some, ({ volume }) => volume)),
    tickets: some.map(({ ticket }) => ticket),
    prices: some.map(({ price_open }) => price_open),
  }));
  const set = ended.flatMap(({ ticket: id, waited }) => (waited?.conditional ? { id, ...waited.conditional } : []));
  return because("replaces_deleted", { symbol, orders, set, ai: ended[0].ai, since });
}

/** `since`: they have closed since the order's preview, so it wasn't sent. */
export function reopens(
  { symbol, side }: Pick<OpenRequest, "symbol" | "side">,
  ended: readonly JustClosed[],
  since?: true,
): Reason[] {
  const closed = ended.filter(({ waited }) => !waited);
  const waited = groupBy(
    ended.filter(({ waited }) => waited),
    ({ ai }) => ai,
  );
  const again = [...waited.values()].map((some) => replaces(symbol, some, since));
  if (closed.length === 0) return again;
  const ais = closed.flatMap(({ ai }) => ai ?? []);
  const facts = {
    ...{ symbol, side, since },
    volume: exact(sum(closed, ({ volume }) => volume)),
    tickets: closed.map(({ ticket }) => ticket),
    ...(ais.length === closed.length && { ais }),
  };
  return [because("reopens_closed", facts), ...again];
}

/** An AI whose preview knew nothing yet of such a close is told of it once. */
export async function recheckReopens(guard: TradeGuard, preview: StoredPreview | Bundle): Promise<Reason[]> {
  const { by } = theCall();
  const { symbol, reopened, standsFor, expiresAt } = preview;
  if (by.kind !== "ai" || by.click || !reopened) return [];
  const { side } = newOrderOf(preview)!.about as Pick<OpenRequest, "side">;
  await guard.broker.prime({ symbol, history: true });
  const age = guard.now() - (expiresAt - standsFor * 1000);
  const closed = await justClosed(guard, { symbol, side }, Math.max(age, RECENT_MS));
  const news = closed.filter(({ ticket }) => !reopened.includes(ticket));
  preview.reopened = closed.map(({ ticket }) => ticket);
  return reopens({ symbol, side }, news, true);
}
