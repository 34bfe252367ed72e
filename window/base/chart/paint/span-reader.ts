import type { BarValues } from "./plot-item.ts";

const BLOCK = 8;

/** A study renews its newest values in place; what lies before them never changes. */
const LIVE_BARS = 2;

/** Of each list that was seen from far out: every block's least and most in turn, both 0 until it came into sight. */
const blocksByList = new WeakMap<BarValues, Float64Array>();

function blocksOf(values: BarValues): Float64Array {
  const count = Math.floor(Math.max(0, values.length - LIVE_BARS) / BLOCK);
  const blocks = blocksByList.get(values) ?? new Float64Array(2 * count);
  blocksByList.set(values, blocks);
  return blocks;
}

/** Reads what the bars of one column span. One record for a whole line: a frame reads tens of thousands of columns. */
export class SpanReader {
  least = Number.NaN;
  most = Number.NaN;
  latest = Number.NaN;
  readonly #values: BarValues;
  readonly #blocks: Float64Array | undefined;

  constructor(values: BarValues, barsAColumn: number) {
    this.#values = values;
    this.#blocks = barsAColumn >= BLOCK ? blocksOf(values) : undefined;
  }

  /** False when those bars have no value. Wide columns are read by whole blocks, which moves a bar by one column at the most. */
  read(first: number, last: number): boolean {
    const blocks = this.#blocks;
    if (!blocks) return this.#readBars(first, last);
    const from = Math.floor(first / BLOCK);
    const to = Math.floor((last + 1) / BLOCK);
    if (to === from || 2 * to > blocks.length || last >= this.#values.length - LIVE_BARS)
      return this.#readBars(from * BLOCK, last);

    let least = Number.POSITIVE_INFINITY;
    let most = Number.NEGATIVE_INFINITY;
    for (let at = 2 * from; at < 2 * to; at += 2) {
      if (blocks[at] === 0 && blocks[at + 1] === 0) this.#fill(blocks, at);
      least = Math.min(least, blocks[at]);
      most = Math.max(most, blocks[at + 1]);
    }
    this.least = least;
    this.most = most;
    // For a line's end in so wide a column, the last block's middle will do: reading the bar itself would be slow.
    const middle = (blocks[2 * to - 2] + blocks[2 * to - 1]) / 2;
    this.latest = Number.isNaN(middle) ? most : middle;
    return least <= most;
  }

  #fill(blocks: Float64Array, at: number): void {
    const first = (at / 2) * BLOCK;
    this.#readBars(first, first + BLOCK - 1);
    blocks[at] = this.least;
    blocks[at + 1] = this.most;
  }

  #readBars(first: number, last: number): boolean {
    const values = this.#values;
    let least = Number.POSITIVE_INFINITY;
    let most = Number.NEGATIVE_INFINITY;
    let latest = Number.NaN;
    for (let i = first; i <= last; i++) {
      const value = values[i];
      if (value === null || !Number.isFinite(value)) continue;
      if (value < least) least = value;
      if (value > most) most = value;
      latest = value;
    }
    this.least = least;
    this.most = most;
    this.latest = latest;
    return least <= most;
  }
}
