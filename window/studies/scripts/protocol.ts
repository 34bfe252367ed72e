/** What the window and a script's worker tell each other. */

export const SCRIPT_LIMITS = {
  plots: 12,
  labels: 200,
  boxes: 100,
  rows: 8,
  columns: 4,
  levels: 10,
  inputs: 12,
  text: 40,
  cell: 30,
  error: 300,
  period: 5000,
} as const;

/** The lines that stand before the user's first, in what the worker loads. */
export const LINES_BEFORE = 2;

/** The worker's first message: it has started, and the script's time runs. */
export const RUNNING = "running";

/** One entry per candle; null where there is none. */
export type Values = (number | null)[];

export interface ScriptCandles {
  open: number[];
  high: number[];
  low: number[];
  close: number[];
  volume: number[];
  /** Unix seconds of the broker's clock. */
  time: number[];
}

export interface ScriptRunRequest extends ScriptCandles {
  code: string;
  /** By the input's label. */
  inputs: Record<string, number>;
  /** The worker's refusals, in the window's language; `values` has the placeholder {what}. */
  texts: Record<"values" | "plots" | "bg" | "table", string>;
}

/** Colours are the numbers 0 to 4 of the chart's palette. */
export interface ScriptOutput {
  pane: boolean;
  inputs: { label: string; def: number }[];
  plots: { label: string; kind: "line" | "hist" | "dots"; color: number; width: number; values: Values }[];
  levels: number[];
  bg: Values | null;
  labels: { i: number; v: number; text: string; color: number }[];
  boxes: { i1: number; v1: number; i2: number; v2: number; color: number }[];
  table: string[][] | null;
}

export interface ScriptFailure {
  ok: false;
  error: string;
  /** Of the user's code, from 1. */
  line?: number;
}

export type ScriptRunResult = { ok: true; out: ScriptOutput } | ScriptFailure;
