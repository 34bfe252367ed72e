import { pct } from "./shares.ts";

/** What a withdrawal leaves is no capital if it is less than this share of what there was: a fee may take all of it. */
export const LEAST_LEFT = 0.01;

/**
 * The largest share of an account's capital that was lost since its peak. Money paid in or out is neither won nor lost, so
 * each stretch between two payments counts by the capital that it began with.
 */
export class SincePeak {
  /** What is left of each unit of the peak's capital, and the least that was. */
  #kept = 1;
  #least = 1;
  #from: number;
  #most: number;

  constructor(capital: number) {
    this.#from = capital;
    this.#most = capital;
  }

  peak(capital: number): void {
    this.#kept = 1;
    this.#least = 1;
    this.#from = capital;
    this.#most = Math.max(this.#most, capital);
  }

  paid(before: number, after: number): void {
    this.#kept = this.#keptAt(before);
    this.#from = after;
    this.#most = Math.max(this.#most, after);
  }

  /** Asked at each fall: a little that was won back may be a large share of what a withdrawal left. Null without capital. */
  lostPct(capital: number): number | null {
    this.#least = Math.min(this.#least, this.#keptAt(capital));
    return this.#least < 1 ? pct(1 - this.#least) : null;
  }

  /** What is lost of it while there is so much. */
  pctAt(capital: number): number {
    return pct(Math.max(0, 1 - this.#keptAt(capital)));
  }

  #keptAt(capital: number): number {
    const isCapital = this.#from > this.#most * LEAST_LEFT;
    return isCapital ? this.#kept * Math.max(0, capital / this.#from) : this.#kept;
  }
}
