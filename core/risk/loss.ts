import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { dealNet, lastCommission } from "../analysis/deals.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { moneyPerPriceAt } from "../analysis/money-per-price.ts";
import { directionOf, floatingOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { fills } from "../analysis/stress.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal, PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { LineError } from "../broker/line.ts";
import { infosFor } from "../broker/symbol-infos.ts";
import { unitsPerUsd, unitsPerUsdWith } from "../broker/usd-rates.ts";
import type { TradeGuard } from "./guard.ts";
import { limitPriceOf } from "./limit-price.ts";
import { type AssistantEntries, assistantEntries, owns } from "./ownership.ts";
import { fixed, lossBeyond } from "./volume.ts";

const DAY_S = 86_400;
const RISK = "max_risk_per_trade_usd";
const DAY_LOSS = "max_daily_loss_usd";

/** At a stop. Undefined where the currency can't be converted, NaN where the broker gives no tick value. */
export function lossInUsd(
  currency: string,
  info: SymbolInfo,
  { volume, distance, sl }: { volume: number; distance: number; sl: number },
): number | undefined {
  const units = unitsPerUsdWith(info, currency);
  return units ? (distance * moneyPerPriceAt(sl, info, currency, volume)) / units : undefined;
}

/** The loss at the stop of a new order, or of a pending one that moves. `fromTrigger`: its entry itself isn't known. */
export function riskProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  order: { volume: number; entry: number; sl?: number; fromTrigger?: boolean },
): Reason[] {
  const most = limits.max_risk_per_trade_usd;
  if (most === null) return [];
  if (!unitsPerUsd(currency)) return [because("risk_not_in_usd", { limit: RISK, currency })];
  if (!order.sl) return [because("stop_loss_required", { limit: RISK, most })];
  const distance = lostDistance(Math.abs(order.entry - order.sl), info);
  const loss = lossInUsd(currency, info, { volume: order.volume, distance, sl: order.sl }) ?? Number.NaN;
  if (!Number.isFinite(loss)) return [because("risk_unknown", { symbol: info.symbol })];
  const code = order.fromTrigger ? "risk_from_trigger_above_limit" : "risk_above_limit";
  return loss > most + NOISE ? [because(code, { limit: RISK, loss: lossBeyond(most, loss), most })] : [];
}

/** The loss at a position's new stop; a stop past the open price is a gain and always passes. */
export function movedStopProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  position: Position,
  sl: number,
): Reason[] {
  const most = limits.max_risk_per_trade_usd;
  if (most === null) return [];
  if (sl === 0) return [because("stop_loss_must_stay", { limit: RISK, most })];
  const distance = (position.price_open - sl) * directionOf(position.type);
  const loss = lossInUsd(currency, info, { volume: position.volume, distance, sl });
  if (loss === undefined) return [because("risk_not_in_usd", { limit: RISK, currency })];
  if (!Number.isFinite(loss)) return [because("risk_of_change_unknown", { symbol: info.symbol })];
  return loss > most + NOISE ? [because("risk_at_new_stop", { limit: RISK, loss: lossBeyond(most, loss), most })] : [];
}

/** Why nothing new opens while no rate tells what the account's currency is worth: these limits are in USD. */
export const notInUsd = (limits: RiskLimits, currency: string): Reason[] => [
  ...(limits.max_daily_loss_usd === null ? [] : [because("day_loss_not_in_usd", { limit: DAY_LOSS, currency })]),
  ...(limits.max_risk_per_trade_usd === null ? [] : [because("risk_not_in_usd", { limit: RISK, currency })]),
];

type Entries = Pick<AssistantEntries, "positions" | "orders">;

/** In the account's currency. */
export interface DayResult {
  realized: number;
  floating: number;
  total: number;
  /** Orders that wait at the broker: no limit keeps them from filling. */
  waiting: number;
  commission: Commission;
}

/** What the broker takes for so many lots, as it last did: from opening to closing, or for closing them alone. */
type Commission = (of: { symbol: string; volume: number }, entry?: "OUT") => number;

function commissionBy(deals: readonly Deal[]): Commission {
  const perLot = new Map<string, number>();
  return ({ symbol, volume }, entry) => {
    const key = `${symbol} ${entry}`;
    const known = perLot.get(key) ?? Math.max(0, lastCommission(deals, symbol, entry) ?? 0);
    perLot.set(key, known);
    return known * volume;
  };
}

