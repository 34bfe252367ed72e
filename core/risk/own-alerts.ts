import type { EaAlertWords } from "../../shared/alert-kinds.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { EaAlert } from "../bridge/records.ts";
import { pricesSince, type Span } from "../broker/prices-since.ts";
import type { Runtime } from "../runtime.ts";
import type { AlertRule, ExpertRule, KnownExpert } from "../store/expert-rules.ts";
import { canHaveRung } from "./can-have-rung.ts";
import type { TradeGuard } from "./guard.ts";

/** Its terminal may be on another account for some days. */
const MOST_MINUTES = 10_000;

/** Stands for the number of an alert that the expert has yet to tell. */
const BEING_SET = 0;

type Asked = Pick<EaAlert, "kind" | "threshold"> & { symbol?: string };

/** Whether both ring for the same thing. */
export const isAlike = (one: Asked, other: Asked): boolean =>
  one.kind === other.kind && one.threshold === other.threshold && (one.symbol ?? "") === (other.symbol ?? "");

type Told = Asked & Pick<EaAlert, "id"> & Partial<Pick<EaAlert, "state" | "changed">>;

/** What the account's expert of now is known to keep, for whichever account. */
export const knownAlerts = ({ bridge, audit }: Runtime, account: string): KnownExpert["alerts"] =>
  audit.rules.knownExpert(bridge.expertOf(account) ?? "")?.alerts ?? [];

/** The account for which the expert that `account` has now was given this alert, as far as that is known. */
function ownerOf(rt: Runtime, account: string, alert: Told): string | undefined {
  const alerts = knownAlerts(rt, account).filter((one) => isAlike(one, alert));
  return (alerts.find(({ id }) => id === alert.id) ?? alerts.find(({ id }) => id === BEING_SET))?.account;
}

/**
 * Notes whose alert the expert is about to get: its terminal may log in to another account before anybody has heard the
 * alert's number, and it would be taken for one of that account.
 */
export function noteSetting({ bridge, audit }: Runtime, key: string, { kind, threshold, symbol = "" }: Asked): void {
  const expert = bridge.expertOf(key);
  const known = audit.rules.knownExpert(expert ?? "");
  if (!expert || !known) return;
  const alert = { id: BEING_SET, kind, threshold, symbol, account: key };
  audit.rules.keepExpert(expert, { ...known, alerts: [...known.alerts, alert] });
}

/**
 * Notes whose alerts the account's expert keeps. Another copy of the program may have set the others, for any account.
 * `asked`: the known ones as the list was asked for; what was set since may be missing in it.
 */
export function noteOwners(rt: Runtime, key: string, listed: readonly EaAlert[], asked: KnownExpert["alerts"]): void {
  const expert = rt.bridge.expertOf(key);
  if (!expert) return;
  const noted = rt.audit.rules.of(key);
  const isOwn = (alert: EaAlert) =>
    noted.some((rule) => rule.action === "alert" && !rule.found && rule.id === alert.id && isAlike(rule, alert));
  const alerts = listed.flatMap((alert) => {
    const { id, kind, threshold, symbol } = alert;
    const account = ownerOf(rt, key, alert) ?? (isOwn(alert) ? key : undefined);
    return account ? [{ id, kind, threshold, symbol, account }] : [];
  });
  const since = knownAlerts(rt, key).filter(
    (one) => ![...listed, ...asked].some((other) => other.id === one.id && isAlike(other, one)),
  );
  const known = rt.audit.rules.knownExpert(expert);
  rt.audit.rules.keepExpert(expert, { ...known, account: key, alerts: [...alerts, ...since] });
}

/** The accounts on which this very alert has rung, as far as that was heard. */
function rungOn({ events }: Runtime, { id, threshold, state, changed }: Told): (string | null)[] {
  if (state !== "fired" || changed === undefined) return [];
  return events
    .recent({ kind: "alert", account: null, sinceUnix: changed - 1, untilUnix: changed + 2 })
    .filter(({ data }) => data.id === id && data.threshold === threshold)
    .map(({ account }) => account);
}

/**
 * Whether the expert was given this alert while its terminal was logged in to another account. What was only found in an expert
 * may be of any account, so it stays.
 */
export function isOthersAlert(rt: Runtime, account: string, alert: Told): boolean {
  const owner = ownerOf(rt, account, alert);
  if (owner) return owner !== account;
  const noted = rt.audit.rules.alerts(alert.id).filter(({ rule }) => isAlike(rule, alert));
  const rung = rungOn(rt, alert);
  if (rung.includes(account) || noted.some((one) => one.account === account)) return false;
  const others = [...rung, ...noted.filter(({ rule }) => !rule.found).map((one) => one.account)];
  return others.some((other) => other !== null && !rt.bridge.isConnected(other));
}

/**
 * The alerts that an expert keeps of its account. A terminal that logs in to another one takes along those of the account
 * before, which would ring for the wrong figures, and only once. They are taken out of it here, but stay noted: their own
 * account gets them again once it is back, except for those that had rung before. So does what has rung for the wrong figures.
 */
