import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import { UnreadableFigureError } from "../bridge/figures.ts";
import type { EaCondGuard, EaCondParams } from "../bridge/records.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { lotProblems, nettingProblems, notAllowed, symbolAllowed } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { leftAtStops } from "./loss.ts";
import { magicOfNewOrder } from "./magic.ts";
import { assistantEntries } from "./ownership.ts";
import type { NewOrder } from "./previews/new-order.ts";
import { expertHours } from "./timing.ts";
import { fixed } from "./volume.ts";

/** The order inside a conditional order that the expert keeps. */
export type CondOrder = Pick<
  EaCondParams,
  "symbol" | "side" | "type" | "volume" | "comment" | "deviation" | "price" | "sl" | "tp" | "magic"
>;

/** What became of a conditional order. */
export interface CondEnd {
  id: number;
  symbol: string;
  request: Omit<CondOrder, "deviation">;
  detail: unknown;
  /** When it was filled (ms), where the broker tells it: maybe hours before this program learned of it. */
  at?: number;
}

export function condRequest(guard: TradeGuard, order: NewOrder): CondOrder {
  const { symbol, side, type, volume, price, sl, tp } = order;
  return {
    symbol,
    side,
    type,
    volume,
    comment: order.comment ?? "zuv-cond",
    deviation: guard.limits.max_deviation_points,
    ...(type !== "market" && price && { price }),
    ...(sl && { sl }),
    ...(tp && { tp }),
    ...magicOfNewOrder(guard),
  };
}

/**
 * An expert knows the day's result, not what the stops of the open positions may add to it. So it is told how much one order
 * may still lose, and how many entries may be added: of those that it keeps, which lose `waiting` at their stops, several may
 * come true at once, or while this program is closed. Any so many of them fit into the day.
 */
async function leftForDay(guard: TradeGuard, waiting: readonly number[], units: number) {
  const { limits, mode, opts } = guard;
  // What holds all orders back doesn't wait for this.
  const holds = mode === "DRY_RUN" || opts.rules().pause || limits.unseen;
  if (limits.max_daily_loss_usd === null || waiting.length === 0 || holds) return undefined;
  await guard.broker.prime({ history: true });
  const [left, { positions, orders }] = await Promise.all([leftAtStops(guard), assistantEntries(guard)]);
  if (left === undefined) return undefined;
  const most = left * units;
  let together = 0;
  const tooMany = waiting
    .filter((loss) => loss <= most + NOISE)
    .toSorted((a, b) => b - a)
    .findIndex((loss) => {
      together += loss;
      return together > most + NOISE;
    });
  // To the expert, 0 is no limit.
  return {
    risk: Math.max(0.01, fixed(most, 2)),
    entries: tooMany === -1 ? Number.POSITIVE_INFINITY : positions.length + orders.length + tooMany,
  };
}

/** A figure that can't be holds the orders back, but no other limit from being told. */
function unlessReadable(error: unknown) {
  if (error instanceof UnreadableFigureError) return { risk: -1, entries: Number.POSITIVE_INFINITY };
  throw error;
}

/**
 * The limits as the expert applies them when a condition comes true, possibly with this program closed. `waiting`: what the
 * orders that it keeps lose at their stops, in the account's currency.
 */
export async function condGuard(guard: TradeGuard, waiting: readonly number[] = []): Promise<EaCondGuard> {
  const { limits, opts } = guard;
  const { max_daily_loss_usd: dayLoss, max_risk_per_trade_usd: risk } = limits;
  const units = dayLoss === null && risk === null ? undefined : unitsPerUsd((await guard.broker.getAccount()).currency);
  const inAccountMoney = (usd: number | null) => {
    // With -1 the expert refuses: the limits were lost, or can't be converted.
    if (limits.unseen) return -1;
    return usd === null ? 0 : units ? fixed(usd * units, 2) : -1;
  };
  const left = units ? await leftForDay(guard, waiting, units).catch(unlessReadable) : undefined;
  const risk_trade = inAccountMoney(risk);
  // Read last: whoever sends these limits at once never undoes a pause that began meanwhile.
  const { pause, terminalSends } = opts.rules();
  const [h_from, h_to] = expertHours(guard);
  return {
    dry: guard.mode === "DRY_RUN" ? 1 : 0,
    paused: pause ? 1 : 0,
    tsend: terminalSends ? 1 : 0,
    max_lot: limits.max_lot_per_order,
    max_entries: Math.min(limits.max_assistant_entries, left?.entries ?? Number.POSITIVE_INFINITY),
    day_loss: inAccountMoney(dayLoss),
    risk_trade: left ? Math.min(risk_trade || left.risk, left.risk) : risk_trade,
    spread: limits.max_spread_points ?? 0,
    h_from,
    h_to,
    news: limits.news_block_minutes ?? 0,
  };
}

/** What would refuse the order, no matter when its condition comes true. */
export async function condProblems(guard: TradeGuard, symbol: string, volume: number): Promise<Reason[]> {
  const netting = await nettingProblems(guard);
  if (netting.length > 0) return netting;
  const problems =
    volume > 0 && Number.isFinite(volume) ? lotProblems(guard.limits, volume) : [because("volume_not_positive")];
  if (!(await symbolAllowed(guard, symbol))) problems.push(notAllowed(guard.limits, symbol));
  if (guard.limits.unseen) problems.push(because("limits_unseen"));
  return problems;
}
