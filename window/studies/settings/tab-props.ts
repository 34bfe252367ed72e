/*
 * What the tabs have in common: the study, its definition and the way to change it.
 */
import type { StudyDefinition } from "../definitions.ts";
import type { StudyChanges, StudyInstance } from "../instance.ts";

export interface TabProps {
  study: StudyInstance;
  def: StudyDefinition;
  onPatch(changes: StudyChanges): void;
}
