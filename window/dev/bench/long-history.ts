import type { AlertLine } from "../../market/alerts/alert-lines.ts";
import type { TradeLine } from "../../market/trade-lines/trade-line.ts";
import { madeUpCandles, madeUpStudy } from "../chart-data.ts";

/* What the chart and its anchor both show. Only studies of lines and histograms: the anchor has nothing else. */

export const CANDLES = madeUpCandles(50_000);

export const STUDIES = "sma ema wma hma bb keltner donchian rsi macd volume"
  .split(" ")
  .map((type) => madeUpStudy(type, CANDLES));

const around = (k: number) => CANDLES[CANDLES.length - 1].close + (k - 30) * 4;

/** Fifteen positions with their stops, around the newest price. */
export const LINES = Array.from({ length: 15 }, (_, k): TradeLine[] => {
  const owner = `p${k}`;
  const stop = { owner, own: true, drag: true };
  return [
    { ...stop, id: `${owner}:sl`, kind: "sl", price: around(k), label: "SL −40.00" },
    { id: owner, owner, own: true, kind: "entry", type: "BUY", price: around(20 + k), label: "BUY 0.10 +12.50" },
    { ...stop, id: `${owner}:tp`, kind: "tp", price: around(35 + k), label: "TP +80.00" },
  ];
}).flat();

/** As many alerts. */
export const ALERTS = Array.from({ length: 15 }, (_, k): AlertLine => {
  return { id: `a:${k}`, price: around(k * 4 + 0.5), label: "Alert", dim: false };
});
