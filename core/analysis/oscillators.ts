import { ema2, rsiOf, sma2 } from "../studies/averages.ts";
import type { Bars, Prices, Series } from "../studies/bars.ts";
import { stochasticOf } from "../studies/basic/stoch.ts";
import { awesome } from "../studies/classic-momentum/ao.ts";
import { cciOf } from "../studies/classic-momentum/cci.ts";
import { stochRsiOf } from "../studies/classic-momentum/stochrsi.ts";
import { wprOf } from "../studies/classic-momentum/wpr.ts";
import { adxOf } from "../studies/classic-trend/adx.ts";
import { later, sub } from "../studies/series.ts";

export type Vote = "buy" | "sell" | "neutral";

/** NaN for a value that isn't there: every comparison with it is false, and the vote neutral. */
interface Verdict {
  value: number;
  vote: Vote;
}

interface Oscillator {
  id: string;
  name: string;
  /** Its value is a difference of prices, and needs their decimals. The others have scales of their own. */
  inPrices?: true;
  /** A difference of prices up to `noise` is rounding, and counts as none. */
  read(bars: Bars<Prices>, noise: number): Verdict;
}

export const newest = (line: Series): number => line[line.length - 1];
const change = (line: Series): number => newest(line) - line[line.length - 2];
const voteOf = (buy: boolean, sell: boolean): Vote => (buy ? "buy" : sell ? "sell" : "neutral");

/** Buy for a difference above zero, sell for one below. */
export const voteBySign = (difference: number, noise: number): Vote => voteOf(difference > noise, difference < -noise);

/** Beyond an edge of its usual range, and turning back. */
function turning(line: Series, low: number, high: number, noise = 0): Verdict {
  const value = newest(line);
  return { value, vote: voteOf(value < low && change(line) > noise, value > high && change(line) < -noise) };
}

/** Both lines of a stochastic at one end, with the fast one leading away from it. */
function leading(lines: { k: Series; d: Series }): Verdict {
  const [k, d] = [newest(lines.k), newest(lines.d)];
  return { value: k, vote: voteOf(k < 20 && d < 20 && k > d, k > 80 && d > 80 && k < d) };
}

/** The share of the last n true ranges that lies below their closes. */
function buyingPressure({ high, low, close, length }: Bars<Prices>, n: number): number {
  let bought = 0;
  let range = 0;
  for (let i = length - n; i < length; i++) {
    const bottom = Math.min(low[i], close[i - 1]);
    bought += close[i] - bottom;
    range += Math.max(high[i], close[i - 1]) - bottom;
  }
  return bought / range;
}

/** The oscillators of the technical rating, each with the rule by which it votes on the last bar. */
export const OSCILLATORS = [
  { id: "rsi", name: "RSI (14)", read: ({ close }) => turning(rsiOf(close, 14), 30, 70) },
  { id: "stoch", name: "Stochastic %K (14, 3, 3)", read: (bars) => leading(stochasticOf(bars, 14, 3, 3)) },
  { id: "cci", name: "CCI (20)", read: (bars) => turning(cciOf(bars, 20), -100, 100) },
  {
    id: "adx",
    name: "ADX (14)",
    read(bars) {
      const { line, pdi, mdi } = adxOf(bars, 14);
      const value = newest(line);
      return { value, vote: value > 20 ? voteBySign(newest(pdi) - newest(mdi), 0) : "neutral" };
    },
  },
  {
    id: "ao",
    name: "Awesome Oscillator",
    inPrices: true,
    read(bars, noise) {
      const line = awesome(bars);
      const side = voteBySign(newest(line), noise);
      return { value: newest(line), vote: side === voteBySign(change(line), noise) ? side : "neutral" };
    },
  },
  {
    id: "mom",
    name: "Momentum (10)",
    inPrices: true,
    read({ close }, noise) {
      const line = sub(close, later(close, 10));
      return { value: newest(line), vote: voteBySign(change(line), noise) };
    },
  },
  {
    id: "macd",
    name: "MACD (12, 26)",
    inPrices: true,
    read({ close }, noise) {
      const line = sub(ema2(close, 12), ema2(close, 26));
      return { value: newest(line), vote: voteBySign(newest(line) - newest(ema2(line, 9)), noise) };
    },
  },
  {
    id: "stochrsi",
    name: "Stochastic RSI (3, 3, 14, 14)",
    read({ close }) {
      const k = sma2(stochRsiOf(close, 14, 14, 50), 3);
      return leading({ k, d: sma2(k, 3) });
    },
  },
  { id: "wr", name: "Williams %R (14)", read: (bars) => turning(wprOf(bars, 14), -80, -20) },
  {
    id: "bbp",
    name: "Bull Bear Power",
    inPrices: true,
    read({ high, low, close }, noise) {
      const power = ema2(close, 13).map((average, i) => high[i] - average + (low[i] - average));
      return turning(power, 0, 0, noise);
    },
  },
  {
    id: "uo",
    name: "Ultimate Oscillator (7, 14, 28)",
    read(bars) {
      const value = (100 * (4 * buyingPressure(bars, 7) + 2 * buyingPressure(bars, 14) + buyingPressure(bars, 28))) / 7;
      return { value, vote: voteOf(value > 70, value < 30) };
    },
  },
] as const satisfies readonly Oscillator[];

/** Decimals that tell an oscillator's value. */
export const valueDigits = (id: string, priceDigits: number): number =>
  OSCILLATORS.some((one: Oscillator) => one.id === id && one.inPrices) ? Math.max(2, priceDigits) : 2;
