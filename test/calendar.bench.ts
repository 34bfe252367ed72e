/*
 * Measures a calendar page in the browser: the work of a frame when its clock ticks, the changes
 * it makes while hidden, and the time to make a picture of it. The page's `bench` does the steps,
 * and each benchmark loads its own page.
 */
import { frameWork, median, withBenchPage } from "./bench-page.ts";

const TICK_BOUND_MS = 16;
const CARD_BOUND_MS = 500;

export const benches = [
  {
    what: "a calendar of 2,000 releases: the tick of a second, of a minute (all rows change); changes while hidden",
    bound: `under ${TICK_BOUND_MS} ms; none`,
    run: () =>
      withBenchPage("calendar.tsx", async (page) => {
        // Gives functions, not calls, as `frameWork` must start each tick itself, one to a frame.
        const ticks = (ms: number) => Array.from({ length: 20 }, () => () => page.evaluate(`bench.tick(${ms})`));
        const second = median(await frameWork(page, ticks(1000)));
        const minute = median(await frameWork(page, ticks(60_000)));
        const hidden = await page.evaluate<number>("bench.changesWhileHidden()");
        return {
          figure: `${second.toFixed(1)} ms, ${minute.toFixed(1)} ms; ${hidden}`,
          ok: Math.max(second, minute) < TICK_BOUND_MS && hidden === 0,
        };
      }),
  },
  {
    what: "a calendar card of 1080 × 1920: laid out, painted and encoded",
    bound: `under ${CARD_BOUND_MS} ms`,
    run: () =>
      withBenchPage("calendar.tsx", async (page) => {
        // The least of three: the others tell what else this computer was doing.
        const once = () => page.evaluate<number>("bench.storyCard()");
        // One after the other, so that no run slows another.
        const ms = Math.min(await once(), await once(), await once());
        return { figure: `${ms.toFixed(0)} ms`, ok: ms < CARD_BOUND_MS };
      }),
  },
];
