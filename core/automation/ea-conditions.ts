import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import { because, isFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { reasonOf } from "../bridge/expert-words.ts";
import { RETCODE_TIMEOUT, retcodeOf } from "../bridge/no-answer.ts";
import type { EaCondEntry, EaCondGuard, EaCondParams, EaEvent, TradeReply } from "../bridge/records.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { isUnknown } from "../broker/symbol-names.ts";
import { arrangedBy, callerNamed } from "../call/call.ts";
import { brokerTimeAt, findOrder, foundTickets } from "../desks/find-order.ts";
import { lookUntil } from "../desks/looks.ts";
import type { CondOrder } from "../risk/conditional.ts";
import { addWarnings, noteFilled } from "../risk/filled.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { tellEach } from "../risk/tell-each.ts";
import { insideHours } from "../risk/timing.ts";
import type { Runtime } from "../runtime.ts";
import type { AuditOutcome } from "../store/audit.ts";
import { expertsShare } from "./ea-room.ts";
import { hasOrder, maybeSent, searchFor, sentOn } from "./maybe-sent.ts";
import {
  type ConditionalRow,
  endUnsent,
  expire,
  type Filled,
  noteHeldBack,
  noteSent,
  tellExpired,
  tellOnBoth,
  tellUnsent,
} from "./outcome.ts";
import { heldBack, mayBeSentElsewhere, passedUnseen } from "./passed.ts";
import type { ConditionalOrder } from "./records.ts";

/** The limits are sent again after this long even when nothing changed. */
const GUARD_EVERY_MS = 30_000;
const LIST_EVERY_MS = 5_000;
/** How often the list is read while the program knows of no order that the expert keeps. */
const IDLE_LIST_MS = 60_000;
/** An order younger than this may still be on its way to the expert. */
const ARM_GRACE_MS = 10_000;
const SILENT_MS = 7 * 86_400_000;
/** So long an order must have fitted again before it goes back to the expert: the results that decide this move all the time. */
const FITS_MS = 10_000;
/** So long the emergency stop, a save of limits and a quit wait for a terminal. */
const TELL_MS = 3000;

interface EaCondState {
  /** The limits as last sent. */
  guard: string;
  guardAt: number;
  listAt: number;
  /** Read the expert's list at the next look. */
  dirty: boolean;
  /** Whether the list was read since the expert connected. */
  listed?: boolean;
  /** When the limits last had no room for the orders that are watched here, by their id. */
  unfit: Map<number, number>;
  /**
   * The broker's time at which the expert was done with an order, by its id. The expert tells it at that moment alone: its
   * list has no times.
   */
  doneAt: Map<number, number>;
  /** It is connected, but did not take the limits when they were last sent. */
  deaf?: boolean;
}

const states = new Map<string, EaCondState>();

function stateOf(account: string): EaCondState {
  let state = states.get(account);
  if (!state) {
    state = { guard: "", guardAt: 0, listAt: 0, dirty: true, unfit: new Map(), doneAt: new Map() };
    states.set(account, state);
  }
  return state;
}

/** The expert's list has changed, or is about to. */
export function eaCondsDirty(account: string): void {
  stateOf(account).dirty = true;
}

/** The expert tells that it is done with an order. */
export function eaCondDone(account: string, { id, time }: EaEvent): void {
  if (time !== undefined) stateOf(account).doneAt.set(Number(id), time);
  eaCondsDirty(account);
}

/** Forgets what was sent and read: after a new connection the expert may be another one. */
export function eaCondsReset(account: string): void {
  states.delete(account);
}

/** Whether the order's time ended so long ago that nobody will tell any more what the expert did with it. */
export function eaCondSilent(row: ConditionalRow, now: number): boolean {
  return now - Date.parse(row.due_at) > SILENT_MS;
}

export function eaParams(
  id: number,
  { condition, after_bar }: Pick<ConditionalOrder, "condition" | "after_bar">,
  dueAt: string,
  createdBy: string,
  order: CondOrder,
): EaCondParams {
  return {
    id,
    cond: condition.type,
    level: condition.level,
    ...(condition.timeframe && { tf: condition.timeframe }),
    after: after_bar,
    due: Math.floor(Date.parse(dueAt) / 1000),
    by: createdBy,
    ...order,
  };
}

/** Sends the limits as they are now, unless the expert has them: by `everyMs` it gets them again all the same. */
export async function sendGuard(rt: Runtime, everyMs = 0): Promise<void> {
  const { key, broker, guard } = rt.account();
  const state = stateOf(key);
  let limits: EaCondGuard;
  try {
    limits = await guard.condGuard();
    const text = JSON.stringify(limits);
    if (text === state.guard && Date.now() - state.guardAt < everyMs) return;
    // Noted before the answer: the expert keeps what was sent last, not what was answered last.
    Object.assign(state, { guard: text, guardAt: Date.now() });
    await broker.condGuard(limits);
  } catch (error) {
    Object.assign(state, { guard: "", deaf: true });
    throw error;
  }
  state.deaf = false;
  noteTaken(rt, key, { ea_sends: !limits.dry && !limits.paused, ea_limits: limitsToKeep(guard) });
}

const leftToExperts = (rt: Runtime, account: string) =>
  rt.automations.list("conditional", { status: "pending", account }).filter(({ data }) => data.runner === "ea");

/** Those that the account's expert of now keeps. */
const keptOn = (rt: Runtime, account: string) => leftToExperts(rt, account).filter((row) => !isWithAnother(rt, row));

/**
 * Whether another expert was given it, and may still keep it: its terminal is away or on another account, and the one that the
 * account has now can't speak for it. Given to both, the order would go out twice.
 */
export const isWithAnother = ({ bridge }: Runtime, { account, data }: ConditionalRow): boolean =>
  data.runner === "ea" && !!account && !!data.ea_expert && bridge.isAnother(account, data.ea_expert);

/** Whether the order has to wait for the return of the expert that keeps it. Its user is told. */
export function awaitsExpert(rt: Runtime, row: ConditionalRow, now: number): boolean {
  if (!isWithAnother(rt, row)) return false;
  const why = [because("conditional_with_another", { cancelled: false })];
  if (heldBack(rt, row, why, now)) noteHeldBack(rt, row, why);
  return true;
}

/** In the account's currency; 0 for an order of an earlier version, which didn't note it. */
export const lossAtStop = ({ data }: ConditionalRow): number => -(data.loss_if_sl?.amount ?? 0);

type Told = Required<Pick<ConditionalOrder, "ea_sends" | "ea_limits">>;

/** Written with the orders: also after a restart it is known what an expert does that is away. */
function noteTaken(rt: Runtime, account: string, told: Told): void {
  for (const { id, data } of keptOn(rt, account)) {
    const isNoted = data.ea_sends === told.ea_sends && data.ea_limits === told.ea_limits;
    if (!isNoted) rt.automations.note(id, { data: { ...data, ...told } });
  }
}

/** The limits on a conditional order, in one text: those that the expert is sent, and the symbols that are watched here. */
const KEPT_LIMITS: readonly (keyof RiskLimits)[] = [
  "max_lot_per_order",
  "max_assistant_entries",
  "allowed_symbols",
  "max_daily_loss_usd",
  "max_risk_per_trade_usd",
  "max_spread_points",
  "trading_hours_wib",
  "news_block_minutes",
  "unseen",
];
const limitsToKeep = ({ limits }: TradeGuard): string => JSON.stringify(limits, [...KEPT_LIMITS]);

/** What an expert goes by that was told just now. */
export const toldNow = (rt: Runtime): Told => ({
  ea_sends: expertsSend(rt),
  ea_limits: limitsToKeep(rt.account().guard),
});

/** Whether an expert would really send the orders that it keeps, were it told now. */
const expertsSend = (rt: Runtime): boolean => rt.mode === "LIVE" && !rt.aiPause();

/** The orders whose expert is out of reach. */
function unreached(rt: Runtime, account: string): ConditionalRow[] {
  const rows = [...leftToExperts(rt, account), ...cancelledInExperts(rt, account)];
  const isThere = rt.bridge.isConnected(account) && !stateOf(account).deaf;
  return isThere ? rows.filter((row) => isWithAnother(rt, row)) : rows;
}

/** It was cancelled here, and its expert has never answered that. */
const isCancelUnheard = ({ status, created_at, data }: ConditionalRow): boolean =>
  status === "cancelled" && data.ended_at === undefined && Date.now() - Date.parse(created_at) < SILENT_MS;

const isArmed = ({ data }: ConditionalRow): boolean => data.runner === "ea" && data.ea_sends !== false;

/** It was cancelled here, and its expert may send it all the same. */
export const isStillToRemove = (row: ConditionalRow): boolean => isArmed(row) && isCancelUnheard(row);

/** Whether its expert is away, and may have sent it meanwhile. */
export function maySendUnheard(rt: Runtime, row: ConditionalRow): boolean {
  const { status, account } = row;
  const isThere = (status === "pending" && isArmed(row)) || isStillToRemove(row);
  return isThere && !!account && (!rt.bridge.isConnected(account) || isWithAnother(rt, row));
}

const cancelsUnheard = (rt: Runtime, account?: string): ConditionalRow[] =>
  rt.automations.list("conditional", { status: "cancelled", account }).filter(isCancelUnheard);

/** The orders that were cancelled here and that their expert may send all the same, also on an account that was removed. */
export const cancelledInExperts = (rt: Runtime, account?: string): ConditionalRow[] =>
  cancelsUnheard(rt, account).filter((row) => isArmed(row) && Date.parse(row.due_at) > Date.now());

/** Those of known accounts: their expert hears of the cancel only while this program is open, so they count as waiting. */
export const stillToRemove = (rt: Runtime, account?: string): ConditionalRow[] =>
  cancelledInExperts(rt, account).filter((row) => rt.accounts.has(row.account!));

/** The expert holds a cancelled order no more. */
function noteHeard(rt: Runtime, { id, data }: ConditionalRow): void {
  const { error: _, why, ...kept } = data;
  const reason = isFor(why, "conditional_untaken") && because("conditional_taken_back");
  const told = reason && { error: toAi(reason), why: [reason] };
  rt.automations.note(id, { data: { ...kept, ...told, ended_at: new Date().toISOString() } });
}

/** Those whose expert still goes by the mode, or the pause, of before. */
export const underOldMode = (rt: Runtime, account: string): ConditionalRow[] =>
  unreached(rt, account).filter(({ data }) => data.ea_sends === !expertsSend(rt));

/** Those that it would send within the limits of before. */
export function underOldLimits(rt: Runtime, account: string): ConditionalRow[] {
  const known = rt.accounts.get(account);
  if (!known) return [];
  const now = limitsToKeep(known.guard);
  return unreached(rt, account).filter(({ data }) => data.ea_sends && data.ea_limits && data.ea_limits !== now);
}

/**
 * Tells every expert at once how the mode, the pause and the limits stand now, and takes out of it what those refuse.
 * Answers the accounts where orders wait and that it didn't reach: there they still go out as before.
 */
export async function tellExperts(rt: Runtime): Promise<{ account: string; orders: number }[]> {
  const told = new Set<string>();
  const tell = async () => {
    const { key, broker } = rt.account();
    try {
      const keeps = broker.condSupported();
      if (keeps) await sendGuard(rt);
      told.add(key);
      if (!keeps || leftToExperts(rt, key).length === 0) return;
      await followEntries(rt, key, await broker.condList());
      await takeOut(rt, key, await expertsShare(rt, key));
    } catch (error) {
      eaCondsDirty(key);
      rt.log(`what holds its orders back did not reach the EA of ${key}: ${errorText(error)}`);
    }
  };
  const all = Promise.all(rt.online().map(({ key }) => rt.withAccount(key, tell)));
  await Promise.race([all, sleep(TELL_MS, undefined, { ref: false })]);
  for (const { key } of rt.online()) if (!told.has(key)) stateOf(key).deaf = true;
  const unreached = new Map<string, number>();
  const waiting = [...rt.automations.list("conditional", { status: "pending" }), ...cancelledInExperts(rt)];
  for (const row of waiting) {
    const { account, data } = row;
    if (!account || data.runner !== "ea" || (told.has(account) && !isWithAnother(rt, row))) continue;
    unreached.set(account, (unreached.get(account) ?? 0) + 1);
  }
  return [...unreached].map(([account, orders]) => ({ account, orders }));
}

/**
 * Brings one account's expert and the program's table into step. The table says which orders exist, the expert what
 * became of them: it also sends them while this program is closed. Runs in the account's context; `waiting` are its
 * pending orders that the expert keeps.
 */
export async function syncEaConds(rt: Runtime, account: string, waiting: ConditionalRow[], now: number): Promise<void> {
  await sendGuard(rt, GUARD_EVERY_MS);
  const state = stateOf(account);

  const every = waiting.length > 0 ? LIST_EVERY_MS : IDLE_LIST_MS;
  if (state.dirty || now - state.listAt >= every) {
    // Clear the flag before reading the list, so that a change during the reading is read at the next look.
    Object.assign(state, { dirty: false, listAt: now });
    try {
      const cancelled = new Set(cancelsUnheard(rt, account).map(({ id }) => id));
      const entries = await rt.account().broker.condList();
      await followEntries(rt, account, entries);
      const held = new Set(entries.map(({ id }) => id));
      // The expert has dropped them by now. A cancel that began meanwhile looks after itself.
      for (const row of cancelsUnheard(rt, account).filter(({ id }) => cancelled.has(id))) {
        if (!held.has(row.id) && (isWithAnother(rt, row) || (await endedUnseen(rt, row, now)))) continue;
        noteHeard(rt, row);
      }
      for (const row of waiting) if (!held.has(row.id)) await armAgain(rt, row, now);
    } catch (error) {
      state.dirty = true;
      throw error;
    }
    state.listed = true;
  }

  const share = await expertsShare(rt, account);
  // An order that has gone out since the list was read would count twice: as open, and as waiting.
  if (state.dirty) return;
  await takeOut(rt, account, share);
  await giveBack(rt, account, share, now);
}

/** Whether it is known which orders the expert keeps: before that, this program watches none that it may keep, too. */
export const isListed = (rt: Runtime, account: string): boolean =>
  !rt.account().broker.condSupported() || stateOf(account).listed === true;

/**
 * Before this program sends the orders that were triggered here: the expert keeps no more than still fits beside them, even if
 * the line breaks right after. Runs in the account's context.
 */
export async function makeWay(rt: Runtime): Promise<void> {
  const { key, broker } = rt.account();
  if (!broker.condSupported() || keptOn(rt, key).length === 0) return;
  const leaving = rt.automations.list("conditional", { status: "triggered", account: key });
  await takeOut(rt, key, await expertsShare(rt, key, leaving));
}

/**
 * Takes out of the expert what isn't its share. From the next look on this program watches those orders. If a condition comes
 * true, the limits of that moment decide: who lowers one for a while loses nothing that waits.
 */
async function takeOut(rt: Runtime, account: string, share: ReadonlySet<number>): Promise<void> {
  for (const row of keptOn(rt, account)) {
    // What the expert is only being given is looked at by whoever gives it.
    if (!row.data.ea_params || share.has(row.id)) continue;
    const removed = (await rt.account().broker.condDel(row.id)) as Partial<EaCondEntry> | undefined;
    const status = removed?.status;
    const isTaken = !keptOn(rt, account).some(({ id }) => id === row.id);
    // It may have been triggered since the list was read.
    if (status && status !== "pending") await settle(rt, row, { status, result: "" });
    // Others may take it out at the same time. If nobody did, the expert has lost it.
    else if (status || isTaken || !(await endedUnseen(rt, row, Date.now()))) watchHere(rt, row);
  }
}

/** The order isn't in the expert, and doesn't go there for now. */
export function watchHere(rt: Runtime, { id, account }: ConditionalRow): void {
  if (setRunner(rt, id, undefined)) stateOf(account!).unfit.set(id, Date.now());
}

/** Gives the expert those of its share that this program watches. */
async function giveBack(rt: Runtime, account: string, share: ReadonlySet<number>, now: number): Promise<void> {
  // The expert that was pushed out may still keep some.
  if (rt.bridge.hasRival(account)) return;
  const { unfit } = stateOf(account);
  for (const row of rt.automations.list("conditional", { status: "pending", account })) {
    const { id, data } = row;
    if (data.runner === "ea" || Date.parse(row.due_at) <= now) continue;
    if (!share.has(id)) unfit.set(id, now);
    if (now - (unfit.get(id) ?? 0) < FITS_MS) continue;
    if (mayBeSentElsewhere(rt, row, now) && (await endedUnseen(rt, row, now))) continue;
    await arm(rt, row, now);
  }
}

async function followEntries(rt: Runtime, account: string, entries: readonly EaCondEntry[]): Promise<void> {
  const unknown: EaCondEntry[] = [];
  try {
    for (const entry of entries) await followEntry(rt, account, entry, unknown);
  } finally {
    if (unknown.length > 0) tellRemoved(rt, account, unknown);
  }
}

/** Their user counts on them: an older copy of the data folder may have been put back, or the data may have begun anew. */
function tellRemoved(rt: Runtime, account: string, orders: readonly EaCondEntry[]): void {
  const time = rt.bridge.brokerTime(account) ?? undefined;
  for (const { id, symbol, level } of orders) {
    const why = [because("conditional_unknown", { level })];
    rt.bridge.tellEvent(account, { event: "refused", time, symbol, why, conditional: id });
  }
  const removed = { account, orders: orders.map(({ id, symbol, level }) => ({ id, symbol, level })) };
  const token = `removed-${account}-${orders.map(({ id }) => id).join("-")}`;
  try {
    rt.audit.outgoing({ token, action: "removed", request: removed, account });
    void tellRemovedConditionals(rt, account);
  } catch (error) {
    rt.log("removed orders could not be written down, and are told only once:", errorText(error));
    rt.hooks
      .onConditionalsRemoved(removed)
      .catch((error) => rt.log("the user could not be told of removed orders:", errorText(error)));
  }
}

/** The expert no longer has them, so that nobody else would tell of them at the next start, if their user hasn't answered. */
export async function tellRemovedConditionals(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known) return;
  await tellEach(rt, known, rt.audit.removedConditionals(account), async ({ token, request }) => async () => {
    await rt.hooks.onConditionalsRemoved(request);
    rt.audit.arrived(token);
  });
}

