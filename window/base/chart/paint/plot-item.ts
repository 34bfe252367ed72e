import type { ChartKindId } from "../kinds/chart-kinds.ts";
import type { PriceBar } from "../kinds/price-bar.ts";

/** "@up", "@down", "@0" to "@4" for the theme's colours; any other text is a colour itself. */
export type ColorRef = string;

/** One entry a bar of the chart, null or not finite where there is nothing. */
export type BarValues = ArrayLike<number | null>;

/** Asked for the visible bars only, so that no list as long as the history is made for a frame. */
export type BarColors = (i: number) => ColorRef | null;

/** The bars to paint, both ends included. */
export interface BarRange {
  first: number;
  last: number;
}

export interface CandlesItem extends BarRange {
  type: "candles";
  candles: readonly PriceBar[];
  kind: ChartKindId;
  /** The baseline's price. */
  base?: number;
  /** The box size of point and figure. */
  box?: number;
}

export interface LineItem extends BarRange {
  type: "line";
  values: BarValues;
  color: ColorRef;
  width?: number;
  dash?: readonly number[];
  /** Colours the segment that ends at a bar. */
  colors?: BarColors;
}

export interface HistItem extends BarRange {
  type: "hist";
  values: BarValues;
  up: ColorRef;
  down: ColorRef;
  /** Above 0 is up; without it the value's sign decides. */
  tone?: ArrayLike<number>;
  /** One colour for every bar. */
  plain?: ColorRef;
}

export interface BandItem extends BarRange {
  type: "band";
  upper: BarValues;
  lower: BarValues;
  color: ColorRef;
}

export interface DotsItem extends BarRange {
  type: "dots";
  values: BarValues;
  color: ColorRef;
}

export interface LabelsItem extends BarRange {
  type: "labels";
  items: readonly { i: number; v: number; text: string; color: ColorRef }[];
}

export interface BoxesItem extends BarRange {
  type: "boxes";
  /** `i2` null: open to the right edge. */
  items: readonly {
    i1: number;
    i2: number | null;
    v1: number;
    v2: number;
    color: ColorRef;
    text?: string;
    faded?: boolean;
  }[];
}

export interface CloudItem extends BarRange {
  type: "cloud";
  a: BarValues;
  b: BarValues;
  /** Where a ≥ b. */
  up: ColorRef;
  down: ColorRef;
}

export interface HLinesItem extends BarRange {
  type: "hlines";
  items: readonly {
    v: number;
    i1: number;
    i2: number | null;
    color: ColorRef;
    text?: string;
    dash: readonly number[];
  }[];
}

export interface MarksItem extends BarRange {
  type: "marks";
  /** `dir` 1: below the value, pointing up; -1: above it, pointing down. */
  items: readonly { i: number; v: number; dir: 1 | -1; color: ColorRef; text?: string }[];
}

export interface VolumeRow {
  lo: number;
  hi: number;
  vol: number;
  color: ColorRef;
}

export interface ProfileItem extends BarRange {
  type: "profile";
  rows: readonly VolumeRow[];
  /** The longest row's share of the plot's width. */
  width: number;
}

export interface ProfilesItem extends BarRange {
  type: "vprofiles";
  /** `width`: the longest row's share of the width of its bars. */
  items: readonly { i1: number; i2: number; width: number; rows: readonly VolumeRow[] }[];
}

export interface BgItem extends BarRange {
  type: "bg";
  values: BarColors;
}

/** The painter's unit of work. */
export type PlotItem =
  | CandlesItem
  | LineItem
  | HistItem
  | BandItem
  | DotsItem
  | LabelsItem
  | BoxesItem
  | CloudItem
  | HLinesItem
  | MarksItem
  | ProfileItem
  | ProfilesItem
  | BgItem;
