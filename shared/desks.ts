import type { SizeHeld } from "./size-held.ts";
import type { ReportRole, TeamCase, TeamPlan, TeamRole } from "./team.ts";
import type {
  Rating,
  TicketAction,
  TicketOutcome,
  Watch,
  WatchAction,
  WatchFinding,
  WatchRound,
  WatchSizing,
  WatchTicket,
} from "./watch.ts";

type ShownAsStored = "id" | "symbol" | "request" | "status" | "outcome" | "summary" | "mode" | "simulated";

export interface TeamBoardCase extends Pick<TeamCase, ShownAsStored | "created_at" | "updated_at"> {
  turn: TeamRole | "app" | null;
  sent: boolean;
  /** Its order has left, and what became of it is not known yet; it can't be sent again. */
  sending: boolean;
  /** The AI that has taken it over, if that wasn't its user. */
  taken_by?: string;
  r: number | null;
  profit: number | null;
  /** Of a plan that has not been sent. */
  levels: Pick<TeamPlan, "side" | "entry_from" | "entry_to" | "sl" | "tps"> | null;
}

/** A session that holds its case's turn; times in ms. */
export interface LiveTeamSession {
  caseId: number;
  role: TeamRole;
  started: number;
  deadline: number;
  model: string;
}

type Counts<Name extends string> = Record<Name, number>;

/** The AI team's work on the active account. */
export interface TeamBoardData {
  account: string | null;
  real: boolean;
  /** The team may send real orders here. */
  sendAllowed: boolean;
  /** Newest first. */
  cases: TeamBoardCase[];
  live: LiveTeamSession[];
  /** The last 30 days, as for `roles`. */
  summary: { totalR: number | null } & Counts<
    | "cases"
    | "executed"
    | "vetoed"
    | "closed"
    | "takenOver"
    | "wins"
    | "vetoRight"
    | "vetoGraded"
    | "tokens"
    | "costUsd"
  >;
  /** A limit of 0 is none. */
  today: Counts<"cases" | "calls" | "maxCases" | "maxCalls">;
  roles: ({ role: ReportRole } & Counts<"cases" | "sessions" | "tokens" | "costUsd" | "right" | "partly" | "wrong">)[];
}

export interface TeamSessionLog {
  role: string;
  n: number;
  model: string | null;
  lines: { kind: "say" | "call" | "end"; text: string }[];
}

/** What came of a watch's latest entries. */
export type WatchTally = Counts<"won" | "lost" | "unfilled" | "net_r">;

export interface WatchBoardResult extends Pick<WatchTicket, "symbol" | "side"> {
  finding: number | null;
  at: string;
  order_type: WatchFinding["order_type"] | null;
  entry: number | null;
  outcome: TicketOutcome;
  rating: Rating | null;
}

export interface WatchBoardWatch extends Omit<Watch, "account" | "created_at"> {
  /** What a round costs on average, by model. */
  avg: Record<string, Counts<"rounds" | "tokens" | "cost_usd"> & Pick<WatchRound, "service">>;
  results: WatchBoardResult[];
  tally: WatchTally;
  rounds_per_week: number;
  /** `entries` counts towards its limit, also what it handed to the team; `sent` only the orders that came of it. */
  today: Counts<"asked" | "skipped" | "entries" | "sent" | "tokens" | "cost_usd">;
  /** Its tickets that are not closed. */
  open: number;
  /** One of these has no stop at the broker; without any, the next one would have none. */
  bare: boolean;
  /** Its orders that are being sent: the broker may still take them, whatever becomes of the watch. */
  sending: number;
  /** The cases that it handed to the team and that have an order or position, or one on its way. */
  team_holds: number;
  /** How many of the board's findings come from this watch and wait for the user. */
  waiting: number;
  running: boolean;
  /** Its AI can't work: the first round that failed for it, and the reason of the last. */
  stuck: { since: string; why: string } | null;
  /** Why its automatic orders wait for what its user has said of the size, here or for all desks. */
  size_held: SizeHeld | null;
  /** It has had a round, on whatever day. */
  tried: boolean;
}

type Levels = "entry" | "tp" | "void_beyond";

export interface WatchBoardFinding
  extends Omit<WatchFinding, Levels | "round_id" | "account" | "team_case" | "valid_minutes" | "declined_at">,
    Record<Levels, number | null> {
  watch: string;
  timeframe: Watch["config"]["timeframe"];
  open: boolean;
  /** Its order, or the rest of one that has filled in part, waits at the broker. */
  order_waits: boolean;
  /** Its order has become a position. */
  filled: boolean;
  /** Its watch's AI no longer moves the stop, since that was changed by somebody else. */
  leaves_stop: boolean;
  /** Nor the order that waits, nor does it cancel that: somebody else has moved it. */
  leaves_order: boolean;
  /** It waits for its user or for its price, and what its AI went by has been changed since. */
  old_rule: boolean;
  team:
    | (Pick<
        TeamBoardCase,
        "id" | "status" | "outcome" | "summary" | "simulated" | "mode" | "sending" | "profit" | "r"
      > & { currency: string })
    | null;
  outcome: TicketOutcome | null;
}

export interface WatchBoardAction
  extends Pick<WatchAction, "id" | "status" | "created_at">,
    Pick<TicketAction, "ticket" | "do"> {
  watch: string;
  text: string;
}

export type WatchBoardRound = Omit<WatchRound, "watch_id"> & { watch: string };

/** The watches of the active account; lists of what happened are newest first, and "today" is the WIB day. */
export interface WatchBoardData {
  account: string | null;
  max: number;
  /** Orders go to a real account. */
  real: boolean;
  /** No new order is sent there. */
  netting: boolean;
  dryRun: boolean;
  parallel: number;
  /** The hold of all scheduled rounds after a usage limit; in ms. */
  quota: { since: number; until: number } | null;
  /** What a new watch starts with. */
  sizing: WatchSizing;
  maxLot: number | null;
  watches: WatchBoardWatch[];
  findings: WatchBoardFinding[];
  actions: WatchBoardAction[];
  /** How many findings wait for the user, on each account where there are any. */
  waiting: Record<string, number>;
  /** Today's. */
  rounds: WatchBoardRound[];
  today: Counts<"rounds" | "tokens" | "cost_usd">;
}
