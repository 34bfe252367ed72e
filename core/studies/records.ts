/** The records of the chart studies: what a study is, and what it answers. */

/** Oldest first in every list; the newest one may still be forming. */
export interface Candle {
  /** ISO text in the broker's server time. */
  time: string;
  open: number;
  high: number;
  low: number;
  close: number;
  tick_volume: number;
}

type StudyCategory = "trend" | "momentum" | "volatility" | "volume" | "levels" | "structure";

export interface StudyInput {
  key: string;
  type: "int" | "float" | "select";
  def: number | string;
  min?: number;
  max?: number;
  /** The editing step of a float; values are not rounded to it. */
  step?: number;
  /** The allowed values of a select, in display order. */
  options?: readonly string[];
}

export type StudyInputs = Record<string, number | string>;

export interface StudyPlot {
  key: string;
  /** A line, a histogram around zero, or one dot per bar. */
  kind: "line" | "hist" | "dots";
  /** One of the chart's five study colours. */
  color: 0 | 1 | 2 | 3 | 4;
  /** Pixels; 1.5 when absent. */
  width?: number;
  /** Solid (also when absent), dashed or dotted. */
  dash?: 0 | 1 | 2;
  /** Starts hidden; the user may show it. */
  hide?: boolean;
  /** A histogram in the up and down colours, by `tone` or else by the value's sign. */
  signed?: boolean;
}

/** The chart's up colour, its down colour, or one of its five study colours. */
export type StudyTone = "up" | "down" | number;

export interface StudyEvent {
  /** The bar on which it happened. */
  i: number;
  key: string;
}

interface StudyCloud {
  /** Filled between plots `a` and `b`: in tone `up` where a ≥ b, in tone `down` elsewhere. */
  a: string;
  b: string;
  up: StudyTone;
  down: StudyTone;
}

export interface StudyBox {
  i1: number;
  /** Null runs on to the chart's right edge. */
  i2: number | null;
  top: number;
  bottom: number;
  tone: StudyTone;
  text?: string;
  faded?: boolean;
}

export interface StudyHLine {
  v: number;
  i1: number;
  /** Null runs on to the chart's right edge. */
  i2: number | null;
  tone: StudyTone;
  text?: string;
  dash?: 0 | 1 | 2;
}

export interface StudyMark {
  i: number;
  v: number;
  /** 1: below the value, pointing up; -1: above it, pointing down. */
  dir: 1 | -1;
  tone: StudyTone;
  text?: string;
}

export interface ProfileRow {
  lo: number;
  hi: number;
  vol: number;
  tone: StudyTone;
}

export interface StudyProfile {
  rows: ProfileRow[];
  /** The longest row's share of the width that there is. */
  width: number;
}

export interface StudyDraw {
  /** Colour per bar and plot: entry i colours the segment that ends at bar i, null keeps the plot's own. */
  lineTones?: Record<string, (StudyTone | null)[]>;
  clouds?: StudyCloud[];
  /** Bars by which a plot is drawn later (or earlier, when negative). */
  shift?: Record<string, number>;
  boxes?: StudyBox[];
  hlines?: StudyHLine[];
  marks?: StudyMark[];
  /** Tints the bar's column. */
  bg?: (StudyTone | null)[];
  /** One histogram at the right edge of the prices. */
  profile?: StudyProfile;
  /** One histogram per span of bars. */
  profiles?: (StudyProfile & { i1: number; i2: number })[];
}

/**
 * What a study answers. Never change one: the caches hand it out again. While a bar forms, the lists are live: the
 * next call on the same bars answers a new record around the same lists, with only the forming bar's entries renewed. Who
 * asks with bars that were read apart from those gets lists of their own.
 */
export interface StudyResult {
  /** One entry per candle; null where the study has no value. */
  plots: Record<string, (number | null)[]>;
  /** One per candle: above 0 colours a signed histogram's bar up, otherwise down. */
  tone?: number[];
  /** In bar order; events of one bar keep the order in which the study tells them. */
  events?: StudyEvent[];
  draw?: StudyDraw;
  /** The inputs that the study ran with; only from `calcBuiltin`. */
  inputs?: StudyInputs;
}

export interface StudyEnv {
  /** The broker's server clock minus UTC. */
  serverOffsetHours?: number;
}

/** What a study tells of itself. */
export interface StudyFace {
  id: string;
  /** Its label is this text followed by the values of the `title` inputs. */
  short: string;
  category: StudyCategory;
  popular?: boolean;
  /** Search words, separated by blanks. */
  aliases: string;
  /** Found by id, but never offered. */
  hidden?: boolean;
  /** True: in a pane of its own; false: over the prices. */
  pane: boolean;
  /** Decimals of its values; "price" takes the symbol's. */
  digits: "price" | number;
  title: readonly string[];
  /** Has a counterpart among the trading platform's own indicators. */
  mt5?: boolean;
  /** The fixed scale of its pane. */
  range?: readonly [number, number];
  /** In the order in which they are offered. */
  events?: readonly string[];
  inputs: readonly StudyInput[];
  plots: readonly StudyPlot[];
  /** How many days its newest values are made of, where that is no number of bars. */
  days?: (inputs: StudyInputs) => number;
  /** Where its pane shows reference lines. */
  levels?: (inputs: StudyInputs) => number[];
  /** A translucent band between two plots: the upper and the lower one. */
  fill?: readonly [string, string];
}

export interface StudySpec extends StudyFace {
  calc: (candles: readonly Candle[], inputs: StudyInputs, env?: StudyEnv) => StudyResult;
}
