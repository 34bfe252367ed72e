import { z } from "zod";
import { cleanInputs } from "../../core/studies/inputs.ts";
import type { StudyInputs } from "../../core/studies/records.ts";
import { barSeconds, parseTimeframe } from "../base/chart/timeframes.ts";
import { clamped, listOf } from "../base/state/schemas.ts";
import { findStudy, isScriptStudy, type LabelledPlot, type StudyDefinition } from "./definitions.ts";

/** How many studies a chart draws. */
export const MAX_STUDIES = 30;
const PANE_HEIGHT = 130;

export interface PlotStyle {
  /** One of the chart's five study colours. */
  color: number;
  width: number;
  /** 0 solid, 1 dashed, 2 dotted. */
  dash: number;
  show: boolean;
}

/** One study on a chart; stored as it is. */
export interface StudyInstance {
  uid: string;
  /** The id of a built-in study, or "script:" and a script's id. */
  type: string;
  inputs: StudyInputs;
  /** By the plot's key. */
  style: Record<string, Partial<PlotStyle>>;
  hidden: boolean;
  /** The chart timeframes on which it is shown; null: on all. */
  tfs: readonly string[] | null;
  /** The timeframe on which it is computed, when that isn't the chart's. */
  tf?: string | null;
  /** Of its pane, in pixels. */
  height: number;
  collapsed: boolean;
}

export type StudyChanges = Partial<Omit<StudyInstance, "uid" | "type">>;

const plotStyle = z.object({
  color: z.int().min(0).max(4),
  width: clamped(0.5, 8),
  dash: z.int().min(0).max(2),
  show: z.boolean(),
});

/** Reads a list of studies from outside: what is no study of this program is dropped, a bad field falls back. */
export const studyListSchema = listOf<StudyInstance>(
  z.object({
    uid: z.string(),
    type: z.string().refine((type) => isScriptStudy(type) || findStudy(type) !== undefined),
    inputs: z.record(z.string(), z.union([z.number(), z.string()])).catch({}),
    style: z.record(z.string(), plotStyle.partial().catch({})).catch({}),
    hidden: z.boolean().catch(false),
    tfs: z.array(z.string()).nullable().catch(null),
    tf: z.string().nullish().catch(null),
    height: z.number().positive().catch(PANE_HEIGHT),
    collapsed: z.boolean().catch(false),
  }),
);

/** How a plot is drawn: as the user set it, and for the rest as its study says. */
export function styleOf(plot: LabelledPlot, styles: StudyInstance["style"] = {}): PlotStyle {
  return { color: plot.color, width: plot.width ?? 1.5, dash: plot.dash ?? 0, show: !plot.hide, ...styles[plot.key] };
}

export const studyDefaults = (def: StudyDefinition): Pick<StudyInstance, "inputs" | "style"> => ({
  inputs: cleanInputs(def),
  style: Object.fromEntries(def.plots.map((plot) => [plot.key, styleOf(plot)])),
});

export function newStudyInstance(def: StudyDefinition): StudyInstance {
  const chance = Math.floor(Math.random() * 36 ** 3).toString(36);
  const uid = `${def.id}-${Date.now().toString(36)}${chance.padStart(3, "0")}`;
  return { uid, type: def.id, ...studyDefaults(def), hidden: false, tfs: null, height: PANE_HEIGHT, collapsed: false };
}

const LONGEST_PERIOD = 500;
/** After so many of its longest periods, a study's value no longer depends on the bar with which it began. */
const PERIODS_TO_SETTLE = 5;
/** The longest period assumed for a script, which may have its periods in the code and not among its inputs. */
const SCRIPT_PERIOD = 200;

/**
 * How many bars a study needs until its newest value doesn't depend on the bar with which it began. Bars of ticks have
 * no length: for those, the days that a study needs don't count.
 */
export function settlingBars({ type, inputs }: Pick<StudyInstance, "type" | "inputs">, barSeconds = Infinity): number {
  const periods = Object.values(inputs).filter((input) => typeof input === "number");
  const longest = Math.max(isScriptStudy(type) ? SCRIPT_PERIOD : 0, ...periods);
  const def = findStudy(type);
  const days = def?.days?.(cleanInputs(def, inputs)) ?? 0;
  return Math.ceil(Math.max(PERIODS_TO_SETTLE * Math.min(LONGEST_PERIOD, longest), (days * 86_400) / barSeconds));
}

export const shownOn = ({ tfs }: StudyInstance, tf: string): boolean => tfs === null || tfs.includes(tf);

/** How many of its own bars a chart must have for all its studies to be right. */
export function barsForStudies(list: readonly StudyInstance[], chartTf: string): number {
  const onItsBars = list.filter((study) => !study.hidden && !study.tf && shownOn(study, chartTf));
  const plan = parseTimeframe(chartTf);
  const seconds = plan ? barSeconds(plan) : undefined;
  return Math.max(0, ...onItsBars.map((study) => settlingBars(study, seconds)));
}

/** The values that follow a study's short name: "12 26 9". */
export function studyArguments(def: StudyDefinition, inputs: StudyInputs): string {
  const all = cleanInputs(def, inputs);
  return def.title.map((key) => all[key]).join(" ");
}

/** "MACD 12 26 9". */
export const studyLabel = (def: StudyDefinition, inputs: StudyInputs): string =>
  `${def.short} ${studyArguments(def, inputs)}`.trim();

/** The decimals of a study's values, on a symbol whose prices have `priceDigits`. Alerts on it carry them too. */
export const studyDigits = (def: Pick<StudyDefinition, "digits">, priceDigits: number): number =>
  def.digits === "price" ? priceDigits : def.digits;
