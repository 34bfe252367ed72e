import type { ToolExtra } from "../../core/tools/tool.ts";

const BEAT_S = 10;

/**
 * Tells a client that asked for progress, every few seconds, that its call is still at work: waiting for its user's
 * answer, say. It would otherwise give up on it. Answers how to end it.
 */
export function beatWhileAtWork({ _meta, sendNotification }: ToolExtra): () => void {
  const progressToken = _meta?.progressToken;
  if (progressToken === undefined) return () => {};
  let progress = 0;
  const timer = setInterval(() => {
    progress += BEAT_S;
    const params = { progressToken, progress, message: `at work for ${progress} s` };
    // A client that has left needs no sign of life.
    sendNotification({ method: "notifications/progress", params }).catch(() => {});
  }, BEAT_S * 1000);
  return () => clearInterval(timer);
}
