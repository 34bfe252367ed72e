/*
 * Turns the finished record of one month into a statement page: headline and lede, the month's
 * summary, amounts in other currencies, profit per day, closed trades and results per symbol.
 * `month_row` steers much of it: when it is null the month had no transactions, and the headline,
 * the lede, the summary and the currency table each have their own way to say so or stay silent.
 * The currency table and the symbol table share `convertedColumns`, so a rate that is unknown
 * drops its column from both.
 */
import { whyOtherTotal } from "../../shared/other-total.ts";
import { ct } from "../text/ct.ts";
import { NO_RUPIAH_RATE } from "../text/passages.ts";
import { whyOtherDays } from "./charged-apart.ts";
import { moneyFigures } from "./money-figures.ts";
import { vbars } from "./page/bars.ts";
import { type Columns, empty, figs, result, section, tableOr } from "./page/blocks.ts";
import { equalsSentence, otherCurrencies } from "./page/currency.ts";
import { fmt, longDate, movement, pct, sentences, signed, signOf, winRate } from "./page/format.ts";
import { type Content, type Html, html } from "./page/html.ts";
import { page } from "./page/page.ts";
import { gainsAndLosses, periodBar, returnNote, withoutFlows } from "./period-bar.ts";
import type { StatementReportData } from "./records.ts";

export function renderStatementHtml(data: StatementReportData): string {
  const { account, days, currency: cur } = data;
  const month = longDate(data.month);
  // The bar's short label is the day alone: a period of 2026-03-14 gives "14", while the long date
  // goes along as the full one.
  const bars = days.map((day) => periodBar(day, cur, day.period.slice(8), longDate(day.period)));
  return page({
    title: ct("Laporan bulanan {month} {account}", { month: data.month, account }),
    data,
    acct: ct("Laporan bulanan, akun {account}", { account }),
    headline: headline(data, month),
    lede: lede(data),
    warnings: data.warnings,
    body: [
      section("sum", ct("Ringkasan bulan"), ct("Waktu server MT5."), summary(data)),
      inOtherCurrencies(data),
      section(
        "day",
        ct("Profit per hari"),
        sentences(
          days.length > 0 && ct("{gains} hari untung, {losses} hari rugi.", gainsAndLosses(days)),
          whyOtherDays(data),
        ),
        vbars(bars, ct("Profit per hari, {month}", { month })) ?? empty(ct("Tidak ada transaksi bulan ini.")),
      ),
      section("trd", ct("Trade"), ct("Trade yang ditutup bulan ini."), trades(data)),
      section("sym", ct("Per simbol"), whyOtherTotal(data.month_row?.profit ?? 0, data.by_symbol), bySymbol(data)),
      html`<p class="print-row"><button class="theme" id="print" type="button">${ct("Cetak atau simpan PDF")}</button></p>`,
    ],
  });
}

/**
 * Profit may be called the balance's own move only when no money was paid in or out. With 1000 at
 * the start, a deposit of 500 and a profit of 100, the balance ends at 1600, so "up 100" would be
 * false and the trading result is named instead.
 */
function headline({ month_row: row, currency: cur }: StatementReportData, month: string): string {
  if (!row) return ct("{month}: tidak ada transaksi", { month });
  return withoutFlows(row)
    ? ct("{month}: saldo {dir}{amount} {cur}", { month, ...movement(row.profit), cur })
    : ct("{month}: hasil trading {amount} {cur}", { month, amount: signed(row.profit), cur });
}

/**
 * Parts that don't apply are handed over as null or false and left out. The double negation turns
 * both a missing `open_now` and a count of 0 into false, so neither leaves a number among the
 * sentences.
 */
function lede({ month_row: row, open_now: open, fx, currency: cur }: StatementReportData): string {
  return sentences(
    row && equalsSentence(fx, row.profit, !withoutFlows(row)),
    row &&
      ct("Saldo dari {start} menjadi {end} {cur}, return {pct}.", {
        start: fmt(row.start_balance),
        end: fmt(row.end_balance),
        cur,
        pct: pct(row.return_pct),
      }),
    row && returnNote(row),
    !!open?.positions &&
      ct("Saat laporan dibuat masih ada {n} posisi terbuka dengan floating {floating} {cur}.", {
        n: open.positions,
        floating: signed(open.floating),
        cur,
      }),
  );
}

function summary(data: StatementReportData): Html {
  const row = data.month_row;
  // Without a row there are no balances to show, so a single figure says that there were no
  // transactions.
  if (!row) return figs([{ label: ct("Transaksi"), value: ct("tidak ada") }], "sum");
  const { amount, outcome } = moneyFigures(data);
  // Costs keep the sign they are recorded with, so a plain sum gives the total: a swap of -3 and a
  // commission of -7 with no fee make -10.
  const costs = { swap: signed(row.swap), commission: signed(row.commission), fee: signed(row.fee) };
  const list = [
    amount(ct("Saldo awal"), row.start_balance),
    amount(ct("Deposit"), row.deposits),
    amount(ct("Withdraw"), row.withdrawals),
    outcome(ct("Profit bersih"), row.profit),
    amount(ct("Saldo akhir"), row.end_balance),
    { label: "Return", value: pct(row.return_pct) },
    {
      label: ct("Biaya trading"),
      value: signed(row.swap + row.commission + row.fee),
      line: ct("swap {swap}, komisi {commission}, fee {fee}", costs),
    },
  ];
  return figs(list, "sum");
}

