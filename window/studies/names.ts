/*
 * Turns a placed study into the text that lists show, falling back step by step when its script or
 * definition can't be found.
 */
import { findStudy, isScriptStudy } from "./definitions.ts";
import { type StudyInstance, studyArguments } from "./instance.ts";
import type { ChartScript } from "./scripts/script-study.ts";
import { scriptOf } from "./scripts/script-study.ts";

/** What a placed study is called in lists: "MACD" and "12 26 9". */
export function studyNameParts(study: StudyInstance, scripts: readonly ChartScript[] | undefined) {
  const def = findStudy(study.type);
  // Scripts are handled before the missing-definition case, so an unregistered one still gets a
  // readable name instead of its raw type.
  if (isScriptStudy(study.type))
    return { name: scriptOf(study.type, scripts)?.name ?? def?.name ?? "Script", args: "" };
  return def ? { name: def.short, args: studyArguments(def, study.inputs) } : { name: study.type, args: "" };
}

export function studyName(study: StudyInstance, scripts: readonly ChartScript[] | undefined): string {
  const { name, args } = studyNameParts(study, scripts);
  // Without arguments the template ends in a space, which the trim removes.
  return `${name} ${args}`.trim();
}