/** What of the day's result tells how it may end. */
type DaySoFar = Pick<DayResult, "realized" | "commission">;

const commissionAt = ({ commission }: DaySoFar, { info, volume = 0 }: AtStop): number =>
  commission({ symbol: info.symbol, volume });

/**
 * What this program has made since midnight of the broker's clock. The deals of its positions count, whoever closed
 * them.
 */
export async function dayResult(
  guard: TradeGuard,
  serverTime: number,
  { positions, orders }: Entries,
): Promise<DayResult> {
  const dayStart = Math.floor(serverTime / DAY_S) * DAY_S;
  const deals = await guard.broker.checked.getHistory(HISTORY_DAYS);
  requireWholeDay(guard, deals, dayStart, serverTime);
  const ours = new Set(deals.filter((deal) => owns(guard, deal)).map((deal) => deal.position_id));
  const realized = deals
    .filter((deal) => deal.time >= dayStart && (owns(guard, deal) || ours.has(deal.position_id)))
    .reduce((sum, deal) => sum + dealNet(deal), 0);
  const floating = positions.reduce((sum, position) => sum + position.profit + position.swap, 0);
  return { realized, floating, total: realized + floating, waiting: orders.length, commission: commissionBy(deals) };
}

/**
 * A terminal that has just opened may still be fetching its deals, and the day's loss would seem smaller than it is. Those
 * that were made since `now` are not looked for: the list may be as old as that.
 */
function requireWholeDay({ limits, opts }: TradeGuard, deals: readonly Deal[], dayStart: number, now: number): void {
  if (limits.max_daily_loss_usd === null) return;
  const listed = new Set(deals.map(({ ticket }) => ticket));
  const missing = opts.dealsBetween?.(dayStart, now).filter((ticket) => !listed.has(ticket)) ?? [];
  if (missing.length > 0)
    throw new LineError([because("day_deals_missing", { limit: DAY_LOSS, deals: missing.length })]);
}

/** Told once the day's limit is reached: whoever trusts in it must know what it doesn't hold back. */
export const stillFilling = ({ waiting }: Pick<DayResult, "waiting">): Reason[] =>
  waiting > 0 ? [because("day_loss_waiting", { orders: waiting })] : [];

/** `again`: asked at the confirmation. */
export function dailyLossProblems(limits: RiskLimits, currency: string, day: DayResult, again = false): Reason[] {
  const most = limits.max_daily_loss_usd;
  if (most === null) return [];
  const units = unitsPerUsd(currency);
  if (!units) return [because("day_loss_not_in_usd", { limit: DAY_LOSS, currency })];
  if (day.total / units > -most) return [];
  const usd = (amount: number) => fixed(amount / units, 2);
  const reached = { limit: DAY_LOSS, loss: usd(-day.total), most } as const;
  const why = again
    ? because("day_loss_reached_now", reached)
    : because("day_loss_reached", { ...reached, closed: usd(day.realized), floating: usd(day.floating) });
  return [why, ...stillFilling(day)];
}

/** How many orders that each lose so much at once, in the account's currency, go out before the day's limit is reached. */
export function ordersInDay({ max_daily_loss_usd: most }: RiskLimits, currency: string, day: DayResult, each: number) {
  if (most === null) return Number.POSITIVE_INFINITY;
  return Math.ceil((most * (unitsPerUsd(currency) ?? Number.NaN) + day.total) / each);
}

/** A new order, or a grid of them, at its stop; of several the farthest. */
export interface AtStop {
  info: SymbolInfo;
  sl: number;
  /** In the account's currency. */
  loss: number;
  /** The lots whose commission the day loses besides. */
  volume?: number;
}

export function atStop(info: SymbolInfo, currency: string, entry: number, sl: number, volume: number): AtStop {
  const distance = lostDistance(Math.abs(entry - sl), info);
  return { info, sl, loss: distance * moneyPerPriceAt(sl, info, currency, volume), volume };
}

/**
 * Told of an order that the day still has room for, though not once its stop is hit and those of all that is open or
 * waits are, too. Whoever reads that in a preview decides by themselves. `unread`: nobody does before the order leaves, so
 * it is refused for this, unless the day would end just at its limit.
 */
