import { useEffect, useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { PausedStudy } from "../../base/chart/study-view.ts";
import { isScriptStudy } from "../definitions.ts";
import { MAX_STUDIES, type StudyInstance } from "../instance.ts";
import { studyName } from "../names.ts";
import { reportRun } from "../scripts/report-run.ts";
import { scriptOf } from "../scripts/script-study.ts";
import { removedStudies, usePairStudies } from "./stored-lists.ts";
import { maxPane, StudyList } from "./study-list.ts";
import { type StudiesChart, useStudyViews, type ViewsOf } from "./use-study-views.ts";

interface StudiesOptions extends StudiesChart {
  /** Each pair has a list of its own. */
  perPair: boolean;
  /** The symbol as the screen names it. */
  symbol: string;
}

/** Its operations stay the same functions for as long as the list is that of the same pair. */
export interface StudiesState extends Omit<StudyList, "steps" | "open" | "keepOnly"> {
  list: readonly StudyInstance[];
  viewsOf: ViewsOf;
  /** Those beyond the thirtieth: kept, but not computed. */
  paused: readonly PausedStudy[];
  maxPane: string | null;
  /** Newest first. */
  removed: readonly StudyInstance[];
  canUndo: boolean;
  canRedo: boolean;
}

const ON_THE_MAIN_CHART = { pauseMs: 2000, onRun: reportRun };

/** The studies of the main chart: their list, their views and their undo. */
export function useStudies({ perPair, symbol, ...chart }: StudiesOptions): StudiesState {
  const { scripts } = chart;
  const pair = perPair ? symbol : "";
  const studies = useMemo(() => new StudyList(pair), [pair]);
  useEffect(() => studies.open(), [studies]);
  const list = usePairStudies(pair);

  // biome-ignore lint/correctness/useExhaustiveDependencies: an undo may bring the study of a deleted script back into `list`
  useEffect(() => {
    if (scripts) studies.keepOnly(({ type }) => !isScriptStudy(type) || scriptOf(type, scripts) !== undefined);
  }, [studies, scripts, list]);

  const viewsOf = useStudyViews(list, chart, ON_THE_MAIN_CHART);
  const paused = useMemo(() => {
    const why = t("Dijeda: chart menampilkan {n} indikator per chart", { n: MAX_STUDIES });
    return list
      .slice(MAX_STUDIES)
      .map((study) => ({ uid: study.uid, type: study.type, name: studyName(study, scripts), why }));
  }, [list, scripts]);
  const removed = removedStudies.use();
  const maximised = maxPane.use();
  const canUndo = studies.steps.usePart(({ undo }) => undo.length > 0);
  const canRedo = studies.steps.usePart(({ redo }) => redo.length > 0);

  return useMemo(
    () => ({ ...studies, list, viewsOf, paused, maxPane: maximised, removed, canUndo, canRedo }),
    [studies, list, viewsOf, paused, maximised, removed, canUndo, canRedo],
  );
}
