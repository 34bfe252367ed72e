import type { AlertLogRecord } from "../../shared/app-alerts.ts";
import { FIRST_LIMITS } from "../../shared/defaults.ts";
import { errorText } from "../../shared/error-text.ts";
import { recordOf } from "../../shared/is-record.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { AccountSnapshot } from "../../shared/status.ts";
import { closedByBroker } from "../analysis/deals.ts";
import { isSound } from "../bridge/figures.ts";
import type { AccountInfo, TradeReply, TradeRequest } from "../bridge/records.ts";
import { CLOCK_CHANGE_S } from "../broker/server-time.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import { toUsd } from "../broker/usd-rates.ts";
import { limitsLeftWarnings } from "../risk/checks.ts";
import { ownAlerts } from "../risk/own-alerts.ts";
import type { Runtime } from "../runtime.ts";
import type { AuditRecord } from "../store/audit.ts";
import { APP_ALERT } from "../store/events.ts";

const TOLD_ALERTS = 200;
/** A report may be about the day 30 days ago. That began up to a day earlier, on a clock that may have changed since. */
const RECOVERED_DAYS = 32;
const DAY_MS = 86_400_000;

/** Gives this account the rows that were stored before accounts were told apart. */
export function claimOldRows(rt: Runtime, account: string): void {
  const stores = { audit: rt.audit, events: rt.events, journal: rt.journal, equity_log: rt.equityLog };
  for (const [name, store] of Object.entries(stores)) {
    try {
      const rows = store.claimLegacy(account);
      if (rows > 0) rt.log(`${rows} ${name} row(s) from before multi-account now belong to ${account}`);
    } catch (error) {
      rt.log(`could not assign old ${name} rows:`, errorText(error));
    }
  }
}

/**
 * Stores the deals that were made while the terminal or this program was away, and tells of the stops and targets that were
 * hit meanwhile: since the account was last `seen`, or else since `heard` (see `recoverAlerts`). Of an account that nobody has
 * known before, nothing is news. Answers whether it could.
 */
export async function recoverDeals(
  rt: Runtime,
  account: string,
  heard: number | null,
  seen?: string,
): Promise<boolean> {
  const broker = rt.accounts.get(account)?.broker;
  if (!broker?.ready) return false;
  try {
    const awayMs = seen === undefined ? 0 : Date.now() - Date.parse(seen);
    const [{ server_time }, deals] = await Promise.all([
      broker.getAccount(),
      broker.getHistory(Math.max(RECOVERED_DAYS, Math.ceil(awayMs / DAY_MS) + 1)),
    ]);
    const left = seen === undefined ? heard : server_time - awayMs / 1000;
    const since = left === null ? Number.POSITIVE_INFINITY : left - CLOCK_CHANGE_S;
    const missed = deals.filter(
      (deal) => deal.time >= since && closedByBroker(deal) && rt.events.dealTime(deal.ticket, account) === undefined,
    );
    const stored = rt.events.addDealsFromHistory(deals, account);
    if (stored > 0) rt.log(`recovered ${stored} deal(s) from history (${account})`);
    for (const deal of missed) {
      const { ticket, position_id, symbol, type, entry, volume, price, profit, time } = deal;
      const fields = { deal: ticket, position_id, symbol, type, entry, volume, price, profit, time };
      rt.bridge.tellEvent(account, { event: "deal", ...fields, reason: closedByBroker(deal) });
    }
    return true;
  } catch (error) {
    rt.log(`could not reconcile history (${account}):`, errorText(error));
    return false;
  }
}

/**
 * Records the alerts that fired while the line was cut, since an expert tells of each only once, whoever hears it. `heard`
 * is the broker's time when it last was; at its first connection since the program's start there is none. What fired since
 * the account was last `seen` is news all the same. The rest may be weeks old, and is recorded without being told.
 */
