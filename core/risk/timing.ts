import { wibDayStart } from "../../shared/wib.ts";
import { mins } from "../automation/wall-clock.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
import { symbolCurrencies } from "./news.ts";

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

/** Whether now is a time for new orders. */
export async function timingProblems(guard: TradeGuard, info: SymbolInfo, serverTime: number): Promise<string[]> {
  const { trading_hours_wib: hours } = guard.limits;
  const problems: string[] = [];
  if (hours !== null && !insideHours(hours, guard.timeOfDay())) {
    problems.push(`new orders are only allowed ${hours} WIB`);
  }
  problems.push(...hourlyProblems(guard), ...(await newsProblems(guard, info, serverTime)));
  return problems;
}

export function hourlyProblems(guard: TradeGuard): string[] {
  const max = guard.limits.max_orders_per_hour;
  if (max === null) return [];
  const count = guard.ordersLastHour();
  return count < max ? [] : [`${count} orders were sent in the last hour; the limit is ${max} per hour`];
}

async function newsProblems(guard: TradeGuard, info: SymbolInfo, serverTime: number): Promise<string[]> {
  const block = guard.limits.news_block_minutes;
  const currencies = block === null ? [] : symbolCurrencies(info);
  if (block === null || currencies.length === 0) return [];
  const events = await guard.broker
    .getCalendar({ from: serverTime - block * 60, to: serverTime + block * 60, currencies, minImportance: "high" })
    // Older experts have no calendar: the block then can't be kept, and orders still go.
    .catch(() => []);
  const event = events.find(Boolean);
  if (!event) return [];
  const minutes = Math.round(Math.abs(event.time - serverTime) / 60);
  const when = event.time >= serverTime ? "away" : "ago";
  return [
    `high-impact news for ${event.currency} (${event.event}) is ${minutes} min ${when}; no new orders within ${block} min of it`,
  ];
}