/** Adds those to `unknown` that waited in the expert, and were taken out of it since this program doesn't know them. */
async function followEntry(rt: Runtime, account: string, entry: EaCondEntry, unknown: EaCondEntry[]): Promise<void> {
  const { id, status } = entry;
  const row = rowOf(rt, entry);
  if (row?.account === account && status === "pending") {
    await checkWaiting(rt, row, entry);
    return;
  }
  if (!row) rt.log(`conditional ${id}: the EA holds one this app does not know (${status}); removed from the EA`);
  else if (status !== "pending") {
    await settle(rt, row, entry);
    // Until it is on disk, a restart hears of it from the expert alone.
    if (!rt.automations.isWritten(id)) return;
  }
  const removed = (await rt.account().broker.condDel(id)) as Partial<EaCondEntry> | undefined;
  const isWaiting = removed?.status === "pending";
  if (!row && isWaiting) unknown.push(entry);
  if (!row || status !== "pending") return;
  // It may have been triggered since the list was read.
  if (removed?.status && !isWaiting) await settle(rt, row, { status: removed.status, result: "" });
  else leaveBehind(rt, row);
}

/**
 * The terminal was logged in to another account when it was given this order. It was taken out of the expert, so nobody
 * watches it until its own account is back.
 */
function leaveBehind(rt: Runtime, { id, account }: ConditionalRow): void {
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending" || !account) return;
  // Its account has another expert by now: that one may have it, unless the order waits for this one.
  const awaitsThis = isWithAnother(rt, row) && row.data.ea_expert === rt.bridge.expertOf(rt.account().key);
  if (rt.bridge.isConnected(account) && !awaitsThis) return;
  rt.log(`conditional ${id}: its terminal is on another account now; removed from the EA until ${account} is back`);
  rt.automations.note(id, { data: { ...row.data, runner: undefined } });
}

