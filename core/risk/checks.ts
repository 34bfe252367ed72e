import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { isInsideSpread } from "../analysis/lost-distance.ts";
import { filledInto, heldOnArrival } from "../analysis/netted.ts";
import { NOISE } from "../analysis/round.ts";
import { exact } from "../analysis/sum.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import type { EaLimits, PendingOrder, Position, Side, SymbolInfo } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import { byAi, theCall } from "../call/call.ts";
import type { AutoRule } from "./auto-stops.ts";
import type { TradeGuard } from "./guard.ts";
import { soon } from "./soon.ts";
import { fixed } from "./volume.ts";

/**
 * On a netting account a new order would change the open position, and take its stop and target away. Where the expert doesn't
 * tell the kind, an order that has just filled may have shown it, though nobody has read its deal yet.
 */
export async function nettingProblems({ broker }: TradeGuard): Promise<Reason[]> {
  let isNetting = await broker.isNetting();
  if (broker.knownNetting() === undefined) {
    await broker.getHistory(HISTORY_DAYS).catch(() => []);
    isNetting = broker.knownNetting() === true;
  }
  return isNetting ? [because("netting_account")] : [];
}

/** What the expert's validation doesn't tell: it passes also while MT5 lets the expert send nothing. */
export async function blockedWarnings({ broker }: TradeGuard): Promise<Reason[]> {
  const why = await broker.getTradeLimits().then(blocksOf, () => []);
  return why.length > 0 ? [because("trading_blocked_now", { why })] : [];
}

/** The same for what closes, cancels or changes something: none of that waits for it. A user's slip looks by itself. */
export const blockedForAi = async (guard: TradeGuard): Promise<Reason[]> =>
  byAi() ? soon(blockedWarnings(guard)) : [];

/** A broker that renames its server leaves the account's own limits behind, and nothing else on the screen tells. */
export function limitsLeftWarnings({ opts, limits }: TradeGuard): Reason[] {
  const account = opts.limitsLeft?.();
  return account === undefined ? [] : [because("limits_left_behind", { account, most: limits.max_lot_per_order })];
}

/**
 * While nobody knows whether it is a netting account: an order may change what is open or waits there, or what comes with it
 * if it is one of several. `ticket`: its own, once it waits.
 */
export async function untoldWarnings(
  { broker, opts }: TradeGuard,
  symbol: string,
  { ticket, isSeveral = false }: { ticket?: number; isSeveral?: boolean } = {},
): Promise<Reason[]> {
  if (broker.knownNetting() !== undefined) return [];
  const entries = (await Promise.all([broker.getPositions(), broker.getPendingOrders()])).flat();
  // Two positions of one symbol have just shown it.
  if (broker.knownNetting() === false) return [];
  const meets =
    isSeveral ||
    entries.some((entry) => entry.symbol === symbol && entry.ticket !== ticket) ||
    (opts.conditionalsOn?.(symbol) ?? []).length > 0;
  return meets ? [because("netting_untold", { symbol })] : [];
}

/**
 * On a netting account a waiting order brings its stop and target to the whole position as it fills, unless it only takes
 * lots out of that.
 */
export async function joiningWarnings(guard: TradeGuard, order: PendingOrder): Promise<Reason[]> {
  const { broker } = guard;
  const { symbol, ticket } = order;
  if (!(await broker.isNetting())) return untoldWarnings(guard, symbol, { ticket });
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const held = positions.find((position) => position.symbol === symbol);
  const found = heldOnArrival(order, held ?? null, orders);
  if (found && filledInto(order, found).volume === 0) return [because("netting_takes_off", { symbol })];
  const joins = held ?? orders.some((other) => other.symbol === symbol && other.ticket !== ticket);
  return joins ? [because("netting_levels", { symbol })] : [];
}

