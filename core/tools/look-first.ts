import { errorText } from "../../shared/error-text.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import { because, isFor, reasonsOf, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, OrderError } from "../../shared/result.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { hasItsBroker, lacksItsBroker } from "../broker/line.ts";
import { type Caller, type LostOrder, lastingName, type Thread, theCall } from "../call/call.ts";
import { foundOf } from "../desks/find-order.ts";
import type { Bundle, BundleLeg } from "../risk/bundles/bundle.ts";
import { DEEDS } from "../risk/fate.ts";
import { noteFound } from "../risk/found-again.ts";
import { noteLostOrders } from "../risk/lost-orders.ts";
import type { Confirmable } from "../risk/open-previews.ts";
import { noteLook } from "../risk/unread.ts";
import { steadyNow } from "../steady-clock.ts";
import { refusedOrder } from "./refused-order.ts";
import type { AnyTool } from "./tool.ts";

type Args = Record<string, unknown>;

/** An order may have been filled and closed again, by its stop say, before anybody looks: then only the history has it. */
const SHOW_ORDERS = ["get_positions", "get_pending_orders", "get_trade_history"] as const;
/** A client that comes back after a break, its own or the program's, may ask for its order again at once. */
const REMEMBERED_MS = 15 * 60_000;

/** Nobody gives up on an order sooner. What an AI asks for within this time it asks for beside it. */
const PATIENCE_MS = 1000;

/** What an AI has confirmed, or its user for it, until nobody can have missed its end any more. */
interface OnItsWay {
  since: number;
  /** When the terminal has answered, or was given up. */
  through?: number;
  /** The talk that has sent it. */
  talk?: number;
  orders: () => LostOrder[];
  /** The clients that must look for it once it is through. */
  told: WeakSet<Thread>;
  /** Set once it is through, if its client hasn't heard what became of it: by `lastingName`, as it may have been started anew. */
  missedBy?: string;
  /** Nobody has: its answer was lost. */
  isLost?: boolean;
}

const onTheirWay = new WeakMap<TradingAccount["guard"], Set<OnItsWay>>();

const AND = new Intl.ListFormat("en-GB");
const SENDING =
  "An order of an AI is still being sent on this account: it may be missing here. Send nothing because of this list, and look again in some seconds.";

/** What comes to more when it is done twice. Of a position, all can be closed only once. */
const addsUp = (tool: AnyTool, { volume }: Args): boolean =>
  ("opensRisk" in tool && tool.opensRisk) || (tool.name === "preview_close_position" && volume !== undefined);

/** Where one list alone shows what became of it. */
const SHOWN_BY: Record<string, (typeof SHOW_ORDERS)[number]> = {
  close: "get_positions",
  modify: "get_positions",
  modify_order: "get_pending_orders",
  cancel: "get_pending_orders",
};

/** What to look for. No list shows the rules that the expert keeps. */
function lostOrder(symbol: unknown, request: unknown, legs: readonly BundleLeg[] = []): LostOrder[] {
  const { action: asked, type, side, volume } = recordOf(request);
  const action = String(asked);
  if (action === "auto" || action === "basket") return [];
  // An order that fills at once is never among the waiting ones.
  const atOnce = action === "open" && type === "market";
  const unread = new Set<string>(
    SHOWN_BY[action] ? [SHOWN_BY[action]] : SHOW_ORDERS.filter((tool) => !atOnce || tool !== "get_pending_orders"),
  );
  const repeatable = ["modify", "modify_order", "cancel"].includes(action);
  const deeds = legs.length > 0 ? legs.map(({ preview }) => preview.request.action) : [action];
  const does = (["close", "cancel", "change"] as const).find((deed) => deeds.some((one) => DEEDS[one] === deed));
  return [{ symbol: typeof symbol === "string" ? symbol : "", side, volume, unread, does, repeatable }];
}

const listOf = (account: string, tool: string) => `${account} ${tool}`;

/**
 * The orders of this client of which nobody knows what became. Not those that the program has found at the broker by now, nor
 * those that never came there: whoever asks for the like of one is told of it in the preview.
 */
