import type { SharedAnalysis } from "../../shared/analyses.ts";

/** The entry must be reached within so many days of the posting. */
export const ANALYSIS_EXPIRY_DAYS = 7;
export const EXPIRY_MS = ANALYSIS_EXPIRY_DAYS * 86_400_000;

export interface AnalysisOutcome {
  /** "missed": the take profit was touched before the entry. "expired": the entry never was. */
  state: "waiting" | "running" | "tp" | "sl" | "missed" | "expired";
  /** The result in multiples of the risk. */
  r?: number;
  /** The take profit was touched in the candle that hit the stop. */
  both?: true;
}

export type JudgedAnalysis = Pick<SharedAnalysis, "direction" | "entry" | "sl" | "tp" | "rr" | "price" | "createdAt">;

export interface OutcomeCandle {
  /** On the broker's clock. */
  time: string;
  high: number;
  low: number;
}

export function levelsOf({ direction, entry, sl, tp }: JudgedAnalysis) {
  return direction !== "NONE" && entry && sl && tp ? { entry, sl, tp } : undefined;
}

export const rewardToRisk = (entry: number, sl: number, tp: number): number =>
  Math.abs(tp - entry) / Math.abs(entry - sl);

/** What became of an analysis, by candles that are oldest first. Within one candle the stop loss wins every tie. */
export function analysisOutcome(
  analysis: JudgedAnalysis,
  candles: readonly OutcomeCandle[],
  offsetMs: number,
  now = Date.now(),
): AnalysisOutcome | undefined {
  const levels = levelsOf(analysis);
  if (!levels) return undefined;
  const { entry, sl, tp } = levels;
  const long = analysis.direction === "BUY";
  const posted = Date.parse(analysis.createdAt);
  let entered = analysis.price !== undefined && Math.abs(analysis.price - entry) <= 0.1 * Math.abs(entry - sl);

  for (const { time, high, low } of candles) {
    const since = Date.parse(time) - offsetMs - posted;
    if (!(since >= 0)) continue;
    const target = long ? high >= tp : low <= tp;
    if (!entered) {
      if (since > EXPIRY_MS) return { state: "expired" };
      entered = low <= entry && entry <= high;
      if (!entered && target) return { state: "missed" };
      if (!entered) continue;
    }
    if (long ? low <= sl : high >= sl) return target ? { state: "sl", r: -1, both: true } : { state: "sl", r: -1 };
    if (target) return { state: "tp", r: Math.round((analysis.rr ?? rewardToRisk(entry, sl, tp)) * 100) / 100 };
  }
  if (entered) return { state: "running" };
  return { state: now - posted > EXPIRY_MS ? "expired" : "waiting" };
}
