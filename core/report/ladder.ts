import { referencePrice } from "../analysis/positions.ts";
import { exact } from "../analysis/sum.ts";
import { extent, ticks } from "./page/scale.ts";
import type { GridReportData } from "./records.ts";

const BANDS_WANTED = 18;
/** A stop-out further away than this share of the range would squeeze the grid into a corner. */
const STOP_OUT_REACH = 0.6;

/** One band of prices with what was opened, or waits, inside it. */
export interface LadderBin {
  from: number;
  to: number;
  open: number;
  buy: number;
  sell: number;
  count: number;
  floating: number;
  pend: number;
  pendCount: number;
}

export type Ladder = ReturnType<typeof ladderOf>;

/** Where the account would be stopped out, and how far that is; none where nothing is open, or nobody knows. */
export function stopOutOf({ analysis, stress }: GridReportData): { price: number | null; move: number } | undefined {
  if (stress?.stop_out_unknown) return undefined;
  if (stress) return { price: stress.stop_out_price, move: Math.abs(stress.stop_out_move ?? 0) };
  const estimate = analysis.stop_out_estimate;
  return estimate ? { price: estimate.approx_price, move: estimate.adverse_move } : undefined;
}

export function ladderOf(data: GridReportData) {
  const { analysis, positions, pending, digits } = data;
  const now = referencePrice(analysis.price_now, analysis.net_lots);
  const breakeven = Math.max(0, analysis.breakeven_price_all ?? 0) || null;
  const stopOut = stopOutOf(data)?.price || null;
  const [low, high] = extent([...[...positions, ...pending].map((entry) => entry.price_open), now, breakeven ?? now]);
  const span = Math.max(high - low, 0.002 * now);
  const drawn = stopOut !== null && stopOut > low - STOP_OUT_REACH * span && stopOut < high + STOP_OUT_REACH * span;
  const [lo, hi] = extent([low, high, drawn ? stopOut : now]);
  const edges = ticks(lo - 0.02 * span, hi + 0.02 * span, BANDS_WANTED);
  const step = exact(edges[1] - edges[0]);

  const bins = edges.slice(1).map((to, i): LadderBin => {
    return { from: edges[i], to, open: 0, buy: 0, sell: 0, count: 0, floating: 0, pend: 0, pendCount: 0 };
  });
  const binAt = (price: number) =>
    bins[Math.max(0, Math.min(bins.length - 1, Math.floor((price - edges[0]) / step + 1e-9)))];
  for (const { price_open, volume, type, floating } of positions) {
    const bin = binAt(price_open);
    bin.open += volume;
    bin[type === "BUY" ? "buy" : "sell"] += volume;
    bin.count += 1;
    bin.floating = exact(bin.floating + floating);
  }
  for (const { price_open, volume } of pending) {
    const bin = binAt(price_open);
    bin.pend += volume;
    bin.pendCount += 1;
  }
  return {
    now,
    breakeven,
    stopOut,
    stopOutDrawn: drawn,
    edges,
    step,
    bandDigits: step < 1 ? digits : 0,
    /** Those that hold something, the highest first. */
    bands: bins.filter(({ count, pendCount }) => count + pendCount > 0).reverse(),
  };
}
