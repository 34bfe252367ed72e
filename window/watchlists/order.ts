import { matchWatchFilter, type WatchFilter } from "./filters.ts";
import type { WatchQuote } from "./quotes.ts";
import { figuresOf, type WatchScanRow } from "./scan.ts";

/** All that is known of one symbol of the list. */
export interface WatchRow {
  /** As the list holds it. */
  symbol: string;
  base: string;
  favourite: boolean;
  quote: WatchQuote | undefined;
  scan: WatchScanRow | undefined;
}

export interface WatchSort {
  key: "sym" | "chg" | "rsi" | "rate";
  dir: 1 | -1;
}

/** Clicks on a column's head: its first direction, the other, and off. */
export function nextSort(sort: WatchSort | undefined, key: WatchSort["key"]): WatchSort | undefined {
  const first = key === "sym" ? 1 : -1;
  if (sort?.key !== key) return { key, dir: first };
  return sort.dir === first ? { key, dir: first === 1 ? -1 : 1 } : undefined;
}

const FIGURES = {
  chg: ({ quote }: WatchRow) => quote?.chg,
  rsi: ({ scan }: WatchRow) => figuresOf(scan)?.rsi ?? undefined,
  rate: ({ scan }: WatchRow) => figuresOf(scan)?.rating_level,
};

function compare(a: WatchRow, b: WatchRow, { key, dir }: WatchSort): number {
  if (key === "sym") return dir * a.base.localeCompare(b.base);
  const [x, y] = [a, b].map(FIGURES[key]);
  // What has no value comes last, in both directions.
  return x === undefined || y === undefined ? Number(x === undefined) - Number(y === undefined) : dir * (x - y);
}

export function displayOrder(rows: readonly WatchRow[], filters: readonly WatchFilter[], sort?: WatchSort): WatchRow[] {
  return rows
    .filter(({ scan }) => filters.every((filter) => matchWatchFilter(scan, filter)))
    .sort((a, b) => Number(b.favourite) - Number(a.favourite) || (sort ? compare(a, b, sort) : 0));
}

/** Those that the user has placed, then the others as they came. */
export const inOwnOrder = (names: readonly string[], own: readonly string[]): string[] => [
  ...new Set([...own.filter((name) => names.includes(name)), ...names]),
];

type Placed = Pick<WatchRow, "symbol" | "favourite">;

/** Favourites stay on top: a row moves only among favourites, or among the others. */
export const canMoveTo = (moved: Placed, target: Placed): boolean =>
  moved.symbol !== target.symbol && moved.favourite === target.favourite;

/** The order after a drop; none where it changes nothing. */
export function dropped(
  symbols: readonly string[],
  moved: Placed,
  target: Placed,
  after: boolean,
): string[] | undefined {
  if (!canMoveTo(moved, target)) return;
  const others = symbols.filter((symbol) => symbol !== moved.symbol);
  const order = others.toSpliced(others.indexOf(target.symbol) + Number(after), 0, moved.symbol);
  return order.some((symbol, i) => symbol !== symbols[i]) ? order : undefined;
}

/** The order after a row changed places with the one shown beside it. */
export function swapped(symbols: readonly string[], moved: Placed, beside: Placed | undefined): string[] | undefined {
  if (!beside || !canMoveTo(moved, beside)) return;
  return symbols.with(symbols.indexOf(moved.symbol), beside.symbol).with(symbols.indexOf(beside.symbol), moved.symbol);
}
