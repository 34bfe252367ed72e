import { useMemo } from "react";
import type { StudyView } from "../../base/chart/study-view.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { findStudy } from "../../studies/definitions.ts";
import type { StudyInstance } from "../../studies/instance.ts";
import { usePairStudies } from "../../studies/store/stored-lists.ts";
import { type StudiesChart, useStudyViews } from "../../studies/store/use-study-views.ts";
import { useMarketStudies } from "../studies/context.tsx";

/** The active chart's studies, or this symbol's own where each has its own. A narrow chart has no room for panes. */
export function useSlotStudyList(symbol: string, narrow: boolean): readonly StudyInstance[] {
  const all = usePairStudies(chartSettings.usePart(({ studiesPerSymbol }) => studiesPerSymbol) ? symbol : "");
  return useMemo(() => (narrow ? all.filter(({ type }) => !findStudy(type)?.pane) : all), [all, narrow]);
}

export function useSlotStudies(
  list: readonly StudyInstance[],
  narrow: boolean,
  chart: Omit<StudiesChart, "scripts">,
): StudyView[] {
  const viewsOf = useStudyViews(list, { ...chart, scripts: useMarketStudies().scripts });
  // Whether a script has a pane is known only once it has run.
  return useMemo(() => viewsOf(chart.bars).filter(({ pane }) => !(narrow && pane)), [viewsOf, chart.bars, narrow]);
}
