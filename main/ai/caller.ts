import { AsyncLocalStorage } from "node:async_hooks";

const caller = new AsyncLocalStorage<AbortSignal>();

/** The signal tells that whoever made this tool call wants no more of it: the user has stopped the AI, or it is gone. */
export const withCaller = <T>(signal: AbortSignal, call: () => T): T => caller.run(signal, call);

export const callerSignal = (): AbortSignal | undefined => caller.getStore();
