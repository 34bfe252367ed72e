import { refuse } from "../../shared/refusals/refusals.ts";
import type { Timeframe } from "../../shared/timeframes.ts";
import type { BrokerCandle } from "../bridge/records.ts";
import { withScratch } from "../studies/bars.ts";
import { ct } from "../text/ct.ts";
import { closedCandles, MIN_BARS } from "./closed.ts";
import { adx, atr, bollinger, ema, highest, last, lowest, percentileRank, slopeInAtr } from "./indicators.ts";
import { round, roundOrNull } from "./round.ts";

/** In a squeeze the bands are narrower than on all but this share of the last hundred candles. */
export const SQUEEZE_PERCENTILE = 0.15;

/** A slope of the EMA 50, in ATRs a candle, below which it lies flat, and from which it is steep. */
const FLAT_SLOPE = 0.05;
const STEEP_SLOPE = 0.15;

export interface TimeframeRegime {
  timeframe: Timeframe;
  bars_used: number;
  last_closed_time: number;
  last_close: number;
  regime: "trending" | "ranging" | "transitional";
  direction: "up" | "down" | "mixed";
  strength: "strong" | "moderate" | "weak";
  /** Each from 0 to 5. */
  scores: { trend: number; range: number };
  adx: number;
  plus_di: number;
  minus_di: number;
  ema20: number;
  ema50: number;
  ema200: number | null;
  /** Null in a market that has not moved. */
  ema50_slope_atr: number | null;
  ema_alignment: "bullish" | "bearish" | "mixed";
  price_vs_ema50: "above" | "below";
  price_vs_ema200: "above" | "below" | "n/a";
  atr: number;
  atr_pct: number;
  bb_width_pct: number;
  /** Where the width stands among those of the last 101 candles, from 0 to 1. */
  bb_width_percentile: number | null;
  range_high_50: number;
  range_low_50: number;
  notes: string[];
}

/** Whether `a` lies above `b` by more than rounding, by which averages differ even while the price stands still. */
const above = (a: number, b: number) => a - b > Math.abs(b) * 1e-12;

/** The indicators at the last closed candle, unrounded; NaN where one has no value. */
function measure(closed: readonly BrokerCandle[]) {
  const i = closed.length - 1;
  const closes = closed.map(({ close }) => close);
  const ema50 = ema(closes, 50);
  const ranges = atr(closed);
  const movement = adx(closed);
  const widths = bollinger(closes).widthPct;
  const averages = { close: closes[i], ema20: last(ema(closes, 20)), ema50: ema50[i], ema200: last(ema(closes, 200)) };
  return {
    ...averages,
    alignment: alignmentOf(averages),
    atr: ranges[i],
    adx: movement.adx[i],
    plusDi: movement.plusDi[i],
    minusDi: movement.minusDi[i],
    slope: slopeInAtr(ema50, ranges, i, 10),
    width: widths[i],
    widthPercentile: percentileRank(widths.slice(-101), widths[i]),
    high: highest(closed, i - 49, i),
    low: lowest(closed, i - 49, i),
  };
}

type Measures = ReturnType<typeof measure>;

function alignmentOf({
  close,
  ema20,
  ema50,
  ema200,
}: Record<"close" | "ema20" | "ema50" | "ema200", number>): TimeframeRegime["ema_alignment"] {
  // Without the long average, the close has to confirm the other two.
  const [faster, slower] = Number.isNaN(ema200) ? [close, ema50] : [ema50, ema200];
  if (above(ema20, ema50) && above(faster, slower)) return "bullish";
  return above(ema50, ema20) && above(slower, faster) ? "bearish" : "mixed";
}

function scoresOf({ adx, slope, alignment, widthPercentile }: Measures): TimeframeRegime["scores"] {
  const points = (byAdx: boolean, ...others: boolean[]) => (byAdx ? 2 : 0) + others.filter(Boolean).length;
  return {
    trend: points(adx >= 25, Math.abs(slope) >= STEEP_SLOPE, alignment !== "mixed", widthPercentile > 0.6),
    range: points(adx < 20, Math.abs(slope) < FLAT_SLOPE, alignment === "mixed", widthPercentile < 0.4),
  };
}

