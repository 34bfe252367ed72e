/*
 * Makes up a market: candles, tick bars and symbol details all come from one price function of
 * time. marketOf ties wavesAt to a symbol's usual price and digits, bars samples it along each
 * candle, and symbolInfo reads it at the present moment. Nothing is stored, so asking again for a
 * finished candle gives the same candle until the page reloads and AT_START changes.
 */
import type { SymbolInfo } from "../../../core/bridge/records.ts";
import { timeOfSeconds } from "../../base/chart/candle-time.ts";
import { parseTimeframe } from "../../base/chart/timeframes.ts";
import { type Answers, scene, type ToolAnswers } from "../fake-api.ts";

const SERVER_OFFSET_S = 3 * 3600;
const HISTORY_BARS = 3500;
/**
 * A symbol needs an entry here to have a market; marketOf throws for others.
 */
const PRICES: Record<string, [around: number, digits: number]> = {
  XAUUSD: [2350, 2],
  EURUSD: [1.085, 5],
  GBPJPY: [198.5, 3],
  BTCUSD: [67_000, 2],
};

/**
 * Seconds since the epoch, with a fraction, moved ahead by the server's offset. Candle times and
 * prices all use this clock, so it must not be mixed with plain Date.now().
 */
const serverNow = () => Date.now() / 1000 + SERVER_OFFSET_S;

/** Waves upon waves, from seconds to months. */
function wavesAt(seconds: number): number {
  let move = 0;
  // Each wave is 2.7 times as long as the one before, and its height grows with the square root of
  // its length, so long waves set the trend and short ones add small jitter.
  for (let period = 0.7; period < 1e7; period *= 2.7) move += Math.sin(seconds / period) * Math.sqrt(period);
  return move;
}

/** The page opens at the prices near which the made-up positions lie. */
const AT_START = wavesAt(serverNow());

/** The same time always has the same price. */
function marketOf(symbol: string) {
  if (!PRICES[symbol]) throw new Error(`Symbol ${symbol} not found`);
  const [around, digits] = PRICES[symbol];
  // At load the waves cancel out and the price is exactly around. A difference of 500 moves it by
  // 1%: XAUUSD goes from 2350 to 2373.50.
  const priceAt = (seconds: number) => Number((around * (1 + (wavesAt(seconds) - AT_START) / 50_000)).toFixed(digits));
  return { digits, priceAt };
}

export function bars(symbol: string, timeframe: string, count = 200, start = 0) {
  const { priceAt } = marketOf(symbol);
  // At least one second, also for a timeframe that can't be parsed, because the time below is
  // divided by it.
  const length = Math.max(1, parseTimeframe(timeframe)?.seconds ?? 0);
  const now = serverNow();
  // Counts back from the newest bar, oldest first: count 3 and start 2 give 4, 3, 2. Bars beyond
  // the history are dropped, so the answer can be shorter than count, or empty.
  const backs = Array.from({ length: count }, (_, i) => start + count - 1 - i).filter((back) => back < HISTORY_BARS);
  const candles = backs.map((back) => {
    const time = (Math.floor(now / length) - back) * length;
    // Six prices along the bar, none later than now, so the forming bar closes at the current
    // price. A finished bar ends at the moment the next one opens, which leaves no gaps between
    // them.
    const path = [0, 0.2, 0.4, 0.6, 0.8, 1].map((part) => priceAt(Math.min(now, time + part * length)));
    const [high, low] = [Math.max(...path), Math.min(...path)];
    return {
      time: timeOfSeconds(time),
      open: path[0],
      high,
      low,
      close: path[5],
      tick_volume: 100 + (time % 89),
      spread: 20,
    };
  });
  return { symbol, count: candles.length, candles };
}

export function symbolInfo(symbol: string): SymbolInfo {
  const { digits, priceAt } = marketOf(symbol);
  const point = 10 ** -digits;
  const bid = priceAt(serverNow());
  // The ask lies 20 points above the bid: 0.20 for XAUUSD with 2 digits, 0.00020 for EURUSD with
  // 5.
  return {
    ...{ symbol, digits, point, bid, ask: Number((bid + 20 * point).toFixed(digits)), spread: 20 },
    ...{ tick_size: point, tick_value: 1, contract_size: 100, volume_min: 0.01, volume_max: 100, volume_step: 0.01 },
    ...{ currency_base: symbol.slice(0, 3), currency_profit: symbol.slice(3), stops_level: 0, trade_allowed: true },
  };
}

export const tools: ToolAnswers = {
  get_symbol_info: ({ symbol }) => symbolInfo(symbol),
  get_candles: ({ symbol, timeframe = "H1", count, start }) => ({
    timeframe,
    ...bars(symbol, timeframe, count, start),
  }),
  // No start is passed on, so these bars always end at the newest one.
  get_tick_bars: ({ symbol, unit, size, count }) => ({
    timeframe: `${unit}${size}`,
    ...bars(symbol, `${unit}${size}`, count),
  }),
};

/** Ticks come by `push("onQuote", …)`. "oldea": an expert that can't push them. */
export const api: Answers["api"] = {
  quoteWatch: async () => (scene("oldea") ? { mode: "poll", reason: "EA versi lama." } : { mode: "push" }),
};
