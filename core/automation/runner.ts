import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because, reasonsOf, refuse, refusedFor, toAi } from "../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { lineBroke } from "../broker/line.ts";
import { arrangedBy, callerNamed, sleptSince } from "../call/call.ts";
import { sendNoted } from "../desks/send-noted.ts";
import { withoutWaiting } from "../replace-file.ts";
import type { ConfirmResult } from "../risk/confirm.ts";
import type { Runtime } from "../runtime.ts";
import { noteBlocked, noteOn, unwanted } from "./blocked.ts";
import { isListed, makeWay, syncEaConds, watchHere } from "./ea-conditions.ts";
import { awaitsExpert, eaCondSilent, isWithAnother, oldestFirst } from "./ea-told.ts";
import { settleLost } from "./lost-answers.ts";
import { type ConditionalRow, endUnsent, expire, noteHeldBack, noteSent, tellUnsent } from "./outcome.ts";
import { heldBack, isCaughtUp, isCutOff, lookedAt, mayBeSentElsewhere, passedUnseen, pricePast } from "./passed.ts";
import { endedUnoffered, endedUnseen, endPassed } from "./settle.ts";

const MOST_BEHIND_MS = 5000;
/** Far more than can wait on an account at a time. */
const MOST_OVER = 50;

/** Accounts at which the last look has not ended yet; a slow terminal holds up no other account's orders. */
const looking = new WeakSet<TradingAccount>();
/** Those where it is being noted what blocks the orders: on a slow line that holds up no look at the prices. */
const noting = new WeakSet<TradingAccount>();
/** The last order that each account is being sent. */
const sending = new WeakMap<TradingAccount, Promise<unknown>>();

/** One look at everything that is set to happen by itself; it ends when the orders that it sends are through. */
export async function runAutomations(rt: Runtime, now: number): Promise<void> {
  catchUp(rt);
  removeHighlights(rt, now);
  const pending = oldestFirst(rt);
  const online = rt.online();
  for (const row of pending) if (!online.some(({ key }) => key === row.account)) waitForAccount(rt, row, now);
  await Promise.all(
    online
      .filter((account) => !looking.has(account))
      .map((account) => {
        const rows = pending.filter((row) => row.account === account.key);
        return rt.withAccount(account.key, () => lookAt(rt, account, rows, now));
      }),
  );
}

/** The stores that couldn't catch up at the last look: the log hears of it once. */
const behind = new WeakSet<object>();

/** Writes down what has happened while the disk was full, and what its user has stopped. */
function catchUp({ pauseFile, hooks, automations, audit, log }: Runtime): void {
  for (const store of [pauseFile, hooks, automations, audit]) {
    try {
      withoutWaiting(() => store.catchUp());
      behind.delete(store);
    } catch (error) {
      if (!behind.has(store)) log(`what the disk has refused can't be written yet: ${errorText(error)}`);
      behind.add(store);
    }
  }
}

/**
 * Called at the program's start. An order that was being sent when the program ended may exist: it is never sent again,
 * and its row must not stay "triggered" for ever.
 */
export function endCutShort(rt: Runtime): void {
  const why = [because("order_unsure", { why: [because("app_ended")] })];
  for (const row of rt.automations.list("conditional", { status: "triggered" })) {
    endUnsent(rt, { ...row, data: { triggered_at: new Date().toISOString(), ...row.data } }, "unknown", why);
  }
}

