/*
 * Computes indicator series from a list of bars, oldest first. indicator picks an entry by name,
 * fills in missing inputs and runs its compute function, which combines the window sums and moving
 * averages defined above the tables. A result is a list of buffers, each as long as the bars, so
 * an index means the same bar everywhere. NaN marks bars that have no value yet, and it passes
 * through the arithmetic, so a series built on another one starts later without extra checks.
 */
import type { BrokerCandle } from "../../core/bridge/records.ts";

/** MetaTrader's built-in indicators, in its buffer order. NaN where there is no value yet. */
type Compute = (bars: BrokerCandle[], p: readonly number[]) => number[][];

const closes = (bars: BrokerCandle[]) => bars.map((bar) => bar.close);
const medians = (bars: BrokerCandle[]) => bars.map((bar) => (bar.high + bar.low) / 2);

/**
 * Both lists must be aligned by bar; NaN on either side gives NaN.
 */
function minus(a: number[], b: number[]): number[] {
  return a.map((value, i) => value - b[i]);
}

/** `take` gets each full window's last index; windows with a gap give NaN. */
function windows(length: number, period: number, take: (end: number) => number): number[] {
  // With a period of 3 the first value is at index 2, so `take` can look back a whole period
  // without leaving the list.
  return Array.from({ length }, (_, i) => (i + 1 < period ? Number.NaN : take(i)));
}

/**
 * Added up anew for each window, so a NaN affects just the windows that contain it, which a
 * running total would not manage. `of` also gets the index, for weights.
 */
function sum(values: number[], end: number, period: number, of = (value: number, _i: number) => value): number {
  let total = 0;
  for (let i = end - period + 1; i <= end; i++) total += of(values[i], i);
  return total;
}

function sma(values: number[], period: number): number[] {
  return windows(values.length, period, (end) => sum(values, end, period) / period);
}

/**
 * Starts with the simple average of the first full period and then moves by a share of each new
 * difference. With 1, 2, 3, 4, period 3 and factor 0.5, index 2 holds 2 and index 3 holds 2 + (4 -
 * 2) * 0.5 = 3.
 */
function smooth(values: number[], factor: number, period: number): number[] {
  const out = new Array<number>(values.length).fill(Number.NaN);
  // Leading NaNs are skipped, so an average can be taken of another average.
  const first = values.findIndex((value) => !Number.isNaN(value));
  const start = first + period - 1;
  // Without this, a start past the end would make the buffer longer than the bars.
  if (first < 0 || start >= values.length) return out;
  out[start] = sum(values, start, period) / period;
  for (let i = start + 1; i < values.length; i++) out[i] = out[i - 1] + (values[i] - out[i - 1]) * factor;
  return out;
}

const ema = (values: number[], period: number) => smooth(values, 2 / (period + 1), period);
/**
 * Reacts more slowly than ema for the same period: for 14 the factor is 1/14 against 2/15.
 */
const wilder = (values: number[], period: number) => smooth(values, 1 / period, period);

function wma(values: number[], period: number): number[] {
  const weights = (period * (period + 1)) / 2;
  // The newest value weighs `period` and the oldest 1: for 1, 2, 3 this is (1 + 4 + 9) / 6.
  return windows(values.length, period, (end) => sum(values, end, period, (v, i) => v * (i - end + period)) / weights);
}

/**
 * Divides by the period and not by one less, and measures each window against its own mean.
 */
function deviation(values: number[], period: number): number[] {
  const mean = sma(values, period);
  return windows(values.length, period, (end) =>
    Math.sqrt(sum(values, end, period, (value) => (value - mean[end]) ** 2) / period),
  );
}

/**
 * Needs end to be at least period - 1, which the callers get by going through windows.
 */
function highest(bars: BrokerCandle[], end: number, period: number): number {
  let high = -Infinity;
  for (let i = end - period + 1; i <= end; i++) high = Math.max(high, bars[i].high);
  return high;
}

function lowest(bars: BrokerCandle[], end: number, period: number): number {
  let low = Infinity;
  for (let i = end - period + 1; i <= end; i++) low = Math.min(low, bars[i].low);
  return low;
}

