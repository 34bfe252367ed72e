import { t } from "../../shared/i18n/t.ts";
import { type ToolQuery, useTool } from "../api.ts";
import { useApp } from "../app-context.ts";

export interface CalendarEvent {
  id: number | string;
  /** The broker's clock, written as if it were UTC. */
  time: string;
  currency: string;
  event: string;
  importance: "high" | "moderate" | "low" | "none";
  actual?: number | null;
  forecast?: number | null;
  previous?: number | null;
  /** Negative once it is out. */
  minutes_from_now: number;
}

export interface NewsCalendar {
  /** Those that move the symbol, or "all". */
  currencies: string[] | "all";
  events: CalendarEvent[];
}

/** The releases of the next day that move a symbol, read again every five minutes. */
export function useNewsCalendar(symbol: string, enabled = true): ToolQuery<NewsCalendar> {
  const { connected } = useApp();
  const args = { symbol, hours_ahead: 24, hours_back: 2, min_importance: "moderate", limit: 2000 };
  return useTool<NewsCalendar>("get_economic_calendar", args, 300_000, enabled && connected);
}

/** The releases that move prices now: of high importance, from an hour ago to three hours ahead. */
export const highImpactSoon = (events: readonly CalendarEvent[] = []): CalendarEvent[] =>
  events.filter(
    ({ importance, minutes_from_now: minutes }) => importance === "high" && minutes >= -60 && minutes <= 180,
  );

export function relativeMinutesText(minutes: number): string {
  const away = Math.abs(minutes);
  const [h, m] = [Math.floor(away / 60), away % 60];
  const span = h === 0 ? t("{m} menit", { m }) : m === 0 ? t("{h} jam", { h }) : t("{h} jam {m} menit", { h, m });
  return minutes >= 0 ? t("{t} lagi", { t: span }) : t("{t} lalu", { t: span });
}
