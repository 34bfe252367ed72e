import { z } from "zod";
import type { Phrase } from "./i18n/t.ts";
import { isRecord } from "./is-record.ts";

/** The roles that AI sessions play. */
export const AI_ROLES = ["analyst", "challenger", "risk", "guard", "reviewer"] as const;
export type TeamRole = (typeof AI_ROLES)[number];

/** The executor is the program's own sending of the order. */
export const REPORT_ROLES = ["analyst", "challenger", "risk", "executor", "guard", "reviewer"] as const;
export type ReportRole = (typeof REPORT_ROLES)[number];

export const MAX_TEAM_REQUEST = 10_000;

/** "auto": the program sends the approved order. "advisor": its user does. */
export const teamMode = z.enum(["advisor", "auto"]);
export type TeamMode = z.infer<typeof teamMode>;

const status = z.enum([
  "new",
  "analysing",
  "challenging",
  "risk_review",
  "approved",
  "waiting_entry",
  "active",
  "reviewing",
  "done",
]);
export type TeamCaseStatus = z.infer<typeof status>;

const outcome = z.enum([
  "no_setup",
  "rejected",
  "simulated",
  "executed",
  "expired",
  "taken_over",
  "failed",
  "cancelled",
]);
export type TeamOutcome = z.infer<typeof outcome>;

/** How a case ended that left no position to tell of. */
export const CASE_ENDED = {
  rejected: "Ditolak risiko",
  no_setup: "Tidak ada setup",
  simulated: "Simulasi selesai",
  expired: "Harga tidak sampai",
  taken_over: "Anda ambil alih",
  failed: "Gagal",
  cancelled: "Dibatalkan",
} as const satisfies Record<Exclude<TeamOutcome, "executed">, Phrase>;

/** Only an order that was sent has waited for the price. */
export const endedPhrase = (outcome: keyof typeof CASE_ENDED, wasSent: boolean) =>
  outcome === "expired" && !wasSent ? "Order tidak dikirim" : CASE_ENDED[outcome];

/** Whose turn a status is. The guard has none: events wake it. */
export const TURN = {
  new: "app",
  analysing: "analyst",
  challenging: "challenger",
  risk_review: "risk",
  approved: "app",
  waiting_entry: null,
  active: null,
  reviewing: "reviewer",
  done: null,
} as const satisfies Record<TeamCaseStatus, TeamRole | "app" | null>;

/** How long one try of a turn may take. */
export const TURN_MINUTES: Record<TeamRole, number> = { analyst: 6, challenger: 3, risk: 3, guard: 3, reviewer: 4 };

export const level = z.enum(["low", "medium", "high"]);
export const grade = z.enum(["right", "partly", "wrong"]);

const plan = z.object({
  side: z.enum(["BUY", "SELL"]),
  order_type: z.enum(["market", "limit", "stop"]),
  entry_from: z.number(),
  entry_to: z.number(),
  sl: z.number(),
  /** Nearest first; each becomes a position of its own. */
  tps: z.array(z.number()),
  risk_percent: z.number(),
  timeframe: z.string().optional(),
  reasoning: z.string(),
  invalidation: z.string().optional(),
  confidence: level,
  /** How long an unfilled entry may wait. */
  valid_minutes: z.number(),
  /** Price distances. */
  breakeven_at: z.number().optional(),
  trail_distance: z.number().optional(),
});
export type TeamPlan = z.infer<typeof plan>;

/** A failed hard check forbids an approval; a soft one informs. */
const check = z.object({
  id: z.string(),
  ok: z.boolean(),
  hard: z.boolean(),
  /** What was found, for an AI. */
  value: z.string(),
  /** Of `value`: what its reader's words are made of. Older cases hold those words, and with them the check's name. */
  why: z.array(z.object({ code: z.string(), facts: z.custom<object>(isRecord) })).optional(),
  label: z.string().optional(),
});
export type RiskCheck = z.infer<typeof check>;

const lock = z.object({ hash: z.string(), lot: z.number(), approved_at: z.string(), expires_at: z.string() });
export type RiskLock = z.infer<typeof lock>;

export const decision = z.enum(["approve", "approve_reduced", "reject"]);

const risk = z.object({
  checks: z.array(check),
  /** Of all targets together. */
  lot: z.number().nullable(),
  decision: decision.nullable(),
  reason: z.string().nullable(),
  lock: lock.nullable(),
  /** The lot that was approved before the plan came back for another review. */
  approved_before: z.number().optional(),
  /** The largest lot that is surely within what the request says of the size. */
  asked_lot: z.number().optional(),
  /** Why the program leaves its order to its user, by what they have written. */
  left: z.string().optional(),
  /** What the largest risk buys that the program takes by itself. */
  most_lot: z.number().optional(),
  min_lot: z.number().optional(),
  lot_step: z.number().optional(),
  /** The limit of one order when the lot was worked out. */
  max_leg: z.number().optional(),
});

const execution = z.object({
  tickets: z.array(z.number()),
  /** What reached the broker. */
  lot: z.number(),
  price: z.number().nullable(),
  sent_at: z.string(),
  filled_at: z.string().nullable(),
  closed_at: z.string().nullable(),
  profit: z.number().nullable(),
  /** The result in multiples of the money at risk. */
  r: z.number().nullable(),
});
export type TeamExecution = z.infer<typeof execution>;

