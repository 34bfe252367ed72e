import { t } from "../../shared/i18n/t.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import { asShown, type Reason } from "../../shared/refusals/wording.ts";
import type { Problem } from "../../shared/result.ts";
import { machineText } from "./machine-texts.ts";

/*
 * What went wrong, in the reader's words. They are made of the reasons that came along. A text without reasons comes
 * from another system, or was written for the reader already.
 */

/** A sentence or more for each reason. */
function sentences({ error, why = [] }: Partial<Problem>): string[] {
  if (why.length > 0) return why.map(toUser);
  const text = error?.trim();
  return text ? [asShown(machineText(text) ?? text)] : [];
}

/** All on one line. */
export const problemLine = (problem: Partial<Problem>): string => sentences(problem).join(" ");

/** To stand under a heading that already says that it can't be done. */
export function problemList(problem: Partial<Problem>): string {
  const said = sentences(problem);
  return said.length > 1 ? said.map((sentence) => `• ${sentence}`).join("\n") : said.join("");
}

export const problemText = (problem: Partial<Problem>): string =>
  (problem.why?.length ?? 0) > 1 ? `${t("Tidak bisa diproses:")}\n${problemList(problem)}` : problemList(problem);

/** What an answer tells beside its figures. One that was kept by an earlier version has only the texts. */
export const remarkTexts = (texts: readonly string[], why?: readonly Reason[]): readonly string[] =>
  why?.map(toUser) ?? texts;
