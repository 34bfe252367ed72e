import { randomBytes } from "node:crypto";
import { isRecord, recordOf } from "../../shared/is-record.ts";

export type Json = Record<string, unknown>;

export const records = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isRecord) : []);
export const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
const count = (value: unknown): number => (typeof value === "number" && value > 0 ? value : 0);

/** The object that a text holds as JSON, or none. */
export function parsed(text: string): Json | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** The blocks of a content, which may also be a plain text. */
export const blocksOf = (content: unknown): Json[] =>
  typeof content === "string" ? [{ type: "text", text: content }] : records(content);

export const textsOf = (blocks: Json[]): string[] =>
  blocks.filter(({ type }) => type === "text").map(({ text }) => textOf(text));

export const messageId = (): string => `msg_${randomBytes(12).toString("hex")}`;
export const callId = (given: unknown): string => textOf(given) || `call_${randomBytes(9).toString("hex")}`;

const MAX_EXTRAS = 4000;

/**
 * What some services attach to a tool call and want back with it, which the Messages protocol has no place for. The
 * oldest go first.
 */
export class ExtraContent {
  readonly #kept = new Map<string, { extra?: unknown; reasoning?: Json[] }>();

  keep(call: string, extra: unknown): void {
    if (extra !== undefined) this.#add(call, { extra });
  }

  /** Keeps an answer's reasoning under its first tool call. Without a call no service wants the reasoning back. */
  keepReasoning(firstCall: string | undefined, reasoning: Json[]): void {
    if (firstCall && reasoning.length > 0) this.#add(firstCall, { reasoning });
  }

  of(call: unknown): { extra?: unknown; reasoning?: Json[] } {
    return this.#kept.get(textOf(call)) ?? {};
  }

  #add(call: string, more: object): void {
    if (!this.#kept.has(call) && this.#kept.size >= MAX_EXTRAS) this.#kept.delete(this.#kept.keys().next().value!);
    this.#kept.set(call, { ...this.of(call), ...more });
  }
}

/** The tokens of an answer, as the Messages protocol counts them. */
export function usageOf(usage: unknown) {
  const { prompt_tokens, completion_tokens, total_tokens, prompt_tokens_details } = recordOf(usage);
  const cached = count(recordOf(prompt_tokens_details).cached_tokens);
  return {
    input_tokens: Math.max(0, count(prompt_tokens) - cached),
    // Some services count their thinking in the total only; it is paid for as output.
    output_tokens: Math.max(count(completion_tokens), count(total_tokens) - count(prompt_tokens)),
    cache_read_input_tokens: cached,
    cache_creation_input_tokens: 0,
  };
}

const STOP: Readonly<Record<string, string>> = { length: "max_tokens", content_filter: "refusal" };

/**
 * Why an answer ended. One that was cut off says so even when it calls a tool: the call's arguments may be cut as well,
 * and must not be carried out.
 */
export const stopReason = (finish: unknown, callsTool: boolean): string =>
  STOP[textOf(finish)] ??
  (callsTool || finish === "tool_calls" || finish === "function_call" ? "tool_use" : "end_turn");
