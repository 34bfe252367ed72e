import { useSyncExternalStore } from "react";

let current: string | undefined;
const listeners = new Set<() => void>();

/** The active account's key, also for code outside the component tree; none without an active account. */
export const currentAccountKey = (): string | undefined => current;

/** Called by the root alone, as soon as a status arrives. */
export function setCurrentAccountKey(key: string | undefined): void {
  if (key === current) return;
  current = key;
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const useAccountKey = (): string | undefined =>
  useSyncExternalStore(subscribe, currentAccountKey, currentAccountKey);
