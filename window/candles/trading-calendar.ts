import { useMemo } from "react";
import { type Calendar, calendarOf } from "../base/chart/view/bar-times.ts";
import { useTool } from "../base/data/use-tool.ts";
import { CANDLE_PAGE } from "./candle-history.ts";

export const CALENDAR_EVERY_MS = 60_000;
const HOUR = 3600;

/** Some weeks of a market's hours, as arguments of `get_candles`. */
export const HOURS_ASKED = { timeframe: "H1", count: CANDLE_PAGE } as const;

export const calendarOfHours = (hours: Parameters<typeof calendarOf>[0]): Calendar => calendarOf(hours, HOUR);

/** When a symbol is traded: by that each of its charts has a line at the same price. A `live` one asks. */
export function useTradingCalendar(symbol: string | undefined, live = true): Calendar | undefined {
  const args = { symbol: symbol ?? "", ...HOURS_ASKED };
  const { data, stale } = useTool("get_candles", args, CALENDAR_EVERY_MS, symbol !== undefined && live);
  const hours = symbol !== undefined && !stale ? data?.candles : undefined;
  return useMemo(() => (hours?.length ? calendarOfHours(hours) : undefined), [hours]);
}
