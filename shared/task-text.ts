import { t } from "./i18n/t.ts";

interface TaskWork {
  prompt: string;
  routine?: string;
  team?: { symbol: string; request: string };
}

/** What a scheduled task does, for its user: the stored prompt of a team case or a routine is for AIs. */
export function taskText({ routine, team, prompt }: TaskWork): string {
  if (team) return `${t("Tim Trading AI")}, ${team.symbol}: ${team.request}`;
  return routine === undefined ? prompt : t("Putar rutinitas {name}", { name: routine });
}
