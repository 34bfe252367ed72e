import { isRecord, recordOf } from "../../shared/is-record.ts";
import { mostNeeded } from "./most-needed.ts";
import { blocksOf, type ExtraContent, type Json, records, textOf, textsOf } from "./openai-bridge-json.ts";

/** A request with more is refused. */
const MAX_TOOLS = 128;

function fromAssistant(blocks: Json[], extras: ExtraContent): Json[] {
  const texts = textsOf(blocks);
  const calls = blocks
    .filter(({ type }) => type === "tool_use")
    .map(({ id, name, input }) => ({
      id,
      type: "function",
      function: { name, arguments: JSON.stringify(input ?? {}) },
      extra_content: extras.of(id).extra,
    }));
  if (texts.length === 0 && calls.length === 0) return [];
  const content = texts.length > 0 ? texts.join("") : null;
  if (calls.length === 0) return [{ role: "assistant", content }];
  return [{ role: "assistant", content, tool_calls: calls, reasoning_details: extras.of(calls[0].id).reasoning }];
}

function fromUser(blocks: Json[]): Json[] {
  const results = blocks
    .filter(({ type }) => type === "tool_result")
    .map(({ tool_use_id, content, is_error }) => {
      const text = textsOf(blocksOf(content)).join("\n");
      return { role: "tool", tool_call_id: tool_use_id, content: is_error === true ? `ERROR: ${text}` : text };
    });
  const parts = blocks.flatMap((block): Json[] => {
    if (block.type === "text") return [{ type: "text", text: textOf(block.text) }];
    const { type, media_type, data } = recordOf(block.source);
    if (block.type !== "image" || type !== "base64") return [];
    return [{ type: "image_url", image_url: { url: `data:${media_type};base64,${data}` } }];
  });
  if (parts.length === 0) return results;
  const onlyText = parts.every(({ type }) => type === "text");
  return [...results, { role: "user", content: onlyText ? textsOf(parts).join("\n") : parts }];
}

function toolChoice({ type, name }: Json): unknown {
  if (type === "any") return "required";
  if (type === "none") return "none";
  return type === "tool" ? { type: "function", function: { name } } : "auto";
}

const isOpenAi = (baseURL: string): boolean => /^https:\/\/api\.openai\.com(:\d+)?(\/|$)/i.test(baseURL);

/** A Messages request as a chat-completions request for the service at this address. */
export function toOpenAi(request: Json, baseURL: string, extras: ExtraContent): Json {
  const system = textsOf(blocksOf(request.system)).join("\n");
  const messages = records(request.messages).flatMap(({ role, content }) =>
    role === "assistant" ? fromAssistant(blocksOf(content), extras) : fromUser(blocksOf(content)),
  );
  const offered = records(request.tools).flatMap(({ name, description, input_schema }) =>
    typeof name === "string" && isRecord(input_schema)
      ? [{ name, description: textOf(description), parameters: input_schema }]
      : [],
  );
  const tools = mostNeeded(offered, MAX_TOOLS).map((tool) => ({ type: "function", function: tool }));
  const stop = Array.isArray(request.stop_sequences) ? request.stop_sequences.slice(0, 4) : [];
  return {
    model: request.model,
    messages: system ? [{ role: "system", content: system }, ...messages] : messages,
    ...(tools.length > 0 && { tools }),
    ...(tools.length > 0 && isRecord(request.tool_choice) && { tool_choice: toolChoice(request.tool_choice) }),
    ...(request.stream === true && { stream: true, stream_options: { include_usage: true } }),
    [isOpenAi(baseURL) ? "max_completion_tokens" : "max_tokens"]:
      typeof request.max_tokens === "number" ? request.max_tokens : 4096,
    ...(stop.length > 0 && { stop }),
    ...(typeof request.temperature === "number" && { temperature: request.temperature }),
  };
}
