import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

const TRIES = 20;
const PAUSE_MS = 25;

/** Written beside the file and moved over it: after a crash the file is the old one or the new one, never half of each. */
export function replaceFile(path: string, content: string | Uint8Array, mode?: number): void {
  mkdirSync(dirname(path), { recursive: true });
  const draft = `${path}.tmp`;
  writeFileSync(draft, content, { flush: true, mode });
  moveOver(draft, path);
}

/** The same for a file that is written often: the disk holds nothing else up. Never twice at once for the same file. */
export async function replaceFileMeanwhile(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const draft = `${path}.tmp`;
  await writeFile(draft, content, { flush: true });
  moveOver(draft, path);
}

function moveOver(draft: string, path: string): void {
  for (let tries = 1; ; tries++) {
    try {
      renameSync(draft, path);
      return;
    } catch (error) {
      // Windows keeps a file in its place while a virus scanner or the search index reads it.
      if (process.platform !== "win32" || tries === TRIES) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}
