/*
 * Serves the team's board and the session logs of one case. The board is made from whatever
 * services exist at that moment, whereas the logs wait for the team service.
 */
import { z } from "zod";
import { CH } from "../../shared/channels.ts";
import type { Shell } from "../shell.ts";
import { teamBoard } from "../team/board.ts";
import { attempt, type Ipc } from "./ipc.ts";

/**
 * Ids start at 1; zero, fractions and texts such as "1" are refused.
 */
const caseId = z.int().positive();

export function registerTeamIpc(ipc: Ipc, shell: Shell): void {
  const { services } = shell;
  // Without a team service the board gets an empty list of live work, and doesn't fail.
  ipc.handle(CH.teamBoard, () => attempt(() => teamBoard(services.runtime, services.team?.live ?? [])));
  // parse throws inside attempt, so a bad id comes back as a failed answer.
  ipc.handle(CH.teamSessions, (id) => attempt(async () => (await shell.service("team")).sessionLogs(caseId.parse(id))));
}
