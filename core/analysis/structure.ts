import type { BrokerCandle } from "../bridge/records.ts";
import { type SwingPoint, swings2 } from "./swings.ts";

export type Side = "bullish" | "bearish";

interface StructureBreak {
  /** Break of structure, or change of character: the break before it went the other way. */
  kind: "BOS" | "CHoCH";
  side: Side;
  /** The price of the broken swing. */
  level: number;
  /** The candle that closed beyond it. */
  time: number;
  index: number;
}

export interface StructureZone {
  kind: "order_block" | "fair_value_gap";
  side: Side;
  /** The lower price, and the upper one. */
  from: number;
  to: number;
  time: number;
  index: number;
}

/** Every list is oldest first and holds the newest entries only. */
export interface MarketStructureResult {
  trend: "up" | "down" | "range";
  /** The side of the last break. */
  bias: Side | null;
  /** The last close; 0 without one. */
  price: number;
  last_swing_high: SwingPoint | null;
  last_swing_low: SwingPoint | null;
  swings: SwingPoint[];
  breaks: StructureBreak[];
  /** Those that no candle has closed through. */
  order_blocks: StructureZone[];
  /** Those that no candle has crossed. */
  fair_value_gaps: StructureZone[];
}

/** What the closed candles tell of the market's structure; the last candle of the list is still forming. */
export function marketStructure(candles: readonly BrokerCandle[], wing = 3): MarketStructureResult {
  const closed = candles.slice(0, -1);
  const swings = swings2(closed, wing);
  const breaks = breaksOf(closed, swings, wing);
  const bias = breaks.at(-1)?.side ?? null;
  const blocks = breaks.slice(-8).flatMap((one) => orderBlock(closed, one) ?? []);
  return {
    trend: trendOf(swings, bias),
    bias,
    price: closed.at(-1)?.close ?? 0,
    last_swing_high: swings.findLast(({ kind }) => kind === "high") ?? null,
    last_swing_low: swings.findLast(({ kind }) => kind === "low") ?? null,
    swings: swings.slice(-12),
    breaks: breaks.slice(-6),
    // One candle can stand before several breaks.
    order_blocks: blocks
      .filter((block, i) => !blocks.slice(0, i).some(({ time, side }) => time === block.time && side === block.side))
      .slice(-6),
    fair_value_gaps: openGaps(closed).slice(-8),
  };
}

/** By the last six swings. One that the market has broken out of since is over. */
function trendOf(swings: readonly SwingPoint[], bias: Side | null): MarketStructureResult["trend"] {
  const labels = swings.slice(-6).flatMap(({ label }) => label ?? []);
  const up = labels.filter((label) => label === "HH" || label === "HL").length;
  const down = labels.length - up;
  if (up >= down + 2) return bias === "bearish" ? "range" : "up";
  return down >= up + 2 && bias !== "bullish" ? "down" : "range";
}

/**
 * Closes beyond the newest swing that still stands, at most one a candle. Once it is broken the one before it counts
 * again, so that a strong move breaks several in a row.
 */
function breaksOf(closed: readonly BrokerCandle[], swings: readonly SwingPoint[], wing: number): StructureBreak[] {
  const breaks: StructureBreak[] = [];
  let standing: SwingPoint[] = [];
  let next = 0;
  closed.forEach(({ close, time }, index) => {
    // A swing is known once its right wing has closed.
    while (next < swings.length && swings[next].index + wing < index) standing.push(swings[next++]);
    const newest = (kind: SwingPoint["kind"]) => standing.findLast((swing) => swing.kind === kind);
    const broken = [newest("high"), newest("low")].find(
      (swing) => swing && (swing.kind === "high" ? close > swing.price : close < swing.price),
    );
    if (!broken) return;
    const side = broken.kind === "high" ? "bullish" : "bearish";
    const before = breaks.at(-1)?.side ?? side;
    breaks.push({ kind: before === side ? "BOS" : "CHoCH", side, level: broken.price, time, index });
    // A candle can be a swing high and a swing low. Once one of them is broken, both are dropped.
    standing = standing.filter((swing) => swing.index !== broken.index);
  });
  return breaks;
}

/** The last candle against the move that broke the structure; null without one, or once a candle closed through it. */
function orderBlock(closed: readonly BrokerCandle[], { side, index: end }: StructureBreak): StructureZone | null {
  const bullish = side === "bullish";
  const start = Math.max(0, end - 12);
  const against = ({ open, close }: BrokerCandle) => (bullish ? close < open : close > open);
  const index = start + closed.slice(start, end).findLastIndex(against);
  if (index < start) return null;
  const { low: from, high: to, time } = closed[index];
  const broken = closed.slice(end + 1).some(({ close }) => (bullish ? close < from : close > to));
  return broken ? null : { kind: "order_block", side, from, to, time, index };
}

/** Prices that the market left out between the two neighbours of a candle. */
function openGaps(closed: readonly BrokerCandle[]): StructureZone[] {
  const gaps: StructureZone[] = [];
  for (let index = 1; index < closed.length - 1; index++) {
    const before = closed[index - 1];
    const after = closed[index + 1];
    const bullish = after.low > before.high;
    if (!bullish && after.high >= before.low) continue;
    const [from, to] = bullish ? [before.high, after.low] : [after.high, before.low];
    const filled = closed.slice(index + 2).some(({ high, low }) => (bullish ? low <= from : high >= to));
    if (filled) continue;
    const side = bullish ? "bullish" : "bearish";
    gaps.push({ kind: "fair_value_gap", side, from, to, time: closed[index].time, index });
  }
  return gaps;
}
