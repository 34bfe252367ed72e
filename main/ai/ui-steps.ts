import { lastingName, sourceOf } from "../../core/call/call.ts";
import { type Act, permit, type Question, type Rules } from "../../core/call/may.ts";
import { operationOf } from "../../core/call/operations.ts";
import { recordOf } from "../../shared/is-record.ts";
import { because, Refusal, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type UiSource, uiSourceOf } from "../../shared/settings.ts";
import { STOP_HOLD_MS } from "../../shared/ui-control.ts";

/** A session of operating the window ends this long after its last step. */
const SESSION_MS = 30_000;
const MINUTE_MS = 60_000;
/** How long after a scheduled prompt the terminal's AI counts as working for it. */
const SCHEDULED_MS = 600_000;

interface UiStepsHooks {
  rules: () => Rules;
  /** When the terminal's AI was last given a scheduled prompt; 0 for never. */
  scheduledAt: () => number;
  /** Measures how long something takes; not the time of day. */
  now: () => number;
}

interface Step {
  /** The user must allow this first. */
  ask?: Question;
  /** The first change of a new session. */
  fresh?: true;
}

/** Counts the steps of AIs in the window: one AI at a time operates it, and no longer than the user's limits let it. */
export class UiSteps {
  readonly #hooks: UiStepsHooks;
  /** Whose it is (`lastingName`): a client may well open a new connection for each of its steps. */
  #session: { ai: string; at: number; hasChanged: boolean } | undefined;
  /**
   * How many changes each AI has made in its latest session. One that has reached the user's limit begins no other: it would
   * only have to wait, with nobody there to see it go on.
   */
  readonly #made = new Map<string, number>();
  /** The changes of the last minute, of all callers together. */
  #steps: number[] = [];
  /** The AIs that were refused a step at a limit: to their user they have stopped. */
  readonly #atLimit = new Set<string>();
  /** When its user last stopped each AI. */
  readonly #stopped = new Map<string, number>();
  /** The scheduled prompt whose work the user allowed. */
  #allowedRun = 0;

  constructor(hooks: UiStepsHooks) {
    this.#hooks = hooks;
  }

  /** The present caller begins an operation. Fails when it may not. */
  begin(op: string, request: Record<string, unknown> = {}): Step {
    const [source, ai] = [uiSourceOf(sourceOf()), lastingName()];
    const { scheduledAt, now: clock } = this.#hooks;
    const [rules, now] = [this.#hooks.rules(), clock()];
    const scheduled = source && this.scheduledNow(source) && scheduledAt() !== this.#allowedRun;
    const act: Act = { do: "operate", op, patch: recordOf(request.patch), scheduled };
    const ask = permit(act, rules);
    const needs = operationOf(op)?.needs;
    if (!ai || needs === "off" || needs === "view") return {};
    this.#checkNotStopped();

    const live = this.#session && now - this.#session.at < SESSION_MS ? this.#session : undefined;
    if (live && live.ai !== ai) throw refuse("another_ai_operates", { ai: live.ai });
    const hasChanged = live?.hasChanged ?? false;
    if (needs === "guide") {
      this.#session = { ai, at: now, hasChanged };
      return {};
    }

    const limit = this.#limitOf(ai);
    if (limit) {
      this.#atLimit.add(ai);
      if (limit.code === "steps_per_minute") this.end();
      throw new Refusal([limit]);
    }
    this.#atLimit.delete(ai);
    // A step counts from here on, whatever becomes of it.
    this.#steps.push(now);
    this.#made.set(ai, hasChanged ? (this.#made.get(ai) ?? 0) + 1 : 1);
    this.#session = { ai, at: now, hasChanged: true };
    return { ...(ask && { ask }), ...(!hasChanged && { fresh: true }) };
  }

  /** The user let the present scheduled run operate the window. */
  scheduledAllowed(): void {
    this.#allowedRun = this.#hooks.scheduledAt();
  }

  scheduledNow(source: UiSource): boolean {
    const at = this.#hooks.scheduledAt();
    return source === "terminal" && at > 0 && this.#hooks.now() - at < SCHEDULED_MS;
  }

  /** The user lets this AI go on after a limit. The session stays the same one, so its undo reaches as far back. */
  resume(ai: string): void {
    this.#steps = [];
    this.#made.delete(ai);
    this.#atLimit.delete(ai);
  }

  /** The user stopped this AI, which may go on by itself: for a while it is kept off their screen and data. */
  stopped(ai: string): void {
    this.#stopped.set(ai, this.#hooks.now());
    if (this.#session?.ai === ai) this.end();
  }

  /**
   * Fails while the AI whose call this is may change nothing of its user's: they have stopped it, or it has been stopped at one
   * of their limits. What it changes outside of the window is no step, but it has stopped with that, too.
   */
  checkMayChange(): void {
    this.#checkNotStopped();
    const ai = lastingName() ?? "";
    const limit = this.#atLimit.has(ai) && this.#limitOf(ai);
    if (limit) throw new Refusal([limit]);
  }

  end(): void {
    this.#session = undefined;
  }

  /** Fails for a while after the user has stopped the AI whose call this is. */
  #checkNotStopped(): void {
    const at = this.#stopped.get(lastingName() ?? "");
    if (at !== undefined && this.#hooks.now() - at < STOP_HOLD_MS) throw refuse("user_stopped_action");
  }

  /** The limit of its user's that this AI has reached, if any. */
  #limitOf(ai: string): Reason | undefined {
    const now = this.#hooks.now();
    const { stepsPerMinute, stepsPerSession } = this.#hooks.rules().permissions;
    this.#steps = this.#steps.filter((at) => now - at < MINUTE_MS);
    if (stepsPerMinute > 0 && this.#steps.length >= stepsPerMinute) {
      return because("steps_per_minute", { limit: stepsPerMinute });
    }
    const isOver = stepsPerSession > 0 && (this.#made.get(ai) ?? 0) >= stepsPerSession;
    return isOver ? because("steps_per_session", { limit: stepsPerSession }) : undefined;
  }
}
