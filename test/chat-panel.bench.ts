/*
 * Feeds a long chat answer into the page in equal pieces, one per step, then sorts the frames'
 * work to read both figures.
 */
import { frameWork, median, withBenchPage } from "./bench-page.ts";

const LENGTH = 20_000;
const IN_A_FRAME = 80;
const BOUND_MS = 16.7;

export const benches = [
  {
    what: "a chat answer of 20,000 characters comes in: median frame; 99th percentile",
    bound: `under ${BOUND_MS} ms`,
    run: () =>
      withBenchPage("chat.tsx", async (page) => {
        const write = (i: number) => () => page.evaluate(`bench.write(${i * IN_A_FRAME}, ${(i + 1) * IN_A_FRAME})`);
        const steps = Array.from({ length: LENGTH / IN_A_FRAME }, (_, i) => write(i));
        const works = (await frameWork(page, steps)).toSorted((a, b) => a - b);
        // Of 250 sorted values this takes index 247, so the two slowest frames don't count.
        const high = works[Math.floor(0.99 * works.length)];
        return { figure: `${median(works).toFixed(1)} ms; ${high.toFixed(1)} ms`, ok: high < BOUND_MS };
      }),
  },
];