/** Takes an order out of the expert if it has ended here. One that this program watched under an older expert is the expert's. */
async function checkWaiting(rt: Runtime, row: ConditionalRow, entry: EaCondEntry): Promise<void> {
  if (row.status === "pending") return void setRunner(rt, row.id, "ea");
  const removed = (await rt.account().broker.condDel(row.id)) as Partial<EaCondEntry> | undefined;
  // The order may have been triggered since the list was read.
  if (removed?.status && removed.status !== "pending") await settle(rt, row, { ...entry, status: removed.status });
}

/** Notes who watches the order from now on, and answers whether it still waits. */
function setRunner(rt: Runtime, id: number, runner: "ea" | undefined): boolean {
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending") return false;
  const ea_expert = runner && rt.bridge.expertOf(row.account!);
  if (row.data.runner !== runner || row.data.ea_expert !== ea_expert)
    rt.automations.note(id, { data: { ...row.data, runner, ea_expert, ...(runner && toldNow(rt)) } });
  return true;
}

/** The row that the expert's entry stands for; nothing when the entry comes from elsewhere, such as an older install. */
function rowOf(rt: Runtime, { id, symbol, level }: EaCondEntry): ConditionalRow | undefined {
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional") return undefined;
  // An order that this program watched under an older expert counts, too: the new one may have sent it.
  if (row.data.runner !== "ea" && !row.data.ea_params) return undefined;
  return row.data.symbol === symbol && sameLevel(row.data.condition.level, level) ? row : undefined;
}

