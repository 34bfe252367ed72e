/*
 * Chains runs of one crowded schedule, each search starting at the run found before it, and passes
 * only if none is missing and the time stays within the bound.
 */
import { nextRun } from "./next-run.ts";
import type { Schedule } from "./schedule-record.ts";

const RUNS = 1_000;
const BOUND_MS = 1_000;

/** As many clock times as a day may hold, in a zone with summer time. */
const busy: Schedule = {
  kind: "repeat",
  tz: "America/New_York",
  days: [0, 1, 2, 3, 4, 5, 6],
  times: ["00:00", "00:07", "01:07", "02:07", "03:07", "04:07", "05:07", "06:07", "07:07", "08:07", "09:07", "10:07"],
  every_min: 30,
  until: "23:59",
};

export const benches = [
  {
    what: `${RUNS} next runs of a schedule with some 60 times a day`,
    bound: `under ${BOUND_MS} ms`,
    run: () => {
      const start = performance.now();
      let at: number | undefined = Date.UTC(2026, 0, 1);
      // A day gives 59 times, 12 listed and 47 by the half hour, so this crosses about 17 days.
      for (let run = 0; run < RUNS && at !== undefined; run++) at = nextRun(busy, at);
      const ms = performance.now() - start;
      return { figure: `${ms.toFixed(0)} ms`, ok: at !== undefined && ms < BOUND_MS };
    },
  },
];
