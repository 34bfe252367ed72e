import { collectGarbage } from "../../../test/collect-garbage.ts";
import { resampleCandles } from "./resample.ts";
import { parseTimeframe } from "./timeframes.ts";

const BOUND_MS = 30;

export const benches = [
  {
    what: "50,000 one-minute bars joined to seven-minute ones, the first time",
    bound: `under ${BOUND_MS} ms`,
    run: () => {
      const made = Array.from({ length: 50_000 }, (_, i) => {
        const open = 2000 + ((i * 7919) % 997) / 100;
        const time = `${new Date(Date.UTC(2024, 0, 1, 0, i)).toISOString().slice(0, 19)}Z`;
        return { time, open, high: open + 1.25, low: open - 1.25, close: open + 0.5, tick_volume: 60, spread: 12 };
      });
      // Copied, as candles from the main process are.
      const candles = structuredClone(made);
      const info = parseTimeframe("M7")!;
      // Otherwise the first garbage collection of the new candles is timed too, and takes several times as long.
      collectGarbage();
      const started = performance.now();
      const bars = resampleCandles(candles, info);
      const took = performance.now() - started;
      return { figure: `${took.toFixed(1)} ms, ${bars.length} bars`, ok: took < BOUND_MS };
    },
  },
];
