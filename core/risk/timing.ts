import { wibDayStart } from "../../shared/wib.ts";
import { mins } from "../automation/wall-clock.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
import { symbolCurrencies } from "./news.ts";

export const UNSEEN_LIMITS =
  "the file of the risk limits was lost, so new orders wait until the user has checked and saved the limits in the settings";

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

/** Whether now is a time for new orders; `warnings` tell what could not be looked at, and refuse nothing. */
export async function timing(
  guard: TradeGuard,
  info: SymbolInfo,
  serverTime: number,
): Promise<{ problems: string[]; warnings: string[] }> {
  const { trading_hours_wib: hours } = guard.limits;
  const news = await aroundNews(guard, info, serverTime);
  const problems = [...standingProblems(guard), ...news.problems];
  if (hours !== null && !insideHours(hours, guard.timeOfDay())) {
    problems.unshift(`new orders are only allowed ${hours} WIB`);
  }
  return { problems, warnings: news.warnings };
}

/** What holds for every new order, whatever it trades. */
export function standingProblems(guard: TradeGuard): string[] {
  const { max_orders_per_hour: max, unseen } = guard.limits;
  if (unseen) return [UNSEEN_LIMITS];
  if (max === null) return [];
  const count = guard.ordersLastHour();
  return count < max ? [] : [`${count} orders were sent in the last hour; the limit is ${max} per hour`];
}

async function aroundNews(guard: TradeGuard, info: SymbolInfo, serverTime: number) {
  const block = guard.limits.news_block_minutes;
  const currencies = block === null ? [] : symbolCurrencies(info);
  const found = { problems: [] as string[], warnings: [] as string[] };
  if (block === null || currencies.length === 0) return found;
  const span = block * 60;
  const query = { from: serverTime - span, to: serverTime + span, currencies, minImportance: "high" } as const;
  const events = await guard.broker.getCalendar(query).catch(() => undefined);
  const event = events?.find(Boolean);
  if (!events) {
    // Not every terminal has a calendar: orders go all the same, but not as if there were no news.
    found.warnings.push(
      `the news calendar of MT5 cannot be read, so the pause of ${block} min around news is not kept`,
    );
  } else if (event) {
    const minutes = Math.round(Math.abs(event.time - serverTime) / 60);
    const when = event.time >= serverTime ? "away" : "ago";
    found.problems.push(
      `high-impact news for ${event.currency} (${event.event}) is ${minutes} min ${when}; no new orders within ${block} min of it`,
    );
  }
  return found;
}
