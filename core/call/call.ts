import { AsyncLocalStorage } from "node:async_hooks";
import type { HeldTask } from "../../shared/no-order.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type UiSource, uiSourceOf } from "../../shared/settings.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { sleepCount, stoodStill } from "../steady-clock.ts";
import type { UserWish } from "../store/context/records.ts";
import type { AccountScope } from "../store/db.ts";
import type { StoredEvent } from "../store/events.ts";

/** The name of an AI's seat at a desk: "team:{role}:{caseId}" or "watch:{watchId}". */
export type SeatName = `team:${string}:${number}` | `watch:${number}`;

/** Who acts. */
export type Caller =
  /** The user, by a press in the window or by what the window reads for them. */
  | { readonly kind: "owner" }
  /** The program by itself: at its start, on a timer, or looking after what is open. */
  | { readonly kind: "program" }
  /**
   * An AI that works for the user: in the chat, in the terminal, or an outside client. `session` tells two of a kind
   * apart; `name` is what an outside client calls itself. `click` says that it acts through a control of the window, which
   * kind of permission the user has given for that one, if any, and whether they were asked for this very click.
   */
  | {
      readonly kind: "ai";
      readonly client: UiSource;
      readonly session?: string;
      readonly name?: string;
      readonly click?: { readonly granted?: string; readonly asked?: boolean };
    }
  /** An AI at work for one of the desks, or the desk carrying out what that AI planned. */
  | { readonly kind: "seat"; readonly seat: SeatName };

export const OWNER: Caller = { kind: "owner" };
export const PROGRAM: Caller = { kind: "program" };

/** An order of a client of which nobody knows what became. */
export interface LostOrder {
  /** Of one that was lost before the client's first call. */
  readonly token?: string | null;
  /** Empty when it is about several. */
  readonly symbol: string;
  /** Of a new order. */
  readonly side?: unknown;
  readonly volume?: unknown;
  /** The tools that would show it and that the client hasn't called since. */
  readonly unread: Set<string>;
  /** To what is there already; none for a new order. */
  readonly does?: "close" | "cancel" | "change";
  /** Done twice it comes to the same, so that nothing waits for the look. */
  readonly repeatable: boolean;
  /** Its answer has come, if not to this client. */
  readonly isAnswered?: () => boolean;
  /** The id of a conditional order that its expert may hold. */
  readonly conditional?: number;
  /** Why a part of it wasn't sent, where what became of the rest is known. */
  readonly partly?: Reason;
}

/** The call of an AI that operates a control of the window. */
export interface Press extends Pick<Call, "thread" | "signal"> {
  /** When it was made, by the steady clock: what happens while its click waits in the window its AI hasn't read. */
  readonly at: number;
}

/** What has happened on an account since a client first had something to wait for there, and the client wasn't told. */
export interface Unheard {
  /** A deal that is read back later counts if it was made since then, by the steady clock. */
  readonly since: number;
  /** The id of the last event that was looked at. */
  mark: number;
  /** How many of the account's cancelled orders were looked at. */
  cancelled: number;
  events: StoredEvent[];
  /** The client hasn't been told yet that it hears of nothing earlier. */
  isFirst?: boolean;
}

/** The scheduled task that a client works for. */
export interface TaskAtWork {
  readonly id: number;
  readonly account?: string;
  /** False where the client may already work for what its user has asked since. */
  readonly isSure: boolean;
}

/** What lasts from one call of a client to its next. */
export interface Thread {
  /** Tells the talks of one client apart: what was read in one isn't known in another. */
  readonly talk?: number;
  /**
   * What the client may mean when it names no account: the one that it named last, and whatever its answers have been about
   * since.
   */
  inMind?: readonly TradingAccount[];
  /**
   * Where its calls without a name have gone since it last named an account for an order, or were to go. Only such a name
   * makes one of several.
   */
  worksOn?: readonly TradingAccount[];
  /** When its talk began, if that is known: it may go on with whatever an account was called since. */
  readonly since?: string;
  /**
   * By names that other accounts had before, in small letters: which one has it now, as the client was told when its order was
   * refused for that. `isSure` once it has then named that one in another way.
   */
  renamed?: Map<string, { now: string; isSure?: true }>;
  /** When its question was asked, in a talk: it has read all answers that its talk had got by then. */
  readonly asked?: number;
  /** What its user wished when the client last read of that, if it has. */
  wishes?: readonly UserWish[];
  /** The symbols of each watchlist as the client last read them, by account and name in small letters. */
  lists?: Map<string, readonly string[]>;
  /** The prices of each symbol as the client last read of it, by account and name. */
  prices?: Map<string, Pick<SymbolInfo, "bid" | "ask">>;
  /** When the model began the reply that its present calls stand in: none of them has read what came of another. */
  read?: number;
  /** When its talk had last looked for all its lost orders, by accounts; and when in one whole list, by account and tool. */
  readonly looks?: Map<string, number>;
  /** The client's lost orders for which it hasn't looked since, by their accounts. */
  lost?: Map<string, LostOrder[]>;
  /** How often its user has written to it in the terminal. */
  readonly written?: () => number;
  /** Told once the client has looked for all of these. */
  readonly looked?: () => void;
  /** What the client has still to be told when it waits for events, by accounts. */
  unheard?: Map<string, Unheard>;
  /** The accounts on which its user has asked it for something in the terminal since this was called last. */
  readonly askedOn?: () => readonly string[];
  /** The scheduled task that the client works for now. */
  readonly task?: () => TaskAtWork | undefined;
  /** The one that it may still work for, though its user has stopped that. */
  readonly stoppedTask?: () => number | undefined;
  /** Whether the computer has slept for minutes since the client got the scheduled task that it may still work for. */
  readonly overslept?: () => boolean;
  /** The task that it may still work for, where words want no new order of that one, or none without its user. */
  readonly orderlessTask?: () => HeldTask | undefined;
}