/**
 * The least that a row must carry for `convertedColumns`. The lines of the currency table and the
 * rows per symbol both fit it, each with more fields of their own.
 */
interface Amount {
  amount: number;
  /** Is written with its plus. */
  isChange?: boolean;
}

/**
 * The default rate of 1 writes the amount in the account's currency. Changes go through `signed`,
 * balances and payments through `fmt`.
 */
const written = ({ amount, isChange }: Amount, rate = 1): string => (isChange ? signed : fmt)(amount * rate);

/** For the currencies whose rates are known. */
function convertedColumns({ fx }: StatementReportData): Columns<Amount> {
  const { usd, idr } = otherCurrencies(fx);
  // An unknown rate leaves false in the column's place. A table accepts that, but code that counts
  // the columns must filter it out first.
  return [
    usd !== null && { head: "USD", cell: (row) => written(row, usd) },
    idr !== null && {
      head: ct("Rupiah"),
      // The sign has to stand before "Rp", so it is written apart and the number is made absolute:
      // -10 at a rate of 16000 becomes a minus, "Rp " and 160000 without decimals. `signOf` gets
      // the amount before conversion.
      cell: ({ amount, isChange = false }) => `${signOf(amount, 2, isChange)}Rp ${fmt(Math.abs(amount * idr), 0)}`,
    },
  ];
}

function inOtherCurrencies(data: StatementReportData): Content {
  const { month_row: row, open_now: open, fx } = data;
  // Filtered so that the length counts real columns. Two make three currencies together with the
  // account's own, and one makes two. With none the section would only repeat the summary, so it
  // is left out.
  const others = convertedColumns(data).filter((column) => column !== false);
  if (others.length === 0) return undefined;
  // Only the profit is a change and gets its plus. The equity line appears when the record has
  // `open_now`. Without a row the list stays empty and the table gives way to its text.
  const lines: (Amount & { label: string })[] = row
    ? [
        { label: ct("Saldo awal"), amount: row.start_balance },
        { label: ct("Deposit"), amount: row.deposits },
        { label: ct("Withdraw"), amount: row.withdrawals },
        { label: ct("Profit bersih"), amount: row.profit, isChange: true },
        { label: ct("Saldo akhir"), amount: row.end_balance },
        ...(open ? [{ label: ct("Equity saat laporan dibuat"), amount: open.equity }] : []),
      ]
    : [];
  const rate = { rate: fmt(fx.idr_per_usd, 0), source: fx.idr_source ?? "" };
  return section(
    "cur",
    ct(others.length === 2 ? "Dalam tiga mata uang" : "Dalam dua mata uang"),
    ct(
      fx.idr_per_usd ? "Rupiah dengan kurs 1 USD = Rp {rate} ({source}), kurs hari laporan dibuat." : NO_RUPIAH_RATE,
      rate,
    ),
    tableOr<(typeof lines)[number]>(
      ct("Tidak ada transaksi bulan ini."),
      lines,
      [{ head: "", cell: (line) => line.label }, { head: data.currency, cell: (line) => written(line) }, ...others],
      "money",
    ),
  );
}

/**
 * A month may have transactions and still no closed trade, so `winRate` can get a count of 0, and
 * best and worst can be null.
 */
function trades(data: StatementReportData): Html {
  const { count, wins, best, worst } = data.trades;
  const { change } = moneyFigures(data);
  const list = [
    { label: ct("Trade ditutup"), value: fmt(count, 0) },
    { label: "Win rate", value: winRate(wins, count) },
    change(ct("Trade terbaik"), best),
    change(ct("Trade terburuk"), worst),
  ];
  return figs(list, "trades");
}

function bySymbol(data: StatementReportData): Html {
  // Each group is kept whole and given `amount` and `isChange`, so that the shared currency
  // columns convert its net profit and write it with a plus.
  const rows = data.by_symbol.map((group) => ({ ...group, amount: group.net_profit, isChange: true }));
  return tableOr<(typeof rows)[number]>(
    ct("Tidak ada trade yang ditutup."),
    rows,
    [
      { head: ct("Simbol"), cell: (row) => row.group },
      { head: ct("Trade"), cell: (row) => fmt(row.trades, 0) },
      { head: "Win rate", cell: (row) => winRate(row.wins, row.trades) },
      { head: "Net profit", cell: (row) => result(row.net_profit) },
      ...convertedColumns(data),
    ],
    "sym",
  );
}