async function lookAt(rt: Runtime, account: TradingAccount, rows: ConditionalRow[], now: number): Promise<void> {
  const failed = (row: ConditionalRow) => (error: unknown) => {
    rt.log(`conditional ${row.id}: ${errorText(error)}`);
    if (!refusedFor(error, "log_unwritten", "day_deals_missing")) return;
    const why = reasonsOf(error);
    if (heldBack(rt, row, why, now)) noteHeldBack(rt, row, why);
    noteOn(rt, row.id, why);
  };
  const sends: Promise<void>[] = [];
  const cutOff = isCutOff(rt, now);
  // Some move between this program and the expert.
  const waiting = () => oldestFirst(rt, account.key);
  looking.add(account);
  try {
    await followExpert(rt, account.key, rows, now);
    lookedAt(
      rt,
      waiting().filter((row) => row.data.runner === "ea" && !isWithAnother(rt, row)),
      now,
    );
  } catch (error) {
    rt.log(`conditional orders in the EA (${account.key}): ${errorText(error)}`);
  }
  const mayHold = !isListed(rt, account.key);
  const ownWatch = cutOff ? [] : waiting().filter(({ data }) => !data.runner && !(data.ea_params && mayHold));
  for (const row of ownWatch) {
    const price = await claimMet(rt, row, now).catch(failed(row));
    // Don't wait for the order: behind a grid it may take minutes, and the other conditions must be checked meanwhile.
    if (price !== undefined) sends.push(carryOut(rt, row, price).catch(failed(row)));
  }
  await lookBack(rt, now).catch((error) => rt.log(`conditional orders whose time was up: ${errorText(error)}`));
  looking.delete(account);
  if (!noting.has(account)) {
    noting.add(account);
    const noted = noteBlocked(rt, rows)
      .catch((error) => rt.log(`what blocks conditional orders: ${errorText(error)}`))
      .finally(() => noting.delete(account));
    sends.push(noted);
  }
  await Promise.all(sends);
}

/** Tells of orders whose price had come before their time was up, though nobody could see it then. */
async function lookBack(rt: Runtime, now: number): Promise<void> {
  if (!isCaughtUp(rt, now)) return;
  const { key, broker } = rt.account();
  const over = rt.automations.list("conditional", { status: "expired", account: key, limit: MOST_OVER });
  for (const row of over.filter(({ data }) => !data.runner)) {
    try {
      await endedPassed(rt, row, now);
    } catch (error) {
      if (await lineBroke(broker, error)) throw error;
      rt.log(`conditional ${row.id}: ${errorText(error)}`);
    }
    lookedAt(rt, [row], now);
  }
}

/** For what must be on disk before an order leaves: without it the order stays here, as the gate keeps back any other. */
function beforeLeaving<T>(write: () => T): T {
  try {
    return write();
  } catch (error) {
    throw refuse("log_unwritten", { cause: errorText(error) });
  }
}

function removeHighlights(rt: Runtime, now: number): void {
  for (const { id, account, data, due_at } of rt.automations.list("highlight")) {
    if (Date.parse(due_at) > now) continue;
    const steps = [
      () => {
        // One that its user has moved or named is theirs by now.
        const isUsers = rt.drawings.get(data.drawing, account)?.user_changed_from !== undefined;
        if (!isUsers) rt.drawings.remove(data.drawing, account);
      },
      () => rt.automations.remove(id),
    ];
    for (const step of steps) {
      try {
        step();
      } catch (error) {
        rt.log(`highlight ${id}:`, errorText(error));
      }
    }
  }
}

function waitForAccount(rt: Runtime, row: ConditionalRow, now: number): void {
  if (row.data.runner !== "ea") {
    if (Date.parse(row.due_at) <= now) expire(rt, row);
  } else if (row.account && eaCondSilent(row, now)) {
    const reason = because("conditional_unseen");
    const data = { ...row.data, error: toAi(reason), why: [reason], fate: "unknown" as const };
    rt.automations.note(row.id, { status: "expired", data }, "pending");
  }
}

/** Leaves its orders to the expert. This program watches all of them while an older one is connected, which can't keep any. */
async function followExpert(rt: Runtime, account: string, rows: ConditionalRow[], now: number): Promise<void> {
  if (rt.account().broker.condSupported()) {
    const kept = rows.filter(({ data }) => data.runner === "ea");
    return syncEaConds(rt, account, kept, now);
  }
  for (const row of rows) {
    if (row.data.runner !== "ea" || (await endedUnseen(rt, row, now)) || awaitsExpert(rt, row, now)) continue;
    watchHere(rt, row);
  }
}

