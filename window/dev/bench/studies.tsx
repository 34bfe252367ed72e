/*
 * Times how long a set of chart studies takes to compute when the candles change, and can show the
 * indicator menu over the same studies and candles. A caller picks a change by name; follow builds
 * the changed candles for each round and runs the whole set on them. The menu renders nothing
 * until showCatalogue sets its store to true.
 */
import type { Candle } from "../../../core/studies/records.ts";
import { store } from "../../state/store.ts";
import { IndicatorMenu } from "../../studies/catalogue/indicator-menu.tsx";
import { computeChartStudy } from "../../studies/compute.ts";
import { offeredStudies } from "../../studies/definitions.ts";
import { newStudyInstance } from "../../studies/instance.ts";
import { madeUpCandles } from "../chart-data.ts";
import { mount } from "./mount.ts";

const ROUNDS = 41;
/**
 * The extra ROUNDS candles give the bar change room to slide: in the last round, 40, it slices
 * from 41 to 1041, still 1000 candles.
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
  tick: (round: number) => CANDLES.with(-1, { ...CANDLES[999], close: CANDLES[999].close + round / 100 }),
  bar: (round: number) => HISTORY.slice(round + 1, round + 1001),
  symbol: (round: number) => CANDLES.map((candle) => scaled(candle, round + 2)),
};

/** The milliseconds in which all studies follow such a change, time after time. */
export function follow(change: keyof typeof CHANGES): number[] {
  return Array.from({ length: ROUNDS }, (_, round) => {
    // The changed candles are built before the clock starts, so copying or scaling them doesn't
    // count.
    const bars = CHANGES[change](round);
    const started = performance.now();
    const views = STUDIES.map((study) => computeChartStudy(study, bars, 2, "XAUUSD", "M15"));
    const took = performance.now() - started;
    // A failed study could make a round look fast, so it ends the whole run instead of giving a
    // time.
    if (views.some((view) => !view || view.error)) throw new Error("A study wasn't computed");
    return took;
  });
}

const open = store(false);
export const showCatalogue = open.set;

const nothing = () => {};
const NO_SCRIPTS = [] as const;
const refuse = () => false;

function Page() {
  return (
    open.use() && (
      <IndicatorMenu
        {...{ installed: STUDIES.slice(1), scripts: NO_SCRIPTS, candles: CANDLES, pair: "XAUUSD", perPair: false }}
        {...{ onAdd: refuse, onPerPair: nothing, onEditScript: nothing, onClose: nothing }}
        onDeleteScript={async () => ({ ok: true, data: null })}
      />
    )
  );
}

mount(<Page />);
