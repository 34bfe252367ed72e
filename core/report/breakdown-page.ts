/*
 * Draws the breakdown page, which shows what groups of closed trades earned by symbol, side,
 * session, weekday, hour or magic. Each tab gets its own rendering, and where the clock matters
 * each time zone gets one too; the choosers and `views` share the same choices. `each` builds a
 * `View` for every such rendering and hands it to the headline, notes, bars, figures and table, so
 * that they agree on order and names. The best times and the totals don't depend on the tab: they
 * come from `rankTimes` and from the symbol groups.
 */
import type { BreakdownGroup, Grouping } from "../analysis/performance/breakdown.ts";
import { sum } from "../analysis/sum.ts";
import { ct } from "../text/ct.ts";
import type { CorePhrase } from "../text/en/index.ts";
import { bestFirst, rankTimes } from "./best-times.ts";
import { type Clock, groupItems, groupName, hourLabel, localHour, sortGroups, type Zone } from "./groups.ts";
import { moneyFigures } from "./money-figures.ts";
import { hbars } from "./page/bars.ts";
import { type Choice, chooser, figs, result, section, subHeading, table, tableOr, views } from "./page/blocks.ts";
import { conv, convSentence } from "./page/currency.ts";
import { fmt, joined, longDate, minutes, NONE, signed, winRate } from "./page/format.ts";
import type { Content } from "./page/html.ts";
import { resultLegend } from "./page/marks.ts";
import { page } from "./page/page.ts";
import type { BreakdownReportData } from "./records.ts";

export const BREAKDOWN_TABS = ["symbol", "side", "session", "weekday", "hour", "magic"] as const;

/**
 * Used both for the chooser and for the views it belongs to, so that their name and values can't
 * drift apart.
 */
const ZONE: Choice<Zone> = { name: "zone", values: ["WIB", "WITA", "WIT"], first: "WIB" };

/**
 * `magic` is missing because `tabName` gives that word as it is, without `ct`. A new grouping
 * needs an entry here, or `tabName` no longer compiles.
 */
const TAB_NAMES = { symbol: "Simbol", side: "Arah", session: "Sesi", weekday: "Hari", hour: "Jam" } as const;
const tabName = (by: Grouping): string => (by === "magic" ? "Magic" : ct(TAB_NAMES[by]));

const NOTES: Record<Grouping, CorePhrase> = {
  symbol: "Net profit trade yang sudah ditutup, per simbol.",
  side: "BUY dibanding SELL.",
  session: "Menurut sesi pasar saat posisi dibuka.",
  weekday: "Menurut hari posisi dibuka, waktu server MT5.",
  hour: "Menurut jam posisi dibuka.",
  magic:
    "0 berarti tanpa nomor, seperti posisi yang dibuka manual di MT5. Posisi dari ZUV memakai nomor yang sama, baik Anda maupun AI yang membukanya.",
};

/** One grouping on one clock. */
interface View {
  by: Grouping;
  clock: Clock;
  /**
   * Already in the order for display, which depends on the clock as well as on the grouping.
   * Whoever needs another order sorts a copy.
   */
  groups: readonly BreakdownGroup[];
  /**
   * Bound to this view's grouping and clock, so it can be taken out of the view and passed on as a
   * table cell.
   */
  nameOf(group: BreakdownGroup): string;
}

