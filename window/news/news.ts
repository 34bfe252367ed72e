import { useEffect, useMemo } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { useNow } from "../base/clocks.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { type ToolQuery, useTool } from "../base/data/use-tool.ts";

export type NewsCalendar = ToolAnswer<"get_economic_calendar">;

/** `time` is the broker's clock, written as if it were UTC; `minutes_from_now` is negative once it is out. */
export type CalendarEvent = NewsCalendar["events"][number];

/** Between two looks for the figure of a release that has just come out. */
const FIGURE_MS = 10_000;

/** Whether its figure may come any moment. A speech never has one. */
export const awaitsFigure = ({ actual, forecast, previous, minutes_from_now: minutes }: CalendarEvent): boolean =>
  actual === null && (forecast ?? previous) !== null && minutes <= 0 && minutes >= -10;

/** Asks for a release's figure until it is there: the next reading of the calendar may be minutes away. */
export function useFigures(query: ToolQuery<NewsCalendar>): ToolQuery<NewsCalendar> {
  const counted = useCountedDown(query);
  const { refresh } = query;
  const awaited = counted.data?.events.some(awaitsFigure);
  useEffect(() => {
    if (!awaited) return;
    const timer = setInterval(() => document.hidden || refresh(), FIGURE_MS);
    return () => clearInterval(timer);
  }, [awaited, refresh]);
  return counted;
}

/** The releases of the next day that move a symbol, read again every five minutes. */
export function useNewsCalendar(symbol: string): ToolQuery<NewsCalendar> {
  const { connected } = useApp();
  const args = { symbol, hours_ahead: 24, hours_back: 2, min_importance: "moderate", limit: 2000 } as const;
  return useFigures(useTool("get_economic_calendar", args, 300_000, connected));
}

const arrivals = new WeakMap<NewsCalendar, number>();

/**
 * Counts the minutes on between two readings, so that a release that is out never reads as still to come. They are rounded
 * once, from the release's own time, as a refusal tells them.
 */
export function useCountedDown(query: ToolQuery<NewsCalendar>): ToolQuery<NewsCalendar> {
  const { data } = query;
  const now = useNow(15_000);
  if (data && !arrivals.has(data)) arrivals.set(data, Date.now());
  const passed = data ? now - (arrivals.get(data) ?? now) : 0;
  return useMemo(() => {
    if (!query.data || passed <= 0) return query;
    const clock = Date.parse(query.data.server_time) + passed;
    const minutesTo = (time: string) => Math.round((Date.parse(time) - clock) / 60_000);
    const events = query.data.events.map((event) => ({ ...event, minutes_from_now: minutesTo(event.time) }));
    return { ...query, data: { ...query.data, events } };
  }, [query, passed]);
}

/** What still comes may move prices more than what came as long ago. */
const PAST = 30;
const distance = ({ minutes_from_now: minutes }: CalendarEvent): number => (minutes >= 0 ? minutes : PAST - minutes);

/** The releases that move prices now, the nearest first: of high importance, from an hour ago to three hours ahead. */
export const highImpactSoon = (events: readonly CalendarEvent[] = []): CalendarEvent[] =>
  events
    .filter(({ importance, minutes_from_now: minutes }) => importance === "high" && minutes >= -60 && minutes <= 180)
    .sort((a, b) => distance(a) - distance(b));

export function relativeMinutesText(minutes: number): string {
  const away = Math.abs(minutes);
  const [h, m] = [Math.floor(away / 60), away % 60];
  const span = h === 0 ? t("{m} menit", { m }) : m === 0 ? t("{h} jam", { h }) : t("{h} jam {m} menit", { h, m });
  return minutes >= 0 ? t("{t} lagi", { t: span }) : t("{t} lalu", { t: span });
}

/** Shown where there would be releases: without them it isn't known whether there is news. */
export const emptyCalendarText = (): string =>
  t("Kalender MT5 masih kosong. Buka tab Calendar di Toolbox MT5 satu kali supaya datanya terunduh.");

export type Importance = CalendarEvent["importance"] | "none";

/** Read by every place that names a release's importance. */
export function impactLabel(importance: Importance): string {
  if (importance === "none") return "–";
  return { high: t("Tinggi"), moderate: t("Sedang"), low: t("Rendah") }[importance];
}
