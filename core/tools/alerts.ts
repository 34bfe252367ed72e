import { z } from "zod";
import {
  eaAlertText,
  isAlreadyTrue,
  isFarAmount,
  isFarLevel,
  isFarMove,
  isMoneyKind,
} from "../../shared/alert-kinds.ts";
import {
  ALERT_ANSWERS,
  ALERT_OPTIONS,
  type AlertConditionInput,
  type AlertDraft,
  type AlertPatch,
  type AlertRequest,
  alertConditionInput,
  alertPatch,
} from "../../shared/app-alerts.ts";
import { errorText } from "../../shared/error-text.ts";
import { recordOf } from "../../shared/is-record.ts";
import { oneLine } from "../../shared/one-line.ts";
import { because, refuse, unfit } from "../../shared/refusals/refusals.ts";
import { number, type Reason } from "../../shared/refusals/wording.ts";
import { problemOf } from "../../shared/result.ts";
import { round } from "../analysis/round.ts";
import type { AlertKind, EaAlert, SymbolInfo } from "../bridge/records.ts";
import { ALERT_KINDS } from "../broker/broker.ts";
import { isoFromUnix } from "../broker/server-time.ts";
import { resolveSymbol, shownName } from "../broker/symbol-names.ts";
import { usdBeside } from "../broker/usd-rates.ts";
import { author, byAi, lastingName, talkOf, theCall, writer } from "../call/call.ts";
import { refuseStray } from "../risk/distances.ts";
import { noteAlerts } from "../risk/lost-rules.ts";
import { deleteOut, isAlike, putOutBack } from "../risk/own-alerts.ts";
import type { Runtime } from "../runtime.ts";
import { symbolText } from "./symbol-text.ts";
import { readByAi } from "./tables.ts";
import { type AccountRow, defineTool, type Subject } from "./tool.ts";

const DAY_S = 86_400;
/** In percent. Brokers close positions long before. */
const LEAST_MARGIN_LEVEL = 10;

const alertId = z.union([z.int().positive(), z.string().min(1)]);
const id = alertId.describe("A number is an EA alert, a text an app alert (list_alerts with scope all)");

/** The expert's alerts have numbers, which callers also write as text; any other text is the window's. */
const readId = (given: number | string) => (/^\d+$/.test(String(given)) ? Number(given) : given);

export type AlertKeeper = "expert" | "window";

/** Whose alerts a tool of these changes when it is called with `args`. */
export function alertsMeantBy({ kind, id, which }: Record<string, unknown>): AlertKeeper {
  const meant = readId(String(id ?? which));
  return kind !== undefined || typeof meant === "number" || meant === "fired" || meant === "all" ? "expert" : "window";
}

type EaAlertWords = Pick<EaAlert, "kind" | "threshold"> & { symbol?: string };

const currencyOf = (rt: Runtime) => rt.book.get(rt.account().key)?.last?.currency;
const alertText = (alert: EaAlertWords, rt: Runtime): string => eaAlertText({ ...alert, currency: currencyOf(rt) });

const isMeant = ({ id, state }: EaAlert, which: number | string): boolean =>
  which === "all" || which === state || which === id;

const appAlert = async (rt: Runtime, id: number | string) =>
  (await askWindow(rt, { op: "list" }, ALERT_ANSWERS.list)).find((one) => one.id === id);

/** The window keeps one list for all accounts. An old alert watches whichever is active, and a removed account can't be named. */
async function alertAccount(rt: Runtime, given: number | string): Promise<string | undefined> {
  const id = readId(given);
  const account = alertsMeantBy({ id }) === "window" ? (await appAlert(rt, id))?.account : undefined;
  return account && rt.book.get(account) ? account : undefined;
}

/** The alerts that a call means, in words. */
async function alertsAbout(given: number | string, rt: Runtime): Promise<Subject | undefined> {
  const id = readId(given);
  if (alertsMeantBy({ id }) === "window") {
    const alert = await appAlert(rt, id);
    return alert && { prompt: alert.condition, account: alert.account };
  }
  const listed = await rt.account().broker.listAlerts();
  const meant = listed.filter((alert) => isMeant(alert, id));
  if (meant.length === 0) return undefined;
  // The account's name stands behind it, and the question has an end.
  return { prompt: oneLine(meant.map((alert) => alertText(alert, rt)).join("; "), 800), count: meant.length };
}

