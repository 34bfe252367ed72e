import { isRecord } from "../../shared/is-record.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { type Thread, theCall } from "../call/call.ts";
import { newOrderOf } from "../risk/also-sent.ts";
import { requestsOf } from "../risk/turns.ts";
import type { Runtime } from "../runtime.ts";
import { latelySince, type UserWish } from "../store/context/records.ts";
import { refusedOrder } from "./refused-order.ts";
import type { AnyTool } from "./tool.ts";

type Args = Record<string, unknown>;

const NEWS = {
  said: "In their own words",
  ended: "No longer in force",
  corrected: "Notes that they have corrected, and that are their word now (the last one where they differ)",
  approved: "Strategies that they have approved (get_strategies tells what this version says)",
  withdrawn: "Strategies that they have paused or retired",
  cancelled: "Trade plans that they have cancelled",
  deleted: "Strategies and notes that are deleted",
};

/** What the user has said, decided, taken back or put aside since somebody read their wishes. */
export type ChangedWishes = Record<keyof typeof NEWS, string[]>;

export type Thing = "preference" | "note" | "strategy" | "trade plan";

/** A strategy stays the same one, whatever its user decides about it. */
const thingOf = ({ what }: UserWish): Thing =>
  what === "approved strategy" || what === "withdrawn strategy" ? "strategy" : what;

const isAbout = (one: UserWish, other: UserWish) => one.id === other.id && thingOf(one) === thingOf(other);

const isSame = (one: UserWish, other: UserWish) =>
  one.what === other.what && one.id === other.id && one.text === other.text;

const isOf = (account: string | undefined, wish: UserWish) => wish.account === null || wish.account === account;

const isOfLate = ({ what, at }: UserWish) => what !== "preference" && at > latelySince();

/** Whoever has read nothing yet still has to hear of all preferences, and of what their user has decided of late. */
const knownBy = ({ wishes }: Thread, now: readonly UserWish[]) =>
  wishes ?? now.filter((wish) => wish.what !== "preference" && !isOfLate(wish));

/** For one account; without one, what holds for all of them. */
export function changedWishes(
  thread: Thread,
  now: readonly UserWish[],
  account: string | undefined,
): ChangedWishes | undefined {
  const known = knownBy(thread, now);
  const only = (what: UserWish["what"], some: readonly UserWish[], others: readonly UserWish[]) =>
    some
      .filter((wish) => wish.what === what && isOf(account, wish) && !others.some((other) => isSame(wish, other)))
      .map(({ text }) => text);
  const since = (what: UserWish["what"]) => only(what, now, known);
  const gone = known.filter((one) => !now.some((wish) => isAbout(wish, one)));
  const changed = {
    said: since("preference"),
    ended: only("preference", known, now),
    corrected: since("note"),
    approved: since("approved strategy"),
    withdrawn: since("withdrawn strategy"),
    cancelled: since("trade plan"),
    deleted: (["strategy", "approved strategy", "note"] as const).flatMap((what) => only(what, gone, now)),
  };
  return Object.values(changed).some(({ length }) => length > 0) ? changed : undefined;
}

/** What its user has decided of late for one account, beside their preferences. */
export function lateWishes(now: readonly UserWish[], account: string | undefined) {
  const late = now.filter((wish) => isOfLate(wish) && isOf(account, wish));
  return { late, decided: changedWishes({}, late, account) };
}

/** Notes that a client knows these wishes as they are now. */
function noteKnown(thread: Thread, now: readonly UserWish[], isRead: (wish: UserWish) => boolean): void {
  thread.wishes = [...knownBy(thread, now).filter((wish) => !isRead(wish)), ...now.filter(isRead)];
}

/** All that its user wishes on this account, or only what is about such things. */
export function noteWishes(
  thread: Thread,
  now: readonly UserWish[],
  account: string | undefined,
  things?: readonly Thing[],
): void {
  noteKnown(thread, now, (wish) => isOf(account, wish) && (things?.includes(thingOf(wish)) ?? true));
}

/** Only these, which the client has read, or has written down or deleted itself in the words of its user. */
export function noteSome(thread: Thread, now: readonly UserWish[], thing: Thing, ids: readonly number[]): void {
  noteKnown(thread, now, (wish) => thingOf(wish) === thing && ids.includes(wish.id));
}

/** A sentence for each kind of news that there is. */
export const newsLines = (changed: ChangedWishes, heads: typeof NEWS, quote: (text: string) => string): string[] =>
  (Object.keys(heads) as (keyof typeof NEWS)[])
    .filter((kind) => changed[kind].length > 0)
    .map((kind) => `${heads[kind]}: ${changed[kind].map(quote).join(", ")}.`);

