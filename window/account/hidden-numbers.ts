import { useSyncExternalStore } from "react";

const KEY = "zuv.acct.hideId";
const CHANGED = "zuv:acct-hide";

function areHidden(): boolean {
  try {
    return localStorage.getItem(KEY) === "1";
  } catch {
    return false;
  }
}

function subscribe(listener: () => void): () => void {
  addEventListener(CHANGED, listener);
  return () => removeEventListener(CHANGED, listener);
}

/** Whether account numbers are masked, for someone who shares their screen. */
export const useHideAccountNumbers = (): boolean => useSyncExternalStore(subscribe, areHidden, areHidden);

export function setHideAccountNumbers(hide: boolean): void {
  try {
    if (hide) localStorage.setItem(KEY, "1");
    else localStorage.removeItem(KEY);
  } catch {
    // They stay as they are.
  }
  dispatchEvent(new Event(CHANGED));
}
