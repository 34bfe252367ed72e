import type { OutcomeCandle } from "./outcome.ts";
import { CANDLE_PAGE, type ReadCandles } from "./outcome-history.ts";

export const DAY = 86_400_000;

/** A market that rests at 100 and on weekends, up to `now`; `spikes` are the prices that it touches at given moments. */
export function madeUpHistory(now: number, days: number, spikes: [at: number, price: number][] = []): ReadCandles {
  const candlesOf = (length: number) => {
    const candles: OutcomeCandle[] = [];
    for (let time = Math.floor((now - days * DAY) / length) * length; time <= now; time += length) {
      if (new Date(time).getUTCDay() % 6 === 0) continue;
      const prices = [100, ...spikes.filter(([at]) => at >= time && at < time + length).map(([, price]) => price)];
      candles.push({ time: new Date(time).toISOString(), high: Math.max(...prices), low: Math.min(...prices) });
    }
    return candles;
  };
  const all = { M5: candlesOf(300_000), H1: candlesOf(3_600_000) };
  return async (timeframe, start) => all[timeframe].slice(-start - CANDLE_PAGE, -start || undefined);
}
