import { exact } from "../sum.ts";
import { pct } from "./shares.ts";

/**
 * The share of an account's capital that is lost since its peak. Money paid in or out is neither won nor lost, so each
 * stretch between two payments counts by the capital that it began with.
 */
export class SincePeak {
  #kept = 1;
  #from: number;

  constructor(capital: number) {
    this.#from = capital;
  }

  peak(capital: number): void {
    this.#kept = 1;
    this.#from = capital;
  }

  paid(before: number, after: number): void {
    this.#kept *= this.#share(before);
    this.#from = after;
  }

  /** Null where there was no capital to lose. */
  lostPct(capital: number): number | null {
    const kept = this.#kept * this.#share(capital);
    return Number.isNaN(kept) ? null : pct(1 - kept);
  }

  #share(capital: number): number {
    if (exact(capital - this.#from) === 0) return 1;
    return exact(this.#from) > 0 ? capital / this.#from : Number.NaN;
  }
}
