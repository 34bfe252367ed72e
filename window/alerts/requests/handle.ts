/*
 * Answers what the main process asks about the alerts: reading, creating, changing, pausing,
 * deleting and undoing them, and passing on the copies that the EA keeps. `handleAlertRequest`
 * picks a handler from `OPS`, which reads its fields through a schema, checks them and mostly
 * answers with a record for an AI. The handlers share the store's `priceAlerts` and `alertLog`,
 * which a firing can change while one of them waits, so `update` looks its alert up again after
 * its wait and `restore` keeps later firings. A write to the alerts counts as done only once
 * `requireStored` has seen it succeed.
 */
import { z } from "zod";
import { ALERT_OPTIONS, type AlertPatch, alertPatch, placedAlert } from "../../../shared/app-alerts.ts";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { fieldsOf, type Ops, type WindowRequest } from "../../ai-control/op.ts";
import { parseTimeframe } from "../../base/chart/timeframes.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { listOf } from "../../base/state/schemas.ts";
import { copiesAmong, forgetCopies, handOverCopies, takeBackCopies } from "../ea/copies.ts";
import {
  type AlertCondition,
  type AlertLogEntry,
  type AlertNotify,
  alertConditions,
  alertLogEntry,
  channelEdges,
  hasExpired,
  isChannelOp,
  MAX_EXTRA_CONDITIONS,
  newAlertId,
  newAlertRecord,
  type PriceAlert,
} from "../records.ts";
import {
  addAlert,
  alertList,
  alertLog,
  loadAlertDefaults,
  patchAlert,
  priceAlerts,
  removeAlert,
  saveAlertLog,
  savePriceAlerts,
} from "../store.ts";
import { alertTitle } from "../texts.ts";
import { holdsAt } from "../will-wait.ts";
import { alertExpiry, askedCondition, checkAlertCondition, checkLevels, checkLine, checkOp } from "./check.ts";
import { alertToolRecord, logToolRecord } from "./tool-records.ts";

/**
 * The schema settles only the types. The op, the timeframe and the number of extra conditions are
 * judged later, where the refusal can say what to give instead.
 */
const id = z.string();
const alertDraft = askedCondition.extend({
  ...ALERT_OPTIONS,
  symbol: z.string(),
  account: z.string(),
  digits: z.int(),
  bid: z.number(),
  timeframe: z.string(),
  and: z.array(askedCondition).default([]),
});

/**
 * Reads the store anew at each call. An alert found before an `await` may be out of date or gone
 * after it, so call this again then.
 */
function requireAlert(id: string): PriceAlert {
  const alert = priceAlerts.get().find((alert) => alert.id === id);
  if (!alert) throw refuse("app_alert_gone", { id });
  return alert;
}

/** Refuses a team alert, which opens a case as the user's own wish. An AI may only pause or delete it. */
function refuseTeamAlert({ id, notify }: PriceAlert): void {
  if (notify.team === undefined) return;
  throw refuse("alert_opens_case", { id });
}

/** As for the expert's alerts: one that another AI has set is never the same. */
function refuseTwin(asked: PriceAlert): void {
  // Two alerts are the same if this text is: account, symbol, timeframe, drawing, bars and all
  // conditions. Name, message, trigger and expiry are left out, so an alert that differs only in
  // these is still a twin.
  const watched = (alert: PriceAlert) => {
    const { account, symbol, tf, line, bars } = alert;
    const conditions = alertConditions(alert).map(({ op, price, price2, source }) => [op, price, price2, source]);
    return JSON.stringify([account, symbol, tf, line?.drawing, bars, conditions]);
  };
  const said = watched(asked);
  // Only active alerts count, so a paused or fired one doesn't stand in the way of a new one. An
  // alert without `setBy`, as the user's own are stored, takes the asker's by default and so
  // counts for any AI.
  const twin = priceAlerts
    .get()
    .filter(({ state, notify, setBy = asked.setBy }) => state === "active" && !notify.team && setBy === asked.setBy)
    .find((one) => watched(one) === said);
  if (twin) throw refuse("alert_twin", { id: twin.id });
}

/**
 * The store answers false when it can't write, for example when the storage is full. Without this
 * the AI would be told of an alert that won't last.
 */
