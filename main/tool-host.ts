import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { Runtime } from "../core/runtime.ts";
import { orderFacts, resultData, resultText, type ToolResult } from "../core/tools/result.ts";
import { SENDING_TOOLS, TIME_LIMITS } from "../core/tools/rights.ts";
import { t } from "../shared/i18n/t.ts";
import { isRecord } from "../shared/is-record.ts";
import { failed, type IpcResult } from "../shared/result.ts";

/**
 * Long enough to end only a call that hangs: an order that is still being sent must never be told as failed, and a tool
 * may wait for the user's answer.
 */
const LIMIT_MS = 600_000;

const UNSEEN =
  "The picture itself is not in this answer, whatever the tool's description says: you see nothing of it. Don't say what it shows; read that with other tools, such as get_chart_view, get_candles or get_positions, or ask the user to look.";

/** Answers carry data alone. Whoever asked for a picture must not take its facts for a look at it. */
function dataOf(answer: ToolResult): unknown {
  const data = resultData(answer);
  return isRecord(data) && answer.content.some(({ type }) => type === "image") ? { note: UNSEEN, ...data } : data;
}

/** One tool as the Messages protocol wants it. */
interface ChatTool {
  name: string;
  description: string;
  input_schema: { type: "object"; [part: string]: unknown };
}

/**
 * The way in which the program itself calls a tool, for the window, the chat and its own timers. It is a client of the
 * same server that outside AI clients get, joined in memory, so that a call's source and account go along.
 */
export class ToolHost {
  readonly #runtime: Pick<Runtime, "registerTools">;
  #client: Client | undefined;
  #names: ReadonlySet<string> = new Set();
  #chatTools: readonly ChatTool[] = [];

  constructor(runtime: Pick<Runtime, "registerTools">) {
    this.#runtime = runtime;
  }

  async start(): Promise<void> {
    const server = new McpServer({ name: "rizod-ivava", version: "0.6.0" });
    this.#runtime.registerTools(server);
    const client = new Client({ name: "zuvara-desktop", version: "0.1.0" });
    const [here, there] = InMemoryTransport.createLinkedPair();
    await server.connect(there);
    await client.connect(here);
    const { tools } = await client.listTools();
    this.#names = new Set(tools.map(({ name }) => name));
    this.#chatTools = tools
      // The chat only prepares orders. What would always be refused isn't offered to it.
      .filter(({ name }) => !SENDING_TOOLS.has(name))
      .map(({ name, title, description, inputSchema }) => ({
        name,
        description: [title, description].filter(Boolean).join(". "),
        input_schema: inputSchema,
      }));
    this.#client = client;
  }

  get chatTools(): readonly ChatTool[] {
    return this.#chatTools;
  }

  get toolNames(): ReadonlySet<string> {
    return this.#names;
  }

  /** Never throws. Callers give what they were given: a name and arguments of any kind. */
  async call(name: unknown, args?: unknown): Promise<IpcResult> {
    const client = this.#client;
    if (!client) return failed(t("Aplikasi belum siap."));
    if (typeof name !== "string" || !this.#names.has(name)) {
      return failed(t("Tool tidak dikenal: {name}", { name: String(name).slice(0, 60) }));
    }
    if (args !== undefined && !isRecord(args)) {
      return failed(t("Argumen tool harus berupa objek."));
    }
    const timeout = TIME_LIMITS.get(name) ?? LIMIT_MS;
    const sends = SENDING_TOOLS.has(name);
    try {
      const call = { name, arguments: args ?? {} };
      const { content, isError, _meta } = await client.callTool(call, undefined, { timeout });
      const answer = { content, _meta } as ToolResult;
      if (!isError) return { ok: true, data: dataOf(answer) };
      return { ...failed(resultText(answer) || t("Tool gagal.")), ...orderFacts(answer, sends) };
    } catch (error) {
      // The call itself broke, while the tool may still be at work.
      return { ...failed(error), ...(sends && { fate: "unknown" }) };
    }
  }
}
