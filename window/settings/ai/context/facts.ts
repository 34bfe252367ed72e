import { t } from "../../../../shared/i18n/t.ts";
import { outsideAiOf } from "../../../../shared/outside-ai.ts";
import { figureText, localMoment, lotText } from "../../../base/format.ts";
import { joined } from "../../../base/joined.ts";

export const momentText = (iso: string): string => localMoment(iso, { year: "numeric" });

export function authorText(from: string): string {
  const ai = outsideAiOf(from);
  if (ai) return t("ditulis {ai}", { ai });
  return from === "user" ? t("ditulis Anda") : t("ditulis AI ({from})", { from });
}

/** The small line of an item; what it lacks is left out. */
export const factsLine = (...facts: (string | false | null)[]): string => joined(" · ", ...facts);

/** A fraction keeps its decimals: nobody can approve a step of 0.0025 that reads 0.00. */
export function parameterText(value: string | number | boolean | null): string {
  if (typeof value === "string" || typeof value === "boolean") return String(value);
  return value === null || Number.isInteger(value) ? figureText(value) : lotText(value);
}
