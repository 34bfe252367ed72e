import { AsyncLocalStorage } from "node:async_hooks";
import { type UiSource, uiSourceOf } from "../../shared/settings.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { sleepCount } from "../steady-clock.ts";
import type { AccountScope } from "../store/db.ts";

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
   * apart. `click` says that it acts through a control of the window, and which kind of permission the user has given for
   * that one, if any.
   */
  | {
      readonly kind: "ai";
      readonly client: UiSource;
      readonly session?: string;
      readonly click?: { readonly granted?: string };
    }
  /** An AI at work for one of the desks, or the desk carrying out what that AI planned. */
  | { readonly kind: "seat"; readonly seat: SeatName };

export const OWNER: Caller = { kind: "owner" };
export const PROGRAM: Caller = { kind: "program" };

/** What lasts from one call of a client to its next. */
export interface Thread {
  /** The account that the client has in mind: the one that it named last, or was told that it works on. */
  account?: TradingAccount;
  /** The account of the scheduled task that the client works for now. */
  readonly task?: () => string | undefined;
}

/**
 * What is being done, by whom, on which account and since when. It follows the work through every asynchronous step, so
 * no room hands it on. What is asked of an account outside of any call fails: nobody's work is never taken for the user's.
 */
export interface Call {
  readonly by: Caller;
  /** The account that the work is about. It stays the same one, whichever account becomes the active one meanwhile. */
  readonly account?: TradingAccount;
  /** How things stood when the work began. An order that was asked for then doesn't go out under other conditions. */
  readonly begun: {
    /** How often the computer had slept. */
    readonly sleeps: number;
    /** Of the account's gate. */
    readonly mode?: ExecutionMode;
    readonly era?: number;
  };
  /** Somebody set it up beforehand, such as an order with a condition: nobody has to be at the computer now. */
  readonly arranged?: true;
  /** Tells that the caller wants no more of it. */
  readonly signal?: AbortSignal;
  /** "bulk" is one of many requests, which wait for each other, so that a long scan never delays an order. */
  readonly lane?: "bulk";
  /** What the user has asked in the window, word for word, when an AI's answer to that is at work. */
  readonly question?: string;
  /** Of a client that asks again and again, and may leave out the account. */
  readonly thread?: Thread;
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
  account && { mode: account.guard.mode, era: account.guard.era };

/** Begins a call of its own, whatever call set it off. */
export function begin<T>(
  by: Caller,
  work: () => T,
  also: Pick<Call, "account" | "arranged" | "signal" | "question" | "thread"> = {},
): T {
  return calls.run({ by, ...also, begun: { sleeps: sleepCount(), ...stateOf(also.account) } }, work);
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
 * Goes on with the present work in another's name, such as a desk that carries out what an AI planned. It began when it
 * began, so a sleep of the computer or a change of the mode since then still counts.
 */
export const inNameOf = <T>(by: Caller, work: () => T): T => {
  const { account, begun } = theCall();
  return calls.run({ by, account, begun }, work);
};

/** Carries out what this caller has set up beforehand. */
export const arrangedBy = <T>(by: Caller, work: () => T): T =>
  inNameOf(by, () => calls.run({ ...theCall(), arranged: true }, work));

/** Goes on with the present call in another way. */
export const going = <T>(how: Pick<Call, "signal" | "lane" | "atEnd">, work: () => T): T =>
  calls.run({ ...theCall(), ...how }, work);

/** The call that the present work belongs to. */
export function theCall(): Call {
  const call = calls.getStore();
  if (!call) throw new NoCallError();
  return call;
}

/** One of many requests for prices: an order passes them. */
export const inBulkLane = <T>(work: () => T): T => going({ lane: "bulk" }, work);

/** For what is also done outside of calls, and is the same for every caller. */
export const callIfAny = (): Call | undefined => calls.getStore();

/** The account that a store's operation is about when none is named. */
export const accountScope: AccountScope = () => theCall().account?.key || undefined;

/** Whether the computer has slept since the work began. */
export const sleptSince = ({ begun }: Call = theCall()): boolean => begun.sleeps !== sleepCount();

/** How stored records name a caller; nothing for the user and the program. */
export function sourceOf({ by }: Call = theCall()): string | undefined {
  if (by.kind === "ai") return by.client;
  return by.kind === "seat" ? by.seat : undefined;
}

/** Whom a stored name stands for. One that nobody has now is given the fewest rights, those of an outside AI. */
export function callerNamed(source: string | null | undefined): Caller {
  if (!source || source === "user") return OWNER;
  if (/^(team:\w+|watch):\d+$/.test(source)) return { kind: "seat", seat: source as SeatName };
  return { kind: "ai", client: uiSourceOf(source) ?? "mcp" };
}

/** An AI, whatever it works at. */
export const isAi = ({ kind }: Caller): boolean => kind === "ai" || kind === "seat";
export const byAi = ({ by }: Call = theCall()): boolean => isAi(by);

/** Starts what outlives the present call, such as a door that listens: whatever comes through it has a caller of its own. */
export const apart = <T>(work: () => T): T => calls.exit(work);

/** Who a record says has written it. */
export const author = (): string => sourceOf() ?? "user";
