import type { RequestHandlerExtra } from "@modelcontextprotocol/sdk/shared/protocol.js";
import type { ServerNotification, ServerRequest } from "@modelcontextprotocol/sdk/types.js";
import type { z } from "zod";
import type { Held } from "../../shared/no-order.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { UiPermissionKind } from "../../shared/settings.ts";
import type { Schedule } from "../automation/schedule-record.ts";
import type { Need } from "../call/may.ts";
import type { Runtime } from "../runtime.ts";
import type { Pictured } from "./result.ts";

/** The call itself: `signal` tells that its caller gave up, `sendNotification` reports progress. */
export type ToolExtra = RequestHandlerExtra<ServerRequest, ServerNotification>;

/** The user's data that an AI's write can be taken back from. */
export type UndoPart = "drawings" | "watchlists" | "alerts" | "journal" | "scripts" | "routines" | "tasks" | "watches";

/** Work that a call leaves to others, and that may end in orders. Its user reads all of this before they say yes. */
export interface LeftWork {
  /** A prompt for the AI in the terminal, or a case for the team, whose orders the program sends by itself. */
  for: "terminal" | "team";
  prompt: string;
  /** None for work that begins at once. */
  schedule?: Schedule;
  /** The key of the account that it is for, where that isn't the call's. */
  account?: string;
  /** The routine that has the prompt: what waits of that one follows it. */
  routine?: string;
  /** It is paused, and the call doesn't resume it. */
  staysPaused?: boolean;
  /** For which words the AI in the terminal will send no new order for it by itself. */
  held?: Held;
}

/** Work that still waits, and that a call takes away or changes. Its user reads it before they say yes. */
export interface EndedWork {
  /** Whoever has set it up, as `writer` names them. */
  by: string;
  prompt: string;
  /** What its user has decided of it, where the call would undo that: they have paused it, or put it back after an AI. */
  decided?: "paused" | "put_back";
  /** The key of its account, where it has one. */
  account?: string;
}

/** What a call is about, as its user reads it before they say yes. */
export interface Subject {
  prompt: string;
  /** How many things it changes or takes away, if not one. */
  count?: number;
  /** What the call would overwrite, where the prompt leaves that out. */
  exactly?: string;
  /** The key of the account that has them, where that isn't the call's. */
  account?: string;
}

/** What an order costs that an AI wants to send, as its user reads it before they say yes. */
export interface OrderCost {
  /** What the market stood at by then: one that opens there is held to it. */
  price: number;
  /** Where it opens. */
  entry: number;
  lots: number;
  why: readonly Reason[];
}

/** What one account answered, when all were asked. */
export interface AccountRow<Answer = unknown> {
  account: string;
  label: string;
  demo: boolean;
  result?: Answer;
  error?: string;
}

/**
 * What a tool may do. Every list of rights is derived from this (rights.ts), so no tool can be forgotten in one.
 *
 * `accounts`: with "one" the tool gains the input `account`, passes the gate and runs in that account's context; with
 * "all" it also answers for every connected account at once; with "none" it has no such input and passes no gate.
 *
 * `unasked`: when an AI program in the terminal calls the tool without first asking its user; "auto-orders" is only
 * while that AI may send orders by itself.
 */
type Rights<Answer, Input> = { unasked: "always" | "auto-orders" | "never" } & (
  | { does: "reads"; accounts: "none" | "one" }
  | {
      does: "reads";
      accounts: "all";
      /** What the answer for all accounts says about them together. */
      total?(rows: AccountRow<Answer>[]): object;
      /** For its user alone: what lies on this computer of accounts that aren't connected, or left the list. */
      away?(input: Input, rt: Runtime): AccountRow<Answer>[];
    }
  | {
      /** Changes data, files or the window; nothing at the broker that costs money. */
      does: "writes";
      accounts: "none" | "one";
      /** Which of the user's permissions an AI needs for it. */
      permission: UiPermissionKind | "none";
      /** The permission can forbid it but never has the user asked: an AI that looks after a trade can't wait. */
      neverAsks?: true;
      undo: UndoPart | "none";
      /** Decides over money or over a desk, as previews and orders do: an AI's click on it shows among its steps. */
      decides?: true;
      /**
       * Whether a call with this input changes nothing that belongs to the account on which it runs: only what the user
       * looks at, a new file, what all accounts share, or what its id finds on any. All other writes are refused to an AI
       * that may mean another account.
       */
      sparesAccount?(input: Input, rt: Runtime): boolean;
    }
  | {
      /** A preview answers a token; what sends reaches the broker without a further question, and no chat gets it. */
      does: "previews" | "sends";
      accounts: "one";
      /** Makes a new order, which a locked window may hold back; closing and protecting are never held. */
      opensRisk: boolean;
      unasked: "auto-orders" | "never";
    }
  | { does: "sends"; accounts: "none"; opensRisk: false; unasked: "auto-orders" | "never" }
);

