import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderFate, Problem } from "../../shared/result.ts";
import type { Timeframe } from "../../shared/timeframes.ts";
import type { EaAlert, EaCondEntry, EaCondParams, Side } from "../bridge/records.ts";
import type { Schedule } from "./schedule-record.ts";

export const CONDITION_TYPES = ["price_above", "price_below", "close_above", "close_below"] as const;
export type ConditionType = (typeof CONDITION_TYPES)[number];

/** The repeat words of tasks from before there were schedules; they still sum a schedule up. */
export const TASK_REPEATS = ["once", "daily", "weekdays"] as const;
export type TaskRepeat = (typeof TASK_REPEATS)[number];

/** Of what was cancelled. */
interface Cancelled {
  /** Who did it, and what an outside AI calls itself; an earlier version named only AIs. */
  ended_by?: string;
  ended_client?: string;
}

/** An order that is sent once, when its condition comes true. */
export interface ConditionalOrder extends Partial<Problem>, Cancelled {
  symbol: string;
  /** Only the close conditions have a timeframe. */
  condition: { type: ConditionType; level: number; timeframe?: Timeframe };
  order: {
    symbol: string;
    side: Side;
    type: "market" | "limit" | "stop";
    price?: number;
    volume: number;
    sl?: number;
    tp?: number;
    comment: string;
  };
  /** Close conditions: only a candle that opens later than this one (broker's clock) can trigger it; else 0. */
  after_bar: number;
  note?: string;
  /** Until when it takes in what its user wishes, if not until it was set: it was put back, or they want it all the same. */
  known_since?: string;
  /** What its user has written against it in a conversation since it was set; gone once they want it all the same. */
  against?: string;
  /** The tickets of orders like it that nobody accounts for, and that were there before it was set. */
  before?: number[];
  /** At the stop, in the account's currency; an earlier version didn't note it. */
  loss_if_sl?: { amount: number; currency: string };
  /** The price stands past the level, and a candle has yet to close there: `loss_if_sl` follows the price. */
  level_passed?: boolean;
  /** Absent while this program watches the condition itself. */
  runner?: "ea";
  /** The expert that was last known to keep it. Without a `runner`, a newer version of it may have it still. */
  ea_expert?: string;
  /** What the expert was sent, once it has taken the order. */
  ea_params?: EaCondParams;
  /** Whether the expert would really send it, by the mode and the pause that it was last told. */
  ea_sends?: boolean;
  /** The limits by which it was last told to send it. */
  ea_limits?: string;
  /** What would refuse it now, while it waits. */
  blocked?: readonly Reason[];
  triggered_at?: string;
  /** `triggered_at` is when it was filled: nobody knows since when it had waited at the broker. */
  is_fill?: true;
  /** The account on which the expert was done with it, where MT5 was logged in to another one than the order's own. */
  done_on?: string;
  /** When it was given up, with or without its condition having come true. */
  ended_at?: string;
  /** The broker's time before this program sent the order; stays until it is known what became of it. */
  left_after?: number;
  result?: unknown;
  /** Set beside `error`, since a row that says "failed" may stand for an order that exists. */
  fate?: Exclude<OrderFate, "sent">;
}

/** What an expert told of the conditional orders that were taken out of it. */
export interface RemovedConditionals {
  account: string;
  orders: readonly Pick<EaCondEntry, "id" | "symbol" | "level">[];
}

/** How a task's last run went that ended with the program, or with its AI, before it was known to be done. */
export const CUT_SHORT = "stopped: ZUV or its AI ended before it was known to be done";

/** How a task's run went whose time came while trading by AI was paused. */
export const SKIPPED_IN_PAUSE = "skipped: trading by AI is paused";

