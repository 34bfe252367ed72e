/*
 * Finds chart patterns in a list of candles and returns them as hits in bar order. The forming
 * candle is cut off first; the average ranges and swings are then worked out once from all closed
 * candles and shared by three searches: for candle shapes, for double tops and bottoms, and for
 * sweeps of a swing. Indexes refer to the closed list, which start for start matches the list
 * passed in, so they hold for both.
 */
import type { BrokerCandle } from "../bridge/records.ts";
import { atr } from "./indicators.ts";
import type { Side } from "./structure.ts";
import { type SwingPoint, swings2 } from "./swings.ts";

interface PatternHit {
  name: string;
  side: Side | "neutral";
  time: number;
  /** The candle's place in the list. */
  index: number;
  /**
   * The candle's close for a candle pattern, the second swing's price for a double, and the swept
   * swing's price for a sweep.
   */
  price: number;
  note?: string;
}

/** A candle with the lengths of its parts. */
interface Shape extends BrokerCandle {
  body: number;
  range: number;
  upperWick: number;
  lowerWick: number;
}

/**
 * Whatever stands here besides the rule is copied into the hit as it is.
 */
interface CandlePattern extends Pick<PatternHit, "name" | "side" | "note"> {
  fits(last: LastCandles): boolean;
}

/** A candle, the one before it, and the one before that; with the average true range, 0 while there is none. */
interface LastCandles {
  x: Shape;
  before: Shape;
  first: Shape;
  usual: number;
}

const rises = ({ open, close }: BrokerCandle) => close > open;
const falls = ({ open, close }: BrokerCandle) => close < open;

/** A small body at one end of a candle that is mostly the wick on the other side. */
const hangsOn = (wick: number, other: number, { body, range }: Shape, usual: number) =>
  wick >= 2 * body &&
  wick >= 0.6 * range &&
  other <= Math.max(body, 0.15 * range) &&
  body / range < 0.4 &&
  range > 0.7 * usual;

const CANDLE_PATTERNS: readonly CandlePattern[] = [
  {
    name: "bullish_engulfing",
    side: "bullish",
    // Touching edges are enough, but the body must be strictly larger, so two equal bodies never
    // match.
    fits: ({ x, before }) =>
      rises(x) && falls(before) && x.close >= before.open && x.open <= before.close && x.body > before.body,
  },
  {
    name: "bearish_engulfing",
    side: "bearish",
    fits: ({ x, before }) =>
      falls(x) && rises(before) && x.close <= before.open && x.open >= before.close && x.body > before.body,
  },
  {
    name: "hammer",
    side: "bullish",
    note: "long lower wick",
    // Open 25, high 25.5, low 22 and close 25.4 give a body of 0.4, a range of 3.5 and wicks of 3
    // below and 0.1 above: the long wick is over 60% of the range, and the other is smaller than
    // the body.
    fits: ({ x, usual }) => hangsOn(x.lowerWick, x.upperWick, x, usual),
  },
  {
    name: "shooting_star",
    side: "bearish",
    note: "long upper wick",
    fits: ({ x, usual }) => hangsOn(x.upperWick, x.lowerWick, x, usual),
  },
  {
    name: "doji",
    side: "neutral",
    // A candle without any range has a share of 0 here, and passes only while the usual range is
    // 0.
    fits: ({ x, usual }) => x.body / x.range < 0.08 && x.range > 0.5 * usual,
  },
  {
    name: "inside_bar",
    side: "neutral",
    // Equal highs or lows still count as inside.
    fits: ({ x, before }) => x.high <= before.high && x.low >= before.low,
  },
  {
    name: "morning_star",
    side: "bullish",
    // The middle candle may go either way and needs no gap; only its body must be small. The last
    // must close beyond the middle of the first one's body: for 23.9 to 20 that is above 21.95.
    fits: ({ x, before, first }) =>
      falls(first) && before.body < 0.4 * first.body && rises(x) && x.close > (first.open + first.close) / 2,
  },
  {
    name: "evening_star",
    side: "bearish",
    fits: ({ x, before, first }) =>
      rises(first) && before.body < 0.4 * first.body && falls(x) && x.close < (first.open + first.close) / 2,
  },
];

/**
 * Candle patterns, double tops and bottoms, and liquidity sweeps among the last `lookback` closed candles; the last
 * candle of the list is still forming.
 */
