import { type Series, scratch } from "./bars.ts";

/**
 * How a study is extended by one bar. A first run over all candles records what every running routine knew just before
 * the last bar. When only that bar has changed, the same study runs again over a short window of the newest candles,
 * and each routine resumes from what was recorded instead of starting at the beginning.
 *
 * That holds as long as a study makes the same calls of `carried` and `scan` in the same order on every run, and looks
 * back no further than its periods by other means.
 */
export interface ReplayContext {
  /** False while recording. */
  tick: boolean;
  /** In the order of the calls. */
  slots: ReplaySlot[];
  /** The next slot to read. */
  k: number;
  /** Candles that this run works on. */
  len: number;
  /** Outputs before the last bar that a slot keeps. */
  keep: number;
  /** Bars before the last one from which a state loop runs again. */
  back: number;
  /** Set while recording when the run cannot be replayed. */
  bad: boolean;
}

export interface ReplaySlot {
  /** What a running routine gave for the `keep` bars before the last one. */
  tail?: Series;
  /** Its state after the bar before the last. */
  st?: number[];
  /** The record of a state loop. */
  obj?: object;
}

/**
 * Reads values[from] to values[to - 1], writes the same entries of `out` (NaN for none), and leaves in `state` all that
 * it needs to go on.
 */
export type SeriesKernel = (values: Series, n: number, out: Series, from: number, to: number, state: number[]) => void;

/** Thrown when a replay does not match its recording. */
export const REPLAY_MISS = new Error("The replay does not match its recording");

let current: ReplayContext | null = null;

export function withReplay<T>(context: ReplayContext, work: () => T): T {
  const outer = current;
  current = context;
  try {
    return work();
  } finally {
    current = outer;
  }
}

function slotOf(context: ReplayContext, length: number): ReplaySlot {
  const slot = context.slots[context.k++];
  if (!slot || length !== context.len) throw REPLAY_MISS;
  return slot;
}

/** Runs a kernel over a whole series: plainly, recording or replaying. */
export function carried(kernel: SeriesKernel, values: Series, n: number, state: number[]): Series {
  const len = values.length;
  const out = scratch(len);
  if (!current || len < 2) {
    kernel(values, n, out, 0, len, state);
  } else if (current.tick) {
    const { tail, st } = slotOf(current, len);
    if (!st || tail?.length !== len - 1) throw REPLAY_MISS;
    out.set(tail);
    kernel(values, n, out, len - 1, len, [...st]);
  } else {
    if (len !== current.len) current.bad = true;
    kernel(values, n, out, 0, len - 1, state);
    current.slots.push({ tail: out.slice(Math.max(0, len - 1 - current.keep), len - 1), st: [...state] });
    kernel(values, n, out, len - 1, len, state);
  }
  return out;
}

/**
 * Runs `step` for the bars `from` to `n` - 1. All that it carries from bar to bar must lie in `state` as plain values
 * (numbers, texts, flags); lists that it fills beside it keep only what belongs to the bar.
 */
export function scan<S extends object>(from: number, n: number, state: S, step: (i: number, state: S) => void): void {
  let first = from;
  if (current) {
    const at = Math.max(from, n - 1 - current.back);
    if (current.tick) {
      const { obj } = slotOf(current, n);
      if (!obj) throw REPLAY_MISS;
      Object.assign(state, obj);
      first = at;
    } else if (n !== current.len || at >= n) {
      current.bad = true;
    } else {
      for (; first < at; first++) step(first, state);
      current.slots.push({ obj: { ...state } });
    }
  }
  for (let i = first; i < n; i++) step(i, state);
}
