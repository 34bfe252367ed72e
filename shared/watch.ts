/** The records of the watches. Times are ISO texts in UTC, which the store compares as they are. */
import { z } from "zod";
import { wantsNoOrder } from "./no-order.ts";
import { watchSchedule } from "./watch-schedule.ts";

export const MAX_WATCHES = 50;
/** Also the most findings of one round. */
export const MAX_WATCH_SYMBOLS = 10;
export const MIN_EVERY_MIN = 5;
export const MAX_WATCH_NAME = 60;
export const MAX_WATCH_BRIEF = 10_000;
export const MAX_CORRECTIONS = 10;
/** Also of a rating's note. */
export const MAX_CORRECTION_CHARS = 300;
export const WATCH_TIMEFRAMES = ["M1", "M5", "M15", "M30", "H1", "H4", "D1"] as const;
export const WATCH_ENTRIES = ["auto", "ask", "team"] as const;

const symbol = z.string().min(1).max(40);
const price = z.number().positive();

const watchSizing = z.discriminatedUnion("mode", [
  z.strictObject({ mode: z.literal("risk"), percent: z.number().min(0.01).max(99) }),
  z.strictObject({ mode: z.literal("lot"), lot: z.number().positive().max(100) }),
]);
export type WatchSizing = z.infer<typeof watchSizing>;

export const watchConfig = z.strictObject({
  symbols: z.array(symbol).min(1).max(MAX_WATCH_SYMBOLS),
  timeframe: z.enum(WATCH_TIMEFRAMES),
  every_min: z.int().min(MIN_EVERY_MIN).max(1440),
  schedule: watchSchedule,
  brief: z.string().min(5).max(MAX_WATCH_BRIEF),
  entry: z.enum(WATCH_ENTRIES).default("auto"),
  max_entries_day: z.int().min(1).max(10_000).nullable().default(null),
  /** The AI may look after the tickets that this watch opened. */
  manage: z.boolean().default(true),
  skip_quiet: z.boolean().default(false),
  skip_closed: z.boolean().default(false),
  model: z.string().min(1).max(60).default("haiku"),
  sizing: watchSizing.default({ mode: "lot", lot: 0.01 }),
  /** "manual": orders leave without stop and target, and the user closes them. */
  exits: z.enum(["ai", "manual"]).default("ai"),
});
export type WatchConfig = z.infer<typeof watchConfig>;

export interface Watch {
  id: number;
  account: string | null;
  name: string;
  config: WatchConfig;
  enabled: boolean;
  created_by: string;
  created_at: string;
  updated_at: string;
  next_at: string | null;
  /** The AI's note for its next round. */
  note: string | null;
  note_at: string | null;
  corrections: string[];
  tell_results: boolean;
  /** The settings as its user last saved them or switched them on; none where an AI made it and they never did. */
  agreed: WatchConfig | null;
}

/** All that its user has told its AI. */
export const wordsTo = ({ config, corrections }: Pick<Watch, "config" | "corrections">): string[] => [
  config.brief,
  ...corrections,
];

/** What becomes of its findings: while a correction wants no order, none is sent without its user's yes. */
export const entryNow = ({ config, corrections }: Pick<Watch, "config" | "corrections">): WatchConfig["entry"] =>
  config.entry === "auto" && corrections.some(wantsNoOrder) ? "ask" : config.entry;

/** Whether its AI may change what it has opened. */
export const looksAfter = ({ enabled, config }: Watch): boolean => enabled && config.manage && config.exits === "ai";

/** Tokens, and the number of tool calls. */
export const roundUsage = z.object({
  input: z.number(),
  output: z.number(),
  cache_write: z.number(),
  cache_read: z.number(),
  tools: z.number(),
});
export type RoundUsage = z.infer<typeof roundUsage>;

export interface WatchRound {
  id: number;
  watch_id: number;
  at: string;
  status: "running" | "done" | "failed" | "skipped";
  /** The AI's summary, or why there is none. */
  summary: string;
  findings: number;
  actions: number;
  model: string | null;
  tokens: number;
  cost_usd: number;
  ms: number;
  usage: RoundUsage | null;
  /** Who answered, if not Claude. */
  service: string | null;
  /** The numbers of the corrections that it followed. */
  used: number[];
}

export const finding = z.strictObject({
  symbol,
  side: z.enum(["buy", "sell"]),
  order_type: z.enum(["market", "limit", "stop"]),
  entry: price.optional(),
  sl: price,
  tp: price.optional(),
  reason: z.string().min(5).max(600),
  valid_minutes: z.int().min(1).max(1440),
  void_beyond: price.optional(),
  /** Why its user is to be asked before its order, as its AI has read it out of their words. */
  ask_first: z.string().max(300).optional(),
});
export type Finding = z.infer<typeof finding>;

