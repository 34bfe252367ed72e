import type { Candle } from "../../../../core/studies/records.ts";

/** A bar as the chart draws it: a candle, or one built from the price's movement alone. */
export interface PriceBar extends Candle {
  /** Not finished: the price may still take it back. */
  forming?: boolean;
  /** Kagi: the line starts thick. */
  thick?: boolean;
  /** Kagi: the price at which it changes its thickness. */
  flip?: number;
}

export interface PriceChartOptions {
  /** In prices. Line break has none. */
  box?: number;
  /** Line break: how many lines a turn must break. */
  lines?: number;
  /** Point and figure: how many boxes a turn takes. */
  reversal?: number;
}
