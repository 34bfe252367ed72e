/*
 * Turns one week's finished review into the HTML of the weekly report page. The numbers come
 * ready-made from the data; the helpers here choose the wording, shape rows and shift clocks,
 * while the page modules do the drawing. A week without deals has a null `summary`, so each helper
 * that reads it needs an answer for that case. The figures of `open_now` tell of the moment the
 * review was built, even on the page of a past week. Times are shown on the broker's clock, so
 * moments kept in UTC are shifted by the review's offset first.
 */
import { whyOtherTotal } from "../../shared/other-total.ts";
import { outsideAiOf } from "../../shared/outside-ai.ts";
import type { BreakdownGroup, Grouping } from "../analysis/performance/breakdown.ts";
import { DAY, dayKey, startOfDay } from "../analysis/performance/days.ts";
import { isoFromUnix } from "../broker/server-time.ts";
import { APP_ALERT, type StoredEvent } from "../store/events.ts";
import { ct } from "../text/ct.ts";
import { whyOtherDays } from "./charged-apart.ts";
import { groupItems } from "./groups.ts";
import { happened } from "./happened.ts";
import { moneyFigures } from "./money-figures.ts";
import { type Bar, hbars, vbars } from "./page/bars.ts";
import { figs, notes, notShown, result, section, subHeading, tableOr } from "./page/blocks.ts";
import { equalsSentence } from "./page/currency.ts";
import { fmt, joined, longDate, lots, minutes, movement, pct, sentences, shortDate, signed } from "./page/format.ts";
import { type Html, html } from "./page/html.ts";
import { resultLegend } from "./page/marks.ts";
import { page } from "./page/page.ts";
import { periodBar, returnNote, withoutFlows } from "./period-bar.ts";
import type { WeeklyReportData } from "./records.ts";
import { pageWarning } from "./warnings.ts";
import type { WeeklyReview } from "./weekly-review.ts";

/**
 * Monday comes first because the index is also the number of days added to the week's start;
 * another order would put names on the wrong dates.
 */
const DAY_NAMES = ["Sen", "Sel", "Rab", "Kam", "Jum", "Sab", "Min"] as const;

export function renderWeeklyHtml(data: WeeklyReportData): string {
  const { account, review } = data;
  // Seven keys of the form 2025-03-03 to 2025-03-09, made from the calendar and not from
  // `review.days`, so that days without deals keep their place in the chart.
  const dates = DAY_NAMES.map((_, i) => dayKey(startOfDay(review.week.from) + i * DAY));
  // The label takes the day of the month from the key: 2025-03-03 gives "Sen 03".
  const bars = dates.map((date, i) => dayBar(review, date, `${ct(DAY_NAMES[i])} ${date.slice(8)}`));
  // The year in the account line is that of the Monday, so a week from 2024-12-30 to 2025-01-05
  // goes under 2024.
  return page({
    title: ct("Ulasan mingguan {account}", { account }),
    data,
    acct: ct("Ulasan mingguan {year}, akun {account}", { year: dates[0].slice(0, 4), account }),
    headline: `${ct("Minggu ")}${span(dates[0], dates[6])}: ${verdict(review)}`,
    lede: lede(data),
    warnings: review.why?.map(pageWarning),
    body: [
      section(
        "day",
        ct("Per hari"),
        sentences(ct("Senin sampai Minggu, waktu server MT5."), whyOtherDays(review)),
        vbars(bars, ct("Profit per hari dalam minggu ini")),
        resultLegend(bars.map((bar) => bar.value)),
      ),
      section("sum", ct("Ringkasan"), "", keyFigures(data)),
      section(
        "src",
        ct("Dari mana hasilnya"),
        sentences(
          ct("Net profit trade yang ditutup minggu ini. Sesi menurut jam posisi dibuka."),
          whyOtherTotal(review.summary?.profit ?? 0, review.by_symbol),
        ),
        sources(data),
      ),
      section("best", ct("Trade terbaik dan terburuk"), ct("Waktu server MT5."), extremeTrades(review)),
      section("jour", ct("Catatan jurnal"), ct("Waktu server MT5."), journal(data), notShown(review.not_shown.journal)),
      section(
        "evt",
        ct("Alert dan stop otomatis"),
        sentences(
          ct("Waktu server MT5."),
          review.alerts_and_auto_stops.some(({ kind }) => kind === APP_ALERT) &&
            ct("Jam di dalam teks alert adalah jam komputer."),
          ct("Stop yang digeser EA selagi ZUV tertutup atau terputus dari MT5 tidak tercatat."),
        ),
        events(data),
        notShown(review.not_shown.events),
      ),
    ],
  });
}

