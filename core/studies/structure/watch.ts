/** A level or zone to which the market may come back. */
export interface Watched {
  /** It lies over the market, not under it. */
  over: boolean;
  /** Nothing happens to it before a bar reaches this price. */
  at: number;
}

/** All that is still watched, oldest first. Most bars reach none of it and cost two comparisons, however much it is. */
export class Watch<T extends Watched> {
  readonly all: T[] = [];
  /** The newest one over the market, and the newest under it. */
  over: T | undefined;
  under: T | undefined;
  #lowestOver = Number.POSITIVE_INFINITY;
  #highestUnder = Number.NEGATIVE_INFINITY;

  add(item: T): void {
    this.all.push(item);
    if (item.over) this.over = item;
    else this.under = item;
    this.#reckon(item);
  }

  /** Shows a bar to those that it reaches, newest first; those that answer true are done with and leave. */
  meet(high: number, low: number, done: (item: T) => boolean): void {
    if (high < this.#lowestOver && low > this.#highestUnder) return;
    this.over = this.under = undefined;
    this.#lowestOver = Number.POSITIVE_INFINITY;
    this.#highestUnder = Number.NEGATIVE_INFINITY;
    for (let k = this.all.length - 1; k >= 0; k--) {
      const item = this.all[k];
      const reached = item.over ? high >= item.at : low <= item.at;
      if (reached && done(item)) {
        this.all.splice(k, 1);
        continue;
      }
      if (item.over) this.over ??= item;
      else this.under ??= item;
      this.#reckon(item);
    }
  }

  #reckon({ over, at }: T): void {
    if (over) this.#lowestOver = Math.min(this.#lowestOver, at);
    else this.#highestUnder = Math.max(this.#highestUnder, at);
  }
}