function trueRange(bars: BrokerCandle[]): number[] {
  return bars.map(({ high, low }, i) => {
    // The first bar has no close before it; its own low stands in, which leaves plain high minus
    // low. Later a gap counts: high 12, low 11 after a close of 9 give 3.
    const before = bars[i - 1]?.close ?? low;
    return Math.max(high, before) - Math.min(low, before);
  });
}

function macd(bars: BrokerCandle[], [fast, slow, signal]: readonly number[]): [main: number[], signal: number[]] {
  const main = minus(ema(closes(bars), fast), ema(closes(bars), slow));
  // The signal is a simple average, not an exponential one. With 12, 26 and 9, main starts at
  // index 25 and the signal at 33.
  return [main, sma(main, signal)];
}

function awesome(bars: BrokerCandle[]): number[] {
  return minus(sma(medians(bars), 5), sma(medians(bars), 34));
}

/** Weighted 1-2-2-1 over four bars, as the relative vigour index smooths. */
function four(values: number[]): number[] {
  return windows(values.length, 4, (i) => (values[i] + 2 * values[i - 1] + 2 * values[i - 2] + values[i - 3]) / 6);
}

/**
 * Follows one trend at a time with a stop that closes in on the price. The first two closes decide
 * the starting direction, and the first bar keeps NaN.
 */
function parabolic(bars: BrokerCandle[], [step, most]: readonly number[]): number[][] {
  const out = new Array<number>(bars.length).fill(Number.NaN);
  if (bars.length < 2) return [out];
  let long = bars[1].close > bars[0].close;
  let stop = long ? bars[0].low : bars[0].high;
  let extreme = long ? bars[1].high : bars[1].low;
  let speed = step;
  for (let i = 1; i < bars.length; i++) {
    const { high, low } = bars[i];
    // The bar went through the stop: the trend turns, the new stop is the furthest price of the
    // trend that ended, and the speed starts over.
    if (long ? low < stop : high > stop) {
      long = !long;
      stop = extreme;
      extreme = long ? high : low;
      speed = step;
    } else if (long ? high > extreme : low < extreme) {
      extreme = long ? high : low;
      // Speeds up only on a new extreme: from 0.02 to 0.04 and so on, up to the cap.
      speed = Math.min(most, speed + step);
    }
    out[i] = stop;
    const next = stop + speed * (extreme - stop);
    const before = bars[i - 1];
    // Prepares the stop for the next bar, held back so that it doesn't cut into this bar or the
    // one before.
    stop = long ? Math.min(next, low, before.low) : Math.max(next, high, before.high);
  }
  return [out];
}

function directional(bars: BrokerCandle[], [period]: readonly number[]): number[][] {
  const up = bars.map((bar, i) => (i ? bar.high - bars[i - 1].high : 0));
  const down = bars.map((bar, i) => (i ? bars[i - 1].low - bar.low : 0));
  const range = wilder(trueRange(bars), period);
  // A move counts only if it is positive and larger than the opposite one: 3 up and 1 down count
  // as 3 for up and 0 for down. Both are then smoothed and given as a percentage of the smoothed
  // range.
  const share = (moves: number[], others: number[]) =>
    wilder(
      moves.map((move, i) => (move > 0 && move > others[i] ? move : 0)),
      period,
    ).map((v, i) => (100 * v) / range[i]);
  const plus = share(up, down);
  const against = share(down, up);
  // The 1 replaces a sum of 0 and makes the result 0. Where there is no value yet, the NaN above
  // the line still carries through.
  const apart = plus.map((value, i) => (100 * Math.abs(value - against[i])) / (value + against[i] || 1));
  return [wilder(apart, period), plus, against];
}

function rsi(values: number[], period: number): number[] {
  // The first bar has no move; NaN rather than 0 makes the averages start one bar later, so the
  // first result is at index `period`.
  const moves = values.map((value, i) => (i ? value - values[i - 1] : Number.NaN));
  const gains = wilder(
    moves.map((move) => Math.max(move, 0)),
    period,
  );
  const losses = wilder(
    moves.map((move) => Math.max(-move, 0)),
    period,
  );
  // Average gains of 3 and losses of 1 give 75. Without any movement the result is 50 instead of a
  // division by zero.
  return gains.map((gain, i) => (gain + losses[i] === 0 ? 50 : (100 * gain) / (gain + losses[i])));
}

