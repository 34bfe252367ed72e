import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TicketWatch } from "../../shared/watch.ts";
import { allClosed, dealNet, isClosing } from "../analysis/deals.ts";
import { round } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { assertGone, LineError } from "../broker/line.ts";
import { byAi, theCall } from "../call/call.ts";
import type { Asked, TradeGuard } from "./guard.ts";
import { noteLostOrders } from "./lost-orders.ts";

export const OTHERS = "manage_foreign_positions";

/** What tells whose a position, an order or a deal is; older experts give only the magic number. */
interface Marked {
  own?: boolean;
  magic: number;
}

/** Whether this program opened the entry. */
export function owns(guard: Pick<TradeGuard, "opts">, entry: Marked): boolean {
  return entry.own ?? entry.magic === guard.opts.magic;
}

/** While the limits are lost, an AI leaves others' entries alone: its user may have forbidden them. */
export function mayManage(guard: TradeGuard, entry: Marked): boolean {
  const { manage_foreign_positions: allowed, unseen } = guard.limits;
  return (allowed && !(unseen && byAi())) || owns(guard, entry);
}

/** Why others' entries are left alone; with lost limits, also what their user can do about it. */
export const leftAlone = ({ limits }: TradeGuard, reason: Reason): Reason[] =>
  limits.unseen ? [reason, because("limits_unseen")] : [reason];

/**
 * What can be closed together. An older expert knows nothing of others' entries, and refuses all of them for one: there
 * the program closes its own.
 */
export async function manageablePositions(guard: TradeGuard, positions: readonly Position[]): Promise<Position[]> {
  const allowed = positions.filter((position) => mayManage(guard, position));
  const own = allowed.filter((position) => owns(guard, position));
  if (own.length === 0 || own.length === allowed.length) return allowed;
  return (await guard.broker.getEaIdentity()).ownership === "ticket" ? allowed : own;
}

/** What can't be read is no reason to keep anybody from closing or protecting a position. */
function watchOf({ opts }: TradeGuard, ticket: number): TicketWatch | undefined {
  try {
    return opts.watchOf?.(ticket);
  } catch (error) {
    opts.log?.(`the watch of ticket ${ticket} can't be read:`, errorText(error));
    return undefined;
  }
}

/**
 * The team leaves a whole case to its user once anybody else changes an order or position of it, and a watch's AI a stop
 * that anybody else has moved.
 */
export function takeoverWarnings(guard: TradeGuard, { ticket, sl }: Position | PendingOrder, to = sl): Reason[] {
  if (theCall().by.kind === "seat") return [];
  const watch = to === sl ? undefined : watchOf(guard, ticket);
  return [
    ...(guard.opts.teamCase?.(ticket) ? [because("ends_team_case")] : []),
    ...(watch?.movesStop ? [because("watch_leaves_stop", { watch: watch.name })] : []),
  ];
}

/** A watch that is on may soon open again what was closed. */
export function reopeningWarnings(guard: TradeGuard, ticket: number): Reason[] {
  const watch = theCall().by.kind === "seat" ? undefined : watchOf(guard, ticket);
  return watch?.enters ? [because("watch_enters_again", { watch: watch.name })] : [];
}

/** The request's mark for entries that others opened; the expert refuses to touch them without it. */
export function foreignFlag(guard: TradeGuard, entry: Marked): { foreign?: 1 } {
  return owns(guard, entry) ? {} : { foreign: 1 };
}

/** Why it isn't there. An AI may have named the wrong account, or none, and its user sees the entry on another one. */
export async function missingEntry({ opts }: TradeGuard, ticket: number, gone: Reason): Promise<Reason> {
  const account = byAi() ? await opts.holderElsewhere?.(ticket) : undefined;
  return account ? because("entry_elsewhere", { ticket, account }) : gone;
}

export async function openPosition(guard: TradeGuard, ticket: number, asked: Asked): Promise<Position> {
  const position = (await guard.broker.getPositions()).find((each) => each.ticket === ticket);
  if (position) return position;
  await assertGone(guard.broker);
  throw guard.refusal(asked, undefined, [await missingEntry(guard, ticket, because("position_gone", { ticket }))]);
}

export async function ownPosition(guard: TradeGuard, ticket: number, asked: Asked): Promise<Position> {
  const position = await openPosition(guard, ticket, asked);
  if (mayManage(guard, position)) return position;
  const { magic } = guard.opts;
  throw guard.refusal(
    asked,
    position.symbol,
    leftAlone(guard, because("position_of_others", { limit: OTHERS, ticket, magic })),
  );
}

