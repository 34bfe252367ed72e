import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { theCall } from "../call/call.ts";
import { whyNot } from "../call/may.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { standingProblems } from "./timing.ts";

/** Why this caller may prepare and send nothing now; `opens` asks about a new order, and about a change that risks more. */
export const aiStopReason = (guard: TradeGuard, opens = false): Reason | undefined =>
  whyNot({ do: "trade", opens }, guard.opts.rules());

/**
 * Why what was asked for leaves no more: whoever gave up waiting asks again, and would have two orders, or its user has stopped
 * an AI, which is a no to its closes and changes as well. What has to follow once a request has left, such as a position's first
 * rule, goes on without the signal.
 */
export function givenUp(opens = false): Reason | undefined {
  const { by, signal } = theCall();
  return signal?.aborted && (opens || by.kind === "ai") ? because("caller_gone") : undefined;
}

/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export function haltReasons(guard: TradeGuard, { request, raisesRisk }: StoredPreview): Reason[] {
  const opens = request.action === "open";
  const stop = aiStopReason(guard, opens || raisesRisk);
  if (stop) return [stop];
  return opens ? standingProblems(guard) : [];
}
