import { remarks } from "../../shared/refusals/refusals.ts";
import { breakdownTrades } from "../analysis/performance/breakdown.ts";
import { type ClosedTrade, closedTradeSteps } from "../analysis/performance/closed-trades.ts";
import { DAY, dayKey, weekdayOf } from "../analysis/performance/days.ts";
import { performanceSteps } from "../analysis/performance/summary.ts";
import { round, roundOrNull } from "../analysis/round.ts";
import { isoFromUnix, serverUtcOffsetHours } from "../broker/server-time.ts";
import { toUsd } from "../broker/usd-rates.ts";
import { inTurns } from "../in-turns.ts";
import type { Runtime } from "../runtime.ts";
import { AI_CHANGE, APP_ALERT, type StoredEvent } from "../store/events.ts";
import type { JournalNote } from "../store/journal.ts";
import { daysDifferFromCloses } from "./charged-apart.ts";
import { pastOffset } from "./past-offset.ts";
import { shortHistory } from "./short-history.ts";

/** Shown; the rest is counted. */
const MAX_ROWS = 200;
const ALL = 1_000_000;
const EXTREMES = 3;

const isByAi = ({ created_by: by }: JournalNote): boolean => by !== null && by !== "user";

/** An alert may fire every minute. */
const isOfWindow = ({ kind }: StoredEvent): boolean => kind === APP_ALERT;

/** An alert of the window that an expert keeps a copy of rings in both: it has fired once. */
function firedOnce(events: readonly StoredEvent[]): StoredEvent[] {
  const copies = new Set(
    events.filter(({ data }) => data.copy !== undefined).map(({ data }) => `${data.symbol} ${data.copy}`),
  );
  return events.filter(({ kind, data }) => kind !== "alert" || !copies.has(`${data.symbol} ${data.id}`));
}

/** In their order. Where some must go, those that `isMinor` names go first: a week may have hundreds of them. */
function shown<Row>(rows: readonly Row[], isMinor: (row: Row) => boolean): Row[] {
  const kept = new Set(rows.toSorted((a, b) => Number(isMinor(a)) - Number(isMinor(b))).slice(0, MAX_ROWS));
  return rows.filter((row) => kept.has(row));
}

export type WeeklyReview = Awaited<ReturnType<typeof buildWeeklyReview>>;

/** Monday 00:00 of the week so many before that of `time`; both on the broker's clock. */
export function weekStart(time: number, weeksAgo: number): number {
  const sinceMonday = (weekdayOf(time) + 6) % 7;
  return (Math.floor(time / DAY) - sinceMonday - 7 * weeksAgo) * DAY;
}

function shownTrade({ symbol, side, volume, net, magic, open_time, close_time }: ClosedTrade) {
  return {
    symbol,
    side,
    volume,
    result: round(net),
    magic,
    opened: isoFromUnix(open_time),
    closed: isoFromUnix(close_time),
    held_minutes: Math.round((close_time - open_time) / 60),
  };
}

/** One trading week of the account in context: Monday to Monday on the broker's clock. */
export async function buildWeeklyReview(rt: Runtime, weeksAgo: number) {
  const { broker } = rt.account();
  const [{ currency, server_time, profit, equity, balance }, deals, positions] = await Promise.all([
    broker.getAccount(),
    broker.getHistory(0, true),
    broker.getPositions(),
  ]);
  const from = weekStart(server_time, weeksAgo);
  const to = from + 7 * DAY;
  const [firstDay, endDay] = [dayKey(from), dayKey(to)];
  const offset = pastOffset(rt.events, from, serverUtcOffsetHours(server_time));
  const inUtc = (time: number) => new Date((time - offset * 3600) * 1000);
  const inUsd = (amount: number) => roundOrNull(toUsd(amount, currency));

  const { part, warnings } = shortHistory(deals, balance);
  const weekly = await inTurns(performanceSteps(deals, "weekly", part));
  const daily = await inTurns(performanceSteps(deals, "daily", part));
  // A week without deals ends with what the one before it left.
  const latest = weekly.buckets.findLast(({ period }) => period <= firstDay);
  const summary = latest?.period === firstDay ? latest : null;
  const days = daily.buckets.filter(({ period }) => period >= firstDay && period < endDay);
  const trades = (await inTurns(closedTradeSteps(deals)))
    .filter(({ close_time }) => close_time >= from && close_time < to)
    .sort((a, b) => b.net - a.net);

  const notes = rt.journal.list({ since: inUtc(from), until: inUtc(to), limit: ALL });
  const events = firedOnce(
    rt.events.recent({ notKind: ["deal", AI_CHANGE], sinceUnix: from, untilUnix: to, limit: ALL }),
  );

  return {
    week: { from: isoFromUnix(from), to: isoFromUnix(to), in_progress: server_time < to },
    server_utc_offset_hours: offset,
    currency,
    ...remarks("warnings", warnings),
    summary,
    end_balance: latest?.end_balance ?? null,
    summary_usd: summary && { profit: inUsd(summary.profit), end_balance: inUsd(summary.end_balance) },
    days,
    days_differ_from_closes: daysDifferFromCloses(days, trades),
    closed_trades: trades.length,
    by_symbol: breakdownTrades(trades, "symbol", offset),
    by_side: breakdownTrades(trades, "side", offset),
    by_session: breakdownTrades(trades, "session", offset),
    // Of a bad week even the smallest loss is no best trade. One that ended at 0 counts as won, as everywhere.
    best_trades: trades
      .filter(({ net }) => net >= 0)
      .slice(0, EXTREMES)
      .map(shownTrade),
    worst_trades: trades
      .filter(({ net }) => net < 0)
      .slice(-EXTREMES)
      .reverse()
      .map(shownTrade),
    journal: shown(notes, isByAi),
    alerts_and_auto_stops: shown(events, isOfWindow),
    not_shown: { journal: Math.max(0, notes.length - MAX_ROWS), events: Math.max(0, events.length - MAX_ROWS) },
    open_now: { positions: positions.length, floating: round(profit), equity },
  };
}