export function renderBreakdownHtml(data: BreakdownReportData): string {
  const { account, symbol, sets, currency, server_utc_offset_hours: serverOffset } = data;
  // The grouping that was asked for is the tab shown first.
  const tabs: Choice<Grouping> = { name: "by", values: BREAKDOWN_TABS, first: data.by };
  // The broker's hours fall on full local hours only with a whole offset; 5.5 would put each of
  // them across two. Without that, the page has no zone chooser and no versions by zone.
  const zoned = Number.isInteger(serverOffset);
  // `differs` spares three equal copies where the zone changes nothing. The single copy still
  // needs a clock, and gets WIB.
  const byZone = (show: (clock: Clock) => Content, differs = true) =>
    zoned && differs ? views(ZONE, (zone) => show({ zone, serverOffset })) : show({ zone: "WIB", serverOffset });
  // With a whole offset this calls `show` for ten views: one each for symbol, side, weekday and
  // magic, and three each for session and hour. Otherwise there are six, one per tab.
  const each = (show: (view: View) => Content) =>
    views(tabs, (by) =>
      byZone(
        (clock) =>
          show({
            by,
            clock,
            groups: sortGroups(by, sets[by], clock),
            nameOf: ({ group }) => groupName(by, group, clock),
          }),
        by === "hour" || by === "session",
      ),
    );
  const netTitle = (by: Grouping) => ct("Net profit per {group}", { group: tabName(by).toLowerCase() });
  // Sessions are defined in UTC, so their zone can be named whatever the broker's offset is. Hours
  // are the broker's, and get a zone only when they can be converted.
  const netNote = ({ by, clock }: View) =>
    ct(NOTES[by]) +
    (by === "session" || (by === "hour" && zoned) ? ct(" Zona waktu: {zone}.", { zone: clock.zone }) : "");
  // Ranked once for the whole page: a zone changes how an hour is written, not what it earned.
  const times = rankTimes(sets);
  // Stays empty at a minimum of 1, when no group is left out.
  const min = times.minimum > 1 ? ct(", hanya kelompok dengan minimal {n} trade", { n: times.minimum }) : "";
  return page({
    title: ct("Rincian performa {account}", { account }),
    data,
    acct: ct("Rincian performa{symbol}, akun {account}", { symbol: symbol ? ` ${symbol}` : "", account }),
    headline: each((view) => headline(view, data)),
    lede: lede(data),
    warnings: data.warnings,
    body: [
      section(
        "best",
        ct("Waktu trading terbaik"),
        [
          zoned && chooser(ZONE, "zones", ct("Zona waktu"), (zone) => zone),
          ct("Terbaik menurut net profit{min}. Jam dan sesi menurut saat posisi dibuka.", { min }) +
            ct(" Trade sebelum pergantian terakhir waktu musim panas di jam broker bisa meleset satu jam."),
        ],
        byZone((clock) => bestFigures(times, currency, clock)),
        times.hours.length > 0 && bestHours(times.hours, serverOffset),
      ),
      chooser(tabs, "tabs", ct("Kelompokkan menurut"), tabName),
      section(
        "net",
        views(tabs, netTitle),
        each(netNote),
        each(({ by, groups, clock }) => [
          hbars(groupItems(by, groups, currency, clock), netTitle(by), ct("Belum ada trade yang ditutup.")),
          resultLegend(groups.map((group) => group.net_profit)),
        ]),
      ),
      section(
        "sum",
        ct("Ringkasan"),
        "",
        each((view) => summary(view, data)),
      ),
      section("tab", ct("Tabel angka"), "", each(groupTable)),
    ],
  });
}

/** Every grouping holds every trade, so any of them gives the totals. */
function totals({ sets: { symbol: groups } }: BreakdownReportData) {
  const trades = sum(groups, (group) => group.trades);
  const wins = sum(groups, (group) => group.wins);
  // The rate comes from the summed wins and trades. Averaging the groups' own rates would give one
  // trade in a small group the weight of many in a large one.
  return { trades, rate: winRate(wins, trades), net: sum(groups, (group) => group.net_profit) };
}

/**
 * Tells one of four things: no trades, no group with a gain, a best group that earned more than
 * everything together, or the best group's part of the total.
 */
function headline({ groups, nameOf }: View, data: BreakdownReportData): string {
  if (groups.length === 0) return ct("Belum ada trade yang ditutup");
  const ranked = bestFirst(groups);
  // There is at least one group here, so both ends exist; with a single group they are the same
  // one.
  const [top, low, cur] = [ranked[0], ranked[ranked.length - 1], data.currency];
  // The best group comes first, so if it has no gain, none has.
  if (top.net_profit <= 0) {
    return ct("Semua kelompok rugi; terburuk {name} {profit} {cur}", {
      name: nameOf(low),
      profit: signed(low.net_profit),
      cur,
    });
  }
  const { net } = totals(data);
  // A gain is a part of the whole only if that isn't smaller.
  if (net < top.net_profit) {
    // Groups of 90 and -40 make 50 together, and "90 of 50" would make no sense. Both amounts
    // carry their sign, as the total may even be a loss.
    const [part, total] = [signed(top.net_profit), signed(net)];
    return ct("{name} paling untung, {part} {cur}; semuanya {total} {cur}", { name: nameOf(top), part, total, cur });
  }
  // Here the total is at least the top group's gain and so above zero: 90 and 10 read as 90 of
  // 100. Neither needs a sign.
  const [part, total] = [fmt(top.net_profit), fmt(net)];
  return ct("{name} menyumbang {part} dari {total} {cur}", { name: nameOf(top), part, total, cur });
}

function lede(data: BreakdownReportData): string {
  const { trades, rate, net } = totals(data);
  // Returns before the dates of the first and last trade are formatted, since without trades there
  // is no period to tell.
  if (trades === 0) return ct("Belum ada trade yang ditutup.");
  const period = ct("Trade yang ditutup dari {from} sampai {to}{days}.", {
    from: longDate(data.first_trade),
    to: longDate(data.last_trade),
    days: data.days > 0 ? ct(" ({n} hari terakhir)", { n: data.days }) : "",
  });
  // The parts are joined without a separator, so each added phrase brings its own leading space. A
  // translation has to keep it.
  return (
    ct("{period} {n} trade, win rate {rate}.", { period, n: fmt(trades, 0), rate }) +
    convSentence(data.fx, net, (amount) => ct(" Net profit setara {amount}.", { amount }), true) +
    ct(" Semua biaya trade dihitung saat ditutup, jadi totalnya bisa berbeda dari profit di laporan performa.")
  );
}

