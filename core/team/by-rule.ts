import { loosens } from "../analysis/changed-since.ts";
import type { BrokerCandle, Position } from "../bridge/records.ts";
import { CANDLE_PAGE } from "../broker/broker.ts";
import { lineBroke } from "../broker/line.ts";
import { toldRules, wantedStop } from "../risk/auto-stops.ts";
import type { Job } from "./job.ts";
import { type PlannedCase, samePrice } from "./readings.ts";

/** The finest first, with their seconds. */
const TIMEFRAMES = [
  ["S1", 1],
  ["M1", 60],
  ["H1", 3600],
] as const;

/**
 * The candles since a position was opened (in the broker's time), the finest that reach back so far; nothing where none do.
 * The second of its opening is left out: it also holds the prices of before, and the expert gets the rule after it. A minute
 * or an hour that began before is counted whole.
 */
async function pricesSince({ broker }: Job, symbol: string, opened: number): Promise<BrokerCandle[] | undefined> {
  const { server_time } = await broker.getAccount();
  for (const [timeframe, length] of TIMEFRAMES) {
    const count = Math.ceil((server_time - opened) / length) + 10;
    if (count > CANDLE_PAGE) continue;
    const candles = await broker.getCandles(symbol, timeframe, count).catch(async (error) => {
      if (await lineBroke(broker, error)) throw error;
      // An older expert has no seconds.
      return [];
    });
    if (candles[0]?.time <= opened) return candles.filter(({ time }) => time + length > opened + 1);
  }
  return undefined;
}

/**
 * Whether the expert can have moved these stops to where they stand: its rule never brings one nearer than the best price
 * since the opening allows. What can't be told counts as the rule's, as the team would otherwise leave a case that is its own.
 */
export async function canBeByRule(job: Job, one: PlannedCase, positions: readonly Position[]): Promise<boolean> {
  const opened = Math.min(...positions.map(({ time }) => time));
  const prices = await pricesSince(job, one.symbol, opened);
  const held = await toldRules(job.guard);
  if (!prices || !held) return true;
  const { breakeven_at = 0, trail_distance = 0 } = one.plan;
  const planned = { be_trigger: breakeven_at, be_offset: 0, trail: trail_distance };
  return positions.every((position) => {
    const { ticket, type, sl, price_current } = position;
    // The candles tell the bids. An ask, which a sell's rule goes by, is never lower.
    const best =
      type === "BUY"
        ? Math.max(price_current, ...prices.map(({ high }) => high))
        : Math.min(price_current, ...prices.map(({ low }) => low));
    // Its user may have given it another rule.
    return [planned, ...held.filter((rule) => rule.ticket === ticket)].some((rule) => {
      const nearest = wantedStop(rule, position, best, 0);
      return nearest !== undefined && (samePrice(one, sl, nearest) || loosens({ type, sl: nearest }, sl));
    });
  });
}
