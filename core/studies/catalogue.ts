import { drawcheck } from "./basic/drawcheck.ts";
import { BASIC_STUDIES } from "./basic/index.ts";
import { CLASSIC_LEVEL_STUDIES } from "./classic-levels/index.ts";
import { CLASSIC_MOMENTUM_STUDIES } from "./classic-momentum/index.ts";
import { CLASSIC_TREND_STUDIES } from "./classic-trend/index.ts";
import { CLASSIC_VOLATILITY_STUDIES } from "./classic-volatility/index.ts";
import { cleanInputs } from "./inputs.ts";
import type { Candle, StudyEnv, StudyResult, StudySpec } from "./records.ts";
import { SIGNAL_OSCILLATORS } from "./signal-osc/index.ts";
import { SIGNAL_STOPS } from "./signal-stops/index.ts";
import { STRUCTURE_STUDIES } from "./structure/index.ts";
import type { Study } from "./study.ts";
import { inFull, onClosed, tailable } from "./tail.ts";
import { VOLUME_STUDIES } from "./volume/index.ts";
import { ZONE_STUDIES } from "./zones/index.ts";

/** Every study, as its own folder tells it. */
export const STUDIES: readonly Study[] = [
  ...BASIC_STUDIES,
  ...CLASSIC_TREND_STUDIES,
  ...CLASSIC_MOMENTUM_STUDIES,
  ...CLASSIC_VOLATILITY_STUDIES,
  ...CLASSIC_LEVEL_STUDIES,
  ...inOrder(
    [...SIGNAL_OSCILLATORS, ...SIGNAL_STOPS],
    "squeeze wavetrend atrts halftrend ssl qqe vixfix tdi chandelier",
  ),
  ...inOrder([...STRUCTURE_STUDIES, ...ZONE_STUDIES], "ms ob fvg sweep eqhl sd pd srbreak sr fibo sessions"),
  ...VOLUME_STUDIES,
  drawcheck,
];

const CALCS = { tail: tailable, closed: onClosed, whole: inFull };

export const BUILTIN_STUDIES: readonly StudySpec[] = STUDIES.map(({ updates, compute, ...face }) => ({
  ...face,
  calc: CALCS[updates]({ ...face, updates, compute }),
}));

/** What users and AI callers may choose from. */
export const OFFERED_STUDIES = BUILTIN_STUDIES.filter((study) => !study.hidden);

/** The study of exactly this id, hidden ones included. */
export function builtinStudy(id: string): StudySpec | undefined {
  return BUILTIN_STUDIES.find((study) => study.id === id);
}

/** Null for an id that no study has. */
export function calcBuiltin(
  id: string,
  candles: readonly Candle[],
  raw: Record<string, unknown> = {},
  env?: StudyEnv,
): StudyResult | null {
  const study = builtinStudy(id);
  if (!study) return null;
  const inputs = cleanInputs(study, raw);
  return { ...study.calc(candles, inputs, env), inputs };
}

/** The plots with every value at the bar over which the chart draws it. */
export function plotsAsDrawn({ plots, draw }: StudyResult): StudyResult["plots"] {
  const shift = draw?.shift;
  if (!shift) return plots;
  return Object.fromEntries(Object.entries(plots).map(([key, values]) => [key, shiftPlot(values, shift[key] ?? 0)]));
}

/** Values moved later by a number of bars (earlier when negative); the list grows or shrinks by as many. */
export function shiftPlot(values: (number | null)[], bars: number): (number | null)[] {
  const k = Math.round(bars);
  if (k === 0) return values;
  return k > 0 ? [...new Array<null>(k).fill(null), ...values] : values.slice(-k);
}

/** Two folders offered as one list: first the studies named here, then all others. */
function inOrder(studies: readonly Study[], first: string): Study[] {
  const ids = first.split(" ");
  const place = ({ id }: Study) => (ids.includes(id) ? ids.indexOf(id) : ids.length);
  return [...studies].sort((a, b) => place(a) - place(b));
}
