import { z } from "zod";
import { errorText } from "../../shared/error-text.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import { because, isFor, Refusal, reasonsOf, refuse, refusedFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, OrderError, problemOf } from "../../shared/result.ts";
import { accountLabel } from "../accounts/book.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { lacksItsBroker } from "../broker/line.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { byAi, going, lastingName, onAccount, type Thread, talkOf, theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";
import { admit, type Yes } from "./admit.ts";
import { unheardOn } from "./agent/unheard.ts";
import { withBrokerTimes } from "./broker-times.ts";
import { withWishes } from "./changed-wishes.ts";
import { lookingFirst } from "./look-first.ts";
import { notePricesRead } from "./prices-read.ts";
import { Pictured } from "./result.ts";
import { shortText } from "./symbol-text.ts";
import { readByAi } from "./tables.ts";
import type { AccountRow, AnyTool, ToolExtra } from "./tool.ts";

/** What the input means is told once, by the server's instructions. */
const ACCOUNT_PARAM = shortText(80).optional();
const ACCOUNT_PARAM_ALL = ACCOUNT_PARAM.describe('Also "all"');

type Args = Record<string, unknown>;

/**
 * The client has read of another account, and its user may have talked with it about that one; or it has worked on
 * another: whoever reads again before each order would follow its user to whatever they look at, or order on
 * the account of the next person at this computer.
 */
function whyChanged({ inMind = [], worksOn = [] }: Thread, { key }: TradingAccount, { book }: Runtime) {
  const others = [...new Set([...inMind, ...worksOn])].flatMap((one) => (one.key === key ? [] : book.nameOf(one.key)));
  return others.length > 0 ? because("account_changed", { before: others, now: book.nameOf(key) }) : undefined;
}

/** Notes which accounts a client is told about. Until it names one, it may mean any that it has read of. */
function noteTold(thread: Thread, accounts: TradingAccount[], rt: Runtime): void {
  thread.inMind = [...new Set([...(thread.inMind ?? []), ...accounts])];
  keepWork(thread, rt);
}

/**
 * Notes where a client works that names no account. After a change it works on both, until it names one for an order: that
 * it has read the other's positions doesn't tell that its user means those.
 */
function noteWork(thread: Thread, account: TradingAccount): void {
  const { worksOn = [] } = thread;
  if (!worksOn.includes(account)) thread.worksOn = [...worksOn, account];
}

/**
 * Why a client that gives this name may mean another account: its user has called another one so before. A client that joins
 * anew may go on with a talk from that time, so this holds for each. Its orders by that name are refused until one names the
 * account in another way: the same call again is no answer.
 */
function whyRenamed(
  thread: Thread,
  name: string,
  { key }: TradingAccount,
  isGrave: boolean,
  { book }: Runtime,
): Reason | undefined {
  thread.renamed ??= new Map();
  const folded = name.toLowerCase();
  const others = book.othersNamed(name, key, thread.since);
  const last = others.at(-1);
  const told = thread.renamed.get(folded);
  if (last && !(told?.isSure && told.now === key)) {
    if (isGrave) thread.renamed.set(folded, { now: key });
    const before = [...new Set(others.map(({ account }) => account))];
    return because("account_renamed", { name, before, now: key, until: last.until });
  }
  if (isGrave) for (const one of thread.renamed.values()) if (one.now === key) one.isSure = true;
  return undefined;
}

/** By whom it is kept where an AI works: a conversation in AI Chat goes on by itself, any other AI under its name. */
const worker = ({ talk }: Thread): string | undefined => (talk === undefined ? lastingName() : talkOf());

/** Keeps what the client means when it names no account, for when it comes back: it may go on with its talk. */
function keepWork(thread: Thread, { audit }: Runtime): void {
  const { talk, inMind = [], worksOn = [] } = thread;
  const ai = worker(thread);
  // Each question in AI Chat is begun on the account that its user then looks at.
  const meant = new Set(talk === undefined ? [...inMind, ...worksOn] : inMind);
  if (ai) audit.noteWork(ai, [...meant].map(({ key }) => key).sort());
}

/**
 * Notes where a client begins, whatever it asks about first: on the account that is active as it joins. It may also go on with
 * its talk, or be a robot that is started anew each hour: then it means the accounts on which it worked last. What its user
 * has asked it for in the terminal begins on the account that was active then.
 */
export function noteBeginning(thread: Thread, rt: Runtime): void {
  const { accounts, active, audit } = rt;
  const inView = theCall().account;
  const asked = thread.askedOn?.() ?? [];
  const known = inView ? thread.inMind : thread.worksOn;
  // A question in AI Chat that has no account was asked while none was on the screen, or all together.
  const here = thread.talk === undefined ? [active] : rt.online().map(({ key }) => key);
  const keys = known ? asked : [...audit.lastWorkOf(worker(thread)), ...asked, ...(inView ? [] : here)];
  const begun = [...new Set(keys)].flatMap((key) => accounts.get(key ?? "") ?? []);
  if (begun.length > 0) thread[inView ? "inMind" : "worksOn"] = [...new Set([...(known ?? []), ...begun])];
}

/**
 * Why a client that names no account may mean another one than the active: it has read of that, or its user has made
 * this one active since. If the program has made it active, the user must accept that too, and if the user has
 * removed the active one, choose another. While the window shows all accounts, none of them is meant. Within a scheduled
 * task of another account even reads are refused: "no position there" would be taken for the truth.
 */
function whyUnsure(thread: Thread, active: TradingAccount, rt: Runtime): Reason | undefined {
  const { book, chosen } = rt;
  const now = book.nameOf(active.key);
  const task = thread.task?.();
  if (task?.account && task.account !== active.key) {
    const meant = book.nameOf(task.account);
    if (task.isSure) throw refuse("task_account", { task: meant, active: now });
    return because("account_changed", { before: [meant], now });
  }
  if (task?.account && task.isSure) return undefined;
  if (rt.active === active.key && chosen !== active.key) return because("account_not_chosen", { active: now });
  if (rt.active === undefined && book.get(active.key)) return because("account_none_chosen", { meant: now });
  if (rt.allShown) return because("account_all_shown", { last: now });
  return whyChanged(thread, active, rt);
}

/**
 * Whatever an AI does by itself is for its task's account: one that names another for it is mistaken, unless the task speaks of
 * that one, too. Seats have no other account than their own.
 */
function requireTasks({ task }: Thread, { key }: TradingAccount, { automations, book }: Runtime): void {
  const { id = 0, account: own, isSure } = task?.() ?? {};
  if (!own || !isSure || own === key) return;
  const row = automations.get(id);
  if (row?.kind === "task" && book.alsoMeans(row.data.prompt, key, own)) return;
  throw refuse("task_other_account", { number: id, task: book.nameOf(own), other: book.nameOf(key) });
}

/** Names the account in an answer that has none: "[]" or "nothing happened" would be taken for another account's. */
function named(account: string, answer: unknown): unknown {
  if (answer instanceof Pictured) return new Pictured(named(account, answer.answer), answer.png);
  return isRecord(answer) ? { account, ...answer } : { account, answer };
}

/**
 * A failure tells its account, too. Where that was in doubt, so do its words: "nothing is open" would be taken for another
 * account's.
 */
function failedOn(account: string, error: unknown, isSure: boolean): OrderError {
  const refused = error instanceof OrderError ? error : undefined;
  const words = errorText(error);
  const text = refused && !isSure ? `account ${account}: ${words}` : words;
  return new OrderError(text, { ...refused?.facts, account }, { cause: error });
}

const OLD =
  "MT5 is not connected to the broker's server: this is what was last known there, maybe long ago. What has opened, filled or closed since may be missing, and until MT5 is connected again no alert fires, no stop moves by itself and no order is sent.";

function markedOld(answer: unknown): unknown {
  if (!isRecord(answer)) return { note: OLD, answer };
  const { note, ...rest } = answer;
  return { note: typeof note === "string" ? `${OLD} ${note}` : OLD, ...rest };
}

/** What callers give a tool, with the account that it is about. */
export function inputOf({ input, accounts }: AnyTool): z.ZodObject {
  const account = accounts === "all" ? ACCOUNT_PARAM_ALL : ACCOUNT_PARAM;
  // A field that no tool knows is refused, not dropped: an order with "stop_loss" for "sl" would go without a stop.
  return z.strictObject(accounts === "none" ? { ...input } : { ...input, account });
}

/** In what an AI reads the figures of an account: cents look like dollars, and the broker's times aren't UTC. */
function unitsOf({ key }: TradingAccount, { book, bridge }: Runtime) {
  const clock = bridge.brokerClock(key);
  return {
    currency: book.get(key)?.last?.currency,
    ...(clock && { server_utc_offset_hours: serverUtcOffsetHours(clock.time, clock.readAt) }),
  };
}

/** Names the account in an answer about what it holds or about an order there. */
const ofAccount = (account: TradingAccount, answer: unknown, rt: Runtime): unknown =>
  isRecord(answer) ? { account: account.key, ...(readByAi() && unitsOf(account, rt)), ...answer } : answer;

/** Its caller may have a position's number from MT5, or from before the program knew the first one again. */
function withFirstTickets({ broker }: TradingAccount, args: Args): Args {
  const firstOf = (ticket: unknown) => (typeof ticket === "number" ? broker.firstTicket(ticket) : ticket);
  const { ticket, tickets } = args;
  return {
    ...args,
    ...(ticket !== undefined && { ticket: firstOf(ticket) }),
    ...(Array.isArray(tickets) && { tickets: [...new Set(tickets.map(firstOf))] }),
  };
}

/** Whoever has said yes hears when it is over, and why it was not done, or not all of it. */
async function toldUndone(yes: Yes | undefined, run: () => unknown): Promise<unknown> {
  if (!yes) return run();
  try {
    const answer = await run();
    const { why, executed, fate } = recordOf(answer);
    const isShort = Array.isArray(why) && isFor(why, "targets_unsent");
    if (isShort) yes.undone(why, executed === false && fate !== "unknown");
    return answer;
  } catch (error) {
    yes.undone(reasonsOf(error), fateOf(error) === "refused" && !(error instanceof NoAnswerError));
    throw error;
  } finally {
    yes.over();
  }
}

/** An AI that names an account means what that one has, though an id finds more. */
async function requireFoundThere(tool: AnyTool, { key }: TradingAccount, args: Args, rt: Runtime): Promise<void> {
  const whose = await tool.foundOn?.(args, rt);
  if (!whose || whose === key) return;
  const [{ id, which = id }, account] = [args, rt.book.nameOf(whose)];
  throw tool.does === "writes" && tool.permission === "alert"
    ? refuse("alert_elsewhere", { id: String(which), account })
    : refuse("task_elsewhere", { number: Number(id), account });
}

/** A tool as its callers get it: it passes the gate, and runs in the context of the account that it is about. */
export function accountAware(tool: AnyTool, rt: Runtime): (args: Args, call: ToolExtra) => unknown {
  const forReader = async (answer: unknown, args: Args) =>
    readByAi() ? withBrokerTimes(tool.forAi ? await tool.forAi(answer, rt, args) : answer) : answer;

  if (tool.accounts === "none") {
    return async ({ account, ...args }, call) => {
      const { thread } = theCall();
      if (thread) noteBeginning(thread, rt);
      const token = String(args.confirm_token ?? "");
      const holder = [...rt.accounts.values()].find(({ guard }) => guard.previews.find(token));
      if (holder && typeof account === "string" && account.trim() && rt.resolve(account.trim()) !== holder) {
        throw refuse("preview_elsewhere", { account: rt.book.nameOf(holder.key) });
      }
      const confirmed = holder?.guard.previews.find(token);
      let yes: Yes | undefined;
      try {
        yes = await admit(tool, "", args, rt);
        if (thread && holder) requireTasks(thread, holder, rt);
      } catch (error) {
        // No slip waits for what can't be sent any more: its gate tells why.
        if (rt.canConfirm(token) || !refusedFor(error, "waits_in_slip")) {
          if (confirmed) holder?.guard.noteTurnedAway(confirmed, error);
          throw error;
        }
      }
      const run = () => toldUndone(yes, () => tool.run(args, rt, call));
      const answer = await (holder ? lookingFirst(tool, args, holder, run, confirmed) : run());
      if (thread && holder) noteTold(thread, [holder], rt);
      return forReader(holder ? ofAccount(holder, answer, rt) : answer, args);
    };
  }

  const orders = tool.does === "previews" || tool.does === "sends";
  /** Refused where its account is in doubt: a model that is only told of that often goes on. */
  const mustBeSure = (args: Args): boolean => Boolean(tool.warns) || actsThere(args);
  const actsThere = (args: Args): boolean =>
    orders || Boolean(tool.leadsToOrders) || (tool.does === "writes" && !tool.sparesAccount?.(args, rt));
  /** Answers about what an account holds, and about orders there, name the account. */
  const namesAccount = orders || tool.accounts === "all" || tool.ofHoldings === true;

  function accountMeant(reference: string, args: Args): { meant: TradingAccount; isSure: boolean } {
    const { account, thread } = theCall();
    if (tool.whileNoneActive && !reference && !account && !rt.active) return { meant: rt.detached, isSure: true };
    const meant = (!reference && account) || rt.resolve(reference);
    if (!thread) return { meant, isSure: true };
    if (reference && actsThere(args)) requireTasks(thread, meant, rt);
    const isGrave = mustBeSure(args);
    const whyDoubt = () =>
      (account ? whyChanged(thread, meant, rt) : whyUnsure(thread, meant, rt)) ??
      tool.meansAnother?.(args, meant.key, rt);
    const doubt = reference ? whyRenamed(thread, reference, meant, isGrave, rt) : whyDoubt();
    if (doubt && isGrave) {
      thread.worksOn ??= thread.inMind;
      throw new Refusal([doubt]);
    }
    if (reference) thread.inMind = [meant];
    if (!reference) noteWork(thread, meant);
    else if (isGrave) thread.worksOn = [meant];
    thread.inMind ??= [meant];
    keepWork(thread, rt);
    return { meant, isSure: !doubt };
  }

  async function runFor(account: TradingAccount, asked: Args, call: ToolExtra) {
    const args = withFirstTickets(account, asked);
    const { thread } = theCall();
    // What it sets going may happen before the client waits for it.
    if (thread && mustBeSure(args)) unheardOn(account, thread, rt);
    const yes = await admit(tool, account.key, args, rt);
    try {
      const isOld = tool.live && readByAi() ? lacksItsBroker(account.broker) : false;
      const run = () => lookingFirst(tool, args, account, () => tool.run(args, rt, call));
      // Of an order that a press sends, its user has read in the question about that press.
      const { agreedBeside, agreedTo } = yes ?? theCall();
      const told = await toldUndone(yes, () =>
        going({ agreed: yes?.agreed, agreedBeside, agreedTo }, () => onAccount(account, run)),
      );
      await onAccount(account, () => notePricesRead(tool, told, account, rt));
      const answer = (await isOld) ? markedOld(told) : told;
      if (tool.does === "previews" && isRecord(answer)) {
        const repeated = account.guard.replaceEarlier(String(answer.confirm_token));
        if (repeated.length > 0) answer.instead_of = repeated;
      }
      return withWishes(tool, namesAccount ? ofAccount(account, answer, rt) : answer, account, rt);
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
    const { thread } = theCall();
    if (thread) noteBeginning(thread, rt);
    const reference = typeof account === "string" ? account.trim() : "";
    if (!["all", "semua"].includes(reference.toLowerCase())) {
      if (thread && reference && tool.foundOn) await requireFoundThere(tool, rt.resolve(reference), args, rt);
      const { meant, isSure } = accountMeant(reference, args);
      const ran = await runFor(meant, args, call).catch((error) => {
        throw failedOn(meant.key, error, isSure);
      });
      const answer = await forReader(ran, args);
      if (thread) noteTold(thread, meant === rt.detached ? rt.online() : [meant], rt);
      return isSure ? answer : named(meant.key, answer);
    }
    if (tool.accounts !== "all") {
      throw refuse("one_account_at_a_time", { tool: tool.name });
    }
    const online = rt.online();
    const kept = byAi() ? [] : (tool.away?.(args, rt) ?? []);
    if (online.length + kept.length === 0) throw new BridgeNotConnectedError();
    const accounts = [...(await Promise.all(online.map((one) => rowOf(one, args, call)))), ...kept];
    if (thread) noteTold(thread, online, rt);
    const away = rt.book.list().flatMap(({ key }) => (rt.bridge.isConnected(key) ? [] : [key]));
    // Without a word about them, "all" would be taken for every account that the user has.
    const notConnected = away.length > 0 && { not_connected: away };
    return forReader({ account: "all", accounts, ...notConnected, total: tool.total?.(accounts) }, args);
  };
}