/**
 * The amount is the week's profit either way. Only where `withoutFlows` holds is it told as a
 * movement of the balance; otherwise it is called the trading result.
 */
function verdict({ summary, currency: cur }: WeeklyReview): string {
  if (!summary) return ct("belum ada transaksi");
  return withoutFlows(summary)
    ? ct("saldo {dir}{amount} {cur}", { ...movement(summary.profit), cur })
    : ct("hasil trading {amount} {cur}", { amount: signed(summary.profit), cur });
}

/**
 * Names the month once if both days share it: 2025-03-03 and 2025-03-09 begin with "3–", while
 * 2025-03-31 and 2025-04-06 are both written out. `Number` drops the leading zero of the day.
 */
function span(monday: string, sunday: string): string {
  const end = longDate(sunday, false);
  const oneMonth = monday.slice(0, 7) === sunday.slice(0, 7);
  return oneMonth ? `${Number(monday.slice(8))}–${end}` : `${longDate(monday, false)} – ${end}`;
}

/**
 * Without a summary the first three parts fall away, and what is left is whether the week still
 * runs and what is open now. The wins include trades that ended at exactly 0, hence "tanpa rugi"
 * and not a word for profit.
 */
function lede({ review: { summary, week, open_now: open }, fx, currency: cur }: WeeklyReportData): string {
  return sentences(
    summary && equalsSentence(fx, summary.profit, !withoutFlows(summary)),
    summary &&
      ct("{pct} minggu ini, {wins} dari {n} trade ditutup tanpa rugi.", {
        pct: pct(summary.return_pct),
        wins: fmt(summary.wins, 0),
        n: fmt(summary.closed_trades, 0),
      }),
    summary && returnNote(summary),
    week.in_progress && ct("Minggu masih berjalan."),
    open.positions > 0 &&
      ct("Sekarang {n} posisi terbuka, floating {floating} {cur}.", {
        n: open.positions,
        floating: signed(open.floating),
        cur,
      }),
  );
}

/**
 * `days` has no row for a day without deals. Such a day gets a bar of value 0 that says so, which
 * keeps the chart at seven bars.
 */
function dayBar({ days, currency }: WeeklyReview, date: string, label: string): Bar {
  const row = days.find(({ period }) => period === date);
  if (row) return periodBar(row, currency, label, longDate(date));
  const none = ct("tidak ada transaksi");
  return { label, value: 0, aria: `${date}: ${none}`, tip: [longDate(date), [none, "0"]] };
}

function keyFigures(data: WeeklyReportData): Html {
  // `end_balance` is read from the review and not from `summary`: in a week without deals it is
  // still known from the latest earlier week that had some. It is null only if there is no such
  // week either.
  const { summary, end_balance, closed_trades, open_now } = data.review;
  const { amount, change, outcome } = moneyFigures(data);
  // A missing summary is passed on as null, not as 0, so an empty week stays distinct from one
  // whose profit came to 0. The count of closed trades is a real 0 then.
  const list = [
    outcome(ct("Profit minggu ini"), summary?.profit ?? null),
    { label: ct("Return minggu ini"), value: pct(summary?.return_pct) },
    { label: ct("Trade ditutup"), value: fmt(closed_trades, 0) },
    amount(ct("Deposit"), summary?.deposits ?? null),
    amount(ct("Withdraw"), summary?.withdrawals ?? null),
    amount(ct("Saldo akhir minggu"), end_balance),
    change(ct("Floating sekarang"), open_now.floating),
    amount(ct("Equity sekarang"), open_now.equity),
  ];
  return figs(list, "summary");
}

