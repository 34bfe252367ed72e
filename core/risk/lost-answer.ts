import { errorText } from "../../shared/error-text.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";

/** The broker's own refusal is an answer, except that it gave up waiting. */
const REFUSED = /^(order rejected by the broker|broker check failed): retcode (?!10012\b)/;
const NO_ANSWER = /timeout|disconnected|closing|socket|write|EPIPE|ECONNRESET|invalid JSON from bridge/i;

/** Whether a request may have been carried out although it failed here. */
export function isAnswerLost(error: unknown): boolean {
  if (error instanceof BridgeNotConnectedError) return false;
  const text = errorText(error);
  return NO_ANSWER.test(text) && !REFUSED.test(text);
}

/** The order left, and nobody knows what became of it. */
export class AnswerLostError extends Error {
  constructor(cause: unknown) {
    super(
      `No answer from MT5 (${errorText(cause)}). The order MAY have been executed: check get_positions / get_pending_orders before trying again.`,
      { cause },
    );
  }
}