/** Of a position's new levels: on a netting account a waiting order brings its own as it fills. */
export async function replacedWarnings(
  guard: TradeGuard,
  position: Position,
  { sl = position.sl, tp = position.tp }: { sl?: number; tp?: number },
): Promise<Reason[]> {
  const { broker } = guard;
  const { symbol, ticket } = position;
  if (broker.knownNetting() === false) return [];
  // A list that can't be read must not keep a position without its stop.
  const orders = await broker.getPendingOrders().catch(() => []);
  const replacing = orders.filter(
    (order) =>
      order.symbol === symbol &&
      order.ticket !== ticket &&
      (order.sl !== sl || order.tp !== tp) &&
      filledInto(order, position).volume > 0,
  );
  if (replacing.length === 0) return [];
  if (!broker.knownNetting()) return [because("netting_untold", { symbol })];
  return [because("netting_waits", { symbol, tickets: replacing.map((order) => order.ticket) })];
}

/** By the names that the account's broker has for them. */
export const allowedSymbols = ({ broker, limits }: TradeGuard): Promise<string[]> =>
  Promise.all(limits.allowed_symbols.map((name) => resolveSymbol(broker, name)));

export const symbolAllowed = async (guard: TradeGuard, symbol: string): Promise<boolean> =>
  (await allowedSymbols(guard)).includes(symbol);

/** `again`: asked at the confirmation. */
export function notAllowed({ allowed_symbols: allowed }: RiskLimits, symbol: string, again = false): Reason {
  return because(again ? "symbol_not_allowed_now" : "symbol_not_allowed", {
    limit: "allowed_symbols",
    symbol,
    allowed,
  });
}

// The tests of amounts are written so that NaN fails them.

export function lotProblems({ max_lot_per_order: most }: RiskLimits, volume: number): Reason[] {
  if (volume <= most + NOISE) return [];
  return [because("volume_above_limit", { limit: "max_lot_per_order", volume, most })];
}

/** How many entries there may be at most. */
interface EntriesLimit {
  most: number;
  /** It is the expert's own limit, which the user has set in MT5. */
  isExperts: boolean;
}

/** The stricter of the user's limit here and the expert's own. */
export async function entriesLimit({ broker, limits }: TradeGuard): Promise<EntriesLimit> {
  const own = limits.max_assistant_entries;
  // An expert that can't tell its limit keeps to it all the same.
  const { max_entries: experts = 0 } = await broker.getTradeLimits().catch((): Partial<EaLimits> => ({}));
  const isExperts = experts > 0 && experts < own;
  return { most: isExperts ? experts : own, isExperts };
}

/** `again`: asked at the confirmation. */
export function entriesProblems({ most, isExperts }: EntriesLimit, entries: number, again = false): Reason[] {
  if (entries < most) return [];
  if (isExperts) return [because("ea_entries_full", { entries, most })];
  return [because(again ? "entries_full_now" : "entries_full", { limit: "max_assistant_entries", entries, most })];
}

/** Of `n` orders that make one trade: it needs room for all of them. */
export function roomProblems(
  code: "grid_entries_full" | "targets_entries_full",
  { most, isExperts }: EntriesLimit,
  n: number,
  used: number,
): Reason[] {
  if (used + n <= most) return [];
  if (isExperts) return [because("ea_entries_short", { n, used, most })];
  return [because(code, { limit: "max_assistant_entries", n, used, most })];
}

/** `again`: asked at the confirmation. */
export function spreadProblems(limits: RiskLimits, { spread }: SymbolInfo, again = false): Reason[] {
  const most = limits.max_spread_points;
  if (most === null || spread <= most) return [];
  const code = again ? "spread_above_limit_now" : "spread_above_limit";
  return [because(code, { limit: "max_spread_points", spread, most })];
}

interface Clicked {
  side: Side;
  clicked_price?: number;
  worst_price?: number;
  by_risk?: boolean;
}

/** By how much the price has got worse since the click; below 0 if it is better. */
const worseBy = ({ side, clicked_price: clicked }: Clicked, { bid, ask }: SymbolInfo): number =>
  clicked ? (side === "BUY" ? ask - clicked : clicked - bid) : 0;

