import { refuse, unfit } from "../../shared/refusals/refusals.ts";
import type { BrokerCandle } from "../bridge/records.ts";
import { GridReplay, type GridReplayRun, type GridReplaySpec, YEAR } from "./grid-replay.ts";
import { round } from "./round.ts";

const MAX_LEVELS = 2000;

/** Candles and cycles between two pauses: a few milliseconds of work. */
const SLICE = 4000;

export interface GridBacktestResult {
  levels: number;
  candles: number;
  from: number;
  to: number;
  years: number;
  /** The share of candles that closed above the grid, and below it. */
  pct_time_above: number;
  pct_time_below: number;
  /** A candle doesn't tell whether its low or its high came first. */
  low_first: GridReplayRun;
  high_first: GridReplayRun;
}

/** The prices of a grid's levels from the top down. Throws for a grid that can't be replayed. */
export function gridLevels({ upper, lower, step, take, volume, spread }: GridReplaySpec): number[] {
  if (!(upper > lower)) throw unfit("upper must be above lower");
  if (!(step > 0 && take > 0 && volume > 0)) throw unfit("step, take and volume must be positive");
  if (spread < 0) throw unfit("spread cannot be negative");
  // Counted before any is built: a tiny step would ask for billions.
  const level = (k: number) => round(upper - k * step, 8);
  const nearest = Math.round((upper - lower) / step);
  const count = level(nearest) >= lower - step * 1e-9 ? nearest + 1 : nearest;
  if (count > MAX_LEVELS) {
    throw unfit(`that is ${count} levels; a grid here holds up to ${MAX_LEVELS} (widen the step or narrow the range)`);
  }
  return Array.from({ length: count }, (_, k) => level(k));
}

/** Replays a grid over every candle, the newest too. Every few milliseconds it waits for `pause`, so that others can run. */
export async function gridBacktest(
  candles: readonly BrokerCandle[],
  spec: GridReplaySpec,
  pause: () => Promise<unknown>,
): Promise<GridBacktestResult> {
  const levels = gridLevels(spec);
  if (candles.length < 2) throw refuse("short_history", { found: "a grid backtest needs candles" });
  const ordered = candles.toSorted((a, b) => a.time - b.time);
  const [from, to] = [ordered[0].time, ordered[ordered.length - 1].time];
  const share = (fits: (candle: BrokerCandle) => boolean) =>
    round((100 * ordered.filter(fits).length) / ordered.length);

  async function run(lowFirst: boolean): Promise<GridReplayRun> {
    const replay = new GridReplay(spec, levels, lowFirst, ordered[0]);
    let nextPause = 0;
    for (let i = 0; i < ordered.length; i++) {
      if (i + replay.cycles >= nextPause) {
        nextPause = i + replay.cycles + SLICE;
        await pause();
      }
      replay.add(ordered[i]);
    }
    return replay.result();
  }

  return {
    levels: levels.length,
    candles: ordered.length,
    from,
    to,
    years: round((to - from) / YEAR),
    pct_time_above: share(({ close }) => close > spec.upper),
    pct_time_below: share(({ close }) => close < spec.lower),
    low_first: await run(true),
    high_first: await run(false),
  };
}
