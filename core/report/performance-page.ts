/*
 * Builds the whole performance report as one HTML text from rows per day, week or month and their
 * totals. The work is a generator: it makes the bars, the cumulative line and the table one after
 * another, yields between them, and puts the parts together with page at the end. The rows must
 * run from oldest to newest, because the first and last give the span and the last holds the
 * closing cumulative profit. An account without rows still gets a page, with a headline and an
 * empty note instead of the line chart. Text is translated before and after the yields, so the
 * language has to stay the same until the last step.
 */
import type { PerformanceBucket } from "../analysis/performance/buckets.ts";
import { daysBetween, type Period } from "../analysis/performance/days.ts";
import type { Steps } from "../analysis/steps.ts";
import { ct } from "../text/ct.ts";
import { vbars } from "./page/bars.ts";
import { type Columns, empty, folded, section, tableSteps } from "./page/blocks.ts";
import { equalsSentence } from "./page/currency.ts";
import { fmt, longDate, movement, pct, sentences, shortDate, signed, tone } from "./page/format.ts";
import type { Content } from "./page/html.ts";
import { area, type EndLabel, endLabels, line, lineChart } from "./page/lines.ts";
import { dot, legend, orShort, resultLegend, type Tip } from "./page/marks.ts";
import { page } from "./page/page.ts";
import { linear, valueScale } from "./page/scale.ts";
import { figureSections } from "./performance-figures.ts";
import { gainsAndLosses, periodBar } from "./period-bar.ts";
import type { PerformancePageData } from "./records.ts";

const PER = { daily: "per hari", weekly: "per minggu", monthly: "per bulan" } as const;

/**
 * Cuts the first four characters from the translated phrase, so "per hari" becomes "hari". A
 * translation must therefore begin with "per " as well.
 */
const periodLabel = (period: Period): string => ct(PER[period]).slice("per ".length);

/** In steps: by day, a long history has thousands of rows. */
export function* renderPerformanceHtml(data: PerformancePageData): Steps<string> {
  const { account, currency: cur, rows, warnings } = data;
  const unit = periodLabel(data.period);
  const barTitle = ct("Profit per {unit}", { unit });
  const axisDate = axisDates(rows);
  const bars = rows.map((row) => periodBar(row, cur, axisDate(row), row.period));
  yield;
  const barChart = vbars(bars, barTitle);
  yield;
  const cumulative = cumulativeLine(data, unit);
  // tableSteps yields steps of its own, which pass through to the caller; its return value is the
  // finished table.
  const allRows = yield* tableSteps(rows, columns(), "table");
  yield;
  // The lede and the note on the span are skipped without rows: the note reads the first and last
  // row and would fail.
  const text = page({
    title: ct("Laporan performa {account}", { account }),
    data,
    acct: ct("Laporan performa per {unit}, akun {account}", { unit, account }),
    headline: headline(data),
    lede: rows.length > 0 && lede(data),
    warnings,
    body: [
      section("cum", ct("Profit kumulatif"), rows.length > 0 && spanNote(data, unit), cumulative),
      section("bar", barTitle, barNote(data, unit), barChart, resultLegend(bars.map((bar) => bar.value))),
      figureSections(data),
      section("table", ct("Tabel angka"), "", folded(ct("Tampilkan semua baris"), allRows)),
    ],
  });
  // The caller writes this long text next: let other work run before that.
  yield;
  return text;
}

/**
 * With paid_since the amount is a trading result and carries its sign. Otherwise the sentence is
 * about the balance, and movement supplies a direction and an amount for it. The lede passes the
 * same condition to equalsSentence, so that its converted amounts treat the sign as this headline
 * does; change both together.
 */
function headline({ rows, overall, paid_since, currency: cur }: PerformancePageData): string {
  if (rows.length === 0) return ct("Belum ada transaksi di akun ini");
  const date = longDate(overall.first_deal);
  return paid_since
    ? ct("Hasil trading {amount} {cur} sejak {date}", { amount: signed(overall.net_profit), cur, date })
    : ct("Saldo {dir}{amount} {cur} sejak {date}", { ...movement(overall.net_profit), cur, date });
}

function lede({ overall, open, fx, paid_since, currency: cur }: PerformancePageData): string {
  return sentences(
    equalsSentence(fx, overall.net_profit, Boolean(paid_since)),
    ct("Return {pct} time-weighted dari {n} trade yang sudah ditutup.", {
      pct: pct(overall.time_weighted_return_pct),
      n: fmt(overall.closed_trades, 0),
    }),
    open.positions > 0 &&
      ct("{n} posisi masih terbuka dengan floating {floating} {cur}, belum termasuk di angka ini.", {
        n: open.positions,
        floating: signed(open.floating),
        cur,
      }),
  );
}

/**
 * Needs at least one row. For weeks the word for week goes before both dates, since each then
 * stands for a whole week.
 */
function spanNote({ rows, period }: PerformancePageData, unit: string): string {
  return ct("Dari {wk}{from} sampai {wk}{to}, per {unit}. Waktu server MT5.", {
    wk: period === "weekly" ? ct("minggu ") : "",
    from: longDate(rows[0].period),
    to: longDate(rows[rows.length - 1].period),
    unit,
  });
}

/**
 * A period with a profit of exactly 0 counts on neither side, so the two counts can add up to less
 * than the number of rows.
 */
