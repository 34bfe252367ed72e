import { store } from "./store.ts";

const key = store<string | undefined>(undefined);

/** The active account's key, also for code outside the component tree; none without an active account. */
export const currentAccountKey = key.get;
export const useAccountKey = key.use;
/** Called by the root alone, as soon as a status arrives. */
export const setCurrentAccountKey = key.set;