/**
 * What is being done, by whom, on which account and since when. It follows the work through every asynchronous step, so
 * no room hands it on. Outside of any call an account refuses to work: nothing is taken for the user's by default.
 */
export interface Call {
  readonly by: Caller;
  /** The account that the work is about. It stays the same one, whichever account becomes the active one meanwhile. */
  readonly account?: TradingAccount;
  /** How things stood when the work began. An order that was asked for then doesn't go out under other conditions. */
  readonly begun: {
    /** How often the computer had slept. */
    readonly sleeps: number;
    /** How long its request may have lain unread, in milliseconds. */
    readonly unread: number;
    /** Of the account's gate. */
    readonly mode?: ExecutionMode;
    readonly era?: number;
    /** How often its gate had told an AI what is there, instead of sending its order. */
    readonly told?: number;
  };
  /** The user was asked for this very call, and has said yes. */
  readonly agreed?: boolean;
  /** What stood beside the new order that they were asked for, and that the question told them of. */
  readonly agreedBeside?: readonly unknown[];
  /**
   * What that question said of a new order: one that opens at the market is held to its price, and one that is sized by its
   * risk to its lots.
   */
  readonly agreedTo?: { price: number; lots: number };
  /** Its user presses in a slip, which tells what has gone out meanwhile and can be pressed once more. */
  readonly inSlip?: boolean;
  /** Somebody set it up beforehand, such as an order with a condition: nobody has to be at the computer now. */
  readonly arranged?: true;
  /** Whoever sends the order notes it on disk, and finds out by itself what a kill has cut short. */
  readonly noted?: true;
  /** Aborted when the caller no longer wants the work done. */
  readonly signal?: AbortSignal;
  /**
   * Asked again right before a new order leaves or a routine's step is played: why it may not after all, as its user has
   * changed their mind since.
   */
  readonly revoked?: () => Reason | undefined;
  /**
   * Looks right before any request leaves: why it may not after all, as somebody else has taken over what a desk changes or
   * closes here, or the price has ended what it opens.
   */
  readonly takenOver?: () => Promise<Reason | undefined>;
  /** The seat whose plan the program carries out by itself here: records name that one, though nothing holds up the program. */
  readonly plannedBy?: SeatName;
  /** "bulk" is one of many requests, which wait for each other, so that a long scan never delays an order. */
  readonly lane?: "bulk";
  /**
   * What the user has written in the window of late, word for word, while an AI works on its answer: the newest last. That may
   * be only a "yes" to what the AI has asked back.
   */
  readonly said?: readonly string[];
  /** Set for a client that makes one call after another, and may leave out the account. */
  readonly thread?: Thread;
  /** What has set it off in the window, where that was an AI. */
  readonly press?: Press;
  /** What is to be done once the running tool has ended. */
  readonly atEnd?: (() => unknown)[];
}

const calls = new AsyncLocalStorage<Call>();

export class NoCallError extends Error {
  constructor(what = "the caller") {
    super(`${what} of this work is not known: it was begun outside of any call`);
  }
}

const stateOf = (account: TradingAccount | undefined) =>
  account && { mode: account.guard.mode, era: account.guard.era, told: account.guard.toldFirst.times };

/** Begins a new call, which takes over nothing from the one that started it. */
export function begin<T>(
  by: Caller,
  work: () => T,
  also: Pick<Call, "account" | "arranged" | "signal" | "said" | "thread"> = {},
): T {
  return calls.run(
    { by, ...also, begun: { sleeps: sleepCount(), unread: stoodStill(), ...stateOf(also.account) } },
    work,
  );
}

/** The program's own work, whoever caused it. */
export const asProgram = <T>(work: () => T, account?: TradingAccount): T => begin(PROGRAM, work, { account });

/** Goes on with the present call on this account. */
export function onAccount<T>(account: TradingAccount, work: () => T): T {
  const call = theCall();
  if (call.account === account) return work();
  return calls.run({ ...call, account, begun: { ...call.begun, ...stateOf(account) } }, work);
}

/**
 * Goes on with the present work in another's name, such as a desk that carries out what an AI planned. The work keeps
 * the time of its beginning: a sleep of the computer, a change of the mode or of its user's mind since then still counts.
 */