function unknownOf({ key, guard }: TradingAccount, ms = REMEMBERED_MS) {
  const rows = guard.audit.lost.by(lastingName(), key, ms);
  const tickets = guard.audit.sentWith(
    rows.flatMap(({ token }) => token ?? []),
    key,
  );
  return rows.filter(({ token }) => !token || !tickets.get(token));
}

/** Those of a client on one account. What an earlier session of it has lost counts as well: it may not have been told. */
function lostOn(account: TradingAccount, thread: Thread): LostOrder[] {
  const { key } = account;
  thread.lost ??= new Map();
  const known = thread.lost.get(key);
  if (known) return known;
  const sinceLook = steadyNow() - (thread.looks?.get(key) ?? 0);
  const rows = unknownOf(account, Math.min(sinceLook, REMEMBERED_MS));
  const earlier = rows.flatMap(({ at, token, symbol, request }) => {
    const orders = lostOrder(symbol, request).map((order) => ({ ...order, token }));
    const lostAt = steadyNow() - (Date.now() - Date.parse(at));
    // An earlier question of the talk may have looked in one of the lists.
    for (const { unread } of orders) {
      for (const tool of unread) if ((thread.looks?.get(listOf(key, tool)) ?? 0) > lostAt) unread.delete(tool);
    }
    return orders.filter(({ unread }) => unread.size > 0);
  });
  thread.lost.set(key, earlier);
  return earlier;
}

/** An entry of which the broker took some orders and refused others: whoever repeats all of it has the first ones twice. */
function partlySent(answer: unknown): LostOrder[] {
  const { executed, why, symbol, side, type } = recordOf(answer);
  const partly = Array.isArray(why) && (why as Reason[]).find((reason) => isFor([reason], "targets_unsent"));
  if (executed !== true || !partly) return [];
  // One that waited may have filled by now.
  const unread = new Set<string>(type === "market" ? ["get_positions"] : ["get_positions", "get_pending_orders"]);
  return [{ symbol: String(symbol), side, unread, repeatable: false, partly }];
}

/** How its AI knows it again. */
function named({ symbol, side, volume, does }: LostOrder): string {
  const what = does ? `a ${does}` : [side, volume].filter(Boolean).join(" ") || "an order";
  return symbol ? `${what}${does ? " of" : ""} ${symbol}` : what;
}

/** A list of another symbol, or of winners alone, doesn't show whether the order is there. */
function shows({ symbol, min_profit }: Args, order: LostOrder): boolean {
  if (min_profit !== undefined) return false;
  if (!symbol) return true;
  // One of the two may lack what the broker appends to its names.
  const [asked, lost] = [String(symbol).trim().toUpperCase(), order.symbol.toUpperCase()];
  return lost !== "" && (lost.startsWith(asked) || asked.startsWith(lost));
}

/** What a client must know of its lost orders that are positions now: it had no answer that told. */
async function troubleOfLost({ key, broker, guard }: TradingAccount): Promise<readonly Reason[]> {
  const { audit } = guard;
  const positions = await broker.getPositions();
  await noteLostOrders(guard, positions);
  const tokens = audit.lost.by(lastingName(), key, REMEMBERED_MS).flatMap(({ token }) => token ?? []);
  const tickets = [...audit.sentWith(tokens, key).values()].filter((ticket) => ticket !== null);
  return noteFound(guard, foundOf(tickets, { positions, orders: [], closed: [] }));
}

/** Notes an order of an AI as one that is on its way; answers how to end that. */
function leave(
  { guard }: TradingAccount,
  orders: OnItsWay["orders"],
  talk?: number,
): (missedBy: string | undefined, isLost?: boolean) => void {
  const order: OnItsWay = { since: steadyNow(), talk, orders, told: new WeakSet() };
  const all = onTheirWay.get(guard) ?? new Set();
  onTheirWay.set(guard, all.add(order));
  return (missedBy, isLost) => void Object.assign(order, { missedBy, isLost, through: steadyNow() });
}

/** With a note, a list is only what was last known; the history has one when it is long, too. */
const isCurrent = async (answer: Args, { broker }: TradingAccount): Promise<boolean> =>
  (!answer.note || answer.truncated === true) && hasItsBroker(broker);