async function requireStored(stored: Promise<boolean>): Promise<void> {
  if (!(await stored)) throw refuse("alerts_not_stored");
}

/**
 * Answers from the store after the write and not from `fields`, so the record also shows what else
 * has changed meanwhile.
 */
async function change(id: string, fields: Partial<PriceAlert>) {
  await requireStored(patchAlert(id, fields));
  return alertToolRecord(requireAlert(id));
}

/** Whose words an alert's name and message are. */
const by = z.string().transform((by) => (by === "user" ? undefined : (true as const)));

/** The user's last choices, but nothing leaves the computer. Desktop notices may be off, so they alone are not enough. */
function noticeWays(): AlertNotify {
  const ways = loadAlertDefaults();
  // A sound counts only if one is chosen and the volume is above 0. If neither that nor the toast
  // would be noticed, the toast is switched on.
  const heard = ways.sound !== "" && chartSettings.get().alertVolume > 0;
  return { ...ways, telegram: false, toast: ways.toast || !heard };
}

/** Where an alert fires later than an AI would think: when that is. */
function firesAtClose({ source, line, tf }: PriceAlert): string {
  // Either empty or ending in a space, because the note is put together right behind it.
  if (!source && !line) return "";
  const quicker = line ? " An alert on a price (condition with value) fires within seconds." : "";
  return `Judged at the close of each ${tf} candle, not while it forms.${quicker} `;
}

/**
 * Builds the complete alert without storing it, so that `create` and `check` refuse the same
 * things.
 */
async function checked(request: WindowRequest): Promise<PriceAlert> {
  const { draft, by: setBy } = fieldsOf(request, { draft: alertDraft, by: z.string() });
  // True for an AI and undefined for the user, while `setBy` keeps the raw name, by which
  // `refuseTwin` tells one AI from another.
  const byAi = by.parse(setBy);
  const { symbol, account, digits, trigger = "once", expiry = "none", name = "", message = "" } = draft;
  // The draft's spelling is turned into the id that is stored: "m60" becomes H1.
  const tf = parseTimeframe(draft.timeframe)?.id;
  if (!tf) throw unfit(`unknown timeframe "${draft.timeframe}"`);
  if (draft.and.length > MAX_EXTRA_CONDITIONS) throw unfit("at most two extra conditions");
  // The draft is both the condition and its surroundings here; each extra condition is checked
  // against the same symbol, account and digits.
  const cond = await checkAlertCondition(draft, draft, false);
  const and: AlertCondition[] = [];
  for (const extra of draft.and) and.push(await checkAlertCondition(extra, draft, true));

  // One moment serves both the record and its expiry.
  const now = Date.now();
  const alert: PriceAlert = {
    ...newAlertRecord({ id: newAlertId(), symbol, tf, digits, cond, account, now }),
    ...(and.length > 0 && { and }),
    ...{ trigger, expiry, expires: alertExpiry(expiry, draft.expiry_date, now) },
    ...{ name: name.trim(), message: message.trim(), notify: noticeWays(), byAi, ...(byAi && { setBy }) },
  };
  // Comes last, as it compares the finished, rounded conditions. The user may set the same alert
  // twice.
  if (byAi) refuseTwin(alert);
  return alert;
}

async function create(request: WindowRequest) {
  const alert = await checked(request);
  // `checked` returns only the alert, and the bid isn't part of it, so it is read from the request
  // again. A bid of 0 gives no warning, as there is no price to judge by.
  const { bid } = fieldsOf(request, { draft: alertDraft }).draft;
  await requireStored(addAlert(alert));
  return {
    ...alertToolRecord(alert),
    title: alertTitle(alert),
    note: `${firesAtClose(alert)}Watched by the app window: it fires only while Zuvara is running. A plain price level can also be kept by the EA (set_alert with kind), which works with the app closed.`,
    ...(bid > 0 &&
      holdsAt(alert, bid) && { warning: "The condition is already true: this alert fires within seconds." }),
  };
}

/**
 * The higher edge of a channel is kept first, whichever its AI has given so: one that is given alone may be either. Only
 * beyond the channel it is surely the nearer one.
 */
