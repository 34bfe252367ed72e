import type { DrawingKind, DrawingPoint } from "../../shared/drawings.ts";
import type { BrokerCandle } from "../bridge/records.ts";
import { atr } from "./indicators.ts";
import { equalLevels, type LiquidityLevel, previousLevels } from "./liquidity-levels.ts";
import { sessionBoxes } from "./session-boxes.ts";
import { type MarketStructureResult, marketStructure, type Side, type StructureZone } from "./structure.ts";
import { trendLines } from "./trend-lines.ts";

/** In the order in which they are drawn. */
export const ANALYSIS_LAYERS = ["structure", "zones", "liquidity", "sessions", "fib", "trend"] as const;
export type AnalysisLayer = (typeof ANALYSIS_LAYERS)[number];
export const DEFAULT_LAYERS: readonly AnalysisLayer[] = ["structure", "zones", "liquidity"];

/** Only what is nearest to the price, or all that is found. */
export const ANALYSIS_DENSITIES = ["compact", "full"] as const;
const MAX_SET_DRAWINGS = 30;

/** Zones and the fib reach this many bars past the last candle. */
const AHEAD = 12;
/** Further from the price than so many average true ranges, a zone is far. */
const FAR_ATR = 4;
const FIB_LEVELS = "0 0.382 0.5 0.618 0.786 1";

/** Of the chart's drawing colours. */
const COLORS = { ink: 8, bull: 7, bear: 5, liquidity: 1, fib: 2, grey: 6 };
const [SOLID, DASHED, DOTTED] = [0, 1, 2];

/** The name under which a timeframe's drawings are kept as one set. */
export const analysisSet = (timeframe: string): string => `analisa:${timeframe}`;

export interface ChartAnalysisOptions {
  /** The length of a candle. */
  tfSeconds: number;
  layers?: readonly AnalysisLayer[];
  density?: (typeof ANALYSIS_DENSITIES)[number];
  /** The broker's clock minus UTC; without it there are no sessions. */
  serverOffsetHours?: number;
  wing?: number;
}

/** One drawing of the set. */
export interface ChartAnalysisItem {
  layer: AnalysisLayer;
  what: "bos" | "choch" | "swing" | "order_block" | "fair_value_gap" | "level" | "session" | "fib" | "trend_line";
  side?: Side;
  kind: DrawingKind;
  points: DrawingPoint[];
  text: string;
  color: number;
  width: number;
  style: number;
  /** The one or two prices that it stands for. */
  prices: number[];
  time: number;
  far?: true;
  /** How many closed candles reach a trend line. */
  touches?: number;
}

/** The last swing, and in which half of it the price is. */
interface SwingRange {
  low: number;
  high: number;
  equilibrium: number;
  price_in: "premium" | "discount";
}

interface ChartAnalysisResult extends Pick<MarketStructureResult, "trend" | "bias"> {
  /** The market's now, and not the last close. */
  price: number;
  items: ChartAnalysisItem[];
  /** Only with the fib. */
  range?: SwingRange;
  /** How many items were too many. */
  left_out: number;
}

/** What the layers are drawn from. */
interface View {
  candles: readonly BrokerCandle[];
  closed: readonly BrokerCandle[];
  daily: readonly BrokerCandle[];
  structure: MarketStructureResult;
  options: ChartAnalysisOptions;
  full: boolean;
  wing: number;
  /** The average true range; 0 while there is none. */
  atr: number;
  /** Where drawings end that reach past the last candle. */
  end: number;
}

type Drawing = Omit<ChartAnalysisItem, "layer">;

/**
 * The market's structure as drawings. The last candle of either list is still forming; `daily` holds the symbol's
 * days up to today.
 */
export function chartAnalysis(
  candles: readonly BrokerCandle[],
  daily: readonly BrokerCandle[],
  options: ChartAnalysisOptions,
): ChartAnalysisResult {
  const { tfSeconds, density, layers, wing = 3 } = options;
  const asked = layers?.length ? layers : DEFAULT_LAYERS;
  const closed = candles.slice(0, -1);
  const structure = marketStructure(candles, wing);
  const view: View = {
    ...{ candles, closed, daily, structure, options, wing },
    full: density === "full",
    atr: atr(closed).at(-1) || 0,
    end: (candles.at(-1)?.time ?? 0) + AHEAD * tfSeconds,
  };
  const all = ANALYSIS_LAYERS.filter((layer) => asked.includes(layer)).flatMap((layer) =>
    DRAW[layer](view).map((item): ChartAnalysisItem => ({ layer, ...item })),
  );
  const { trend, bias } = structure;
  const items = nearestItems(all, structure.price);
  const price = candles.at(-1)?.close ?? 0;
  const range = asked.includes("fib") ? swingRange(structure, price) : null;
  return { trend, bias, price, items, ...(range && { range }), left_out: all.length - items.length };
}

/** As many as a set may hold, those nearest to the price, in their old order. */
function nearestItems(items: ChartAnalysisItem[], price: number): ChartAnalysisItem[] {
  const distance = ({ prices }: ChartAnalysisItem) =>
    Math.abs(prices.reduce((sum, one) => sum + one, 0) / prices.length - price);
  const kept = new Set(items.toSorted((a, b) => distance(a) - distance(b)).slice(0, MAX_SET_DRAWINGS));
  return items.filter((item) => kept.has(item));
}

const DRAW: Record<AnalysisLayer, (view: View) => Drawing[]> = {
  structure: (view) => [...drawBreaks(view), ...drawSwings(view)],
  zones: drawZones,
  liquidity: drawLiquidity,
  sessions: drawSessions,
  fib: drawFib,
  trend: drawTrendLines,
};

