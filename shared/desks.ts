import type { ReportRole, TeamCase, TeamPlan, TeamRole } from "./team.ts";

type ShownAsStored = "id" | "symbol" | "request" | "status" | "outcome" | "summary" | "mode" | "simulated";

export interface TeamBoardCase extends Pick<TeamCase, ShownAsStored | "created_at" | "updated_at"> {
  turn: TeamRole | "app" | null;
  /** Its order has left, and what became of it is not known yet; it can't be sent again. */
  sending: boolean;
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
    "cases" | "executed" | "vetoed" | "closed" | "wins" | "vetoRight" | "vetoGraded" | "tokens" | "costUsd"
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

export interface WatchBoardData {
  account: string | null;
  watches: { id: number; name: string; enabled: boolean; [field: string]: unknown }[];
  [field: string]: unknown;
}
