import { type Bars, nul, type Series, scratch, trueRange } from "./bars.ts";
import { carried, REPLAY_MISS, type SeriesKernel, scan } from "./replay.ts";

/*
 * Running averages: one pass, whatever the period, and safe in a replay. A value appears once `n` values are there.
 * A flat stretch gives exactly its price: rounding alone must never make a close cross its own average.
 */

/** The simple average of the last n values; bars without a value are skipped and get none. */
export const sma2 = (values: Series, n: number): Series => carried(smaRun, values, n, [0, 0, 0, 0, 0, Number.NaN]);

/** The exponential average, begun with the simple average of the first n values. */
export const ema2 = (values: Series, n: number): Series => carried(smoothRun, values, n, [2 / (n + 1), 0, 0, 0]);

/** Wilder's smoothing: an exponential average in which the newest value weighs 1/n. */
export const wilder = (values: Series, n: number): Series => carried(smoothRun, values, n, [1 / n, 0, 0, 0]);

/** The sum of the last n values. */
export function sum(values: Series, n: number): Series {
  const out = sma2(values, n);
  for (let i = 0; i < out.length; i++) out[i] *= n;
  return out;
}

/** The population deviation of the last n values from their average; none while one of them is missing. */
export const stdev = (values: Series, n: number): Series => carried(stdevRun, values, n, [0, 0, 0, 0, 0, 0]);

/** The average in which the newest of n values weighs n and the oldest 1; none while one of them is missing. */
export const wma = (values: Series, n: number): Series => carried(wmaRun, values, n, [0, 0, 0, 0, 0]);

/** Where the least-squares line through the last n values ends; none while one is missing, nor for n = 1. */
export function linreg(values: Series, n: number): Series {
  const weighted = wma(values, n);
  const simple = sma2(values, n);
  const out = scratch(values.length);
  // The least-squares line ends exactly at this mix of the two averages, so no sums of products are needed.
  for (let i = 0; i < out.length; i++) out[i] = n > 1 ? 3 * weighted[i] - 2 * simple[i] : Number.NaN;
  return out;
}

/** Wilder's average true range; the `atr` study shows another one. */
export const atrOf = (bars: Bars, n = 14): Series => wilder(trueRange(bars), n);

/** Wilder's relative strength index; `flat` is its value while nothing has moved at all. */
export function rsiOf(values: Series, n: number, flat = 50): Series {
  const up = scratch(values.length);
  const down = scratch(values.length);
  up[0] = down[0] = Number.NaN;
  for (let i = 1; i < values.length; i++) {
    const change = values[i] - values[i - 1];
    up[i] = Math.max(0, change);
    down[i] = Math.max(0, -change);
  }
  const gain = wilder(up, n);
  const loss = wilder(down, n);
  const out = nul(values.length);
  scan(1, out.length, { value: Number.NaN }, (i, state) => {
    // An unchanged price leaves the index as it is. Rounding does not: its last digits would make lines cross in a
    // market that stands still. Over one bar, an unchanged price is a value of its own.
    if (n === 1 || values[i] !== values[i - 1] || Number.isNaN(state.value)) {
      if (loss[i] === 0) state.value = gain[i] === 0 ? flat : 100;
      else state.value = 100 - 100 / (1 + gain[i] / loss[i]);
    }
    out[i] = state.value;
  });
  return out;
}

// The kernels read whole numbers out of their state with `| 0`: known as such, the loops run twice as fast.

/**
 * The window's sum, what rounding cut off it, how many values it holds, how many bars back the oldest of them lies,
 * how often the newest value has repeated, and that value.
 */
const smaRun: SeriesKernel = (values, n, out, from, to, state) => {
  let sum = state[0];
  let lost = state[1];
  let count = state[2] | 0;
  let oldest = (from - state[3]) | 0;
  let same = state[4] | 0;
  let last = state[5];
  if (oldest < 0) throw REPLAY_MISS;
  for (let i = from; i < to; i++) {
    const x = values[i];
    if (Number.isNaN(x)) {
      out[i] = x;
      continue;
    }
    same = x === last ? same + 1 : 1;
    last = x;
    let change = x;
    if (count < n) {
      if (count === 0) oldest = i;
      count++;
    } else {
      const gone = values[oldest];
      change = x - gone;
      const part = change - x;
      lost += x - (change - part) - (gone + part);
      do oldest++;
      while (Number.isNaN(values[oldest]));
    }
    const next = sum + change;
    const part = next - sum;
    lost += sum - (next - part) + (change - part);
    sum = next;
    if (count < n) out[i] = Number.NaN;
    else out[i] = same >= n ? x : (sum + lost) / n;
  }
  state[0] = sum;
  state[1] = lost;
  state[2] = count;
  state[3] = count === 0 ? 0 : to - oldest;
  state[4] = same;
  state[5] = last;
};

