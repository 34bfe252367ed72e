import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because, isFor, toAi } from "../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { EaCondEntry, EaCondParams } from "../bridge/records.ts";
import type { Ask } from "../bridge/server.ts";
import { takeConditional } from "../bridge/take-conditional.ts";
import { asProgram } from "../call/call.ts";
import { tellEach } from "../risk/tell-each.ts";
import type { Runtime } from "../runtime.ts";
import { expertsShare } from "./ea-room.ts";
import { eaCondsDirty, stateOf } from "./ea-state.ts";
import {
  awaitsExpert,
  cancelledInExperts,
  cancelsUnheard,
  endOf,
  isWithAnother,
  keptOn,
  leftToExperts,
  oldestFirst,
  sendGuard,
  toldNow,
} from "./ea-told.ts";
import { type ConditionalRow, expire } from "./outcome.ts";
import { hasOldPrices, isCutOff, mayBeSentElsewhere, passedUnseen } from "./passed.ts";
import { end, endedUnoffered, endedUnseen, endPassed, settle } from "./settle.ts";

/** The limits are sent again after this long even when nothing changed. */
const GUARD_EVERY_MS = 30_000;
const LIST_EVERY_MS = 5_000;
/** How often the list is read while the program knows of no order that the expert keeps. */
const IDLE_LIST_MS = 60_000;
/** An order younger than this may still be on its way to the expert. */
const ARM_GRACE_MS = 10_000;
/** So long an order must have fitted again before it goes back to the expert: the results that decide this move all the time. */
const FITS_MS = 10_000;
/** So long the emergency stop, a save of limits and a quit wait for a terminal. */
const TELL_MS = 3000;

/** By expert, the orders that it kept before this program began, and had no more when it was first heard since then. */
const dropped = new WeakMap<TradingAccount, Map<string, ReadonlySet<number>>>();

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

/** The expert holds a cancelled order no more. */
function noteHeard(rt: Runtime, { id, data }: ConditionalRow): void {
  const { error: _, why, ...kept } = data;
  const reason = isFor(why, "conditional_untaken") && because("conditional_taken_back");
  const told = reason && { error: toAi(reason), why: [reason] };
  rt.automations.note(id, { data: { ...kept, ...told, ended_at: new Date().toISOString() } });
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
  // One that it has dropped while this program was closed isn't taken out of it, but has ended.
  if (!isListed(rt, key)) await followEntries(rt, key, await broker.condList());
  const leaving = rt.automations.list("conditional", { status: "triggered", account: key });
  await takeOut(rt, key, await expertsShare(rt, key, leaving));
}

/** Accounts whose deals are being looked after, and whether another one came meanwhile. */
const dealing = new WeakMap<TradingAccount, boolean>();

/** Something was opened or closed: the next look is up to a second away, and a breakout may be sooner. */
export async function afterDeal(rt: Runtime): Promise<void> {
  const account = rt.account();
  const { key } = account;
  if (dealing.has(account)) return void dealing.set(account, true);
  try {
    do {
      dealing.set(account, false);
      await makeWay(rt);
      if (keptOn(rt, key).length > 0) await sendGuard(rt);
    } while (dealing.get(account));
  } catch (error) {
    rt.log(`conditional orders after a deal (${key}): ${errorText(error)}`);
  } finally {
    dealing.delete(account);
  }
}

/**
 * Takes out of the expert what isn't its share. From the next look on this program watches those orders. If a condition comes
 * true, the limits of that moment decide: who lowers one for a while loses nothing that waits.
 */