type Shape = Record<string, z.ZodType>;

type ToolRecord<Name, Input extends Shape, Answer> = Rights<NoInfer<Answer>, NoInfer<z.output<z.ZodObject<Input>>>> & {
  name: Name;
  title: string;
  /** AI callers steer by these words. */
  description: string;
  /** Set for what only the user may decide: why everybody else is refused. */
  onlyUser?: Reason;
  /** What a call of it leaves to others, whether it makes that work, or only sets another time for it. */
  leaves?(input: z.output<z.ZodObject<Input>>, rt: Runtime): LeftWork | undefined;
  /** What a call of it takes away or changes, if that still waits. */
  ends?(input: z.output<z.ZodObject<Input>>, rt: Runtime): EndedWork | undefined;
  /** What an AI needs in place of `permission`, where that hangs on whose records this input changes. */
  needs?(input: z.output<z.ZodObject<Input>>, rt: Runtime): Need[] | Promise<Need[]>;
  /** Of data that its arguments don't name to a reader. Asked only when the user is, and again after their yes: it is void if this has changed. */
  about?(input: z.output<z.ZodObject<Input>>, rt: Runtime): Subject | undefined | Promise<Subject | undefined>;
  /**
   * The symbol of what a call of it opens without a preview that could be made instead. If its user has just declined something
   * like it to this AI, they are asked whether it may, and so they are for whatever it `leaves` to others.
   */
  opensUnseen?(input: z.output<z.ZodObject<Input>>, rt: Runtime): string | Promise<string>;
  /** Of what it `opensUnseen`. Asked only when its user is. */
  costs?(input: z.output<z.ZodObject<Input>>, rt: Runtime): Promise<OrderCost>;
  /** Also offered to a model that is weak with many tools. */
  essential?: true;
  /** Takes something away for good, or may have orders sent later: clients should ask their user about it. */
  grave?: true;
  /** Orders may leave its account because of it: by a desk, a later prompt or a pressed control. */
  leadsToOrders?: true;
  /** It only reads, but on another account than the one that was meant it would leave out what somebody counts on. */
  warns?: true;
  /** Also goes on while no account is active. It is then about all of them, or about the one that its input tells. */
  whileNoneActive?: true;
  /** Why an AI that names no account may mean another one than `account`, by what it asks for. */
  meansAnother?(input: z.output<z.ZodObject<Input>>, account: string, rt: Runtime): Reason | undefined;
  /** The account of the task or alert that its id finds, whichever one is active: an AI that names another means another one. */
  foundOn?(input: z.output<z.ZodObject<Input>>, rt: Runtime): string | undefined | Promise<string | undefined>;
  /** Tells how things stand at the broker, or counts on it: an AI is told when MT5 has lost it, and all of this is old. */
  live?: true;
  /** Tells what its one account holds or what became of that, so an AI reads which account it is, and its units. */
  ofHoldings?: true;
  /** Called again with the same input it changes nothing more. */
  repeatable?: true;
  /** What an AI reads in place of the answer, whose form the window relies on. */
  forAi?(answer: unknown, rt: Runtime, input: Record<string, unknown>): unknown;
  /** When the program's own call of it counts as hung, if not after the usual time. */
  limitMs?: number;
  input?: Input;
  /** Runs on checked input and answers plain data. What it throws is its refusal: the caller gets the message. */
  run(
    input: z.output<z.ZodObject<Input>>,
    rt: Runtime,
    call: ToolExtra,
  ): Answer | Pictured<Answer> | Promise<Answer | Pictured<Answer>>;
};

/** Any tool, as those see it who serve them all. */
export type AnyTool = ToolRecord<string, Shape, unknown>;

/** A value as it arrives through JSON. */
type Json<T> = T extends Date ? string : T extends object ? { [Key in keyof T]: Json<T[Key]> } : T;

type ArgsOf<Input extends Shape, Accounts> = Json<
  z.input<z.ZodObject<Accounts extends "none" ? Input : Input & { account: z.ZodOptional<z.ZodString> }>>
>;

/** A tool with what its callers know of it. `types` is for the compiler alone, and never holds a value. */
type Tool<Name, Does, Accounts, Args, Answer> = AnyTool & {
  types?: { name: Name; does: Does; accounts: Accounts; args: Args; answer: Answer };
};

export function defineTool<
  const Name extends string,
  Does extends AnyTool["does"],
  Accounts extends AnyTool["accounts"],
  Answer,
  Input extends Shape = Record<never, never>,
>(
  tool: ToolRecord<Name, Input, Answer> & { does: Does; accounts: Accounts },
): Tool<Name, Does, Accounts, ArgsOf<Input, Accounts>, Json<Answer>> {
  return tool;
}
