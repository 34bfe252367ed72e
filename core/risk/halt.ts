import { toAi } from "../../shared/refusals/refusals.ts";
import { whyNot } from "../call/may.ts";
import type { TradeGuard } from "./guard.ts";
import { standingProblems } from "./timing.ts";

/** Why this caller may prepare and send nothing now; `opens` asks about a new order. */
export function aiStopReason(guard: TradeGuard, opens = false): string | undefined {
  const reason = whyNot({ do: "trade", opens }, guard.opts.rules());
  return reason && toAi(reason);
}

/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export function haltReasons(guard: TradeGuard, opens: boolean): string[] {
  const stop = aiStopReason(guard, opens);
  if (stop) return [stop];
  return opens ? standingProblems(guard) : [];
}

export const unwrittenReason = (problem: string): string =>
  `no new orders while the audit log can't be written (${problem}); closing, cancelling and moving stops still work`;
