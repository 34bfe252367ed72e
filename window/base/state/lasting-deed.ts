import { store } from "./store.ts";
import { nextUndoStamp } from "./undo-stamp.ts";

/** The latest deed that no undo takes back, and its place among the steps that one would. */
export const lastingDeed = store<{ did: "order" | "alert"; stamp: number } | null>(null);

/** Called as it is done: what is drawn before its answer comes is newer. */
export const noteLastingDeed = (did: "order" | "alert"): void => lastingDeed.set({ did, stamp: nextUndoStamp() });
