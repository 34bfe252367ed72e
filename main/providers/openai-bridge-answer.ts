import {
  blocksOf,
  callId,
  type ExtraContent,
  type Json,
  messageId,
  parsed,
  record,
  records,
  stopReason,
  textOf,
  textsOf,
  usageOf,
} from "./openai-bridge-json.ts";

/** A whole chat completion as a message. */
export function fromOpenAi(answer: Json, model: unknown, extras: ExtraContent): Json {
  const choice = records(answer.choices)[0] ?? {};
  const message = record(choice.message);
  const text = textsOf(blocksOf(message.content)).join("\n");
  const calls = records(message.tool_calls).map((call) => {
    const id = callId(call.id);
    extras.keep(id, call.extra_content);
    const { name, arguments: input } = record(call.function);
    return { type: "tool_use", id, name, input: parsed(textOf(input)) ?? {} };
  });
  return {
    id: messageId(),
    type: "message",
    role: "assistant",
    model,
    content: [...(text ? [{ type: "text", text }] : []), ...calls],
    stop_reason: stopReason(choice.finish_reason, calls.length > 0),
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

/** The same from what a service answered: plain text, an error object, or a list that begins with one. */
export function errorBody(status: number, body: string) {
  let said: unknown;
  try {
    const value: unknown = JSON.parse(body);
    said = record(Array.isArray(value) ? value[0] : value).error;
  } catch {
    // Not JSON: its beginning is the message.
  }
  const message = typeof said === "string" ? said : record(said).message;
  return errorOf(status, typeof message === "string" ? message : body.slice(0, MAX_ERROR));
}
