import type { Reason } from "../../shared/refusals/wording.ts";
import { whyNot } from "../call/may.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { standingProblems } from "./timing.ts";

/** Why this caller may prepare and send nothing now; `opens` asks about a new order, and about a change that risks more. */
export const aiStopReason = (guard: TradeGuard, opens = false): Reason | undefined =>
  whyNot({ do: "trade", opens }, guard.opts.rules());

/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export function haltReasons(guard: TradeGuard, { request, raisesRisk }: StoredPreview): Reason[] {
  const opens = request.action === "open";
  const stop = aiStopReason(guard, opens || raisesRisk);
  if (stop) return [stop];
  return opens ? standingProblems(guard) : [];
}