/** What the desk notes before it acts at the broker, so that after a kill it can tell its own doing from the user's. */
const hand = z.object({
  /** The order is on its way, or was, and nobody knows yet what became of it. */
  sending: z
    .object({
      at: z.string(),
      server_time: z.number(),
      /** How many orders may have left, and those that the broker is known to have taken. */
      expected: z.number(),
      taken: z.array(z.object({ ticket: z.number(), volume: z.number(), price: z.number().nullable() })),
    })
    .optional(),
  /** An automatic case whose order alone, by its size or its moment, waits for its user's press. */
  was_auto: z.boolean().optional(),
  tick_size: z.number().optional(),
  /** Others' orders and positions like the plan's, of which its user was told before any order left. */
  beside: z.array(z.number()).optional(),
  /** The positions that need no protection rule any more. */
  ruled: z.array(z.number()).optional(),
  /** How often in a row the broker has refused the rule that others still need, and when last (ms). */
  unruled: z.object({ tries: z.number(), at: z.number() }).optional(),
  /** The positions whose stop belongs where the rule, had it been there in time, would have put it; and what their user was told. */
  late: z.object({ tickets: z.array(z.number()), why: z.string() }).optional(),
  /** The orders that still need the plan's protection rule once they fill, though the case has ended: its user changed them. */
  owed: z.array(z.number()).optional(),
  /** The positions that the broker opened without their stop or their target. */
  unset: z.array(z.number()).optional(),
  /**
   * The stop and target that each order and position had when it was last seen, by ticket. Until then they were the team's.
   * Orders alone have an end, 0 for none.
   */
  seen: z.record(z.string(), z.object({ sl: z.number(), tp: z.number(), end: z.number().optional() })).optional(),
  /** The stops that the guard asked for. */
  stops: z.array(z.number()).optional(),
  /** What the guard wants of a position, until it is known what came of it; without a stop it is to close. */
  guarding: z.object({ ticket: z.number(), sl: z.number().optional(), reason: z.string() }).optional(),
  /** The price has been back past the entry since the guard was asked about the stop: if it returns, ask again. */
  recovered: z.boolean().optional(),
  /** The lots that still wait for their price while others are open. */
  waiting: z.number().optional(),
  /** The lots that were open when last seen; once all have closed, those that had filled. */
  opened: z.number().optional(),
  /** The waiting orders are being cancelled; how the case ends when none of them has filled. */
  withdrawing: z
    .object({ outcome: z.enum(["cancelled", "expired"]), why: z.string(), by: z.enum(["app", "user"]) })
    .optional(),
  /** How often the broker has refused to cancel them, and when last (ms). */
  uncancelled: z.object({ tries: z.number(), at: z.number() }).optional(),
  /** The AI that has taken the case over (as `senderText` knows it), if that wasn't its user. */
  taken_by: z.string().optional(),
  /** The conversation in AI Chat that has opened the case. */
  talk: z.number().optional(),
});
export type DeskHand = z.infer<typeof hand>;

const review = z.object({
  summary: z.string(),
  lesson: z.string().nullable(),
  grades: z.array(z.object({ role: z.enum(REPORT_ROLES), grade, why: z.string() })),
});
export type TeamReview = z.infer<typeof review>;

const usage = z.object({
  calls: z.number(),
  tokens: z.number(),
  sessions: z.number(),
  cost_usd: z.number().optional(),
  /** Who answered the role's latest session, if not Claude. */
  service: z.string().optional(),
});
export type TeamUsage = z.infer<typeof usage>;

export const teamCaseSchema = z.object({
  id: z.number(),
  account: z.string(),
  symbol: z.string(),
  request: z.string(),
  mode: teamMode.catch("auto"),
  challenger: z.boolean(),
  simulated: z.boolean(),
  status,
  /** May be set while the reviewer still works. */
  outcome: outcome.nullable(),
  /** How it ended. While it runs: what isn't as it should be. */
  summary: z.string().nullable(),
  trigger: z.string(),
  plan: plan.nullable(),
  challenge: z.object({ severity: level, objections: z.array(z.string()) }).nullable(),
  risk,
  execution: execution.nullable(),
  hand,
  review: review.nullable(),
  deadline: z.string().nullable(),
  attempts: z.number(),
  usage: z.partialRecord(z.enum(REPORT_ROLES), usage),
  created_at: z.string(),
  updated_at: z.string(),
});
export type TeamCase = z.infer<typeof teamCaseSchema>;

/** How much of its order still waits for its price beside the position that is open. */
export const lotWaiting = ({ status, hand }: TeamCase): number | undefined =>
  status === "active" ? hand.waiting : undefined;

export type TeamNoteKind =
  | "opened"
  | "notice"
  | "no_setup"
  | "plan"
  | "challenge"
  | "no_challenge"
  | "trimmed"
  | "veto"
  | "approved"
  | "re_review"
  | "simulated"
  | "order_placed"
  | "filled"
  | "closed"
  | "guard"
  | "guard_event"
  | "guard_skip"
  | "review"
  | "no_review"
  | "failed"
  | "cancelled"
  | "taken_over"
  | "expired";

/** How a position was closed, or a part of it. */
export const positionCloser = z.object({
  ticket: z.int(),
  /** As MT5 gives it: "SL", "CLIENT" and others. */
  reason: z.string(),
  /** Of a position that has closed in parts, what went so. */
  lot: z.number().optional(),
  /** It was closed from here. */
  own: z.boolean().optional(),
  /** The AI that had prepared that (`lastingName`, or its seat). */
  ai: z.string().optional(),
  /** Its user closed it by a press in the window, and no AI had prepared that. */
  by_user: z.boolean().optional(),
});
export type PositionCloser = z.infer<typeof positionCloser>;

export interface TeamNote {
  id: number;
  case_id: number;
  role: TeamRole | "app" | "user";
  kind: TeamNoteKind;
  text: string;
  data: Record<string, unknown> | null;
  at: string;
}
