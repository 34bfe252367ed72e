import { store } from "../../base/state/store.ts";

/** Whether an expert has yet to hear of a change of its copies: a program that closes waits for that. */
export const copiesOwed = store(false);
