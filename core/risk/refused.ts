/*
 * Counts refusals per guard and key with the time of the last one, and lets the shared pause
 * helper judge from both whether it is still too early to try again. `note` adds to the count, and
 * `forget` alone takes it back to zero.
 */
import { isPausing } from "../../shared/pause.ts";
import type { TradeGuard } from "./guard.ts";

/** What was refused to the program on each account, and is tried again after longer and longer pauses. */
export class Refused<Key = number> {
  readonly #pauses: readonly [first: number, longest: number];
  /**
   * Weak keys: the counts of a guard go when it does.
   */
  readonly #known = new WeakMap<TradeGuard, Map<Key, { times: number; at: number }>>();

  constructor(firstMs = 2000, longestMs = 60_000) {
    this.#pauses = [firstMs, longestMs];
  }

  has(guard: TradeGuard, key: Key): boolean {
    return this.times(guard, key) > 0;
  }

  times(guard: TradeGuard, key: Key): number {
    return this.#known.get(guard)?.get(key)?.times ?? 0;
  }

  isPausing(guard: TradeGuard, key: Key): boolean {
    const last = this.#known.get(guard)?.get(key);
    return last !== undefined && isPausing(last.times, guard.now() - last.at, this.#pauses);
  }

  note(guard: TradeGuard, key: Key): void {
    const known = this.#known.get(guard) ?? new Map<Key, { times: number; at: number }>();
    this.#known.set(guard, known);
    // Each refusal starts the pause anew.
    known.set(key, { times: this.times(guard, key) + 1, at: guard.now() });
  }

  forget(guard: TradeGuard, key: Key): void {
    this.#known.get(guard)?.delete(key);
  }
}
