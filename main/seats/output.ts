import { readCliLine } from "./cli-lines.ts";
import { TEAM_MCP } from "./command-line.ts";
import { TAIL_CHARS } from "./failure.ts";

/** More than this without a line end is no line. */
const MAX_LINE_CHARS = 4_000_000;

/** What a session's output has told so far. However much it writes, one unfinished line and two tails are kept. */
export class SessionOutput {
  /** Tokens, and the number of distinct tool calls. */
  readonly usage = { input: 0, output: 0, cache_write: 0, cache_read: 0, tools: 0 };
  /** USD. */
  cost = 0;
  /** Whether the session reached this program; unknown until it says so. */
  mcpOk: boolean | undefined;
  readonly #toolIds = new Set<string>();
  #unfinished = "";
  #dropping = false;
  #lastText = "";
  #errors = "";

  /** What was read from the cache is nearly free, and left out. */
  get tokens(): number {
    return this.usage.input + this.usage.output + this.usage.cache_write;
  }

  /** What its end is judged by. */
  get tail(): string {
    return `${this.#lastText}\n${this.#errors}`;
  }

  /** Reads a piece of standard output; answers the lines that it completes. */
  push(piece: string): string[] {
    const parts = piece.split("\n");
    const rest = parts.pop()!;
    if (parts.length > 0) {
      parts[0] = this.#dropping ? "" : this.#unfinished + parts[0];
      this.#unfinished = "";
      this.#dropping = false;
    }
    if (!this.#dropping) this.#unfinished += rest;
    if (this.#unfinished.length > MAX_LINE_CHARS) {
      this.#unfinished = "";
      this.#dropping = true;
    }
    const lines = parts.map((line) => line.trim()).filter(Boolean);
    for (const line of lines) this.#read(line);
    return lines;
  }

  pushErrors(piece: string): void {
    this.#errors = (this.#errors + piece).slice(-TAIL_CHARS);
  }

  #keep(text: string): void {
    this.#lastText = `${this.#lastText}\n${text.slice(-TAIL_CHARS)}`.slice(-TAIL_CHARS);
  }

  #read(text: string): void {
    const line = readCliLine(text);
    if (line.type === "plain") this.#keep(text);
    if (line.type === "system" && line.subtype === "init" && line.mcp_servers) {
      this.mcpOk = line.mcp_servers.some(({ name, status }) => name === TEAM_MCP && status === "connected");
    }
    if (line.type === "assistant") {
      for (const { type, id } of line.message.content) if (type === "tool_use" && id) this.#toolIds.add(id);
      this.usage.tools = this.#toolIds.size;
    }
    if (line.type !== "result") return;
    const { usage, subtype } = line;
    this.usage.input += usage?.input_tokens ?? 0;
    this.usage.output += usage?.output_tokens ?? 0;
    this.usage.cache_write += usage?.cache_creation_input_tokens ?? 0;
    this.usage.cache_read += usage?.cache_read_input_tokens ?? 0;
    this.cost += line.total_cost_usd ?? 0;
    if (line.result) this.#keep(line.result);
    if (line.is_error || (subtype && subtype !== "success")) this.#keep(`[${subtype ?? "error"}]`);
  }
}
