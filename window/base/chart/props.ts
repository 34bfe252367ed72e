import type { ReactNode } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import type { RangeBus } from "./buses.ts";
import type { ChartGeometry, ChartPoint, PagePoint } from "./geometry.ts";
import type { ChartKindId } from "./kinds/chart-kinds.ts";
import type { LineProps } from "./lines/line-props.ts";
import type { ExecMark } from "./marks/exec-marks.ts";
import type { NewsItem } from "./marks/news-groups.ts";
import type { PriceZone } from "./paint/frame.ts";
import type { ChartLook } from "./paint/look.ts";
import type { ScaleMode } from "./scales/price-scale.ts";
import type { PausedStudy, StudyAction, StudyView } from "./study-view.ts";
import type { GotoRequest } from "./view/goto.ts";
import type { ChartViewport } from "./view/viewport.ts";

/** Opens the form for a note that will stand at `point`; x and y are the pointer's place in the chart. */
export type AskNote = (point: ChartPoint, x: number, y: number) => void;

/** The chart's canvas, lent for a moment: whatever is changed of the context is put back. */
export interface Easel {
  ctx: CanvasRenderingContext2D;
  ratio: number;
  axisW: number;
  font: string;
  /** What a CSS colour, such as a token's `var(…)`, is on this chart. */
  color: (css: string) => string;
}

/** What the chart must know of the drawings. The layer itself is the caller's. */
export interface ChartDraw {
  /** While a tool is active, lines, marks and the plus button step back. */
  tool: string | null;
  magnet: boolean;
  /** The tool stays active after a drawing is done. */
  keep: boolean;
  /** How many drawings there are. */
  count: number;
  /** A pan begins. */
  onSelect: (id: null) => void;
  onCreate: (note: { kind: "note"; points: ChartPoint[]; text: string }) => void;
  onToolEnd: () => void;
  /** Stands in for `render` while the chart moves. Without it, the SVG follows every frame. */
  paint?: (easel: Easel, geo: ChartGeometry) => void;
  /** SVG content; called again whenever the geometry changed. */
  render: (geo: ChartGeometry, axisW: number, onAskNote: AskNote) => ReactNode;
}

export interface ChartMenuEvent extends PagePoint {
  price: number;
  time: number;
  /** The pointer is on that bar's candle. */
  candle: boolean;
  reset: () => void;
  /** Opens the note form at the pointer. */
  note: () => void;
}

export interface AxisMenuEvent extends PagePoint {
  reset: () => void;
  auto: () => void;
}

/** A place that charts of the same candles take in turns: each begins with the view that the one before left. */
export interface ChartPlace {
  left?: ChartViewport;
}

/** Times are unix seconds of the broker's clock. A callback that is absent switches its feature off. */
export interface CandleChartProps extends LineProps {
  /** Oldest first. Replaced, never changed in place; candles that didn't change should stay the same records. */
  candles: readonly Candle[];
  digits: number;
  /** The symbol, a blank and the timeframe. */
  title: string;
  bid?: number | null;
  /** Without it the chart is as high as what holds it. */
  height?: number;
  look?: ChartLook;
  scale?: ScaleMode;
  zones?: readonly PriceZone[];
  events?: readonly NewsItem[];
  execs?: readonly ExecMark[] | null;
  draw?: ChartDraw | null;
  /** SVG content above the drawings. Leave it out while there is none: it is rendered in every frame of a drag. */
  overlay?: (geo: ChartGeometry, axisW: number) => ReactNode;

  kind?: ChartKindId;
  /** The baseline's height, as a share of the plot's from the bottom. */
  baseline?: number;
  onBaseline?: (share: number) => void;
  /** The box size of a kind that is built from price movement. */
  box?: number;
  /** The bar length. Without it the candles' times tell, which quiet hours and a day's short last bar can belie. */
  spacingSec?: number | null;
  /** When the bar that began then ends, on timeframes joined from several of the broker's bars. */
  barEnd?: ((start: number) => number) | null;
  /** The broker's clock minus UTC. */
  serverOffsetMs?: number | null;
  timeZone?: "server" | "local";
  sessionBreaks?: boolean;

  studies?: readonly StudyView[];
  onStudy?: (uid: string, action: StudyAction) => void;
  pausedStudies?: readonly PausedStudy[];
  onPausedStudy?: (uid: string, action: "why" | "remove") => void;
  onPaneHeight?: (uid: string, height: number) => void;
  maxPane?: string | null;

  onNeedHistory?: () => void;
  canLoadMore?: boolean | null;
  goto?: GotoRequest | null;
  /** A short notice for the user. */
  onNote?: (text: string) => void;
  /** Called in every frame of a drag: keep it out of React's state. */
  onRange?: (from: number, to: number) => void;
  place?: ChartPlace;
  rangeBus?: RangeBus | null;
  /** On a bus that has no range yet, this chart gives the first. */
  rangeLead?: boolean;
  onCrossTime?: (time: number | null) => void;
  /** Where another chart's crosshair stands. */
  lockTime?: number | null;

  onMenu?: (event: ChartMenuEvent) => void;
  onAxisMenu?: (axis: "price" | "time", event: AxisMenuEvent) => void;
  onPlus?: (event: PagePoint & { price: number }) => void;
}