function changedEdges(channel: PriceAlert, { value, value2 }: AlertPatch): Pick<AlertPatch, "value" | "value2"> {
  if (value !== undefined && value2 !== undefined) return { value, value2 };
  // For a channel from 1.1 to 1.2, a lone 1.05 gives 1.2 and 1.05, a lone 1.3 gives 1.3 and 1.1,
  // and 1.15 is refused. With no edge given, as when only `bars` changes, the higher one stands in
  // and both stay.
  const { low, high } = channelEdges(channel);
  const edge = value ?? value2 ?? high;
  if (edge >= high) return { value: edge, value2: low };
  if (edge <= low) return { value: high, value2: edge };
  throw unfit(
    `give both edges of the channel, value and value2: it goes from ${low} to ${high}, and ${edge} could be either`,
  );
}

async function changedCondition(alert: PriceAlert, patch: AlertPatch): Promise<Partial<PriceAlert> | undefined> {
  // The `??` lets a 0 through, so a value of 0 counts as a change and is judged by `checkLevels`.
  // Undefined means that the condition stays untouched, whatever its op.
  if ((patch.value ?? patch.value2 ?? patch.bars) === undefined) return undefined;
  if (alert.line && patch.value !== undefined) {
    throw unfit("this alert's level is a drawn line: move the drawing (save_chart_drawing) to move the alert");
  }
  const op = checkOp(alert.op);
  // Looks the drawing up again, which also refreshes its name and refuses a line that has been
  // deleted or turned since.
  if (alert.line) return checkLine(op, alert.line.drawing, alert);
  // What the patch leaves out comes from the stored alert: a new `bars` alone keeps the distance
  // of a move.
  const { bars = alert.bars } = patch;
  const levels = isChannelOp(op) ? changedEdges(alert, patch) : { value: patch.value ?? alert.price };
  // Forget the last firing's bar: the new level may be reached on it too, and on D1 would wait for tomorrow.
  return {
    ...checkLevels(op, { ...levels, bars }, alert.source, alert.digits),
    firedBid: undefined,
    lastStamp: undefined,
  };
}

/**
 * Two looks at the same alert: `before` is what the change is worked out from, `alert` is what the
 * wait has left. Only the fields that change are written, so a firing in between isn't
 * overwritten.
 */
async function update(request: WindowRequest) {
  const { id: asked, patch, by: byAi } = fieldsOf(request, { id, patch: alertPatch, by });
  const before = requireAlert(asked);
  refuseTeamAlert(before);
  const fields: Partial<PriceAlert> = { ...(await changedCondition(before, patch)) };
  // The alert may have fired, been paused or gone during the wait.
  const alert = requireAlert(asked);
  const now = Date.now();
  // A date without a kind of expiry is enough to mean "date".
  const expiry = patch.expiry ?? (patch.expiry_date === undefined ? undefined : "date");
  if (expiry) Object.assign(fields, { expiry, expires: alertExpiry(expiry, patch.expiry_date, now) });
  if (patch.trigger) fields.trigger = patch.trigger;
  if (patch.name !== undefined) fields.name = patch.name.trim();
  if (patch.message !== undefined) fields.message = patch.message.trim();
  // An empty name counts as a change too. Whoever wrote last owns the words: for the user this is
  // undefined and takes the mark away.
  if ((patch.name ?? patch.message) !== undefined) fields.byAi = byAi;
  // A change arms a fired or expired alert again. If the count has risen during the wait, the
  // alert has just fired, and its new state is left alone.
  if (alert.state !== "paused" && alert.count === before.count) fields.state = "active";
  // Judged on the alert and its changes together, so an expired one passes only with a new expiry.
  if (hasExpired({ ...alert, ...fields }, now)) throw refuse("alert_expired", { give: "give a new expiry" });
  return change(asked, fields);
}

function pause(request: WindowRequest) {
  const { id: asked, paused } = fieldsOf(request, { id, paused: z.boolean() });
  const alert = requireAlert(asked);
  if (paused && alert.state !== "active") throw unfit(`alert ${asked} is ${alert.state}, not active`);
  if (!paused && alert.state === "active") throw unfit(`alert ${asked} is already active`);
  if (!paused) refuseTeamAlert(alert);
  // The team and the expiry are tested only on resuming: pausing can't make an alert fire.
  if (!paused && hasExpired(alert, Date.now())) {
    throw refuse("alert_expired", { give: "give it a new expiry with update_alert" });
  }
  return change(asked, { state: paused ? "paused" : "active" });
}

