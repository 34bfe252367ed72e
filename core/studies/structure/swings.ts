import type { Bars, Prices } from "../bars.ts";
import { rolling } from "../series.ts";

export interface Swing {
  i: number;
  /** The bar's high for a swing high, its low for a swing low. */
  price: number;
  high: boolean;
}

/**
 * The bars that stand out from `wing` bars on either side, in bar order; of equal ones in a row the first. Nobody knows
 * of a swing before bar i + wing has closed.
 */
export function swingsOf({ high, low, length }: Bars<Prices>, wing: number): Swing[] {
  const highest = rolling(high, wing, true);
  const lowest = rolling(low, wing, false);
  const swings: Swing[] = [];
  for (let i = wing; i < length - wing; i++) {
    if (high[i] > highest[i - 1] && high[i] >= highest[i + wing]) swings.push({ i, price: high[i], high: true });
    if (low[i] < lowest[i - 1] && low[i] <= lowest[i + wing]) swings.push({ i, price: low[i], high: false });
  }
  return swings;
}
