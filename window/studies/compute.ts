import { plotsAsDrawn } from "../../core/studies/catalogue.ts";
import { cleanInputs } from "../../core/studies/inputs.ts";
import type { Candle } from "../../core/studies/records.ts";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { secondsOfTime } from "../base/chart/candle-time.ts";
import type { StudyView } from "../base/chart/study-view.ts";
import { parseTimeframe } from "../base/chart/timeframes.ts";
import { countRender } from "../base/count-render.ts";
import { studyEnv } from "../candles/study-env.ts";
import { findStudy, type StudyDefinition } from "./definitions.ts";
import { loadHigherTfCandles } from "./higher-candles.ts";
import { type StudyInstance, settlingBars, studyDigits, studyLabel, styleOf } from "./instance.ts";
import { layOntoChart } from "./lay-onto-chart.ts";

/** The timeframes that a study may have for its own. */
export const STUDY_TIMEFRAMES = ["M1", "M5", "M15", "M30", "H1", "H4", "D1", "W1", "MN1"] as const;

/** Bars before the chart's first, in which a study finds its feet. */
const RUN_UP = 300;

/** A study's view before anything is computed. */
export function emptyView(study: StudyInstance, def: StudyDefinition, digits: number): StudyView {
  const { uid, type, hidden, collapsed, height } = study;
  return {
    ...{ uid, type, hidden, collapsed, height },
    name: studyLabel(def, study.inputs),
    pane: def.pane,
    digits: studyDigits(def, digits),
    levels: def.levels?.(cleanInputs(def, study.inputs)) ?? [],
    range: def.range,
    plots: [],
  };
}

/**
 * The study on these bars; none when its type is unknown. `digits` are those of the symbol's prices, and `env` tells of
 * the clock of the bars' broker.
 */
export function computeStudy(
  study: StudyInstance,
  bars: readonly Candle[],
  digits: number,
  env = studyEnv.get(),
): StudyView | undefined {
  countRender("study");
  const def = findStudy(study.type);
  if (!def) return undefined;
  const view = emptyView(study, def, digits);
  try {
    const result = def.calc(bars, cleanInputs(def, study.inputs), env);
    const drawn = plotsAsDrawn(result);
    const plots = def.plots.map((plot) => ({ ...plot, ...styleOf(plot, study.style), values: drawn[plot.key] ?? [] }));
    const [upper, lower] = def.fill?.map((key) => plots.find((plot) => plot.key === key)) ?? [];
    const fill = upper && lower && { upper: upper.values, lower: lower.values, color: upper.color };
    return { ...view, plots, fill, tone: result.tone, draw: result.draw, events: result.events };
  } catch (error) {
    return { ...view, error: errorText(error) };
  }
}

/** The study computed on `ownBars`, with each of their values on the chart's bars from the moment that it was final. */
export function computeStudyOnTimeframe(
  study: StudyInstance,
  chartBars: readonly Candle[],
  ownBars: readonly Candle[],
  digits: number,
  chartBarSeconds: number,
): StudyView | undefined {
  const view = computeStudy(study, ownBars, digits);
  if (!view) return undefined;
  const named = { ...view, name: `${view.name} (${study.tf})` };
  return view.error === undefined ? layOntoChart(named, chartBars, ownBars, chartBarSeconds) : named;
}

/** The study as a chart shows it: on its own timeframe where it has one. `symbol` is the broker's name. */
export function computeChartStudy(
  study: StudyInstance,
  bars: readonly Candle[],
  digits: number,
  symbol: string,
  chartTf: string,
): StudyView | undefined {
  const own = study.tf ? parseTimeframe(study.tf) : null;
  const chart = own && parseTimeframe(chartTf);
  if (!own || own.tick || own.factor !== 1 || !chart || own.id === chart.id || !symbol || bars.length === 0) {
    return computeStudy(study, bars, digits);
  }

  const span = secondsOfTime(bars[bars.length - 1].time) - secondsOfTime(bars[0].time);
  const runUp = Math.max(RUN_UP, settlingBars(study, own.seconds));
  const { candles, error } = loadHigherTfCandles(symbol, own.base, span / own.seconds + runUp);
  if (candles) return computeStudyOnTimeframe(study, bars, candles, digits, chart.tick ? 0 : chart.seconds);

  const def = findStudy(study.type);
  const view = def && emptyView(study, def, digits);
  return (
    view && { ...view, name: `${view.name} (${own.id})`, error: error ?? t("Memuat candle {tf}…", { tf: own.id }) }
  );
}
