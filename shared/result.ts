import { errorText } from "./error-text.ts";
import type { Reason } from "./refusals/wording.ts";

/** What became of an order. "unknown": it left for the terminal, and no answer tells whether it was carried out. */
export type OrderFate = "sent" | "refused" | "unknown";

/** What a failure tells beside its words. Nobody reads a reason or an order's fate out of the words. */
export interface OrderFacts {
  /** On every failure of a tool that sends. */
  fate?: Exclude<OrderFate, "sent">;
  /** The token was not open any more: if somebody used it, they were told what came of the order. */
  spent?: true;
  /** Of an order whose answer was lost: by this one the log tells later what became of it. */
  token?: string;
  /** The id of a conditional order that its EA may hold, or not: its row tells later. */
  conditional?: number;
  /** The key of the account on which it failed; none where the call has no account. */
  account?: string;
  /** Of a refusal: the reasons, from which each reader's words are made. */
  why?: readonly Reason[];
}

/** A failure as part of an answer or of a stored row. */
export interface Problem {
  /** For AIs and the logs. */
  error: string;
  /** What the user's words are made of; absent where the text is another system's. */
  why?: readonly Reason[];
}

export type Failure = { ok: false } & Problem & OrderFacts;

/** The answer of every operation that can fail for a reason that somebody must be told. */
export type IpcResult<T = unknown> = { ok: true; data?: T } | Failure;

/** A failure whose facts go along with it, through the tools up to the window. */
export class OrderError extends Error {
  readonly facts: OrderFacts;

  constructor(message: string, facts: OrderFacts, options?: ErrorOptions) {
    super(message, options);
    this.facts = facts;
  }
}

/** The fate of an order whose confirmation threw this. The gate marks one that may have left; any other was refused. */
export const fateOf = (error: unknown): Exclude<OrderFate, "sent"> =>
  (error instanceof OrderError && error.facts.fate) || "refused";

export function problemOf(error: unknown): Problem {
  const why = error instanceof OrderError && error.facts.why;
  return { error: errorText(error), ...(why && { why }) };
}

/** Makes a failed answer from what was thrown, or from a text. */
export const failed = (error: unknown): Failure => ({
  ok: false,
  error: errorText(error),
  ...(error instanceof OrderError && error.facts),
});
