import { useEffect, useReducer, useState } from "react";
import type { Candle } from "../../core/studies/records.ts";

/** Changes with a new bar, a loaded page and, as a rule, another timeframe; not when the last bar only moves. */
export const seriesShapeKey = (series: readonly Candle[]): string =>
  `${series.length}|${series[0]?.time}|${series.at(-1)?.time}`;

/** Another symbol's candles have the same times; its oldest bar tells them apart. */
const sameShape = (a: readonly Candle[], b: readonly Candle[]) =>
  seriesShapeKey(a) === seriesShapeKey(b) && a[0]?.open === b[0]?.open;

/** Answers the series to use at `now` and, if a newer one was held back, when that may be used. */
export function seriesThrottle() {
  let held: readonly Candle[] | undefined;
  let takenAt = 0;
  return (series: readonly Candle[], ms: number, now: number) => {
    if (held && series !== held) {
      if (sameShape(series, held) && now < takenAt + ms) return { series: held, passesAt: takenAt + ms };
      takenAt = now;
    }
    held = series;
    return { series, passesAt: undefined };
  };
}

/** The series at most once in `ms` while only its last bar moves; one of another shape at once. */
export function useThrottledCandles(newest: readonly Candle[], ms: number): readonly Candle[] {
  const [throttle] = useState(seriesThrottle);
  const [, lookAgain] = useReducer((looks: number) => looks + 1, 0);
  const { series, passesAt } = throttle(newest, ms, performance.now());
  // Runs after every render: a timer that fires a moment early must be set again.
  useEffect(() => {
    if (passesAt === undefined) return;
    const timer = setTimeout(lookAgain, Math.ceil(passesAt - performance.now()));
    return () => clearTimeout(timer);
  });
  return series;
}
