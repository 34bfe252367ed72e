import { errorText } from "../../../shared/error-text.ts";
import { type Timeframe, timeframeSeconds } from "../../../shared/timeframes.ts";
import { NOISE } from "../../analysis/round.ts";
import type { Broker } from "../../broker/broker.ts";
import { serverUtcOffsetHours } from "../../broker/server-time.ts";
import type { Runtime } from "../../runtime.ts";
import type { TradePlan } from "../../store/plans.ts";

/** The shortest of these whose candles since a plan was written are few: the one in which it was written tells nothing. */
const TIMEFRAMES = ["M1", "M5", "M15", "H1"] as const;
const FEW = 500;

/**
 * Whether the price has met the stop of a plan since it was written: its idea is over, though nobody has said so. A break-out
 * may be written while the price is still beyond its stop, which it can only meet once it has been on the entry's side of it.
 */
async function stopMet(broker: Broker, plan: TradePlan, priceThen?: number | null): Promise<boolean> {
  const { symbol, side, sl, created_at } = plan;
  const written = Date.parse(created_at);
  const countOf = (timeframe: Timeframe) => Math.ceil((Date.now() - written) / 1000 / timeframeSeconds(timeframe)) + 1;
  const timeframe = TIMEFRAMES.find((one) => countOf(one) <= FEW) ?? "H1";
  const [{ bid, ask, point }, { server_time }, candles] = await Promise.all([
    broker.getSymbolInfo(symbol),
    broker.getAccount(),
    broker.getCandles(symbol, timeframe, countOf(timeframe)),
  ]);
  const from = written / 1000 + serverUtcOffsetHours(server_time) * 3600;
  const now = { open: bid, high: bid, low: bid, close: bid, spread: (ask - bid) / point };
  const path = [...candles.filter(({ time }) => time >= from), ...(bid > 0 ? [now] : [])];
  const isShort = (price: number) => (side === "BUY" ? price > sl : price < sl - NOISE);
  let hasBegun = !!priceThen && isShort(priceThen);
  return path.some(({ open, high, low, close, spread }) => {
    // Candles tell the bids, and the ask meets the stop of a sell.
    const costs = side === "BUY" ? 0 : spread * point;
    const [best, worst] = side === "BUY" ? [high, low] : [low, high];
    const wasShort = hasBegun || isShort(open + costs);
    hasBegun = wasShort || isShort(best + costs);
    // Where a candle has come from beyond the stop, only its last price surely came after that.
    return hasBegun && !isShort((wasShort ? worst : close) + costs);
  });
}

/** The plan, with `stop_met` if it still waits for its entry though the price has met its stop. */
export async function withStopMet(rt: Runtime, plan: TradePlan): Promise<TradePlan & { stop_met?: true }> {
  if (plan.status !== "planned" || plan.expired) return plan;
  const { id, sl } = plan;
  const seen = rt.plans.stopSeen(id);
  if (seen?.met_sl !== sl) {
    // The plans can be read while the terminal is away.
    if (!(await stopMet(rt.account().broker, plan, seen?.price).catch(() => false))) return plan;
    try {
      rt.plans.noteStop(id, { met_sl: sl });
    } catch (error) {
      rt.log(`trade plan ${id}: that its stop was met can't be written: ${errorText(error)}`);
    }
  }
  return { ...plan, stop_met: true };
}
