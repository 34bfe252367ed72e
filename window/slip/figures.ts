import type { ClosingCommission } from "../../core/analysis/closing-commission.ts";
import { isEatenBySwap } from "../../core/analysis/positions.ts";
import { orNaN } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import type { ChangedLevels } from "../../shared/changed-levels.ts";
import { t } from "../../shared/i18n/t.ts";
import { dollarsText } from "../account/account.ts";
import {
  decimalsOf,
  formatAmount,
  formatNumber,
  formatSigned,
  givenPriceText,
  lotText,
  serverTimeText,
} from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { limitPriceText } from "../base/limit-price.ts";
import { digitsOf } from "../base/price-digits.ts";
import { typeName } from "../base/type-name.ts";
import { levelChangeText } from "./levels.ts";
import { type Level, type SlipPendingOrder, type SlipPosition, type SlipPreview, stepTickets } from "./preview.ts";

/** One row of the slip. */
export interface SlipFigure {
  term: string;
  value: string;
  tone?: "up" | "down";
  /** It can wait: what speaks against the order is read before it. */
  below?: true;
}

export interface SlipUnits {
  /** Decimals of prices. */
  digits: number;
  /** Of the account that the order is for; empty while unknown. */
  currency: string;
  unlimitedLeverage: boolean;
}

/** Some brokers lend without a limit and give this as a number. */
export const isUnlimitedLeverage = (leverage = 0): boolean => leverage >= 100_000;

const below = (rows: readonly SlipFigure[]): SlipFigure[] => rows.map((row) => ({ ...row, below: true }));

const isNumber = (value: unknown): value is number => typeof value === "number";
export const withCurrency = (amount: string, currency: string) => `${amount} ${currency}`.trimEnd();

const amount = (term: string, value: number, { currency }: SlipUnits): SlipFigure => ({
  term,
  value: withCurrency(formatAmount(value), currency),
});

export const result = (term: string, value: number, { currency }: SlipUnits): SlipFigure => ({
  term,
  value: withCurrency(formatSigned(value), Number.isNaN(value) ? "" : currency),
  tone: value > 0 ? "up" : value < 0 ? "down" : undefined,
});

const resultNow = (value: number, units: SlipUnits): SlipFigure =>
  result(value < 0 ? t("Rugi saat ini") : t("Untung saat ini"), value, units);

const entriesAfter = (text: string): SlipFigure => ({
  term: t("Entry asisten sesudahnya"),
  value: text.replace(" of ", ` ${t("dari")} `),
});

/** Currencies are counted in pips. Some brokers quote metals with three decimals, too. */
const pipOf = (symbol: string, digits: number): number | undefined =>
  (digits === 3 || digits === 5) && !/^(X(AU|AG|PT|PD)|GOLD|SILVER)/i.test(symbol) ? 10 ** (1 - digits) : undefined;

