import { existsSync, rmSync, writeFileSync } from "node:fs";
import { z } from "zod";
import type { AiPause } from "../../shared/status.ts";
import { readJsonFile } from "../read-json-file.ts";
import { replaceFile } from "../replace-file.ts";

const MAX_REASON = 200;

const pauseSchema = z.object({
  paused: z.boolean(),
  by: z.enum(["user", "ai"]).catch("user"),
  ais: z.string().array().optional().catch(undefined),
  reason: z
    .string()
    .catch("")
    .transform((reason) => reason.slice(0, MAX_REASON)),
  at: z.string().catch(() => new Date().toISOString()),
});

/** Whose pause it is: the user's, or that of these AIs. */
export type PausedBy = "user" | readonly string[];

export function aiPause(by: PausedBy, reason = "", at = new Date().toISOString()): AiPause {
  const whose = by === "user" ? { by } : { by: "ai" as const, ais: by };
  return { paused: true, ...whose, reason: reason.trim().slice(0, MAX_REASON), at };
}

/** The stored pause; nothing if trading by AI isn't paused. */
function read(file: string): AiPause | undefined {
  if (!existsSync(file)) return undefined;
  const { paused, ...pause } = pauseSchema.parse(readJsonFile(file));
  return paused ? { paused, ...pause } : undefined;
}

/** Stores the pause, or its end, so that it holds after the next start, even if the disk is full. Fails if it can't. */
function write(file: string, pause: AiPause | undefined): void {
  try {
    replaceFile(file, `${JSON.stringify(pause ?? { paused: false })}\n`);
  } catch {
    // Neither needs room on the disk: without a file there is no pause, and an unreadable file counts as a pause.
    if (pause) writeFileSync(file, "");
    else rmSync(file, { force: true });
  }
}

/** Keeps the pause for the next start. Without its file there is none, so a copy holds where that got lost. */
export class AiPauseFile {
  readonly #file: string;
  readonly #copy: string;
  /** Hears that the pause is on disk now, after the disk had refused it. */
  readonly #caughtUp: () => void;
  #latest: AiPause | undefined;
  /** The files that the disk hasn't let have the latest. */
  readonly #behind = new Set<string>();

  constructor(file: string, copy: string, caughtUp: () => void) {
    this.#file = file;
    this.#copy = copy;
    this.#caughtUp = caughtUp;
  }

  read(): AiPause | undefined {
    return read(existsSync(this.#file) ? this.#file : this.#copy);
  }

  /** Whether there is a pause that would end with the program. */
  get isUnsaved(): boolean {
    return this.#latest !== undefined && this.#behind.has(this.#file);
  }

  /** Fails if it can't be written; `catchUp` does it later. */
  write(pause: AiPause | undefined): void {
    this.#latest = pause;
    this.#behind.add(this.#copy).add(this.#file);
    this.#writeLatest();
  }

  /** Writes what holds by now, if the disk wouldn't take it before. Fails while it still doesn't. */
  catchUp(): void {
    const wasUnsaved = this.isUnsaved;
    try {
      this.#writeLatest();
    } finally {
      if (wasUnsaved && !this.isUnsaved) this.#caughtUp();
    }
  }

  #writeLatest(): void {
    const failures: unknown[] = [];
    for (const file of this.#behind) {
      try {
        write(file, this.#latest);
        this.#behind.delete(file);
      } catch (error) {
        failures.push(error);
      }
    }
    if (failures.length > 0) throw failures[0];
  }
}