/** "sending" lasts until it is known what the broker did; if that takes a while, `status_note` says why. */
export type FindingStatus =
  "new" | "waiting" | "sending" | "sent" | "dry_run" | "refused" | "skipped" | "expired" | "handed" | "not_handed";

/** How a lot was worked out. */
export const findingSize = z.object({
  entry: z.number(),
  /** The lot that the rule asked for. */
  wanted: z.number(),
  cut: z.enum(["lot_limit", "money_limit", "min_lot"]).nullable(),
  limit: z.number().nullable(),
  risk_money: z.number(),
  risk_pct: z.number(),
  currency: z.string(),
});
export type FindingSize = z.infer<typeof findingSize>;

export type Rating = "good" | "bad";

export interface WatchFinding extends Finding {
  id: number;
  watch_id: number;
  round_id: number;
  account: string | null;
  status: FindingStatus;
  status_note: string | null;
  ticket: number | null;
  lot: number | null;
  team_case: number | null;
  rating: Rating | null;
  rating_note: string | null;
  size: FindingSize | null;
  created_at: string;
  valid_until: string;
  /** When its user said no to it: passed on it, cancelled its order or its team case, or closed its position by hand. */
  declined_at: string | null;
  /** Why it waits for its user, though its watch enters by itself; in their words. */
  asks_first: string | null;
}

const onTicket = { ticket: z.int().positive(), reason: z.string().min(5).max(400) };
const level = price.optional();

export const watchAction = z.discriminatedUnion("do", [
  z.strictObject({ do: z.literal("move_sl"), ...onTicket, sl: price }),
  z.strictObject({ do: z.literal("close"), ...onTicket }),
  z.strictObject({ do: z.literal("modify_order"), ...onTicket, price: level, sl: level, tp: level }),
  z.strictObject({ do: z.literal("cancel_order"), ...onTicket }),
]);
export type TicketAction = z.infer<typeof watchAction>;

export interface WatchAction {
  id: number;
  watch_id: number;
  round_id: number;
  action: TicketAction;
  /** "unknown": it may have left, and the broker could not be asked what came of it. */
  status: "new" | "done" | "dry_run" | "refused" | "unknown";
  status_note: string | null;
  created_at: string;
}

export const ticketOutcome = z.object({
  kind: z.enum(["not_filled", "sl", "tp", "closed"]),
  filled_at: z.string().nullable(),
  closed_at: z.string(),
  entry: z.number().nullable(),
  exit: z.number().nullable(),
  /** With swaps, commissions and fees. */
  profit: z.number().nullable(),
  currency: z.string().nullable(),
  /** The lots that were filled, which may be less than was ordered; earlier versions didn't note them. */
  lot: z.number().optional(),
  /** The profit in units of the money that it started with at risk. */
  r: z.number().nullable(),
  /** That money. Earlier versions didn't note it, and counted R by the price alone. */
  risk_money: z.number().optional(),
  /** Its user closed it, here or in MT5. */
  by_user: z.boolean().optional(),
});
export type TicketOutcome = z.infer<typeof ticketOutcome>;

/** How the broker last showed an order, or the position that it has become; a level of 0 is none. */
export const ticketLevels = z.object({
  filled: z.boolean(),
  price: z.number(),
  sl: z.number(),
  tp: z.number(),
  /** The lots that are left; earlier versions didn't note them. */
  volume: z.number().optional(),
  /** Of an order that filled in part: the lots that it has opened, and those that still wait. */
  part: z.number().optional(),
  waits: z.number().optional(),
  /** The end that its order had when it was first seen, in the broker's time; 0 for none. */
  end: z.number().optional(),
  /** The stop that its order had while it last waited. */
  start: z.number().optional(),
});
export type TicketLevels = z.infer<typeof ticketLevels>;
/** What its watch has set of a ticket, and anybody else may change. */
export type TicketLevel = "price" | "sl" | "tp";

export interface WatchTicket {
  watch_id: number;
  account: string | null;
  ticket: number;
  finding_id: number | null;
  symbol: string;
  side: Finding["side"];
  /** The stop that the position starts with. */
  first_sl: number;
  /** Where its watch has put the stop, 0 for none; null once it was changed by anybody else, who keeps it from then on. */
  own_sl: number | null;
  /** The same of its order's price. */
  own_price: number | null;
  /** And of its target. */
  own_tp: number | null;
  /** None before the first look. */
  levels: TicketLevels | null;
  opened_at: string;
  closed_at: string | null;
  outcome: TicketOutcome | null;
}

/** The watch that has opened an order or position. */
export interface TicketWatch {
  name: string;
  /** Its AI may move the stop. */
  movesStop: boolean;
  /** It is on, and opens others without asking. */
  enters: boolean;
}

const ORDER_WORDS = { buy: "Buy", sell: "Sell", market: "", limit: " Limit", stop: " Stop" };

export const orderName = ({ side, order_type }: Pick<Finding, "side" | "order_type">): string =>
  ORDER_WORDS[side] + ORDER_WORDS[order_type];