function eaAlertView(alert: EaAlert, rt: Runtime) {
  const currency = isMoneyKind(alert.kind) ? currencyOf(rt) : undefined;
  const threshold_usd = currency === undefined ? undefined : usdBeside(alert.threshold, currency);
  return { currency, ...alert, threshold_usd, changed: isoFromUnix(alert.changed) };
}

/**
 * To an AI, a copy that the expert keeps of one of the window's alerts would look like a second one to be tidied up. While the
 * window can't tell, the list is as good as it was.
 */
async function withOwners(rt: Runtime, listed: readonly EaAlert[]) {
  const account = rt.account().key;
  const copies =
    readByAi() && rt.hooks.appAlerts && listed.length > 0
      ? await askWindow(rt, { op: "ea_copies", account, listed }, ALERT_ANSWERS.ea_copies).catch((error) => {
          rt.log("the window can't tell which of the EA's alerts are copies:", errorText(error));
          return [];
        })
      : [];
  const notes = new Map(
    copies.map(({ ea, app }) => [
      ea,
      `app alert ${app}, for while the app is closed: change or delete that one instead`,
    ]),
  );
  return listed.map((alert) => ({ ...eaAlertView(alert, rt), copy_of: notes.get(alert.id) }));
}

/** The expert keeps a kind and a threshold: with "every" its user would count on an alert that has fired once for all. */
function refuseAppOptions({ trigger, expiry, ...options }: Partial<AlertPatch> & { and?: unknown }): void {
  const given = { ...options, trigger: trigger !== "once" && trigger, expiry: expiry !== "none" && expiry };
  const names = ["and", "trigger", "expiry", "expiry_date", "name", "message"] as const;
  const ignored = names.filter((name) => given[name]);
  if (ignored.length === 0) return;
  throw unfit(
    `an EA alert fires once, stays until then and has no text of its own; an app alert (condition) takes ${ignored.join(", ")}`,
  );
}

async function setEaAlert(rt: Runtime, kind: AlertKind, value: number, symbol: string | undefined) {
  const { key, broker } = rt.account();
  await checkThreshold(rt, kind, value, symbol);
  const alert = await broker.setAlert(kind, value, symbol).catch((error) => {
    // Only the answer may be lost: whoever finds it there counts on its being set again once the expert loses it.
    void alertsChanged(rt);
    throw error;
  });
  await alertsChanged(rt, alert.id);
  const firesAtOnce = isAlreadyTrue(kind, alert.current, value);
  return {
    // An AI may believe that it has set it on another one.
    account: key,
    ...eaAlertView(alert, rt),
    warning: firesAtOnce ? "The condition is already true: this alert fires within a second." : undefined,
  };
}

const isOfPrice = (kind: AlertKind) => kind === "price_above" || kind === "price_below";

/** The symbol of an EA alert; those on money have none. */
const symbolOf = async (rt: Runtime, kind: AlertKind, asked: string | undefined) =>
  isOfPrice(kind) && asked ? resolveSymbol(rt.account().broker, asked) : undefined;

/**
 * A model whose first call was slow says it again, and its user would be told twice. Another AI may move or delete its own
 * alert, so that one stands for nobody else's.
 */
async function refuseTwin(rt: Runtime, kind: AlertKind, value: number, symbol = ""): Promise<void> {
  if (!byAi()) return;
  const { key, broker } = rt.account();
  const ofOthers = rt.audit.rules
    .of(key)
    .flatMap((rule) => (rule.action === "alert" && rule.by && rule.by !== lastingName() ? rule.id : []));
  const waiting = (await broker.listAlerts()).filter(({ id, state }) => state === "active" && !ofOthers.includes(id));
  const twin = waiting.find((one) => one.kind === kind && one.threshold === value && one.symbol === symbol);
  if (twin) throw refuse("alert_twin", { id: twin.id });
}

/** The expert can't change an alert. The new one comes first, so that a failure never leaves the user without any. */
async function replaceEaAlert(rt: Runtime, id: number, value: number | undefined) {
  if (value === undefined) throw unfit("an EA alert has only its threshold to change: give value");
  const { broker } = rt.account();
  const old = (await broker.listAlerts()).find((alert) => alert.id === id);
  if (!old) throw refuse("alert_gone", { number: id });
  const alert = await setEaAlert(rt, old.kind, value, old.symbol || undefined);
  await deleteEaAlerts(rt, id);
  return { ...alert, replaced: id };
}

