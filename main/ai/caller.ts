import { theCall } from "../../core/call/call.ts";
import type { AppRequest } from "../../core/runtime.ts";
import { refuse } from "../../shared/refusals/refusals.ts";

const GIVE_UP_MS = 8000;

let works = 0;

/** For an AI's action or question in the window, which goes from there as soon as its caller wants no more of it. */
export async function whileWanted(
  ask: (request: AppRequest, limitMs: number) => Promise<unknown>,
  request: AppRequest,
  limitMs: number,
): Promise<unknown> {
  const [work, { signal }] = [++works, theCall()];
  const giveUp = () => void ask({ op: "ui_give_up", work }, GIVE_UP_MS).catch(() => {});
  // Its user has stopped the AI while this was prepared.
  if (signal?.aborted) throw refuse("given_up");
  signal?.addEventListener("abort", giveUp);
  try {
    return await ask({ ...request, work }, limitMs);
  } finally {
    signal?.removeEventListener("abort", giveUp);
  }
}
