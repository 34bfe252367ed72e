import type { TaskAccount } from "../../core/call/call.ts";
import type { Note } from "../../shim/endpoint.ts";

/** How long an AI program that tells nothing of its turns is taken to work for a prompt. */
const UNTOLD_MS = 10 * 60_000;
/** The same for a program that tells of its turns: if it is ended within one, it can't tell that. */
const LONGEST_MS = 2 * 60 * 60_000;

interface Work {
  task: number;
  account: string | undefined;
  until: number;
  taken: boolean;
  /** Its user has typed there since. */
  typed?: boolean;
  /** The AI has called a tool for it. */
  called?: boolean;
}

/**
 * The accounts of the scheduled tasks that AIs in the terminal work for, by the terminal's sessions. An AI program that
 * doesn't pass its session's number on (NaN) may be the one that got the last task.
 */
export class ScheduledWork {
  readonly #works = new Map<number, Work>();
  #last = 0;

  begin(task: number, account: string | undefined, session: number, now: number): void {
    this.#works.set(session, { task, account, until: now + UNTOLD_MS, taken: false });
    this.#last = session;
  }

  /** The first prompt that the AI takes is the task's. A "stop" before it still belongs to the turn before. */
  noted(note: Note, session: number, now: number): void {
    const work = this.#of(session);
    if (!work) return;
    if (note === "prompt" && !work.taken) {
      work.taken = true;
      work.until = now + LONGEST_MS;
    } else if (work.taken && (note === "prompt" || note === "stop")) {
      work.until = 0;
    }
  }

  /** Its user types there: an answer to what the AI asks for the task, or a prompt of their own. */
  typed(session: number): void {
    const work = this.#works.get(session);
    if (work) work.typed = true;
  }

  /** The AI calls a tool. Answers the tasks for which that may be the first call: without a session, of all. */
  calls(session: number, now: number): number[] {
    const works = [...this.#works].filter(
      ([id, work]) => (!session || id === session) && !work.called && now < work.until,
    );
    for (const [, work] of works) work.called = true;
    return works.map(([, { task }]) => task);
  }

  /** How the task's work stands in the session in which it was begun. `hasAi`: an AI program still runs there. */
  stateIn(task: number, session: number, hasAi: boolean, now: number): "on" | "over" | "cut" {
    const work = this.#works.get(session);
    if (work?.task !== task || now >= work.until) return "over";
    if (hasAi) return "on";
    // Who ends an AI program that tells nothing of its turns has usually read its answer.
    return !work.taken && work.called && work.typed ? "over" : "cut";
  }

  account(session: number, now: number): TaskAccount | undefined {
    const work = this.#of(session);
    if (!work?.account || now >= work.until) return undefined;
    // Only an AI program that tells of its turns shows whether the task goes on.
    return { key: work.account, isSure: work.taken || !work.typed };
  }

  /** Whether an AI may still be at work for this task. */
  isFor(task: number, now: number): boolean {
    return [...this.#works.values()].some((work) => work.task === task && now < work.until);
  }

  #of(session: number): Work | undefined {
    return this.#works.get(session || this.#last);
  }
}
