import { z } from "zod";
import { errorText } from "../../shared/error-text.ts";
import { accountLabel } from "../accounts/book.ts";
import { accountContext, type TradingAccount } from "../accounts/context.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import type { Runtime } from "../runtime.ts";
import { errorResult, jsonResult, resultData, resultText } from "./result.ts";
import type { ToolExtra, ToolHandler, ToolServer, ToolShape } from "./server.ts";
import { TOTALS } from "./totals.ts";

/** These find their account otherwise, or need none. */
const NO_ACCOUNT: ReadonlySet<string> = new Set(["bridge_status", "list_accounts", "confirm_trade"]);

/** Tools that only read, and so may answer for every connected account at once. */
const ALL_ACCOUNTS_OK: ReadonlySet<string> = new Set([
  "get_account_summary",
  "get_positions",
  "get_pending_orders",
  "get_trade_history",
  "get_performance",
  "get_performance_breakdown",
  "get_exposure",
  "get_trade_limits",
  "list_alerts",
  "list_auto_stops",
  "get_events",
  "get_journal",
  "get_audit_log",
  "get_weekly_review",
  "get_equity_curve",
]);

const ONE = 'MT5 account: its alias, login or "server:login" (see list_accounts). Omit for the active account.';
const ACCOUNT_PARAM = z.string().max(80).optional().describe(ONE);
const ACCOUNT_PARAM_ALL = z
  .string()
  .max(80)
  .optional()
  .describe(`${ONE} "all" = every connected account, answered per account.`);

/** What the gate is asked before a tool runs. */
export interface GateQuestion {
  tool: string;
  account: string;
  args: Record<string, unknown>;
}

/** Answers nothing, or why the call is refused; it may ask the user and wait. */
export type ToolGate = (question: GateQuestion) => Promise<string | undefined>;

type FrameRuntime = Pick<Runtime, "hooks" | "book" | "online" | "resolve">;

export interface AccountRow {
  account: string;
  label: string;
  demo: boolean;
  result?: unknown;
  error?: string;
}

/**
 * A view of the server on which every tool gains the input "account", passes the gate, and runs in the context of
 * the account that it is about.
 */
export function accountAware(server: ToolServer, rt: FrameRuntime): ToolServer {
  async function runFor(
    account: TradingAccount,
    tool: string,
    handler: ToolHandler,
    args: Record<string, unknown>,
    extra: ToolExtra,
  ) {
    const refusal = account.key && (await rt.hooks.toolGate?.({ tool, account: account.key, args }));
    if (refusal) return errorResult(refusal);
    return accountContext.run(account, () => handler(args, extra));
  }

  async function runForAll(tool: string, handler: ToolHandler, args: Record<string, unknown>, extra: ToolExtra) {
    const online = rt.online();
    if (online.length === 0) throw new BridgeNotConnectedError();
    const rows = await Promise.all(
      online.map(async (account): Promise<AccountRow> => {
        const known = rt.book.get(account.key);
        const row = {
          account: account.key,
          label: known ? accountLabel(known) : account.key,
          demo: known?.demo ?? false,
        };
        try {
          const result = await runFor(account, tool, handler, { ...args }, extra);
          return result.isError ? { ...row, error: resultText(result) } : { ...row, result: resultData(result) };
        } catch (error) {
          return { ...row, error: errorText(error) };
        }
      }),
    );
    const total = TOTALS[tool]?.(rows);
    return jsonResult({ account: "all", accounts: rows, ...(total ? { total } : {}) });
  }

  return {
    registerTool(name, spec, handler) {
      if (NO_ACCOUNT.has(name)) return server.registerTool(name, spec, handler);
      const takesAll = ALL_ACCOUNTS_OK.has(name);
      const inputSchema: ToolShape = { ...spec.inputSchema, account: takesAll ? ACCOUNT_PARAM_ALL : ACCOUNT_PARAM };
      server.registerTool(name, { ...spec, inputSchema }, async (input, extra) => {
        const { account, ...args } = input as Record<string, unknown>;
        const reference = typeof account === "string" ? account.trim() : "";
        const call = handler as ToolHandler;
        if (!["all", "semua"].includes(reference.toLowerCase())) {
          return runFor(rt.resolve(reference || undefined), name, call, args, extra);
        }
        if (takesAll) return runForAll(name, call, args, extra);
        throw new Error(
          `${name} works on one account at a time: name the account (alias, login or server:login) instead of "all".`,
        );
      });
    },
  };
}