/** Of an order, a change, a close or a rule for one position. */
export function orderFigures(preview: SlipPreview, units: SlipUnits): SlipFigure[] {
  const { digits, currency, unlimitedLeverage } = units;
  const rows: SlipFigure[] = [];
  const price = (term: string, value: number | undefined) => {
    if (value !== undefined) rows.push({ term, value: formatNumber(value, digits) });
  };
  const ifReached = (term: string, value: number | null | undefined) => {
    if (isNumber(value)) rows.push(result(term, value, units));
  };
  const { opened_at, estimated_result, entry_price, sl, tp, loss_if_sl, broker_check } = preview;

  price(t("Harga buka"), opened_at);
  if (opened_at !== undefined) price(t("Harga sekarang"), preview.price_now);
  if (isNumber(preview.positions)) rows.push({ term: t("Posisi"), value: String(preview.positions) });
  if (isNumber(estimated_result)) rows.push(resultNow(estimated_result, units), ...swapFigure(preview, units));
  if (preview.tickets) rows.push(...below(closedFigures(preview.tickets, preview, units)));
  if (preview.left_out) rows.push({ term: t("Dilewati, bukan milik asisten"), value: String(preview.left_out) });
  price(t("Harga trigger"), preview.trigger_price);
  price(t("Harga masuk"), entry_price);
  const { limit_price } = preview;
  const priceTerm = limit_price === undefined ? t("Harga order") : t("Harga trigger");
  if (preview.price) rows.push({ term: priceTerm, value: levelChangeText(preview.price, digits) });
  if (limit_price !== undefined) rows.push({ term: t("Harga limit"), value: limitPriceText(limit_price, digits) });
  if (sl !== undefined) rows.push({ term: "Stop loss", value: levelChangeText(sl, digits) });
  if (tp !== undefined) rows.push({ term: "Take profit", value: levelChangeText(tp, digits) });
  rows.push(...ruleFigures(preview, digits));
  ifReached(t("Hasil jika kena SL break-even"), preview.result_at_break_even);
  ifReached(t("Hasil jika kena SL"), preview.result_at_sl);
  ifReached(t("Hasil jika kena TP"), preview.result_at_tp);
  const atLevels = [preview.result_at_break_even, preview.result_at_sl, preview.result_at_tp];
  if (atLevels.some(isNumber)) rows.push(...swapFigure(preview, units));
  ifReached(t("Rugi jika kena SL"), isNumber(loss_if_sl) ? -Math.abs(loss_if_sl) : undefined);
  ifReached(t("Untung jika kena TP"), preview.profit_if_tp);
  const rest: SlipFigure[] = [];
  if (isNumber(preview.spread_cost)) rest.push(amount(t("Biaya spread"), preview.spread_cost, units));
  rest.push(...commissionFigure(preview, units));
  if (isNumber(preview.value_per_1_price_move)) {
    const pip = pipOf(preview.about.symbol, digits);
    const value = preview.value_per_1_price_move * (pip ?? 1);
    // A small lot of what costs much makes less than a cent.
    const money = formatNumber(value, Math.max(2, decimalsOf(Number(value.toPrecision(2)))));
    const term = pip
      ? t("Nilai per pip ({pip})", { pip: formatNumber(pip, digits - 1) })
      : t("Nilai per 1,00 gerak harga");
    rest.push({ term, value: withCurrency(money, currency) });
  }
  // Of a change the broker tells what the whole account uses.
  const margin = typeof broker_check === "object" ? broker_check?.margin : undefined;
  if (isNumber(margin) && entry_price !== undefined) {
    const free = margin === 0 && unlimitedLeverage;
    const value = free ? t("0 (leverage tak terbatas)") : withCurrency(formatAmount(margin), currency);
    rest.push({ term: t("Margin dipakai"), value });
  }
  rest.push(...removal(preview));
  if (preview.entries_after) rest.push(entriesAfter(preview.entries_after));
  return [...rows, ...below(rest)];
}

/** What a change has done, once it is through. */
export function changeFigures(
  preview: SlipPreview,
  { price, sl, tp }: ChangedLevels = {},
  { digits }: SlipUnits,
): SlipFigure[] {
  const level = (term: string, change: Level) => (change ? [{ term, value: levelChangeText(change, digits) }] : []);
  const levels = [...level(t("Harga order"), price), ...level("Stop loss", sl), ...level("Take profit", tp)];
  return [...levels, ...ruleFigures(preview, digits)];
}

/** The stop that the expert moves by itself; where a rule takes another's place, also what that one was. */
function ruleFigures({ break_even, trailing, replaces }: SlipPreview, digits: number): SlipFigure[] {
  const price = (value: number) => formatNumber(value, digits);
  const breakEven = (rule: NonNullable<typeof break_even>) =>
    rule === "off"
      ? t("Mati")
      : t("SL pindah ke {to} saat harga mencapai {at}", {
          to: price(rule.stop_moves_to),
          at: price(rule.when_price_reaches),
        });
  const trail = (rule: NonNullable<typeof trailing>) =>
    rule === "off"
      ? t("Mati")
      : t("{distance} di belakang harga, mulai di {at}", {
          distance: price(rule.stop_follows_at_distance),
          at: price(rule.starts_when_price_reaches),
        });
  const row = (term: string, now: string | undefined, before: string | undefined) =>
    now ? [{ term, value: before && before !== now ? `${before} → ${now}` : now }] : [];
  return [
    ...row("Break-even", break_even && breakEven(break_even), replaces && breakEven(replaces.break_even)),
    ...row("Trailing stop", trailing && trail(trailing), replaces && trail(replaces.trailing)),
  ];
}

