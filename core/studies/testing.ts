import type { Candle, StudyResult } from "./records.ts";

/** A price at which nothing moves, or open, high, low, close and tick volume. */
export type Row = number | readonly number[];

/** Open, high, low and close: up to the right, then down. */
export const hill: Row[] = [
  [10, 12, 9, 11],
  [11, 14, 11, 13],
  [13, 15, 12, 14],
  [14, 14, 9, 10],
  [10, 11, 7, 8],
];

/** Candles for tests, one an hour from Monday, 1 January 2024 on. */
export function candlesOf(rows: readonly Row[], minutes = 60): Candle[] {
  return rows.map((row, i) => {
    const [open, high, low, close, tick_volume = 100] = typeof row === "number" ? [row, row, row, row] : row;
    const time = new Date(Date.UTC(2024, 0, 1) + i * minutes * 60_000).toISOString();
    return { time, open, high, low, close, tick_volume };
  });
}

/** The same market-like walk every time: trends, gaps, quiet hours, and stretches in which nothing moves. */
export function realistic(count: number, scale = 1, seed = 7): Candle[] {
  let state = seed;
  const random = () => {
    state = (state * 16_807) % 2_147_483_647;
    return state / 2_147_483_647;
  };
  let price = 100;
  const rows = Array.from({ length: count }, (_, i) => {
    const flat = i % 997 > 930;
    if (i % 400 === 399) price *= 1 + (random() - 0.5) / 20;
    const open = price;
    const width = flat ? 0 : 0.05 + random() * (i % 24 < 8 ? 0.1 : 0.5);
    // Quotes move in whole points; equal highs and closes are common.
    const point = (value: number) => Math.round(value * 100) / 100;
    price = Math.max(1, point(open + (random() - 0.5 + Math.sin(i / 300) / 20) * width * 2));
    const high = point(Math.max(open, price) + random() * width);
    const low = point(Math.min(open, price) - random() * width);
    const volume = flat && i % 2 ? 0 : Math.ceil(random() * 900);
    return [point(open) * scale, high * scale, low * scale, price * scale, volume];
  });
  return candlesOf(rows);
}

/** The same with every number to eight decimals, to be compared with values worked out by hand. */
export function rounded<T>(value: T): T {
  const eight = (_key: string, part: unknown) => (typeof part === "number" ? Number(part.toFixed(8)) : part);
  return JSON.parse(JSON.stringify(value, eight));
}

/** A study's events as one text, such as "3 price_up 5 price_down". */
export function told({ events = [] }: StudyResult): string {
  return events.map(({ i, key }) => `${i} ${key}`).join(" ");
}

/** The bar at which each plot begins. */
export function beginnings({ plots }: StudyResult): Record<string, number> {
  const entries = Object.entries(plots);
  return Object.fromEntries(entries.map(([key, values]) => [key, values.findIndex((value) => value !== null)]));
}