/** The weight of a new value, the sum and the number of the first n values, and the average. */
const smoothRun: SeriesKernel = (values, n, out, from, to, state) => {
  const weight = state[0];
  let sum = state[1];
  let count = state[2] | 0;
  let average = state[3];
  for (let i = from; i < to; i++) {
    const x = values[i];
    if (Number.isNaN(x) || n === 1) {
      out[i] = x;
    } else if (count < n) {
      sum += x;
      count++;
      average = sum / n;
      out[i] = count < n ? Number.NaN : average;
    } else {
      average += (x - average) * weight;
      out[i] = average;
    }
  }
  state[1] = sum;
  state[2] = count;
  state[3] = average;
};

/**
 * A base near the window's average, the sum of the values' distances from it and the sum of their squares, the largest
 * sum of squares since the base was chosen, how many values came without a break, and how often the newest repeated.
 */
const stdevRun: SeriesKernel = (values, n, out, from, to, state) => {
  let base = state[0];
  let sum = state[1];
  let squares = state[2];
  let peak = state[3];
  let count = state[4] | 0;
  let same = state[5] | 0;
  for (let i = from; i < to; i++) {
    const x = values[i];
    out[i] = Number.NaN;
    if (Number.isNaN(x)) {
      count = 0;
      continue;
    }
    if (count === 0) {
      base = x;
      sum = squares = peak = 0;
    }
    same = count > 0 && x === values[i - 1] ? same + 1 : 1;
    const come = x - base;
    sum += come;
    squares += come * come;
    if (count < n) {
      count++;
    } else {
      const gone = values[i - n] - base;
      sum -= gone;
      squares -= gone * gone;
    }
    peak = Math.max(peak, squares);
    if (count < n) continue;
    if (same >= n) {
      out[i] = 0;
      continue;
    }
    let spread = squares - (sum * sum) / n;
    if (spread * 1000 < peak) {
      // The sums once held much larger numbers than now, so their last digits are noise: begin again.
      base += sum / n;
      sum = squares = 0;
      for (let j = i - n + 1; j <= i; j++) {
        const distance = values[j] - base;
        sum += distance;
        squares += distance * distance;
      }
      peak = squares;
      spread = squares - (sum * sum) / n;
    }
    out[i] = Math.sqrt(Math.max(0, spread) / n);
  }
  state[0] = base;
  state[1] = sum;
  state[2] = squares;
  state[3] = peak;
  state[4] = count;
  state[5] = same;
};

/**
 * How many values came without a break, their sum, their weighted sum, the bars until both are summed afresh, and how
 * often the newest value repeated.
 */
const wmaRun: SeriesKernel = (values, n, out, from, to, state) => {
  let count = state[0] | 0;
  let sum = state[1];
  let weighted = state[2];
  let left = state[3] | 0;
  let same = state[4] | 0;
  const weights = (n * (n + 1)) / 2;
  for (let i = from; i < to; i++) {
    const x = values[i];
    out[i] = Number.NaN;
    if (Number.isNaN(x)) {
      count = 0;
      continue;
    }
    same = count > 0 && x === values[i - 1] ? same + 1 : 1;
    if (count < n) {
      count++;
      left = 0;
      if (count < n) continue;
    }
    if (left === 0) {
      // Once every n bars, so that rounding has no time to add up.
      sum = weighted = 0;
      for (let j = 1; j <= n; j++) {
        sum += values[i - n + j];
        weighted += values[i - n + j] * j;
      }
      left = n;
    } else {
      weighted += n * x - sum;
      sum += x - values[i - n];
    }
    left--;
    out[i] = same >= n ? x : weighted / weights;
  }
  state[0] = count;
  state[1] = sum;
  state[2] = weighted;
  state[3] = left;
  state[4] = same;
};
