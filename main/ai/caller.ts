import { AsyncLocalStorage } from "node:async_hooks";
import type { AppRequest } from "../../core/runtime.ts";
import { GIVEN_UP } from "../../shared/ui-control.ts";

const GIVE_UP_MS = 8000;

const caller = new AsyncLocalStorage<AbortSignal>();
let works = 0;

/** The signal tells that whoever made this tool call wants no more of it: the user has stopped the AI, or it is gone. */
export const withCaller = <T>(signal: AbortSignal, call: () => T): T => caller.run(signal, call);

export const callerSignal = (): AbortSignal | undefined => caller.getStore();

/** For an AI's action or question in the window, which goes from there as soon as its caller wants no more of it. */
export async function whileWanted(
  ask: (request: AppRequest, limitMs: number) => Promise<unknown>,
  request: AppRequest,
  limitMs: number,
): Promise<unknown> {
  const [work, signal] = [++works, callerSignal()];
  const giveUp = () => void ask({ op: "ui_give_up", work }, GIVE_UP_MS).catch(() => {});
  // Its user has stopped the AI while this was prepared.
  if (signal?.aborted) throw new Error(GIVEN_UP);
  signal?.addEventListener("abort", giveUp);
  try {
    return await ask({ ...request, work }, limitMs);
  } finally {
    signal?.removeEventListener("abort", giveUp);
  }
}