export async function dayLossAtStops(
  guard: TradeGuard,
  currency: string,
  day: DaySoFar,
  entries: Entries,
  asked: AtStop,
  unread = false,
): Promise<Reason[]> {
  if (guard.limits.max_daily_loss_usd === null) return [];
  return beyondDay(guard.limits, entries, await lossAtStops(guard, currency, day, entries, asked), unread);
}

/** The same of a loss at the stops that is known. */
export function beyondDay(
  { max_daily_loss_usd: most }: RiskLimits,
  { positions, orders }: Entries,
  loss: number | undefined,
  unread: boolean,
): Reason[] {
  if (most === null || loss === undefined || loss < most - NOISE) return [];
  if (unread && fixed(loss, 2) <= most) return [];
  const unstopped = [...positions, ...orders].filter(({ sl }) => !sl).length;
  return [because("day_loss_at_stops", { limit: DAY_LOSS, loss: fixed(loss, 2), most, unstopped })];
}

/** An order that nobody reads before it leaves, or one without a stop. */
interface UnreadOrder {
  entry: number;
  sl?: number;
  volume: number;
  /** Without a stop: where its idea is over. */
  wrongAt?: number;
  /** What it costs at once, in the account's currency. */
  cost?: number;
}

/**
 * Why the day has no room for such an order. Without a stop it may lose any amount, which is what its user chose: it only
 * waits until something of the limit is left, once the stops are hit and what has none is where the idea is over.
 */
export async function noRoomInDay(
  guard: TradeGuard,
  currency: string,
  day: DaySoFar,
  entries: Entries,
  info: SymbolInfo,
  { entry, sl, volume, wrongAt, cost = 0 }: UnreadOrder,
): Promise<Reason[]> {
  if (sl) return dayLossAtStops(guard, currency, day, entries, atStop(info, currency, entry, sl, volume), true);
  const most = guard.limits.max_daily_loss_usd;
  if (!wrongAt || most === null) return [];
  const loss = await lossAtStops(guard, currency, day, entries, { info, sl: wrongAt, loss: cost, volume });
  if (loss === undefined || fixed(most - loss, 2) > 0) return [];
  const { symbol } = info;
  const isCounted = [...entries.positions, ...entries.orders].some((one) => !one.sl && one.symbol === symbol);
  const counted = isCounted && { symbol, at: wrongAt };
  return [because("day_loss_none_left", { limit: DAY_LOSS, loss: fixed(loss, 2), most, ...counted })];
}

/**
 * The same for entries whose stop moves away, or a waiting order whose new price (`from`) does. Nothing that can't be read
 * keeps their user from moving it.
 */
export async function widenedStopWarnings(
  guard: TradeGuard,
  currency: string,
  info: SymbolInfo,
  tickets: readonly number[],
  { sl, from }: { sl: number; from?: number },
): Promise<Reason[]> {
  if (guard.limits.max_daily_loss_usd === null) return [];
  try {
    const [{ positions, orders }, { server_time }] = await Promise.all([
      assistantEntries(guard),
      guard.broker.checked.getAccount(),
    ]);
    // The day counts nothing of what others have opened.
    if (![...positions, ...orders].some(({ ticket }) => tickets.includes(ticket))) return [];
    const day = await dayResult(guard, server_time, { positions, orders });
    const moved = <T extends Position | PendingOrder>(entry: T, price_open = entry.price_open) =>
      tickets.includes(entry.ticket) ? { ...entry, sl, price_open } : entry;
    const then = {
      positions: positions.map((position) => moved(position)),
      orders: orders.map((order) => moved(order, from)),
    };
    return await dayLossAtStops(guard, currency, day, then, { info, sl, loss: 0 });
  } catch (error) {
    guard.opts.log?.(`what the day loses at a new stop on ${info.symbol} could not be read:`, errorText(error));
    return [];
  }
}

/**
 * What the day's limit leaves once all stops are hit, in USD; `part` of that an order like `one` may lose at its own stop, since
 * its commission takes the rest. Nothing without a limit, or where it can't be told.
 */
export async function leftAtStops(
  guard: TradeGuard,
  one?: AtStop,
): Promise<{ left: number; part: number } | undefined> {
  const most = guard.limits.max_daily_loss_usd;
  if (most === null) return undefined;
  const [entries, { server_time, currency }] = await Promise.all([
    assistantEntries(guard),
    guard.broker.checked.getAccount(),
  ]);
  const day = await dayResult(guard, server_time, entries);
  const loss = await lossAtStops(guard, currency, day, entries, one && { ...one, loss: 0, volume: 0 });
  if (loss === undefined) return undefined;
  const cost = one ? commissionAt(day, one) : 0;
  const part = (one && one.loss / (one.loss + cost)) || 1;
  return { left: Math.max(0, fixed(most - loss, 2)), part };
}

