import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { noteWarning } from "../../accounts/recording.ts";
import { allClosed } from "../../analysis/deals.ts";
import type { Deal, OpenRequest, Side } from "../../bridge/records.ts";
import { sanitize } from "../../bridge/wire.ts";
import type { Broker } from "../../broker/broker.ts";
import { HISTORY_DAYS } from "../../broker/deal-history.ts";
import { asProgram } from "../../call/call.ts";
import { brokerTimeAt, daysSince, entriesOf, findOrder, foundOf, foundTickets } from "../../desks/find-order.ts";
import type { Runtime } from "../../runtime.ts";
import { correctUnsure } from "../cut-unsure.ts";
import { noteFound, noteUnsent } from "../found-again.ts";
import { findAmongOthers, mayBeAnother, noteLostOrders } from "../lost-orders.ts";
import { setLate, tellReached } from "../lost-rules.ts";
import { ownMagics } from "../magic.ts";
import { tellEach } from "../tell-each.ts";
import { gridComment } from "./grid-legs.ts";
import { joinTarget } from "./grid-target.ts";
import { closeReached } from "./reached-grids.ts";

/** What went of a grid when the program ended while it sent it. */
export interface CutGrid {
  account: string;
  grid_id: number;
  symbol: string;
  /** Absent where an older version has sent it, as is the price of its first order. */
  side?: Side;
  price?: number;
  /** How many were to go. */
  orders: number;
  filled: number;
  waiting: number;
  /** How many have waited at the broker and are gone. */
  ended: number;
  /** Something of it waits or is open. */
  isOpen: boolean;
  /** The profit at which the whole grid was to be closed; absent if the expert watches it, or none was wanted. */
  unsetTarget?: number;
  /** What its user must know of the positions. */
  why: readonly Reason[];
}

/** A single order that was on its way when the program ended. */
export interface CutOrder extends Pick<OpenRequest, "side" | "type" | "volume" | "price"> {
  account: string;
  symbol: string;
  /** When it left. */
  at: string;
  /** The broker has taken it. */
  hasArrived: boolean;
  /** As the broker has taken it. */
  ticket?: number;
  /** It was still waiting for its turn. */
  neverLeft?: true;
  /** What of it waits or is open. Without any, its position has closed since, or it was cancelled while it waited. */
  left: readonly number[];
  /** What its user must know of the position. */
  why: readonly Reason[];
}

/** Changes to several entries, such as closing a grid, that the program's end has cut short. */
export interface CutChanges {
  account: string;
  /** Empty for several symbols. */
  symbol: string;
  /** The id of the grid that they were for. */
  grid_id?: number;
}

/** Whether something of the grid waits or is open, or may: its notice may have to wait until it has ended. */
export async function isGridLeft({ accounts }: Runtime, account: string, gridId: number): Promise<boolean> {
  const { guard } = accounts.get(account)!;
  const isIn = (grids: readonly { grid_id: number }[]) => grids.some(({ grid_id }) => grid_id === gridId);
  return asProgram(() => guard.listGrids()).then(isIn, () => true);
}

/** The target that the grid lacks even now: the expert may have taken it before the user could read of that. */
export async function stillUnset(
  { accounts }: Runtime,
  { account, grid_id, unsetTarget }: CutGrid,
): Promise<number | undefined> {
  if (unsetTarget === undefined) return undefined;
  const isSet = await asProgram(() => isWatched(accounts.get(account)!.broker, grid_id)).catch(() => false);
  return isSet ? undefined : unsetTarget;
}

/** Whether one of these waits or is open, or may: their user may have closed it before they could read of it. */
export async function isEntryLeft(
  { accounts }: Runtime,
  account: string,
  tickets: readonly number[],
): Promise<boolean> {
  const { broker } = accounts.get(account)!;
  const isIn = (entries: readonly { ticket: number }[]) => entries.some(({ ticket }) => tickets.includes(ticket));
  // An order that fills between the two reads is then met twice, and not never.
  const look = async () => isIn(await broker.getPendingOrders()) || isIn(await broker.getPositions());
  return tickets.length > 0 && asProgram(look).catch(() => true);
}

/** The deals of a position that has closed; none while it is open, or where the terminal doesn't answer. */
export async function dealsOfClosed({ accounts }: Runtime, account: string, ticket: number): Promise<Deal[]> {
  const { broker } = accounts.get(account)!;
  const read = async () => {
    await broker.prime({ history: true });
    return broker.getHistory(HISTORY_DAYS);
  };
  const deals = await asProgram(read).catch(() => []);
  const own = deals.filter(({ position_id }) => position_id === ticket);
  return allClosed(own) ? own : [];
}

/**
 * Tells the user of each grid that the program's end has cut short, as soon as the account's terminal can say what went.
 * Nothing more of it is sent: the prices are others by now.
 */
