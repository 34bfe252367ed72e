import { asProgram, sleptSince } from "../../core/call/call.ts";
import { hasOverslept, sleptMs } from "../../core/steady-clock.ts";
import type { TeamDesk } from "../../core/team/desk.ts";
import { type Move, roleAt } from "../../core/team/moves/move.ts";
import { guardPending, isGuardDecision } from "../../core/team/moves/order.ts";
import { failedHard, submitRiskReview } from "../../core/team/moves/risk.ts";
import { end, start } from "../../core/team/moves/turns.ts";
import type { LiveTeamSession, TeamSessionLog } from "../../shared/desks.ts";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import { userWords } from "../../shared/refusals/refusals.ts";
import type { RiskCheck, TeamCase, TeamCaseStatus, TeamRole } from "../../shared/team.ts";
import { checkTexts } from "../../shared/team-checks.ts";
import { eventKind, type TeamEvent } from "./events.ts";
import { RoleSessions, type RoleSessionsOptions } from "./role-sessions.ts";
import { RoleTurns } from "./role-turns.ts";
import { sessionLogs } from "./session-logs.ts";

const TICK_MS = 2000;
const TRACK_MS = 5000;
const GUARD_WATCH_MS = 20_000;

const PRE_ORDER: readonly TeamCaseStatus[] = ["new", "analysing", "challenging", "risk_review", "approved"];
/** Nothing of the case can be at the broker. */
const beforeOrder = ({ status, hand }: TeamCase) => PRE_ORDER.includes(status) && !hand.sending;

const waitsForPress = ({ status, mode }: TeamCase) => status === "approved" && mode === "advisor";
/** And it needs nobody to get there. An approval that waits for its user's press has a time of its own. */
const goesOnAlone = (one: TeamCase) => beforeOrder(one) && !waitsForPress(one);

const closedMeanwhile = (one: TeamCase) =>
  waitsForPress(one)
    ? t(
        "ZUV ditutup saat rencana ini menunggu Eksekusi Anda. Peluang ini tidak dilanjutkan; buat peluang baru bila masih perlu.",
      )
    : t("ZUV ditutup saat tim bekerja. Peluang ini tidak dilanjutkan; buat peluang baru bila masih perlu.");
const sleptMeanwhile = () =>
  t("Komputer tidur saat tim bekerja. Peluang ini tidak dilanjutkan; buat peluang baru bila masih perlu.");
const sendingCut = () =>
  t(
    "ZUV ditutup saat order peluang ini dikirim. Ordernya tidak ada di MT5: tidak terkirim, atau sudah dibatalkan di sana.",
  );

export interface TeamCoordinatorOptions extends RoleSessionsOptions {
  desk: TeamDesk;
  /** Why no AI may have an order sent on this account now: its cases without an order end, and no guard is woken. */
  held: (account: string) => string | undefined;
  onEvent: (event: TeamEvent) => void;
  /** In development: in place of the times between two passes and between two looks at the broker. */
  tickMs?: number;
}

/** What is kept of an open case between two passes; all that must outlive the program is in the store. */
interface Followed {
  /** What `sleptMs` was when it was first seen. */
  slept: number;
  seen?: TeamCase;
  stepping?: boolean;
  /** It changed while it was being stepped. */
  again?: boolean;
  /** The current risk review has its checks. */
  checked?: boolean;
  /** Its order was on its way when the program last ended. */
  orphaned?: boolean;
  trackedAt?: number;
  watchedAt?: number;
  /** The guard's last decision that the user knows of. */
  decision?: number;
}

/** Moves every open case of every account on. A case that waits for its broker holds up no other. */
export class TeamCoordinator {
  readonly #options: TeamCoordinatorOptions;
  readonly #sessions: RoleSessions;
  readonly #turns: RoleTurns;
  readonly #cases = new Map<number, Followed>();
  #timer: NodeJS.Timeout | undefined;
  #queued = false;
  #stopped = false;

