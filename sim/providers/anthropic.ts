/*
 * Plays a scripted model behind the Messages and Models endpoints. A request passes the key check
 * and is routed by path; a Messages request takes the next step off the script, which becomes an
 * error, a whole message or a series of stream events. Both forms are built from the same message
 * object, so they agree in content, ids and usage. The script and the message counter are shared
 * by all requests to one instance, so the order of requests decides which step each one gets.
 */
import type { ServerResponse } from "node:http";
import { type Asked, answer, jsonOf, pieces, SimulatedService, type StreamFaults, stream } from "./http-server.ts";

/** One answer of the model. */
export interface AnthropicStep extends StreamFaults {
  /**
   * Missing or empty, it adds no block to the message; the same holds for the text.
   */
  thinking?: string;
  text?: string;
  /** A text goes out as it is. */
  tools?: { name: string; input: Record<string, unknown> | string; id?: string }[];
  /** Usually "tool_use" with tools, else "end_turn". */
  stop?: "end_turn" | "tool_use" | "max_tokens" | "refusal" | "pause_turn" | "stop_sequence";
  /**
   * Counts left out become 100 for input, 20 for output and 0 for both cache fields.
   */
  usage?: { input?: number; output?: number; cacheRead?: number; cacheWrite?: number };
  /** An error event in the middle of the stream, after its text. */
  errorEvent?: { type: string; message: string };
}

/**
 * A function is called with the request when its turn comes, so its step can depend on what was
 * asked.
 */
type AnthropicScript = (AnthropicStep | ((asked: Asked) => AnthropicStep))[];

interface AnthropicModel {
  id: string;
  display_name?: string;
  /** Effort levels; null for a listing without capabilities. */
  efforts?: string[] | null;
}

const ERROR_TYPES: Record<number, string> = {
  400: "invalid_request_error",
  401: "authentication_error",
  403: "permission_error",
  404: "not_found_error",
  413: "request_too_large",
  429: "rate_limit_error",
  529: "overloaded_error",
};

const MODELS: AnthropicModel[] = [
  { id: "claude-sonnet-5-5", display_name: "Claude Sonnet 5.5" },
  { id: "claude-haiku-5-5", display_name: "Claude Haiku 5.5" },
];

/** The Messages and Models APIs. A request beyond the script's end is refused with 400, so that a test sees it. */
export class SimulatedAnthropic extends SimulatedService {
  /** Steps still to come; a test may add to them at any time. */
  readonly script: AnthropicScript;
  /**
   * Instances share this default array, so assign a new one to change the models of a single
   * service; pushing into it would change the others too.
   */
  models: AnthropicModel[] = MODELS;
  /** When set, any other key is refused. */
  key: string | undefined;
  /**
   * Numbers the messages for their ids. Steps that answer with an HTTP error do not raise it.
   */
  #made = 0;

  constructor(script: AnthropicScript = []) {
    super((asked, response) => this.#respond(asked, response));
    // A copy, because #respond shifts steps off it and the caller's array must stay whole.
    this.script = [...script];
  }

  /** The bodies of the Messages requests. */
  get messages(): Asked["body"][] {
    // Refused Messages requests are in here as well, since the base class records each request
    // before it is answered. Token counts have another path and stay out.
    return this.asked.filter(({ path }) => path === "/v1/messages").map(({ body }) => body);
  }

  async #respond(asked: Asked, response: ServerResponse): Promise<void> {
    // The x-api-key header goes before a bearer token. Some key is needed even when none is set to
    // compare with.
    const given = asked.headers["x-api-key"] ?? asked.headers.authorization?.replace(/^Bearer /i, "");
    if (!given || (this.key !== undefined && given !== this.key)) return refuse(response, 401, "invalid x-api-key");
    if (asked.path === "/v1/models") return this.#listModels(asked, response);
    if (asked.path.startsWith("/v1/models/")) {
      const model = this.models.find(({ id }) => asked.path.endsWith(`/${id}`));
      return model ? answer(response, 200, listing(model)) : refuse(response, 404, `model: ${asked.path.slice(11)}`);
    }
    // A rough count of four characters of JSON to a token: a body of 400 characters gives 100.
    if (asked.path === "/v1/messages/count_tokens")
      return answer(response, 200, { input_tokens: Math.ceil(JSON.stringify(asked.body).length / 4) });
    if (asked.path !== "/v1/messages" || asked.method !== "POST") return refuse(response, 404, "Not found");

    // The step is gone even if it turns out to be an error, so a client that retries gets the
    // following step. Requests answered above use up none.
    const next = this.script.shift();
    const step = typeof next === "function" ? next(asked) : next;
    if (!step) return refuse(response, 400, "the simulated model's script has ended");
    if (step.status) return refuse(response, step.status, step.error ?? "");
    const message = makeMessage(step, asked.body.model, ++this.#made);
    if (asked.body.stream) await stream(response, events(message, step), step);
    else answer(response, 200, message);
  }

  #listModels(asked: Asked, response: ServerResponse): void {
    const limit = Number(asked.query.get("limit") ?? 20);
    const after = asked.query.get("after_id");
    // An unknown after_id gives -1 + 1 = 0 and starts over. With two models and a limit of 1, the
    // first page has has_more true (0 + 1 < 2); the second starts at 1 and has it false.
    const start = after ? this.models.findIndex(({ id }) => id === after) + 1 : 0;
    const data = this.models.slice(start, start + limit).map(listing);
    const has_more = start + limit < this.models.length;
    answer(response, 200, { data, has_more, first_id: data[0]?.id ?? null, last_id: data.at(-1)?.id ?? null });
  }
}