const sameLevel = (a: number, b: number) => Math.abs(a - b) <= 1e-7 * Math.max(1, Math.abs(a));

/**
 * Ends an order that may have been sent unseen, by the expert that has lost it or by another copy of this program.
 * Answers false if it surely wasn't: only then may the order wait on, or one condition could send two orders.
 */
export async function endedUnseen(rt: Runtime, row: ConditionalRow, now: number): Promise<boolean> {
  if (!(await maybeSent(rt, row, now))) return false;
  end(rt, row, "unknown", [because(row.data.runner === "ea" ? "conditional_maybe_sent" : "conditional_twice")]);
  return true;
}

/** For a cancel: if MT5 can't tell whether it sent the order, end it as unknown, or it would be armed again. */
export async function endUnheld(rt: Runtime, row: ConditionalRow, now: number): Promise<void> {
  try {
    await endedUnseen(rt, row, now);
  } catch {
    end(rt, row, "unknown", [because("conditional_untold")]);
  }
}

/** Ends an order whose level was passed while nobody watched: its maker decides anew, at today's price. */
export function endPassed(rt: Runtime, row: ConditionalRow, price: number): void {
  end(rt, row, "rejected", [because("conditional_passed", { level: row.data.condition.level, price })]);
}

/** Ends an order whose symbol the broker has no more, such as after it renamed them all: it would wait in vain. */
export async function endedUnoffered(rt: Runtime, row: ConditionalRow): Promise<boolean> {
  const { symbol } = row.data;
  if (!(await isUnknown(rt.account().broker, symbol))) return false;
  end(rt, row, "rejected", [because("symbol_unknown", { symbol })]);
  return true;
}

