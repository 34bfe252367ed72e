import type { BrokerCandle, Side } from "../bridge/records.ts";
import { atr, ema, highest, lowest, rsi } from "./indicators.ts";
import { round, roundOrNull } from "./round.ts";

/** The first candle whose signal is taken: the ATR behind its stop has a value by then. */
const FIRST_SIGNAL = 15;

export type BacktestRule =
  | { name: "ma_cross"; fast: number; slow: number }
  | { name: "rsi_reversal"; period: number; low: number; high: number }
  | { name: "breakout"; lookback: number };

export interface BacktestOptions {
  /** The stop's distance in ATRs. */
  sl_atr: number;
  /** The target's distance in stops. */
  rr: number;
  spread_points: number;
  point: number;
  side: "both" | "long" | "short";
}

interface BacktestTrade {
  side: Side;
  entry_time: number;
  exit_time: number;
  entry: number;
  exit: number;
  /** The result in multiples of the risk. */
  r: number;
  exit_by: "tp" | "sl" | "end";
}

interface BacktestResult {
  trades: number;
  win_rate_pct: number | null;
  /** Null when something was won and nothing lost. */
  profit_factor: number | null;
  total_r: number;
  expectancy_r: number | null;
  max_drawdown_r: number;
  longest_losing_streak: number;
  avg_win_r: number | null;
  avg_loss_r: number | null;
  exits: { tp: number; sl: number; open_at_end: number };
  /** Signals that came on the candle on which the trade before ended. They are not taken. */
  left_out: number;
  /** Oldest first. */
  list: BacktestTrade[];
}

/** What the rule says at the close of each candle. */
function signalsOf(candles: readonly BrokerCandle[], rule: BacktestRule): (i: number) => Side | null {
  const closes = candles.map(({ close }) => close);
  const either = (buy: boolean, sell: boolean) => (buy ? "BUY" : sell ? "SELL" : null);
  switch (rule.name) {
    case "ma_cross": {
      const slow = ema(closes, rule.slow);
      const lead = ema(closes, rule.fast).map((fast, i) => fast - slow[i]);
      return (i) => either(lead[i - 1] <= 0 && lead[i] > 0, lead[i - 1] >= 0 && lead[i] < 0);
    }
    case "rsi_reversal": {
      const { low, high } = rule;
      const index = rsi(closes, rule.period);
      return (i) => either(index[i - 1] < low && index[i] >= low, index[i - 1] > high && index[i] <= high);
    }
    case "breakout":
      return (i) => {
        const from = i - rule.lookback;
        if (from < 0) return null;
        return either(closes[i] > highest(candles, from, i - 1), closes[i] < lowest(candles, from, i - 1));
      };
  }
}

/** A position from the open of candle `from` to its stop, its target or the end, and the candle on which it ended. */
function follow(
  candles: readonly BrokerCandle[],
  from: number,
  side: Side,
  risk: number,
  { rr, spread_points, point }: BacktestOptions,
): { trade: BacktestTrade; end: number } {
  // Candles are bids: a long pays the spread on its way in, a short on its way out.
  const spread = spread_points * point;
  const [sign, entryCost, exitCost] = side === "BUY" ? [1, spread, 0] : [-1, 0, spread];
  const entry = candles[from].open + entryCost;
  const stop = entry - sign * risk;
  const target = entry + sign * risk * rr;
  const ended = (end: number, exit: number, exit_by: BacktestTrade["exit_by"], cost = 0) => ({
    trade: {
      ...{ side, entry_time: candles[from].time, exit_time: candles[end].time, entry, exit },
      ...{ r: round((sign * (exit + cost - entry)) / risk), exit_by },
    },
    end,
  });
  for (let i = from; i < candles.length; i++) {
    const { open, high, low } = candles[i];
    const [worst, best] = side === "BUY" ? [low, high] : [high, low];
    const first = open + exitCost;
    // A candle doesn't tell which it reached first, so the stop is assumed. One that opens beyond the stop, as after a
    // weekend, closes the position there, which costs more than was risked.
    if (sign * (worst + exitCost - stop) <= 0) return ended(i, sign * (first - stop) < 0 ? first : stop, "sl");
    if (sign * (best + exitCost - target) >= 0) return ended(i, target, "tp");
  }
  const end = candles.length - 1;
  return ended(end, candles[end].close, "end", exitCost);
}

function summaryOf(list: BacktestTrade[]): Omit<BacktestResult, "left_out"> {
  let [wins, won, lost, peak, drawdown, streak, longestStreak] = [0, 0, 0, 0, 0, 0, 0];
  for (const { r } of list) {
    if (r > 0) {
      wins++;
      won += r;
      streak = 0;
    } else {
      lost -= r;
      streak++;
    }
    peak = Math.max(peak, won - lost);
    drawdown = Math.max(drawdown, peak - (won - lost));
    longestStreak = Math.max(longestStreak, streak);
  }
  const endedBy = (reason: BacktestTrade["exit_by"]) => list.filter(({ exit_by }) => exit_by === reason).length;
  return {
    trades: list.length,
    win_rate_pct: roundOrNull((100 * wins) / list.length, 1),
    profit_factor: wins === 0 ? 0 : roundOrNull(won / lost),
    total_r: round(won - lost),
    expectancy_r: roundOrNull((won - lost) / list.length),
    max_drawdown_r: round(drawdown),
    longest_losing_streak: longestStreak,
    avg_win_r: roundOrNull(won / wins),
    avg_loss_r: roundOrNull(-lost / (list.length - wins)),
    exits: { tp: endedBy("tp"), sl: endedBy("sl"), open_at_end: endedBy("end") },
    list,
  };
}

/** Trades one rule, one position at a time, each from the open after its signal; the last candle is still forming. */
export function backtest(
  candles: readonly BrokerCandle[],
  rule: BacktestRule,
  options: BacktestOptions,
): BacktestResult {
  const closed = candles.slice(0, -1);
  const signalAt = signalsOf(closed, rule);
  const ranges = atr(closed);
  const barred = { both: null, long: "SELL", short: "BUY" }[options.side];
  const list: BacktestTrade[] = [];
  let [left_out, lastEnd] = [0, -1];
  for (let i = FIRST_SIGNAL; i < closed.length - 1; i++) {
    const side = signalAt(i);
    const risk = ranges[i] * options.sl_atr;
    if (!side || side === barred || !(risk > 0)) continue;
    if (i === lastEnd) {
      left_out++;
      continue;
    }
    const { trade, end } = follow(closed, i + 1, side, risk, options);
    list.push(trade);
    lastEnd = end;
    i = end - 1;
  }
  return { ...summaryOf(list), left_out };
}