/** Of what a stop, a target or a close brings: the price may have moved the other way. */
const swapFigure = ({ swap_included }: SlipPreview, { currency }: SlipUnits): SlipFigure[] =>
  swap_included ? [{ term: t("Termasuk swap"), value: withCurrency(formatSigned(swap_included), currency) }] : [];

/** Beside what a stop, a target or a close brings, which leaves it out. */
const commissionFigure = (preview: SlipPreview, { currency }: SlipUnits): SlipFigure[] => {
  const value = commissionText(preview, currency);
  return value ? [{ term: t("Komisi, seperti terakhir kali"), value }] : [];
};

/** As its broker last charged it; nothing where it takes none. */
export function commissionText({ commission, commission_not_known_for: unknown }: ClosingCommission, currency: string) {
  return joined(
    "; ",
    commission !== undefined && withCurrency(formatAmount(commission), currency),
    unknown && t("belum diketahui untuk {symbols}", { symbols: listText(unknown) }),
  );
}

/** When the broker removes what is still waiting, or that it never does. */
const removal = ({ expires_at_server_time: end }: SlipPreview): SlipFigure[] =>
  end ? [{ term: t("Hapus otomatis setelah"), value: end === "GTC" ? t("Tidak") : serverTimeText(end) }] : [];

/** Of a whole grid, beside its table of orders. */
export function gridFigures(preview: SlipPreview, units: SlipUnits): SlipFigure[] {
  const { total_volume, average_price, loss_if_all_sl: loss, profit_if_all_tp, margin } = preview;
  const { basket_profit: target, basket_profit_usd: usd } = preview;
  const rows: SlipFigure[] = [];
  if (isNumber(total_volume)) rows.push({ term: t("Total lot bila semua terisi"), value: lotText(total_volume) });
  if (isNumber(average_price)) {
    rows.push({ term: t("Harga rata-rata"), value: formatNumber(average_price, units.digits) });
  }
  const lossTerm = t("Rugi bila semua kena SL");
  rows.push(
    isNumber(loss)
      ? result(lossTerm, loss, units)
      : { term: lossTerm, value: t("Tidak terbatas (ada order tanpa SL)"), tone: "down" },
  );
  if (isNumber(target)) {
    const row = result(t("Target total"), target, units);
    rows.push(isNumber(usd) ? { ...row, value: `${row.value} ${dollarsText(usd)}` } : row);
  } else if (isNumber(profit_if_all_tp)) rows.push(result(t("Untung bila semua kena TP"), profit_if_all_tp, units));
  const rest: SlipFigure[] = [];
  rest.push(...commissionFigure(preview, units));
  if (isNumber(margin)) rest.push(amount(t("Perkiraan margin"), margin, units));
  rest.push(...removal(preview));
  if (preview.entries_after) rest.push(entriesAfter(preview.entries_after));
  if (preview.comment) rest.push({ term: t("Komentar di MT5"), value: preview.comment });
  return [...rows, ...below(rest)];
}

const MOST_TICKETS = 20;

export const listText = (names: readonly string[]): string =>
  names.slice(0, MOST_TICKETS).join(", ") + (names.length > MOST_TICKETS ? " …" : "");

export const ticketsText = (tickets: readonly number[]): string => listText(tickets.map((ticket) => `#${ticket}`));

/** A position, or an order with its price. No line ends within it. */
function entryText(entry: SlipPosition | SlipPendingOrder): string {
  const { ticket, type, volume, symbol, price_open } = entry;
  const price = "time_setup" in entry ? [`@ ${givenPriceText(price_open, digitsOf(symbol))}`] : [];
  return [`#${ticket}`, type.replaceAll("_", " "), lotText(volume), symbol, ...price]
    .join(" ")
    .replaceAll(" ", "\u00a0");
}

const CLEARED = { clear_sl: "sl", clear_tp: "tp" } as const;

