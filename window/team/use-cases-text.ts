import { t } from "../../shared/i18n/t.ts";
import { isRunning } from "./cases.ts";
import { useTeamBoard } from "./use-team-board.ts";

/** How many of the team's cases are open, in words; none when there are none. */
export function useTeamCasesText(): string | undefined {
  const board = useTeamBoard();
  const open = board?.cases.filter(isRunning).length ?? 0;
  return open > 0 ? t("{n} peluang berjalan", { n: open }) : undefined;
}