function sources({ review, currency }: WeeklyReportData): Html {
  // The net profits of all three groupings together. Each chart gets the same list, so that its
  // bars can share one scale: with +300 for a symbol and -120 for a session, both columns know of
  // both values.
  const range = [...review.by_symbol, ...review.by_side, ...review.by_session].map((group) => group.net_profit);
  const column = (title: string, by: Grouping, groups: readonly BreakdownGroup[]) => {
    // The server's offset goes along because sessions are kept by the broker's clock but told in
    // WIB.
    const items = groupItems(by, groups, currency, { zone: "WIB", serverOffset: review.server_utc_offset_hours });
    return html`<div class="stack" id="by-${by}">${subHeading(title)}${hbars(items, title, ct("Belum ada trade yang ditutup."), range)}</div>`;
  };
  return html`<div class="split">${[
    column(ct("Per simbol"), "symbol", review.by_symbol),
    column(ct("Per arah"), "side", review.by_side),
    column(ct("Per sesi"), "session", review.by_session),
  ]}</div>`;
}

/** Without the year. The month is a word: of 12-01 every reader makes another day. */
const dayMinute = (iso: string): string => `${shortDate(iso.slice(0, 10))} ${iso.slice(11, 16)}`;

/** Of a moment in UTC, on the clock that the trades' times are on: a note stands beside the trade that it is about. */
const serverMinute = (utc: string, offsetHours: number): string =>
  dayMinute(new Date(Date.parse(utc) + offsetHours * 3_600_000).toISOString());

/** An expert tells late what it did while this program was closed, but with its time. */
const eventMinute = ({ data, received_at }: StoredEvent, offsetHours: number): string =>
  typeof data.time === "number" ? dayMinute(isoFromUnix(data.time)) : serverMinute(received_at, offsetHours);

function extremeTrades({ best_trades: best, worst_trades: worst }: WeeklyReview): Html {
  // The review has already sorted and cut both lists: at most three each, the best from the
  // highest down, the worst from the lowest up. They split at 0, so no trade stands in both.
  const rows = [
    ...best.map((trade) => ({ ...trade, rank: ct("Terbaik") })),
    ...worst.map((trade) => ({ ...trade, rank: ct("Terburuk") })),
  ];
  return tableOr(
    ct("Belum ada trade yang ditutup minggu ini."),
    rows,
    [
      { head: "", cell: (row) => row.rank },
      { head: ct("Simbol"), cell: (row) => row.symbol, kind: "word" },
      { head: ct("Arah"), cell: (row) => row.side, kind: "word" },
      { head: ct("Lot"), cell: (row) => lots(row.volume) },
      { head: ct("Hasil"), cell: (row) => result(row.result) },
      { head: ct("Dibuka"), cell: (row) => dayMinute(row.opened) },
      { head: ct("Ditutup"), cell: (row) => dayMinute(row.closed) },
      { head: ct("Ditahan"), cell: (row) => minutes(row.held_minutes) },
    ],
    "trades",
  );
}

function journal({ review }: WeeklyReportData): Html {
  // `at` is in UTC: with an offset of 3, a note of 22:30 on the 5th is shown at 01:30 on the 6th.
  // Notes by the user, or with no author stored, carry no author; one by an AI without a known
  // outside name is marked "AI". The `!!` turns an empty author or ticket into a plain false, like
  // the other parts that don't apply.
  const items = review.journal.map(({ note, at, symbol, ticket, tags, created_by, mode }) => ({
    text: note,
    about: joined(
      ", ",
      serverMinute(at, review.server_utc_offset_hours),
      !!created_by && created_by !== "user" && (outsideAiOf(created_by) ?? "AI"),
      mode === "DRY_RUN" && ct("Simulasi"),
      symbol,
      !!ticket && ct("tiket {ticket}", { ticket }),
      tags.map((tag) => `#${tag}`).join(" "),
    ),
  }));
  return notes(
    items,
    sentences(
      ct('Belum ada catatan minggu ini. Untuk menambah, minta asisten: "catat di jurnal: ...".'),
      ct("Anda juga bisa menulisnya sendiri di layar Jurnal."),
    ),
    "journal",
  );
}

function events({ review }: WeeklyReportData): Html {
  // An event that brings its own time is shown at that time, already on the broker's clock;
  // otherwise its arrival is converted from UTC.
  const items = review.alerts_and_auto_stops.map((event) => {
    const { what, on } = happened(event, review.currency);
    return { text: what, about: joined(", ", eventMinute(event, review.server_utc_offset_hours), on) };
  });
  return notes(items, ct("Tidak ada alert yang menyala atau stop yang digeser EA yang tercatat minggu ini."), "events");
}
