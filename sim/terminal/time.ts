import { DAY_TICKS } from "./path.ts";

/** The market's days begin at midnight of UTC+3, the clock that most brokers keep. */
const MARKET_OFFSET_MS = 3 * 3_600_000;

export const DAY_SECONDS = 86_400;

/** Sunday is 0. */
export function weekday(day: number): number {
  return (((day + 4) % 7) + 7) % 7;
}

/** Turns the computer's time into the market's ticks and the broker's clock. */
export class BrokerClock {
  readonly #now: () => number;
  readonly #offsetMs: number;
  /** From the market's ticks to the ticks of the broker's own clock. */
  readonly shift: number;
  /** The day on which the terminal started, and all later ones, are open, so that it works on weekends too. */
  readonly openFrom: number;

  constructor(clock: () => number, speed: number, offsetHours: number) {
    const start = clock();
    this.#now = speed === 1 ? clock : () => start + (clock() - start) * speed;
    this.#offsetMs = offsetHours * 3_600_000;
    this.shift = (this.#offsetMs - MARKET_OFFSET_MS) / 100;
    this.openFrom = Math.floor((this.tick() + this.shift) / DAY_TICKS);
  }

  /** UTC, in ms. */
  now(): number {
    return this.#now();
  }

  tick(): number {
    return Math.floor((this.#now() + MARKET_OFFSET_MS) / 100);
  }

  /** Epoch seconds of the broker's clock. */
  server(): number {
    return Math.floor((this.#now() + this.#offsetMs) / 1000);
  }

  tickOf(serverSeconds: number): number {
    return Math.floor(serverSeconds * 10 - this.shift);
  }

  isOpen(day: number, alwaysOpen: boolean): boolean {
    const at = weekday(day);
    return alwaysOpen || day >= this.openFrom || (at !== 0 && at !== 6);
  }
}
