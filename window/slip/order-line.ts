/*
 * Turns the English order text of a preview or a sent order into one translated line. Each title
 * function tries its own anchored pattern and returns undefined when the text has another shape,
 * so the `??` chains pass it on to the next. Text that no pattern knows is shown as it came, with
 * its decimal figures rewritten by `inOwnFigures`. The patterns and the keys of both title tables
 * depend on the exact wording of the order text: a changed word there drops the line to the next
 * pattern or to the raw text.
 */
import { conditionText } from "../../shared/condition-text.ts";
import { t } from "../../shared/i18n/t.ts";
import type { SentOrder } from "../../shared/orders.ts";
import { givenPriceText, lotText } from "../base/format.ts";
import { digitsOf } from "../base/price-digits.ts";
import { typeName } from "../base/type-name.ts";
import type { SlipPreview } from "./preview.ts";

/** The guard writes figures with a decimal point; beside prices like 2.350,42 a "0.1" could be read as another lot. */
const inOwnFigures = (order: string): string =>
  order.replace(/(?<!\S)\d+\.\d+(?!\S)/g, (figure) => lotText(Number(figure)));

/** What the slip asks about, in one line. */
export const orderLine = ({ order = "", legs }: Partial<SlipPreview>): string =>
  slipOrderTitle(order, legs?.[0].type === "market") ??
  slipCloseTitle(order) ??
  slipChangeTitle(order) ??
  inOwnFigures(order);

/** A new order where another may have the same line: waiting orders are told apart by their prices. */
export function sentLine({ order, about, price, condition }: SentOrder): string {
  const title = slipOrderTitle(order) ?? inOwnFigures(order);
  // A price of 0 counts as none, and the line then stays without "@".
  const line = price ? `${title} @ ${givenPriceText(price, digitsOf(about.symbol))}` : title;
  return condition ? conditionText(line, condition) : line;
}

/** `atMarket`: the first order of a grid leaves at once. */
function slipOrderTitle(order: string, atMarket = false): string | undefined {
  // "GRID BUY LIMIT 5 orders XAUUSD" gives side BUY, type LIMIT, n 5 and the symbol. With
  // `atMarket` the kind becomes "Market + " and the type's name.
  const grid = /^GRID (BUY|SELL) (LIMIT|STOP) (\d+) orders (\S+)$/.exec(order);
  if (grid) {
    const [, side, type, n, symbol] = grid;
    const kind = atMarket ? `Market + ${typeName(type)}` : typeName(type);
    return t("Grid {side} {kind}, {n} order, {symbol}", { side: typeName(side), kind, n, symbol });
  }
  return bulkTitle(order) ?? gridTitle(order);
}

function bulkTitle(order: string): string | undefined {
  const bulk =
    /^(CANCEL|REMOVE THE STOP LOSS of|REMOVE THE TAKE PROFIT of) (\d+) (?:position\(s\) and (\d+) )?pending order\(s\)(?: \(.+\))? on (.+)$/.exec(
      order,
    );
  if (!bulk) return undefined;
  // "CANCEL 4 pending order(s) on XAUUSD" has no second number, so `second` falls back to 0 and n
  // is 4. With "2 position(s) and 3 pending order(s)" the sum is 5.
  const [, action, first, second = 0, scope] = bulk;
  const n = Number(first) + Number(second);
  const where = scope.replace("every symbol", t("semua simbol"));
  if (action.includes("STOP")) return t("Hapus SL dari {n} posisi/order, {where}", { n, where });
  if (action.includes("PROFIT")) return t("Hapus TP dari {n} posisi/order, {where}", { n, where });
  return t("Batalkan {n} order pending, {where}", { n, where });
}

/**
 * The keys are the words that stand before " grid " in the order text, letter for letter.
 */
const GRID_TITLES = {
  "CHANGE SL/TP of": "Ubah SL/TP seisi grid {id}, {symbol}",
  "CANCEL the waiting orders of": "Batalkan order menunggu grid {id}, {symbol}",
  "CLOSE the positions of": "Tutup posisi grid {id}, {symbol}",
  CLOSE: "Tutup grid {id}, {symbol}",
} as const;

function gridTitle(order: string): string | undefined {
  // Without a match the action is "", which is no key of the table, so the result is undefined.
  // `Object.hasOwn` also keeps inherited names such as "constructor" from passing as an action.
  const [, action = "", id = "", symbol = ""] = /^(.+) grid (\d+) (.+)$/.exec(order) ?? [];
  return Object.hasOwn(GRID_TITLES, action)
    ? t(GRID_TITLES[action as keyof typeof GRID_TITLES], { id, symbol })
    : undefined;
}

function slipCloseTitle(order: string): string | undefined {
  const several = /^CLOSE (\d+) positions( \(only those in profit\))?: (.+)$/.exec(order);
  if (several) {
    const [, n, gains, symbols] = several;
    return gains
      ? t("Tutup yang untung dari {n} posisi: {symbols}", { n, symbols })
      : t("Tutup {n} posisi: {symbols}", { n, symbols });
  }
  const close = /^CLOSE (\S+) of (BUY|SELL) (\S+) (\S+) \(ticket \d+\)$/.exec(order);
  if (!close) return undefined;
  const [, part, side, whole, symbol] = close;
  const lot = lotText(Number(whole));
  // Compared as numbers, so "0.1" of "0.10" is a whole close, while 0.05 of 0.10 names both the
  // part and the full lot.
  return Number(part) < Number(whole)
    ? t("Tutup {part} dari {side} {lot} lot {symbol}", { part: lotText(Number(part)), side, lot, symbol })
    : t("Tutup {side} {lot} lot {symbol}", { side, lot, symbol });
}

const CHANGE_TITLES = {
  MODIFY: "Ubah {side} {lot} lot {symbol}",
  CANCEL: "Batalkan {side} {lot} lot {symbol} di {price}",
  "AUTOMATIC STOP for": "Stop otomatis untuk {side} {lot} lot {symbol}",
  "REMOVE automatic stop rule of": "Hapus stop otomatis {side} {lot} lot {symbol}",
} as const;

/** What is done to one position or pending order; the slip's head names its ticket. */
function slipChangeTitle(order: string): string | undefined {
  // "CANCEL BUY_LIMIT 0.10 XAUUSD at 2300.5 (order 11)" splits into CANCEL, BUY_LIMIT, 0.10,
  // XAUUSD and 2300.5. The first group is lazy, so it ends at the first BUY or SELL that lets the
  // rest match; the price may be absent.
  const line = /^(.+?) ((?:BUY|SELL)[A-Z_ ]*) (\S+) (\S+)(?: at (\S+))? \((?:ticket|order) \d+\)$/.exec(order);
  if (!line || !Object.hasOwn(CHANGE_TITLES, line[1])) return undefined;
  const [, change, type, lot, symbol, price] = line;
  return t(CHANGE_TITLES[change as keyof typeof CHANGE_TITLES], {
    side: type.replaceAll("_", " "),
    lot: lotText(Number(lot)),
    symbol,
    price: price ? givenPriceText(Number(price), digitsOf(symbol)) : "",
  });
}
