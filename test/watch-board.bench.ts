/*
 * Times redraws of a filled watch board, once with one of each kind changed and once with all, and
 * then checks that the board stops reading after it is left. The slower median must stay under the
 * bound.
 */
import { frameWork, withBenchPage } from "./bench-page.ts";

const REDRAWS = 15;
const BOUND_MS = 50;
const LONGER_THAN_A_POLL_MS = 11_000;

export const benches = [
  {
    what: "the watch board with 50 watches, 40 findings and 60 rounds, the work of a redraw: one of each changed; all",
    bound: `under ${BOUND_MS} ms; no read after leaving`,
    run: () =>
      withBenchPage("watch-board.tsx", async (page) => {
        // Index 49 is the last of the 50 cards, so the board is complete before timing starts.
        await page.locator(".watch-card").nth(49).waitFor({ state: "attached" });
        async function median(changed: number) {
          const redraw = () => page.evaluate(`bench.redraw(${changed})`);
          const times = await frameWork(page, Array(REDRAWS).fill(redraw));
          // The middle of 15 sorted times, index 7.
          return times.sort((a, b) => a - b)[(REDRAWS - 1) / 2];
        }
        const [one, all] = [await median(1), await median(60)];
        await page.evaluate("bench.leave()");
        // Outlasts a poll, so a timer that survived leaving would show up as a read.
        await page.waitForTimeout(LONGER_THAN_A_POLL_MS);
        const reads = await page.evaluate<number>("bench.reads");
        return {
          figure: `${one.toFixed(0)} ms; ${all.toFixed(0)} ms; ${reads} reads`,
          ok: Math.max(one, all) < BOUND_MS && reads === 0,
        };
      }),
  },
];
