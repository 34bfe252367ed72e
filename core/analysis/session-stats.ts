import type { BrokerCandle } from "../bridge/records.ts";
import { groupBy } from "./group-by.ts";
import { round } from "./round.ts";
import { SESSIONS } from "./trading-sessions.ts";

const HOUR = 3600;
const DAY = 24 * HOUR;
/** Western Indonesian time, all year round. */
const WIB_AHEAD = 7 * HOUR;

type SessionFigures =
  | { days: 0 }
  | {
      /** Such as 00:00-07:00. */
      utc_hours: string;
      days: number;
      /** Ranges and moves in prices. */
      avg_range: number;
      max_range: number;
      /** The share of days on which it closed above its opening. */
      closed_up_pct: number;
      avg_move: number;
      /** Its share of the whole day's ticks. */
      volume_share_pct: number;
    };

interface SpreadHour {
  /** Such as 07:00. */
  hour_wib: string;
  /** In points. */
  avg_spread: number;
  max_spread: number;
  samples: number;
}

const hourOf = (time: number): number => Math.floor((time % DAY) / HOUR);
const clock = (hour: number): string => `${String(hour).padStart(2, "0")}:00`;
const total = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);
const mean = (values: readonly number[]): number => total(values) / values.length;

/** How each trading session usually goes; the last candle of the list is still forming. */
export function sessionStats(
  candles: readonly BrokerCandle[],
  serverOffsetHours: number,
  digits: number,
): Record<keyof typeof SESSIONS, SessionFigures> {
  const utc = ({ time }: BrokerCandle) => time - serverOffsetHours * HOUR;
  const days = groupBy(candles.slice(0, -1), (candle) => Math.floor(utc(candle) / DAY));

  const figures = ([start, end]: readonly [number, number]): SessionFigures => {
    const runs = [...days.values()].flatMap((day) => {
      const inside = day.filter((candle) => hourOf(utc(candle)) >= start && hourOf(utc(candle)) < end);
      if (inside.length === 0) return [];
      const volume = (list: BrokerCandle[]) => total(list.map((candle) => candle.tick_volume));
      return {
        range: Math.max(...inside.map(({ high }) => high)) - Math.min(...inside.map(({ low }) => low)),
        move: inside[inside.length - 1].close - inside[0].open,
        share: volume(inside) / (volume(day) || 1),
      };
    });
    if (runs.length === 0) return { days: 0 };
    return {
      utc_hours: `${clock(start)}-${clock(end)}`,
      days: runs.length,
      avg_range: round(mean(runs.map(({ range }) => range)), digits),
      max_range: round(Math.max(...runs.map(({ range }) => range)), digits),
      closed_up_pct: Math.round((100 * runs.filter(({ move }) => move > 0).length) / runs.length),
      avg_move: round(mean(runs.map(({ move }) => move)), digits),
      volume_share_pct: Math.round(100 * mean(runs.map(({ share }) => share))),
    };
  };
  return { asia: figures(SESSIONS.asia), london: figures(SESSIONS.london), new_york: figures(SESSIONS.new_york) };
}

/** What the spread usually is at each hour of the day; the last candle of the list is still forming. */
export function spreadByHour(candles: readonly BrokerCandle[], serverOffsetHours: number): SpreadHour[] {
  const spreads: number[][] = Array.from({ length: 24 }, () => []);
  for (const { time, spread } of candles.slice(0, -1)) {
    spreads[hourOf(time - serverOffsetHours * HOUR + WIB_AHEAD)].push(spread);
  }
  return spreads.flatMap((samples, hour) => {
    if (samples.length === 0) return [];
    const average = Math.round(10 * mean(samples)) / 10;
    return { hour_wib: clock(hour), avg_spread: average, max_spread: Math.max(...samples), samples: samples.length };
  });
}
