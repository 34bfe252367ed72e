import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { wibDayStart } from "../../shared/wib.ts";
import { mins } from "../automation/wall-clock.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import type { TradeGuard } from "./guard.ts";
import { isCalendarAwaited, majorReleases, symbolCurrencies } from "./news.ts";

/** Minutes of the day in UTC+7. */
type Range = [from: number, to: number];

/** Minutes since midnight in UTC+7. */
const wibMinutes = (ms: number): number => Math.floor((ms - wibDayStart(ms)) / 60_000);

/** The ends of "HH:MM-HH:MM" in minutes of the day. */
function hourRange(range: string): Range {
  const [from, to] = range.split("-").map(mins);
  return [from, to];
}

/** Equal ends mean the whole day; a range may cross midnight. */
function inside([from, to]: Range, minute: number): boolean {
  if (from === to) return true;
  return from < to ? from <= minute && minute < to : minute >= from || minute < to;
}

export const insideHours = (range: string, ms: number): boolean => inside(hourRange(range), wibMinutes(ms));

const DAY_MIN = 1440;

/**
 * The hours in which an expert may send by itself, which knows no limit on the orders of an hour: while that is used up,
 * they begin only once there is room again. It is told times of day without a date, so it would keep to them on every later
 * day as well: before the program ends, it gets the user's own hours back.
 */
export function expertHours(guard: TradeGuard): Range {
  const { trading_hours_wib: own, max_orders_per_hour: most } = guard.limits;
  const hours: Range = own === null ? [0, 0] : hourRange(own);
  const wait = most === null ? 0 : guard.sent.untilRoom(most);
  if (wait <= 0 || guard.opts.isEnding?.()) return hours;
  const clock = guard.timeOfDay();
  const now = wibMinutes(clock);
  const free = (wibMinutes(clock + wait) + 1) % DAY_MIN;
  const from = inside(hours, free) ? free : hours[0];
  // They end where the user's own do, or this time tomorrow.
  const after = (minute: number) => (minute - from + DAY_MIN) % DAY_MIN;
  const isWholeDay = hours[0] === hours[1];
  const to = isWholeDay || after(now) < after(hours[1]) ? now : hours[1];
  // Equal ends would be the whole day: a minute that has just passed is none.
  return from === to ? [(to + DAY_MIN - 1) % DAY_MIN, to] : [from, to];
}

/**
 * Whether now is a time for new orders; `warnings` tell what could not be looked at, and when an order that waits can fill all
 * the same. They refuse nothing. `isSent`: the order waits at the broker already, and isn't one more of the hour. `waits`: for
 * so many seconds a new one may wait there, where no limit holds it back.
 */
export async function timing(
  guard: TradeGuard,
  info: SymbolInfo,
  serverTime: number,
  { isSent = false, waits = 0 } = {},
): Promise<{ problems: Reason[]; warnings: Reason[] }> {
  const news = await aroundNews(guard, info, serverTime, { waits });
  const problems = [...hoursProblems(guard), ...standingProblems(guard, isSent), ...news.problems];
  return { problems, warnings: [...outlastsHours(guard, waits), ...news.warnings] };
}

/** Of what waits for so many seconds: `code` tells what it does once the hours for new orders are over. */
export function outlastsHours(
  guard: TradeGuard,
  waits: number,
  code: "fills_outside_hours" | "conditional_outlasts_hours" = "fills_outside_hours",
): Reason[] {
  const { trading_hours_wib: hours } = guard.limits;
  if (hours === null) return [];
  const [from, to] = hourRange(hours);
  const left = (to - wibMinutes(guard.timeOfDay()) + DAY_MIN) % DAY_MIN;
  return from === to || waits < left * 60 ? [] : [because(code, { hours })];
}

export function hoursProblems(guard: TradeGuard): Reason[] {
  const { trading_hours_wib: hours } = guard.limits;
  if (hours === null || insideHours(hours, guard.timeOfDay())) return [];
  return [because("outside_hours", { limit: "trading_hours_wib", hours })];
}

/** What holds for every new order, whatever it trades. */
export function standingProblems(guard: TradeGuard, isSent = false): Reason[] {
  const { max_orders_per_hour: most, unseen } = guard.limits;
  if (unseen) return [because("limits_unseen")];
  if (most === null || isSent) return [];
  const sent = guard.ordersLastHour();
  return sent < most ? [] : [because("hourly_orders_full", { limit: "max_orders_per_hour", sent, most })];
}

/** Whoever places an order is told of no later release. */
const NEWS_AHEAD_S = 86_400;

/**
 * `freshMs`: for whoever looks every second, which is too often for the terminal's calendar. `waits`: for so many seconds the
 * order may wait at the broker.
 */
export async function aroundNews(
  guard: TradeGuard,
  info: SymbolInfo,
  serverTime: number,
  { freshMs, waits = 0 }: { freshMs?: number; waits?: number } = {},
) {
  const limit = "news_block_minutes";
  const pause = guard.limits[limit];
  const currencies = pause === null ? [] : symbolCurrencies(info);
  const found = { problems: [] as Reason[], warnings: [] as Reason[] };
  if (pause === null || currencies.length === 0) return found;
  const span = pause * 60;
  const around: [number, number] = [serverTime - span, serverTime + Math.min(waits, NEWS_AHEAD_S) + span];
  const events = await majorReleases(guard.broker, currencies, serverTime, around, freshMs).catch(() => undefined);
  const event = events?.toSorted((a, b) => a.time - b.time).at(0);
  if (!events && isCalendarAwaited(guard.broker)) {
    found.problems.push(because("news_awaited", { limit, pause }));
  } else if (!events) {
    // Not every terminal has a calendar, or has loaded it: orders go all the same, but not as if there were no news.
    found.warnings.push(because("news_unread", { limit, pause }));
  } else if (event && event.time > serverTime + span) {
    const utc = event.time - serverUtcOffsetHours(serverTime, guard.timeOfDay()) * 3600;
    const at = new Date(utc * 1000).toISOString();
    found.warnings.push(because("fills_in_news_pause", { currency: event.currency, event: event.event, at }));
  } else if (event) {
    const minutes = Math.round(Math.abs(event.time - serverTime) / 60);
    const code = event.time >= serverTime ? "news_ahead" : "news_past";
    const left = Math.ceil((event.time + span - serverTime) / 60);
    found.problems.push(because(code, { limit, currency: event.currency, event: event.event, minutes, pause, left }));
  }
  return found;
}
