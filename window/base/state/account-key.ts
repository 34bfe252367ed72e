import { store } from "./store.ts";

const key = store<string | undefined>(undefined);

/** The active account's key, also for code outside the component tree; none without an active account. */
export const currentAccountKey = key.get;
export const useAccountKey = key.use;

const NEW_MS = 2500;
let last: string | undefined;
let changedAt = Number.NEGATIVE_INFINITY;

/** Called by the root alone, as soon as a status arrives. */
export function setCurrentAccountKey(next: string | undefined): void {
  if (next !== undefined && last !== undefined && next !== last) changedAt = Date.now();
  last = next ?? last;
  key.set(next);
}

/**
 * True right after the active account has changed, which it also does by itself when its terminal goes. What acts on a
 * row without a question then asks: the press may be meant for the row of the account before.
 */
export const isAccountNew = (): boolean => Date.now() - changedAt < NEW_MS;