function stochastic(bars: BrokerCandle[], [k, d, slowing]: readonly number[]): number[][] {
  const above = windows(bars.length, k, (i) => bars[i].close - lowest(bars, i, k));
  const room = windows(bars.length, k, (i) => highest(bars, i, k) - lowest(bars, i, k));
  // Slowing adds up both parts before dividing them, rather than averaging finished percentages.
  // With 5, 3, 3 the first sum of three needs indexes 4 to 6, hence the longer window.
  const main = windows(
    bars.length,
    k + slowing - 1,
    (i) => (100 * sum(above, i, slowing)) / (sum(room, i, slowing) || 1),
  );
  return [main, sma(main, d)];
}

/**
 * The length of `usual` also sets how many inputs compute receives.
 */
const FIRST: Record<string, { usual: number[]; compute: Compute }> = {
  sma: { usual: [14], compute: (bars, [n]) => [sma(closes(bars), n)] },
  ema: { usual: [14], compute: (bars, [n]) => [ema(closes(bars), n)] },
  bb: {
    usual: [20, 2],
    compute: (bars, [n, wide]) => {
      const middle = sma(closes(bars), n);
      const away = deviation(closes(bars), n);
      // Buffer order is middle, upper, lower.
      return [middle, middle.map((v, i) => v + wide * away[i]), middle.map((v, i) => v - wide * away[i])];
    },
  },
  sar: { usual: [0.02, 0.2], compute: parabolic },
  rsi: { usual: [14], compute: (bars, [n]) => [rsi(closes(bars), n)] },
  macd: { usual: [12, 26, 9], compute: macd },
  stoch: { usual: [5, 3, 3], compute: stochastic },
  atr: { usual: [14], compute: (bars, [n]) => [sma(trueRange(bars), n)] },
};

