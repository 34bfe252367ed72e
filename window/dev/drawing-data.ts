/*
 * Builds a given number of drawings and spreads them over the candles in a grid of cells. Each
 * kind first gets a shape in shares of a cell, which is then scaled to the times and prices of the
 * cell it lands in.
 */
import type { Candle } from "../../core/studies/records.ts";
import { type ChartDrawing, DRAWING_KINDS, type DrawingKind, POINTS } from "../../shared/drawings.ts";
import { secondsOfTime } from "../base/chart/candle-time.ts";
import { unsavedDrawing } from "../drawings/record.ts";

const TEXTS: Partial<Record<DrawingKind, string>> = {
  note: "Tunggu retest",
  icon: "★",
  hline: "Resisten",
  trend: "Tren naik",
};

/** From left to right and from low to high, as shares of the drawing's room. */
function outline(kind: DrawingKind): number[][] {
  if (kind === "long")
    return [
      [0, 0.4],
      [1, 0.1],
      [1, 1],
    ];
  if (kind === "short")
    return [
      [0, 0.7],
      [1, 1],
      [1, 0.1],
    ];
  if (kind === "brush" || kind === "marker")
    return Array.from({ length: 60 }, (_, i) => [i / 60, 0.5 + Math.sin(i / 6) / 3]);
  if (kind === "hs") return [0, 0.6, 0.25, 1, 0.3, 0.6, 0].map((high, i) => [i / 6, high]);
  const count = POINTS[kind];
  // Points step to and fro: two of them give [0, 0.1] and [1, 0.67]. The max keeps a single point
  // from dividing 0 by 0.
  return Array.from({ length: count }, (_, i) => [i / Math.max(1, count - 1), 0.1 + (i % 2) * 0.5 + i * 0.07]);
}

/** Drawings of every kind in turn, in rows over these candles. Every fifth is an AI's. */
export function madeUpDrawings(symbol: string, candles: readonly Candle[], count: number, rows = 4): ChartDrawing[] {
  const low = candles.reduce((least, candle) => Math.min(least, candle.low), Infinity);
  const high = candles.reduce((most, candle) => Math.max(most, candle.high), 0);
  const columns = Math.ceil(count / rows);
  return Array.from({ length: count }, (_, k) => {
    const kind = DRAWING_KINDS[k % DRAWING_KINDS.length];
    // Cells fill a column from the bottom up before moving right. With 40 drawings in 4 rows, k =
    // 5 is in column 1 of 10 and row 1, and its right edge is at 1.75 / 10 of the candles: index
    // 157 of 900. The 0.75 leaves a gap between columns and keeps the index below the length.
    const points = outline(kind).map(([right, up]) => ({
      t: secondsOfTime(candles[Math.floor(((Math.floor(k / rows) + right * 0.75) / columns) * candles.length)].time),
      p: low + ((high - low) * ((k % rows) + up * 0.8)) / rows,
    }));
    const source = k % 5 === 4 ? "ai-chat" : "user";
    return unsavedDrawing(k + 1, symbol, { kind, points, source, text: TEXTS[kind] ?? null, color: k % 10 });
  });
}