export const inNameOf = <T>(by: Caller, work: () => T): T => {
  const { account, begun, noted, revoked, takenOver } = theCall();
  return calls.run({ by, account, begun, noted, revoked, takenOver }, work);
};

/** Carries out what this caller has set up beforehand. */
export const arrangedBy = <T>(by: Caller, work: () => T): T =>
  inNameOf(by, () => calls.run({ ...theCall(), arranged: true }, work));

/** Goes on with the present call, with these fields changed. */
export const going = <T>(
  how: Pick<
    Call,
    | "agreed"
    | "agreedBeside"
    | "agreedTo"
    | "inSlip"
    | "noted"
    | "signal"
    | "revoked"
    | "takenOver"
    | "plannedBy"
    | "lane"
    | "atEnd"
    | "press"
  >,
  work: () => T,
): T => calls.run({ ...theCall(), ...how }, work);

/** The call that the present work belongs to. */
export function theCall(): Call {
  const call = calls.getStore();
  if (!call) throw new NoCallError();
  return call;
}

/** For one of many requests for prices: orders go before them. */
export const inBulkLane = <T>(work: () => T): T => going({ lane: "bulk" }, work);

/** The present call, if there is one. For work that is also done outside of calls, and is the same for every caller. */
export const callIfAny = (): Call | undefined => calls.getStore();

/** The account that a store's operation is about when none is named. */
export const accountScope: AccountScope = () => theCall().account?.key || undefined;

/** Whether the computer has slept since the work began. */
export const sleptSince = ({ begun }: Call = theCall()): boolean => begun.sleeps !== sleepCount();

/** How stored records name a caller; nothing for the user, and for the program unless it carries out a seat's plan. */
export function sourceOf({ by, plannedBy }: Pick<Call, "by" | "plannedBy"> = theCall()): string | undefined {
  if (by.kind === "ai") return by.client;
  if (by.kind === "program") return plannedBy;
  return by.kind === "seat" ? by.seat : undefined;
}

/** What the outside client calls itself for which the present work is done. */
export const clientName = ({ by }: Call = theCall()): string | undefined => (by.kind === "ai" ? by.name : undefined);

/** Tells one AI of the user from the others for good, as a session can't: "chat", or "mcp:Claude". */
export const lastingName = (by: Caller = theCall().by): string | undefined =>
  by.kind !== "ai" ? undefined : by.name ? `${by.client}:${by.name}` : by.client;

/** Whether this AI has written a record, by what `writer` gave it. One that names no outside AI may be any's. */
export const isOwn = (writtenBy: string, by: Caller = theCall().by): boolean =>
  by.kind === "ai" && (writtenBy === lastingName(by) || writtenBy === by.client);

/**
 * Tells one talk with an AI from all others, also from those with another of its name: what it was told there is known in no
 * other. A client that is started anew begins another, and so does each conversation in AI Chat.
 */
export function talkOf({ by, thread, press }: Pick<Call, "by" | "thread" | "press"> = theCall()): string | undefined {
  if (by.kind !== "ai") return undefined;
  return `${lastingName(by)} ${by.session ?? (press?.thread ?? thread)?.talk ?? ""}`;
}

/** The conversation in AI Chat that the present work is done for. */
export function chatTalk({ by, thread, press }: Pick<Call, "by" | "thread" | "press"> = theCall()): number | undefined {
  return by.kind === "ai" && by.client === "chat" ? (press?.thread ?? thread)?.talk : undefined;
}

/**
 * Tells what an AI does for one message of its user from what it does after the next. Always the same for an outside client,
 * whose user's words nobody sees here.
 */
export function turnOf({ thread, press }: Pick<Call, "thread" | "press"> = theCall()): number | undefined {
  const { asked, written } = press?.thread ?? thread ?? {};
  return asked ?? written?.();
}

/**
 * The caller that a stored name stands for, with what an outside client called itself. A name that is no longer used gets
 * the fewest rights: an outside AI's.
 */
export function callerNamed(source: string | null | undefined, client?: string | null): Caller {
  if (!source || source === "user") return OWNER;
  if (/^(team:\w+|watch):\d+$/.test(source)) return { kind: "seat", seat: source as SeatName };
  return { kind: "ai", client: uiSourceOf(source) ?? "mcp", ...(client && { name: client }) };
}

/** An AI, whatever it works at. */
export const isAi = ({ kind }: Caller): boolean => kind === "ai" || kind === "seat";
export const byAi = ({ by }: Call = theCall()): boolean => isAi(by);

/**
 * Whether an AI has filled in the call's fields itself: it leaves out what it doesn't mean to change. The window sends its forms
 * whole, also where an AI has pressed their button.
 */
export const isWrittenByAi = ({ by }: Call = theCall()): boolean => isAi(by) && !(by.kind === "ai" && by.click);

/** Starts something that outlives the present call, such as a server: each of its requests has a caller of its own. */
export const apart = <T>(work: () => T): T => calls.exit(work);

/** The name under which a record stores its writer. */
export const author = (): string => sourceOf() ?? "user";

/** The same, but with an outside AI's name: "mcp:Claude". */
export const writer = (): string => lastingName() ?? author();
