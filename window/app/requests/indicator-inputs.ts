/*
 * Checks what an AI gives for an indicator before it reaches the chart, and throws an `unfit`
 * refusal that names the allowed values. `checkIndicatorInputs` finds the study, then passes each
 * given input to `checked` with that input's own definition. Inputs that were not given are not
 * filled in, so callers can lay the result over defaults or present values.
 */
import type { StudyInput, StudyInputs } from "../../../core/studies/records.ts";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { STUDY_TIMEFRAMES } from "../../studies/compute.ts";
import { findStudy, isScriptStudy } from "../../studies/definitions.ts";

/** An AI is told what is wrong with a value; the chart by itself would quietly take the nearest one. */

/** A timeframe, or null for the chart's own candles. */
export function checkComputedOn(type: string, value: unknown): string | null {
  const tf = String(value ?? "")
    .trim()
    .toUpperCase();
  // Missing, null, blank and "chart" in any case all mean the chart's own candles. This comes
  // before the script check, so a script indicator may say so too.
  if (tf === "" || tf === "CHART") return null;
  if (isScriptStudy(type)) throw unfit("a script indicator is worked out on the chart's own candles");
  if (STUDY_TIMEFRAMES.some((one) => one === tf)) return tf;
  throw unfit(`computed_on must be one of ${STUDY_TIMEFRAMES.join(", ")} or "chart"`);
}

function checked({ key, type, min, max, options = [] }: StudyInput, given: string | number): string | number {
  // Options are compared strictly, without conversion: the text "2" does not match the number 2.
  if (type === "select") {
    if (options.some((option) => option === given)) return given;
    throw unfit(`${key} must be one of ${options.join(", ")}`);
  }
  // `Number("")` is 0, so blank text is turned into NaN and refused below instead of passing as a
  // zero. " 14 " becomes 14.
  const value = String(given).trim() === "" ? Number.NaN : Number(given);
  if (type === "int" && !Number.isInteger(value)) throw unfit(`${key} must be a whole number`);
  if (!Number.isFinite(value)) throw unfit(`${key} must be a number`);
  // A missing bound is replaced by the value itself, which makes its comparison false. With `min`
  // 1 and no `max`, 0 is refused and 5000 passes.
  if (value < (min ?? value) || value > (max ?? value)) {
    throw unfit(`${key} must be between ${min ?? "-inf"} and ${max ?? "inf"}`);
  }
  return value;
}

export function checkIndicatorInputs(type: string, given: StudyInputs = {}): StudyInputs {
  const study = findStudy(type);
  if (!study || study.hidden)
    throw unfit(`unknown indicator type "${type}"; list_chart_indicators gives the catalogue`);
  // The first unfit input throws, so there is never a partly checked result. With nothing given,
  // the result is an empty object.
  return Object.fromEntries(
    Object.entries(given).map(([key, value]) => {
      const input = study.inputs.find((one) => one.key === key);
      if (input) return [key, checked(input, value)];
      const keys = study.inputs.map((one) => one.key).join(", ");
      throw unfit(`${study.short} has no input "${key}"; its inputs are ${keys || "none"}`);
    }),
  );
}
