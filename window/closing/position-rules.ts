import { orNaN, round } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import type { Position } from "../../core/bridge/records.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { decimalsOf, formatSigned, lotText } from "../base/format.ts";
import { typeName } from "../base/type-name.ts";
import type { ReceiptRow } from "./receipts.ts";

type Answered = ToolAnswer<"get_positions">["positions"][number];

/** As the window's lists have it. Its time is the broker's. */
export interface ListedPosition extends Answered {
  /** What of its profit is swap. */
  countedSwap?: number;
}
export type ListedOrder = ToolAnswer<"get_pending_orders">["orders"][number];

const counted = new WeakMap<Answered, ListedPosition>();

/**
 * The terminal tells a position's profit without its swap, but closing it brings both: what the lists show, and offer
 * to take as a profit, is what the account gets. The same record gives the same one again, for rows that draw by it.
 */
export function withSwap(position: Answered): ListedPosition {
  const { profit, swap } = position;
  if (!swap || !Number.isFinite(profit)) return position;
  const known = counted.get(position) ?? { ...position, profit: round(profit + swap), swap: 0, countedSwap: swap };
  counted.set(position, known);
  return known;
}

/** Says how much of a result is swap: the price may have moved the other way. Nothing where that is less than a cent. */
export const swapText = (swap: number | undefined, currency = ""): string | undefined =>
  swap && round(swap) ? `${t("Termasuk swap")}: ${formatSigned(swap)} ${currency}`.trimEnd() : undefined;

type Listed = readonly (ListedPosition | ListedOrder)[];

/** "Buy 0.10 lot", or each side with its lots. */
export function sidesText(entries: Listed): string {
  const types = [...new Set(entries.map(({ type }) => type))].sort();
  const volume = (of: string) => sum(entries, ({ type, volume }) => (type === of ? volume : 0));
  return types.map((type) => `${typeName(type)} ${lotText(volume(type))} lot`).join(" + ");
}

/** Names these entries in a few words. */
export function entriesText(entries: Listed): string {
  const symbols = [...new Set(entries.map(({ symbol }) => symbol))].join(", ");
  const what = `${sidesText(entries)} ${symbols}`;
  return entries.length === 1 ? `${what} #${entries[0].ticket}` : `${t("{n} posisi", { n: entries.length })}, ${what}`;
}

type Limits = ToolAnswer<"get_trade_limits">;

/** What the limits tell of whose entries the program may touch. */
export interface OwnershipLimits {
  server_limits: Pick<Limits["server_limits"], "magic" | "manage_foreign_positions">;
  ea_limits: Partial<Limits["ea_limits"]>;
}

type Entry = Pick<Position, "magic" | "own">;

const isOwn = ({ own, magic }: Entry, appMagic: number | undefined): boolean => own ?? magic === appMagic;

/** "ea": the limits allow entries of others, but the connected expert can't tell them apart: they stay view only. */
export function foreignMode(limits: OwnershipLimits | undefined): "no" | "yes" | "ea" {
  if (!limits?.server_limits.manage_foreign_positions) return "no";
  // "ticket": the expert itself knows which entries this program opened.
  return "ownership" in limits.ea_limits && limits.ea_limits.ownership === "ticket" ? "yes" : "ea";
}

/** Whether the lists offer to change the entry; the guard decides in the end. */
export const canManage = (entry: Entry, limits: OwnershipLimits | undefined): boolean =>
  isOwn(entry, limits?.server_limits.magic) || foreignMode(limits) === "yes";

export const isBuyOrder = ({ type }: Pick<ListedOrder, "type">): boolean => type.startsWith("BUY");
export const isLimitOrder = ({ type }: Pick<ListedOrder, "type">): boolean =>
  type.endsWith("_LIMIT") && !type.endsWith("STOP_LIMIT");

/** How the screen names a position's symbol, and the decimals of its prices. */
interface SymbolFacts {
  name: string;
  digits: number;
}
export type FactsOf = (position: ListedPosition) => SymbolFacts;

type Priced = Pick<Position, "symbol" | "price_open" | "sl" | "tp"> & { price_current?: number };

/**
 * The decimals of each symbol's prices, as far as its prices have shown them. A price that happens to end in a zero
 * takes none away: `known` only grows, and stays the same object when nothing new was seen.
 */
export function priceDigits(known: ReadonlyMap<string, number>, rows: readonly Priced[]): ReadonlyMap<string, number> {
  let digits = known;
  for (const { symbol, price_open, price_current = 0, sl, tp } of rows) {
    const seen = Math.max(...[price_open, price_current, sl, tp].map(decimalsOf));
    if (seen <= (digits.get(symbol) ?? -1)) continue;
    if (digits === known) digits = new Map(known);
    (digits as Map<string, number>).set(symbol, seen);
  }
  return digits;
}

export const sideArrowText = ({ type }: Pick<ListedPosition, "type">): string => (type === "BUY" ? "▲ BUY" : "▼ SELL");

export const isGain = ({ profit }: Pick<ListedPosition, "profit">): boolean => profit > 0;

/** What closing the position is called, on a button that offers it and on its receipt. */
export const closeKindText = (position: Pick<ListedPosition, "profit">): "TAKE CUAN" | "TUTUP" =>
  isGain(position) ? "TAKE CUAN" : "TUTUP";

/** As it has closed at this price: the one that the list saw last may have been another. */
export function closedAt(price: number | undefined, position: ListedPosition): ListedPosition {
  const { profit, countedSwap = 0, price_open, price_current } = position;
  const moved = price_current - price_open;
  if (!price || !moved) return position;
  const byPrice = ((profit - countedSwap) * (price - price_open)) / moved;
  return { ...position, price_current: price, profit: round(byPrice + countedSwap) };
}

export function receiptRowOf(position: ListedPosition, factsOf: FactsOf, closePrice = 0, lots?: number): ReceiptRow {
  const { ticket, symbol, type, volume, price_open, price_current, time, profit, countedSwap = 0 } = position;
  const ofLots = (amount: number) => (lots === undefined ? amount : (amount * lots) / volume);
  return {
    ticket,
    symbol,
    ...factsOf(position),
    side: type,
    volume: lots ?? volume,
    open: price_open,
    close: closePrice > 0 ? closePrice : price_current,
    openedAt: time,
    profit: orNaN(ofLots(profit)),
    swap: ofLots(countedSwap),
  };
}

/** What a close of these positions is about. */
export function commonSymbolName(
  rows: readonly Pick<Position, "symbol">[],
  nameOf: (symbol: string) => string,
): string {
  const symbol = rows[0]?.symbol;
  return symbol !== undefined && rows.every((row) => row.symbol === symbol) ? nameOf(symbol) : t("Semua simbol");
}