/** Ends an order whose level was passed while nobody watched, unless it may still go out. */
async function endedPassed(rt: Runtime, row: ConditionalRow, now: number): Promise<boolean> {
  const price = await passedUnseen(rt, row, now);
  if (price !== undefined) beforeLeaving(() => endPassed(rt, row, price));
  return price !== undefined;
}

/** Answers the price that meets the condition, unless a cancel was first to move the row on from "pending". */
async function claimMet(rt: Runtime, row: ConditionalRow, now: number): Promise<number | undefined> {
  if (Date.parse(row.due_at) <= now) {
    expire(rt, row);
    return undefined;
  }
  if (mayBeSentElsewhere(rt, row, now) && (await endedUnseen(rt, row, now))) return undefined;
  const price = await pricePast(rt, row.data).catch(async (error) => {
    if (refusedFor(error, "symbol_unknown") && (await endedUnoffered(rt, row))) return undefined;
    throw error;
  });
  if ((price !== undefined || isCaughtUp(rt, now)) && (await endedPassed(rt, row, now))) return undefined;
  if (price === undefined) {
    lookedAt(rt, [row], now);
    return undefined;
  }
  return beforeLeaving(() => rt.automations.claim(row.id, "pending", "triggered")) ? price : undefined;
}

async function carryOut(rt: Runtime, row: ConditionalRow, price: number): Promise<void> {
  const data = { ...row.data, triggered_at: new Date().toISOString() };
  const left = { ...data, left_after: rt.bridge.brokerTime(rt.account().key) ?? undefined };
  const books = {
    leaving: () => beforeLeaving(() => rt.automations.patch(row.id, { data: left })),
    stayed: () => rt.automations.note(row.id, { data: row.data }),
  };
  let sent: ConfirmResult | undefined;
  try {
    sent = await sendNoted(books, () => send(rt, row));
  } catch (error) {
    // If nothing was sent because the line broke, the computer slept or the disk is full, the order waits for its condition
    // again. The log tells why.
    const waits = sleptSince() || refusedFor(error, "log_unwritten") || (await lineBroke(rt.account().broker, error));
    if (waits && rt.automations.note(row.id, { status: "pending" }, "triggered")) throw error;
    endUnsent(rt, { ...row, data }, "refused", reasonsOf(error));
    return;
  }
  if (!sent) {
    const lost = { ...row, data: left };
    if (await settleLost(rt, lost)) return;
    return endUnsent(rt, lost, "unknown", [because("order_unsure", { why: [because("broker_absent")] })]);
  }
  const status = sent.executed ? "sent" : "dry_run";
  rt.automations.note(row.id, { status, data: { ...data, result: sent.result } });
  noteSent(rt, row, sent.executed, { seen: price });
  if (!sent.executed) tellUnsent(rt, row, [because("simulation_on")]);
}

/**
 * Those that come true together leave in their order: each is prepared once the one before it is through. A lost answer holds
 * none up for longer: the price moves on.
 */
function send(rt: Runtime, row: ConditionalRow): Promise<ConfirmResult> {
  const account = rt.account();
  const before = sending.get(account);
  const isThrough = Promise.race([Promise.allSettled([before]), sleep(MOST_BEHIND_MS, undefined, { ref: false })]);
  const sent = isThrough.then(() => sendNow(rt, row));
  sending.set(account, sent);
  return sent;
}

/** Sends the order through the same gate as every other, with every check made anew. */
async function sendNow(rt: Runtime, row: ConditionalRow): Promise<ConfirmResult> {
  return arrangedBy(callerNamed(row.created_by, row.client), async () => {
    const { order } = row.data;
    await makeWay(rt);
    const { guard } = rt.account();
    const against = unwanted(rt, row);
    if (against.length > 0) throw guard.refusal({ action: "open", ...order }, order.symbol, against);
    const { confirm_token } = await guard.previewOpen({ ...order, unread: order.volume });
    return rt.confirm(confirm_token);
  });
}
