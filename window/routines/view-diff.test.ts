/*
 * Plays sequences of window states through diffViewIntoSteps and checks which steps remain. Each
 * table case starts at START with no steps, feeds every result into the next change and compares
 * the texts from routineStepText. The last test compares the step records themselves, for a change
 * made to one of several charts.
 */
import { expect, test } from "vitest";
import type { RoutineStep } from "../../shared/routines.ts";
import "../app/screens.ts";
import { routineStepText } from "./steps.ts";
import { diffViewIntoSteps, type StudyMemory, type ViewState } from "./view-diff.ts";

const emas = (periods: Record<string, number>) => ({
  studies: new Map(Object.entries(periods).map(([uid, n]) => [uid, { type: "ema", inputs: { n } }])),
});
const START: ViewState = {
  ...{ screen: "otomasi", tab: "", symbol: "XAUUSD", tf: "H1", kind: "candles", slots: [], pair: "", theme: "light" },
  active: 1,
  ...emas({}),
};
/**
 * The first chart stays XAUUSD H1 and the argument sets the second; active is left as it was.
 */
const two = (timeframe: string) => ({ slots: ["H1", timeframe].map((timeframe) => ({ symbol: "XAUUSD", timeframe })) });

// Each change is laid over the view before it. In the first case EURUSD, H4 and GBPUSD keep
// replacing one chart step, which ends as GBPUSD H4.
test.each<[string, Partial<ViewState>[], string[]]>([
  ["trying charts out", [{ symbol: "EURUSD" }, { tf: "H4" }, { symbol: "GBPUSD" }], ["Buka chart GBPUSD H4"]],
  [
    "the way to a screen",
    [{ screen: "kalender" }, { screen: "pasar" }, { screen: "pengaturan" }],
    ["Buka layar Pasar"],
  ],
  [
    "the way to the chart",
    [{ screen: "pasar" }, { tf: "M5" }, { kind: "line" }],
    ["Buka chart M5", "Jenis chart Garis"],
  ],
  [
    "a study that is tuned later",
    [emas({ a: 9 }), { tf: "H4" }, emas({ a: 50 })],
    ["Pasang indikator EMA n=50", "Buka chart H4"],
  ],
  ["a study that goes again", [emas({ a: 9 }), emas({ a: 20 }), emas({})], []],
  [
    "what a symbol brings with it",
    [{ symbol: "US500", kind: "bars", pair: "US500", ...emas({ b: 9 }) }],
    ["Buka chart US500"],
  ],
  ["several charts", [two("M5"), { ...two("D1"), tf: "D1" }], ["Tata letak 2 chart: XAUUSD H1, XAUUSD D1"]],
  [
    "the chart that is left of several",
    [two("M5"), { active: 2, tf: "M5" }, { slots: [], active: 1 }],
    ["Tata letak 1 chart", "Buka chart XAUUSD M5"],
  ],
  [
    "the side panel",
    [{ screen: "pasar" }, { tab: "data" }, { tab: "berita" }, { tab: "" }],
    ["Buka layar Pasar, Berita"],
  ],
  ["themes", [{ theme: "dark" }, { theme: "system" }, { theme: undefined }, { theme: "light" }], ["Tema Ikut sistem"]],
])("%s", (_, changes, written) => {
  // A study's step is found again by identity, so one map has to last the whole case: n=9 becomes
  // n=50 in its old place, before the H4 step.
  const memory: StudyMemory = new Map();
  let [view, steps]: [ViewState, RoutineStep[]] = [START, []];
  for (const change of changes) {
    const next = { ...view, ...change };
    // The right side is evaluated before the assignment, so the diff still gets the old view.
    [view, steps] = [next, diffViewIntoSteps(view, next, steps, memory)];
  }
  expect(steps.map(routineStepText)).toEqual(written);
});

test("what is done to one of several charts is played on that one", () => {
  const second = { ...START, ...two("M5"), active: 2, tf: "M5" };
  // tf changes along with active, but while there are slots this gives a layout step and no chart
  // step.
  const layout = diffViewIntoSteps({ ...START, ...two("M5") }, second, [], new Map());
  expect(diffViewIntoSteps(second, { ...second, kind: "line" }, layout, new Map())).toEqual([
    { do: "layout", charts: 2, slots: second.slots, active: 2 },
    { do: "style", kind: "line" },
  ]);
});
