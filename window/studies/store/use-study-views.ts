import { useCallback, useEffect, useState } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import type { StudyView } from "../../base/chart/study-view.ts";
import { studyEnv } from "../../candles/study-env.ts";
import { computeChartStudy } from "../compute.ts";
import { isScriptStudy } from "../definitions.ts";
import { higherCandlesArrived } from "../higher-candles.ts";
import { MAX_STUDIES, type StudyInstance, shownOn } from "../instance.ts";
import { ScriptRuns, type ScriptRunsOptions } from "../scripts/script-runs.ts";
import { type ChartScript, scriptOf, scriptStudyView } from "../scripts/script-study.ts";

/** The views of a chart's studies for the bars that it shows. A new function whenever they may have changed. */
export type ViewsOf = (bars: readonly Candle[]) => StudyView[];

export interface StudiesChart {
  /** What scripts run on. */
  bars: readonly Candle[];
  digits: number;
  tf: string;
  /** None until they were listed. */
  scripts: readonly ChartScript[] | undefined;
  /** The broker's name of the symbol that `bars` belong to, for candles of other timeframes. */
  brokerSymbol: string;
}

const ON_A_SECONDARY_CHART = { pauseMs: 5000 };

/** Computes the first thirty of `list` for one chart, and keeps its scripts running. */
export function useStudyViews(
  list: readonly StudyInstance[],
  { bars, digits, tf, scripts, brokerSymbol }: StudiesChart,
  options: ScriptRunsOptions = ON_A_SECONDARY_CHART,
): ViewsOf {
  const [runs] = useState(() => new ScriptRuns(options));
  useEffect(() => runs.follow({ studies: drawnOf(list, tf), scripts, bars, tf }), [runs, list, scripts, bars, tf]);
  useEffect(() => () => runs.stop(), [runs]);

  const results = runs.results.use();
  const env = studyEnv.use();
  const waits = list.some((study) => study.tf);
  const arrived = higherCandlesArrived.usePart((count) => (waits ? count : 0));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the computation reads `env` and what `arrived` by itself
  return useCallback(
    (shown) =>
      drawnOf(list, tf).flatMap((study) => {
        if (!isScriptStudy(study.type)) return computeChartStudy(study, shown, digits, brokerSymbol, tf) ?? [];
        const script = scriptOf(study.type, scripts);
        return script ? scriptStudyView(study, script, results.get(study.uid), shown, digits) : [];
      }),
    [list, digits, tf, scripts, brokerSymbol, results, env, arrived],
  );
}

const drawnOf = (list: readonly StudyInstance[], tf: string) =>
  list.slice(0, MAX_STUDIES).filter((study) => shownOn(study, tf));
