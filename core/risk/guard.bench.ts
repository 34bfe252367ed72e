/*
 * Measures how long the guard takes for a preview, for a quick order within a burst, and how long
 * a large grid holds up the event loop. The measurements each run on a terminal of their own,
 * started by onTerminal, and come back as a printable figure with an ok that compares the
 * unrounded value with the bound. The exported list pairs them with their wording; a bound there
 * is only text, so it has to be changed together with the number in the code.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { asOwners } from "../../test/owners-benches.ts";

const buy = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 } as const;

async function onTerminal<T>(
  answerEvery: number,
  work: (made: Awaited<ReturnType<typeof guardedTerminal>>) => Promise<T>,
): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), "guard-bench-"));
  const made = await guardedTerminal({}, { answerEvery }, join(folder, "audit.sqlite"));
  try {
    return await work(made);
  } finally {
    // The terminal stops before its folder goes, since the audit database lies in that folder.
    // Both happen also where the work throws.
    await made.stop();
    rmSync(folder, { recursive: true });
  }
}

/**
 * Gives the worst run, not the average, so one slow call is enough to break a bound.
 */
async function slowestOf(times: number, work: () => Promise<unknown>): Promise<number> {
  let slowest = 0;
  for (let i = 0; i < times; i++) {
    const start = performance.now();
    await work();
    slowest = Math.max(slowest, performance.now() - start);
  }
  return slowest;
}

const preview = () =>
  onTerminal(100, async ({ guard }) => {
    // Not timed: the figure covers the ten previews after this first one.
    await guard.previewOpen(buy);
    const slowest = await slowestOf(10, () => guard.previewOpen(buy));
    return { figure: `${slowest.toFixed(0)} ms`, ok: slowest < 400 };
  });

const secondClick = () =>
  onTerminal(100, async ({ guard }) => {
    // The untimed first order begins the burst that the five measured ones belong to.
    await guard.quickOpen(buy);
    const slowest = await slowestOf(5, () => guard.quickOpen(buy));
    return { figure: `${slowest.toFixed(0)} ms`, ok: slowest < 150 };
  });

/** The grid's terminal answers at once: nothing but the work itself then stands between two steps. */
const grid = () =>
  onTerminal(0, ({ guard }) =>
    onTerminal(0, async (other) => {
      const delay = monitorEventLoopDelay({ resolution: 5 });
      delay.enable();
      let placing = true;
      const placed = guard
        .previewGrid({ symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 100, step: 1, volume: 0.01 })
        .then(({ confirm_token }) => guard.confirm(confirm_token))
        .finally(() => {
          // Set in finally, so that a grid that fails ends the loop below too; awaiting placed
          // then throws its error.
          placing = false;
        });
      let slowest = 0;
      while (placing) slowest = Math.max(slowest, await slowestOf(1, () => other.guard.quickOpen(buy)));
      const { result } = await placed;
      delay.disable();
      // The histogram counts in nanoseconds; 1e6 of them make a millisecond.
      const blocked = delay.max / 1e6;
      return {
        figure: `${blocked.toFixed(0)} ms, orders elsewhere ${slowest.toFixed(0)} ms`,
        ok: blocked < 50 && result.failed === 0,
      };
    }),
  );

export const benches = asOwners([
  { what: "preview of an order, terminal answering every 100 ms", bound: "< 400 ms", run: preview },
  { what: "second quick order of a burst, same terminal", bound: "< 150 ms", run: secondClick },
  { what: "grid of 100 orders: longest block of the event loop", bound: "< 50 ms", run: grid },
]);
