import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { EaCondGuard, EaCondParams } from "../bridge/records.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { lotProblems, notAllowed, symbolAllowed } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { magicOfNewOrder } from "./magic.ts";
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
  isFill?: boolean;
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

/** The limits as the expert applies them when a condition comes true, possibly with this program closed. */
export async function condGuard(guard: TradeGuard): Promise<EaCondGuard> {
  const { limits, opts } = guard;
  const { max_daily_loss_usd: dayLoss, max_risk_per_trade_usd: risk } = limits;
  const units = dayLoss === null && risk === null ? undefined : unitsPerUsd((await guard.broker.getAccount()).currency);
  const inAccountMoney = (usd: number | null) => {
    // With -1 the expert refuses: the limits were lost, or can't be converted.
    if (limits.unseen) return -1;
    // Up to the next cent, or it would refuse what risks exactly the limit.
    return usd === null ? 0 : units ? fixed(Math.ceil(usd * units * 100 - NOISE) / 100, 2) : -1;
  };
  // Read last: whoever sends these limits at once never undoes a pause that began meanwhile.
  const { pause, terminalSends } = opts.rules();
  const [h_from, h_to] = expertHours(guard);
  return {
    dry: guard.mode === "DRY_RUN" ? 1 : 0,
    paused: pause ? 1 : 0,
    tsend: terminalSends ? 1 : 0,
    max_lot: limits.max_lot_per_order,
    max_entries: limits.max_assistant_entries,
    day_loss: inAccountMoney(dayLoss),
    risk_trade: inAccountMoney(risk),
    spread: limits.max_spread_points ?? 0,
    h_from,
    h_to,
    news: limits.news_block_minutes ?? 0,
  };
}

/** What would refuse the order, no matter when its condition comes true. */
export async function condProblems(guard: TradeGuard, symbol: string, volume: number): Promise<Reason[]> {
  // Asked each second for what waits, so no deals are read for it.
  if (await guard.broker.isNetting()) return [because("netting_account")];
  const problems =
    volume > 0 && Number.isFinite(volume) ? lotProblems(guard.limits, volume) : [because("volume_not_positive")];
  if (!(await symbolAllowed(guard, symbol))) problems.push(notAllowed(guard.limits, symbol));
  if (guard.limits.unseen) problems.push(because("limits_unseen"));
  return problems;
}
