import { t } from "../../shared/i18n/t.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import { failureOf } from "./openai-bridge-answer.ts";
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

export const event = (data: { type: string; [field: string]: unknown }): string =>
  `event: ${data.type}\ndata: ${JSON.stringify(data)}\n\n`;

interface Call {
  id: string;
  block: number;
}

/** Readable reasoning comes in pieces, its signature in the last; it has to go back as the blocks that were signed. */
function addReasoning(blocks: Json[], piece: Json): void {
  const last = blocks.at(-1);
  const field = piece.type === "reasoning.text" ? "text" : piece.type === "reasoning.summary" ? "summary" : undefined;
  if (!field || !last || last.signature || last.type !== piece.type || last.index !== piece.index) {
    blocks.push(piece);
    return;
  }
  const told = Object.fromEntries(Object.entries(piece).filter(([, value]) => value));
  Object.assign(last, told, { [field]: textOf(last[field]) + textOf(piece[field]) });
}

/**
 * A streamed chat completion as the events of a message. It holds only the line being received, and what its calls were
 * given. What it throws ends the answer: a message of which a part is missing must not look finished.
 */
export class StreamTranslator {
  readonly #model: unknown;
  readonly #extras: ExtraContent;
  #line = "";
  #block = -1;
  #open: "text" | "tool_use" | undefined;
  #finish = "";
  #done = false;
  #usage = usageOf(undefined);
  /** By the position that the service gives them; some give none. */
  readonly #calls = new Map<number, Call>();
  #call: Call | undefined;
  /** The arguments of each call, at the place of its block. */
  readonly #inputs: string[] = [];
  #firstCall: string | undefined;
  readonly #reasoning: Json[] = [];

  constructor(model: unknown, extras: ExtraContent) {
    this.#model = model;
    this.#extras = extras;
  }

  start(): string {
    const message = {
      id: messageId(),
      type: "message",
      role: "assistant",
      model: this.#model,
      content: [],
      stop_reason: null,
      stop_sequence: null,
      usage: this.#usage,
    };
    return event({ type: "message_start", message });
  }

  /** The events of the next piece of the stream. */
  push(piece: string): string {
    if (!piece.includes("\n")) {
      this.#line += piece;
      return "";
    }
    const lines = (this.#line + piece).split("\n");
    this.#line = lines.pop()!;
    return lines.map((line) => this.#read(line)).join("");
  }

  end(): string {
    const last = this.#read(this.#line);
    if (!this.#finish && !this.#done) throw new Error(t("jawaban dari layanan AI terputus"));
    this.#extras.keepReasoning(this.#firstCall, this.#reasoning);
    const delta = { stop_reason: stopReason(this.#finish, this.#call !== undefined), stop_sequence: null };
    if (delta.stop_reason !== "max_tokens" && !this.#inputs.every(isWholeInput))
      throw new Error(t("jawaban dari layanan AI terputus"));
    return (
      last +
      this.#close() +
      event({ type: "message_delta", delta, usage: this.#usage }) +
      event({ type: "message_stop" })
    );
  }

  #read(line: string): string {
    const text = line.trim();
    if (!text.startsWith("data:")) return "";
    const data = text.slice(5).trim();
    if (data === "[DONE]") this.#done = true;
    const chunk = parsed(data);
    return chunk ? this.#chunk(chunk) : "";
  }

  #chunk(chunk: Json): string {
    const failure = failureOf(chunk);
    if (failure) throw new Error(failure);
    if (isRecord(chunk.usage)) this.#usage = usageOf(chunk.usage);
    const choice = records(chunk.choices)[0];
    if (!choice) return "";
    const delta = recordOf(choice.delta);
    for (const piece of records(delta.reasoning_details)) addReasoning(this.#reasoning, piece);
    const text = textsOf(blocksOf(delta.content)).join("");
    const events =
      (text && this.#text(text)) +
      records(delta.tool_calls)
        .map((call) => this.#tool(call))
        .join("");
    this.#finish = textOf(choice.finish_reason) || this.#finish;
    return events;
  }

  #text(text: string): string {
    const opened = this.#open === "text" ? "" : this.#begin({ type: "text", text: "" });
    return opened + this.#delta({ type: "text_delta", text });
  }

  #tool({ index, id, function: called, extra_content }: Json): string {
    const { name, arguments: input } = recordOf(called);
    let call = typeof index === "number" ? this.#calls.get(index) : this.#call;
    let events = "";
    // Some services leave the position out, some give the same to every call: a new id with a name is a new call.
    if (!call || (id && name && id !== call.id)) {
      const tool = { type: "tool_use" as const, id: callId(id), name, input: {} };
      events = this.#begin(tool);
      call = { id: tool.id, block: this.#block };
      if (typeof index === "number") this.#calls.set(index, call);
    }
    this.#call = call;
    this.#firstCall ??= call.id;
    this.#extras.keep(call.id, extra_content);
    const json = textOf(input);
    if (!json) return events;
    // Half of a call's arguments can still read well, with another volume or price in them.
    if (call.block !== this.#block) throw new Error(t("layanan AI mencampur bagian-bagian panggilan tool-nya"));
    this.#inputs[call.block] = (this.#inputs[call.block] ?? "") + json;
    return events + this.#delta({ type: "input_json_delta", partial_json: json });
  }

  #begin(content_block: { type: "text" | "tool_use"; [field: string]: unknown }): string {
    const closed = this.#close();
    this.#open = content_block.type;
    this.#block++;
    return closed + event({ type: "content_block_start", index: this.#block, content_block });
  }

  #delta(delta: Json): string {
    return event({ type: "content_block_delta", index: this.#block, delta });
  }

  #close(): string {
    if (!this.#open) return "";
    this.#open = undefined;
    return event({ type: "content_block_stop", index: this.#block });
  }
}
