import type { StudyDraw, StudyEvent, StudyPlot } from "../../../core/studies/records.ts";

/** One entry per bar; null where there is no value. */
type Values = readonly (number | null)[];

export interface StudyViewPlot extends Pick<StudyPlot, "key" | "kind" | "hide" | "signed"> {
  label: string;
  /** One of the chart's five study colours. */
  color: number;
  width?: number;
  /** 0 solid, 1 dashed, 2 dotted. */
  dash?: number;
  show: boolean;
  /** Already moved by the plot's shift, so it may be longer or shorter than the candles. */
  values: Values;
}

/** What a user's script draws beside its plots; colours are numbers of the study palette. */
interface ScriptExtra {
  bg?: Values;
  boxes?: readonly { i1: number; v1: number; i2: number | null; v2: number; color: number }[];
  labels?: readonly { i: number; v: number; text: string; color: number }[];
  table?: readonly (readonly string[])[];
}

/** One computed study, as the chart draws it. */
export interface StudyView {
  uid: string;
  type: string;
  name: string;
  /** True: in a pane of its own; false: over the prices. */
  pane: boolean;
  hidden: boolean;
  collapsed: boolean;
  /** The height that its pane would like to have, in pixels. */
  height: number;
  digits: number;
  levels: readonly number[];
  /** The fixed scale of its pane. */
  range?: readonly [number, number];
  plots: readonly StudyViewPlot[];
  fill?: { upper: Values; lower: Values; color: number };
  tone?: readonly number[];
  draw?: StudyDraw;
  events?: readonly StudyEvent[];
  extra?: ScriptExtra;
  /** Why it could not be computed; it has no plots then. */
  error?: string;
}

/** A study of the chart's list that isn't computed. */
export interface PausedStudy {
  uid: string;
  type: string;
  name: string;
  why: string;
}

export type StudyAction = "hide" | "settings" | "up" | "down" | "fold" | "max" | "remove";
