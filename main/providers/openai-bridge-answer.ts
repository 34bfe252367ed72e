import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import {
  blocksOf,
  callId,
  type ExtraContent,
  type Json,
  messageId,
  parsed,
  records,
  stopReason,
  textOf,
  textsOf,
  usageOf,
} from "./openai-bridge-json.ts";
import { isWholeInput } from "./tool-input.ts";

/** A whole chat completion as a message. Throws where it breaks off in a call. */
export function fromOpenAi(answer: Json, model: unknown, extras: ExtraContent): Json {
  const choice = records(answer.choices)[0] ?? {};
  const message = recordOf(choice.message);
  const text = textsOf(blocksOf(message.content)).join("\n");
  const called = records(message.tool_calls);
  const stop_reason = stopReason(choice.finish_reason, called.length > 0);
  const calls = called.map((call) => {
    const id = callId(call.id);
    extras.keep(id, call.extra_content);
    const { name, arguments: given } = recordOf(call.function);
    const input = textOf(given);
    if (stop_reason !== "max_tokens" && !isWholeInput(input)) throw new Error(t("jawaban dari layanan AI terputus"));
    return { type: "tool_use", id, name, input: parsed(input) ?? {} };
  });
  extras.keepReasoning(calls[0]?.id, records(message.reasoning_details));
  return {
    id: messageId(),
    type: "message",
    role: "assistant",
    model,
    content: [...(text ? [{ type: "text", text }] : []), ...calls],
    stop_reason,
    stop_sequence: null,
    usage: usageOf(answer.usage),
  };
}

const ERROR_TYPES: Readonly<Record<number, string>> = {
  400: "invalid_request_error",
  401: "authentication_error",
  403: "permission_error",
  404: "not_found_error",
  413: "request_too_large",
  429: "rate_limit_error",
  529: "overloaded_error",
};

const MAX_ERROR = 2000;

/** An error as the Messages protocol tells it. */
export function errorOf(status: number, message: string) {
  const type = ERROR_TYPES[status] ?? (status >= 500 ? "api_error" : "invalid_request_error");
  return { type: "error", error: { type, message: message || `HTTP ${status}` } };
}

/** The same from what a service answered. */
export const errorBody = (status: number, body: string) => errorOf(status, wordsOf(body));

/** Of plain text, an error object, or a list that begins with one. */
function wordsOf(body: string): string {
  let error: unknown;
  try {
    const value: unknown = JSON.parse(body);
    error = recordOf(Array.isArray(value) ? value[0] : value).error;
  } catch {
    // Not JSON: its beginning is the message.
  }
  return saidIn(error) ?? body.slice(0, MAX_ERROR);
}

/** A service that only passes requests on says little itself, and puts the answer that it got into `metadata.raw`. */
function saidIn(error: unknown): string | undefined {
  if (typeof error === "string") return error;
  const { message, metadata } = recordOf(error);
  const { raw } = recordOf(metadata);
  const own = typeof message === "string" ? message : undefined;
  if (!raw) return own;
  const passedOn = wordsOf(typeof raw === "string" ? raw : JSON.stringify(raw));
  return own && own !== passedOn ? `${own}: ${passedOn}` : passedOn;
}

/** Why a completion, or a chunk of one, is an error after all; none when it isn't. */
export function failureOf(completion: Json): string | undefined {
  const choice = records(completion.choices)[0] ?? {};
  const error = completion.error || choice.error;
  if (error) return errorBody(500, JSON.stringify({ error })).error.message;
  if (choice.finish_reason !== "error") return undefined;
  const reason = textOf(choice.native_finish_reason);
  return `the model ended its answer with an error${reason && ` (${reason})`}`;
}
