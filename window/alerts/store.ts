import { actorNow } from "../base/data/actor.ts";
import { listOf } from "../base/state/schemas.ts";
import { copied } from "../base/state/storage.ts";
import { stored } from "../base/state/stored.ts";
import {
  type AlertCondition,
  type AlertLogEntry,
  type AlertNotify,
  alertConditions,
  alertLogEntry,
  alertNotify,
  DEFAULT_ALERT_NOTIFY,
  isHappening,
  opensTeamCase,
  type PriceAlert,
  priceAlert,
  setAnew,
} from "./records.ts";

const LOG_ROWS = 200;

export const alertList = listOf(priceAlert);

/** Both newest first. */
export const priceAlerts = stored("zuv.priceAlerts", alertList);
export const alertLog = stored("zuv.alertLog", listOf(alertLogEntry));

const noticeChoices = alertNotify.omit({ team: true });
const defaults = stored("zuv.alertDefaults", noticeChoices, DEFAULT_ALERT_NOTIFY);

export const loadAlertDefaults = (): AlertNotify => ({ ...defaults.get() });
export const saveAlertDefaults = (notify: AlertNotify): void => void defaults.set(noticeChoices.parse(notify));

/** What it waits for, and whether the team is put to work then. */
function awaited(alert: PriceAlert): string {
  const conditions = alertConditions(alert).map(({ op, price, price2, bars, event, source, line }) => [
    ...[op, price, price2, bars, event, line?.drawing],
    source && [source.type, source.inputs, source.plot],
  ]);
  return JSON.stringify([alert.trigger, alert.account, alert.notify.team !== undefined, conditions]);
}

/** The user's change of the list, with those set anew that it adds, switches on or has wait for something else. */
function withSetAnew(list: readonly PriceAlert[], before: readonly PriceAlert[]): PriceAlert[] {
  const earlier = new Map(before.map((alert) => [alert.id, alert]));
  return list.map((alert) => {
    const was = earlier.get(alert.id);
    if (alert === was || alert.state !== "active") return alert;
    return was?.state === "active" && awaited(was) === awaited(alert) ? alert : setAnew(alert, Date.now());
  });
}

/** The list without what one change made of it, but with what others did to it meanwhile. */
function takenBack(changed: readonly PriceAlert[], before: readonly PriceAlert[]): PriceAlert[] {
  const [present, ours, was] = [priceAlerts.get(), changed, before].map(
    (list) => new Map(list.map((alert) => [alert.id, alert])),
  );
  const others = [...present.values()].filter(({ id }) => !ours.has(id) && !was.has(id));
  const older = before.flatMap((alert) => {
    const now = present.get(alert.id);
    return now === ours.get(alert.id) ? alert : (now ?? []);
  });
  return [...others, ...older];
}

/**
 * Answers whether the list could be stored for good. If not, the change is taken back: an alert that would be gone
 * after the next start must not look set until then.
 */
export async function savePriceAlerts(changed: readonly PriceAlert[]): Promise<boolean> {
  const before = priceAlerts.get();
  const list = withSetAnew(changed, before);
  if (priceAlerts.set(list) && (await copied())) return true;
  priceAlerts.set(takenBack(list, before));
  return false;
}

export const addAlert = (alert: PriceAlert): Promise<boolean> =>
  savePriceAlerts([{ ...alert, ...(actorNow() && { byAi: true }) }, ...priceAlerts.get()]);

/**
 * Lays the fields over the alert as it is stored now, so give only those that change: it may have fired since it was
 * read. A field that is undefined goes. False also when the alert is gone.
 */
export async function patchAlert(id: string, fields: Partial<PriceAlert>): Promise<boolean> {
  const list = priceAlerts.get();
  const before = list.find((alert) => alert.id === id);
  if (!before) return false;
  const alert = { ...before, ...fields };
  // If the alert was off, what happened meanwhile doesn't count.
  if (before.state !== "active" && alert.state === "active" && isHappening(alert.op)) alert.lastStamp = undefined;
  return savePriceAlerts(list.map((one) => (one === before ? alert : one)));
}

/** Its next team case waits until its condition has been false; nothing where it has been meanwhile. */
export function noteSpent(id: string): void {
  const held = priceAlerts.get().find((alert) => alert.id === id)?.held;
  if (held) void patchAlert(id, { held: { ...held, spent: true } });
}

const waitsOn = (account: string) => (alert: PriceAlert) => alert.state === "active" && alert.account === account;

export const alertsWaitingOn = (account: string): number => priceAlerts.get().filter(waitsOn(account)).length;

/** Those of them that may lead to orders. */
export const alertsForTeam = (account: string): number =>
  priceAlerts.get().filter(waitsOn(account)).filter(opensTeamCase).length;

/** For an account that its user removes: its alerts stay quiet should it return, and can be switched on again. */
export function pauseAlertsOf(account: string): void {
  const isMeant = waitsOn(account);
  // Also where the list can't be stored: until the next start they are quiet all the same.
  priceAlerts.set(priceAlerts.get().map((alert) => (isMeant(alert) ? { ...alert, state: "paused" } : alert)));
}

export const removeAlert = (id: string): Promise<boolean> =>
  savePriceAlerts(priceAlerts.get().filter((alert) => alert.id !== id));

/** A deleted alert, at its place again, unless it has come back in another way. */
export async function returnAlert(alert: PriceAlert): Promise<boolean> {
  const list = priceAlerts.get();
  if (list.some(({ id }) => id === alert.id)) return true;
  const older = list.findIndex(({ created }) => created <= alert.created);
  return savePriceAlerts(list.toSpliced(older < 0 ? list.length : older, 0, alert));
}

/** Lays the fields that are given for a condition over it, wherever in an alert it stands. */
export function patchConditions(
  fieldsFor: (condition: AlertCondition) => Partial<AlertCondition> | false | undefined,
): void {
  const patched = <Condition extends AlertCondition>(condition: Condition): Condition => ({
    ...condition,
    ...fieldsFor(condition),
  });
  const isMeant = (alert: PriceAlert) => alertConditions(alert).some(fieldsFor);
  const list = priceAlerts.get();
  if (!list.some(isMeant)) return;
  priceAlerts.set(list.map((alert) => (isMeant(alert) ? { ...patched(alert), and: alert.and?.map(patched) } : alert)));
}

const hasHomelessTeam = ({ notify, account }: PriceAlert) => notify.team !== undefined && account === undefined;

/** Gives old team alerts this account, the only one that there is: an account that comes later isn't meant. */
export function settleTeamAlerts(account: string): void {
  const list = priceAlerts.get();
  if (!list.some(hasHomelessTeam)) return;
  priceAlerts.set(list.map((alert) => (hasHomelessTeam(alert) ? { ...alert, account } : alert)));
}

export const saveAlertLog = (log: AlertLogEntry[]): void => void alertLog.set(log.slice(0, LOG_ROWS));

export function markLogRead(): void {
  const log = alertLog.get();
  if (log.some(({ read }) => !read)) saveAlertLog(log.map((entry) => ({ ...entry, read: true })));
}
