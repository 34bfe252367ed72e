import type { AxisTag } from "../layer.ts";
import type { ChartLook } from "./look.ts";
import type { PlotItem } from "./plot-item.ts";

/** From a price or a study's value to its height on the canvas. */
export type ToY = (value: number) => number;

export interface TimeTick {
  x: number;
  label: string;
  anchor: "left" | "center" | "right";
}

export interface Crosshair {
  x: number;
  /** None over a folded pane: then there is no horizontal line and no price. */
  y?: number;
  price?: string;
  time: string;
}

export interface PaneFrame {
  top: number;
  height: number;
  lo: number;
  hi: number;
  ticks: readonly number[];
  digits: number;
  /** Where dashed lines stand. */
  levels: readonly number[];
  series: readonly PlotItem[];
  y: ToY;
}

/** All that one paint needs. Positions are layout pixels, y growing downwards. */
export interface ChartFrame {
  width: number;
  height: number;
  /** Device pixels to a layout pixel, as the context is scaled. Edges are put on device pixels by it. */
  ratio: number;
  axisW: number;
  plotW: number;
  /** Of the price plot; the panes lie between its end and `bottom`. */
  top: number;
  plotH: number;
  /** The top of the time axis. */
  bottom: number;
  digits: number;
  /** Pixels a bar. */
  slot: number;
  /** From a bar's index to its centre: rises by `slot` a bar. */
  x: (i: number) => number;
  y: ToY;
  lo: number;
  hi: number;
  ticks: readonly number[];
  /** On a percent scale. */
  tickLabel?: (price: number) => string;
  /** The price series first, then the studies drawn over it. */
  series: readonly PlotItem[];
  panes: readonly PaneFrame[];
  tags: readonly AxisTag[];
  bid?: number;
  /** The time left of the forming bar. */
  bidNote?: string;
  look: ChartLook;
  /** Where the date changes. */
  breaks?: readonly number[];
  /** Where another chart's crosshair stands. */
  lockX?: number;
  timeTicks: readonly TimeTick[];
  cross?: Crosshair;
}

/** What others paint in the midst of a frame. They leave the context as it was. */
export interface FramePainters {
  /** Behind the prices, within the plot. */
  behind: () => void;
  /** Over the plot and the tags, under the last price. */
  over: () => void;
  /** Over all but the crosshair. */
  front: () => void;
}
