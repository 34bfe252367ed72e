import { z } from "zod";
import { ALERT_OPS } from "../../shared/app-alerts.ts";
import { listedName } from "../symbols/listed-name.ts";

/** The alerts that the window keeps and watches. One never places an order itself, but may put the team to work. */

export type AlertOp = (typeof ALERT_OPS)[number];

/** All that an extra condition may be. */
export const STATE_ALERT_OPS: readonly AlertOp[] = ["gt", "lt", "inside", "outside"];
/** All that a drawn line may be the level of. */
export const LINE_ALERT_OPS: readonly AlertOp[] = ["cross", "cross_up", "cross_down", "gt", "lt"];
export const MAX_EXTRA_CONDITIONS = 2;

export const isChannelOp = (op: string): boolean => ["enter", "exit", "inside", "outside"].includes(op);
/** It comes true on one bar, while any other condition may go on holding. */
export const isHappening = (op: string): boolean => /^(cross|enter|exit|event)/.test(op);
export const isMoveOp = (op: string): boolean => op === "move_up" || op === "move_down";

export const alertCondition = z.object({
  op: z.enum([...ALERT_OPS, "event"]),
  /** The level, a channel's upper edge, or the distance of a move; 0 with a drawn line or an event. */
  price: z.number(),
  /** A channel's lower edge. */
  price2: z.number().optional(),
  /** Within how many bars a move happens. */
  bars: z.int().positive().optional(),
  /** The study's plot that is watched instead of the price. */
  source: z
    .object({
      type: z.string(),
      inputs: z.record(z.string(), z.union([z.number(), z.string()])),
      plot: z.string(),
      /** What a script calls the plot: its key only counts them, and its writer may put another one before it. */
      label: z.string().optional(),
      name: z.string(),
    })
    .optional(),
  /** The key of the study's event. */
  event: z.string().optional(),
  /** The drawn line that is the level. */
  line: z.object({ drawing: z.number(), name: z.string() }).optional(),
});

/** Its fallbacks are the first choices of a new alert. */
export const alertNotify = z.object({
  toast: z.boolean().catch(true),
  /** A key of `ALERT_SOUNDS`, or empty. */
  sound: z.string().catch("lonceng"),
  /** How long the sound repeats. */
  seconds: z.number().catch(0),
  system: z.boolean().catch(true),
  telegram: z.boolean().catch(false),
  /** What the AI team is asked on the alert's symbol. */
  team: z.string().optional().catch(undefined),
});

export type AlertNotify = z.output<typeof alertNotify>;

export const DEFAULT_ALERT_NOTIFY: AlertNotify = alertNotify.parse({});
export const CHART_ALERT_NOTIFY: AlertNotify = { ...DEFAULT_ALERT_NOTIFY, sound: "ding" };

/** What says when an alert fires must be sound; what only describes it falls back. Instants are milliseconds. */
export const priceAlert = alertCondition.extend({
  id: z.string(),
  symbol: z.string(),
  tf: z.string(),
  /** Of the symbol's prices, also where a study is watched: see `conditionDigits`. */
  digits: z.int().min(0).max(12).catch(2),
  and: z.array(alertCondition).optional(),
  trigger: z.enum(["once", "every"]).catch("once"),
  expiry: z.enum(["none", "day", "week", "month", "date"]).catch("none"),
  expires: z.number().nullable().catch(null),
  name: z.string().catch(""),
  message: z.string().catch(""),
  notify: alertNotify.catch(DEFAULT_ALERT_NOTIFY),
  state: z.enum(["active", "paused", "fired", "expired"]),
  created: z.number().catch(0),
  count: z.int().catch(0),
  lastFired: z.number().optional().catch(undefined),
  /** Its last firing put no team to work, though it asks for that. */
  noTeam: z.literal(true).optional().catch(undefined),
  /** The team case that it has opened last. */
  case: z.int().optional().catch(undefined),
  /**
   * Since when its condition has gone on holding, where each firing may open a team case. `spent`: its last case had an
   * order since then, so the next one waits until the condition has been false. `early`: so does the alert itself, since
   * that may have held already when it was set or switched on; "unread" until somebody has looked.
   */
  held: z
    .object({
      since: z.number(),
      spent: z.literal(true).optional(),
      early: z.enum(["unread", "holds"]).optional().catch("unread"),
    })
    .optional()
    .catch(undefined),
  /** The bid on which one that fires every time has fired last, until the bid has moved. */
  firedBid: z.number().optional().catch(undefined),
  /**
   * When the bar of its last firing opened, in the broker's seconds. Before that, where it waits for something to happen
   * on a bar: the newest one that had closed when it was set.
   */
  lastStamp: z.number().optional().catch(undefined),
  /**
   * Where it waits for a crossing on closed bars: how far above its level the value stood when it was set, while the bar
   * after `stamp` was forming. From there that bar's close is judged, since its user saw the value on that side.
   */
  setFrom: z.object({ stamp: z.number(), above: z.number() }).optional().catch(undefined),
  /** When nobody watched it for so long that only the last `bars` of what had closed could be looked at after. */
  unseen: z.object({ from: z.number(), to: z.number(), bars: z.int() }).optional().catch(undefined),
  /** The account on which it was made, whose prices it watches. An old alert may have none, and watches the active one's. */
  account: z.string().optional(),
  /** An AI set it or worded it: its name and message are not the user's, nor the program's. */
  byAi: z.literal(true).optional().catch(undefined),
  /** The AI that set it by a tool. */
  setBy: z.string().optional().catch(undefined),
  /** Taken over from the older form, and its symbol's digits not yet read. */
  fixDigits: z.literal(true).optional().catch(undefined),
});

