import { useMemo } from "react";
import type { TimeframeInfo } from "../base/chart/timeframes.ts";
import { type Calendar, calendarOf } from "../base/chart/view/bar-times.ts";
import { useTool } from "../base/data/use-tool.ts";
import { CANDLE_PAGE } from "./candle-history.ts";

export const CALENDAR_EVERY_MS = 60_000;
const HOUR = 3600;

/** Some weeks of a market's hours, as arguments of `get_candles`. */
export const HOURS_ASKED = { timeframe: "H1", count: CANDLE_PAGE } as const;

export const calendarOfHours = (hours: Parameters<typeof calendarOf>[0]): Calendar => calendarOf(hours, HOUR);

/** Whether a chart or an alert holds too few bars of a timeframe to know by them when its market is closed. */
export const needsCalendar = ({ seconds }: Pick<TimeframeInfo, "seconds">): boolean => seconds <= HOUR;

/** When a symbol is traded, for the charts that need it: each then has a line at the same price. A `live` one asks. */
export function useTradingCalendar(symbol: string | undefined, plan: TimeframeInfo, live = true): Calendar | undefined {
  const needed = symbol !== undefined && needsCalendar(plan);
  const args = { symbol: symbol ?? "", ...HOURS_ASKED };
  const { data, stale } = useTool("get_candles", args, CALENDAR_EVERY_MS, needed && live);
  const hours = needed && !stale ? data?.candles : undefined;
  return useMemo(() => (hours?.length ? calendarOfHours(hours) : undefined), [hours]);
}