/** Of the whole day, in USD. What has no stop is counted to where the price then is, though never as a gain. */
export async function lossAtStops(
  guard: TradeGuard,
  currency: string,
  { realized, commission }: DaySoFar,
  { positions, orders }: Entries,
  asked?: AtStop,
): Promise<number | undefined> {
  const units = unitsPerUsd(currency);
  if (!units) return undefined;
  const others = [...positions, ...orders].filter(({ sl, symbol }) => sl && symbol !== asked?.info.symbol);
  const infos = await infosFor(guard.broker, others);
  if (asked) infos.set(asked.info.symbol, asked.info);
  return lossOn({ realized, commission, units, currency, infos, positions, orders }, guard, asked);
}

/** What tells the loss at the stops: read once where several orders are looked at. */
export interface DayAtStops extends Entries, DaySoFar {
  /** So many of the account's currency are a USD. */
  units: number;
  currency: string;
  infos: ReadonlyMap<string, SymbolInfo>;
}

/** `looked`: of which other symbols the facts are needed. The units are NaN where the currency can't be converted. */
export async function dayAtStops(
  guard: TradeGuard,
  { positions, orders }: Entries,
  looked: readonly { symbol: string }[],
  reads = guard.broker.checked,
): Promise<DayAtStops & DayResult> {
  const { server_time, currency } = await reads.getAccount();
  const day = await dayResult(guard, server_time, { positions, orders });
  const infos = await infosFor(guard.broker, [...positions, ...orders, ...looked]);
  return { ...day, positions, orders, currency, units: unitsPerUsd(currency) ?? Number.NaN, infos };
}

/** `later`: on a later day, which counts nothing that was gained before it. */
export function lossOn(day: DayAtStops, guard: TradeGuard, asked?: AtStop, later = false): number {
  const { realized, commission, units, currency, infos, positions, orders } = day;
  const endOf = ({ sl, symbol }: Position | PendingOrder) => sl || (symbol === asked?.info.symbol ? asked.sl : 0);
  // Without a stop of its own it may not even fill on the way there. A stop-limit order enters at its limit price.
  const lossOf = (order: PendingOrder) => {
    const [end, info] = [endOf(order), infos.get(order.symbol)];
    if (!info || !end || !(order.sl || fills(order, end))) return 0;
    return lossAt(end, order, limitPriceOf(guard, order) ?? order.price_open, currency, info) + commission(order);
  };
  const closed = (position: Position, result: number) => result - commission(position, "OUT");
  const resultOf = (position: Position) =>
    closed(position, resultAt(endOf(position), position, currency, infos.get(position.symbol)));
  const resultNow = (position: Position) => closed(position, floatingOf(position));
  const stopped = positions.filter(({ sl }) => sl).map(resultOf);
  const free = positions.filter(({ sl }) => !sl);
  // The price needn't come there, and a gain that no stop holds may go again. Positions against each other still move together.
  const results = [...stopped, Math.min(0, sum(free, resultOf), sum(free, resultNow))];
  const made = later ? sum(results, (result) => Math.min(0, result)) : realized + sum(results, (result) => result);
  const lost = asked ? asked.loss + commissionAt(day, asked) : 0;
  return (lost + sum(orders, lossOf) - made) / units;
}

/** What it has now, where nobody tells what its price is worth. */
function resultAt(end: number, position: Position, currency: string, info: SymbolInfo | undefined): number {
  const { type, volume, price_open, swap } = position;
  const perPrice = info && end ? moneyPerPriceAt(end, info, currency, volume) : Number.NaN;
  const then = (end - price_open) * directionOf(type) * perPrice + swap;
  return Number.isNaN(then) ? floatingOf(position) : then;
}

/** What a waiting order that fills loses there. */
function lossAt(end: number, order: PendingOrder, entry: number, currency: string, info: SymbolInfo): number {
  const { type, volume, sl } = order;
  const distance = (entry - end) * (type.startsWith("SELL") ? -1 : 1);
  const lost = sl ? lostDistance(distance, info) : Math.max(0, distance);
  return lost * moneyPerPriceAt(end, info, currency, volume) || 0;
}
