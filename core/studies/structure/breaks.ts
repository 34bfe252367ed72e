import { type Bars, nul, type Series } from "../bars.ts";
import type { Swing } from "./swings.ts";

export interface Break {
  /** The broken swing. */
  swing: Swing;
  /** The bar that closed beyond it. */
  at: number;
  /** A swing high was broken. */
  bull: boolean;
  /** Change of character: the break before it went the other way. */
  choch: boolean;
}

/**
 * Closes beyond the newest known swing high or low, at most one a bar. `res` and `sup` are the prices that a close has
 * yet to pass.
 */
export function breaksOf(
  { close, length }: Bars,
  swings: readonly Swing[],
  wing: number,
): { breaks: Break[]; res: Series; sup: Series } {
  const breaks: Break[] = [];
  const res = nul(length);
  const sup = nul(length);
  let high: Swing | null = null;
  let low: Swing | null = null;
  let next = 0;
  for (let t = 0; t < length; t++) {
    for (; next < swings.length && swings[next].i + wing < t; next++) {
      if (swings[next].high) high = swings[next];
      else low = swings[next];
    }
    const before = breaks.at(-1);
    if (high && close[t] > high.price) {
      breaks.push({ swing: high, at: t, bull: true, choch: before?.bull === false });
      high = null;
    } else if (low && close[t] < low.price) {
      breaks.push({ swing: low, at: t, bull: false, choch: before?.bull === true });
      low = null;
    }
    if (high) res[t] = high.price;
    if (low) sup[t] = low.price;
  }
  return { breaks, res, sup };
}