type Message = ReturnType<typeof makeMessage>;

/**
 * Blocks come in the order thinking, text, tools, and their positions become the block indexes in
 * the stream. Message 1 is "msg_sim_0001" and its first tool call "toolu_sim_0001_0", unless the
 * step gives an id.
 */
function makeMessage(step: AnthropicStep, model: string, number: number) {
  const { thinking, text, tools = [], usage = {} } = step;
  const id = String(number).padStart(4, "0");
  return {
    id: `msg_sim_${id}`,
    type: "message",
    role: "assistant",
    model,
    content: [
      ...(thinking ? [{ type: "thinking" as const, thinking, signature: `sim-${id}` }] : []),
      ...(text ? [{ type: "text" as const, text }] : []),
      ...tools.map((tool, i) => ({
        type: "tool_use" as const,
        id: tool.id ?? `toolu_sim_${id}_${i}`,
        name: tool.name,
        input: tool.input,
      })),
    ],
    stop_reason: step.stop ?? (tools.length > 0 ? "tool_use" : "end_turn"),
    stop_sequence: null,
    usage: {
      input_tokens: usage.input ?? 100,
      output_tokens: usage.output ?? 20,
      cache_read_input_tokens: usage.cacheRead ?? 0,
      cache_creation_input_tokens: usage.cacheWrite ?? 0,
    },
  };
}

function refuse(response: ServerResponse, status: number, message: string): void {
  // A status without an entry is an "api_error" from 500 up, otherwise an "invalid_request_error".
  const type = ERROR_TYPES[status] ?? (status >= 500 ? "api_error" : "invalid_request_error");
  answer(response, status, { type: "error", error: { type, message } });
}

/**
 * The default fills in for undefined alone. Null passes through and makes capabilities null, while
 * an empty list gives capabilities with effort unsupported.
 */
function listing({ id, display_name, efforts = ["low", "medium", "high"] }: AnthropicModel) {
  const level = (name: string) => ({ supported: efforts?.includes(name) ?? false });
  return {
    type: "model",
    id,
    display_name: display_name ?? "",
    created_at: "2026-01-01T00:00:00Z",
    capabilities: efforts && {
      effort: {
        supported: efforts.length > 0,
        ...Object.fromEntries(["low", "medium", "high", "max"].map((name) => [name, level(name)])),
      },
    },
  };
}

/**
 * Builds the whole list before anything is sent. A step's breakAfter counts these entries, the
 * ping included.
 */
function events(message: Message, step: AnthropicStep): string[] {
  const event = (data: { type: string; [field: string]: unknown }) =>
    `event: ${data.type}\ndata: ${JSON.stringify(data)}\n\n`;
  const { output_tokens, ...input } = message.usage;
  // The opening event has no content, no stop reason and an output count of 1; the real count
  // follows in message_delta.
  const start = { ...message, content: [], stop_reason: null, usage: { ...input, output_tokens: 1 } };
  const out = [event({ type: "message_start", message: start }), event({ type: "ping" })];
  for (const [index, block] of message.content.entries()) {
    const delta = (fields: Record<string, unknown>) =>
      out.push(event({ type: "content_block_delta", index, delta: fields }));
    const open = (content_block: unknown) => out.push(event({ type: "content_block_start", index, content_block }));
    if (block.type === "text") {
      open({ type: "text", text: "" });
      for (const text of pieces(block.text)) delta({ type: "text_delta", text });
    } else if (block.type === "thinking") {
      open({ type: "thinking", thinking: "", signature: "" });
      for (const thinking of pieces(block.thinking)) delta({ type: "thinking_delta", thinking });
      delta({ type: "signature_delta", signature: block.signature });
    } else {
      // The block opens with an empty input, then its JSON follows in slices of 12 characters:
      // {"symbol":"XAUUSD"} has 19 and goes out as 12 and 7. An input given as text is cut the
      // same way without a check, so a script can send broken JSON.
      open({ ...block, input: {} });
      const json = jsonOf(block.input);
      for (let at = 0; at < json.length; at += 12)
        delta({ type: "input_json_delta", partial_json: json.slice(at, at + 12) });
    }
    out.push(event({ type: "content_block_stop", index }));
  }
  // The error takes the place of message_delta and message_stop, so the client never sees the
  // message completed; the blocks before it are closed as usual.
  if (step.errorEvent) return [...out, event({ type: "error", error: step.errorEvent })];
  const delta = { stop_reason: message.stop_reason, stop_sequence: null };
  return [...out, event({ type: "message_delta", delta, usage: { output_tokens } }), event({ type: "message_stop" })];
}