export const alertLogEntry = z.object({
  id: z.string(),
  /** The id of the alert that fired. */
  alert: z.string(),
  name: z.string(),
  symbol: z.string(),
  /** The alert's. */
  account: z.string().optional(),
  text: z.string(),
  price: z.number(),
  at: z.number(),
  read: z.boolean().catch(true),
  /** Why Telegram or the team didn't get it. */
  note: z.string().optional(),
  /** Until Telegram and the team have it, or have refused it: what it is told by, and since when. */
  telling: z.object({ notify: alertNotify, since: z.number() }).optional().catch(undefined),
});

export type AlertCondition = z.output<typeof alertCondition>;
export type AlertSource = NonNullable<AlertCondition["source"]>;
export type AlertLine = NonNullable<AlertCondition["line"]>;
export type PriceAlert = z.output<typeof priceAlert>;
export type AlertExpiry = PriceAlert["expiry"];
export type AlertLogEntry = z.output<typeof alertLogEntry>;

export const newAlertId = (): string => Date.now().toString(36) + Math.random().toString(36).slice(2, 6);

type NewAlert = Pick<PriceAlert, "id" | "symbol" | "tf" | "digits"> & {
  cond: AlertCondition;
  /** None only where it can't be known. */
  account: string | undefined;
  now: number;
};

/** An alert as the chart makes one: it fires once and never expires. */
export const newAlertRecord = ({ id, symbol, tf, digits, cond, account, now }: NewAlert): PriceAlert => ({
  ...cond,
  ...{ id, tf, digits, trigger: "once", expiry: "none", expires: null, name: "", message: "" },
  symbol: listedName(account, symbol),
  ...{ notify: { ...CHART_ALERT_NOTIFY }, state: "active", created: now, count: 0 },
  ...(account !== undefined && { account }),
});

/** Whether it opens a team case, which may send orders. Without an account none is opened. */
export const opensTeamCase = ({ notify, account }: PriceAlert): boolean =>
  account !== undefined && Boolean(notify.team?.trim());

/** Whether it puts the team to work for as long as something holds, and not for what happens once. */
export const opensCaseWhile = ({ op, notify }: Pick<PriceAlert, "op" | "notify">): boolean =>
  notify.team !== undefined && !isHappening(op);

/** Whether it would open one case after another while its condition goes on holding. */
export const mayRepeatCase = (alert: Pick<PriceAlert, "trigger" | "op" | "notify">): boolean =>
  alert.trigger === "every" && opensCaseWhile(alert);

/** For one that was set, switched on or changed just now: what holds already must not end in an order. */
export const setAnew = (alert: PriceAlert, now: number): PriceAlert => ({
  ...alert,
  unseen: undefined,
  ...(opensCaseWhile(alert) && { held: { since: now, early: "unread" } }),
});

const DAY_MS = 86_400_000;

/** The last second of a day of this computer's calendar, written YYYY-MM-DD; none where there is no such day. */
export function endOfDate(date: string): number | undefined {
  const [, year, month, day] = (/^(\d{4})-(\d\d)-(\d\d)$/.exec(date) ?? []).map(Number);
  const end = new Date(year, month - 1, day, 23, 59, 59);
  return end.getMonth() === month - 1 ? end.getTime() : undefined;
}

export function expiryTime(expiry: AlertExpiry, date: string, now: number): number | null {
  if (expiry === "none") return null;
  if (expiry === "week") return now + 7 * DAY_MS;
  if (expiry === "month") return now + 30 * DAY_MS;
  return (expiry === "date" ? endOfDate(date) : undefined) ?? new Date(now).setHours(23, 59, 59, 0);
}

export const hasExpired = ({ expires }: Pick<PriceAlert, "expires">, now: number): boolean =>
  expires !== null && now >= expires;

export const channelEdges = ({ price, price2 = price }: AlertCondition) => ({
  low: Math.min(price, price2),
  high: Math.max(price, price2),
});

/** The main condition, then the extra ones. */
export const alertConditions = (alert: PriceAlert): AlertCondition[] => [alert, ...(alert.and ?? [])];

export const conditionNeedsCandles = ({ source, line, op }: AlertCondition): boolean =>
  source !== undefined || line !== undefined || isMoveOp(op);

/** Only these are lines on the chart. */
export const isPlainPriceAlert = (alert: PriceAlert): boolean => !conditionNeedsCandles(alert);

export const alertNeedsCandles = (alert: PriceAlert): boolean => alertConditions(alert).some(conditionNeedsCandles);

export const alertDrawnLines = (alert: PriceAlert): AlertLine[] =>
  alertConditions(alert).flatMap(({ line }) => line ?? []);

/** Whether it is of the symbol that a chart shows, also where it was set before the broker renamed that. */
export function isOfChart(
  { account, symbol }: PriceAlert,
  chart: { symbol: string; brokerSymbol: string | undefined },
): boolean {
  return symbol === chart.brokerSymbol || listedName(account, symbol) === listedName(account, chart.symbol);
}

/** Whether it is at home where this account is the active one. */
export const alertAccountMatches = (alert: PriceAlert, account: string | undefined): boolean =>
  alert.account === undefined || account === undefined || alert.account === account;
