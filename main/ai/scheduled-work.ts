import type { TaskAtWork } from "../../core/call/call.ts";
import { hasOverslept, sleptMs } from "../../core/steady-clock.ts";
import type { Held, HeldTask } from "../../shared/no-order.ts";
import type { Note } from "../../shim/endpoint.ts";

/** How long an AI program that tells nothing of its turns is taken to work for a prompt. */
const UNTOLD_MS = 10 * 60_000;
/** The same for a program that tells of its turns: if it is ended within one, it can't tell that. */
const LONGEST_MS = 2 * 60 * 60_000;
/** So long an AI waits to hear whether its stopped task goes on. */
const ANSWER_MS = 60_000;

interface Work {
  task: number;
  account: string | undefined;
  until: number;
  taken: boolean;
  /** Its user has typed there since. */
  typed?: boolean;
  /** The AI has called a tool for it. */
  called?: boolean;
  stopped?: Stop;
  /** For which words it opens nothing without its user. None once they have asked for something there since. */
  held: Held | undefined;
  /** What `sleptMs` was when its user last asked for something in the terminal, or the task began. */
  slept: number;
}

/** Its user has cancelled or paused the task. */
interface Stop {
  /** Settled once they have said whether the AI goes on all the same, or were not asked. */
  answered: Promise<void>;
  settle: () => void;
  /** The AI has read of it. */
  told?: true;
  /** Its user has asked for something there since. */
  asked?: true;
}

/** An AI program that tells nothing of its turns may be at work for long. */
const isOver = ({ until, taken }: Work, session: number, now: number): boolean => now >= until && (taken || !session);

/**
 * The scheduled tasks that AIs in the terminal work for, by the terminal's sessions. An AI program that doesn't pass its
 * session's number on (NaN) may be the one that got the last task. `now` measures how long an AI works; it is no time of day.
 */
export class ScheduledWork {
  readonly #works = new Map<number, Work>();
  /** By task: the session in which an AI was last given its prompt. */
  readonly #sessions = new Map<number, number>();
  #last = 0;

  begin(task: number, account: string | undefined, session: number, now: number, held?: Held): void {
    this.#works.set(session, { task, account, until: now + UNTOLD_MS, taken: false, held, slept: sleptMs() });
    this.#sessions.set(task, session);
    this.#last = session;
  }

  /** Where its last answer stands, whatever that AI was asked since. */
  sessionOf(task: number): number | undefined {
    return this.#sessions.get(task);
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

  at(session: number, now: number): TaskAtWork | undefined {
    const work = this.#of(session);
    if (!work || now >= work.until) return undefined;
    // Only an AI program that tells of its turns shows whether the task goes on.
    return { id: work.task, account: work.account, isSure: work.taken || !work.typed };
  }

  /** Its user has cancelled or paused the task. `asks`: whether they are asked if its AI goes on all the same. */
  stop(task: number, asks: boolean, now: number): void {
    // The AI of an earlier run may work for its user by now.
    for (const work of this.#for(task).filter(({ until }) => now < until)) {
      let settle = () => {};
      const answered = new Promise<void>((resolve) => {
        settle = resolve;
      });
      work.stopped = { answered, settle };
      if (asks) setTimeout(settle, ANSWER_MS).unref();
      else settle();
    }
  }

  /** Its user has answered that. Tells whether the AI had given up its trades by then. */
  answer(task: number, goesOn: boolean): boolean {
    const stops = this.#for(task).flatMap((work) => {
      const { stopped } = work;
      if (goesOn) work.stopped = undefined;
      return stopped ?? [];
    });
    for (const { settle } of stops) settle();
    return stops.some(({ told }) => told === true);
  }

  /** What would trade waits for that answer. */
  async answered(session: number): Promise<void> {
    await this.#of(session)?.stopped?.answered;
  }

  /** The AI has read that it trades no more for its task. */
  told(session: number): void {
    const stopped = this.#of(session)?.stopped;
    if (stopped) stopped.told = true;
  }

  /**
   * Its user asks for something there, `inWords` unless they only press Enter. An AI that hasn't read of the stop may come to the
   * task's trades all the same.
   */
  asked(session: number, inWords = true): void {
    const asked = this.#works.get(session);
    if (asked?.stopped) asked.stopped.asked = true;
    // An AI program that tells of its turns tells when their own begins. Before that they only answer what it asks for the task.
    if (asked && inWords && !asked.taken) asked.held = undefined;
    // An AI program that doesn't tell its session may be the one that they ask.
    for (const work of this.#works.values()) work.slept = sleptMs();
  }

  /** Whether the AI may still come to what its task wanted before the computer slept. */
  overslept(session: number, now: number): boolean {
    const work = this.#of(session);
    return work !== undefined && now < work.until && hasOverslept(work.slept);
  }

  /** The task that its user has stopped, as long as the AI may still work for it. */
  stopped(session: number, now: number): number | undefined {
    const work = this.#of(session);
    if (!work?.stopped || (work.stopped.told && work.stopped.asked)) return undefined;
    return isOver(work, session, now) ? undefined : work.task;
  }

  /** The task that leaves new orders to its user, as long as the AI may still work for it. */
  orderless(session: number, now: number): HeldTask | undefined {
    const work = this.#of(session);
    return work?.held && !isOver(work, session, now) ? { task: work.task, ...work.held } : undefined;
  }

  /** Whether an AI may still be at work for this task. */
  isFor(task: number, now: number): boolean {
    return [...this.#works.values()].some((work) => work.task === task && now < work.until);
  }

  #for(task: number): Work[] {
    return [...this.#works.values()].filter((work) => work.task === task);
  }

  #of(session: number): Work | undefined {
    return this.#works.get(session || this.#last);
  }
}
