import type { Deed } from "./deed.ts";

/** 1 read, 2 analyse, 3 plan, 4 order, 5 guard. */
export type AiPhase = 1 | 2 | 3 | 4 | 5;

export const ORDERING: AiPhase = 4;

export interface AiRunStep {
  at: number;
  tool: string;
  phase: AiPhase;
  ok: boolean;
  what: string;
  more: string;
  /** For a sending tool that succeeded, maybe in part: sent to the broker, or only checked in DRY_RUN. */
  sent?: "live" | "dry";
  /** An order of this step, or one before that its AI hasn't looked for, left, and nobody knows what became of it. */
  unsure?: true;
  /** The AI has looked for that order since. */
  looked?: true;
  /**
   * Its refusal doesn't tell that no order was sent: its token was not open any more, and the user may have sent the order
   * from the slip, or the same order is still on its way, or the broker has taken a part of it.
   */
  spent?: true;
  /** What it changes of what lies at the broker already, or has prepared to; none for a new order. `isPart`: it closes a part of a position. */
  changes?: { deed: Deed; what: string; isPart?: true };
  /** The key of the account on which this step prepared, set or sent an order or set an alert, or was to. */
  account?: string;
  /** Of the order that this step prepared, or sent without an answer. */
  token?: string;
  /** It was refused until its AI has looked for one of these earlier orders, whose answer was lost: their tokens. */
  before?: string[];
  /** The id of the conditional order that this step set, while that waits. */
  waits?: number;
  /** The MT5 that keeps that order isn't connected: it may have been sent already. */
  unheard?: true;
}

/** One job of one AI, from its first step to its end. */
export interface AiRun {
  id: number;
  source: string;
  /** What an outside client calls itself: several may work at once. */
  client?: string;
  title: string;
  started: number;
  updated: number;
  phase: AiPhase;
  seen: [boolean, boolean, boolean, boolean, boolean];
  state: "running" | "ok" | "failed" | "unknown" | "done";
  /** How it ended. While it runs, how its latest step did if that was an order; else empty. */
  result: string;
  /** The key of the account on which that was done, or was to be. */
  account?: string;
  reason?: string;
  steps: AiRunStep[];
  /** How many of its earlier steps aren't among these any more: none that ordered something. */
  dropped?: number;
  /** The AI asked the user something and waits for the answer. */
  waiting?: true;
  ended?: number;
}
