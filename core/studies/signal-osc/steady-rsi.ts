import { rsiOf } from "../averages.ts";
import type { Series } from "../bars.ts";
import { scan } from "../replay.ts";

/**
 * The RSI for lines that are compared with one another. An unchanged price leaves it as it is; rounding does not, and
 * its last digits would make averages of it cross in a market that stands still.
 */
export function steadyRsi(close: Series, n: number): Series {
  const rsi = rsiOf(close, n);
  // Over one bar, an unchanged price is a value of its own.
  if (n === 1) return rsi;
  scan(n + 1, rsi.length, { value: rsi[n] }, (i, state) => {
    if (close[i] !== close[i - 1]) state.value = rsi[i];
    rsi[i] = state.value;
  });
  return rsi;
}