/** Read through the schema, so that equal alerts are equal as text: the undo compares them so. */
const snapshot = () => alertList.parse(priceAlerts.get());

/**
 * Has the names under which `restore` takes them back, `list` and `log`.
 */
export const undoableAlerts = () => ({ list: snapshot(), log: alertLog.get() });

/** Answers whether any of these firings were missing. */
function restoreLog(cleared: readonly AlertLogEntry[]): boolean {
  // Firings are matched by id, so restoring the same log twice adds nothing. Those recorded since
  // stay, and the whole is sorted with the newest first.
  const present = alertLog.get();
  const missing = cleared.filter(({ id }) => !present.some((entry) => entry.id === id));
  if (missing.length > 0) saveAlertLog([...present, ...missing].sort((a, b) => b.at - a.at));
  return missing.length > 0;
}

async function restore(request: WindowRequest) {
  // Without a list nothing is touched, not even the log.
  if (!Array.isArray(request.list)) return { changed: 0 };
  const relisted = restoreLog(listOf(alertLogEntry).parse(request.log));
  // The list given replaces the whole present one: alerts deleted since come back, and those added
  // since go.
  const present = snapshot();
  const withFirings = alertList.parse(request.list).map((alert) => {
    const found = present.find(({ id }) => id === alert.id);
    // If the alert has fired since the list was made, it keeps that.
    if (!found || found.count <= alert.count) return alert;
    // These fields belong to the firing and move together; taking only some would leave, say, a
    // fired state with an old count.
    const { state, count, lastFired, firedBid, lastStamp, held } = found;
    return { ...alert, state, count, lastFired, firedBid, lastStamp, held };
  });
  // Parsed once more so that the text compares with that of `present`, which came through the same
  // schema. If both are equal, nothing is written, and `changed` tells only whether the log was
  // added to.
  const list = alertList.parse(withFirings);
  if (JSON.stringify(list) === JSON.stringify(present)) return { changed: Number(relisted) };
  await requireStored(savePriceAlerts(list));
  return { changed: 1 };
}

const OPS: Ops = {
  list: () => priceAlerts.get().map(alertToolRecord),
  // Without a limit `slice` gets undefined as its end and gives the whole log.
  log: (request) =>
    alertLog
      .get()
      .slice(0, fieldsOf(request, { limit: z.int().optional() }).limit)
      .map(logToolRecord),
  create,
  check: async (request) => alertToolRecord(await checked(request)),
  update,
  pause,
  snapshot,
  restore,
  hand_over: handOverCopies,
  ea_copies(request) {
    const { account, listed } = fieldsOf(request, { account: z.string(), listed: z.array(placedAlert) });
    return copiesAmong(account, listed);
  },
  ea_deleted(request) {
    const shape = { account: z.string(), listed: z.array(placedAlert), deleted: z.array(z.int()) };
    const { account, listed, deleted } = fieldsOf(request, shape);
    return forgetCopies(account, deleted, listed);
  },
  ea_returned(request) {
    const { account, returned } = fieldsOf(request, { account: z.string(), returned: z.array(placedAlert) });
    return takeBackCopies(account, returned);
  },
  async delete(request) {
    const alert = requireAlert(fieldsOf(request, { id }).id);
    // The words for the condition are made before the alert is removed, so that the answer can say
    // which one it was.
    const { condition } = alertToolRecord(alert);
    await requireStored(removeAlert(alert.id));
    return { removed: 1, which: condition };
  },
};

/** What the main process asks about the alerts. What it throws is its refusal, for an AI to read. */
export async function handleAlertRequest(request: WindowRequest): Promise<unknown> {
  const op = String(request.op);
  // Only the table's own keys pass. A name that every object inherits, such as "toString", would
  // otherwise be found and called.
  if (!Object.hasOwn(OPS, op)) throw new Error("unknown alert request");
  return OPS[op](request);
}
