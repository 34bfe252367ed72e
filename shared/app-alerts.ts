import { z } from "zod";

/** The alerts that the window keeps and watches, as the tools ask for them and get them. */

export const ALERT_OPS = [
  "cross",
  "cross_up",
  "cross_down",
  "gt",
  "lt",
  "enter",
  "exit",
  "inside",
  "outside",
  "move_up",
  "move_down",
] as const;

const bars = z.int().min(1).max(500).optional();
const trigger = z.enum(["once", "every"]);
const studyInputs = z.record(z.string(), z.union([z.number(), z.string()]));

export const alertConditionInput = z.strictObject({
  op: z
    .enum(ALERT_OPS)
    .describe(
      "cross, cross_up, cross_down: the watched value crosses the level; gt, lt: it is above, below; enter, exit, inside, outside: a channel between value and value2; move_up, move_down: it moves by value within bars candles",
    ),
  value: z
    .number()
    .optional()
    .describe("The level, one edge of a channel, or the distance of a move; not used with line_drawing_id"),
  value2: z.number().optional().describe("The other edge of a channel"),
  bars: bars.describe("For a move: within this many candles (default 3)"),
  indicator: z
    .strictObject({
      type: z
        .string()
        .describe("sma, ema, bb, vwap, sar, rsi, macd, stoch, atr, volume or any other study of the chart"),
      plot: z.string().optional().describe("Which line of the study, its first by default, e.g. macd, signal, hist"),
      inputs: studyInputs.optional().describe("The study's defaults otherwise"),
    })
    .optional()
    .describe("Watch this study line, on closed candles of the timeframe, instead of the price"),
  line_drawing_id: z
    .int()
    .positive()
    .optional()
    .describe(
      "A drawn trend line, ray or extended line (id from list_chart_drawings) as the level; only with cross, cross_up, cross_down, gt, lt",
    ),
});

/** What can be said of an alert beside its conditions, when it is made and later. */
export const ALERT_OPTIONS = {
  trigger: trigger.optional().describe("once, or every time (at most once a minute)"),
  expiry: z
    .enum(["none", "day", "week", "month", "date"])
    .optional()
    .describe("day = end of today, week = 1 week, month = 1 month, date = expiry_date"),
  expiry_date: z.string().optional().describe("YYYY-MM-DD, with expiry date"),
  name: z.string().max(80).optional(),
  message: z.string().max(300).optional().describe("The text of the notice; empty states the condition in words"),
};

export const alertPatch = z.object({
  value: z.number().optional(),
  value2: z.number().optional(),
  bars,
  ...ALERT_OPTIONS,
});

export type AlertConditionInput = z.output<typeof alertConditionInput>;
export type AlertPatch = z.output<typeof alertPatch>;

export type AlertDraft = AlertConditionInput &
  Required<Pick<AlertPatch, "trigger" | "expiry" | "name" | "message">> & {
    and?: AlertConditionInput[];
    /** The account's own name of it. */
    symbol: string;
    account: string;
    digits: number;
    /** Its price now. */
    bid: number;
    /** As the caller wrote it. */
    timeframe: string;
    expiry_date?: string;
  };

export type AlertRequest =
  | { op: "list" }
  | { op: "log"; limit: number }
  /** `by`: whose it is, with the lasting name of an AI. */
  | { op: "create"; draft: AlertDraft; by: string }
  /** Answers what "create" would, or fails as that would, and sets nothing. */
  | { op: "check"; draft: AlertDraft; by: string }
  /** `by`: whose words its name and message are, as records store it. */
  | { op: "update"; id: string; patch: AlertPatch; by: string }
  | { op: "pause"; id: string; paused: boolean }
  | { op: "delete"; id: string }
  /** `listed`: all that the account's EA keeps. Answers which of them are copies of the window's alerts. */
  | { op: "ea_copies"; account: string; listed: readonly PlacedAlert[] };

/** An alert on a symbol's price, as the EA keeps it. */
export const placedAlert = z.object({ id: z.int(), symbol: z.string(), threshold: z.number() });
export type PlacedAlert = z.output<typeof placedAlert>;

/** What has become of the EA's alerts without the window, which may have copies of its own among them. */
export type EaAlertNews =
  /** `listed`: all that it kept until then. */
  | { op: "ea_deleted"; account: string; listed: readonly PlacedAlert[]; deleted: readonly number[] }
  /** They were deleted before, and have come back under new numbers. */
  | { op: "ea_returned"; account: string; returned: readonly PlacedAlert[] };

const indicator = z.object({ type: z.string(), plot: z.string(), inputs: studyInputs }).optional();

/** Times are ISO 8601 in UTC. */
const appAlertRecord = z.object({
  id: z.string(),
  /** Whose prices it watches; an old alert without one watches the active account's. */
  account: z.string().optional(),
  symbol: z.string(),
  timeframe: z.string(),
  state: z.enum(["active", "paused", "fired", "expired"]),
  /** Why nobody watches it now, or when nobody did, though it is active. */
  not_watched: z.string().optional(),
  /** In words. */
  condition: z.string(),
  /** One of `ALERT_OPS`, or "event" for an alert that the user set on a study's event. */
  op: z.string(),
  /** None where a drawn line is the level. */
  value: z.number().nullable(),
  value2: z.number().optional(),
  bars: z.number().optional(),
  indicator,
  line_drawing_id: z.number().optional(),
  and: z.array(z.object({ op: z.string(), value: z.number(), value2: z.number().optional(), indicator })).optional(),
  trigger: z.string(),
  name: z.string(),
  message: z.string(),
  /** An AI wrote its name and message. */
  caution: z.string().optional(),
  expires: z.string().nullable(),
  last_fired: z.string().nullable(),
  created: z.string().nullable(),
  fired_count: z.number(),
});

export const alertLogRecord = z.object({
  at: z.string(),
  alert_id: z.string(),
  name: z.string(),
  symbol: z.string(),
  account: z.string().optional(),
  text: z.string(),
  price: z.number(),
  /** Why Telegram didn't get it. */
  note: z.string().optional(),
  /** The number of its copy at the account's expert, which tells of the same firing. */
  copy: z.int().optional(),
});

export type AppAlertRecord = z.output<typeof appAlertRecord>;
export type AlertLogRecord = z.output<typeof alertLogRecord>;

/** What the window answers to each request. */
export const ALERT_ANSWERS = {
  list: z.array(appAlertRecord),
  log: z.array(alertLogRecord),
  create: appAlertRecord.extend({ title: z.string(), note: z.string(), warning: z.string().optional() }),
  check: appAlertRecord,
  update: appAlertRecord,
  pause: appAlertRecord,
  /** `which`: its condition, in words. */
  delete: z.object({ removed: z.number(), which: z.string().optional() }),
  /** The EA's number of each, and the id of the window's alert. */
  ea_copies: z.array(z.object({ ea: z.number(), app: z.string() })),
} satisfies Record<AlertRequest["op"], z.ZodType>;
