import { refuse } from "../../../shared/refusals/refusals.ts";
import { until } from "../../ai-control/waits.ts";
import { refreshTool } from "../../base/data/questions.ts";
import { findStudy, isScriptStudy } from "../../studies/definitions.ts";
import { MAX_STUDIES, type StudyChanges } from "../../studies/instance.ts";
import { scriptOf } from "../../studies/scripts/script-study.ts";
import { marketStudies } from "../studies/context.tsx";
import { shownPair, shownStudies } from "../studies/shown-studies.ts";

const SCRIPTS_READ_MS = 1500;

/** An AI adds a script right after it wrote it, sooner than the window reads the scripts again. */
async function scriptExists(type: string): Promise<boolean> {
  const known = () => scriptOf(type, marketStudies()?.scripts) !== undefined;
  if (!known()) refreshTool("list_chart_scripts");
  return until(known, SCRIPTS_READ_MS);
}

/** The studies' share of the market screen's handle. */
export const studiesHandle = {
  studies: shownStudies,

  /** Adds the study at the end of the list. Answers nothing, or why it wasn't added. */
  async addStudy(type: string, settings: Pick<StudyChanges, "inputs" | "tf">): Promise<string | undefined> {
    const pair = shownPair();
    const isGone = isScriptStudy(type) && !(await scriptExists(type));
    if (shownPair() !== pair) return "the chart has been given another symbol meanwhile, so nothing was added to it";
    if (isGone) throw refuse("script_gone", { number: type.slice("script:".length) });
    const study = findStudy(type);
    if (!study) return `unknown indicator type "${type}"`;
    const { length } = shownStudies();
    if (length >= MAX_STUDIES) {
      return `the chart already has ${length} indicators; this account shows at most ${MAX_STUDIES}. Remove one first.`;
    }
    return marketStudies()?.add(study, settings) ? undefined : "the indicator could not be added";
  },

  patchStudy: (uid: string, changes: StudyChanges): void => marketStudies()?.patch(uid, changes),

  removeStudy: (id: string): void => (id === "all" ? marketStudies()?.removeAll() : marketStudies()?.remove(id)),
};
