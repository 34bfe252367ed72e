import type { Note } from "../../shim/endpoint.ts";

/** How long an AI program that tells nothing of its turns is taken to work for a prompt. */
const UNTOLD_MS = 10 * 60_000;
/** The same for a program that tells of its turns: if it is ended within one, it can't tell that. */
const LONGEST_MS = 2 * 60 * 60_000;

/** The account of the scheduled task that the AI in the terminal works for. */
export class ScheduledWork {
  #account: string | undefined;
  #until = 0;
  #taken = false;

  begin(account: string | undefined, now: number): void {
    this.#account = account;
    this.#until = now + UNTOLD_MS;
    this.#taken = false;
  }

  /** The first prompt that the AI takes is the task's. A "stop" before it still belongs to the turn before. */
  noted(note: Note, now: number): void {
    if (note === "prompt" && !this.#taken) {
      this.#taken = true;
      this.#until = now + LONGEST_MS;
    } else if (this.#taken && (note === "prompt" || note === "stop")) {
      this.#until = 0;
    }
  }

  account(now: number): string | undefined {
    return now < this.#until ? this.#account : undefined;
  }
}
