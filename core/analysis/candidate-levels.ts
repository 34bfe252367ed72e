/*
 * Gathers the prices at which an entry might be considered, each with its source, a label and a
 * weight. Swings, day pivots, averages, round numbers and the edges of the H1 range are worked out
 * separately and joined into one list. Candle lists lose their forming candle first, so these
 * levels rest on closed candles, while the round numbers follow the current bid and ask. The list
 * is neither sorted nor merged: one price can occur several times, from different sources.
 */
import type { BrokerCandle, SymbolInfo } from "../bridge/records.ts";
import { ct, figure } from "../text/ct.ts";
import { closedCandles } from "./closed.ts";
import { ema, last } from "./indicators.ts";
import { type PriceLevel, roundLevels, roundStep } from "./levels.ts";
import { type PivotLevel, pivots } from "./pivots.ts";
import type { TimeframeRegime } from "./regime.ts";
import { swings } from "./swings.ts";

/** The last candle of each list is still forming. */
export interface EntryZoneInputs {
  info: Pick<SymbolInfo, "bid" | "ask" | "digits" | "point" | "spread"> & { tick_size?: number };
  h4: readonly BrokerCandle[];
  h1: readonly BrokerCandle[];
  m15: readonly BrokerCandle[];
  d1: readonly BrokerCandle[];
}

/**
 * `newest` counts swings, not candles. The higher the timeframe, the more a swing weighs.
 */
const SWINGS = {
  H4: { wing: 3, newest: 40, weight: 3 },
  H1: { wing: 2, newest: 60, weight: 2 },
  M15: { wing: 3, newest: 30, weight: 1 },
} as const;

/**
 * A pivot whose name isn't listed here is dropped by dayPivots.
 */
const PIVOT_WEIGHTS: Partial<Record<PivotLevel["name"], number>> = { P: 2, R1: 1.5, S1: 1.5, R2: 1, S2: 1 };

function swingLevels(timeframe: keyof typeof SWINGS, candles: readonly BrokerCandle[]): PriceLevel[] {
  const { wing, newest, weight } = SWINGS[timeframe];
  // The cut keeps the end of the list, so it relies on the swings coming oldest first.
  return swings(closedCandles(candles), wing)
    .slice(-newest)
    .map(({ price, kind }) => ({
      price,
      source: `swing_${kind}`,
      label: `${timeframe} swing ${kind}`,
      timeframe,
      weight,
    }));
}

function dayPivots(days: readonly BrokerCandle[]): PriceLevel[] {
  // The last day that has closed, as today's candle is still forming. With no closed day there are
  // no pivots.
  const day = closedCandles(days).at(-1);
  if (!day) return [];
  return pivots(day, "classic").flatMap(({ name, price }) => {
    const weight = PIVOT_WEIGHTS[name];
    const label = `D1 pivot ${name === "P" ? "PP" : name}`;
    return weight ? { price, source: "pivot", label, timeframe: "D1", weight } : [];
  });
}

/** Only a trend comes back to its averages and goes on; a range runs through them. */
function pullbacks(
  timeframe: "H4" | "H1",
  candles: readonly BrokerCandle[],
  { regime }: TimeframeRegime,
): PriceLevel[] {
  if (regime !== "trending") return [];
  // Without the forming candle, the averages stay put until the next close.
  const closes = closedCandles(candles).map(({ close }) => close);
  return [20, 50].map((period) => ({
    price: last(ema(closes, period)),
    source: "ema",
    label: `${timeframe} EMA${period} (pullback)`,
    timeframe,
    weight: 1.5,
  }));
}

function roundNumbers(symbol: string, { bid, ask, point, digits }: EntryZoneInputs["info"]): PriceLevel[] {
  // Halfway between bid and ask, so that neither side of the spread shifts the choice: 100 and 102
  // give 101.
  const middle = (bid + ask) / 2;
  return roundLevels(middle, roundStep(symbol, point, digits, middle), 4).map((price) => ({
    price,
    source: "round",
    label: ct("angka bulat {price}", { price: figure(price, digits) }),
    weight: 1,
  }));
}

/** Every price at which something speaks for a turn. */
export function candidateLevels(
  symbol: string,
  { info, h4, h1, m15, d1 }: EntryZoneInputs,
  regimes: Record<"h4" | "h1", TimeframeRegime>,
): PriceLevel[] {
  // What both edges have in common. They are added whatever the regime is, unlike the pullbacks,
  // which need a trend.
  const edge = { source: "range_edge", timeframe: "H1", weight: 1.5 } as const;
  return [
    ...swingLevels("H4", h4),
    ...swingLevels("H1", h1),
    ...swingLevels("M15", m15),
    ...dayPivots(d1),
    ...pullbacks("H4", h4, regimes.h4),
    ...pullbacks("H1", h1, regimes.h1),
    ...roundNumbers(symbol, info),
    { ...edge, price: regimes.h1.range_high_50, label: "H1 range high (50 bar)" },
    { ...edge, price: regimes.h1.range_low_50, label: "H1 range low (50 bar)" },
  ];
}
