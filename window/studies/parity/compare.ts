/*
 * Measures how far our indicator formulas are from MetaTrader's values. A run reads the candles
 * once, then asks for one indicator after another and yields the rows so far after each, so a
 * caller can show progress. Both sides are matched by candle time, and the largest difference over
 * an indicator's lines decides its verdict.
 */
import { calcBuiltin } from "../../../core/studies/catalogue.ts";
import type { Candle } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { isFor } from "../../../shared/refusals/refusals.ts";
import { failed } from "../../../shared/result.ts";
import type { CallTool, ToolAnswer, ToolArgs } from "../../base/data/tools.ts";
import { mt5ParityIndicators, type ParityIndicator, paramsOf } from "./indicators.ts";

const CANDLES_A_LINE = 100;

interface ParityResult {
  /** The largest difference, the time of its candle and the label of its line. */
  max: number;
  at: string;
  plot: string;
  tol: number;
  ok: boolean;
}

export type ParityRow = { id: string; label: string } & ({ result: ParityResult } | { error: string });

type Mt5Values = Pick<ToolAnswer<"get_mt5_indicator">, "time" | "buffers">;

/** Our figures against MetaTrader's on the newest closed candles. None when a line has nothing to be compared. */
export function compareWithMt5(
  indicator: ParityIndicator,
  candles: readonly Candle[],
  mt5: Mt5Values,
  digits: number,
): ParityResult | undefined {
  const ours = calcBuiltin(indicator.id, candles, indicator.inputs)?.plots;
  // Matching by time lets the two series differ in length and starting point.
  const places = new Map(mt5.time.map((time, place) => [time, place]));
  const { rel } = indicator;
  // With two digits, "price" gives 1.5 × 0.01 = 0.015.
  const tol = indicator.tol === "price" ? 1.5 * 10 ** -digits : indicator.tol;
  // Starts below zero so that even a perfect match, with a difference of 0, records its candle and
  // line.
  let worst = { max: -1, at: "", plot: "" };

  for (const [buffer, [key, plot]] of Object.entries(indicator.plots).entries()) {
    let compared = 0;
    // Begins at the last but one, since the newest candle is still forming. Bars without a number
    // on both sides don't use up the hundred.
    for (let i = candles.length - 2; i >= 0 && compared < CANDLES_A_LINE; i--) {
      const at = candles[i].time;
      const [our, their] = [ours?.[key]?.[i], mt5.buffers[buffer]?.[places.get(at) ?? -1]];
      if (typeof our !== "number" || typeof their !== "number") continue;
      compared += 1;
      // With `rel`, the difference is rescaled so that the allowed share equals `tol`. For ours
      // 2000.1, theirs 2000, `tol` 0.01 and `rel` 0.0001, 0.1 × 0.05 gives 0.005, which passes.
      // The small floor prevents a division by zero.
      const max = Math.abs(our - their) * (rel ? tol / rel / Math.max(Math.abs(their), 1e-12) : 1);
      if (max > worst.max) worst = { max, at, plot };
    }
    // One line without any pair voids the whole indicator, even if its other lines could be
    // compared.
    if (compared === 0) return undefined;
  }
  return { ...worst, tol, ok: worst.max <= tol };
}

export interface ParityChart {
  symbol: string;
  timeframe: NonNullable<ToolArgs<"get_mt5_indicator">["timeframe"]>;
  digits: number;
}

/** Compares all indicators in turn, and tells how it stands after each. A step without rows leaves those before. */
export async function* parityRun(
  call: CallTool,
  { digits, ...chart }: ParityChart & { account: string | undefined },
): AsyncGenerator<{ rows?: ParityRow[]; error?: string }> {
  // A rejected call becomes a failed answer here, so it ends the run with an error message instead
  // of an exception.
  const read = await call("get_candles", { ...chart, count: 1000 }).catch(failed);
  if (!read.ok) return yield { error: read.error };

  let rows: ParityRow[] = [];
  for (const indicator of mt5ParityIndicators()) {
    const { id, label, mt5: name } = indicator;
    const answer = await call("get_mt5_indicator", { ...chart, name, params: paramsOf(indicator), count: 300 }).catch(
      failed,
    );
    // That expert can read no indicator at all.
    if (!answer.ok && isFor(answer.why, "indicators_need_ea")) return yield { rows: [], error: answer.error };
    const result = answer.ok && compareWithMt5(indicator, read.data.candles, answer.data, digits);
    const error = answer.ok ? t("Tidak ada candle yang bisa dibandingkan.") : answer.error;
    // A new array each time, so that rows already yielded don't change under whoever holds them.
    rows = [...rows, result ? { id, label, result } : { id, label, error }];
    yield { rows };
  }
}
