import { holdPresses } from "./held-presses.ts";
import { store } from "./store.ts";

const key = store<string | undefined>(undefined);

/** The active account's key, also for code outside the component tree; none without an active account. */
export const currentAccountKey = key.get;
export const useAccountKey = key.use;

/** The next one that becomes the active one. */
export const nextAccountKey = (): Promise<string | undefined> =>
  new Promise((resolve) => {
    const stop = key.subscribe(() => {
      stop();
      resolve(key.get());
    });
  });

let last: string | undefined;

/** Called by the root alone, as soon as a status arrives. */
export function setCurrentAccountKey(next: string | undefined): void {
  if (next !== undefined && last !== undefined && next !== last) holdPresses("account");
  last = next ?? last;
  key.set(next);
}
