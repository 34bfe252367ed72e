/*
 * Makes the data that the chart screens draw: candles, computed studies, news releases and
 * executed trades. The candles come first, since the other makers take them as input; news and
 * trades count their times from the last candle, so they stay lined up with whatever list is
 * passed.
 */
import type { Candle } from "../../core/studies/records.ts";
import { realistic } from "../../core/studies/testing.ts";
import { secondsOfTime, timeOfSeconds } from "../base/chart/candle-time.ts";
import type { StudyView } from "../base/chart/study-view.ts";
import type { ExecMark } from "../market/executions/exec-marks.ts";
import type { NewsDetail, NewsItem } from "../news/on-chart/news-groups.ts";
import { computeStudy } from "../studies/compute.ts";
import { findStudy } from "../studies/definitions.ts";
import { newStudyInstance } from "../studies/instance.ts";

export const BAR_SECONDS = 900;
export const SERVER_OFFSET_MS = 3 * 3_600_000;

/** The newest one is forming now. */
export function madeUpCandles(count: number): Candle[] {
  // The number of the 900-second bar that is open now on a clock three hours ahead of UTC. The
  // last candle gets it, and each one before gets one less.
  const newest = Math.floor((Date.now() + SERVER_OFFSET_MS) / 1000 / BAR_SECONDS);
  return realistic(count, 24).map((candle, i) => ({
    ...candle,
    time: timeOfSeconds((newest - (count - 1 - i)) * BAR_SECONDS),
  }));
}

export const madeUpStudy = (type: string, candles: readonly Candle[]): StudyView =>
  computeStudy({ ...newStudyInstance(findStudy(type)!), uid: type }, candles, 2)!;

export function madeUpNews(candles: readonly Candle[]): NewsItem[] {
  const release = (bars: number, event: string, importance: NewsDetail["importance"]): NewsItem => ({
    t: secondsOfTime(candles.at(-1)!.time) + bars * BAR_SECONDS,
    label: `USD ${event}`,
    detail: { currency: "USD", event, importance, actual: bars < 0 ? 0.45 : null, forecast: 0.3, previous: 1 },
  });
  return [release(-40, "Core CPI m/m", "high"), release(-40, "Retail Sales", "moderate"), release(3, "FOMC", "high")];
}

export const madeUpExecs = (candles: readonly Candle[]): ExecMark[] =>
  [70, 70, 52, 30, 12].map((back, ticket) => {
    // Needs at least 70 candles: in a shorter list at(-70) finds nothing and the destructuring
    // throws.
    const { time, close } = candles.at(-back)!;
    // The trades 52 and 12 bars back are closing ones, with a net of 27.5 and -12.5: one win and
    // one loss.
    const closing = back === 52 || back === 12;
    const mark = { ticket, t: secondsOfTime(time) + 60, price: close, closing, volume: 0.1 };
    return { ...mark, side: closing ? "SELL" : "BUY", net: closing ? back - 24.5 : null };
  });