export function detectPatterns(candles: readonly BrokerCandle[], lookback = 60, wing = 3): PatternHit[] {
  const closed = candles.slice(0, -1);
  // Entries must line up with the closed candles, as they are read by the same index. NaN becomes
  // 0, which switches off the tests for a least range and leaves doubles no tolerance.
  const ranges = atr(closed).map((range) => range || 0);
  // The shapes look two candles back, so the search can't begin before index 2.
  const from = Math.max(2, closed.length - lookback);
  // Swings come from the whole list, not just the lookback: a recent candle may sweep an older
  // swing, or pair with it as a double.
  const swings = swings2(closed, wing);
  // The sort is stable, so hits on one bar keep the order of these three searches.
  return [
    ...candlePatterns(closed, from, ranges),
    ...doubles(swings, from, 0.35 * (ranges.at(-1) ?? 0)),
    ...sweeps(closed, from, swings, wing),
  ].sort((a, b) => a.index - b.index);
}

function candlePatterns(closed: readonly BrokerCandle[], from: number, ranges: readonly number[]): PatternHit[] {
  const shapes = closed.map(shapeOf);
  const hits: PatternHit[] = [];
  for (let index = from; index < shapes.length; index++) {
    const x = shapes[index];
    const last = { x, before: shapes[index - 1], first: shapes[index - 2], usual: ranges[index] };
    // One candle may fit several patterns, and each gives a hit of its own.
    for (const { fits, ...pattern } of CANDLE_PATTERNS) {
      if (fits(last)) hits.push({ ...pattern, time: x.time, index, price: x.close });
    }
  }
  return hits;
}

/**
 * A candle whose high equals its low gets a tiny range instead of 0, so that the shares of body to
 * range don't become NaN.
 */
function shapeOf(candle: BrokerCandle): Shape {
  const { open, high, low, close } = candle;
  return {
    ...candle,
    body: Math.abs(close - open),
    range: high - low || 1e-12,
    upperWick: high - Math.max(open, close),
    lowerWick: Math.min(open, close) - low,
  };
}

/** The last two swings of a kind at the same price, with the market's way back between them. */
function doubles(swings: readonly SwingPoint[], from: number, tolerance: number): PatternHit[] {
  return (["high", "low"] as const).flatMap((kind) => {
    const [first, second] = swings.filter((swing) => swing.kind === kind).slice(-2);
    // With fewer than two swings of the kind, second is undefined. Only the second must lie in the
    // lookback. The tolerance is 0.35 of the latest average range: with one of 2, the prices may
    // differ by 0.7.
    if (!second || second.index < from || Math.abs(first.price - second.price) > tolerance) return [];
    const between = swings
      .filter((swing) => swing.kind !== kind && swing.index > first.index && swing.index < second.index)
      .map(({ price }) => price);
    // Without an opposite swing between the two there is no neckline, and so no double.
    if (between.length === 0) return [];
    const { time, index, price } = second;
    // The neckline is the farthest point of the way back: the lowest low between two tops, the
    // highest high between two bottoms.
    return kind === "high"
      ? { name: "double_top", side: "bearish", time, index, price, note: `neckline ${Math.min(...between)}` }
      : { name: "double_bottom", side: "bullish", time, index, price, note: `neckline ${Math.max(...between)}` };
  });
}

/** Candles that are the first to go beyond the newest swing, and close back inside. */
function sweeps(
  closed: readonly BrokerCandle[],
  from: number,
  swings: readonly SwingPoint[],
  wing: number,
): PatternHit[] {
  const hits: PatternHit[] = [];
  for (let index = from; index < closed.length; index++) {
    for (const kind of ["high", "low"] as const) {
      // The candles of the swing's right wing can't sweep it: with a wing of 3, a swing at index
      // 10 can be swept from index 14 on.
      const swing = swings.findLast((one) => one.kind === kind && one.index + wing < index);
      if (!swing) continue;
      const { price } = swing;
      const beyond = (value: number) => (kind === "high" ? value > price : value < price);
      const { time, close } = closed[index];
      // Going beyond must be strict, and so must the close back inside: a close on the swing price
      // is no sweep.
      if (!beyond(closed[index][kind]) || close === price || beyond(close)) continue;
      // An earlier candle that went beyond, even by its wick alone, has used the swing up, so a
      // swing gives one sweep at most.
      if (closed.slice(swing.index + 1, index).some((candle) => beyond(candle[kind]))) continue;
      // The side is against the break: taking a high is bearish, taking a low bullish.
      hits.push({
        name: `liquidity_sweep_${kind}`,
        side: kind === "high" ? "bearish" : "bullish",
        time,
        index,
        price,
        note: `took the swing ${kind} and closed back ${kind === "high" ? "below" : "above"} it`,
      });
    }
  }
  return hits;
}
