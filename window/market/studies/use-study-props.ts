/*
 * Turns the studies' context into the props by which the plot draws studies and reports what is
 * done to them. Settings open through the settingsOf store, a removal goes through removeStudy so
 * that it can be undone from the note, and other actions go to the context's own act.
 */
import { useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { studyName } from "../../studies/names.ts";
import { setNote, setUndoableNote } from "../messages.ts";
import type { PlotProps } from "../plot/plot-props.ts";
import { type MarketStudies, useMarketStudies } from "./context.tsx";
import { settingsOf } from "./open.ts";

/** Removes a study, and says so with the way back. */
export function removeStudy({ list, scripts, remove }: MarketStudies, uid: string): void {
  // Looked up before the removal, because the note needs its name. For a uid that is no longer in
  // the list nothing is removed and no note appears.
  const study = list.find((study) => study.uid === uid);
  if (!study) return;
  remove(uid);
  setUndoableNote(t("{name} dihapus.", { name: studyName(study, scripts) }));
}

export function useStudyProps(): PlotProps {
  const studies = useMarketStudies();
  return useMemo<PlotProps>(() => {
    const { viewsOf, paused, maxPane, act, patch } = studies;
    return {
      viewsOf,
      maxPane,
      pausedStudies: paused,
      onStudy(uid, action) {
        if (action === "settings") settingsOf.set(uid);
        else if (action === "remove") removeStudy(studies, uid);
        else act(uid, action);
      },
      onPausedStudy(uid, action) {
        // For a paused study, whatever isn't a removal shows the reason for the pause.
        if (action === "remove") removeStudy(studies, uid);
        else setNote(paused.find((study) => study.uid === uid)?.why ?? null);
      },
      onPaneHeight: (uid, height) => patch(uid, { height }),
    };
  }, [studies]);
}
