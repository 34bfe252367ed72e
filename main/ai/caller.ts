import { type Press, theCall } from "../../core/call/call.ts";
import type { AppRequest } from "../../core/runtime.ts";
import { steadyNow } from "../../core/steady-clock.ts";
import { refuse } from "../../shared/refusals/refusals.ts";

const GIVE_UP_MS = 8000;

let works = 0;

/** By their numbers, until they are answered. */
const presses = new Map<number | undefined, Press>();

/** The AI's call that this action in the window belongs to. */
export const pressOf = (work: number | undefined): Press | undefined => presses.get(work);

/** For an AI's action or question in the window, which goes from there as soon as its caller wants no more of it. */
export async function whileWanted(
  ask: (request: AppRequest, limitMs: number) => Promise<unknown>,
  request: AppRequest,
  limitMs: number,
): Promise<unknown> {
  const [work, { signal, thread }] = [++works, theCall()];
  const giveUp = () => void ask({ op: "ui_give_up", work }, GIVE_UP_MS).catch(() => {});
  // Its user has stopped the AI while this was prepared.
  if (signal?.aborted) throw refuse("given_up");
  signal?.addEventListener("abort", giveUp);
  presses.set(work, { thread, signal, at: steadyNow() });
  try {
    return await ask({ ...request, work }, limitMs);
  } finally {
    presses.delete(work);
    signal?.removeEventListener("abort", giveUp);
  }
}
