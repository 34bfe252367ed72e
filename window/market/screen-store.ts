import { type Store, store } from "../base/state/store.ts";

const resets: (() => void)[] = [];

/** A value that lives as long as the market screen is shown: the next visit, and another account, begin with `first`. */
export function screenStore<T>(first: T): Store<T> {
  const held = store(first);
  resets.push(() => held.set(first));
  return held;
}

export function resetScreenStores(): void {
  for (const reset of resets) reset();
}
