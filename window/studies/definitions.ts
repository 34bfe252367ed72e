/*
 * Joins the built-in study specs with the words the user reads, and finds any study, built-in or
 * script, by its type. The built-ins are labelled once, on the first lookup, and kept in a
 * module-level map. Script studies are put in a separate map by registration, so they can be found
 * only after that.
 */
import { BUILTIN_STUDIES } from "../../core/studies/catalogue.ts";
import type { StudyInput, StudyPlot, StudySpec } from "../../core/studies/records.ts";
import { scriptStudies } from "./scripts/script-studies.ts";
import { studyTexts } from "./texts/index.ts";
import { type StudyText, sourceLabels } from "./texts/words.ts";

interface LabelledInput extends StudyInput {
  label: string;
  /** The options of a select, with their labels. */
  choices?: readonly { value: string; label: string }[];
}

export interface LabelledPlot extends Omit<StudyPlot, "color"> {
  label: string;
  color: number;
}

/** A study with the words that the user reads. */
export interface StudyDefinition extends Omit<StudySpec, "category" | "events" | "inputs" | "plots"> {
  name: string;
  about: string;
  /** How to read it. */
  help?: string;
  category: StudySpec["category"] | "mine";
  events: readonly { key: string; label: string }[];
  inputs: readonly LabelledInput[];
  plots: readonly LabelledPlot[];
}

/**
 * An option's label is looked up under the input's key and the value, such as "src.close", then
 * among the shared source labels if the input is "src", and last falls back to the bare value.
 */
function labelledInput(input: StudyInput, labels: StudyText["inputs"] = {}): LabelledInput {
  const sources = input.key === "src" ? sourceLabels() : {};
  const choices = input.options?.map((value) => ({
    value,
    label: labels[`${input.key}.${value}`] ?? sources[value] ?? value,
  }));
  return { ...input, label: labels[input.key] ?? input.key, choices };
}

const localizeStudy = (spec: StudySpec, text: StudyText | undefined): StudyDefinition => ({
  ...spec,
  name: text?.name ?? spec.short,
  about: text?.about ?? "",
  help: text?.help,
  inputs: spec.inputs.map((input) => labelledInput(input, text?.inputs)),
  plots: spec.plots.map((plot) => ({ ...plot, label: text?.plots[plot.key] ?? plot.key })),
  events: (spec.events ?? []).map((key) => ({ key, label: text?.events?.[key] ?? key })),
});

/**
 * Once filled it isn't built again, so labels stay in the language of the first lookup.
 */
let builtins: Map<string, StudyDefinition> | undefined;

/** Made at its first use: while modules load, the window may not know its language yet. */
function catalogue(): Map<string, StudyDefinition> {
  if (!builtins) {
    const texts = studyTexts();
    builtins = new Map(BUILTIN_STUDIES.map((spec) => [spec.id, localizeStudy(spec, texts[spec.id])]));
  }
  return builtins;
}

/**
 * Covers the built-ins alone; registered scripts aren't among them.
 */
export const offeredStudies = (): StudyDefinition[] => [...catalogue().values()].filter((study) => !study.hidden);

/**
 * Looks at the prefix alone, so it also holds for a script that isn't registered.
 */
export const isScriptStudy = (type: string): boolean => type.startsWith("script:");

/**
 * A second definition under the same id replaces the first.
 */
export const registerScriptStudy = (def: StudyDefinition): void => void scriptStudies.set(def.id, def);

/**
 * A built-in wins over a script of the same id.
 */
export const findStudy = (type: string): StudyDefinition | undefined =>
  catalogue().get(type) ?? scriptStudies.get(type);
