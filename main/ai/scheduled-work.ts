import type { Note } from "../../shim/endpoint.ts";

/** How long an AI program that tells nothing of its turns is taken to work for a prompt. */
const UNTOLD_MS = 10 * 60_000;
/** For one that was ended within its turn: it doesn't tell that either. */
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

  /** The next prompt that the AI takes is the task's; the turn before may still have to stop. */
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
