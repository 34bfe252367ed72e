import { z } from "zod";
import { type ChartKindId, isChartKind } from "../base/chart/kinds/chart-kinds.ts";
import { fields } from "../base/state/schemas.ts";
import { storedBy } from "../base/state/stored.ts";

// What each symbol's chart remembers: `chartKindOf(symbol).use()`.

export const chartKindOf = storedBy(
  (symbol: string) => `zuv.kind.${symbol}`,
  z.custom<ChartKindId>(isChartKind),
  "candles",
);

/** The baseline's height, as a share of the plot's from the bottom. */
export const baseShareOf = storedBy((symbol: string) => `zuv.baseline.${symbol}`, z.number().min(0.05).max(0.95), 0.5);

export const MOST_BREAK_LINES = 10;
export const MOST_REVERSAL = 5;

const count = (most: number) => z.number().min(1).max(most).transform(Math.round).catch(3);

/** Without a box size the chart finds its own. */
export const kindOptionsOf = storedBy(
  (symbol: string) => `zuv.kindopts.${symbol}`,
  fields({
    box: z.number().positive().nullable().catch(null),
    lines: count(MOST_BREAK_LINES),
    reversal: count(MOST_REVERSAL),
  }),
);

export type PriceScaleMode = "normal" | "percent" | "log";

export const priceScaleOf = storedBy(
  (symbol: string) => `zuv.scale.${symbol}`,
  fields({ mode: z.enum(["normal", "percent", "log"]).catch("normal"), invert: z.boolean().catch(false) }),
);

export const tradeModeOf = storedBy(
  (symbol: string) => `zuv.trades.${symbol}`,
  z.enum(["all", "compact", "hidden"]),
  "compact",
);
