import type { Candle } from "./records.ts";

/** One number per bar; NaN means "no value", so that arithmetic carries it on by itself. */
export type Series = Float64Array;

/** What every candle record holds, whatever its clock. */
export type Prices = Omit<Candle, "time">;

export const SOURCE_KEYS = ["close", "open", "high", "low", "hl2", "hlc3"] as const;

/**
 * Candles as columns, read from the records only when a study asks for them. Take the columns out before a loop:
 * `const { high, low } = bars`.
 */
export class Bars<C extends Prices = Candle> {
  readonly candles: readonly C[];
  readonly length: number;
  #open?: Series;
  #high?: Series;
  #low?: Series;
  #close?: Series;
  #volume?: Series;

  constructor(candles: readonly C[]) {
    this.candles = candles;
    this.length = candles.length;
  }

  // One loop a column: a shared one that picks the field by name would read each record several times slower.

  get open(): Series {
    if (this.#open) return this.#open;
    const column = scratch(this.length);
    for (let i = 0; i < column.length; i++) column[i] = this.candles[i].open;
    this.#open = column;
    return column;
  }

  get high(): Series {
    if (this.#high) return this.#high;
    const column = scratch(this.length);
    for (let i = 0; i < column.length; i++) column[i] = this.candles[i].high;
    this.#high = column;
    return column;
  }

  get low(): Series {
    if (this.#low) return this.#low;
    const column = scratch(this.length);
    for (let i = 0; i < column.length; i++) column[i] = this.candles[i].low;
    this.#low = column;
    return column;
  }

  get close(): Series {
    if (this.#close) return this.#close;
    const column = scratch(this.length);
    for (let i = 0; i < column.length; i++) column[i] = this.candles[i].close;
    this.#close = column;
    return column;
  }

  /** Tick volume. */
  get volume(): Series {
    if (this.#volume) return this.#volume;
    const column = scratch(this.length);
    for (let i = 0; i < column.length; i++) column[i] = this.candles[i].tick_volume;
    this.#volume = column;
    return column;
  }
}

/** The prices that a source input names; the closes for any other text. */
export function source(bars: Bars, key: unknown): Series {
  if (key === "open") return bars.open;
  if (key === "high") return bars.high;
  if (key === "low") return bars.low;
  if (key === "hl2") return median(bars);
  if (key === "hlc3") return typical(bars);
  return bars.close;
}

export function median(bars: Bars<Prices>): Series {
  const { high, low } = bars;
  const out = scratch(bars.length);
  for (let i = 0; i < out.length; i++) out[i] = (high[i] + low[i]) / 2;
  return out;
}

export function typical(bars: Bars<Prices>): Series {
  const { high, low, close } = bars;
  const out = scratch(bars.length);
  for (let i = 0; i < out.length; i++) out[i] = (high[i] + low[i] + close[i]) / 3;
  return out;
}

/** Bar 0, which has no close before it, counts its own range. */
export function trueRange(bars: Bars<Prices>): Series {
  const { high, low, close } = bars;
  const out = scratch(bars.length);
  for (let i = 0; i < out.length; i++) {
    const before = i > 0 ? close[i - 1] : low[i];
    out[i] = Math.max(high[i], before) - Math.min(low[i], before);
  }
  return out;
}

/** The memory in which series lie while a study computes. Allocating it anew would cost more than the arithmetic. */
let ground = new ArrayBuffer(2 ** 20);
let used = 0;
let lending = false;

/** A series that its writer fills from end to end; until then it holds anything. */
export function scratch(length: number): Series {
  if (!lending) return new Float64Array(length);
  const size = length * Float64Array.BYTES_PER_ELEMENT;
  if (used + size > ground.byteLength) {
    // Series already lent keep the old ground alive as long as they need it.
    ground = new ArrayBuffer(2 * (ground.byteLength + size));
    used = 0;
  }
  const series = new Float64Array(ground, used, length);
  used += size;
  return series;
}

/** A series without any value yet. */
export function nul(length: number): Series {
  return scratch(length).fill(Number.NaN);
}

/** Series made during `work` must not outlive it: the next study writes over them. */
export function withScratch<T>(work: () => T): T {
  const outer = { lending, used };
  lending = true;
  try {
    return work();
  } finally {
    lending = outer.lending;
    used = outer.used;
  }
}