/** Each from the candle that made the level to the one that broke it. */
function drawBreaks({ structure, closed, full }: View): Drawing[] {
  return structure.breaks.slice(full ? 0 : -2).map(({ kind, side, level, time, index }) => {
    const made = closed.slice(0, index).findLast(({ high, low }) => (side === "bullish" ? high : low) === level);
    const points = [made?.time ?? time, time].map((t) => ({ t, p: level }));
    const look = { color: COLORS.ink, width: 1, style: DASHED };
    return {
      what: kind === "BOS" ? "bos" : "choch",
      side,
      kind: "trend",
      points,
      text: kind,
      ...look,
      prices: [level],
      time,
    };
  });
}

function drawSwings({ structure, full }: View): Drawing[] {
  const swings = full ? structure.swings : [structure.last_swing_high, structure.last_swing_low];
  return swings.flatMap((swing) => {
    if (!swing?.label) return [];
    const { time, price, label } = swing;
    const look = { color: COLORS.ink, width: 1, style: SOLID };
    return {
      what: "swing",
      kind: "note",
      points: [{ t: time, p: price }],
      text: label,
      ...look,
      prices: [price],
      time,
    };
  });
}

function drawZones({ structure, full, atr, end }: View): Drawing[] {
  const { price, order_blocks, fair_value_gaps } = structure;
  const distance = ({ from, to }: StructureZone) => Math.max(0, price - to, from - price);
  const nearest = (zones: StructureZone[]) => {
    const byDistance = zones.toSorted((a, b) => distance(a) - distance(b));
    const near = [byDistance.find(({ from }) => from >= price), byDistance.find(({ from }) => from < price)];
    return zones.filter((zone) => near.includes(zone));
  };
  const zones = [order_blocks, fair_value_gaps].flatMap((list) => (full ? list : nearest(list)));
  return zones.map((zone) => {
    const { kind, side, from, to, time } = zone;
    return {
      what: kind,
      side,
      kind: "zone",
      points: [
        { t: time, p: from },
        { t: end, p: to },
      ],
      text: `${kind === "order_block" ? "OB" : "FVG"} ${side}`,
      color: side === "bullish" ? COLORS.bull : COLORS.bear,
      width: 1,
      style: kind === "order_block" ? SOLID : DASHED,
      prices: [from, to],
      time,
      ...(atr > 0 && distance(zone) > FAR_ATR * atr && { far: true }),
    };
  });
}

/** Levels at about the same price share one line; a high and a low never do. */
function drawLiquidity({ structure, closed, daily, full, wing, atr }: View): Drawing[] {
  const tolerance = 0.1 * atr;
  const equal = equalLevels(closed, wing, tolerance);
  const nearest = (levels: LiquidityLevel[]) =>
    levels
      .toSorted((a, b) => Math.abs(a.price - structure.price) - Math.abs(b.price - structure.price))
      .slice(0, full ? 3 : 1);
  const lines: { labels: string[]; price: number; time: number }[] = [];
  for (const { label, price, time } of [
    ...previousLevels(daily),
    ...nearest(equal.filter((level) => level.label === "EQH" && level.price >= structure.price)),
    ...nearest(equal.filter((level) => level.label === "EQL" && level.price < structure.price)),
  ]) {
    const side = label.slice(-1);
    const same = lines.find((line) => Math.abs(line.price - price) <= tolerance && line.labels[0].endsWith(side));
    if (same) same.labels.push(label);
    else lines.push({ labels: [label], price, time });
  }
  return lines.map(({ labels, price, time }) => {
    const look = { color: COLORS.liquidity, width: 2, style: DOTTED };
    const points = [{ t: time, p: price }];
    return { what: "level", kind: "hray", points, text: labels.join(" + "), ...look, prices: [price], time };
  });
}

function drawSessions({ candles, options: { tfSeconds, serverOffsetHours } }: View): Drawing[] {
  if (serverOffsetHours === undefined) return [];
  return sessionBoxes(candles, tfSeconds, serverOffsetHours).map(({ name, from, to, high, low }) => ({
    what: "session",
    kind: "rect",
    points: [
      { t: from, p: low },
      { t: to, p: high },
    ],
    text: name,
    ...{ color: COLORS.grey, width: 1, style: DASHED },
    prices: [low, high],
    time: from,
  }));
}

/** From the earlier to the later of the last two swings. */
function drawFib({ structure: { last_swing_high: high, last_swing_low: low }, end }: View): Drawing[] {
  if (!high || !low) return [];
  const [first, second] = high.time < low.time ? [high, low] : [low, high];
  return [
    {
      what: "fib",
      kind: "fib",
      points: [
        { t: first.time, p: first.price },
        { t: end, p: second.price },
      ],
      text: FIB_LEVELS,
      ...{ color: COLORS.fib, width: 1, style: SOLID },
      prices: [low.price, high.price],
      time: first.time,
    },
  ];
}

function swingRange({ last_swing_high, last_swing_low }: MarketStructureResult, price: number): SwingRange | null {
  if (!last_swing_high || !last_swing_low) return null;
  const [low, high] = [last_swing_low.price, last_swing_high.price];
  const equilibrium = (low + high) / 2;
  return { low, high, equilibrium, price_in: price >= equilibrium ? "premium" : "discount" };
}

function drawTrendLines({ closed, wing, atr }: View): Drawing[] {
  return trendLines(closed, wing, 0.15 * atr).map(({ side, a, b, touches }) => ({
    what: "trend_line",
    side: side === "up" ? "bullish" : "bearish",
    kind: "ray",
    points: [a, b].map(({ time, price }) => ({ t: time, p: price })),
    text: "TL",
    ...{ color: COLORS.ink, width: 2, style: SOLID },
    prices: [a.price, b.price],
    time: a.time,
    touches,
  }));
}
