/*
 * Turns one finished risk record into the HTML of a page. The headline sets equity against
 * balance, the lede adds the converted amount, the open positions and the first stress test, and
 * five section builders then each take the whole record. Little is worked out here beyond the
 * percentage gap and the hours in the drawdown note. The code sorts nothing: it relies on the
 * record listing its stress tests nearest stop-out first and its positions worst floating first.
 */
import { timeframeSeconds } from "../../shared/timeframes.ts";
import { ct } from "../text/ct.ts";
import { equitySection } from "./equity-section.ts";
import { inBrackets, moneyFigures } from "./money-figures.ts";
import { type Columns, empty, figs, folded, result, section, table } from "./page/blocks.ts";
import { conv, convSentence } from "./page/currency.ts";
import { fmt, joined, lots, NONE, sentences, share, signed, timeText } from "./page/format.ts";
import type { Html } from "./page/html.ts";
import { page } from "./page/page.ts";
import type { RiskReportData } from "./records.ts";
import { stressSection, unknownMarginNote } from "./stress-section.ts";

const POSITIONS_SHOWN = 10;

export function renderRiskHtml(data: RiskReportData): string {
  const { account, now, currency: cur, fx } = data;
  // An empty list joins to an empty string, which is falsy, so no warning is added below.
  const symbols = data.equity.unvalued_symbols.join(", ");
  const unvalued = symbols
    ? [ct("Simbol tanpa data harga, tidak ikut dihitung di kurva equity: {symbols}.", { symbols })]
    : [];
  // The order of the builders in the body is the order of the sections on the page. The unvalued
  // symbols come after the record's own warnings.
  return page({
    title: ct("Laporan risiko {account}", { account }),
    data,
    acct: ct("Laporan risiko, akun {account}", { account }),
    headline: `Equity ${fmt(now.equity)} ${cur}, ${gapPhrase(now)}`,
    lede: sentences(
      convSentence(fx, now.equity, (amount) => ct("Equity setara {amount}.", { amount })),
      now.positions > 0 &&
        ct("{n} posisi terbuka, floating {floating} {cur}.", { n: now.positions, floating: signed(now.floating), cur }),
      data.stress.length > 0 && stopOutSentence(data),
    ),
    warnings: [...data.warnings, ...unvalued],
    body: [equitySection, drawdown, stressSection, stuck, recorded].map((part) => part(data)),
  });
}

function gapPhrase({ balance, equity }: RiskReportData["now"]): string {
  // Positive when equity is below balance: 1000 against 950 gives 5. A balance of zero or less
  // would make the division meaningless, so the gap then counts as 0.
  const gap = balance > 0 ? ((balance - equity) / balance) * 100 : 0;
  // With one decimal, a gap of 0.04 would be printed as 0.0%, so small gaps get words instead.
  // Exact equality and near equality are worded apart.
  if (Math.abs(gap) <= 0.05) return ct(balance === equity ? "sama dengan saldo" : "hampir sama dengan saldo");
  return ct(gap > 0 ? "{pct}% di bawah saldo" : "{pct}% di atas saldo", { pct: fmt(Math.abs(gap), 1) });
}

/**
 * Needs at least one stress test, because the first is unpacked without a check; the caller looks
 * at the length before calling. Only that first test is told in the lede, the rest are left to the
 * section.
 */
function stopOutSentence({ stress, digits }: RiskReportData): string {
  const [{ symbol, stop_out_price: price, stop_out_unknown: isUnknown }] = stress;
  // Asked before the price, because a null price is worded as "no stop-out in these scenarios",
  // which can't be said when the margin is unknown.
  if (isUnknown) return unknownMarginNote([symbol]);
  if (price === null)
    return ct("Uji tekanan {symbol}: akun tidak terkena stop-out di skenario yang dihitung.", { symbol });
  return ct("Perkiraan stop-out {symbol} di {price}, termasuk pending order yang ikut terisi.", {
    symbol,
    price: fmt(price, digits[symbol]),
  });
}

/**
 * Compares with null instead of testing for truth, so a time of 0 still counts as a time. A
 * missing time becomes false, which a figure takes as having no line.
 */
const when = (time: number | null): string | false => time !== null && timeText(time);

