import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { mkdir, rename, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { refuse } from "../shared/refusals/refusals.ts";

const TRIES = 80;
const PAUSE_MS = 25;

let mayWait = true;

/** For what is tried again and again by itself: a file that stays held would hold up the whole program each time. */
export function withoutWaiting(work: () => void): void {
  mayWait = false;
  try {
    work();
  } finally {
    mayWait = true;
  }
}

/** Written beside the file and moved over it: after a crash the file is the old one or the new one, never half of each. */
export function replaceFile(path: string, content: string | Uint8Array, mode?: number): void {
  mkdirSync(dirname(path), { recursive: true });
  const draft = `${path}.tmp`;
  onceFree(path, () => writeFileSync(draft, content, { flush: true, mode }));
  onceFree(path, () => renameSync(draft, path));
}

/** As `replaceFile`, but without blocking, for a file that is written often. Never twice at once for the same file. */
export async function replaceFileMeanwhile(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const draft = `${path}.tmp`;
  await writeFile(draft, content, { flush: true });
  for (let tries = 1; ; tries++) {
    try {
      return await rename(draft, path);
    } catch (error) {
      mayTryAgain(path, error, tries);
      await wait(PAUSE_MS);
    }
  }
}

/** Tries again for two seconds while a virus scanner, the search index or a synchronised folder holds the file. */
export function onceFree<T>(path: string, work: () => T): T {
  for (let tries = 1; ; tries++) {
    try {
      return work();
    } catch (error) {
      mayTryAgain(path, error, tries);
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}

function mayTryAgain(path: string, error: unknown, tries: number): void {
  const { code } = error as NodeJS.ErrnoException;
  // Outside Windows, EPERM and EACCES mean a missing right, and waiting doesn't help.
  const held = code === "EBUSY" || (process.platform === "win32" && (code === "EPERM" || code === "EACCES"));
  if (!held) throw error;
  if (tries === TRIES || !mayWait) throw refuse("file_held", { file: path });
}