/** Why an order waits no more, as far as that can be told: the position of one that has filled has its number. */
export async function goneOrder(guard: TradeGuard, ticket: number): Promise<Reason> {
  const position = (await guard.broker.getPositions()).find((each) => each.ticket === ticket);
  if (!position) {
    const closed = await closedAgain(guard, ticket).catch((error) => {
      guard.opts.log?.(`whether order ${ticket} had filled could not be read:`, errorText(error));
      return undefined;
    });
    return closed ?? missingEntry(guard, ticket, because("order_gone", { ticket }));
  }
  const { type, volume, symbol } = position;
  return because("order_filled", { ticket, type, volume, symbol });
}

/** Of an order that has filled and whose position has closed by now, at its stop say. */
export async function closedAgain({ broker }: TradeGuard, ticket: number): Promise<Reason | undefined> {
  const deals = (await broker.getHistory(HISTORY_DAYS)).filter((deal) => deal.position_id === ticket);
  if (!deals.some(isClosing)) return undefined;
  const { currency } = await broker.getAccount();
  return because("order_closed", { ticket, result: round(sum(deals, dealNet)), currency });
}

/**
 * Those of these positions that no deal has closed. Where the terminal doesn't list them either, it is late: nobody may take them
 * for closed.
 */
export async function unclosed({ broker }: TradeGuard, tickets: readonly number[]): Promise<number[]> {
  if (tickets.length === 0) return [];
  const deals = await broker.getHistory(HISTORY_DAYS);
  return tickets.filter((ticket) => !allClosed(deals.filter(({ position_id }) => position_id === ticket)));
}

export async function ownOrder(guard: TradeGuard, ticket: number, asked: Asked): Promise<PendingOrder> {
  const order = (await guard.broker.getPendingOrders()).find((each) => each.ticket === ticket);
  if (!order) {
    await assertGone(guard.broker);
    throw guard.refusal(asked, undefined, [await goneOrder(guard, ticket)]);
  }
  if (mayManage(guard, order)) return order;
  const { magic } = guard.opts;
  throw guard.refusal(
    asked,
    order.symbol,
    leftAlone(guard, because("order_of_others", { limit: OTHERS, ticket, magic })),
  );
}

export interface AssistantEntries {
  positions: Position[];
  orders: PendingOrder[];
  /** The tickets of those among them that the terminal doesn't list yet. */
  unlisted: readonly number[];
  /** Includes orders of unknown fate that may still appear at the broker. */
  count: number;
}

/** What this program has open, or may have; the entries of others never use up its limits. */
export async function assistantEntries(guard: TradeGuard, reads = guard.broker.checked): Promise<AssistantEntries> {
  // An order that has arrived since then isn't on the lists.
  const asked = guard.now();
  const [positions, orders] = await Promise.all([reads.getPositions(), reads.getPendingOrders()]);
  guard.others.see([...positions, ...orders].filter((each) => !owns(guard, each)));
  const listed = {
    positions: positions.filter((each) => owns(guard, each)),
    orders: orders.filter((each) => owns(guard, each)),
  };
  guard.unsure.see([...listed.positions, ...listed.orders]);
  // Only what judges new orders goes by these. A list of limits is read without the history.
  if (reads === guard.broker.checked) await guard.sent.recall(listed, reads);
  const late = await guard.unlisted.besides(listed);
  const own = {
    positions: [...listed.positions, ...late.positions],
    orders: [...listed.orders, ...late.orders],
    unlisted: [...late.positions, ...late.orders].map(({ ticket }) => ticket),
  };
  const entries = [...own.positions, ...own.orders];
  if (!guard.unsure.any) return { ...own, count: entries.length };
  const failed = (error: unknown) => guard.opts.log?.("lost orders could not be looked for:", errorText(error));
  await noteLostOrders(guard, entries).catch(failed);
  const isLinked = (await reads.getAccount()).broker_connected !== false;
  return { ...own, count: entries.length + guard.unsure.missing(asked, isLinked) };
}

/** For a new order: what a terminal without its broker lists doesn't tell how many entries are free. */
export async function entriesBeforeOrder(guard: TradeGuard): Promise<AssistantEntries> {
  const requireBroker = async () => {
    if ((await guard.broker.checked.getAccount()).broker_connected === false) throw new LineError();
  };
  await requireBroker();
  const entries = await assistantEntries(guard);
  await requireBroker();
  return entries;
}
