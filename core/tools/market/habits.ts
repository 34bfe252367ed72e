/*
 * Describes how a symbol has tended to behave: its change per calendar month, its movement per
 * trading session and its spread per hour. The monthly figures are built from daily candles over
 * many years, the other two from hourly candles of recent days. Those two share one reader that
 * also finds the server clock's distance from UTC, since candle times must be shifted before they
 * can be assigned to a session or an hour. The statistics are computed elsewhere; the code here
 * fetches, refuses too little data and shapes the answers.
 */
import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { round, roundOrNull } from "../../analysis/round.ts";
import { seasonality } from "../../analysis/seasonality.ts";
import { sessionStats, spreadByHour } from "../../analysis/session-stats.ts";
import type { Broker } from "../../broker/broker.ts";
import { isoFromUnix, serverUtcOffsetHours } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { readCandles } from "./read-candles.ts";

const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"] as const;

/** Enough for sixteen years of a market that never closes. */
const MOST_DAYS = 6000;
const FEWEST_DAYS = 30;

/** The hourly candles of the last days, and the hours that their clock is ahead of UTC. */
async function readHours(broker: Broker, symbol: string, days: number) {
  // Asks for 24 candles per day: 30 days make 720. A market open five days a week has about 120 in
  // a week, so these reach back some six weeks, not 30 calendar days. There is a single offset,
  // taken from the clock now, and it is used for all candles, including those from before a
  // seasonal clock change.
  const [candles, offset] = await Promise.all([
    readCandles(broker, symbol, "H1", days * 24),
    broker.getAccount().then(({ server_time }) => serverUtcOffsetHours(server_time)),
  ]);
  return { candles, offset };
}

/** What a symbol usually does: by month, by session, by hour. */
export const habitTools = [
  defineTool({
    name: "get_seasonality",
    title: "Seasonality (per month, over the years)",
    description:
      "How the symbol moved in each calendar month, from this broker's daily candles: the average change per month over the last full years, in how many of those years the month rose, and each year's months and total. The same figures as the app's Seasonality tab. Years the broker has no history for are simply missing; with fewer than 2 full years the averages say little. Past years, not a forecast.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: { symbol: symbolText, years: z.int().min(1).max(15).default(10).describe("How many full years to average") },
    async run({ symbol: text, years: wanted }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      // Turned from seconds into milliseconds for Date. The current year is thus the one on the
      // broker's clock, not on this machine's.
      const now = (await broker.getAccount()).server_time * 1000;
      // The first year is measured from the last close before it.
      const until = Date.UTC(new Date(now).getUTCFullYear() - wanted - 1, 11, 20) / 1000;
      // until is 20 December of the year before the first full one, as Date.UTC counts months from
      // 0. With 10 years wanted in 2025, the first full year is 2015 and until falls in December
      // 2014, leaving some trading days to supply the close that January 2015 is measured from.
      const days = await readCandles(broker, symbol, "D1", MOST_DAYS, until);
      // Beyond keeping out meaningless averages, this guarantees that bars is not empty, which
      // history_from relies on when it reads the first bar.
      if (days.length < FEWEST_DAYS) {
        throw refuse("short_history", {
          found: `${symbol}: only ${days.length} daily candles in the history; seasonality needs at least a few months`,
        });
      }
      const bars = days.map(({ time, open, close }) => ({ time: isoFromUnix(time), open, close }));
      const { years, average, rose, fullYears } = seasonality(bars, now, wanted);
      // of_years counts the full years that have a figure for the month, so rose_in_years can be
      // read against it. If ten years are full but one lacks March, March shows 9. The running
      // year is listed under years with its full flag, and a year that is not full stays out of
      // this count.
      return {
        symbol,
        full_years: fullYears,
        history_from: bars[0].time,
        months: MONTHS.map((month, m) => ({
          month,
          average_pct: roundOrNull(average[m]),
          rose_in_years: rose[m],
          of_years: years.filter(({ full, months }) => full && months[m] !== null).length,
        })),
        years: years.map(({ year, full, total, months }) => ({
          year,
          full,
          total_pct: round(total),
          months_pct: months.map((pct) => roundOrNull(pct)),
        })),
        ...(fullYears < 2 && {
          warning: `Only ${fullYears} full year(s) of daily history from this broker: the averages are not meaningful yet.`,
        }),
        note: "Percent change of each month from the last close before it. Past years, not a forecast.",
      };
    },
  }),

  defineTool({
    name: "get_session_stats",
    title: "Asia, London and New York session statistics",
    description:
      "How a symbol behaved in each trading session over the last days, from H1 candles: the average and largest range, how often the session closed above its open, the average move, and its share of the day's tick volume. Session hours in UTC: Asia 00 to 07, London 07 to 16, New York 12 to 21 (WIB is UTC+7). For choosing when to trade and how far a session usually runs.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: { symbol: symbolText, days: z.int().min(5).max(120).default(30) },
    async run({ symbol: text, days }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [{ candles, offset }, { digits }] = await Promise.all([
        readHours(broker, symbol, days),
        broker.getSymbolInfo(symbol),
      ]);
      // candles tells how many hours the statistics really rest on, which may be fewer than
      // days_asked suggests when the broker's history is short.
      return {
        symbol,
        days_asked: days,
        candles: candles.length,
        server_utc_offset_hours: offset,
        sessions: sessionStats(candles, offset, digits),
        note: "Ranges and moves are in price units of the symbol.",
      };
    },
  }),

  defineTool({
    name: "get_spread_history",
    title: "Spread by hour of the day",
    description:
      "The spread in points by hour of the day in WIB, averaged over the last days from the spread MT5 records on each H1 candle, with the largest value of each hour. Shows the hours to avoid (rollover, news) and when the spread is tightest. The recorded value is one reading per candle, not every tick.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    input: { symbol: symbolText, days: z.int().min(3).max(60).default(14) },
    async run({ symbol: text, days }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [{ candles, offset }, info] = await Promise.all([
        readHours(broker, symbol, days),
        broker.getSymbolInfo(symbol),
      ]);
      const hours = spreadByHour(candles, offset);
      // toSorted makes a copy, so by_hour below keeps the order in which spreadByHour returned the
      // hours.
      const tightestFirst = hours.toSorted((a, b) => a.avg_spread - b.avg_spread);
      /** Those that stand out from the other end: where every hour is the same, none does. */
      const apartFrom = (end: number, some: typeof hours) =>
        some
          .filter(({ avg_spread }) => avg_spread !== tightestFirst.at(end)?.avg_spread)
          .map(({ hour_wib }) => hour_wib);
      // Averages of 10, 10, 12 and 30 give the three lowest as tightest, since none equals 30, but
      // only 30 and 12 as widest, since 10 equals the tightest. With few hours, a middle one can
      // appear in both lists. If all are equal, both lists are empty.
      return {
        symbol,
        days_asked: days,
        spread_now: info.spread,
        tightest_hours_wib: apartFrom(-1, tightestFirst.slice(0, 3)),
        widest_hours_wib: apartFrom(0, tightestFirst.slice(-3).reverse()),
        by_hour: hours,
      };
    },
  }),
];
