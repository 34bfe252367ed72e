import type { SymbolListItem } from "../../core/bridge/records.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { withoutSuffix } from "./base-name.ts";

/** A symbol as people read it: mostly without the suffix that the account's broker adds. */
export interface SymbolRow {
  base: string;
  /** The broker's own name. */
  symbol: string;
  description: string;
  group: string;
}

export interface BrokerRow extends SymbolRow {
  tradable: boolean;
}

/** By the broker's folder; the first that is found in it counts. */
const SYMBOL_GROUPS = [
  [/metal|gold|silver/i, "Logam"],
  [/crypto/i, "Kripto"],
  [/forex|fx|major|minor|exotic/i, "Forex"],
  [/indic|index|cfd/i, "Indeks"],
  [/energ|oil/i, "Energi"],
  [/stock|share/i, "Saham"],
] as const;

function symbolGroupOf(path: string): string {
  const group = SYMBOL_GROUPS.find(([folder]) => folder.test(path))?.[1] ?? "Lainnya";
  return group === "Forex" ? group : t(group);
}

const rowOf = ({ symbol, description, path }: SymbolListItem, suffix: string): SymbolRow => ({
  base: withoutSuffix(symbol, suffix),
  symbol,
  description,
  group: symbolGroupOf(path),
});

const byBase = (a: SymbolRow, b: SymbolRow) => a.base.localeCompare(b.base);

/**
 * What stands in Market Watch. A symbol whose short name is another one's own, as of a broker with EURUSD and EURUSD.r,
 * keeps its suffix: by the short name the other one would be traded.
 */
export function marketRows(symbols: readonly SymbolListItem[], suffix: string): SymbolRow[] {
  const names = new Set(symbols.map(({ symbol }) => symbol));
  return symbols.map((item) => rowOf(item, names.has(withoutSuffix(item.symbol, suffix)) ? "" : suffix)).sort(byBase);
}

/** Names any of the account's symbols as its Market Watch does. */
export function namedAsIn(marketWatch: readonly SymbolRow[], suffix: string): (name: string) => string {
  const shown = new Set(marketWatch.map(({ base }) => base));
  return (name) => (shown.has(name) ? name : withoutSuffix(name, suffix));
}

/** What the broker offers beside Market Watch, in its order; the symbol that carries the account's suffix counts. */
export function brokerRows(symbols: readonly SymbolListItem[], suffix: string): BrokerRow[] {
  const rows = new Map<string, BrokerRow>();
  for (const symbol of symbols) {
    if (symbol.in_market_watch) continue;
    const row = { ...rowOf(symbol, suffix), tradable: symbol.trade_allowed };
    if (!rows.has(row.base) || row.base !== symbol.symbol) rows.set(row.base, row);
  }
  return [...rows.values()];
}

/** Asks as the gate does whether orders on a symbol pass the limits. Nothing is refused while these aren't known. */
export const passes = (
  limits: Pick<ToolAnswer<"get_trade_limits">, "server_limits" | "allowed_here"> | undefined,
  base: string,
  brokerSymbol = base,
): boolean =>
  !limits || limits.server_limits.allowed_symbols.includes(base) || limits.allowed_here.includes(brokerSymbol);

export const queryOf = (text: string): string => text.trim().toLowerCase();

/** Whoever copies a name from MT5 types its suffix, too. */
export const matching = (rows: readonly SymbolRow[], query: string): SymbolRow[] =>
  rows.filter(
    ({ base, symbol, description }) =>
      `${base}\n${description}`.toLowerCase().includes(query) || symbol.toLowerCase().startsWith(query),
  );

const without = <Row extends SymbolRow>(rows: readonly Row[], known: readonly SymbolRow[]): Row[] => {
  const bases = new Set(known.map(({ base }) => base));
  return rows.filter(({ base }) => !bases.has(base));
};

const FAR_SEARCH_ROWS = 40;

/** The broker's other symbols for the picker: first those that can be traded. */
export function otherSymbols(found: readonly BrokerRow[], watched: readonly SymbolRow[]) {
  const rows = without(found, watched).sort((a, b) => Number(b.tradable) - Number(a.tradable) || byBase(a, b));
  return { rows: rows.slice(0, FAR_SEARCH_ROWS), more: rows.length > FAR_SEARCH_ROWS };
}

/** Rows under their market's heading, in the order in which the markets first occur. */
export function grouped(rows: readonly SymbolRow[]): [group: string, rows: SymbolRow[]][] {
  const groups = new Map<string, SymbolRow[]>();
  for (const row of rows) groups.set(row.group, [...(groups.get(row.group) ?? []), row]);
  return [...groups];
}

const MAX_SUGGESTIONS = 8;

/** The symbol itself comes first, then what begins with the text. */
const rankFor =
  (query: string) =>
  ({ base }: SymbolRow): number => {
    const name = base.toLowerCase();
    return name === query ? 0 : name.startsWith(query) ? 1 : 2;
  };

/** For a typed name, by its rank; Market Watch before the broker. */
export function suggestions(watched: readonly SymbolRow[], found: readonly SymbolRow[], query: string): SymbolRow[] {
  const rank = rankFor(query);
  const ranked = (rows: readonly SymbolRow[]) => rows.toSorted((a, b) => rank(a) - rank(b));
  return [...ranked(matching(watched, query)), ...ranked(without(found, watched))].slice(0, MAX_SUGGESTIONS);
}

/**
 * Puts first what Enter should take: whoever types "gbp" and buys means no EURGBP, which would sell it. Of those of one
 * rank, what its user starred or opened lately comes before the others, and what may be traded before what may not.
 */
export function meantFirst(
  rows: readonly SymbolRow[],
  query: string,
  quick: readonly SymbolRow[],
  isAllowed: (base: string, brokerSymbol: string) => boolean,
): SymbolRow[] {
  const rank = rankFor(query);
  const bases = quick.map(({ base }) => base);
  const place = ({ base, symbol }: SymbolRow) =>
    bases.includes(base) ? bases.indexOf(base) : bases.length + (isAllowed(base, symbol) ? 0 : 1);
  return rows.toSorted((a, b) => rank(a) - rank(b) || place(a) - place(b));
}

const MAX_ADDITIONS = 12;

/** For a list that `has` some: Market Watch before what else can be traded, and last those that it holds already. */
export function additions(
  watched: readonly SymbolRow[],
  found: readonly BrokerRow[],
  query: string,
  has: ReadonlySet<string>,
): SymbolRow[] {
  const near = matching(watched, query);
  return [...near, ...without(found, near).filter(({ tradable }) => tradable)]
    .sort((a, b) => Number(has.has(a.base)) - Number(has.has(b.base)))
    .slice(0, MAX_ADDITIONS);
}

const MAX_RECENT = 5;

export const withRecent = (recent: readonly string[], symbol: string): string[] =>
  [symbol, ...recent.filter((one) => one !== symbol)].slice(0, MAX_RECENT);

/** Starred, then recent ones, as long as they are in Market Watch. */
export const quickRows = (
  rows: readonly SymbolRow[],
  stars: readonly string[],
  recent: readonly string[],
): SymbolRow[] =>
  [...new Set([...stars, ...recent])].flatMap((symbol) => rows.find(({ base }) => base === symbol) ?? []);