/**
 * These are no longer wanted: it has lost none that would have to be set again. One that it refuses to delete stays noted, since
 * it is still there, and its user may keep it after all.
 */
async function deleteEaAlerts(rt: Runtime, which: number | "fired" | "all"): Promise<{ removed: number }> {
  const account = rt.account();
  const { key, broker } = account;
  const { rules } = rt.audit;
  // What the window deletes for its user it notes by itself.
  const before = byAi() ? await broker.listAlerts() : [];
  // An expert that can't be asked keeps what it has, and its notes stay, too.
  if (!rt.bridge.isConnected(key)) return deleteOut(rt, account, which) ? { removed: 1 } : broker.deleteAlerts(which);
  const tellDeleted = (left: readonly EaAlert[] = []) => {
    const gone = before.filter((alert) => isMeant(alert, which) && !left.some(({ id }) => id === alert.id));
    const deleted = gone.map(({ id }) => id);
    if (deleted.length > 0) rt.hooks.onEaAlerts({ op: "ea_deleted", account: key, listed: before, deleted });
  };
  const meant = rules
    .of(key)
    .flatMap((rule) => (rule.action === "alert" && (which === "all" || which === rule.id) ? rule : []));
  for (const rule of meant) rules.drop(key, rule);
  const answer = await broker.deleteAlerts(which).catch(async (error) => {
    const listed = await broker.listAlerts().catch(() => []);
    for (const rule of meant) if (listed.some((one) => one.id === rule.id && isAlike(one, rule))) rules.keep(key, rule);
    tellDeleted(listed);
    const isGone = byAi() && typeof which === "number" && !before.some(({ id }) => id === which);
    throw isGone ? refuse("alert_gone", { number: which }) : error;
  });
  tellDeleted();
  await alertsChanged(rt);
  return answer;
}

/** The change has been made, whether or not it can be noted. */
const alertsChanged = (rt: Runtime, set?: number): Promise<void> =>
  noteAlerts(rt, rt.account(), new Map(set === undefined ? [] : [[set, lastingName()]])).catch((error) =>
    rt.log("the EA's alerts could not be noted:", errorText(error)),
  );

export async function askWindow<Answer>(
  { hooks: { appAlerts } }: Runtime,
  request: AlertRequest,
  answer: z.ZodType<Answer>,
) {
  if (!appAlerts) {
    throw new Error("alerts with a condition are watched by the Zuvara desktop app: not available in this server");
  }
  return answer.parse(await appAlerts(request));
}

/**
 * An alert on what is hardly ever reached warns nobody: an amount that was meant in another currency, or another symbol's
 * price. The form asks its user about it, and an AI is told once; from either, the same again is meant.
 */
function requireMeant(rt: Runtime, asked: unknown, why: readonly Reason[]): void {
  const { by, begun } = theCall();
  // What it presses in the window, the form asks about.
  if (why.length === 0 || by.kind !== "ai" || by.click) return;
  const { guard } = rt.account();
  const alert = JSON.stringify([talkOf(), "alert", asked]);
  if (guard.toldFirst.knows(alert, guard.now(), begun.told ?? 0, [], 0)) return;
  guard.toldFirst.tell(alert, guard.now(), []);
  throw refuse("alert_unmeant", { why });
}

/** An alert that waits for a level or a move which can't be meant in price would never fire. */
function checkValues(rt: Runtime, info: SymbolInfo, watched: readonly Watched[]): void {
  const { symbol, bid: price } = info;
  // A study's values are in units of its own.
  const ofPrice = watched.filter(({ indicator }) => !indicator);
  const far = ofPrice.flatMap(({ op, value, value2 }) => {
    const isMove = op.startsWith("move_");
    if (isMove) refuseStray(info, {}, { value, value2 });
    else refuseStray(info, { value, value2 });
    const given = [value, value2].filter((figure) => figure !== undefined);
    return isMove
      ? given
          .filter((distance) => isFarMove(distance, price))
          .map((distance) => because("alert_move_far", { symbol, price, distance }))
      : given
          .filter((level) => isFarLevel(level, price))
          .map((level) => because("alert_level_far", { symbol, price, level }));
  });
  requireMeant(rt, [symbol, watched], far);
}

