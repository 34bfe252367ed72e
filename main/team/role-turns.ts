import type { Move } from "../../core/team/moves/move.ts";
import { roleAt } from "../../core/team/moves/move.ts";
import { guardSkip } from "../../core/team/moves/order.ts";
import { attempt, end, notice, skipChallenge, skipReview, TRIES } from "../../core/team/moves/turns.ts";
import type { TeamStore } from "../../core/team/store.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { TeamCase, TeamRole } from "../../shared/team.ts";
import type { RoleSessions, TurnFailure } from "./role-sessions.ts";

const ROLE_NAMES = {
  analyst: "Analis",
  challenger: "Penentang",
  risk: "Manajer risiko",
  guard: "Penjaga posisi",
  reviewer: "Reviewer",
} as const satisfies Record<TeamRole, Phrase>;

const oneStop = (text: string) => text.replaceAll("..", ".");
const notInTime = () => t("tidak selesai dalam batas waktunya");

/** Gives each turn two sessions at most, and decides what becomes of a case whose role stays silent. */
export class RoleTurns {
  readonly #team: TeamStore;
  readonly #sessions: RoleSessions;
  readonly #now: () => number;
  /** Why a case's last session failed. */
  readonly #reasons = new Map<number, string>();
  /** The guard's tries belong to one event. */
  readonly #guardJobs = new Map<number, { event: number; tries: number; why?: string }>();

  constructor(team: TeamStore, sessions: RoleSessions, now: () => number) {
    this.#team = team;
    this.#sessions = sessions;
    this.#now = now;
  }

  /** Sees to it that the role whose turn it is has a session. */
  give(one: TeamCase): void {
    const { id, status, attempts } = one;
    const role = roleAt(status);
    if (!role || this.#sessions.holdsTurn(id)) return;
    const told = { role: t(ROLE_NAMES[role]), why: this.#reasons.get(id) ?? notInTime() };
    this.#reasons.delete(id);
    if (attempts >= TRIES) {
      const text = oneStop(t("{role} tidak menyelesaikan gilirannya dalam dua kali coba: {why}.", told));
      return void this.#move(id, givenUp(role, text));
    }
    const tried = this.#move(id, attempt());
    if (attempts > 0) this.#move(id, notice(t("{role}: {why}. Dicoba sekali lagi.", told), { role }));
    this.#sessions.open(tried, role, ({ reason, retry }) => {
      if (this.#team.need(id).status !== status) return;
      if (retry) this.#reasons.set(id, reason);
      else this.#move(id, hopeless(role, reason));
    });
  }

  /** Sees to it that the guard is asked about this event. */
  wakeGuard(one: TeamCase, event: number): void {
    const { id } = one;
    if (this.#sessions.holdsTurn(id)) return;
    const known = this.#guardJobs.get(id);
    const job = known?.event === event ? known : { event, tries: 0 };
    this.#guardJobs.set(id, job);
    if (job.tries >= TRIES) {
      const text = t("Penjaga posisi tidak bisa dimintai keputusan: {why}. Posisi tetap dijaga SL dan aturan di EA.", {
        why: job.why ?? notInTime(),
      });
      return void this.#move(id, guardSkip(oneStop(text)));
    }
    job.tries += 1;
    this.#sessions.open(one, "guard", ({ reason, retry }: TurnFailure) => {
      job.why = reason;
      if (!retry) job.tries = TRIES;
    });
  }

  forget(id: number): void {
    this.#reasons.delete(id);
    this.#guardJobs.delete(id);
  }

  #move(id: number, move: Move): TeamCase {
    return this.#team.move(id, move, this.#now());
  }
}

/** A case can do without its challenger and its reviewer, but not without a plan or a risk decision. */
function givenUp(role: TeamRole, text: string): Move {
  if (role === "reviewer") return skipReview(`${text} ${t("Peluang ditutup tanpa ulasan.")}`);
  if (role !== "challenger") return end("failed", text);
  return skipChallenge(`${text} ${t("Peluang diteruskan ke manajer risiko tanpa keberatan.")}`);
}

/** What becomes of a case if its role's second session would fail as the first did. */
function hopeless(role: TeamRole, why: string): Move {
  if (role === "reviewer") return skipReview(t("Ulasan tidak dibuat: {why}", { why }));
  return role === "challenger" ? skipChallenge(t("Penentang dilewati: {why}", { why })) : end("failed", why);
}