function barNote({ rows, overall: { best_period: best } }: PerformancePageData, unit: string): string {
  const counts = ct("{gains} {unit} untung, {losses} {unit} rugi.", { ...gainsAndLosses(rows), unit });
  return (
    counts +
    (best ? ct(" Terbaik: {period} ({profit}).", { period: longDate(best.period), profit: signed(best.profit) }) : "")
  );
}

/** Over more than a year a day without its year would say nothing. */
function axisDates(rows: readonly PerformanceBucket[]): (row: PerformanceBucket) => string {
  // From 2025-01-01 to 2026-03-01 is 424 days, so the last label is made from "2026-03", which
  // keeps the year and drops the day. Up to 365 days the full period is used.
  const long = rows.length > 0 && daysBetween(rows[0].period, rows[rows.length - 1].period) > 365;
  return ({ period }) => shortDate(long ? period.slice(0, 7) : period);
}

/** Ends in what closing every open position now would add or take. */
function cumulativeLine({ rows, open, currency: cur }: PerformancePageData, unit: string): Content {
  if (rows.length === 0) return empty(ct("Belum ada transaksi."));
  const closed = rows[rows.length - 1].cumulative_profit;
  // Either false, when no position is open, or the tone of the floating result. It serves both as
  // the switch for the dashed part and as the class that colours it.
  const gap = open.positions > 0 && tone(open.floating);
  const ifClosed = closed + (gap ? open.floating : 0);
  // The value after closing everything belongs in the scale, or its dot could lie outside the
  // plot. With 1200 closed and −300 floating it is 900: the ticks run from 0 to 1500, which puts
  // 1200 at 20 percent from the top and 900 at 40.
  const scale = valueScale([...rows.map((row) => row.cumulative_profit), ifClosed]);
  // Rows are spaced evenly by position: five lie at 0, 25, 50, 75 and 100. A single row lies at
  // 50, because linear puts everything in the middle when both ends are one.
  const x = linear(0, rows.length - 1);
  const points = rows.map((row, i) => ({ x: x(i), y: scale.y(row.cumulative_profit), tip: tipOf(row, cur) }));
  const end = points[points.length - 1];
  // Has the x of the last point, so the dashed line runs straight up or down by the floating
  // result.
  const now = { x: end.x, y: scale.y(ifClosed) };
  // The zero level under the first and last point, which closes the area. The scale includes 0, so
  // this level is inside the plot even when every value is above or below it.
  const ground = [points[0], end].map(({ x }) => ({ x, y: scale.y(0) }));
  const axisDate = axisDates(rows);
  const ends: EndLabel[] = [{ point: end, name: ct("Sudah ditutup"), value: `${signed(closed)} ${cur}` }];
  if (gap)
    ends.push({
      point: now,
      name: orShort(ct("Jika semua posisi ditutup sekarang"), ct("Jika ditutup sekarang")),
      value: `≈ ${signed(ifClosed)} ${cur}`,
    });
  return [
    lineChart({
      label: ct("Profit kumulatif per {unit}", { unit }),
      hint: ct("Geser atau pakai panah kiri dan kanan untuk membaca nilai"),
      scale,
      labels: rows.map((row, i) => ({ x: x(i), text: axisDate(row) })),
      shapes: [area(points, ground, "gain"), line(points, "gain"), gap && line([end, now], `dash ${gap}`)],
      marks: [gap && dot(now, `hollow ${gap}`), dot(end, "gain"), endLabels(...ends)],
      readings: points,
    }),
    legend(
      ["stroke gain", ct("Profit yang sudah ditutup")],
      gap && [`dash ${gap}`, ct("Floating posisi yang masih terbuka")],
    ),
  ];
}

/**
 * A title, then rows of label, value and an optional class for the colour key, in the order in
 * which the tooltip in reader.js takes them apart.
 */
const tipOf = (row: PerformanceBucket, cur: string): Tip => [
  row.period,
  [ct("profit kumulatif"), `${signed(row.cumulative_profit)} ${cur}`, "gain"],
  [ct("return kumulatif"), pct(row.cumulative_return_pct)],
  [ct("saldo akhir"), fmt(row.end_balance)],
];

/**
 * A function and not a constant, so that the heads are translated when a report is made and not
 * once when the module loads.
 */
const columns = (): Columns<PerformanceBucket> => [
  { head: ct("Periode"), cell: (row) => row.period },
  { head: ct("Saldo awal"), cell: (row) => fmt(row.start_balance) },
  { head: ct("Deposit"), cell: (row) => fmt(row.deposits) },
  { head: ct("Withdraw"), cell: (row) => fmt(row.withdrawals) },
  { head: "Profit", cell: (row) => signed(row.profit) },
  { head: "Return", cell: (row) => pct(row.return_pct) },
  { head: ct("Saldo akhir"), cell: (row) => fmt(row.end_balance) },
  { head: ct("Profit kumulatif"), cell: (row) => signed(row.cumulative_profit) },
  { head: ct("Return kumulatif"), cell: (row) => pct(row.cumulative_return_pct) },
  { head: ct("Trade"), cell: (row) => row.closed_trades },
  { head: ct("Menang"), cell: (row) => row.wins },
  { head: "Swap", cell: (row) => signed(row.swap) },
  { head: ct("Komisi"), cell: (row) => signed(row.commission) },
  { head: "Fee", cell: (row) => signed(row.fee) },
];