  /** Ends the cases that the last run left without an order, before anybody can open a case or send an order. */
  constructor(options: TeamCoordinatorOptions) {
    this.#options = options;
    this.#sessions = new RoleSessions(options);
    this.#turns = new RoleTurns(options.team, this.#sessions, options.now);
    for (const one of options.team.followed()) {
      this.#safely(one, () => {
        const decision = options.team.notes(one.id).findLast(isGuardDecision)?.id;
        this.#cases.set(one.id, { slept: sleptMs(), seen: one, orphaned: one.hand.sending !== undefined, decision });
        if (beforeOrder(one)) this.#move(one.id, end("failed", closedMeanwhile(one)));
      });
    }
  }

  get live(): LiveTeamSession[] {
    return this.#sessions.live;
  }

  sessionLogs(caseId: number): Promise<TeamSessionLog[]> {
    return sessionLogs(this.#options.sessions, caseId);
  }

  start(): void {
    if (this.#stopped) return;
    // Positions are followed even when no session can have its files.
    this.#timer = setInterval(this.poke, this.#options.tickMs ?? TICK_MS).unref();
    this.poke();
    this.#sessions.prepare();
  }

  stop(): Promise<void> {
    this.#stopped = true;
    clearInterval(this.#timer);
    return this.#sessions.stop();
  }

  /** Asks for a pass soon, which is the program's own work, whoever asks. */
  readonly poke = (): void => {
    if (this.#queued || !this.#timer) return;
    this.#queued = true;
    setImmediate(() => {
      this.#queued = false;
      try {
        if (!this.#stopped) asProgram(() => this.#pass());
      } catch (error) {
        this.#options.log(errorText(error));
      }
    });
  };

  #pass(): void {
    const { team, desk, held } = this.#options;
    const open = new Map(team.followed().map((one) => [one.id, one]));
    for (const { caseId: id, role } of this.#sessions.live) {
      this.#safely({ id }, () => this.#retireIfOver(open.get(id) ?? team.need(id), role));
    }
    this.#sessions.killOverdue();

    for (const [id, followed] of this.#cases) {
      if (open.has(id)) continue;
      this.#cases.delete(id);
      this.#turns.forget(id);
      this.#safely({ id }, () => this.#announce(team.need(id), followed));
    }
    for (const one of open.values()) {
      const followed = this.#cases.get(one.id) ?? { slept: sleptMs() };
      this.#cases.set(one.id, followed);
      if (one.status !== "risk_review") followed.checked = false;
      this.#safely(one, () => this.#announce(one, followed));
      // Asked even while the case is being stepped, so that an order that has not left yet is held back.
      const why = beforeOrder(one) && (held(one.account) || desk.calledOff(one));
      if (why) this.#safely(one, () => this.#move(one.id, end("cancelled", why)));
      else if (goesOnAlone(one) && hasOverslept(followed.slept)) {
        this.#safely(one, () => this.#move(one.id, end("failed", sleptMeanwhile())));
      } else void this.#stepOnce(one, followed);
    }
  }

  #retireIfOver({ id, status, outcome }: TeamCase, role: TeamRole): void {
    const waits = role === "guard" ? status === "active" && this.#pendingEvent(id) : roleAt(status) === role;
    if (!waits) this.#sessions.retire(id, outcome === "cancelled" || outcome === "failed");
  }

  #announce(one: TeamCase, followed: Followed): void {
    const { team, onEvent } = this.#options;
    const before = followed.seen;
    followed.seen = one;
    const decision = before?.status === "active" ? team.notes(one.id).findLast(isGuardDecision) : undefined;
    if (decision && decision.id !== followed.decision) {
      followed.decision = decision.id;
      if (decision.data?.action !== "hold") onEvent({ kind: "guard", case: one, text: decision.text });
    }
    const kind = eventKind(before, one);
    if (kind) onEvent({ kind, case: one });
  }

  async #stepOnce(one: TeamCase, followed: Followed): Promise<void> {
    followed.again = followed.stepping;
    if (followed.stepping) return;
    followed.stepping = true;
    try {
      await this.#step(one, followed);
    } catch (error) {
      this.#options.log(`case ${one.id} (${one.status}):`, errorText(error));
    }
    followed.stepping = false;
    if (followed.again) this.poke();
  }

  async #step(one: TeamCase, followed: Followed): Promise<void> {
    const { id, status, hand, account } = one;
    if (hand.owed && this.#options.desk.reaches(account)) {
      if (this.#isDue(followed, "trackedAt", this.#options.tickMs ?? TRACK_MS)) await this.#options.desk.track(id);
    }
    if (hand.sending) {
      if (!this.#isDue(followed, "trackedAt", this.#options.tickMs ?? TRACK_MS)) return;
      await this.#options.desk.recover(id, followed.orphaned ? sendingCut() : undefined);
    } else if (status === "new") this.#move(id, start());
    else if (status === "risk_review" && !followed.checked) await this.#checkRisk(id, followed);
    else if (status === "approved") await this.#send(one, followed);
    else if (status === "waiting_entry" || status === "active") await this.#follow(one, followed);
    else this.#turns.give(one);
  }

  /** The risk role is asked only about a plan that the program's own checks allow. */
  async #checkRisk(id: number, followed: Followed): Promise<void> {
    let failed: RiskCheck[];
    try {
      failed = failedHard(await this.#options.desk.riskChecks(id));
    } catch (error) {
      if (this.#options.team.need(id).status !== "risk_review") return;
      const why = t("Hitungan risiko tidak bisa dibuat: {why}", { why: userWords(error) });
      return void this.#move(id, end("failed", why.slice(0, 380)));
    }
    followed.checked = true;
    followed.again = true;
    if (failed.length === 0) return;
    const list = failed.map(checkTexts).map(({ name, found }) => `${name} (${found})`);
    const reason = t("Ditolak hitungan aplikasi: {list}.", { list: list.join("; ") });
    this.#move(id, submitRiskReview("risk", { decision: "reject", reason }));
  }

  async #send({ id, mode, risk, account }: TeamCase, followed: Followed): Promise<void> {
    const { team, desk, now } = this.#options;
    if (mode === "advisor") {
      if (risk.lock && now() < Date.parse(risk.lock.expires_at)) {
        const isDue = desk.reaches(account) && this.#isDue(followed, "trackedAt", this.#options.tickMs ?? TRACK_MS);
        return void (isDue && (await desk.endIfStopMet(id)));
      }
      const why = t("Persetujuan risiko tidak dipakai sampai masa berlakunya habis. Tidak ada order yang dikirim.");
      return void this.#move(id, end("expired", why));
    }
    try {
      await desk.execute(id);
    } catch (error) {
      const after = team.need(id);
      if (after.status !== "approved" || after.hand.sending) throw error;
      if (after.mode === "advisor") return;
      // If the computer slept while the order was prepared, the next pass tries again, at the prices of then.
      if (sleptSince()) return;
      this.#move(id, end("failed", t("Order tidak terkirim: {why}", { why: userWords(error) }).slice(0, 380)));
    }
  }

  async #follow(before: TeamCase, followed: Followed): Promise<void> {
    const { desk, held } = this.#options;
    const { id, account } = before;
    // A guard who can't see the position would only use up its tries.
    if (!desk.reaches(account)) return;
    let one = before;
    if (this.#isDue(followed, "trackedAt", this.#options.tickMs ?? TRACK_MS)) one = await desk.track(id);
    // Nor can one decide anything in simulation or under the pause: wait, since its tries would be used up.
    if (one.status !== "active" || !desk.isLive(account) || held(account)) return;
    if (!this.#pendingEvent(id) && this.#isDue(followed, "watchedAt", GUARD_WATCH_MS)) {
      // The guard who answered the last event must not seem to hold the turn of the next.
      this.#sessions.retire(id, false);
      one = await desk.guardWatch(id);
    }
    const event = one.status === "active" && this.#pendingEvent(id);
    if (event && !this.#stopped) this.#turns.wakeGuard(one, event);
  }

  #pendingEvent(id: number): number | undefined {
    return guardPending(this.#options.team.notes(id))?.id;
  }

  /** A clock that was set back makes it due, too. */
  #isDue(followed: Followed, last: "trackedAt" | "watchedAt", everyMs: number): boolean {
    const now = this.#options.now();
    if (Math.abs(now - (followed[last] ?? -Infinity)) < everyMs) return false;
    followed[last] = now;
    return true;
  }

  #move(id: number, move: Move): TeamCase {
    return this.#options.team.move(id, move, this.#options.now());
  }

  #safely({ id }: { id: number }, work: () => unknown): void {
    try {
      work();
    } catch (error) {
      this.#options.log(`case ${id}:`, errorText(error));
    }
  }
}
