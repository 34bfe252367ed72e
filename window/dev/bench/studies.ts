/*
 * Times the studies alone, without a chart. `prepare` makes the candles for one sort of change and
 * has to run first; `follow` then computes all chosen studies for one round.
 */
import "./mount.ts";
import type { Candle } from "../../../core/studies/records.ts";
import { computeChartStudy } from "../../studies/compute.ts";
import { offeredStudies } from "../../studies/definitions.ts";
import { newStudyInstance } from "../../studies/instance.ts";
import { madeUpCandles } from "../chart-data.ts";

const ROUNDS = 41;
/**
 * "bar" moves on by one candle each round, and round 40 needs candles 41 to 1040: exactly 1000 +
 * 41.
 */
const HISTORY = madeUpCandles(1000 + ROUNDS);
const CANDLES = HISTORY.slice(0, 1000);

/** Every second one: of all families. */
const STUDIES = offeredStudies()
  .filter((_, i) => i % 2 === 1)
  .slice(-30)
  .map(newStudyInstance);

const scaled = (candle: Candle, by: number): Candle => ({
  ...candle,
  open: candle.open * by,
  high: candle.high * by,
  low: candle.low * by,
  close: candle.close * by,
});

const CHANGES = {
  // Only the newest close differs, by 0.05 in round 5.
  tick: (round: number) => CANDLES.with(-1, { ...CANDLES[999], close: CANDLES[999].close + round / 100 }),
  bar: (round: number) => HISTORY.slice(round + 1, round + 1001),
  // The factor starts at 2, so no round repeats the original prices.
  symbol: (round: number) => CANDLES.map((candle) => scaled(candle, round + 2)),
};

let series: Candle[][] = [];

/** Makes the candles of every round, so that this isn't measured. Answers how many rounds there are. */
export function prepare(change: keyof typeof CHANGES): number {
  series = Array.from({ length: ROUNDS }, (_, round) => CHANGES[change](round));
  return ROUNDS;
}

export function follow(round: number): void {
  const views = STUDIES.map((study) => computeChartStudy(study, series[round], 2, "XAUUSD", "M15"));
  // A failed study must not pass for a fast one.
  if (views.some((view) => !view || view.error)) throw new Error("A study wasn't computed");
}
