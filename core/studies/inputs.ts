import { SOURCE_KEYS } from "./bars.ts";
import type { StudyFace, StudyInput, StudyInputs } from "./records.ts";

export function int(key: string, def: number, min = 1, max = 500): StudyInput {
  return { key, type: "int", def, min, max };
}

export function float(key: string, def: number, min: number, max: number, step: number): StudyInput {
  return { key, type: "float", def, min, max, step };
}

export function select(key: string, def: string, options: readonly string[]): StudyInput {
  return { key, type: "select", def, options };
}

export const period = (def: number, key = "n") => int(key, def);

export const yesNo = (key: string, def: "yes" | "no") => select(key, def, ["yes", "no"]);

export const src = select("src", "close", SOURCE_KEYS);

/** A whole number of at least 1, whatever was given. */
export function N(inputs: StudyInputs, key: string): number {
  return Math.max(1, Math.round(Number(inputs[key])) || 1);
}

/** A number, 0 where none was given. */
export function F(inputs: StudyInputs, key: string): number {
  return Number(inputs[key]) || 0;
}

/** The study's inputs and no others, each within its bounds; what cannot be used becomes the default. */
export function cleanInputs(study: Pick<StudyFace, "inputs">, raw: Record<string, unknown> = {}): StudyInputs {
  const clean: StudyInputs = {};
  for (const input of study.inputs) clean[input.key] = cleanInput(input, raw[input.key]);
  return clean;
}

function cleanInput(input: StudyInput, raw: unknown): number | string {
  if (input.type === "select") return typeof raw === "string" && input.options?.includes(raw) ? raw : input.def;
  const given = typeof raw === "string" && raw.trim() !== "" ? Number(raw) : raw;
  let value = typeof given === "number" && Number.isFinite(given) ? given : Number(input.def);
  // Math.round takes halves upward, also below zero.
  if (input.type === "int") value = Math.round(value);
  if (input.min !== undefined) value = Math.max(input.min, value);
  if (input.max !== undefined) value = Math.min(input.max, value);
  return value;
}
