import { z } from "zod";
import { isRecord } from "../../shared/is-record.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { problemOf } from "../../shared/result.ts";
import { accountLabel } from "../accounts/book.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { byAi, onAccount, type Thread, theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import { admit } from "./admit.ts";
import { lookingFirst } from "./look-first.ts";
import { shortText } from "./symbol-text.ts";
import { readByAi } from "./tables.ts";
import type { AccountRow, AnyTool, ToolExtra } from "./tool.ts";

/** What the input means is told once, by the server's instructions. */
const ACCOUNT_PARAM = shortText(80).optional();
const ACCOUNT_PARAM_ALL = ACCOUNT_PARAM.describe('Also "all"');

type Args = Record<string, unknown>;

/**
 * A client that names no account means the one on which it last worked. If its user has made another one active since,
 * its order, what may lead to one, a change of alerts and what it files are refused until it names an account: a model
 * that is refused often just says the same again. If the program has made it active, the user must accept that too, and
 * if the user has removed the active one, choose another. While the window shows all accounts, none of them is meant.
 * Within a scheduled task of another account even reads are refused: "no position there" would be taken for the truth.
 */
function checkUnnamed(thread: Thread, active: TradingAccount, isGrave: boolean, rt: Runtime): void {
  const { book, chosen } = rt;
  const task = thread.task?.();
  if (task === active.key) return;
  if (task !== undefined) {
    throw refuse("task_account", { task: book.nameOf(task), active: book.nameOf(active.key) });
  }
  if (isGrave && rt.active === active.key && chosen !== active.key) {
    throw refuse("account_not_chosen", { active: book.nameOf(active.key) });
  }
  if (isGrave && rt.active === undefined && book.get(active.key)) {
    throw refuse("account_none_chosen", { meant: book.nameOf(active.key) });
  }
  if (rt.allShown) {
    if (isGrave) throw refuse("account_all_shown", { last: book.nameOf(active.key) });
    return;
  }
  thread.account ??= active;
  const before = thread.account.key;
  if (before === active.key || !isGrave) return;
  throw refuse("account_changed", { before: book.nameOf(before), now: book.nameOf(active.key) });
}

/** What callers give a tool, with the account that it is about. */
export function inputOf({ input, accounts }: AnyTool): z.ZodObject {
  const account = accounts === "all" ? ACCOUNT_PARAM_ALL : ACCOUNT_PARAM;
  // A field that no tool knows is refused, not dropped: an order with "stop_loss" for "sl" would go without a stop.
  return z.strictObject(accounts === "none" ? { ...input } : { ...input, account });
}

/**
 * In what an AI reads the figures of an account: cents look like dollars, and the broker's times end in Z like those in
 * UTC. The currency is known a moment after the account's first connection.
 */
function unitsOf(account: string, { book, bridge }: Runtime) {
  const clock = bridge.brokerClock(account);
  return {
    currency: book.get(account)?.last?.currency,
    ...(clock && { server_utc_offset_hours: serverUtcOffsetHours(clock.time, clock.readAt) }),
  };
}

/** A tool as its callers get it: it passes the gate, and runs in the context of the account that it is about. */
export function accountAware(tool: AnyTool, rt: Runtime): (args: Args, call: ToolExtra) => unknown {
  if (tool.accounts === "none") {
    return async (args, call) => {
      await admit(tool, "", args, rt);
      const run = () => tool.run(args, rt, call);
      const token = String(args.confirm_token ?? "");
      const holder = [...rt.accounts.values()].find(({ guard }) => guard.has(token));
      return holder ? lookingFirst(tool, args, holder, run, holder.guard.previews.find(token)) : run();
    };
  }

  const orders = tool.does === "previews" || tool.does === "sends";
  const isGrave = orders || tool.leadsToOrders === true || tool.warns === true || tool.files === true;
  /** Answers about what an account holds, and about orders there, name the account. */
  const namesAccount = orders || tool.accounts === "all";

  function accountMeant(reference: string): TradingAccount {
    const { account, thread } = theCall();
    if (!reference && account) return account;
    const found = rt.resolve(reference);
    if (thread && reference) thread.account = found;
    else if (thread) checkUnnamed(thread, found, isGrave, rt);
    return found;
  }

  async function runFor(account: TradingAccount, args: Args, call: ToolExtra) {
    await admit(tool, account.key, args, rt);
    try {
      const answer = await onAccount(account, () => lookingFirst(tool, args, account, () => tool.run(args, rt, call)));
      if (!namesAccount || !isRecord(answer)) return answer;
      return { account: account.key, ...(readByAi() && unitsOf(account.key, rt)), ...answer };
    } catch (error) {
      if (!(error instanceof NoAnswerError && byAi())) throw error;
      // What sends tells by itself of an order that may have left, so plain silence came before that.
      throw refuse(tool.does === "writes" ? "write_unanswered" : "read_unanswered", { failure: error.message });
    }
  }

  async function rowOf(account: TradingAccount, args: Args, call: ToolExtra): Promise<AccountRow> {
    const known = rt.book.get(account.key);
    const row = { account: account.key, label: known ? accountLabel(known) : account.key, demo: known?.demo ?? false };
    try {
      return { ...row, result: (await runFor(account, { ...args }, call)) ?? null };
    } catch (error) {
      return { ...row, ...problemOf(error) };
    }
  }

  return async ({ account, ...args }, call) => {
    const reference = typeof account === "string" ? account.trim() : "";
    if (!["all", "semua"].includes(reference.toLowerCase())) {
      return runFor(accountMeant(reference), args, call);
    }
    if (tool.accounts !== "all") {
      throw refuse("one_account_at_a_time", { tool: tool.name });
    }
    const online = rt.online();
    if (online.length === 0) throw new BridgeNotConnectedError();
    const accounts = await Promise.all(online.map((one) => rowOf(one, args, call)));
    const away = rt.book.list().flatMap(({ key }) => (rt.bridge.isConnected(key) ? [] : [key]));
    // Without a word about them, "all" would be taken for every account that the user has.
    return { account: "all", accounts, ...(away.length > 0 && { not_connected: away }), total: tool.total?.(accounts) };
  };
}