export async function tellCutGrids(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  await tellEach(rt, known, rt.audit.outgoing.grids(account), async (noted) => {
    const { token, at, symbol, request } = noted;
    const { grid_id, side, price, orders, basket } = request;
    const comment = gridComment(grid_id);
    const days = daysSince(at, Date.now());
    const isHeld = basket !== undefined && (await isWatched(known.broker, grid_id));
    // The expert doesn't have it: it may have closed there what had come by then, also if its answer came too late to be noted.
    if (basket !== undefined && !isHeld) {
      await tellReached(rt, known, [{ action: "basket", id: grid_id, target: basket }]);
    }
    const isOver = rt.audit.owed.reachedGrids(account).some(({ id }) => id === grid_id);
    const stays = isOver ? await closeReached(known.guard) : [];
    const found = await findOrder(known.broker, {
      symbol,
      comment,
      magics: () => ownMagics(known.guard),
      days,
      expected: orders,
      pauseMs: known.guard.opts.lostMs,
    });
    // The terminal has lost its broker: it is asked again once that is back.
    if (!found) return;
    const there = foundTickets(found).length;
    const sent = Math.max(there, request.seen ?? 0);
    if (sent !== request.seen) rt.audit.outgoing.noteSeen(token, sent);
    correctUnsure(rt, account, noted, sent);
    const waiting = found.orders.length;
    const isOpen = waiting + found.positions.length > 0;
    const lacksTarget = basket !== undefined && isOpen && !isHeld && !isOver;
    const isSetNow = lacksTarget && (await asProgram(() => setLate(rt, known, { id: grid_id, target: basket })));
    // The expert may have it for those orders alone that had come by some moment before the end.
    if (isHeld && isOpen) await joinTarget(known.guard, symbol, comment);
    const unsetTarget = lacksTarget && !isSetNow ? basket : undefined;
    const closed = there - waiting - found.positions.length;
    const over = isOver ? [because("grid_ended_at_target", { closed }), ...stays] : [];
    const why = [...over, ...(await noteFound(known.guard, found))];
    const left = { orders, filled: there - waiting, waiting, ended: sent - there, isOpen };
    const cut: CutGrid = { account, grid_id, symbol, side, price, ...left, unsetTarget, why };
    return async () => {
      await rt.hooks.onGridCut(cut);
      known.guard.unsure.told(known.guard.unsure.tokensOf(foundTickets(found)));
      const lacked = await stillUnset(rt, cut);
      if (sent === orders && lacked === undefined) {
        rt.audit.outgoing.arrived(token);
        return;
      }
      if (lacked !== undefined && (await isGridLeft(rt, account, grid_id))) {
        noteWarning(rt, account, symbol, [because("grid_target_cut", { target: lacked })]);
      }
      const detail = { error: "the program ended while it sent this grid", ...cut, unsetTarget: lacked };
      asProgram(() => rt.audit.record("failed", { token, action: "grid", symbol, request, detail, account }));
    };
  });
}

/** Tells the user of each single order that was on its way when the program ended, and whether the broker has it. */
export async function tellCutOrders(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  await tellEach(rt, known, rt.audit.outgoing.cutOrders(account), async (noted) => {
    const { token, at, symbol, request } = noted;
    const { side, type, comment, volume, price } = request;
    const now = Date.now();
    const ownTicket = () => rt.audit.sentWith([token], account).get(token);
    const seen = await findAmongOthers(known.guard, {
      ...{ symbol, side, comment: sanitize(comment), magics: () => ownMagics(known.guard) },
      days: daysSince(at, now),
      since: brokerTimeAt(at, await known.broker.getAccount(), now),
      others: () => rt.audit.knownTickets(account).filter((ticket) => ticket !== ownTicket()),
      pauseMs: known.guard.opts.lostMs,
    });
    // The terminal has lost its broker: it is asked again once that is back.
    if (!seen) return;
    // What was seen may belong to another order like this one whose answer was lost as well.
    await noteLostOrders(known.guard, entriesOf(seen));
    const own = ownTicket();
    const found = foundOf(own ? [own] : [], seen);
    const isUnclear = own && mayBeAnother(known.guard, noted);
    const why = [
      ...(isUnclear ? [because("lost_order_or_another", { ticket: own })] : []),
      ...(await noteFound(known.guard, found)),
    ];
    // What was seen there once was sent, though it may be gone by now.
    const hasArrived = typeof own === "number";
    correctUnsure(rt, account, noted, hasArrived ? 1 : 0);
    const left = [...found.orders, ...found.positions].map(({ ticket }) => ticket);
    return async () => {
      const order = { account, symbol, side, type, volume, price, at };
      await rt.hooks.onOrderCut({ ...order, hasArrived, ticket: hasArrived ? own : undefined, left, why });
      known.guard.unsure.announced([token]);
      if (!hasArrived) noteUnsent(known.guard, { token, symbol, request });
      rt.audit.outgoing.arrived(token);
    };
  });
}

/** Tells the user of each closing or change of several entries that the program's end has cut short. */
export async function tellCutChanges(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const changes = rt.audit.outgoing.changes(account);
  await tellEach(rt, known, changes, async ({ token, action, symbol, request }) => async () => {
    const { grid_id } = request as { grid_id?: number };
    await rt.hooks.onChangesCut({ account, symbol, grid_id });
    const detail = { error: "the program ended while it made these changes" };
    asProgram(() => rt.audit.record("failed", { token, action, symbol, request, detail, account }));
  });
}

const isWatched = async (broker: Broker, gridId: number): Promise<boolean> =>
  broker.basketSupported() && (await broker.listBaskets()).some(({ id }) => id === gridId);
