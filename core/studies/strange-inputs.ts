import { unfit } from "../../shared/refusals/refusals.ts";
import type { StudyFace, StudyInputs } from "./records.ts";

/** An input that the study doesn't have would be ignored, and its caller take an RSI of 14 for the one of 7 it asked for. */
export function refuseStrangers({ id, inputs }: Pick<StudyFace, "id" | "inputs">, given: StudyInputs = {}): void {
  const keys = inputs.map(({ key }) => key);
  const stranger = Object.keys(given).find((key) => !keys.includes(key));
  if (stranger === undefined) return;
  throw unfit(`indicator ${id} has no input "${stranger}"; its inputs: ${keys.join(", ") || "none"}`);
}
