import type { ServerResponse } from "node:http";
import { type Asked, answer, jsonOf, pieces, SimulatedService, type StreamFaults, stream } from "./http-server.ts";

/** One answer of the model. */
export interface OpenAiStep extends StreamFaults {
  text?: string;
  /** A text goes out as it is. */
  tools?: { name: string; arguments: Record<string, unknown> | string; id?: string; extra_content?: unknown }[];
  /** Usually "tool_calls" with tools, else "stop". */
  finish?: "stop" | "tool_calls" | "length" | "content_filter" | "function_call" | "error";
  /** `thinking` is counted in the total only. */
  usage?: { input?: number; output?: number; cached?: number; thinking?: number };
  /** Its `reasoning_details`, a chunk each. */
  reasoning?: object[];
  /** Every other piece of the text comes as a list of parts, with thinking among them. */
  inParts?: boolean;
  /** With `status`: what the service behind this one answered. */
  passedOn?: unknown;
  /** Some services leave the position out of the fragments of a tool call. */
  withoutIndex?: boolean;
  /** Ends without its "[DONE]". */
  withoutDone?: boolean;
  /** An error object in the middle of the stream, after its text. */
  errorChunk?: unknown;
  /** These lines in place of the stream, as they are. */
  raw?: string[];
}

const MAX_TOOLS = 128;

type OpenAiScript = (OpenAiStep | ((asked: Asked) => OpenAiStep))[];

/** Chat completions, under any path that ends so. A request beyond the script's end is refused with 400. */
export class SimulatedOpenAi extends SimulatedService {
  readonly script: OpenAiScript;
  /** When set, any other key is refused. */
  key: string | undefined;
  /** Refuses tools unless `reasoning_effort` is "none". */
  toolsNeedNoEffort = false;
  #made = 0;

  constructor(script: OpenAiScript = []) {
    super((asked, response) => this.#respond(asked, response));
    this.script = [...script];
  }

  async #respond(asked: Asked, response: ServerResponse): Promise<void> {
    const refuse = (status: number, message: string, metadata?: object) =>
      answer(response, status, { error: { message, type: "invalid_request_error", code: null, metadata } });
    if (!asked.path.endsWith("/chat/completions")) return refuse(404, "Not found");
    if (this.key !== undefined && asked.headers.authorization !== `Bearer ${this.key}`)
      return refuse(401, "Incorrect API key provided");
    const { tools = [], reasoning_effort } = asked.body;
    if (tools.length > MAX_TOOLS) return refuse(400, `Invalid 'tools': array too long (${tools.length}).`);
    if (this.toolsNeedNoEffort && tools.length > 0 && reasoning_effort !== "none")
      return refuse(400, "Function tools are not supported for this model unless reasoning_effort is 'none'.");
    const next = this.script.shift();
    const step = typeof next === "function" ? next(asked) : next;
    if (!step) return refuse(400, "the simulated model's script has ended");
    if (step.status) return refuse(step.status, step.error ?? "", step.passedOn ? { raw: step.passedOn } : undefined);

    const id = `chatcmpl-sim-${++this.#made}`;
    const calls = (step.tools ?? []).map((tool, i) => ({
      id: tool.id ?? `call_sim_${this.#made}_${i}`,
      type: "function",
      function: { name: tool.name, arguments: jsonOf(tool.arguments) },
      ...(tool.extra_content !== undefined && { extra_content: tool.extra_content }),
    }));
    const finish_reason = step.finish ?? (calls.length > 0 ? "tool_calls" : "stop");
    const { input = 100, output = 20, cached = 0, thinking = 0 } = step.usage ?? {};
    const usage = {
      prompt_tokens: input,
      completion_tokens: output,
      total_tokens: input + output + thinking,
      prompt_tokens_details: { cached_tokens: cached },
    };
    const model = asked.body.model;
    if (!asked.body.stream) {
      const message = {
        role: "assistant",
        content: step.text ?? null,
        reasoning_details: step.reasoning,
        ...(calls.length > 0 && { tool_calls: calls }),
      };
      const choices = [{ index: 0, message, finish_reason }];
      return answer(response, 200, { id, object: "chat.completion", created: 0, model, choices, usage });
    }

    const chunks: unknown[] = [];
    const chunk = (delta: unknown, finish: string | null = null) =>
      chunks.push({
        id,
        object: "chat.completion.chunk",
        created: 0,
        model,
        choices: [{ index: 0, delta, finish_reason: finish }],
      });
    chunk({ role: "assistant", content: "" });
    for (const detail of step.reasoning ?? []) chunk({ reasoning_details: [detail] });
    for (const [i, text] of pieces(step.text ?? "").entries()) {
      const parts = [
        { type: "thinking", thinking: [{ type: "text", text: "Hm." }] },
        { type: "text", text },
      ];
      chunk({ content: step.inParts && i % 2 === 0 ? parts : text });
    }
    for (const [index, call] of calls.entries()) {
      const place = step.withoutIndex ? {} : { index };
      chunk({ tool_calls: [{ ...place, ...call, function: { name: call.function.name, arguments: "" } }] });
      for (let at = 0; at < call.function.arguments.length; at += 12)
        chunk({ tool_calls: [{ ...place, function: { arguments: call.function.arguments.slice(at, at + 12) } }] });
    }
    if (step.errorChunk) chunks.push({ error: step.errorChunk });
    else chunk({}, finish_reason);
    if (asked.body.stream_options?.include_usage) chunks.push({ id, choices: [], usage });
    const lines = chunks.map((data) => `data: ${JSON.stringify(data)}\n\n`);
    if (!step.withoutDone) lines.push("data: [DONE]\n\n");
    await stream(response, step.raw ?? lines, step);
  }
}
