import { byAi, theCall } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { hourlyProblems } from "./timing.ts";

/** The pause as a refusal for this caller. Only what the user does by hand is never stopped, and what looks after it. */
export function aiStopReason(guard: TradeGuard): string | undefined {
  const pause = guard.opts.aiPause?.();
  if (!pause || !(byAi() || theCall().arranged)) return undefined;
  const byUser = pause.by === "user";
  const who = byUser ? "the user" : "an AI client";
  const why = pause.reason && ` (${pause.reason})`;
  const until = byUser ? "by the user in the app (Settings, AI)" : "(resume_trading, or the user in the app)";
  return `trading by AI is paused since ${pause.at} by ${who}${why}. Nothing can be previewed or sent until it is resumed ${until}. Do not look for another way.`;
}

/** Why this caller may open nothing, though it may close and protect. */
export function aiHeldReason(guard: TradeGuard): string | undefined {
  return byAi() ? guard.opts.aiOrdersHeld?.() : undefined;
}

/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export function haltReasons(guard: TradeGuard, opens: boolean): string[] {
  const stop = aiStopReason(guard) ?? (opens && !theCall().arranged ? aiHeldReason(guard) : undefined);
  if (stop) return [stop];
  return opens ? hourlyProblems(guard) : [];
}

export const unwrittenReason = (problem: string): string =>
  `no new orders while the audit log can't be written (${problem}); closing, cancelling and moving stops still work`;
