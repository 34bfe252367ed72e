import { isRecord } from "../../shared/is-record.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { withDay } from "../../shared/said-when.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { type Thread, theCall } from "../call/call.ts";
import { newOrderOf } from "../risk/also-sent.ts";
import type { StoredPreview } from "../risk/open-previews.ts";
import { previewsOf } from "../risk/turns.ts";
import type { Runtime } from "../runtime.ts";
import { latelySince, type UserWish } from "../store/context/records.ts";
import { type JournalNote, wishOf } from "../store/journal.ts";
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
  noted: "In their journal, on what this changes or closes",
};

/** What the user has said, decided, taken back or put aside since somebody read their wishes. */
export type ChangedWishes = Record<keyof typeof NEWS, string[]>;

export type Thing = "preference" | "note" | "strategy" | "trade plan" | "journal note";

/** A strategy stays the same one, whatever its user decides about it. */
const thingOf = ({ what }: UserWish): Thing =>
  what === "approved strategy" || what === "withdrawn strategy" ? "strategy" : what;

const isAbout = (one: UserWish, other: UserWish) => one.id === other.id && thingOf(one) === thingOf(other);

const isSame = (one: UserWish, other: UserWish) =>
  one.what === other.what && one.id === other.id && one.text === other.text;

const isOf = (account: string | undefined, wish: UserWish) => wish.account === null || wish.account === account;

const isOfLate = ({ what, at }: UserWish) => what !== "preference" && at > latelySince();

/**
 * Whoever has read nothing yet still has to hear of all preferences, of all that stands in the journal on a position, and of what
 * their user has decided of late.
 */
