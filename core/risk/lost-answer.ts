import { BridgeNotConnectedError } from "../bridge/server.ts";
import { errorText } from "./checks.ts";

/** The broker's own refusal is an answer, except that it gave up waiting. */
const REFUSED = /^(order rejected by the broker|broker check failed): retcode (?!10012\b)/;
const NO_ANSWER = /timeout|disconnected|closing|socket|write|EPIPE|ECONNRESET|invalid JSON from bridge/i;

/** Whether a request may have been carried out although it failed here. */
export function isAnswerLost(error: unknown): boolean {
  if (error instanceof BridgeNotConnectedError) return false;
  const text = errorText(error);
  return NO_ANSWER.test(text) && !REFUSED.test(text);
}
