import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradeRequest } from "../bridge/records.ts";
import { whyNot } from "../call/may.ts";
import type { TradeGuard } from "./guard.ts";
import { standingProblems } from "./timing.ts";

/** Why this caller may prepare and send nothing now; `opens` asks about a new order. */
export const aiStopReason = (guard: TradeGuard, opens = false): Reason | undefined =>
  whyNot({ do: "trade", opens }, guard.opts.rules());

/** A waiting order that is moved to the price is as good as a new one. */
export const movesEntry = (request: TradeRequest): boolean =>
  request.action === "modify_order" && request.price !== undefined;

/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export function haltReasons(guard: TradeGuard, request: TradeRequest): Reason[] {
  const opens = request.action === "open";
  const stop = aiStopReason(guard, opens || movesEntry(request));
  if (stop) return [stop];
  return opens ? standingProblems(guard) : [];
}