function directionOf({ plusDi, minusDi, close, ema50, alignment, slope }: Measures): TimeframeRegime["direction"] {
  const vote =
    (plusDi > minusDi ? 1 : -1) +
    (above(close, ema50) ? 1 : -1) +
    { bullish: 1, bearish: -1, mixed: 0 }[alignment] +
    (Math.abs(slope) >= FLAT_SLOPE ? Math.sign(slope) : 0);
  return vote >= 2 ? "up" : vote <= -2 ? "down" : "mixed";
}

function notesOf(measures: Measures, regime: TimeframeRegime["regime"], conflicting: boolean): string[] {
  const { adx, widthPercentile, alignment, close, ema50, low, high } = measures;
  const strength =
    adx >= 25
      ? "ADX {adx} >= 25: ada tren"
      : adx < 20
        ? "ADX {adx} < 20: tidak ada tren"
        : "ADX {adx} di zona abu-abu 20-25";
  const notes = [ct(strength, { adx: adx.toFixed(1) })];
  if (widthPercentile < SQUEEZE_PERCENTILE) notes.push(ct("Bollinger menyempit tajam (squeeze): waspada breakout"));
  if (conflicting) {
    notes.push(
      ct("ADX tinggi tapi arah bertentangan (DI vs EMA vs slope): kemungkinan akhir tren atau awal pembalikan"),
    );
  }
  if (regime === "trending") {
    const align = alignment === "mixed" ? ct("belum selaras") : ct("selaras {dir}", { dir: alignment });
    notes.push(
      ct("EMA {align}, harga {side} EMA50", { align, side: ct(above(close, ema50) ? "di atas" : "di bawah") }),
    );
  }
  if (regime === "ranging") {
    // With two decimals alone the range of a currency pair would have no width.
    const decimals = Math.max(2, ...[low, high].map((price) => `${round(price, 5)}`.split(".")[1]?.length ?? 0));
    const edges = { low: low.toFixed(decimals), high: high.toFixed(decimals) };
    notes.push(ct("Harga bolak-balik di sekitar EMA50; range 50 bar {low} - {high}", edges));
  }
  return notes;
}

/** Whether the closed candles trend or range; the last candle of the list is still forming. */
export function analyzeTimeframe(timeframe: Timeframe, candles: readonly BrokerCandle[]): TimeframeRegime {
  const closed = closedCandles(candles);
  if (closed.length < MIN_BARS) {
    throw refuse("short_history", {
      found: `${timeframe}: need at least ${MIN_BARS} closed bars, got ${closed.length}`,
    });
  }
  const now = withScratch(() => measure(closed));
  const scores = scoresOf(now);
  const direction = directionOf(now);
  const conflicting = scores.trend > scores.range && direction === "mixed";
  const regime =
    conflicting || scores.trend === scores.range
      ? "transitional"
      : scores.trend > scores.range
        ? "trending"
        : "ranging";
  const sideOf = (average: number) => (above(now.close, average) ? "above" : "below");
  return {
    timeframe,
    bars_used: closed.length,
    last_closed_time: closed[closed.length - 1].time,
    last_close: now.close,
    regime,
    direction: regime === "ranging" ? "mixed" : direction,
    strength: now.adx >= 40 ? "strong" : now.adx >= 25 ? "moderate" : "weak",
    scores,
    adx: round(now.adx),
    plus_di: round(now.plusDi),
    minus_di: round(now.minusDi),
    ema20: round(now.ema20, 5),
    ema50: round(now.ema50, 5),
    ema200: roundOrNull(now.ema200, 5),
    ema50_slope_atr: roundOrNull(now.slope),
    ema_alignment: now.alignment,
    price_vs_ema50: sideOf(now.ema50),
    price_vs_ema200: Number.isNaN(now.ema200) ? "n/a" : sideOf(now.ema200),
    atr: round(now.atr, 5),
    atr_pct: round((now.atr / now.close) * 100),
    bb_width_pct: round(now.width),
    bb_width_percentile: roundOrNull(now.widthPercentile),
    range_high_50: round(now.high, 5),
    range_low_50: round(now.low, 5),
    notes: notesOf(now, regime, conflicting),
  };
}