function end(rt: Runtime, row: ConditionalRow, outcome: "rejected" | "unknown", why: readonly Reason[]): void {
  if (!rt.automations.claim(row.id, row.status, "failed")) return;
  endUnsent(rt, row, outcome === "unknown" ? "unknown" : "refused", why);
  record(rt, row, outcome, { error: why.map(toAi).join("; "), why, by: "app" });
}

type Ended = Pick<EaCondEntry, "status" | "result">;

/**
 * Writes down what the expert did with an order. While this program was closed, its terminal may have been on another account
 * than now: an order that was sent is told where it stands.
 */
export async function settle(rt: Runtime, row: ConditionalRow, ended: Ended): Promise<void> {
  const { key } = rt.account();
  const { order } = recordOf(readOutcome(ended.result));
  const on = ended.status === "sent" && typeof order === "number" ? await accountWith(rt, row, order) : key;
  const now = rt.automations.get(row.id);
  if (now?.kind !== "conditional") return;
  const isKnown = recordOf(now.data.result).order === order && order !== undefined;
  if (isKnown && (now.status === "sent" || !on)) return;
  if (on || now.status === "sent") rt.withAccount(on ?? key, () => settleHere(rt, now, ended));
  else endUnfound(rt, now, ended);
}

/** The account that has the order which the expert has sent; nothing if none does that is connected. */
async function accountWith(rt: Runtime, row: ConditionalRow, ticket: number): Promise<string | undefined> {
  const { key } = rt.account();
  // The expert told it from there.
  if (stateOf(key).doneAt.has(row.id) || (await hasOrder(rt, row, ticket))) return key;
  const others = rt.online().filter((other) => other.key !== key);
  for (const other of others) {
    const look = rt.withAccount(other.key, () => hasOrder(rt, row, ticket));
    if (await look.catch(() => false)) return other.key;
  }
  return undefined;
}