function bestFigures({ session, hours, worstHour, weekday }: ReturnType<typeof rankTimes>, cur: string, clock: Clock) {
  const figure = (label: CorePhrase, by: Grouping, best: BreakdownGroup | undefined) => {
    // A missing time keeps its place with a label and a placeholder, so the row has four figures
    // even without trades.
    if (!best) return { label: ct(label), value: NONE };
    const facts = {
      profit: signed(best.net_profit),
      cur,
      n: fmt(best.trades, 0),
      rate: winRate(best.wins, best.trades),
    };
    // A name like "Late (21-24 UTC)" is cut before its bracket, which stays with the second part.
    // A name without one leaves `unit` undefined.
    const name = by === "hour" ? hourLabel(best.group, clock) : groupName(by, best.group, clock);
    // A session's hours are an addition to its name.
    const [value, unit] = name.split(/ (?=\()/);
    return { label: ct(label), value, unit, line: ct("{profit} {cur}, {n} trade, win rate {rate}", facts) };
  };
  // The last-ranked hour may still have earned something, and is then called the weakest instead
  // of the worst.
  return figs([
    figure("Sesi terbaik", "session", session),
    figure("Jam terbaik", "hour", hours.at(0)),
    figure(worstHour && worstHour.net_profit >= 0 ? "Jam paling lemah" : "Jam terburuk", "hour", worstHour),
    figure("Hari terbaik", "weekday", weekday),
  ]);
}

function bestHours(hours: readonly BreakdownGroup[], serverOffset: number): Content {
  // All three zones stand side by side as columns, so this table needs no version per zone.
  // Without a whole offset one column with the broker's hour replaces them.
  const clocks = Number.isInteger(serverOffset)
    ? ZONE.values.map((zone) => ({
        head: zone,
        cell: ({ group }: BreakdownGroup) => localHour(group, { zone, serverOffset }),
      }))
    : [{ head: ct("Jam (server)"), cell: ({ group }: BreakdownGroup) => group }];
  return [
    subHeading(ct("{n} jam terbaik", { n: hours.length })),
    table(
      hours,
      [
        ...clocks.map((column) => ({ ...column, kind: "word" as const })),
        { head: ct("Trade"), cell: (row) => fmt(row.trades, 0) },
        { head: "Win rate", cell: (row) => winRate(row.wins, row.trades) },
        { head: "Net profit", cell: (row) => result(row.net_profit) },
        { head: ct("Rata-rata"), cell: (row) => signed(row.average_profit) },
      ],
      "hours",
    ),
  ];
}

function summary({ groups, nameOf }: View, data: BreakdownReportData): Content {
  const { trades, rate, net } = totals(data);
  const ranked = bestFirst(groups);
  // Sorting a copy is stable: of groups with equally many trades, the one displayed first wins.
  const busiest = groups.toSorted((a, b) => b.trades - a.trades).at(0);
  // Without a group the line is left out as well, since there is nothing to name or convert.
  const extreme = (label: CorePhrase, group: BreakdownGroup | undefined) => ({
    label: ct(label),
    value: signed(group?.net_profit),
    line: group && joined(", ", nameOf(group), conv(data.fx, group.net_profit, true)),
  });
  // The net profit, trades and win rate are the same on every tab; the other three figures follow
  // the view's grouping. With one group, best and worst show the same result.
  return figs([
    moneyFigures(data).outcome("Net profit", net),
    { label: ct("Trade ditutup"), value: fmt(trades, 0) },
    { label: "Win rate", value: rate },
    extreme("Hasil terbaik", ranked.at(0)),
    extreme("Hasil terburuk", ranked.at(-1)),
    {
      label: ct("Paling sering"),
      value: busiest ? ct("{n} trade", { n: fmt(busiest.trades, 0) }) : NONE,
      line: busiest && nameOf(busiest),
    },
  ]);
}

/**
 * Rows keep the view's order, the same as in the bars. Profit factor and holding time can be null,
 * which is left to the formatters.
 */
const groupTable = ({ groups, nameOf }: View): Content =>
  tableOr(ct("Belum ada trade yang ditutup."), groups, [
    { head: ct("Kelompok"), cell: nameOf },
    { head: ct("Trade"), cell: (row) => fmt(row.trades, 0) },
    { head: ct("Menang"), cell: (row) => fmt(row.wins, 0) },
    { head: ct("Kalah"), cell: (row) => fmt(row.losses, 0) },
    { head: "Win rate", cell: (row) => winRate(row.wins, row.trades) },
    { head: "Net profit", cell: (row) => result(row.net_profit) },
    { head: ct("Rata-rata"), cell: (row) => signed(row.average_profit) },
    { head: "Profit factor", cell: (row) => fmt(row.profit_factor) },
    { head: ct("Rata-rata ditahan"), cell: (row) => minutes(row.average_hold_minutes) },
  ]);