async function takeOut(rt: Runtime, account: string, share: ReadonlySet<number>): Promise<void> {
  for (const row of keptOn(rt, account)) {
    // What the expert is only being given is looked at by whoever gives it.
    if (!row.data.ea_params || (share.has(row.id) && row.data.ea_params.due === endOf(row.due_at))) continue;
    const taken = await rt.account().broker.condDel(row.id);
    const isTaken = !keptOn(rt, account).some(({ id }) => id === row.id);
    // It may have been triggered since the list was read.
    if (taken.status && taken.status !== "pending") await settle(rt, row, taken);
    // Others may take it out at the same time. If nobody did, the expert has lost it.
    else if (taken.status || isTaken || !((await endedUnseen(rt, row, Date.now())) || endedDropped(rt, row))) {
      const now = Date.now();
      // Its end has moved with the computer's clock.
      if (share.has(row.id) && Date.parse(row.due_at) > now) await arm(rt, row, now);
      else watchHere(rt, row);
    }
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
  for (const row of oldestFirst(rt, account)) {
    const { id, data } = row;
    if (data.runner === "ea" || Date.parse(row.due_at) <= now) continue;
    // Past its level, it loses more or less with each move of the price, and would go to and fro.
    if (!share.has(id) || (data.level_passed && unfit.has(id))) unfit.set(id, now);
    if (now - (unfit.get(id) ?? 0) < FITS_MS) continue;
    if (mayBeSentElsewhere(rt, row, now) && (await endedUnseen(rt, row, now))) continue;
    await arm(rt, row, now);
  }
}

async function followEntries(rt: Runtime, account: string, entries: readonly EaCondEntry[]): Promise<void> {
  noteDropped(rt, account, entries);
  const unknown: EaCondEntry[] = [];
  try {
    for (const entry of entries) await followEntry(rt, account, entry, unknown);
  } finally {
    if (unknown.length > 0) tellRemoved(rt, account, unknown);
  }
}

/**
 * Notes which orders the expert has dropped while this program was closed. It lives on, so it hasn't lost them: they were
 * cancelled or sent since, and an older copy of the data folder was put back, or its newest entries were lost.
 */
function noteDropped(rt: Runtime, account: string, entries: readonly EaCondEntry[]): void {
  const expert = rt.bridge.expertOf(account);
  const known = dropped.get(rt.account()) ?? new Map<string, ReadonlySet<number>>();
  if (!expert || known.has(expert)) return;
  const held = new Set(entries.map(({ id }) => id));
  const kept = leftToExperts(rt, account).filter(
    ({ created_at, data }) => data.ea_expert === expert && Date.parse(created_at) < rt.startedAt,
  );
  known.set(expert, new Set(kept.map(({ id }) => id).filter((id) => !held.has(id))));
  dropped.set(rt.account(), known);
}

/**
 * Ends an order that its expert has dropped and that surely wasn't sent, as `endedUnseen` has found: given to it again, it might
 * be sent against its user's will.
 */
function endedDropped(rt: Runtime, row: ConditionalRow): boolean {
  const isDropped =
    dropped
      .get(rt.account())
      ?.get(row.data.ea_expert ?? "")
      ?.has(row.id) ?? false;
  if (isDropped) end(rt, row, "rejected", [because("conditional_dropped")]);
  return isDropped;
}

/** Their user counts on them: an older copy of the data folder may have been put back, or the data may have begun anew. */
function tellRemoved(rt: Runtime, account: string, orders: readonly EaCondEntry[]): void {
  const time = rt.bridge.brokerTimeAt(account, Date.now());
  for (const { id, symbol, level } of orders) {
    const why = [because("conditional_unknown", { level })];
    rt.bridge.tellEvent(account, { event: "refused", time, symbol, why, conditional: id });
  }
  const removed = { account, orders: orders.map(({ id, symbol, level }) => ({ id, symbol, level })) };
  const token = `removed-${account}-${orders.map(({ id }) => id).join("-")}`;
  try {
    rt.audit.outgoing.note({ token, action: "removed", request: removed, account });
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
  await tellEach(rt, known, rt.audit.outgoing.removedConditionals(account), async ({ token, request }) => async () => {
    await rt.hooks.onConditionalsRemoved(request);
    rt.audit.outgoing.arrived(token);
  });
}

/** Adds those to `unknown` that waited in the expert, and were taken out of it since this program doesn't know them. */
async function followEntry(rt: Runtime, account: string, entry: EaCondEntry, unknown: EaCondEntry[]): Promise<void> {
  const { id, status } = entry;
  const row = rowOf(rt, entry);
  if (row?.account === account && status === "pending") {
    await checkWaiting(rt, row);
    return;
  }
  if (!row) rt.log(`conditional ${id}: the EA holds one this app does not know (${status}); removed from the EA`);
  else if (status !== "pending") {
    await settle(rt, row, entry);
    // Until it is on disk, a restart hears of it from the expert alone.
    if (!rt.automations.isWritten(id)) return;
  }
  const taken = await rt.account().broker.condDel(id);
  if (!row && taken.status === "pending") unknown.push(entry);
  if (!row || status !== "pending") return;
  // It may have been triggered since the list was read.
  if (taken.status && taken.status !== "pending") await settle(rt, row, taken);
  else leaveBehind(rt, row, rt.bridge.expertOf(account));
}

/**
 * Takes out of an expert that has just greeted what waits for another account, to which its terminal was logged in before: an
 * older expert would send it on this one. Answers nothing if there is no such order. `account` may have another expert, or none,
 * where this one is turned away.
 */
export function takeOthersOut(rt: Runtime, account: string, expert: string, ask: Ask): Promise<void> | undefined {
  const waiting = [...rt.automations.list("conditional", { status: "pending" }), ...cancelsUnheard(rt)];
  const others = waiting.filter(
    (row) => row.account !== account && row.data.runner === "ea" && (row.data.ea_expert ?? expert) === expert,
  );
  return others.length > 0 ? takeOutOf(rt, account, expert, others, ask) : undefined;
}

async function takeOutOf(
  rt: Runtime,
  account: string,
  expert: string,
  others: readonly ConditionalRow[],
  ask: Ask,
): Promise<void> {
  const ended: [ConditionalRow, Pick<EaCondEntry, "status" | "result">][] = [];
  for (const entry of (await ask("cond_list")) as EaCondEntry[]) {
    const row = rowOf(rt, entry);
    if (!row || !others.some(({ id }) => id === row.id)) continue;
    // Its ticket stays in the expert as well, until that is back on an account.
    if (entry.status !== "pending") {
      ended.push([row, entry]);
      continue;
    }
    const taken = await takeConditional(ask, row.id);
    // It may have been triggered since the list was read.
    if (taken.status && taken.status !== "pending") ended.push([row, taken]);
    else if (row.status === "cancelled") noteHeard(rt, row);
    else leaveBehind(rt, row, expert);
  }
  const known = rt.accounts.get(account);
  if (!known || !rt.bridge.isConnected(account)) return;
  // The account's own expert may be this one, which is asked nothing else until this function has ended.
  for (const [row, how] of ended) {
    void asProgram(() => settle(rt, row, how), known).catch((error) =>
      rt.log(`conditional ${row.id}: ${errorText(error)}`),
    );
  }
}

/**
 * The terminal was logged in to another account when it was given this order. It was taken out of the expert, so nobody
 * watches it until its own account is back.
 */
function leaveBehind(rt: Runtime, { id, account }: ConditionalRow, expert: string | undefined): void {
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending" || !account) return;
  // Its account has another expert by now: that one may have it, unless the order waits for this one.
  const awaitsThis = isWithAnother(rt, row) && row.data.ea_expert === expert;
  if (rt.bridge.isConnected(account) && !awaitsThis) return;
  rt.log(`conditional ${id}: its terminal is on another account now; removed from the EA until ${account} is back`);
  rt.automations.note(id, { data: { ...row.data, runner: undefined, ea_expert: undefined } });
}

/** Takes an order out of the expert if it has ended here. One that this program watched under an older expert is the expert's. */
async function checkWaiting(rt: Runtime, row: ConditionalRow): Promise<void> {
  if (row.status === "pending") return void setRunner(rt, row.id, "ea");
  const taken = await rt.account().broker.condDel(row.id);
  // The order may have been triggered since the list was read.
  if (taken.status && taken.status !== "pending") await settle(rt, row, taken);
}

/** Notes who watches the order from now on, and what the expert is `given` now. Answers whether it still waits. */
function setRunner(rt: Runtime, id: number, runner: "ea" | undefined, given?: EaCondParams): boolean {
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending") return false;
  // An expert before 1.24 can't be told to drop what a newer version of it keeps.
  const isLeft = !runner && !rt.accounts.get(row.account!)?.broker.condSupported();
  const ea_expert = isLeft ? row.data.ea_expert : runner && rt.bridge.expertOf(row.account!);
  const ea_params = given ?? row.data.ea_params;
  const isNoted =
    row.data.runner === runner && row.data.ea_expert === ea_expert && row.data.ea_params?.due === ea_params?.due;
  if (!isNoted)
    rt.automations.note(id, { data: { ...row.data, runner, ea_expert, ea_params, ...(runner && toldNow(rt)) } });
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
  if (endedDropped(rt, row)) return;
  if (await endedUnoffered(rt, row)) return;
  // The expert that was pushed out may still keep this order, and would send it as well.
  if (rt.bridge.hasRival(row.account!) || awaitsExpert(rt, row, now)) return;
  if (!(await expertsShare(rt, row.account!)).has(id)) return watchHere(rt, row);
  await arm(rt, row, now);
}

async function arm(rt: Runtime, row: ConditionalRow, now: number): Promise<void> {
  if (hasOldPrices(rt, now)) return watchHere(rt, row);
  if (isCutOff(rt, now)) return;
  const { id } = row;
  const params = { ...row.data.ea_params!, due: endOf(row.due_at) };
  const passed = await passedUnseen(rt, row, now);
  if (passed !== undefined) return endPassed(rt, row, passed);
  // Noted first: an order that the expert may hold is never watched here, too. It may have been cancelled since the look began.
  if (!setRunner(rt, id, "ea", params)) return;
  rt.log(`conditional ${id}: given to the EA again`);
  // What one may lose depends on all that it keeps.
  await sendGuard(rt, GUARD_EVERY_MS);
  await rt.account().broker.condAdd(params);
}
