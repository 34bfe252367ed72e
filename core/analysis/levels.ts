import { ct, figure } from "../text/ct.ts";

/** A price at which the market may turn, and how much speaks for it. */
export interface PriceLevel {
  price: number;
  source: "swing_high" | "swing_low" | "pivot" | "ema" | "round" | "range_edge";
  label: string;
  /** Round numbers have none. */
  timeframe?: "H4" | "H1" | "M15" | "D1";
  weight: number;
}

export interface LevelCluster {
  low: number;
  high: number;
  /** The members' prices, averaged by their weights. */
  center: number;
  /** The sum of the weights. */
  score: number;
  /** How many different sources meet here. */
  confluence: number;
  /** From the lowest up. */
  members: PriceLevel[];
}

/** A step near x that people count in: 1, 2, 2.5, 5 or 10 times a power of ten. */
function niceStep(x: number): number {
  const magnitude = 10 ** Math.floor(Math.log10(x));
  const n = x / magnitude;
  return magnitude * (n < 1.5 ? 1 : n < 2.25 ? 2 : n < 3.75 ? 2.5 : n < 7.5 ? 5 : 10);
}

/** How far apart the round numbers lie that traders of this symbol watch. */
export function roundStep(symbol: string, point: number, digits: number, price = 0): number {
  if (/^(XAU|GOLD)/i.test(symbol)) return 10;
  if (/^XAG/i.test(symbol)) return 0.5;
  if (price > 0) return (digits === 5 || digits === 3) && price < 1000 ? 500 * point : niceStep(price * 0.0075);
  return (digits === 4 || digits === 2 ? 50 : 100) * point;
}

/** So many round numbers at or below the price, and as many above it. */
export function roundLevels(price: number, step: number, eachSide = 3): number[] {
  // A price on a round number may divide to a hair below it.
  const base = Math.floor(price / step + 1e-9);
  return Array.from({ length: 2 * eachSide }, (_, k) => (base + k - eachSide + 1) * step);
}

/** Levels that lie within `tolerance` of the centre of those below them, as zones from the lowest up. */
export function clusterLevels(levels: readonly PriceLevel[], tolerance: number): LevelCluster[] {
  const clusters: LevelCluster[] = [];
  for (const level of levels.toSorted((a, b) => a.price - b.price)) {
    const { price, weight } = level;
    const open = clusters.at(-1);
    if (!open || price - open.center > tolerance) {
      clusters.push({ low: price, high: price, center: price, score: weight, confluence: 1, members: [level] });
      continue;
    }
    if (!open.members.some(({ source }) => source === level.source)) open.confluence++;
    open.members.push(level);
    open.high = price;
    open.score += weight;
    open.center += ((price - open.center) * weight) / open.score;
  }
  return clusters;
}

/** What a zone is made of, the weightiest first. */
export function summariseMembers({ members, low, high }: LevelCluster, digits: number): string[] {
  const groups = new Map<string, { count: number; weight: number }>();
  for (const { label, weight } of members) {
    const group = groups.get(label) ?? { count: 0, weight: 0 };
    groups.set(label, { count: group.count + 1, weight: group.weight + weight });
  }
  const reasons = [...groups]
    .sort(([, a], [, b]) => b.weight - a.weight)
    .slice(0, 5)
    .map(([label, { count }]) => (count > 1 ? `${label} x${count}` : label));
  if (members.length <= 3) return reasons;
  const total = { n: members.length, low: figure(low, digits), high: figure(high, digits) };
  return [...reasons, ct("total {n} level dalam {low}-{high}", total)];
}
