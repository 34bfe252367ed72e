import type { ReactNode } from "react";
import type { ChartGeometry } from "./geometry.ts";
import type { Plot } from "./view/plot.ts";

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The chart's canvas, lent for a moment: whatever is changed of the context is put back. */
export interface Easel {
  ctx: CanvasRenderingContext2D;
  ratio: number;
  axisW: number;
  font: string;
  /** What a CSS colour, such as a token's `var(…)`, is on this chart. */
  color: (css: string) => string;
  /** Shapes over the canvas that keep to `labelsClipId` leave this area free. */
  keepClear: (area: Area) => void;
  /** Adds to an attribute of the canvas, for who looks at the chart from outside. */
  count: (what: string, n: number) => void;
}

export type Painter = (easel: Easel, plot: Plot) => void;

/** A price that is written on the price axis. */
export interface AxisTag {
  price: number;
  /** In place of the price. */
  text?: string;
  /** Of the outline. */
  color: string;
  /** Of what is not in force now. */
  pale?: boolean;
  /** The tags that don't yield are placed first, whichever layer they belong to. */
  yields?: boolean;
}

/** A layer's share of the canvas, asked for at every frame. */
export interface LayerPainting {
  /** Behind the prices, and cut off where the plot ends. */
  behind?: Painter;
  tags?: (plot: Plot) => readonly AxisTag[];
  /** Over all but the crosshair. */
  front?: Painter;
}

/**
 * What a feature hangs onto the chart. A chart has its layers in a list, from the back to the front. Each part should
 * stay the same for as long as it shows the same.
 */
export interface ChartLayer {
  /** Of its own among the chart's layers. */
  id: string;
  /** Another record makes the chart paint again. */
  painting?: LayerPainting;
  /** SVG over the canvas, asked for again whenever the geometry has changed. */
  shapes?: (geo: ChartGeometry, axisW: number) => ReactNode;
  /** Stands in for the shapes while the chart moves, so that they needn't follow every frame. */
  moving?: Painter;
  /** SVG for what can be touched of the layer. It goes while another layer has the pointer. */
  handles?: ReactNode;
  /** HTML over the chart. */
  cards?: ReactNode;
  /** The layer's shapes take every press on the plot. */
  hasPointer?: boolean;
  /** Said by a screen reader after the number of candles. */
  told?: string;
}
