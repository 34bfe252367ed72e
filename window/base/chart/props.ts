import type { Candle } from "../../../core/studies/records.ts";
import type { RangeBus } from "./buses.ts";
import type { PagePoint } from "./geometry.ts";
import type { ChartKindId } from "./kinds/chart-kinds.ts";
import type { ChartLayer } from "./layer.ts";
import type { ChartLook } from "./paint/look.ts";
import type { ScaleMode } from "./scales/price-scale.ts";
import type { PausedStudy, StudyAction, StudyView } from "./study-view.ts";
import type { Calendar } from "./view/bar-times.ts";
import type { ChartLeft } from "./view/camera.ts";
import type { GotoRequest } from "./view/goto.ts";

export interface ChartMenuEvent extends PagePoint {
  price: number;
  time: number;
  /** That time as the crosshair writes it. */
  timeText: string;
  /** The pointer is on that bar's candle. */
  candle: boolean;
  /** The same place, from the chart's top left corner. */
  x: number;
  y: number;
  reset: () => void;
}

export interface AxisMenuEvent extends PagePoint {
  reset: () => void;
  auto: () => void;
}

/** A place that charts take in turns: each goes on where the one before it was left. */
export interface ChartPlace {
  left?: ChartLeft;
}

/** Times are unix seconds of the broker's clock. A callback that is absent switches its feature off. */
export interface CandleChartProps {
  /** Oldest first. Replaced, never changed in place; candles that didn't change should stay the same records. */
  candles: readonly Candle[];
  digits: number;
  /** The step of the symbol's prices, where it is more than their last digit. */
  tickSize?: number;
  /** The symbol, a blank and the timeframe. */
  title: string;
  bid?: number | null;
  /** Without it the chart is as high as what holds it. */
  height?: number;
  look?: ChartLook;
  scale?: ScaleMode;
  /** What features show on the chart, from the back to the front. */
  layers?: readonly ChartLayer[];

  kind?: ChartKindId;
  /** The baseline's height, as a share of the plot's from the bottom. */
  baseline?: number;
  /** The box size of a kind that is built from price movement. */
  box?: number;
  /** The bar length. Without it the candles' times tell, which quiet hours and a day's short last bar can belie. */
  spacingSec?: number | null;
  /** When the symbol is traded. Without it the candles tell, which know nothing of the hours within them. */
  calendar?: Calendar;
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
}
