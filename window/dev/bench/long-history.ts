import type { ChartLine } from "../../chart/chart-line.ts";
import { madeUpCandles, madeUpStudy } from "../chart-data.ts";

/* What the chart and its anchor both show. Only studies of lines and histograms: the anchor has nothing else. */

export const CANDLES = madeUpCandles(50_000);

export const STUDIES = "sma ema wma hma bb keltner donchian rsi macd volume"
  .split(" ")
  .map((type) => madeUpStudy(type, CANDLES));

const KINDS = ["entry", "sl", "tp", "pending", "alert"] as const;

/** Around the newest price. */
export const LINES: ChartLine[] = Array.from({ length: 60 }, (_, k) => ({
  id: `line${k}`,
  kind: KINDS[k % KINDS.length],
  price: CANDLES[CANDLES.length - 1].close + (k - 30) * 4,
  label: `BUY 0.10 #${k}`,
}));
