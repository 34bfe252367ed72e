import { asProgram } from "../../core/call/call.ts";
import type { RuntimeHooks } from "../../core/runtime.ts";
import { addUsage } from "../../core/team/moves/turns.ts";
import { teamCaller, teamSource } from "../../core/team/roles.ts";
import { toAdvisor } from "../../core/team/to-advisor.ts";
import { t } from "../../shared/i18n/t.ts";
import { mayBeReal } from "../../shared/status.ts";
import type { Program } from "../program.ts";
import { deskSessions } from "../seats/wiring.ts";
import { settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { alertTriggersIn } from "./alerts.ts";
import { TeamCoordinator, type TeamCoordinatorOptions } from "./coordinator.ts";
import { teamNote } from "./events.ts";

export const pausedText = ({ services }: Shell) =>
  services.runtime?.aiPause() && t("Trading oleh AI sedang dijeda. Lanjutkan dulu di aplikasi.");

/** Real money needs the user's word, account by account. An account whose kind nobody knows counts as real. */
function teamSendOff(shell: Shell, account: string): string | undefined {
  const allowed =
    !mayBeReal(shell.services.runtime?.book.get(account)) || settingsOf(shell).team.sendAccounts.includes(account);
  if (!account || allowed) return undefined;
  return t(
    'Akun real: tim belum Anda izinkan mengirim order di akun ini, jadi peluang ini berjalan sebagai simulasi. Nyalakan "Izinkan tim mengirim order di akun ini" di Pengaturan bila ingin order sungguhan.',
  );
}

export const teamHooks = (shell: Shell) =>
  ({
    teamSettings: () => settingsOf(shell).team,
    teamBlocked: () => pausedText(shell),
    teamSendOff: (account) => teamSendOff(shell, account),
    alertTriggers: async () => alertTriggersIn(await shell.texts.read()),
    onTeamChanged() {
      shell.services.team?.poke();
      shell.teamPush();
      // The watches' board also shows the cases that a watch handed over.
      shell.watchPush();
    },
  }) satisfies Partial<RuntimeHooks>;

export function startTeam(shell: Program): TeamCoordinator {
  const { services, switches, ai, quit } = shell;
  const log = (...words: unknown[]) => shell.log("team:", ...words);
  const rt = services.runtime!;
  const options: TeamCoordinatorOptions = {
    team: rt.team,
    context: rt.context,
    accounts: rt.book,
    desk: rt.teamDesk,
    sessions: deskSessions(shell, "team"),
    prefs: () => ({ ...settingsOf(shell).team, language: shell.language }),
    held: () => rt.aiPause() && t("Order dari AI dijeda, jadi peluang ini berakhir. Tidak ada order yang dikirim."),
    onEvent(event) {
      if (settingsOf(shell).notifications) shell.showNote(teamNote(event, rt));
    },
    onSessions: shell.teamPush,
    onEnded: (caseId, role) => ai.ended(teamSource(role, caseId)),
    tickMs: Number(switches.taskMs) || undefined,
    now: Date.now,
    log,
  };
  const coordinator = asProgram(() => new TeamCoordinator(options));
  // Until all services have started, a session finds no door, and it isn't known which AI service it works with.
  shell.started.then(() => shell.startupError === undefined && coordinator.start()).catch(log);
  shell.on("settings", ({ team }, before) => {
    if (team.mode === "advisor" && before.team.mode !== "advisor") asProgram(() => toAdvisor(rt));
  });
  // The board tells the limits, and whether the team may send.
  shell.on("settings", shell.teamPush);
  quit.atEnd("team", () => coordinator.stop());
  return coordinator;
}

/** Counts a role's tool call into its case. */
export function countTeamCall({ services }: Shell, source: string): void {
  const seat = teamCaller(source);
  if (seat) services.runtime?.team.move(seat.caseId, addUsage(seat.role, { calls: 1 }));
}
