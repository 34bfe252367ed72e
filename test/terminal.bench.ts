/*
 * Measures how one shell session copes with a flood of coloured output. `run` writes the flood
 * file into a temporary home, opens a window whose shells live there and lets `flood` do the work.
 * `flood` notes the memory held, prints the file in the last of four sessions, and passes only if
 * both the longest task and the memory growth stay under their bounds.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { taskTimes } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";
import { shellHome, shows } from "./terminal-home.ts";

const MEGABYTES = 50;
/**
 * Plain ASCII, 68 characters with the escape sequences, so its length is also its size in bytes.
 */
const LINE = `\x1b[32mXAUUSD\x1b[0m ${"3241.50 ".repeat(5)}\x1b[1mBUY\x1b[0m\n`;
const TASK_BOUND_MS = 100;
/** The 5,000 lines of the scrollback take 12 bytes a cell: 12 MB in a window that is 200 cells wide. */
const GROWTH_BOUND_MB = 15;

/**
 * Garbage is collected first, so that only what is still reachable counts.
 */
async function megabytesHeld(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("HeapProfiler.collectGarbage");
  const { usedSize, backingStorageSize } = await devtools.send("Runtime.getHeapUsage");
  await devtools.detach();
  return (usedSize + backingStorageSize) / 2 ** 20;
}

async function flood(page: Page) {
  await page.getByRole("button", { name: "Buka terminal AI" }).click();
  await shows(page, "shell>");
  // Each session must show its prompt before the next is opened; the fourth stays in view and
  // takes the typing.
  for (let hidden = 0; hidden < 3; hidden++) {
    await page.getByRole("button", { name: "Sesi baru" }).click();
    await shows(page, "shell>");
  }
  const before = await megabytesHeld(page);
  const start = performance.now();
  const tasks = await taskTimes(page, async () => {
    // The shell works out the sum, so the echoed command doesn't contain `end-2` and can't end the
    // wait early.
    await page.keyboard.type("/bin/cat ~/flood; echo end-$((1 + 1))\n");
    await shows(page, "end-2", 300_000);
  });
  const seconds = (performance.now() - start) / 1000;
  const grown = (await megabytesHeld(page)) - before;
  const longest = tasks.reduce((most, task) => Math.max(most, task));
  return {
    figure: `${longest.toFixed(0)} ms, ${grown.toFixed(1)} MB (in ${seconds.toFixed(0)} s)`,
    ok: longest < TASK_BOUND_MS && grown < GROWTH_BOUND_MB,
  };
}

export const benches = [
  {
    what: `${MEGABYTES} MB through a terminal tab beside three hidden ones: the window's longest task, and the memory kept`,
    bound: `under ${TASK_BOUND_MS} ms and ${GROWTH_BOUND_MB} MB`,
    async run() {
      const home = mkdtempSync(join(tmpdir(), "zuv-bench-"));
      // Rounded up: 52,428,800 / 68 gives 771,012 lines.
      writeFileSync(join(home, "flood"), LINE.repeat(Math.ceil((MEGABYTES * 2 ** 20) / LINE.length)));
      try {
        return await withWindow(1, flood, { language: "id" }, 0, shellHome(home).env);
      } finally {
        rmSync(home, { recursive: true, force: true });
      }
    },
  },
];
