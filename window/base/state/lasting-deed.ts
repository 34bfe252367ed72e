import { store } from "./store.ts";
import { nextUndoStamp } from "./undo-stamp.ts";

/** "drawing": what an AI has drawn, which isn't the user's to undo. "return": an AI's changes were put back. */
export type LastingDeed = "order" | "alert" | "drawing" | "return";

/** The latest deed that no undo takes back, and its place among the steps that one would. */
export const lastingDeed = store<{ did: LastingDeed; stamp: number } | null>(null);

/** Called as it is done: what is drawn before its answer comes is newer. */
export const noteLastingDeed = (did: LastingDeed): void => lastingDeed.set({ did, stamp: nextUndoStamp() });