function drawdown(data: RiskReportData): Html {
  const { now, fx, balance_drawdown: ofBalance } = data;
  const { stats } = data.equity;
  const { amount } = moneyFigures(data);
  // The lowest equity carries "≈" because it comes from the estimated curve. For the balance
  // drawdown, `unit` stands after the spread, so the percentage in brackets replaces whatever unit
  // `amount` set.
  const list = [
    {
      label: ct("Drawdown equity terbesar"),
      value: fmt(stats.max_drawdown),
      unit: inBrackets(stats.max_drawdown_pct),
      line: joined(", ", when(stats.max_drawdown_time), conv(fx, stats.max_drawdown)),
    },
    { ...amount(ct("Drawdown saldo terbesar"), ofBalance.amount), unit: inBrackets(ofBalance.pct) },
    {
      label: ct("Equity terendah"),
      value: stats.min_equity === null ? NONE : `≈ ${fmt(stats.min_equity)}`,
      line: when(stats.min_equity_time),
    },
    { label: ct("Floating terdalam"), value: signed(stats.worst_floating), line: when(stats.worst_floating_time) },
    { label: ct("Lot terbuka terbanyak"), value: lots(stats.max_open_lots) },
    amount(ct("Equity sekarang"), now.equity),
    { label: ct("Margin level sekarang"), value: share(now.margin_level, 0) },
  ];
  // The hours are the length of one bar of the curve: a timeframe of 14400 seconds gives 4. The
  // second passage begins with its own space because it follows the first one directly.
  const note = [
    ct("Drawdown equity memasukkan floating; drawdown saldo hanya trade yang sudah ditutup."),
    ct(
      " Harga terburuk tiap simbol dihitung seolah terjadi bersamaan, jadi drawdown bisa tampak lebih dalam dari yang terjadi. Rugi sementara yang berlangsung hingga {n} jam, juga karena spread melebar, bisa terlewat, kecuali sempat terekam.",
      {
        n: timeframeSeconds(data.equity.timeframe) / 3600,
      },
    ),
  ];
  return section("dd", "Drawdown", note, figs(list, "dd"));
}

function stuck(data: RiskReportData): Html {
  const { positions, summary } = data.stuck;
  const { change } = moneyFigures(data);
  const list = [
    { label: ct("Posisi terbuka"), value: fmt(summary.open, 0), line: ct("{n} sedang rugi", { n: summary.losing }) },
    change(ct("Floating posisi rugi"), summary.floating_losing),
    change(ct("Swap pada posisi terbuka"), summary.swap_total),
    { label: ct("Lebih dari 7 hari"), value: fmt(summary.older_than_7_days, 0), unit: ct("posisi") },
    { label: ct("Posisi tertua"), value: fmt(summary.oldest_days, 1), unit: ct("hari") },
    { label: ct("Rata-rata umur"), value: fmt(summary.average_days, 1), unit: ct("hari") },
  ];
  const columns = positionColumns(data);
  // Twelve positions give a table of the first ten and a folded one with all twelve, not just the
  // other two. Ten or fewer need no fold, and with none the figures stand alone. The slice keeps
  // the worst rows only as long as the record is sorted that way.
  return section(
    "pos",
    ct("Posisi nyangkut"),
    ct("Posisi terbuka, diurutkan dari floating paling rugi."),
    figs(list, "stuck-sum"),
    positions.length > 0 && table(positions.slice(0, POSITIONS_SHOWN), columns, "stuck"),
    positions.length > POSITIONS_SHOWN && folded(ct("Tampilkan semua posisi"), table(positions, columns, "stuck-all")),
  );
}

/**
 * Both tables of positions share these columns. Decimals are looked up per row, since the rows may
 * be of different symbols. A magic of 0 is falsy and so reads "manual".
 */
const positionColumns = ({ digits }: RiskReportData): Columns<RiskReportData["stuck"]["positions"][number]> => [
  { head: ct("Tiket"), cell: (row) => row.ticket },
  { head: ct("Simbol"), cell: (row) => row.symbol, kind: "word" },
  { head: ct("Arah"), cell: (row) => row.type, kind: "word" },
  { head: ct("Lot"), cell: (row) => lots(row.volume) },
  { head: ct("Harga buka"), cell: (row) => fmt(row.price_open, digits[row.symbol]) },
  { head: ct("Harga sekarang"), cell: (row) => fmt(row.price_current, digits[row.symbol]) },
  { head: ct("Jarak"), cell: (row) => signed(row.distance, digits[row.symbol]) },
  { head: "Floating", cell: (row) => result(row.floating) },
  { head: "Swap", cell: (row) => signed(row.swap) },
  { head: ct("Umur"), cell: (row) => fmt(row.days_open, 1) + ct(" hr") },
  { head: "Magic", cell: (row) => row.magic || "manual" },
];

function recorded({ recorded: { count, first, min_equity, min_equity_time }, fx }: RiskReportData): Html {
  // Built before the count is looked at, so the formatters here must accept the nulls that the
  // record allows. With a count of 0 the list is dropped for the text below.
  const list = [
    { label: ct("Jumlah catatan"), value: fmt(count, 0), line: ct("sejak {time}", { time: timeText(first) }) },
    {
      label: ct("Equity terendah terekam"),
      value: fmt(min_equity),
      line: joined(", ", when(min_equity_time), conv(fx, min_equity)),
    },
  ];
  const none = ct(
    "Belum ada catatan. Perekaman berjalan otomatis selama server dan EA terhubung; catatan pertama muncul dalam 5 menit.",
  );
  const note = ct("Dicatat server tiap 5 menit saat EA terhubung. Angka ini pasti, bukan perkiraan.");
  return section("rec", ct("Equity terekam"), note, count > 0 ? figs(list, "rec") : empty(none));
}