/**
 * Answers whether an order of an AI has been on its way there for long. Whoever asked for it may have given up on it, and
 * would ask again: from now on this client must look for it, as it must for its own that it gave up on. `asked`: when the
 * client made its call. Its click may have waited in the window since, until the order before it was through.
 */
function isSlow(account: TradingAccount, thread: Thread, asked: number): boolean {
  const all = onTheirWay.get(account.guard) ?? new Set();
  const looked = thread.looks?.get(account.key) ?? 0;
  let slow = false;
  for (const order of all) {
    const { since, through = Number.POSITIVE_INFINITY, talk, missedBy, isLost, told, orders } = order;
    if (steadyNow() - through > REMEMBERED_MS) all.delete(order);
    const hung = asked - since > PATIENCE_MS && asked < through;
    // The answer that a talk didn't wait for stands before its next question.
    const read = talk !== undefined && talk === thread.talk ? Math.max(looked, thread.asked ?? 0) : looked;
    const isMissed = missedBy === lastingName() && through >= read && !(isLost && unknownOf(account).length === 0);
    if (!hung && !isMissed) continue;
    slow ||= order.through === undefined;
    const isAnswered = () => order.through !== undefined && !order.isLost;
    if (!told.has(thread)) lostOn(account, thread).push(...orders().map((one) => ({ ...one, isAnswered })));
    told.add(thread);
  }
  return slow;
}

/**
 * Notes an order that its user sends for the AI that prepared it, or that an AI sends by a click: that AI may get no answer,
 * and would ask for it again.
 */
async function sentForAi(
  ai: Caller,
  orders: OnItsWay["orders"],
  account: TradingAccount,
  run: () => unknown,
): Promise<unknown> {
  if (account.guard.mode !== "LIVE" || orders().every(({ repeatable }) => repeatable)) return run();
  const arrived = leave(account, orders);
  let isLost = false;
  try {
    const answer = await run();
    isLost = isRecord(answer) && answer.fate === "unknown";
    return answer;
  } catch (error) {
    isLost = fateOf(error) === "unknown";
    throw error;
  } finally {
    arrived(isLost ? lastingName(ai) : undefined, isLost);
  }
}

/**
 * Refuses an order of a client that must first look for another one. Answers for which the tool's answer may be a look, and
 * whether an order of an AI hangs.
 */
export async function requireLook(tool: AnyTool, args: Args, account: TradingAccount) {
  const call = theCall();
  // The window's call for a click goes on when the AI's own is given up.
  const { thread } = call.press ?? call;
  if (!thread || call.by.kind !== "ai") return { lost: [], isSending: false };
  const asked = call.press?.at ?? steadyNow();
  const showsOrders = SHOW_ORDERS.some((name) => name === tool.name);
  const adds = addsUp(tool, args);
  const isSending = (showsOrders || adds) && isSlow(account, thread, asked);
  // Closing waits for nothing that opens.
  const holdsUp = ({ does, repeatable }: LostOrder) =>
    !repeatable && (does === "close" || tool.name !== "preview_close_position");
  const isGone = ({ conditional }: LostOrder) =>
    conditional !== undefined && account.guard.opts.isTakenBack?.(conditional) === true;
  // An order that is lost while a list is being read isn't in that list.
  const lost = lostOn(account, thread).filter((order) => !isGone(order) && (showsOrders || holdsUp(order)));
  if (lost.length === 0 || !adds) return { lost, isSending };
  const tools = SHOW_ORDERS.filter((name) => lost.some(({ unread }) => unread.has(name)));
  const where = { account: account.key, tools: AND.format(tools), orders: AND.format(new Set(lost.map(named))) };
  const refusal = (why: readonly Reason[]) => refusedOrder(tool, args, account, why);
  if (isSending) throw refusal([because("order_on_its_way", where)]);
  const parts = lost.flatMap(({ partly }) => partly ?? []);
  const { audit } = account.guard;
  const told = audit.lost.told(account.key);
  // The program tells by itself of one that its end has cut short.
  const isTold = lost.every(
    ({ token, partly, isAnswered }) =>
      partly || isAnswered?.() || (token && (told.has(token) || audit.outgoing.has(token))),
  );
  const isAnswered = lost.every((order) => order.partly || order.isAnswered?.());
  const unread =
    parts.length < lost.length
      ? because("order_unread", { ...where, isAnswered, isTold })
      : because("part_unread", { ...where, why: parts });
  // Its lists don't count as a look then, so whoever isn't told why looks again and again.
  const isAway = await lacksItsBroker(account.broker);
  throw refusal(isAway ? [unread, because("look_needs_broker")] : [unread]);
}

