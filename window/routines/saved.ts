import { t } from "../../shared/i18n/t.ts";
import { MAX_ROUTINES } from "../../shared/routines.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";

type Answer = ToolAnswer<"list_routines">;
export type RoutineView = Extract<Answer, { steps: readonly unknown[] }>;

/** The routines of an answer, pinned ones first. Only a question with a name is answered with a single one. */
export const routinesOf = (answer: Answer | undefined): readonly RoutineView[] =>
  (answer && "routines" in answer && answer.routines) || [];

/** Tells of an AI that has made the routine or written in it. */
export function byAiText({ created_by, updated_by, ai_prompt }: RoutineView): string | undefined {
  if (created_by !== "user") return t("dibuat AI");
  return updated_by !== "user" || ai_prompt ? t("diubah AI") : undefined;
}

/** Of one whose schedule leaves it out until then. */
export const unreadText = (): string =>
  t(
    "Tidak diputar pada waktunya sebelum Anda membaca permintaan AI di dalamnya: buka akun ini, lalu tekan Putar di Rutinitas.",
  );

export const isFull = (routines: readonly RoutineView[]): boolean => routines.length >= MAX_ROUTINES;

export function useRoutineList(everyMs = 5000) {
  const { data, ...query } = useTool("list_routines", undefined, everyMs);
  return { ...query, routines: routinesOf(data) };
}

export const useRoutineCount = (): number => useRoutineList().routines.length;