const LATER: typeof FIRST = {
  wma: { usual: [14], compute: (bars, [n]) => [wma(closes(bars), n)] },
  dema: {
    usual: [14],
    // Twice the average minus the average of itself, which takes out part of the lag. For 14 the
    // first value is at index 26, where `twice` starts.
    compute: (bars, [n]) => {
      const once = ema(closes(bars), n);
      const twice = ema(once, n);
      return [once.map((v, i) => 2 * v - twice[i])];
    },
  },
  tema: {
    usual: [14],
    // Three passes, so for 14 the first value comes at index 39.
    compute: (bars, [n]) => {
      const once = ema(closes(bars), n);
      const twice = ema(once, n);
      const thrice = ema(twice, n);
      return [once.map((v, i) => 3 * v - 3 * twice[i] + thrice[i])];
    },
  },
  env: {
    usual: [14, 0.1],
    compute: (bars, [n, percent]) => {
      const middle = sma(closes(bars), n);
      return [middle.map((v) => v * (1 + percent / 100)), middle.map((v) => v * (1 - percent / 100))];
    },
  },
  mom: {
    usual: [14],
    // 100 means an unchanged price: 110 after 100 gives 110. The first n bars have nothing to
    // compare with and become NaN.
    compute: (bars, [n]) => [bars.map((bar, i) => (100 * bar.close) / (bars[i - n]?.close ?? Number.NaN))],
  },
  stddev: { usual: [20], compute: (bars, [n]) => [deviation(closes(bars), n)] },
  ao: { usual: [], compute: (bars) => [awesome(bars)] },
  ac: { usual: [], compute: (bars) => [minus(awesome(bars), sma(awesome(bars), 5))] },
  osma: { usual: [12, 26, 9], compute: (bars, p) => [minus(...macd(bars, p))] },
  dem: {
    usual: [14],
    compute: (bars, [n]) => {
      const up = sma(
        bars.map((bar, i) => Math.max(0, i ? bar.high - bars[i - 1].high : 0)),
        n,
      );
      const down = sma(
        bars.map((bar, i) => Math.max(0, i ? bars[i - 1].low - bar.low : 0)),
        n,
      );
      // Runs from 0 to 1, the share of rising highs in both movements; 0 if neither moved.
      return [up.map((v, i) => v / (v + down[i] || 1))];
    },
  },
  force: {
    usual: [13],
    compute: (bars, [n]) => {
      const mean = sma(closes(bars), n);
      // The change of the average times the bar's volume, so it needs one bar more than the
      // average itself.
      return [bars.map((bar, i) => bar.tick_volume * (mean[i] - (mean[i - 1] ?? Number.NaN)))];
    },
  },
  bulls: {
    usual: [13],
    compute: (bars, [n]) => [
      minus(
        bars.map((bar) => bar.high),
        ema(closes(bars), n),
      ),
    ],
  },
  bears: {
    usual: [13],
    compute: (bars, [n]) => [
      minus(
        bars.map((bar) => bar.low),
        ema(closes(bars), n),
      ),
    ],
  },
  rvi: {
    usual: [10],
    compute: (bars, [n]) => {
      const body = four(bars.map((bar) => bar.close - bar.open));
      const span = four(bars.map((bar) => bar.high - bar.low));
      // `four` has values from index 3 on, so n of them take n + 3 bars: with 10, main starts at
      // index 12 and its signal at 15.
      const main = windows(bars.length, n + 3, (i) => sum(body, i, n) / (sum(span, i, n) || 1));
      return [main, four(main)];
    },
  },
  cci: {
    usual: [14],
    compute: (bars, [n]) => {
      const values = closes(bars);
      const mean = sma(values, n);
      // Every value in the window is measured against the mean at the window's end, not against
      // the mean of its own bar.
      const away = windows(values.length, n, (i) => sum(values, i, n, (value) => Math.abs(value - mean[i])) / n);
      return [values.map((value, i) => (value - mean[i]) / (0.015 * away[i] || 1))];
    },
  },
  wpr: {
    usual: [14],
    compute: (bars, [n]) => [
      windows(bars.length, n, (i) => {
        const high = highest(bars, i, n);
        // 0 at the top of the range and -100 at the bottom: a close of 15 between 10 and 20 gives
        // -50.
        return (-100 * (high - bars[i].close)) / (high - lowest(bars, i, n) || 1);
      }),
    ],
  },
  obv: {
    usual: [],
    compute: (bars) => {
      const total: number[] = [];
      // Starts from the first bar's volume, then adds it on a higher close, subtracts it on a
      // lower one and leaves the total alone on an equal one.
      for (const [i, bar] of bars.entries())
        total.push(i ? total[i - 1] + Math.sign(bar.close - bars[i - 1].close) * bar.tick_volume : bar.tick_volume);
      return [total];
    },
  },
  mfi: {
    usual: [14],
    compute: (bars, [n]) => {
      const typical = bars.map((bar) => (bar.high + bar.low + bar.close) / 3);
      // The sign carries the direction, so one list serves both sums below.
      const flow = typical.map((value, i) => (i ? Math.sign(value - typical[i - 1]) * value * bars[i].tick_volume : 0));
      // One bar longer than the n values summed, which keeps the first bar's placeholder 0 out of
      // every window.
      const into = windows(bars.length, n + 1, (i) => sum(flow, i, n, (v) => Math.max(v, 0)));
      const out = windows(bars.length, n + 1, (i) => sum(flow, i, n, (v) => Math.max(-v, 0)));
      return [into.map((value, i) => (100 * value) / (value + out[i] || 1))];
    },
  },
  adxw: { usual: [14], compute: directional },
  ichimoku: {
    usual: [9, 26, 52],
    compute: (bars, [tenkan, kijun, senkou]) => {
      const middle = (n: number) => windows(bars.length, n, (i) => (highest(bars, i, n) + lowest(bars, i, n)) / 2);
      const [turning, standard] = [middle(tenkan), middle(kijun)];
      // Values stay at the bar they were computed from; no buffer is shifted ahead or back.
      return [turning, standard, turning.map((v, i) => (v + standard[i]) / 2), middle(senkou), closes(bars)];
    },
  },
  alligator: {
    usual: [13, 8, 5],
    compute: (bars, periods) => periods.slice(0, 3).map((n) => wilder(medians(bars), n)),
  },
};

/** Undefined for a name that this expert doesn't know; an input of 0 takes MetaTrader's usual one. */
export function indicator(
  name: string,
  inputs: readonly number[],
  bars: BrokerCandle[],
  later: boolean,
): number[][] | undefined {
  const list = later ? { ...FIRST, ...LATER } : FIRST;
  // An own-property check, so inherited names such as "toString" count as unknown.
  if (!Object.hasOwn(list, name)) return undefined;
  const { usual, compute } = list[name];
  return compute(
    bars,
    usual.map((value, i) => inputs[i] || value),
  );
}