function told(changed: ChangedWishes, head = "You have not read yet what the user wants now."): string {
  return [
    head,
    ...newsLines(changed, NEWS, (text) => JSON.stringify(text)),
    "This may rule out what you are about to do, and it loosens no limit.",
  ].join(" ");
}

/** With these a desk's AI may bring the program to send a new order. */
const ENTRY_HAND_INS: ReadonlySet<string> = new Set([
  "submit_analysis",
  "submit_challenge",
  "submit_risk_review",
  "report_watch_result",
]);

/** A watch's report without findings only looks after what is there: a close in it waits for nothing. */
const mayEnter = ({ name }: AnyTool, { findings }: Args): boolean =>
  ENTRY_HAND_INS.has(name) && !(Array.isArray(findings) && findings.length === 0);

/** "Close all but #934500001": what else somebody wishes no close waits for. */
const OF_CLOSING = /\b(?:clos(?:e|es|ed|ing)|exit(?:s|ing)?|(?:di)?tutup|menutup)\b|\d{5,}/i;

/**
 * What a call sends with nothing to be read before it, by how the gate of its account refuses that. `closes`: only what speaks of
 * closing may hold it up.
 */
function refusalOf(tool: AnyTool, args: Args, key: string, rt: Runtime) {
  // What a desk's AI hands in the program carries out.
  if (theCall().by.kind === "seat") return mayEnter(tool, args) ? { key, refusal: refused } : undefined;
  if (tool.does !== "sends") return undefined;
  const account = rt.accounts.get(key);
  if (account) {
    return tool.opensRisk
      ? { key, refusal: refusedOrder.bind(null, tool, args, account) }
      : { key, refusal: refused, closes: true };
  }
  for (const { key, guard } of rt.accounts.values()) {
    const preview = guard.previews.find(String(args.confirm_token));
    if (!preview) continue;
    if (!newOrderOf(preview)) {
      const closes = requestsOf(preview).some(({ action }) => action.startsWith("close"));
      return closes ? { key, refusal: refused, closes } : undefined;
    }
    const asked = "legs" in preview ? preview.asked : preview.request;
    return { key, refusal: guard.refusal.bind(guard, asked, preview.symbol) };
  }
  return undefined;
}

const refused = (why: readonly Reason[]) => new Refusal(why);

/** Refuses once what would send an order by wishes that its user has changed since its AI read them. */
export function requireWishes(tool: AnyTool, args: Args, account: string, rt: Runtime): void {
  const { press, thread = press?.thread } = theCall();
  const sends = thread && refusalOf(tool, args, account, rt);
  if (!sends) return;
  const now = rt.context.wishes();
  const changed = changedWishes(thread, now, sends.key);
  if (!changed || (sends.closes && ![...changed.said, ...changed.corrected].some((text) => OF_CLOSING.test(text))))
    return;
  noteWishes(thread, now, sends.key);
  throw sends.refusal([because("wishes_changed", { news: told(changed) })]);
}

/** The answer to what may lead to an order, with what its user has changed in their wishes since its AI read them. */
export function withWishes(tool: AnyTool, answer: unknown, { key }: TradingAccount, rt: Runtime): unknown {
  const { thread } = theCall();
  const leads = tool.does === "previews" || tool.does === "sends" || tool.leadsToOrders;
  if (!thread || !leads || !isRecord(answer)) return answer;
  const now = rt.context.wishes();
  const changed = changedWishes(thread, now, key);
  const news = changed && { user_wishes: told(changed) };
  noteWishes(thread, now, key);
  return { ...answer, ...news };
}

/**
 * What its user has decided of late, for whoever begins, as often as it does. Nothing where all of that is `given` anyway; else
 * all of it, since the last word counts.
 */
export function decidedLately(given: Partial<Record<Thing, readonly { id: number }[]>>, rt: Runtime) {
  const { thread } = theCall();
  const [now, { key }] = [rt.context.wishes(), rt.account()];
  const { late, decided } = lateWishes(now, key);
  const isGiven = (wish: UserWish) => given[thingOf(wish)]?.some(({ id }) => id === wish.id);
  if (!thread || !decided || late.every(isGiven)) return undefined;
  noteKnown(thread, now, (wish) => late.some((one) => isAbout(one, wish)));
  return { user_wishes: told(decided, "The user has decided this of late.") };
}