export async function recoverAlerts(rt: Runtime, account: string, heard: number | null, seen?: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const since = heard === null ? 0 : heard - CLOCK_CHANGE_S;
  try {
    const fired = (await ownAlerts(rt, known)).filter(({ state, changed }) => state === "fired" && changed >= since);
    if (fired.length === 0) return;
    const awayS = seen === undefined ? Number.NEGATIVE_INFINITY : (Date.now() - Date.parse(seen)) / 1000;
    const left = heard ?? (await known.broker.getAccount()).server_time - awayS;
    // Leave out earlier alerts: an expert may number its alerts anew, and an older one then had the same number.
    const sinceUnix = Math.min(...fired.map(({ changed }) => changed)) - CLOCK_CHANGE_S;
    const told = rt.events.recent({ kind: "alert", account, sinceUnix, limit: TOLD_ALERTS }).map(({ data }) => data);
    for (const { id, kind, symbol, threshold, changed: time } of fired) {
      if (told.some((event) => event.id === id && event.threshold === threshold)) continue;
      // Without its value: the expert lists the present one, not that of the moment.
      const event = { event: "alert", time, id, kind, symbol, threshold };
      if (time < left - CLOCK_CHANGE_S) rt.events.addPushed(event, account);
      else rt.bridge.tellEvent(account, event);
    }
  } catch (error) {
    rt.log(`could not look for missed alerts (${account}):`, errorText(error));
  }
}

/** Keeps that one of the window's own alerts has fired. It may have done so a while ago, when nobody watched it. */
export async function recordAppAlert(rt: Runtime, account: string, { at, ...fired }: AlertLogRecord): Promise<void> {
  const broker = rt.accounts.get(account)?.broker;
  if (!broker) return;
  try {
    // A chart that came along from another account keeps that one's name of its symbol, and so do its alerts.
    const symbol = await resolveSymbol(broker, fired.symbol);
    const time = rt.bridge.brokerTimeAt(account, Date.parse(at));
    rt.events.addPushed({ event: APP_ALERT, time, ...fired, symbol }, account);
  } catch (error) {
    rt.log(`could not store a fired alert (${account}):`, errorText(error));
  }
}

/** What is told of an account while its terminal is away, and the currency of all its amounts. */
function figuresOf(info: AccountInfo, positions: number, orders: number): Omit<AccountSnapshot, "at"> {
  const { balance, equity, profit: floating, margin_level, name, company, currency, leverage } = info;
  return {
    name,
    company,
    currency,
    leverage,
    balance,
    equity,
    floating,
    margin_level: margin_level || null,
    positions,
    orders,
    margin_call_level: info.margin_call_level ?? null,
    stop_out_mode: info.stop_out_mode ?? null,
    trade_mode: info.trade_mode ?? null,
    usd_per_unit: toUsd(1, currency) ?? null,
  };
}

/** Notes what somebody has just read of an account, for whatever reason: its screens may have shown that. */
export function noteRead(
  { book, log }: Runtime,
  account: string,
  info: AccountInfo,
  positions: number,
  orders: number,
): void {
  if (!isSound("account", info)) return;
  book.read(account, figuresOf(info, positions, orders));
  if (info.broker_connected !== false) return;
  try {
    book.keepRead(account);
  } catch (error) {
    // Whoever has read the account, perhaps to close something, goes on.
    log(`could not keep an account's figures (${account}):`, errorText(error));
  }
}

/**
 * Keeps whether it is a netting account. If only its orders have shown that, they have changed what was open, perhaps as they
 * filled with nobody there.
 */
export function noteKind({ accounts, book, log }: Runtime, account: string, netting: boolean, hasShown: boolean): void {
  try {
    book.noteNetting(account, netting);
  } catch (error) {
    log(`could not note whether it is a netting account (${account}):`, errorText(error));
  }
  if (!netting || !hasShown) return;
  const why = [because("netting_shown")];
  accounts.get(account)?.guard.opts.onTrouble?.({ event: "warning", symbol: "", why });
}

/** Has the figures noted that a terminal still tells right after it has lost its broker. */
export async function readCutOff({ accounts, log }: Runtime, account: string): Promise<void> {
  try {
    await accounts.get(account)?.broker.getAccount();
  } catch (error) {
    log(`could not read an account without its broker (${account}):`, errorText(error));
  }
}

/** The account's figures, unless its terminal has just started and may know nothing of it yet. */
async function readFigures({ accounts }: Runtime, account: string) {
  const broker = accounts.get(account)?.broker;
  if (!broker?.ready) return undefined;
  const [info, { length: positions }, { length: orders }] = await Promise.all([
    broker.getAccount(),
    broker.getPositions(),
    broker.getPendingOrders(),
  ]);
  return info.broker_connected === false ? undefined : { info, positions, orders };
}

