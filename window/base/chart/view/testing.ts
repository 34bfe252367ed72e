import type { Candle } from "../../../../core/studies/records.ts";
import { timeOfSeconds } from "../candle-time.ts";
import type { CandleChartProps } from "../props.ts";
import { barTimes } from "./bar-times.ts";
import { Camera } from "./camera.ts";
import type { Stage } from "./gestures.ts";
import { createPlotter } from "./plot.ts";

export const HOUR = 3600;
/** Monday 3 March 2025, midnight. */
export const START = Date.UTC(2025, 2, 3) / 1000;

/** Candle i opens `i` bars after START and closes at 1000 + i, with a wick of 1 to either side. */
export const rising = (from: number, to: number, seconds = HOUR): Candle[] =>
  Array.from({ length: to - from }, (_, k) => {
    const close = 1000 + from + k;
    const time = timeOfSeconds(START + (from + k) * seconds);
    return { time, open: close - 0.5, high: close + 1, low: close - 1, close, tick_volume: 1 };
  });

/** A chart without a page. Its plot is 1200 by 400, so the first 120 bars that it shows are 10 pixels wide. */
export function bareChart(first: Partial<CandleChartProps> = {}) {
  let props: CandleChartProps = { candles: rising(0, 500), digits: 2, title: "XAUUSD H1", ...first };
  const camera = new Camera(() => {});
  const plotter = createPlotter({
    clipId: "",
    local: (at) => ({ px: at.clientX, py: at.clientY }),
  });
  const plot = () => plotter(props, camera, 1272, 434);
  function update(change: Partial<CandleChartProps>): void {
    props = { ...props, ...change };
    camera.follow(barTimes(props.candles), props.look?.padRight ?? 5);
  }
  update({});
  const stage = (): Stage => ({ camera, plotW: 1200, scale: plot().scale });
  return { camera, plot, stage, update, props: () => props };
}
