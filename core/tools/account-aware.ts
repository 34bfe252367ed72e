import { z } from "zod";
import { errorText } from "../../shared/error-text.ts";
import { accountLabel } from "../accounts/book.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { byAi, onAccount, theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import type { AccountRow, AnyTool, ToolExtra } from "./tool.ts";

const ONE = 'MT5 account: its alias, login or "server:login" (see list_accounts). Omit for the active account.';
const ACCOUNT_PARAM = z.string().max(80).optional().describe(ONE);
const ACCOUNT_PARAM_ALL = ACCOUNT_PARAM.describe(`${ONE} "all" = every connected account, answered per account.`);

type Args = Record<string, unknown>;

/**
 * A tool as its callers get it: it gains the input "account", passes the gate, and runs in the context of the account
 * that it is about.
 */
export function accountAware(
  tool: AnyTool,
  rt: Runtime,
): { input: Record<string, z.ZodType>; run(args: Args, call: ToolExtra): unknown } {
  if (tool.accounts === "none") return { input: tool.input ?? {}, run: (args, call) => tool.run(args, rt, call) };

  async function runFor(account: TradingAccount, args: Args, call: ToolExtra) {
    const refusal = await rt.hooks.toolGate({ tool: tool.name, account: account.key, args });
    if (refusal) throw new Error(refusal);
    try {
      return await onAccount(account, () => tool.run(args, rt, call));
    } catch (error) {
      const isSafe = tool.does === "reads" || tool.does === "previews";
      if (!(error instanceof NoAnswerError && isSafe && byAi())) throw error;
      throw new Error(`${error.message}. Nothing was sent: try again in a few seconds.`, { cause: error });
    }
  }

  async function rowOf(account: TradingAccount, args: Args, call: ToolExtra): Promise<AccountRow> {
    const known = rt.book.get(account.key);
    const row = { account: account.key, label: known ? accountLabel(known) : account.key, demo: known?.demo ?? false };
    try {
      return { ...row, result: (await runFor(account, { ...args }, call)) ?? null };
    } catch (error) {
      return { ...row, error: errorText(error) };
    }
  }

  return {
    input: { ...tool.input, account: tool.accounts === "all" ? ACCOUNT_PARAM_ALL : ACCOUNT_PARAM },
    async run({ account, ...args }, call) {
      const reference = typeof account === "string" ? account.trim() : "";
      if (!["all", "semua"].includes(reference.toLowerCase())) {
        return runFor(reference ? rt.resolve(reference) : (theCall().account ?? rt.resolve()), args, call);
      }
      if (tool.accounts !== "all") {
        throw new Error(
          `${tool.name} works on one account at a time: name the account (alias, login or server:login) instead of "all".`,
        );
      }
      const online = rt.online();
      if (online.length === 0) throw new BridgeNotConnectedError();
      const accounts = await Promise.all(online.map((one) => rowOf(one, args, call)));
      return { account: "all", accounts, total: tool.total?.(accounts) };
    },
  };
}