/** At an account's first connection: nobody could tell until the first record what its amounts are in. */
export async function meetAccount(rt: Runtime, account: string): Promise<void> {
  if (rt.book.get(account)?.last) return;
  try {
    const read = await readFigures(rt, account);
    if (!read?.info.currency) return;
    rt.book.snapshot(account, figuresOf(read.info, read.positions, read.orders));
    const guard = rt.accounts.get(account)?.guard;
    const left = guard ? limitsLeftWarnings(guard) : [];
    const why = left.length > 0 ? left : looseLimits(rt, account);
    if (why.length > 0) guard?.opts.onTrouble?.({ event: "warning", symbol: "", why });
  } catch (error) {
    rt.log(`could not read a new account (${account}):`, errorText(error));
  }
}

/**
 * Whoever loosens the default limits is asked about each other account that they know. One that comes later, perhaps with
 * another size of lot, has them as well.
 */
function looseLimits({ accounts, book, riskFile }: Runtime, key: string): Reason[] {
  const most = accounts.get(key)?.guard.limits.max_lot_per_order ?? 0;
  if (most <= FIRST_LIMITS.max_lot_per_order || book.list().length < 2 || book.get(key)?.demo) return [];
  // An account that was removed from the list and comes back has kept its own.
  if (riskFile().accounts[key]?.max_lot_per_order !== undefined) return [];
  return [because("limits_on_new_account", { most })];
}

/** Notes the account's last figures, for the time while its terminal is away. */
export async function keepFigures(rt: Runtime, account: string, inLog = false): Promise<void> {
  try {
    const read = await readFigures(rt, account);
    // An equity of 0 would be the lowest ever.
    if (!read) return;
    const { info, positions, orders } = read;
    const { balance, equity, profit: floating, margin } = info;
    const margin_level = info.margin_level || null;
    const row = { time: info.server_time, balance, equity, floating, margin, margin_level, positions };
    if (inLog) rt.equityLog.add(row, account);
    rt.book.snapshot(account, figuresOf(info, positions, orders));
  } catch (error) {
    rt.log(`could not record equity (${account}):`, errorText(error));
  }
}

/** The same with the account's equity, of which the risk report says how often it is recorded. */
export const recordEquity = (rt: Runtime, account: string): Promise<void> => keepFigures(rt, account, true);

/** What a request that the broker has taken did, if no deal tells of it. */
function changeBy(request: TradeRequest, { order, changed }: TradeReply) {
  switch (request.action) {
    case "open": {
      const { side, type, volume, price } = request;
      const waits = type !== "market" && order;
      return waits ? { ticket: order, type: `${side}_${type.toUpperCase()}`, volume, price } : undefined;
    }
    case "modify":
    case "modify_order":
      return changed && { ticket: request.ticket, changed };
    case "cancel":
      return { ticket: request.ticket };
    default:
      return undefined;
  }
}

/** For whoever reads later what an AI has done. No AI that waits for events is woken. */
export function recordAiChange(rt: Runtime, record: AuditRecord, ai: string): void {
  const { action, symbol, account, at, isFill, ...step } = record;
  // Of a conditional order, the request doesn't tell its action.
  const request = { ...recordOf(step.request), action } as TradeRequest;
  const change = changeBy(request, recordOf(step.detail));
  // Of one that was filled unseen, its deal tells.
  if (!change || !account || isFill) return;
  try {
    // The expert may have sent it while this program was closed.
    const time = rt.bridge.brokerTimeAt(account, at ?? Date.now());
    rt.events.addAiChange({ ai, action: request.action, symbol: symbol ?? "", ...change, time }, account);
  } catch (error) {
    rt.log(`could not store what an AI has changed (${account}):`, errorText(error));
  }
}

/** For whoever reads the account's events. Nobody is told on the desktop. */
export const noteWarning = (rt: Runtime, account: string, symbol: string, why: readonly Reason[]) =>
  rt.events.addPushed({ event: "warning", symbol, why, time: rt.bridge.brokerTimeAt(account, Date.now()) }, account);
