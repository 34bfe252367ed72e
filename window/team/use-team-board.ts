import type { TeamBoardData } from "../../shared/desks.ts";
import { windowApi } from "../base/api.ts";
import { refreshTool } from "../base/data/questions.ts";
import { type PushedSource, usePushed } from "../base/data/use-pushed.ts";

const BOARD: PushedSource<TeamBoardData> = {
  name: "teamBoard",
  read: () => windowApi.teamBoard(),
  onChange: (listener) => windowApi.onTeamChanged(listener),
  everyMs: 0,
};

/** The AI team's cases of the active account; another account's are never shown. A failed read leaves the last one. */
export const useTeamBoard = (): TeamBoardData | undefined => usePushed(BOARD).data;

/** Reads the board and the shown case again. */
export function reloadTeam(): void {
  refreshTool(BOARD.name);
  refreshTool("get_team_case");
}
