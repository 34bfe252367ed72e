/*
 * Starts a complete core inside the test process, with its files in a folder of its own and hooks
 * that do nothing in place of a window. An MCP client reaches the tools over a linked pair in
 * memory, while simulated terminals connect to the bridge through its real port. `startCore`
 * writes the risk limits before it creates the runtime and hands back ways to call a tool, add a
 * terminal and stop. Whoever starts a core has to stop it, or its connections stay open.
 */
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { accountKey } from "../core/accounts/key.ts";
import { apart, begin, callIfAny, going, OWNER } from "../core/call/call.ts";
import type { AppConfig } from "../core/config.ts";
import { createRuntime } from "../core/create-runtime.ts";
import { riskLimitsSchema } from "../core/risk/limits.ts";
import { PAPER_RULES } from "../core/risk/paper-account.ts";
import type { RuntimeHooks } from "../core/runtime.ts";
import type { RiskLimits } from "../shared/risk.ts";
import { TEAM_DEFAULT } from "../shared/settings.ts";
import { type SimulatedTerminal, startTerminal, type TerminalOptions } from "../sim/terminal/terminal.ts";
import { freshFolder } from "./fresh-folder.ts";

/** Tests run the automations themselves, and no look at waiting orders comes between the commands that they count. */
const BY_HAND = 1e9;

export interface CoreOptions {
  /** A folder of an earlier run; otherwise a fresh one. */
  folder?: string;
  /**
   * Laid over the usual test limits field by field; a list such as the allowed symbols is replaced
   * whole. Without effect when `folder` is given.
   */
  limits?: Partial<RiskLimits>;
  cfg?: Partial<AppConfig>;
  hooks?: Partial<RuntimeHooks>;
}

const nothing = () => undefined;

/** Nobody listens, nothing is held back, and the settings are a new installation's. */
const NO_PROGRAM: RuntimeHooks = {
  log: nothing,
  maxAccounts: () => 10,
  onActiveChange: nothing,
  onAiPause: nothing,
  catchUp: nothing,
  rules: () => PAPER_RULES,
  onBundleProgress: nothing,
  onAiSends: nothing,
  onTurn: nothing,
  onEnding: nothing,
  onLostKnown: nothing,
  onAlsoSent: nothing,
  onGridCut: async () => {},
  onBracketCut: async () => {},
  onOrderCut: async () => {},
  onChangesCut: async () => {},
  onRequestCut: async () => {},
  onClosesCut: async () => {},
  onOrdersUnsure: async () => {},
  onRulesLost: async () => {},
  onConditionalsRemoved: async () => {},
  onOlderData: async () => {},
  hidesNumbers: async () => false,
  beforeTool: async () => {},
  notDone: nothing,
  askedOver: nothing,
  // No AI is at work on a task by default. A test that needs one replaces this on `rt.hooks` once
  // the core runs.
  worksOnTask: () => false,
  stopTask: () => {},
  onEaAlerts: nothing,
  onDrawingsChanged: nothing,
  onWatchlistsChanged: nothing,
  onContextChanged: nothing,
  teamSettings: () => TEAM_DEFAULT,
  teamBlocked: nothing,
  teamSendOff: nothing,
  alertTriggers: async () => [],
  onTeamChanged: nothing,
  onWatchesChanged: nothing,
  onWatchEvent: nothing,
};

/** The whole core without a window, called by an MCP client as every caller does. */
export async function startCore({ folder, limits, cfg, hooks }: CoreOptions = {}) {
  const data = folder ?? freshFolder();
  const riskFile = join(data, "risk.json");
  // The folder of an earlier run keeps its own risk file, so a restart finds the limits as they
  // were left.
  if (!folder) {
    const usual = { max_lot_per_order: 1, max_assistant_entries: 100, allowed_symbols: ["XAUUSD", "EURUSD"] };
    writeFileSync(riskFile, JSON.stringify({ default: riskLimitsSchema.parse({ ...usual, ...limits }) }));
  }
  // Port 0 lets the system pick a free one, so several cores can run side by side. `cfg` and
  // `hooks` are spread last and win over the values here, the two long intervals included.
  const rt = createRuntime(
    {
      bridge: { host: "127.0.0.1", port: 0, requestTimeoutMs: 5000 },
      magicNumber: 999_001,
      orderMagic: { mode: "ea" },
      dryRun: false,
      riskFile,
      auditDb: join(data, "data", "audit.sqlite"),
      storeDb: join(data, "data", "store.sqlite"),
      reportsDir: join(data, "reports"),
      usdIdrRate: 0,
      ...cfg,
    },
    { ...NO_PROGRAM, automationMs: BY_HAND, waitingOrdersMs: BY_HAND, ...hooks },
  );
  await apart(() => rt.start());

  const server = new McpServer({ name: "core", version: "1" });
  // Tools are registered before the server connects, since the SDK takes no new capabilities
  // afterwards.
  rt.registerTools(server);
  const client = new Client({ name: "test", version: "1" });
  const [near, far] = InMemoryTransport.createLinkedPair();
  // Both ends connect together: the client waits for the server's reply to its greeting, so
  // awaiting the client first would hang.
  await Promise.all([server.connect(far), client.connect(near)]);

  const terminals: SimulatedTerminal[] = [];
  return {
    rt,
    folder: data,
    client,
    /** The tool's answer to the user, or to whose call it is made in; throws its error text. */
    // biome-ignore lint/suspicious/noExplicitAny: an answer is read as the test expects it
    async call(name: string, input: Record<string, unknown> = {}): Promise<any> {
      // Takes over the caller and details of the surrounding call, so `begin(callerNamed("mcp"),
      // ...)` around it makes the tool see an AI. Without one the user is calling. Fields not
      // named here are not passed on.
      const { by = OWNER, account, arranged, said, thread, press, signal, agreedBeside } = callIfAny() ?? {};
      const result = await begin(
        by,
        () => going({ press, agreedBeside }, () => client.callTool({ name, arguments: input })),
        {
          account,
          arranged,
          said,
          thread,
          signal,
        },
      );
      const text = (result.content as { text: string }[])[0].text;
      // A tool reports its failure as a result, not by throwing, so it is turned into an error
      // that tests can expect with `rejects`.
      if (result.isError) throw new Error(text);
      return JSON.parse(text);
    },
    async terminal(options: Partial<TerminalOptions> = {}) {
      const terminal = await startTerminal({ ...options, port: Number(rt.bridge.address.split(":")[1]) });
      terminals.push(terminal);
      // Built from the terminal's own options, because a test may leave out the login or the
      // server.
      const account = accountKey(terminal.options.login, terminal.options.server);
      // Checked again after each event, because it may be another account that has connected.
      while (!rt.bridge.isConnected(account)) await once(rt.bridge, "connected");
      return terminal;
    },
    async stop() {
      await client.close();
      await Promise.all(terminals.map((terminal) => terminal.stop()));
      await rt.stop();
    },
  };
}