/** The same with the level that one action on many removes; it is gone once that was sent. */
function clearedText(entry: SlipPosition | SlipPendingOrder, action: SlipPreview["bulk_action"]): string {
  const name = action && action !== "cancel_pending" ? CLEARED[action] : undefined;
  const level = name && entry[name];
  return level
    ? `${entryText(entry)} ${name.toUpperCase()} ${givenPriceText(level, digitsOf(entry.symbol))}`
    : entryText(entry);
}

/** The expert goes by the price alone, and is never asked for what its swap has turned into a loss. */
export const isInProfit = (position: SlipPosition): boolean => position.profit > 0 && !isEatenBySwap(position);

/** What each of several positions brings by now, the losers first: whoever takes their profits may not mean those. */
function resultFigures(open: readonly SlipPosition[], units: SlipUnits): SlipFigure[] {
  const bringing = open.map((one) => ({ one, now: orNaN(one.profit) + orNaN(one.swap) }));
  const sorted = [...bringing.filter(({ now }) => now < 0), ...bringing.filter(({ now }) => !(now < 0))];
  const rest = sorted.slice(MOST_TICKETS);
  return [
    ...sorted.slice(0, MOST_TICKETS).map(({ one, now }) => result(entryText(one), now, units)),
    ...(rest.length > 0
      ? [
          result(
            t("dan {n} lainnya", { n: rest.length }),
            sum(rest, ({ now }) => now),
            units,
          ),
        ]
      : []),
  ];
}

/** Which of the positions a yes closes, and which of those somebody else opened. */
function closedFigures(tickets: readonly number[], { open, only_profit }: SlipPreview, units: SlipUnits): SlipFigure[] {
  const others = open?.filter(({ own }) => own === false).map(({ ticket }) => ticket) ?? [];
  const row = (term: string, entries: readonly SlipPosition[]) =>
    entries.length > 0 ? [{ term, value: listText(entries.map(entryText)) }] : [];
  // The price may turn any of them until the yes.
  const listed =
    open && only_profit
      ? [
          ...row(t("Sedang untung, akan ditutup"), open.filter(isInProfit)),
          ...row(
            t("Tidak untung, dibiarkan"),
            open.filter((one) => !isInProfit(one)),
          ),
        ]
      : open
        ? resultFigures(open, units)
        : [{ term: "Ticket", value: ticketsText(tickets) }];
  return [...listed, ...(others.length > 0 ? [{ term: t("Bukan milik asisten"), value: ticketsText(others) }] : [])];
}

/** Of one action on many positions and orders. */
export function bulkFigures(preview: SlipPreview, units: SlipUnits): SlipFigure[] {
  const { positions, orders, left_out, scope, estimated_result } = preview;
  const rows: SlipFigure[] = [];
  const count = (term: string, n: number | undefined) => {
    if (n) rows.push({ term, value: String(n) });
  };
  const level = (term: string, value: number | null | undefined) => {
    if (value === undefined) return;
    const shown = value === null ? t("Tidak diubah") : value > 0 ? formatNumber(value, units.digits) : t("Dihapus");
    rows.push({ term, value: shown });
  };
  count(t("Posisi"), positions);
  count(t("Order menunggu"), orders);
  if (preview.bulk_action && preview.steps) {
    const names = stepTickets(preview.steps).map((ticket) => {
      const entry = preview.entries?.find((one) => one.ticket === ticket);
      return entry ? clearedText(entry, preview.bulk_action) : `#${ticket}`;
    });
    rows.push({ term: "Ticket", value: listText(names), below: true });
  }
  level("Stop loss", preview.new_sl);
  level("Take profit", preview.new_tp);
  if (scope?.order_types) rows.push({ term: t("Jenis order"), value: scope.order_types.map(typeName).join(", ") });
  if (isNumber(preview.result_at_sl)) rows.push(result(t("Hasil jika kena SL"), preview.result_at_sl, units));
  if (isNumber(preview.result_at_tp)) rows.push(result(t("Hasil jika kena TP"), preview.result_at_tp, units));
  count(t("Dilewati, bukan milik asisten"), left_out);
  if (isNumber(preview.closed_result)) rows.push(result(t("Sudah ditutup sebelumnya"), preview.closed_result, units));
  if (isNumber(estimated_result)) rows.push(resultNow(estimated_result, units));
  rows.push(...commissionFigure(preview, units));
  return rows;
}
