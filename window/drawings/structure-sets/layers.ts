import { ANALYSIS_LAYERS, type AnalysisLayer } from "../../../core/analysis/chart-analysis.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { TIMEFRAMES, type Timeframe } from "../../../shared/timeframes.ts";
import { drawingColor } from "../palette.ts";

/** `color` is the slot that most of a layer's drawings have. */
const LAYERS: Record<AnalysisLayer, { name: Phrase; hint: Phrase; color: number }> = {
  structure: { name: "Struktur", hint: "Swing, BOS, dan CHoCH", color: 8 },
  zones: {
    name: "Order block dan FVG",
    hint: "FVG yang belum terisi penuh, order block yang belum ditembus",
    color: 7,
  },
  liquidity: { name: "Likuiditas", hint: "High dan low kemarin dan minggu lalu, equal high dan low", color: 1 },
  sessions: { name: "Sesi hari ini", hint: "Rentang Asia, London, dan New York, sampai H1", color: 6 },
  fib: { name: "Fibonacci swing terakhir", hint: "Retracement dengan batas premium dan discount", color: 2 },
  trend: { name: "Trend line", hint: "Garis lewat swing yang belum ditembus", color: 8 },
};

export const layerName = (layer: AnalysisLayer): string => t(LAYERS[layer].name);
export const layerHint = (layer: AnalysisLayer): string => t(LAYERS[layer].hint);
export const layerColor = (layer: AnalysisLayer): string => drawingColor(LAYERS[layer].color);

const SESSION_TIMEFRAMES: readonly string[] = TIMEFRAMES.slice(0, TIMEFRAMES.indexOf("H1") + 1);

/** Structure is read from the broker's own candles only. */
export const isBrokerTimeframe = (tf: string): tf is Timeframe => TIMEFRAMES.some((own) => own === tf);

/** A candle of more than an hour can't show where a session begins. */
export const fitsTimeframe = (layer: AnalysisLayer, tf: string): boolean =>
  layer !== "sessions" || SESSION_TIMEFRAMES.includes(tf);

/** Those that pass, in the one order in which layers are listed and drawn. */
export const layersWhere = (passes: (layer: AnalysisLayer) => boolean): AnalysisLayer[] =>
  ANALYSIS_LAYERS.filter(passes);