const knownBy = ({ wishes }: Thread, now: readonly UserWish[]) =>
  wishes ?? now.filter((wish) => wish.what !== "preference" && wish.what !== "journal note" && !isOfLate(wish));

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
      .map(({ text, at }) => (what === "preference" || what === "note" ? withDay(text, at) : text));
  const since = (what: UserWish["what"]) => only(what, now, known);
  const gone = known.filter((one) => !now.some((wish) => isAbout(wish, one)));
  const changed = {
    said: since("preference"),
    ended: only("preference", known, now),
    corrected: since("note"),
    approved: since("approved strategy"),
    withdrawn: since("withdrawn strategy"),
    cancelled: since("trade plan"),
    noted: since("journal note"),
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
  // Of the journal, `now` holds only what is about some positions.
  const stays = (wish: UserWish) => wish.what === "journal note" && !now.some((one) => isSame(one, wish));
  thread.wishes = [...knownBy(thread, now).filter((wish) => !isRead(wish) || stays(wish)), ...now.filter(isRead)];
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

export function noteJournalRead(rt: Runtime, notes: readonly JournalNote[]): void {
  const { thread } = theCall();
  const read = notes.flatMap(wishOf);
  const ids = read.map(({ id }) => id);
  if (thread && ids.length > 0) noteSome(thread, [...rt.context.wishes(), ...read], "journal note", ids);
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

/** So many of the latest in the journal are looked through before all positions are closed. */
const MOST_NOTES = 1000;

/** "Close all but #934500001": what else somebody wishes no close waits for. */
const OF_CLOSING = /\b(?:clos(?:e|es|ed|ing)|exit(?:s|ing)?|(?:di)?tutup|menutup)\b|\d{5,}/i;

/** What its user has noted on the positions that these change or close. */
function notesOn(previews: readonly StoredPreview[], account: string, rt: Runtime): UserWish[] {
  const tickets = previews.flatMap(({ request }) => {
    if ("ticket" in request) return request.ticket;
    return "tickets" in request ? request.tickets.split(",").map(Number) : [];
  });
  return tickets.flatMap((ticket) => rt.journal.list({ account, ticket }).flatMap(wishOf));
}

/** The same of all that is open, as far as it speaks of closing. */
async function notesOfClosing({ key, broker }: TradingAccount, rt: Runtime): Promise<UserWish[]> {
  const notes = rt.journal.list({ account: key, limit: MOST_NOTES }).filter(({ note }) => OF_CLOSING.test(note));
  if (notes.length === 0) return [];
  const open = await broker.getPositions().catch(() => []);
  return notes.filter((note) => open.some(({ ticket }) => ticket === note.ticket)).flatMap(wishOf);
}

const closes = ({ request }: StoredPreview) => request.action.startsWith("close");

/** Whoever tightens a stop, or has one follow the price, waits for nothing. */
const onlyProtects = (preview: StoredPreview) => {
  const { request, raisesRisk, seen } = preview;
  const movesTarget = "tp" in request && request.tp !== undefined && request.tp !== seen?.tp;
  return !closes(preview) && !raisesRisk && !movesTarget;
};

interface Sends {
  key: string;
  /** How the gate of its account refuses it. */
  refusal(why: readonly Reason[]): Error;
  /** What opens nothing is held up only by notes on its positions, and a close also by what speaks of closing. */
  ends?: { closes: boolean; notes: readonly UserWish[] };
}

/** What a call sends with nothing to be read before it. */
async function sentBy(tool: AnyTool, args: Args, key: string, rt: Runtime): Promise<Sends | undefined> {
  // What a desk's AI hands in the program carries out.
  if (theCall().by.kind === "seat") return mayEnter(tool, args) ? { key, refusal: refused } : undefined;
  if (tool.does !== "sends") return undefined;
  const account = rt.accounts.get(key);
  if (account) {
    return tool.opensRisk
      ? { key, refusal: refusedOrder.bind(null, tool, args, account) }
      : { key, refusal: refused, ends: { closes: true, notes: await notesOfClosing(account, rt) } };
  }
  for (const { key, guard } of rt.accounts.values()) {
    const preview = guard.previews.find(String(args.confirm_token));
    if (!preview) continue;
    if (!newOrderOf(preview)) {
      const changes = previewsOf(preview).filter((one) => !onlyProtects(one));
      return { key, refusal: refused, ends: { closes: changes.some(closes), notes: notesOn(changes, key, rt) } };
    }
    const asked = "legs" in preview ? preview.asked : preview.request;
    return { key, refusal: guard.refusal.bind(guard, asked, preview.symbol) };
  }
  return undefined;
}

const refused = (why: readonly Reason[]) => new Refusal(why);

/** Refuses once what would send an order by wishes that its user has changed since its AI read them. */
export async function requireWishes(tool: AnyTool, args: Args, account: string, rt: Runtime): Promise<void> {
  const { press, thread = press?.thread } = theCall();
  const sends = thread && (await sentBy(tool, args, account, rt));
  if (!sends) return;
  const { key, ends } = sends;
  const now = [...rt.context.wishes(), ...(ends?.notes ?? [])];
  const changed = changedWishes(thread, now, key);
  if (!changed) return;
  const ofClosing = () => [...changed.said, ...changed.corrected].some((text) => OF_CLOSING.test(text));
  if (ends && changed.noted.length === 0 && !(ends.closes && ofClosing())) return;
  noteWishes(thread, now, key);
  throw sends.refusal([because("wishes_changed", { news: told(changed) })]);
}

/** The answer to what may lead to an order, with what its user has changed in their wishes since its AI read them. */
export function withWishes(tool: AnyTool, answer: unknown, { key, guard }: TradingAccount, rt: Runtime): unknown {
  const { thread } = theCall();
  const leads = tool.does === "previews" || tool.does === "sends" || tool.leadsToOrders;
  if (!thread || !leads || !isRecord(answer)) return answer;
  const preview = guard.previews.find(String(answer.confirm_token));
  const now = [...rt.context.wishes(), ...(preview ? notesOn(previewsOf(preview), key, rt) : [])];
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
