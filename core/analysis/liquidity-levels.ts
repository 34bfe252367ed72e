import type { BrokerCandle } from "../bridge/records.ts";
import { swings2 } from "./swings.ts";

/** A price beyond which many stops lie. */
export interface LiquidityLevel {
  /** High or low (the last letter) of the previous day or week, or equal highs or lows. */
  label: "PDH" | "PDL" | "PWH" | "PWL" | "EQH" | "EQL";
  price: number;
  time: number;
}

const dayOf = ({ time }: BrokerCandle): number => Math.floor(time / 86_400);
/** 1 January 1970 was a Thursday; weeks begin on Sunday, as the market does. */
const weekOf = (day: BrokerCandle): number => Math.floor((dayOf(day) + 4) / 7);
const isWeekend = (day: BrokerCandle): boolean => [0, 6].includes((dayOf(day) + 4) % 7);

/** The previous day's and week's high and low, from daily candles of which the last is today's. */
export function previousLevels(daily: readonly BrokerCandle[]): LiquidityLevel[] {
  const today = daily.at(-1);
  const done = daily.slice(0, -1).filter((day) => !isWeekend(day));
  const yesterday = done.at(-1);
  if (!today || !yesterday) return [];
  const levels: LiquidityLevel[] = [
    { label: "PDH", price: yesterday.high, time: yesterday.time },
    { label: "PDL", price: yesterday.low, time: yesterday.time },
  ];
  const earlier = done.filter((day) => weekOf(day) < weekOf(today));
  if (earlier.length === 0) return levels;
  const week = earlier.filter((day) => weekOf(day) === weekOf(earlier[earlier.length - 1]));
  const top = week.reduce((best, day) => (day.high > best.high ? day : best));
  const bottom = week.reduce((best, day) => (day.low < best.low ? day : best));
  levels.push(
    { label: "PWH", price: top.high, time: top.time },
    { label: "PWL", price: bottom.low, time: bottom.time },
  );
  return levels;
}

/** Prices at which the market turned twice and beyond which it has not been since, the newest first. */
export function equalLevels(closed: readonly BrokerCandle[], wing: number, tolerance: number): LiquidityLevel[] {
  const swings = swings2(closed, wing).slice(-24);
  return (["high", "low"] as const).flatMap((kind) => {
    const levels: LiquidityLevel[] = [];
    const newestFirst = swings.filter((swing) => swing.kind === kind).reverse();
    newestFirst.forEach((later, at) => {
      const outermost = kind === "high" ? Math.max : Math.min;
      const partner = newestFirst.slice(at + 1).find(({ index, price }) => {
        if (Math.abs(price - later.price) > tolerance) return false;
        const level = outermost(price, later.price);
        return closed
          .slice(index + 1)
          .every(({ high, low }) => (kind === "high" ? high <= level + tolerance : low >= level - tolerance));
      });
      if (!partner) return;
      const price = outermost(partner.price, later.price);
      if (levels.some((level) => Math.abs(level.price - price) <= tolerance)) return;
      levels.push({ label: kind === "high" ? "EQH" : "EQL", price, time: partner.time });
    });
    return levels;
  });
}
