import { type Bars, type Series, scratch } from "./bars.ts";
import type { StudyEvent, StudyTone } from "./records.ts";

/*
 * Routines over whole series that look back over a window at most. A study may call them anywhere: in a replay they
 * work on the newest bars alone.
 */

/** The highest (`max`) or lowest of the last n values at every bar, of fewer at the start; missing ones are passed over. */
export function rolling(values: Series, n: number, max: boolean): Series {
  const len = values.length;
  const out = scratch(len);
  const sign = max ? 1 : -1;
  // In blocks of n bars, every window is the end of one block and the beginning of the next: two running extremes do.
  const size = Math.min(n, len);
  const ends = new Float64Array(size + 1).fill(Number.NEGATIVE_INFINITY);
  for (let start = 0; start < len; start += size) {
    const stop = Math.min(size, len - start);
    let best = Number.NEGATIVE_INFINITY;
    for (let j = 0; j < stop; j++) {
      const x = sign * values[start + j];
      if (x > best) best = x;
      const either = Math.max(ends[j + 1], best);
      out[start + j] = either === Number.NEGATIVE_INFINITY ? Number.NaN : sign * either;
    }
    best = Number.NEGATIVE_INFINITY;
    for (let j = stop - 1; j >= 0; j--) {
      const x = sign * values[start + j];
      if (x > best) best = x;
      ends[j] = best;
    }
  }
  return out;
}

/** The bar on which the highest (`max`) or lowest of the last n values stands; of equal ones the latest. */
export function rollingBar(values: Series, n: number, max: boolean): Int32Array {
  const out = new Int32Array(values.length);
  const sign = max ? 1 : -1;
  // Bars that may still become the extreme, each better than all after it.
  const queue = new Int32Array(values.length);
  let head = 0;
  let end = 0;
  for (let i = 0; i < values.length; i++) {
    while (end > head && sign * values[queue[end - 1]] <= sign * values[i]) end--;
    queue[end++] = i;
    if (queue[head] <= i - n) head++;
    out[i] = queue[head];
  }
  return out;
}

/** a - b, without a value where either has none. */
export function sub(a: Series, b: Series): Series {
  const out = scratch(a.length);
  for (let i = 0; i < out.length; i++) out[i] = a[i] - b[i];
  return out;
}

/** The edges of a band that reaches so many times its width to either side of its middle. */
export function band(middle: Series, width: Series, times: number): { upper: Series; lower: Series } {
  const upper = scratch(middle.length);
  const lower = scratch(middle.length);
  for (let i = 0; i < upper.length; i++) {
    upper[i] = middle[i] + times * width[i];
    lower[i] = middle[i] - times * width[i];
  }
  return { upper, lower };
}

/** Values moved `bars` later, with none before them; used where a study reads a line as it is drawn. */
export function later(values: Series, bars: number): Series {
  const out = scratch(values.length);
  const moved = Math.min(bars, values.length);
  out.fill(Number.NaN, 0, moved);
  out.set(values.subarray(0, values.length - moved), moved);
  return out;
}

/** -1 where a value is below the one before it, 1 everywhere else. */
export function risingTone(values: Series): Int8Array {
  const out = new Int8Array(values.length).fill(1);
  for (let i = 1; i < out.length; i++) if (values[i] < values[i - 1]) out[i] = -1;
  return out;
}

/** `tone` at every bar with a value. */
export function tones(values: Series, tone: StudyTone): (StudyTone | null)[] {
  const list = new Array<StudyTone | null>(values.length);
  for (let i = 0; i < list.length; i++) list[i] = Number.isNaN(values[i]) ? null : tone;
  return list;
}

/**
 * Where `a` goes through `b`. A value equal to `b` counts for both sides: arriving on the line is no cross, leaving it
 * is one. A side without a key is not told.
 */
export function crossings(a: Series, b: Series | number, up: string | null, down: string | null): StudyEvent[] {
  const events: StudyEvent[] = [];
  let before = Number.NaN;
  for (let i = 0; i < a.length; i++) {
    const now = a[i] - (typeof b === "number" ? b : b[i]);
    // One test for the many bars on which nothing happens. A missing value makes every comparison false.
    if (!(before * now > 0)) {
      if (now > 0 && before <= 0) {
        if (up !== null) events.push({ i, key: up });
      } else if (now < 0 && before >= 0) {
        if (down !== null) events.push({ i, key: down });
      }
    }
    before = now;
  }
  return events;
}

/** Closes that leave a channel. */
export function breakouts({ close }: Bars, upper: Series, lower: Series): StudyEvent[] {
  return merged(crossings(close, upper, "break_up", null), crossings(close, lower, null, "break_down"));
}

/** Lists of events or marks, each in bar order, as one; on one bar the order of the lists holds. */
export function merged<T extends { i: number }>(...lists: T[][]): T[] {
  return lists.reduce((first, second) => {
    const both: T[] = [];
    let next = 0;
    for (const item of first) {
      while (next < second.length && second[next].i < item.i) both.push(second[next++]);
      both.push(item);
    }
    while (next < second.length) both.push(second[next++]);
    return both;
  });
}
