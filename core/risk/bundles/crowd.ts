import { steadyNow } from "../../steady-clock.ts";
import { TOGETHER } from "./bundle.ts";

/** An answer that takes so many times as long as the quickest has waited for others. */
const QUEUED = 1.5;

/**
 * How many requests are out at the same time. An expert that does one after the other gets only a few: whatever else is asked
 * of it waits until it is through with them. Where the answers come together, it is the line that takes its time, and each
 * of them lets one more go.
 */
export class Crowd {
  #most = TOGETHER;
  #out = 0;
  #quickest = Number.POSITIVE_INFINITY;

  get hasRoom(): boolean {
    return this.#out < this.#most;
  }

  async join<T>(work: () => Promise<T>): Promise<T> {
    const since = steadyNow();
    this.#out += 1;
    try {
      return await work();
    } finally {
      const took = steadyNow() - since;
      this.#quickest = Math.min(took, this.#quickest);
      this.#out -= 1;
      if (took <= QUEUED * this.#quickest) this.#most += 1;
    }
  }
}
