import { addUsage } from "../../core/team/moves/turns.ts";
import { roleTools, teamSource } from "../../core/team/roles.ts";
import type { TeamStore } from "../../core/team/store.ts";
import type { LiveTeamSession } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Language, TeamSettings } from "../../shared/settings.ts";
import { type TeamCase, type TeamRole, TURN_MINUTES } from "../../shared/team.ts";
import type { SessionFailure } from "../seats/failure.ts";
import type { DeskSession } from "../seats/session.ts";
import type { DeskSessions } from "../seats/sessions.ts";
import { type Accounts, type Standing, standingLines } from "../seats/standing.ts";
import { brief, SYSTEM_PROMPT } from "./briefs.ts";
import { modelFor } from "./models.ts";
import { transcripts } from "./session-logs.ts";

/** How long a session whose turn is over may take to end by itself and tell what it used. */
const GRACE_MS = 8000;
const TRANSCRIPT_DAYS = 30;

export interface RoleSessionsOptions {
  team: TeamStore;
  context: Standing;
  accounts: Accounts;
  sessions: DeskSessions;
  prefs: () => Pick<TeamSettings, "preset" | "models"> & { language: Language };
  /** A session started or ended. */
  onSessions: () => void;
  onEnded: (caseId: number, role: TeamRole) => void;
  now: () => number;
  log: (...words: string[]) => void;
}

export type TurnFailure = Pick<SessionFailure, "reason" | "retry">;

interface Seated {
  role: TeamRole;
  model: string;
  session: DeskSession;
}

/** The sessions of the team's roles: at most one holds a case's turn, and those before it are on their way out. */
export class RoleSessions {
  readonly #options: RoleSessionsOptions;
  readonly #current = new Map<number, Seated>();
  /** Since when their turn is over. */
  readonly #retired = new Map<DeskSession, number>();
  #count = 0;

  constructor(options: RoleSessionsOptions) {
    this.#options = options;
  }

  prepare(): void {
    const { sessions } = this.#options;
    sessions.prepare();
    sessions.prune({ days: TRANSCRIPT_DAYS });
    // A case outlives a restart, and its later sessions must not write into its earlier transcripts.
    this.#count = transcripts(sessions).at(-1)?.n ?? 0;
  }

  get live(): LiveTeamSession[] {
    return [...this.#current].map(([caseId, { role, model, session }]) => {
      return { caseId, role, model, started: session.started, deadline: session.deadline };
    });
  }

  holdsTurn(caseId: number): boolean {
    return this.#current.has(caseId);
  }

  /** `lapsed` hears of an end that came while the session still held the turn. */
  open(one: TeamCase, role: TeamRole, lapsed: (failure: TurnFailure) => void): void {
    const { team, context, accounts, sessions, prefs, onSessions, onEnded, now, log } = this.#options;
    const { id, account } = one;
    const { language, ...choice } = prefs();
    const model = modelFor(choice, role);
    const minutes = TURN_MINUTES[role];
    const n = ++this.#count;
    const session = sessions.open({
      name: `${id}-${role}-${n}`,
      seat: { source: teamSource(role, id), account, tools: roleTools(role), wishes: context.wishes() },
      model,
      systemPrompt: SYSTEM_PROMPT,
      brief: brief(one, role, language, minutes, standingLines(context, accounts, account), now()),
      minutes,
      onEnd: ({ exitCode, failure }, ended) => {
        const { tokens } = ended.output;
        const held = this.#current.get(id)?.session === ended && this.#current.delete(id);
        this.#retired.delete(ended);
        log(
          `case ${id}: ${role} session ${n} ended (${exitCode ?? "-"}, ${ended.killed ?? "by itself"}, ${tokens} tokens)`,
        );
        if (held) lapsed(turnFailure(ended, failure, minutes));
        // The role's next session may be at work already, under the same name.
        if (this.#current.get(id)?.role !== role) onEnded(id, role);
        onSessions();
        team.move(id, addUsage(role, { sessions: 1, ...ended.spent }));
      },
    });
    this.#current.set(id, { role, model, session });
    log(`case ${id}: ${role} session ${n} started (${model})`);
    onSessions();
  }

  /** The session's turn is over: it loses its seat now, and its life after the grace. */
  retire(caseId: number, atOnce: boolean): void {
    const session = this.#current.get(caseId)?.session;
    if (!session) return;
    this.#current.delete(caseId);
    this.#retired.set(session, this.#options.now());
    session.unseat();
    if (atOnce) session.kill("turn over");
    this.#options.onSessions();
  }

  killOverdue(): void {
    const now = this.#options.now();
    for (const { session } of this.#current.values()) if (now >= session.deadline) session.kill("timeout");
    for (const [session, since] of this.#retired) if (now - since >= GRACE_MS) session.kill("turn over");
  }

  /** Ends every session. Their ends only book what they used. */
  stop(): Promise<void> {
    this.#current.clear();
    return this.#options.sessions.stop("stopped");
  }
}

function turnFailure({ killed, output }: DeskSession, failure: SessionFailure, minutes: number): TurnFailure {
  if (killed === "timeout") return { reason: t("tidak selesai dalam {n} menit", { n: minutes }), retry: true };
  return failure.retry && output.mcpOk === false ? { reason: t("sesi tidak tersambung ke ZUV"), retry: true } : failure;
}
