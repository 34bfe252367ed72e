import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { wibDayStart } from "../../shared/wib.ts";
import { mins } from "../automation/wall-clock.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
import { majorReleases, symbolCurrencies } from "./news.ts";

/** Minutes since midnight in UTC+7. */
const wibMinutes = (ms: number): number => Math.floor((ms - wibDayStart(ms)) / 60_000);

/** The ends of "HH:MM-HH:MM" in minutes of the day. */
export function hourRange(range: string): [from: number, to: number] {
  const [from, to] = range.split("-").map(mins);
  return [from, to];
}

/** Equal ends mean the whole day; a range may cross midnight. */
export function insideHours(range: string, ms: number): boolean {
  const [from, to] = hourRange(range);
  const now = wibMinutes(ms);
  if (from === to) return true;
  return from < to ? from <= now && now < to : now >= from || now < to;
}

/**
 * Whether now is a time for new orders; `warnings` tell what could not be looked at, and refuse nothing. `isSent`: the order
 * waits at the broker already, and isn't one more of the hour.
 */
export async function timing(
  guard: TradeGuard,
  info: SymbolInfo,
  serverTime: number,
  isSent = false,
): Promise<{ problems: Reason[]; warnings: Reason[] }> {
  const { trading_hours_wib: hours } = guard.limits;
  const news = await aroundNews(guard, info, serverTime);
  const problems = [...standingProblems(guard, isSent), ...news.problems];
  if (hours !== null && !insideHours(hours, guard.timeOfDay())) {
    problems.unshift(because("outside_hours", { limit: "trading_hours_wib", hours }));
  }
  return { problems, warnings: news.warnings };
}

/** What holds for every new order, whatever it trades. */
export function standingProblems(guard: TradeGuard, isSent = false): Reason[] {
  const { max_orders_per_hour: most, unseen } = guard.limits;
  if (unseen) return [because("limits_unseen")];
  if (most === null || isSent) return [];
  const sent = guard.ordersLastHour();
  return sent < most ? [] : [because("hourly_orders_full", { limit: "max_orders_per_hour", sent, most })];
}

async function aroundNews(guard: TradeGuard, info: SymbolInfo, serverTime: number) {
  const limit = "news_block_minutes";
  const pause = guard.limits[limit];
  const currencies = pause === null ? [] : symbolCurrencies(info);
  const found = { problems: [] as Reason[], warnings: [] as Reason[] };
  if (pause === null || currencies.length === 0) return found;
  const span = pause * 60;
  const around: [number, number] = [serverTime - span, serverTime + span];
  const events = await majorReleases(guard.broker, currencies, serverTime, around).catch(() => undefined);
  const event = events?.find(Boolean);
  if (!events) {
    // Not every terminal has a calendar, or has loaded it: orders go all the same, but not as if there were no news.
    found.warnings.push(because("news_unread", { limit, pause }));
  } else if (event) {
    const minutes = Math.round(Math.abs(event.time - serverTime) / 60);
    const code = event.time >= serverTime ? "news_ahead" : "news_past";
    found.problems.push(because(code, { limit, currency: event.currency, event: event.event, minutes, pause }));
  }
  return found;
}