/** Its ticket stays with the row: whichever account connects later is asked for it, too. */
function endUnfound(rt: Runtime, row: ConditionalRow, { result }: Ended): void {
  const late = row.status === "cancelled" ? [because("conditional_sent_late")] : [];
  const why = [...late, because("conditional_unfound", { on: rt.account().key })];
  endUnsent(rt, { ...row, data: { ...row.data, result: readOutcome(result) } }, "unknown", why);
  record(rt, row, "unknown", { error: why.map(toAi).join("; "), why, by: "ea" });
}

/**
 * Writes down, once, what the expert did with an order on this account. If the order was cancelled, refused or given up here
 * too late, it exists all the same, and the row must say so.
 */
function settleHere(rt: Runtime, row: ConditionalRow, { status, result }: Ended): void {
  const { key } = rt.account();
  const own = row.account ?? key;
  // An expert that has taken it along to another account doesn't speak for the one that keeps it on its own.
  if (key !== own && status !== "sent" && rt.bridge.isConnected(own)) return;
  const outcome = readOutcome(result);
  const [ticket, before] = [outcome, row.data.result].map((reply) => recordOf(reply).order);
  // An order that this program triggered under an older expert, and the new one sent too, is a second order. So is one that
  // was sent on another account as well, or by another expert.
  const isTwice = ticket !== undefined && before !== undefined && ticket !== before;
  const isAnother = status === "sent" && (row.data.runner !== "ea" || sentOn(row) !== key || isTwice);
  if (row.data.triggered_at && !isAnother) return;
  if (status === "expired") {
    // It may have been given up here with an unknown fate, while MT5 was away. Now MT5 tells it.
    const { error: _, why: __, fate, ...data } = row.data;
    if (expire(rt, row) || row.status !== status || !fate) return;
    rt.automations.note(row.id, { data });
    tellExpired(rt, row);
    return;
  }
  const again =
    status === "sent" && row.status === "sent" ? because("conditional_sent_again", { id: row.id }) : undefined;
  const late = status === "sent" && row.status === "cancelled" ? because("conditional_sent_late") : again;
  const doneAt = stateOf(key).doneAt.get(row.id);
  const sent = status === "sent";
  // What was refused unheard may have been so before its terminal went to this account.
  const isElsewhere = key !== own && (sent || doneAt !== undefined);
  const elsewhere = isElsewhere ? [because("conditional_elsewhere", { id: row.id, on: key, of: own, sent })] : [];
  const filled = filledAt(rt, outcome);
  const triggered_at = new Date(filled?.at ?? Date.now()).toISOString();
  const done_on = key === own ? undefined : key;
  const { error: _, why: __, fate: ___, ...data } = { ...row.data, runner: "ea" as const, triggered_at, done_on };
  const away = [...(doneAt === undefined ? [because("conditional_while_away")] : []), ...elsewhere];
  // Each broker has its own clock.
  const at = key === own ? doneAt : undefined;
  if (status === "failed") {
    const told = whyNotSent(rt, result);
    const retcode = retcodeOf(toAi(told));
    const isOpen = retcode === RETCODE_TIMEOUT;
    const reason = isOpen ? because("order_unsure", { why: [told] }) : told;
    const why = [...away, reason];
    endUnsent(rt, { ...row, data }, isOpen ? "unknown" : "refused", why, at);
    const refusal = retcode === undefined ? "rejected" : "failed";
    record(rt, row, isOpen ? "unknown" : refusal, { error: why.map(toAi).join("; "), why, by: "ea" });
    return;
  }
  const reply: TradeReply = isRecord(outcome) ? outcome : {};
  const remarks = status === "sent" ? [...(late ? [late] : []), ...elsewhere] : [];
  addWarnings(reply, remarks);
  rt.automations.note(row.id, { status, data: { ...data, result: remarks.length > 0 ? reply : outcome } });
  if (status === "sent" && (key !== own || again)) {
    tellOnBoth(rt, row, key, remarks);
    // Where its own expert keeps it, too, that one must drop it.
    eaCondsDirty(own);
  } else noteSent(rt, row, status === "sent", { filled, late });
  if (status === "sent") {
    const noted = isRecord(outcome) ? noteOpened(rt, row, reply) : noteTicket(rt, row, reply);
    void noted.catch((error) => rt.log(`conditional ${row.id}: how it was filled can't be noted: ${errorText(error)}`));
  }
  if (status === "dry_run") tellUnsent(rt, row, [...away, because("simulation_on")], at);
  record(rt, row, status === "sent" ? "executed" : "dry_run", outcome, filled?.at);
}

