import { randomUUID } from "node:crypto";
import type { Socket } from "node:net";
import { setImmediate as nextTurn } from "node:timers/promises";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import {
  begin,
  type Caller,
  callerNamed,
  clientName,
  lastingName,
  type TaskAtWork,
  type Thread,
} from "../../core/call/call.ts";
import { steadyNow } from "../../core/steady-clock.ts";
import type { UserWish } from "../../core/store/context/records.ts";
import { MCP_INSTRUCTIONS } from "../../core/tools/context/instructions.ts";
import { errorResult, orderFacts, resultText, type ToolResult } from "../../core/tools/result.ts";
import { CHANGING_TOOLS, LEADING_TOOLS, PREVIEW_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { HeldTask } from "../../shared/no-order.ts";
import { oneLine } from "../../shared/one-line.ts";
import type { SlipOffer, TradePreview } from "../../shared/orders.ts";
import { isFor, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderFacts } from "../../shared/result.ts";
import type { AsksOfThread } from "../ai/terminal-asks.ts";
import { beatWhileAtWork } from "./heartbeat.ts";
import { type ToolCall, type ToolRegistry, wrapTools } from "./wrap-tools.ts";

const MAX_UNREAD_BYTES = 8 * 1024 * 1024;
const LONGEST_NAME = 40;
const PING_MS = 500;

/** What a seat token stands for: the work of one desk on one account. */
export interface SeatGrant {
  /** "team:{role}:{caseId}" or "watch:{watchId}". */
  source: string;
  account: string;
  /** The only tools that it is offered. */
  tools: readonly string[];
  /** What its brief goes by. */
  wishes?: readonly UserWish[];
}

export interface Seat extends SeatGrant {
  /** Asked at each call: the turn may have ended. */
  holds: () => boolean;
}

export interface Client {
  source: string;
  seat?: Seat;
  /** The session of the terminal in which it runs; NaN when it didn't tell. */
  terminal?: number;
}

/** A call that has ended or was refused. */
export interface CallReport extends OrderFacts {
  source: string;
  /** What an outside client calls itself. */
  client?: string;
  tool: string;
  args: Record<string, unknown>;
  /** The scheduled task that the client was at work for. */
  task?: number;
  ok: boolean;
  /** The answer's JSON, or the error. */
  text: string;
}

/** The scheduled tasks that AIs in the terminal work for, by its sessions. */
export interface TerminalTasks {
  at: (session: number) => TaskAtWork | undefined;
  /** The one that the AI may still work for, though its user has stopped that. */
  stopped: (session: number) => number | undefined;
  /** Whether the computer has slept for minutes since the AI got the task that it may still work for. */
  overslept: (session: number) => boolean;
  /** The one that the AI may still work for, where words leave its new orders to its user. */
  orderless: (session: number) => HeldTask | undefined;
  /** Settled once its user has said whether it goes on all the same. */
  answered: (session: number) => Promise<void>;
  /** The AI has read that its task was stopped. */
  told: (session: number) => void;
}

export interface SessionHooks {
  registerTools: (server: ToolRegistry) => void;
  /** Offers a client's preview to the user, who may send it. */
  onPreview?: (offer: SlipOffer) => void;
  /** Whether the AI in the terminal sends its orders itself: then no slip asks for them. */
  terminalSends?: () => boolean;
  onCall?: (report: CallReport) => void;
  /** The client has looked for all its orders whose answers were lost. */
  onLooked?: (client: Pick<CallReport, "source" | "client">) => void;
  /** For the thread of an AI in this session of the terminal. */
  terminalAsks?: (session: number) => AsksOfThread;
  terminalTasks?: TerminalTasks;
  /** The AI in this session of the terminal calls a tool: told before that is carried out. NaN when it didn't tell which. */
  onTerminalCall?: (session: number) => void;
  /** The client has told its name, before it asks for anything. */
  onName?: (name: string) => void;
  /** It begins its work now, in its own call. */
  onBegun?: (thread: Thread) => void;
  log: (...words: unknown[]) => void;
}

const TRADING_TOOLS = new Set([...PREVIEW_TOOLS, ...SENDING_TOOLS, ...LEADING_TOOLS]);

const TURN_OVER = "This session's turn is over: the case has moved on. Stop here.";

/** Serves the tools to one client, in its own name, until its connection ends. */
export async function serveClient(
  socket: Socket,
  { source, seat, terminal = Number.NaN }: Client,
  hooks: SessionHooks,
): Promise<void> {
  const named = callerNamed(source);
  const session = randomUUID();
  let by: Caller = named.kind === "ai" ? { ...named, session } : named;
  /** What the client's program calls itself. */
  let program: string | undefined;
  /** What it has prepared to send by itself, so that no slip asks for it; by the tokens. */
  const unasked = new Map<string, { offer: SlipOffer; until: number }>();
  const running = new Set<Promise<unknown>>();
  const seatTools = seat && new Set(seat.tools);
  const tasks = source === "terminal" ? hooks.terminalTasks : undefined;
  const thread: Thread = {
    wishes: seat?.wishes,
    ...(source === "terminal" && hooks.terminalAsks?.(terminal)),
    task: () => tasks?.at(terminal),
    stoppedTask: () => tasks?.stopped(terminal),
    overslept: () => tasks?.overslept(terminal) ?? false,
    orderlessTask: () => tasks?.orderless(terminal),
    looked: () => tell(() => hooks.onLooked?.({ source, client: clientName() })),
  };

  /** A listener that fails must not fail the client's call. */
  function tell(listener: () => void): void {
    try {
      listener();
    } catch (error) {
      hooks.log("mcp host:", error);
    }
  }

  /** `unattended`: its caller sends by itself. Only what its user has just declined they see all the same, before it can go. */
  function offer(tool: string, text: string, unattended: boolean): void {
    const preview = JSON.parse(text) as TradePreview<{ why?: readonly Reason[] }>;
    if (typeof preview?.confirm_token !== "string") return;
    const prepared = { tool, preview, client: session, name: program, ai: lastingName() };
    if (!unattended || isFor(preview.why, "declined_before")) {
      hooks.onPreview?.(prepared);
      return;
    }
    const now = steadyNow();
    for (const [token, { until }] of unasked) if (until < now) unasked.delete(token);
    const held = { offer: prepared, until: now + preview.expires_in_s * 1000 };
    // The newer one stands for those that it repeats.
    for (const token of [preview.confirm_token, ...(preview.instead_of ?? [])]) unasked.set(token, held);
  }

  /** Its user sends orders themselves by now: what it was to send before that gets its slip once it would. */
  function askFor(token: string): void {
    const held = unasked.get(token);
    if (!held) return;
    for (const [other, each] of unasked) if (each === held) unasked.delete(other);
    const { offer, until } = held;
    const expires_in_s = Math.floor((until - steadyNow()) / 1000);
    hooks.onPreview?.({ ...offer, preview: { ...offer.preview, expires_in_s } });
  }

  async function call(tool: string, handler: ToolCall, ...[input, extra]: Parameters<ToolCall>): Promise<ToolResult> {
    if (tasks && TRADING_TOOLS.has(tool)) {
      await tasks.answered(terminal);
      if (extra.signal.aborted) return errorResult(refuse("caller_gone"));
    }
    if (seat && !seat.holds()) return errorResult(TURN_OVER);
    // The last bytes from a client that was shut out may still hold a call.
    if (socket.destroyed) return errorResult("This connection has ended.");
    const args = seat ? { ...input, account: seat.account } : input;
    // By its user's own settings, an AI program in the terminal may also come as an outside client.
    if (source === "terminal" || (!seat && CHANGING_TOOLS.has(tool))) tell(() => hooks.onTerminalCall?.(terminal));
    const task = thread.task?.();
    const result = await handler(args, extra);
    const text = resultText(result);
    const facts = result.isError && orderFacts(result, SENDING_TOOLS.has(tool));
    if (facts && isFor(facts.why, "task_stopped")) tell(() => tasks?.told(terminal));
    const report = { source, client: clientName(), tool, args, ok: !result.isError, text, ...facts };
    tell(() => hooks.onCall?.({ ...report, task: task?.isSure ? task.id : undefined }));
    const unattended = seat !== undefined || (source === "terminal" && hooks.terminalSends?.() === true);
    if (!result.isError && PREVIEW_TOOLS.has(tool)) tell(() => offer(tool, text, unattended));
    if (facts && isFor(facts.why, "waits_in_slip")) tell(() => askFor(String(args.confirm_token)));
    return result;
  }

  const server = new McpServer(
    { name: "rizod-ivava", version: "0.7.0" },
    { instructions: seat ? undefined : MCP_INSTRUCTIONS },
  );
  hooks.registerTools(
    wrapTools(server, (tool, handler) => {
      if (seatTools && !seatTools.has(tool)) return undefined;
      return (input, extra) => {
        const answer = begin(by, () => call(tool, handler, input, extra), { thread });
        running.add(answer);
        const endBeat = beatWhileAtWork(extra);
        const ended = () => {
          endBeat();
          running.delete(answer);
        };
        answer.then(ended, ended);
        return answer;
      };
    }),
  );

  server.server.oninitialized = () => {
    const name = server.server.getClientVersion()?.name ?? "";
    program = oneLine(name, LONGEST_NAME) || undefined;
    if (by.kind === "ai" && source === "mcp") by = { ...by, name: program };
    hooks.onName?.(name);
    if (!seat) tell(() => begin(by, () => hooks.onBegun?.(thread)));
  };
  socket.once("close", () => void server.close().catch(() => {}));
  // The library also closes by itself, on a message beyond all bounds.
  server.server.onclose = () => socket.destroy();
  // A client that has no more to ask still gets its answers. One that was killed ends in the same way, and only writing
  // to it shows that nobody reads any more. Then the connection closes, which gives up the calls that are still at work.
  socket.once("end", async () => {
    const pings = setInterval(() => void server.server.ping().catch(() => {}), PING_MS);
    socket.once("close", () => clearInterval(pings));
    do {
      await nextTurn();
      await Promise.allSettled(running);
    } while (running.size > 0);
    clearInterval(pings);
    await nextTurn();
    socket.end();
  });
  // Every answer that the client hasn't read yet adds a listener.
  socket.setMaxListeners(0);
  // A client that doesn't read is not listened to either: its answers would all pile up in this process.
  socket.on("data", () => {
    if (socket.writableLength < MAX_UNREAD_BYTES) return;
    socket.pause();
    socket.once("drain", () => socket.resume());
  });
  await server.connect(new StdioServerTransport(socket, socket));
}