/** The same for an alert that the expert keeps. */
async function checkThreshold(rt: Runtime, kind: AlertKind, value: number, symbol: string | undefined): Promise<void> {
  const { broker } = rt.account();
  if (symbol) return checkValues(rt, await broker.getSymbolInfo(symbol), [{ op: kind, value }]);
  if (!byAi() || !isMoneyKind(kind)) return;
  const { profit, equity, currency } = await broker.getAccount();
  if (!isFarAmount(value, kind === "floating_below" ? profit : equity, equity)) return;
  const usd = { value: usdBeside(value, currency), equity: usdBeside(equity, currency) };
  requireMeant(rt, [kind, value], [because("alert_amount_far", { kind, value, equity: round(equity), currency, usd })]);
}

interface Watched {
  op: string;
  indicator?: unknown;
  value?: number;
  value2?: number;
}

/** Has the window set an alert with a condition, or only look whether it would. */
async function askToSet<Op extends "create" | "check">(
  rt: Runtime,
  op: Op,
  asked: string | undefined,
  condition: AlertConditionInput,
  options: Partial<AlertDraft>,
) {
  if (!asked) throw unfit("symbol is required for an alert with a condition");
  const { key, broker } = rt.account();
  const symbol = await resolveSymbol(broker, asked);
  const info = await broker.getSymbolInfo(symbol);
  const { digits, bid } = info;
  checkValues(rt, info, [condition, ...(options.and ?? [])]);
  const expiry = options.expiry_date ? ("date" as const) : ("none" as const);
  const usual = { timeframe: "H1", trigger: "once", expiry, name: "", message: "" } as const;
  // As the user's own alerts are kept: it goes on whatever the broker adds to the name later.
  const kept = (await shownName(broker, symbol)) ?? symbol;
  const draft = { ...condition, symbol: kept, account: key, digits, bid, ...usual, ...options };
  return askWindow(rt, { op, draft, by: writer() }, ALERT_ANSWERS[op]);
}

async function checkNewValues(rt: Runtime, id: string, { value, value2 }: AlertPatch): Promise<void> {
  if (value === undefined && value2 === undefined) return;
  const alert = await appAlert(rt, id);
  if (!alert) return;
  const account = rt.accounts.get(alert.account ?? rt.active ?? "");
  // If the account is away or was removed, its alert can still be changed, without this check.
  const info = await account?.broker.getSymbolInfo(alert.symbol).catch(() => undefined);
  if (info) checkValues(rt, info, [{ op: alert.op, indicator: alert.indicator, value, value2 }]);
}

/** If the window is closed or the terminal away, its part of the answer says so, and the other's can still be read. */
const asPart = problemOf;

/** If the expert has no alert, mentions the window's, or an AI would tell its user that there are none at all. */
async function withOthers(answer: unknown, rt: Runtime, { scope }: Record<string, unknown>): Promise<unknown> {
  if (scope === "all" || !isEmpty(answer)) return answer;
  const app = await askWindow(rt, { op: "list" }, ALERT_ANSWERS.list).catch(asPart);
  const active = Array.isArray(app) ? app.filter(({ state }) => state === "active").length : undefined;
  if (active === 0) return answer;
  const others = active ? `watches ${active} more` : "may watch others, and can't be asked now";
  return { ea: answer, note: `The EA keeps no alert. The app window ${others}: scope "all" lists them.` };
}

function isEmpty(told: unknown): boolean {
  if (Array.isArray(told)) return told.length === 0;
  // The list stands beside a note while MT5 has lost its broker.
  const { accounts, answer } = recordOf(told);
  if (Array.isArray(accounts)) return (accounts as AccountRow[]).every(({ result }) => isEmpty(result));
  return Array.isArray(answer) && isEmpty(answer);
}