/**
 * Once the answer to an order of a client was lost, that client gets no new one on that account before it has looked for
 * the first where it would stand: a model that is only told to look often just says the same again. While an order of any
 * AI hangs, none gets a new one, and then only after a look. What its click in the window asks for is the client's own, too.
 * `confirmed` is the preview that the tool sends, if it sends one.
 */
export async function lookingFirst(
  tool: AnyTool,
  args: Args,
  account: TradingAccount,
  run: () => unknown,
  confirmed?: Confirmable,
): Promise<unknown> {
  const call = theCall();
  const { press, by } = call;
  // The window's call for a click goes on when the AI's own is given up.
  const { thread, signal } = press ?? call;
  const asked = press?.at ?? steadyNow();
  const orders = () => {
    const { request, kind } = recordOf(confirmed);
    const legs = confirmed && "legs" in confirmed ? (confirmed as Bundle).legs : undefined;
    const { side } = args;
    const order =
      tool.name === "quick_order" ? { action: "open", type: "market", side } : (request ?? { action: kind, side });
    return lostOrder(confirmed?.symbol ?? args.symbol, order, legs);
  };
  // A conditional order is only handed over to wait, and tells by itself of one that waits already.
  const isSent = tool.does === "sends" && tool.name !== "set_conditional_order";
  if (!thread || by.kind !== "ai") {
    const ai = by.kind === "ai" ? by : confirmed?.by;
    return isSent && ai?.kind === "ai" ? sentForAi(ai, orders, account, run) : run();
  }
  const showsOrders = SHOW_ORDERS.some((name) => name === tool.name);
  const { lost, isSending } = await requireLook(tool, args, account);
  const note = (conditional?: number) =>
    void lostOn(account, thread).push(...orders().map((order) => ({ ...order, conditional })));
  const sends = isSent && account.guard.mode === "LIVE";
  const arrived =
    sends && orders().some(({ repeatable }) => !repeatable) ? leave(account, orders, thread.talk) : undefined;
  let [isMissed, isLost] = [false, false];
  try {
    const answer = await run();
    if (showsOrders && isRecord(answer)) {
      if (isSending) return { ...answer, note: [answer.note, SENDING].filter(Boolean).join(" ") };
      if (lost.length > 0 && (await isCurrent(answer, account))) {
        for (const order of lost) if (shows(args, order)) order.unread.delete(tool.name);
        if (!args.symbol && args.min_profit === undefined) thread.looks?.set(listOf(account.key, tool.name), asked);
        const left = lostOn(account, thread).filter(({ unread }) => unread.size > 0);
        thread.lost?.set(account.key, left);
        if (left.length === 0) thread.looks?.set(account.key, asked);
        if (![...(thread.lost?.values() ?? [])].some((orders) => orders.length > 0)) thread.looked?.();
        const found = lost.filter(({ unread }) => unread.size === 0);
        const failed = (error: unknown) => account.guard.opts.log?.("a look could not be noted:", errorText(error));
        await Promise.all(found.map((order) => noteLook(account.guard, order).catch(failed)));
        const why = tool.name === "get_positions" ? await troubleOfLost(account) : [];
        if (why.length > 0) return { ...answer, warning: why.map(toAi).join("; ") };
      }
    }
    isLost = isRecord(answer) && answer.fate === "unknown";
    if (isLost) note();
    else lostOn(account, thread).push(...partlySent(answer));
    isMissed = isRecord(answer) && answer.executed === true && signal?.aborted === true;
    return answer;
  } catch (error) {
    isLost = fateOf(error) === "unknown";
    if (isLost || isFor(reasonsOf(error), "preview_confirmed_before")) {
      note(error instanceof OrderError ? error.facts.conditional : undefined);
    }
    throw error;
  } finally {
    arrived?.(isMissed ? lastingName() : undefined, isLost);
  }
}