export async function ownAlerts(rt: Runtime, { key, broker, guard }: TradingAccount): Promise<EaAlert[]> {
  deletedOut.delete(guard);
  const asked = knownAlerts(rt, key);
  const listed = await broker.listAlerts();
  // At once: on a slow line, more are set while the others are being taken out.
  noteOwners(rt, key, listed, asked);
  const others = listed.filter((alert) => isOthersAlert(rt, key, alert));
  for (const alert of others) {
    const { id, kind, symbol, threshold, changed: time } = alert;
    const owner = ownerOf(rt, key, alert);
    rt.log(`alert ${id}: it isn't one of ${key}, to which its terminal is logged in now; removed from the EA`);
    await broker.deleteAlerts(id);
    for (const { account, rule } of rt.audit.rules.alerts(id)) {
      if (!isAlike(rule, alert)) continue;
      if (account === owner && rangUnheard(rt, key, alert)) {
        rt.events.addPushed({ event: "alert", time, id, kind, symbol, threshold }, account);
        rt.audit.rules.drop(account, rule);
      } else if (!rt.bridge.isConnected(account)) rt.audit.rules.keep(account, { ...rule, out: true });
    }
  }
  const own: EaAlert[] = [];
  for (const alert of listed) {
    if (others.includes(alert)) continue;
    if (!isUnheard(rt, key, alert) || (await canHaveRung(broker, alert))) own.push(alert);
    else {
      rt.log(`alert ${alert.id}: it has rung for the figures of another account, and not of ${key}; set again`);
      await broker.deleteAlerts(alert.id);
    }
  }
  return own;
}

/** Whether an alert on a figure of the account is told as fired, which nobody has heard, and its user still waits for it. */
const isUnheard = (rt: Runtime, account: string, alert: EaAlert): boolean =>
  alert.state === "fired" &&
  alert.symbol === "" &&
  !rungOn(rt, alert).includes(account) &&
  rt.audit.rules.of(account).some((rule) => rule.action === "alert" && rule.id === alert.id && isAlike(rule, alert));

/**
 * Whether it has rung in MT5 for a price while the program was closed. For whose figures the others have rung then nobody
 * knows: they may have been another account's.
 */
function rangUnheard({ bridge, startedAt }: Runtime, account: string, { symbol, state, changed }: EaAlert): boolean {
  return state === "fired" && symbol !== "" && changed < (bridge.brokerTimeAt(account, startedAt) ?? 0);
}

/**
 * When the price first came to the level of an alert after its account had lost its expert to another one, by the broker's
 * clock; nothing where it didn't, or nobody can tell. A candle that had begun before may be older than the alert.
 */
export async function reachedUnwatched(
  { bridge }: Runtime,
  { key, broker }: TradingAccount,
  { kind, threshold, symbol, strayed }: AlertRule,
): Promise<number | undefined> {
  const from = strayed && bridge.brokerTimeAt(key, Date.parse(strayed));
  if (!symbol || !from) return undefined;
  const candles = (await pricesSince({ broker }, symbol, from, MOST_MINUTES)) ?? [];
  const isReached = ({ high, low }: Span) => (kind === "price_above" ? high >= threshold : low <= threshold);
  return candles.find((candle) => candle.time > from && isReached(candle))?.time;
}

const isOut = (rule: ExpertRule): rule is AlertRule => rule.action === "alert" && rule.out === true;

/** The account's alerts that have left its expert: nobody watches them until its terminal is back on it. */
export function alertsOut({ audit, book, bridge }: Runtime, account: string): (EaAlertWords & { id: number })[] {
  if (bridge.isConnected(account)) return [];
  const currency = book.get(account)?.last?.currency;
  return audit.rules
    .of(account)
    .filter(isOut)
    .map(({ id, kind, threshold, symbol }) => ({ id, kind, threshold, symbol, currency }));
}

/** Of those, what their user has deleted since, and may put back. */
const deletedOut = new WeakMap<TradeGuard, readonly AlertRule[]>();

export function alertsDeletedOut({ accounts, bridge }: Runtime, account: string): number[] {
  const guard = accounts.get(account)?.guard;
  return guard && !bridge.isConnected(account) ? (deletedOut.get(guard) ?? []).map(({ id }) => id) : [];
}

/** Its note is all there is of an alert that no expert has: without it, it doesn't come back. Answers whether it was one. */
export function deleteOut({ audit, bridge }: Runtime, { key, guard }: TradingAccount, id: number | string): boolean {
  const rule = audit.rules
    .of(key)
    .filter(isOut)
    .find((one) => one.id === id);
  if (bridge.isConnected(key) || !rule) return false;
  audit.rules.drop(key, rule);
  deletedOut.set(guard, [...(deletedOut.get(guard) ?? []), rule]);
  return true;
}

/** Its account gets it again after all, as soon as its terminal is back. */
export function putOutBack(
  { audit, bridge }: Runtime,
  { key, guard }: TradingAccount,
  asked: Asked,
): AlertRule | undefined {
  const deleted = deletedOut.get(guard) ?? [];
  const rule = deleted.find((one) => isAlike(one, asked));
  if (bridge.isConnected(key) || !rule) return undefined;
  deletedOut.set(
    guard,
    deleted.filter((one) => one !== rule),
  );
  audit.rules.keep(key, rule);
  return rule;
}
