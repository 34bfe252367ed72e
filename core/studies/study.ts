import type { Bars, Series } from "./bars.ts";
import type { StudyDraw, StudyEnv, StudyEvent, StudyFace, StudyInputs } from "./records.ts";

/** What a study's computation gives: the columns from which the catalogue makes a `StudyResult`. */
export interface Figures {
  /** One entry per bar; NaN where the study has no value. */
  plots: Record<string, Series>;
  tone?: Int8Array;
  events?: StudyEvent[];
  draw?: StudyDraw;
}

/** One study, whole: what it is, what it reads and shows, and how it is computed. */
export interface Study extends StudyFace {
  /**
   * What a tick of the forming bar costs.
   * "tail": only that bar; all that the study carries from bar to bar goes through the running averages and `scan`.
   * "closed": nothing; the study sees closed bars only, and the forming bar repeats the last one's values.
   * "whole": everything.
   */
  updates: "tail" | "closed" | "whole";
  /** Throws nothing, however few the bars are. */
  compute: (bars: Bars, inputs: StudyInputs, env: StudyEnv) => Figures;
}