/** A prompt, a routine or a team case that is started at its time. */
export interface ScheduledTask extends Cancelled {
  prompt: string;
  /** What its user had written to AI Chat when that made the task, in words of its own. */
  words?: string;
  /** The conversation in AI Chat that has made it. */
  talk?: number;
  repeat: TaskRepeat;
  at_wib?: string | null;
  runs: number;
  schedule?: Schedule;
  routine?: string;
  /** The routine whose last step handed on this prompt. */
  from_routine?: string;
  team?: TeamRequest;
  /** The next run was asked for at once. */
  forced?: boolean;
  /** Who asked for it: the run then has their rights, not its maker's. */
  forced_by?: string;
  /** What that one calls itself, if it is an outside client. */
  forced_client?: string;
  /** When it would have run. If it then doesn't run at once after all, it still will at that time. */
  planned?: string;
  /** The AI that has paused it, and what that one calls itself; none where its user did. */
  paused_by?: string;
  paused_client?: string;
  /** Its user has neither: the program has paused it over what was written in AI Chat. */
  paused_over_words?: true;
  /** Who has given it another schedule since it was made, and what that one calls itself. */
  timed_by?: string;
  timed_client?: string;
  /** What its user had just written to AI Chat, where that did. */
  timed_words?: string;
  /** The user was told that no AI is there for the current run. */
  warned?: boolean;
  /** The time of the newest run that the program was there for, begun or not. */
  met?: string;
  /** The run that was started last, until it has ended. Before `begun` nothing was done for it. */
  run?: { due: string; begun?: boolean };
  /** The time of a run that the program's end has cut before it had begun. It is made again, once. */
  again?: string;
  last_run?: string;
  /** How many orders had gone out for its last run when that was cut short. */
  cut_sent?: number;
  /** When its last run that was missed or skipped was given up. */
  left_out_at?: string;
  last_result?: string;
  /** Why that run was left out or broken off, where more is known than the result's first words. */
  last_why?: readonly Reason[];
  /** What its last run's AI was refused, left to a slip or only prepared, and not done since: told in its user's words. */
  refused?: readonly string[];
  /** How the last run of each of the latest days went, by the day in WIB. */
  days?: Record<string, string>;
  /** The team case that it opened last. */
  case?: number;
  /** When it was cancelled. */
  ended_at?: string;
  /** Its user has put it back as it was before an AI had changed or cancelled it. */
  put_back?: true;
}

/** The first and the last of the runs that a task has missed before its newest. */
export interface MissedRuns {
  from: string;
  to: string;
}

export interface TeamRequest {
  symbol: string;
  request: string;
  mode?: "auto" | "advisor";
  challenger?: boolean;
  simulated?: boolean;
}

/** A chart drawing that removes itself. */
interface Highlight {
  drawing: number;
}

/** An alert of an expert, with the AI that has set it while it waits. */
export interface MadeAlert extends EaAlert {
  by?: string;
}

export interface DeletedAlert extends MadeAlert {
  /** The AI has changed it into this one: whoever has changed or deleted that since doesn't want it back. */
  became?: MadeAlert;
}

/** What an AI did to an expert's alerts, and its user has asked to put back. */
export interface AlertsBack {
  /** These go. */
  set: readonly MadeAlert[];
  /** These are set again. */
  deleted: readonly DeletedAlert[];
}

export interface AutomationData {
  conditional: ConditionalOrder;
  task: ScheduledTask;
  highlight: Highlight;
  alerts_back: AlertsBack;
}
export type AutomationKind = keyof AutomationData;

export interface AutomationOf<K extends AutomationKind> {
  id: number;
  kind: K;
  account: string | null;
  /** "pending" at first; the runners set all later ones. */
  status: string;
  data: AutomationData[K];
  /** The call source of its maker, or "user". */
  created_by: string;
  /** What its maker calls itself, if that is an outside client. */
  client?: string;
  /** Who made it at first, where another has changed it since and counts as its maker. */
  made_by?: string;
  created_at: string;
  /** The end of a conditional order's validity, a task's next run, a highlight's removal. */
  due_at: string;
}
export type AutomationRow = { [K in AutomationKind]: AutomationOf<K> }[AutomationKind];