/** A click is for the price that its user saw. One that got worse by no more than the allowed slippage is still that. */
export function leftClickProblems({ max_deviation_points }: RiskLimits, click: Clicked, info: SymbolInfo): Reason[] {
  if (worseBy(click, info) <= max_deviation_points * info.point + NOISE) return [];
  const now = click.side === "BUY" ? info.ask : info.bid;
  const asked = theCall().agreedTo !== undefined && ({ asked: true } as const);
  return [because("price_left_click", { limit: "max_deviation_points", clicked: click.clicked_price!, now, ...asked })];
}

/** How far the price may still get worse in the range of the order's plan; below 0 once it has left that. */
const rangeLeft = ({ side, worst_price: worst }: Clicked, { bid, ask }: SymbolInfo): number =>
  worst ? (side === "BUY" ? worst - ask : bid - worst) : Number.POSITIVE_INFINITY;

/**
 * What a desk sends by itself was agreed to up to this price, whatever the user's allowed slippage is, and so are lots that
 * were worked out from a risk.
 */
export function leftRangeProblems(order: Clicked, info: SymbolInfo): Reason[] {
  if (rangeLeft(order, info) >= -NOISE) return [];
  const now = order.side === "BUY" ? info.ask : info.bid;
  return [because(order.by_risk ? "price_left_risk" : "price_left_range", { worst: order.worst_price!, now })];
}

/** What is left for the broker, in points: of the allowed slippage, and of the range of the order's plan. */
export function deviationLeft({ max_deviation_points: most }: RiskLimits, order: Clicked, info: SymbolInfo): number {
  const left = Math.round(most - worseBy(order, info) / info.point);
  return Math.max(0, Math.min(most, left, Math.floor((rangeLeft(order, info) + NOISE) / info.point)));
}

/**
 * Of waiting orders that would be stopped out as they fill. They aren't refused: a spread that is wide for the moment may be
 * narrow again by then. `from`: the price at which an order fills.
 */
export function insideSpreadWarnings(info: SymbolInfo, orders: readonly { from: number; sl?: number }[]): Reason[] {
  if (!orders.some(({ from, sl }) => sl && isInsideSpread(Math.abs(from - sl), info))) return [];
  return [because("stop_inside_spread", { spread: fixed(info.ask - info.bid, info.digits) })];
}

/** Of a rule that moves the stop so near to the price that the next small move closes the position. */
export function ruleInsideSpreadWarnings(
  { bid, ask, digits }: SymbolInfo,
  { be_trigger = 0, be_offset = 0, trail = 0 }: AutoRule,
): Reason[] {
  const spread = fixed(ask - bid, digits);
  const rooms = [...(trail > 0 ? [trail] : []), ...(be_trigger > 0 ? [be_trigger - be_offset] : [])];
  const room = fixed(Math.min(...rooms), digits);
  return room < spread ? [because("auto_stop_within_spread", { room, spread })] : [];
}

/** Brokers take no stop or target nearer to the price than this. */
export function nearProblems(
  name: "SL" | "TP",
  level: number,
  price: number,
  { stops_level: points, point }: SymbolInfo,
): Reason[] {
  const distance = exact(points * point);
  return Math.abs(price - level) < distance - NOISE
    ? [because("level_too_close", { level: name, points, distance })]
    : [];
}

/** Each level must lie on its side of the price, far enough away. `isOpen`: they belong to an open position. */
export function stopProblems(
  side: Side,
  price: number,
  sl: number | undefined,
  tp: number | undefined,
  info: SymbolInfo,
  isOpen = false,
): Reason[] {
  const problems: Reason[] = [];
  const test = (name: "SL" | "TP", level: number | undefined, below: boolean) => {
    if (!level) return;
    if (below ? level >= price : level <= price) {
      const [above, under] = isOpen
        ? (["level_above_price", "level_below_price"] as const)
        : (["level_too_high", "level_too_low"] as const);
      problems.push(because(below ? above : under, { level: name, at: level, price, side }));
    }
    problems.push(...nearProblems(name, level, price, info));
  };
  test("SL", sl, side === "BUY");
  test("TP", tp, side === "SELL");
  return problems;
}