/**
 * Notes with a sent order what its user must know of its position, also when it was opened while this program was closed:
 * one without its stop may have stood so all night.
 */
async function noteOpened(rt: Runtime, { id, data }: ConditionalRow, reply: TradeReply): Promise<void> {
  if (!reply.deal) return;
  const { broker, guard } = rt.account();
  let { onTrouble } = guard.opts;
  const look = async () => {
    // Not what was listed before the order went.
    await broker.prime({});
    const noted = { ...reply };
    const { audit, limits, opts } = guard;
    const outside = { audit, broker, limits, opts: { ...opts, onTrouble } };
    // Whoever couldn't read it goes on looking, and tells the user by itself.
    onTrouble = undefined;
    const why = await noteFilled(outside, [{ reply: noted, order: data.order }], guard);
    addWarnings(noted, why);
    const row = rt.automations.get(id);
    if (row?.kind === "conditional") rt.automations.note(id, { data: { ...row.data, result: noted } });
    return why;
  };
  await lookUntil(look, (why) => !isFor(why, "levels_unchecked", "volume_unread"), guard.opts.lostMs);
}

/**
 * An expert that is told to drop an order which it has just sent answers no ticket. Without one, a later order like it would
 * be taken for sent as well.
 */
async function noteTicket(rt: Runtime, row: ConditionalRow, reply: TradeReply): Promise<void> {
  const { key, broker, guard } = rt.account();
  const since = brokerTimeAt(row.created_at, await broker.getAccount(), Date.now());
  const found = await findOrder(broker, {
    ...searchFor(rt, { ...row, account: key }, since),
    pauseMs: guard.opts.lostMs,
  });
  const [order] = found ? foundTickets(found).sort((a, b) => b - a) : [];
  const now = rt.automations.get(row.id);
  if (order && now?.kind === "conditional")
    rt.automations.note(row.id, { data: { ...now.data, result: { ...reply, order } } });
}

