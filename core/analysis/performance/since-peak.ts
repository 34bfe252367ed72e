import { exact } from "../sum.ts";
import { pct } from "./shares.ts";

/** What a withdrawal leaves is no capital if it is less than this share of what there was: a fee may take all of it. */
export const LEAST_LEFT = 0.01;

/**
 * The largest share of its capital that an account has lost since a peak. Money paid in or out is neither won nor lost, so
 * each stretch between two payments counts by the capital that it began with.
 */
export class SincePeak {
  /** What is left of each unit of the peak's capital. */
  #kept = 1;
  #from: number;
  #most: number;
  #deepest = 0;

  constructor(capital: number) {
    this.#from = capital;
    this.#most = capital;
  }

  rise(capital: number): void {
    if (this.#keptAt(capital) < 1) return;
    this.#kept = 1;
    this.#from = capital;
    this.#most = Math.max(this.#most, capital);
  }

  fall(capital: number): void {
    this.#deepest = Math.max(this.#deepest, exact(1 - this.#keptAt(capital)));
  }

  paid(before: number, after: number): void {
    this.#kept = this.#keptAt(before);
    this.#from = after;
    this.#most = Math.max(this.#most, after);
  }

  /** Null where no capital was lost. */
  get deepestPct(): number | null {
    return this.#deepest > 0 ? pct(this.#deepest) : null;
  }

  #keptAt(capital: number): number {
    const isCapital = this.#from > this.#most * LEAST_LEFT;
    return isCapital ? this.#kept * Math.max(0, capital / this.#from) : this.#kept;
  }
}
