import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { byAi, theCall } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { hourlyProblems } from "./timing.ts";

/** The pause as a refusal for this caller. Only what the user does by hand is never stopped, and what looks after it. */
export function aiStopReason(guard: TradeGuard): Reason | undefined {
  const pause = guard.opts.aiPause?.();
  if (!pause || !(byAi() || theCall().arranged)) return undefined;
  const { at, by, reason } = pause;
  return because("ai_paused", { at, by, reason });
}

/** Why this caller may open nothing, though it may close and protect. */
export function aiHeldReason(guard: TradeGuard): Reason | undefined {
  return byAi() ? guard.opts.aiOrdersHeld?.() : undefined;
}

/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export function haltReasons(guard: TradeGuard, opens: boolean): Reason[] {
  const stop = aiStopReason(guard) ?? (opens && !theCall().arranged ? aiHeldReason(guard) : undefined);
  if (stop) return [stop];
  return opens ? hourlyProblems(guard) : [];
}