function whyNotSent(rt: Runtime, result: string): Reason {
  if (!result) return because("conditional_not_sent");
  const reason = reasonOf(result);
  if (isFor([reason], "conditional_above_risk", "conditional_day_loss")) return inCurrency(rt, reason);
  // While the limits are lost the expert is told no figures, which to it looks the same as a currency without a rate.
  const { limits } = rt.account().guard;
  const { unseen, max_orders_per_hour: most, trading_hours_wib: hours } = limits;
  if (unseen && reason.code === "conditional_limit_unclear") return because("limits_unseen");
  // It is told other hours while those orders are used up.
  const isOpen = hours === null || insideHours(hours, Date.now());
  const isHourFull = most !== null && isOpen && reason.code === "conditional_outside_hours";
  return isHourFull ? because("conditional_hour_full", { limit: "max_orders_per_hour", most }) : reason;
}

/** The expert names no currency. */
function inCurrency(rt: Runtime, { code, facts }: Reason): Reason {
  const { loss, most } = facts as Record<"loss" | "most", number | string>;
  const currency = rt.book.get(rt.account().key)?.last?.currency ?? "";
  return { code, facts: { ...facts, loss: Number(loss), most: Number(most), currency } };
}

function readOutcome(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** When the broker filled the order: the expert may have sent it weeks ago, while this program was closed. */
function filledAt(rt: Runtime, outcome: unknown): Filled | undefined {
  const { key: account } = rt.account();
  if (!isRecord(outcome) || typeof outcome.deal !== "number") return undefined;
  const brokerTime = rt.events.dealTime(outcome.deal, account);
  const clock = rt.bridge.brokerClock(account);
  if (brokerTime === undefined || !clock) return undefined;
  return { brokerTime, at: (brokerTime - 3600 * serverUtcOffsetHours(clock.time, clock.readAt)) * 1000 };
}

/** A row that can't be written must not hide what happened to the order. */
function record(
  rt: Runtime,
  { id, created_by, client, data: { symbol, ea_params, order } }: ConditionalRow,
  outcome: AuditOutcome,
  detail: unknown,
  at?: number,
): void {
  try {
    const { guard } = rt.account();
    const row = { id, symbol, request: ea_params ?? order, detail, at };
    arrangedBy(callerNamed(created_by, client), () => guard.condRecord(outcome, row));
  } catch (error) {
    rt.log(`conditional ${id}: the audit log could not be written:`, errorText(error));
  }
}

/** Gives an order to the expert again that it has lost, such as on another computer, or never had. */
async function armAgain(rt: Runtime, row: ConditionalRow, now: number): Promise<void> {
  const { id, data, created_at, due_at } = row;
  const isOver = Date.parse(due_at) <= now;
  if (now - Date.parse(created_at) < ARM_GRACE_MS) return;
  if (await endedUnseen(rt, row, now)) return;
  if (isOver) {
    expire(rt, row);
    return;
  }
  // The expert never confirmed this order. Its maker wasn't told that it waits, and may have set it again.
  if (!data.ea_params) return end(rt, row, "rejected", [because("conditional_cut_short")]);
  if (await endedUnoffered(rt, row)) return;
  // The expert that was pushed out may still keep this order, and would send it as well.
  if (rt.bridge.hasRival(row.account!) || awaitsExpert(rt, row, now)) return;
  if (!(await expertsShare(rt, row.account!)).has(id)) return watchHere(rt, row);
  await arm(rt, row, now);
}

async function arm(rt: Runtime, row: ConditionalRow, now: number): Promise<void> {
  const { id, data } = row;
  const passed = await passedUnseen(rt, row, now);
  if (passed !== undefined) return endPassed(rt, row, passed);
  // Noted first: an order that the expert may hold is never watched here, too. It may have been cancelled since the look began.
  if (!setRunner(rt, id, "ea")) return;
  rt.log(`conditional ${id}: given to the EA again`);
  await rt.account().broker.condAdd(data.ea_params!);
}
