/*
 * Measures the core without a window: a large grid backtest, a scan of thirty symbols, and orders
 * placed while a backtest fetches its candles. The backtest of largestGrid is called directly; the
 * other two go through withSlow, which starts a core with a slowed terminal and clears both away
 * even when the measurement fails. asOwners makes each run the user's own call.
 */
import { rmSync } from "node:fs";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setImmediate, setTimeout as sleep } from "node:timers/promises";
import { gridBacktest } from "../core/analysis/grid-backtest.ts";
import { walk } from "../core/analysis/testing.ts";
import type { Params } from "../sim/terminal/params.ts";
import { SYMBOLS } from "../sim/terminal/symbols.ts";
import { collectGarbage } from "./collect-garbage.ts";
import { startCore } from "./core-runtime.ts";
import { asOwners } from "./owners-benches.ts";

const CANDLES = 50_000;

type Core = Awaited<ReturnType<typeof startCore>>;

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** With a terminal whose `command` takes so long. Its candles lie ready: making them would be measured too. */
async function withSlow<T>(command: string, delay: number, measure: (core: Core) => Promise<T>): Promise<T> {
  const core = await startCore({ limits: { allowed_symbols: ["BTCUSD"] } });
  const terminal = await core.terminal();
  const history = walk(CANDLES, 1);
  // The start counts back from the end of the history: with start 1,000 and count 1,000 the slice
  // ends at 49,000 and answers candles 48,000 to 48,999.
  const page = ({ count, start = "0" }: Params) => history.slice(0, CANDLES - Number(start)).slice(-Number(count));
  terminal.fault("candles", { answer: page });
  terminal.fault(command, { delay });
  try {
    return await measure(core);
  } finally {
    await core.stop();
    rmSync(core.folder, { recursive: true });
  }
}

async function largestGrid() {
  const candles = walk(CANDLES, 1);
  const closes = candles.map(({ close }) => close).sort((a, b) => a - b);
  // Over the prices at which the market spends the middle half of its time.
  const [lower, upper] = [closes[CANDLES / 4], closes[(3 * CANDLES) / 4]];
  // 2,000 levels have 1,999 gaps between them; the verdict below checks that so many came out.
  const step = (upper - lower) / 1999;
  const money = { volume: 0.01, moneyPerPrice: 100, capital: 10_000, swapPerLotNight: -5 };
  const spec = { side: "BUY", upper, lower, step, take: step, spread: 0, ...money } as const;
  const delays = monitorEventLoopDelay({ resolution: 1 });
  // What is left of making the candles would be cleared away in the midst of it.
  collectGarbage();
  delays.enable();
  // Lets the monitor's timer get going before the work starts.
  await sleep(5);
  const start = performance.now();
  // The promise form of setImmediate is handed in as the pause by which the backtest can let the
  // event loop go on.
  const { levels, low_first } = await gridBacktest(candles, spec, setImmediate);
  const took = performance.now() - start;
  // A hold is noted only when the monitor's timer fires after it, so one at the very end would be
  // missed without this pause.
  await sleep(5);
  delays.disable();
  // The monitor counts in nanoseconds.
  const blocked = delays.max / 1e6;
  return {
    figure: `${took.toFixed(0)} ms, ${blocked.toFixed(0)} ms (${low_first.cycles} cycles)`,
    ok: levels === 2000 && took < 1000 && blocked < 50,
  };
}

const scan = () =>
  withSlow("*", 20, async (core) => {
    // Starts over from the first symbol when the terminal has fewer than thirty.
    const symbols = Array.from({ length: 30 }, (_, i) => SYMBOLS[i % SYMBOLS.length].name);
    const { failed, elapsed_ms } = await core.call("scan_symbols", { symbols });
    return { figure: `${elapsed_ms} ms`, ok: failed === 0 && elapsed_ms < 1000 };
  });

const pages = () =>
  withSlow("candles", 50, async (core) => {
    const order = async () => {
      const { confirm_token } = await core.call("preview_order", { symbol: "BTCUSD", side: "BUY", volume: 0.01 });
      await core.call("confirm_trade", { confirm_token });
    };
    const orders = async () => {
      const times: number[] = [];
      while (times.length < 21) {
        times.push(await timed(order));
        // The pause lies outside the timed part. It spreads the 21 orders over at least 1.47 s, so
        // that they don't all fall in the backtest's first moments.
        await sleep(70);
      }
      // The eleventh of 21 sorted times is the median, so a few slow orders don't decide.
      return times.sort((a, b) => a - b)[10];
    };
    // Measured first, with nothing beside it, since the bound for the orders beside the backtest
    // is twice this time.
    const alone = await orders();
    const grid = { symbol: "XAUUSD", side: "BUY", upper: 110, lower: 90, step: 1, volume: 0.01, candles: CANDLES };
    // Both start together, and the backtest's time includes whatever the orders cost it.
    const [took, beside] = await Promise.all([timed(() => core.call("run_grid_backtest", grid)), orders()]);
    return {
      figure: `${took.toFixed(0)} ms, ${(beside / alone).toFixed(1)} x ${alone.toFixed(1)} ms`,
      ok: took < 3500 && beside < 2 * alone,
    };
  });

export const benches = asOwners([
  {
    what: "A grid backtest of 50,000 candles and 2,000 levels, and its longest hold on the event loop",
    bound: "1000 ms, 50 ms",
    run: largestGrid,
  },
  { what: "A scan of 30 symbols, the terminal answering after 20 ms", bound: "1000 ms", run: scan },
  {
    what: "50 pages of candles at 50 ms, and an order beside them against one alone (medians)",
    bound: "3500 ms, 2 x",
    run: pages,
  },
]);