/** Alerts in one vocabulary, whether the expert keeps them or the window. */
export const alertTools = [
  defineTool({
    name: "set_alert",
    title: "Set an alert",
    description:
      "Sets an alert, in one of two forms. (1) kind + value: a one-shot alert that the EA inside MT5 keeps and checks every second, also while this app and you are closed; MT5 shows a pop-up with sound, and pushes to the MT5 mobile app when a MetaQuotes ID is set up. Kinds: price_above, price_below (value is a price, compared with the bid; needs symbol), margin_level_below (percent), floating_below (total floating profit in the account currency, e.g. -50000), equity_below (account currency). (2) condition + symbol: an alert that the app window watches, for what the EA cannot do: a study line, a drawn trend line, a channel, a move within a number of candles; once or every time (at most once a minute), with an expiry and up to two extra conditions (and). It fires only while the app runs. The timeframe matters for studies, lines and moves. An alert only notifies: it never places an order.",
    does: "writes",
    accounts: "one",
    permission: "alert",
    undo: "alerts",
    unasked: "never",
    live: true,
    essential: true,
    input: {
      kind: z.enum(ALERT_KINDS).optional().describe("An EA alert"),
      value: z.number().optional().describe("The threshold of an EA alert"),
      symbol: symbolText.optional().describe("Required for the price kinds and for a condition"),
      condition: alertConditionInput.optional().describe("An app alert"),
      and: z
        .array(alertConditionInput)
        .max(2)
        .optional()
        .describe("Extra conditions that must hold as well; only gt, lt, inside, outside"),
      timeframe: z.string().optional().describe("Of a condition, e.g. H1 (the default)"),
      ...ALERT_OPTIONS,
    },
    // Nobody is asked about what is there already.
    async about({ kind, value, symbol, condition, ...options }, rt) {
      if (condition) {
        return { prompt: (await askToSet(rt, "check", symbol, condition, options)).condition };
      }
      if (!kind || value === undefined) return undefined;
      const own = await symbolOf(rt, kind, symbol);
      await refuseTwin(rt, kind, value, own);
      await checkThreshold(rt, kind, value, own);
      return { prompt: alertText({ symbol, kind, threshold: value }, rt) };
    },
    async run({ kind, value, symbol: asked, condition, ...options }, rt) {
      if (condition) {
        if (kind) throw unfit("give kind (an EA alert) or condition (an app alert), not both");
        return askToSet(rt, "create", asked, condition, options);
      }
      if (!kind || value === undefined) {
        throw unfit("give kind and value (an EA alert), or condition (an app alert)");
      }
      refuseAppOptions(options);
      if (byAi() && kind === "margin_level_below" && value < LEAST_MARGIN_LEVEL) {
        throw unfit(
          `margin_level_below takes percent: a margin level of ${value} is never reached, and 150 means 150%`,
        );
      }
      if (isOfPrice(kind) && !asked) throw unfit("symbol is required for a price alert");
      const account = rt.account();
      const back = byAi() ? undefined : putOutBack(rt, account, { kind, threshold: value, symbol: asked });
      if (back) return { account: account.key, id: back.id, kind, threshold: value, symbol: asked ?? "" };
      const symbol = await symbolOf(rt, kind, asked);
      await refuseTwin(rt, kind, value, symbol);
      return setEaAlert(rt, kind, value, symbol);
    },
  }),

  defineTool({
    name: "list_alerts",
    title: "List alerts",
    description:
      'The alerts that the EA keeps: active ones with their threshold and current value, and those that already fired (kept until deleted). With scope "all" the answer is { ea, app } and also lists the alerts that the app window watches, with their text ids for update_alert and pause_alert, the account whose prices each one watches, and why it is not watched now.',
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    essential: true,
    forAi: withOthers,
    input: { scope: z.enum(["ea", "all"]).default("ea") },
    async run({ scope }, rt) {
      const ea = rt
        .account()
        .broker.listAlerts()
        .then((alerts) => withOwners(rt, alerts));
      if (scope === "ea") return ea;
      const app = askWindow(rt, { op: "list" }, ALERT_ANSWERS.list);
      const [expert, window] = await Promise.all([ea.catch(asPart), app.catch(asPart)]);
      return { ea: expert, app: window };
    },
  }),

  defineTool({
    name: "update_alert",
    title: "Change an alert",
    description:
      "Changes an alert without making a new one. A numeric id is an EA alert: only its threshold (value) can change; it is set again with the same kind and symbol and gets a new id. A text id is an app alert: its level (value, value2, bars), trigger, expiry, name and message can change; a fired or expired one is switched on again, a paused one stays paused. The kind of condition cannot change: delete the alert and create another instead.",
    does: "writes",
    accounts: "one",
    permission: "alert",
    undo: "alerts",
    unasked: "never",
    live: true,
    input: { id, ...alertPatch.shape },
    foundOn: ({ id }, rt) => alertAccount(rt, id),
    async about({ id: given, value, value2 }, rt) {
      const id = readId(given);
      const alert = await alertsAbout(id, rt);
      if (typeof id === "string") await checkNewValues(rt, id, { value, value2 });
      else if (value !== undefined) {
        const old = (await rt.account().broker.listAlerts()).find((one) => one.id === id);
        if (old) await checkThreshold(rt, old.kind, value, old.symbol || undefined);
      }
      const to = [value, value2].flatMap((level) => (level === undefined ? [] : number(level)));
      return alert && to.length > 0 ? { ...alert, prompt: `${alert.prompt} → ${to.join(" – ")}` } : alert;
    },
    async run({ id: given, ...patch }, rt) {
      const id = readId(given);
      if (typeof id === "number") {
        if (patch.value !== undefined) refuseAppOptions(patch);
        return replaceEaAlert(rt, id, patch.value);
      }
      if (Object.values(patch).every((field) => field === undefined)) {
        throw unfit("nothing to change: give value, trigger, expiry, name or message");
      }
      await checkNewValues(rt, id, patch);
      return askWindow(rt, { op: "update", id, patch, by: author() }, ALERT_ANSWERS.update);
    },
  }),

  defineTool({
    name: "pause_alert",
    title: "Pause or resume an app alert",
    description:
      "Switches an app alert (text id) off without deleting it, or on again with paused false. EA alerts cannot be paused: delete one and set it again later.",
    does: "writes",
    accounts: "one",
    permission: "alert",
    undo: "alerts",
    unasked: "never",
    repeatable: true,
    input: { id, paused: z.boolean().default(true).describe("false resumes") },
    foundOn: ({ id }, rt) => alertAccount(rt, id),
    about: ({ id }, rt) => alertsAbout(id, rt),
    run({ id: given, paused }, rt) {
      const id = readId(given);
      if (typeof id === "string") return askWindow(rt, { op: "pause", id, paused }, ALERT_ANSWERS.pause);
      throw unfit("an EA alert cannot be paused: delete it (delete_alert) and set it again later");
    },
  }),

  defineTool({
    name: "get_alert_log",
    title: "Alerts that fired",
    description:
      "What fired, newest first: the app window's alert log (the text that was shown, the price, a note when Telegram failed) and the EA alerts that fired (stored events). Read only.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    ofHoldings: true,
    input: {
      limit: z.int().min(1).max(200).default(30),
      days: z.int().min(1).max(3650).optional().describe("EA alerts of the last N days only"),
    },
    async run({ limit, days }, rt) {
      const sinceUnix = days && Math.floor(Date.now() / 1000) - days * DAY_S;
      const ea = rt.events.recent({ kind: "alert", sinceUnix, limit });
      const app = rt.hooks.appAlerts
        ? await askWindow(rt, { op: "log", limit }, ALERT_ANSWERS.log).catch(asPart)
        : { error: "the app's alert log is only kept by the desktop app" };
      return { app, ea };
    },
  }),

  defineTool({
    name: "delete_alert",
    title: "Delete alerts",
    description:
      'Deletes one alert by its id (a number is an EA alert, a text id an app alert), every fired EA alert ("fired"), or every EA alert ("all"; app alerts are deleted one by one).',
    does: "writes",
    accounts: "one",
    permission: "alert",
    undo: "alerts",
    unasked: "never",
    essential: true,
    grave: true,
    repeatable: true,
    input: { which: alertId.describe('An alert\'s id, "fired" or "all"') },
    foundOn: ({ which }, rt) => alertAccount(rt, which),
    about: ({ which }, rt) => alertsAbout(which, rt),
    async run({ which }, rt) {
      const id = readId(which);
      if (typeof id === "number" || id === "fired" || id === "all") {
        const meant = byAi() ? await alertsAbout(id, rt) : undefined;
        const { removed } = await deleteEaAlerts(rt, id);
        return { removed, ...(removed > 0 && meant && { which: meant.prompt }) };
      }
      return askWindow(rt, { op: "delete", id }, ALERT_ANSWERS.delete);
    },
  }),
];
