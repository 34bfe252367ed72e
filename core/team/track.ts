import { isDeepStrictEqual } from "node:util";
import { isPausing } from "../../shared/pause.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { because, reasonsOf, refusedFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { PositionCloser } from "../../shared/team.ts";
import { allClosed, closedFor, inTimeOrder, isClosing, lotsLeft, wasAskedFor } from "../analysis/deals.ts";
import { groupBy } from "../analysis/group-by.ts";
import { lotsOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { exact } from "../analysis/sum.ts";
import type { Deal, PendingOrder, Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker, lineBroke } from "../broker/line.ts";
import { infoIfAny } from "../broker/symbol-infos.ts";
import { completeFill } from "../desks/complete-fill.ts";
import { brokerTimeAt, daysSince, ourTimeAt } from "../desks/find-order.ts";
import { isGone, stillVoid } from "../desks/still-void.ts";
import { isSecured, knownRules } from "../risk/auto-stops.ts";
import { untried, whyClosed } from "../risk/missing-levels.ts";
import { isStopOwed } from "../risk/overdue-stops.ts";
import { LISTED_MS } from "../risk/unlisted.ts";
import { coreLang, ct } from "../text/ct.ts";
import { noteGuarding } from "./guarding.ts";
import { carryOut, type Job, momentOf } from "./job.ts";
import {
  closed,
  filled,
  filledOn,
  isGuardDecision,
  noticeOnce,
  remember,
  seenWith,
  standing,
  unruled,
  unsure,
} from "./moves/order.ts";
import { end, notice } from "./moves/turns.ts";
import { PAUSES_MS, protectIn } from "./protect.ts";
import { atBroker, hasRule, resultOf, type SentCase, samePrice, userMovedOrder } from "./readings.ts";
import { tellOpened } from "./send.ts";
import { areOrdersMoved, isCaseTaken, isTakenOver } from "./taken-over.ts";

/** What of a case is at the broker. */
interface Seen {
  orders: PendingOrder[];
  positions: Position[];
  /** Read only if the lists of orders and positions leave something open. */
  deals: Deal[];
}

/** The first order that the broker, or the gate, would not cancel. */
interface Uncancelled {
  ticket: number;
  why: readonly Reason[];
}

interface Withdrawal {
  cancelled: number;
  refusal?: Uncancelled;
}

/** One look at the broker, and what follows from it. */
export interface Look {
  /** The look found nothing of the case, and nothing that tells why. Only a second such look in a row ends the case. */
  empty: boolean;
  refusal?: Uncancelled;
}

/**
 * Brings a case in line with what the broker shows, and cancels the orders that should wait no longer. `isAsked`: for somebody
 * who cancels the case now, and is told if that is refused.
 */
export async function track(job: Job, emptyBefore: boolean, isAsked = false): Promise<Look> {
  const one = job.read();
  if (!atBroker(one)) return one.hand.owed ? settleRules(job, one.hand.owed, emptyBefore) : { empty: false };
  let seen = await noteFills(job, one, await look(job, one));

  const withdrawal = await withdraw(job, seen);
  const { cancelled = 0, refusal } = withdrawal ?? {};
  if (withdrawal) {
    // An order may have filled while it was being cancelled, or its user has changed it.
    seen = await noteFills(job, one, await look(job, one));
  }

  const now = job.read();
  if (!atBroker(now)) return { empty: false };
  const waiting = (seen.positions.length > 0 && lotsOf(seen.orders)) || undefined;
  const filled = allClosed(seen.deals) ? seen.deals.filter(({ entry }) => entry === "IN") : [];
  const opened = lotsOf(seen.positions) || lotsOf(filled) || now.hand.opened;
  if (waiting !== now.hand.waiting || opened !== now.hand.opened) job.move(remember({ waiting, opened }));
  if (seen.orders.length + seen.positions.length > 0) {
    noteGuarding(job, seen.positions);
    if (refusal && seen.orders.length > 0) return refused(job, now, refusal, seen.deals, isAsked);
    // A cancelled case isn't given back for what its user had changed before.
    if (now.status === "waiting_entry" && now.hand.withdrawing?.outcome === "cancelled") return { empty: false };
    await yieldToUser(job, now, seen);
    return { empty: false };
  }
  const { tickets } = now.execution;
  const traded = new Set(seen.deals.map(({ position_id }) => position_id)).size;
  const explained = cancelled + traded >= tickets.length && (now.status === "waiting_entry" || allClosed(seen.deals));
  if (!explained) {
    // A terminal without its broker shows empty lists for as long as that lasts, and one that has started again for seconds.
    if ((await job.broker.getAccount()).broker_connected === false || job.broker.isLoading()) return { empty: false };
    if (isListedLate(job, tickets, seen.deals) || (await lacksDeals(job, now.execution))) return { empty: false };
    if (!emptyBefore) return { empty: true };
  }
  await conclude(job, now, seen.deals);
  return { empty: false };
}

/**
 * Whether one of these lives although the terminal doesn't list it yet: it was opened, and no deal has closed it, or it was sent
 * a moment ago, and no look has seen it.
 */
function isListedLate({ guard, now, read }: Job, tickets: readonly number[], deals: readonly Deal[]): boolean {
  const { account, execution, hand } = read();
  const late = guard.audit.owed.lateLevels(account);
  const ours = deals.filter(({ position_id }) => tickets.includes(position_id));
  const isNew = ours.length === 0 && execution !== null && now() - Date.parse(execution.sent_at) < LISTED_MS;
  const lives = (ticket: number) => late.includes(ticket) || (isNew && !hand.seen?.[ticket]);
  return lotsLeft(ours) > NOISE || tickets.some(lives);
}

/** A terminal that has just started lists neither positions nor deals for some seconds: this program knows of more deals. */
async function lacksDeals({ broker, guard, now }: Job, { sent_at }: SentCase["execution"]): Promise<boolean> {
  const told = await broker.getAccount();
  // Where no deals can be read at all, nobody waits for them.
  const deals = await broker.getHistory(daysSince(sent_at, now())).catch(() => undefined);
  const known = guard.opts.dealsBetween?.(brokerTimeAt(sent_at, told, now()), told.server_time) ?? [];
  return deals !== undefined && known.some((ticket) => !deals.some((deal) => deal.ticket === ticket));
}

/** Answers whether something was amiss with what has just filled, so that it may be another position by now. */
async function completeFills(job: Job, positions: readonly Position[]): Promise<boolean> {
  let isAny = false;
  for (const position of positions) {
    const { ticket, sl, tp } = position;
    const { plan, account, hand } = job.read();
    const order = hand.seen?.[ticket];
    const isKnown = order ? order.end === undefined : hand.unset?.includes(ticket);
    if (plan?.order_type === "market" || isKnown) continue;
    const levels = order ?? job.guard.audit.askedWith(account, [ticket]).get(ticket);
    const entry = plan?.entry_from ?? position.price_open;
    const why = await completeFill(job.guard, position, { ...levels, entry });
    if (why.length === 0) continue;
    isAny = true;
    tellOpened(job, why, [ticket]);
    // What isn't set yet, nobody has removed.
    if (order) job.move(remember({ seen: { ...hand.seen, [ticket]: { ...order, sl, tp } } }));
  }
  return isAny;
}

/** Reads orders, then positions, then deals: an order that moves on between two reads is still found. */
async function look(job: Job, { execution, status }: SentCase): Promise<Seen> {
  const { broker } = job;
  const ours = ({ ticket }: { ticket: number }) => execution.tickets.includes(ticket);
  const orders = (await broker.getPendingOrders()).filter(ours);
  const positions = (await broker.getPositions()).filter(ours);
  // What waits may be the rest of an order whose filled part has closed again: it has fewer lots than were sent.
  const allWait = orders.length === execution.tickets.length && lotsOf(orders) >= execution.lot - NOISE;
  if (positions.length > 0 || (allWait && status === "waiting_entry")) return { orders, positions, deals: [] };
  const history = await broker.getHistory(daysSince(execution.sent_at, job.now())).catch(async (error) => {
    // Without deals, only an active case can go on: its result stays unknown. A waiting one may have filled.
    if (status !== "active" || (await lineBroke(job.broker, error))) throw error;
    return [];
  });
  return { orders, positions, deals: history.filter(({ position_id }) => execution.tickets.includes(position_id)) };
}

/** Answers what is at the broker after it. */
async function noteFills(job: Job, sent: SentCase, found: Seen): Promise<Seen> {
  const { orders, positions: opened, deals } = found;
  const entry = opened.at(0) ?? deals.find((deal) => deal.entry === "IN");
  const price = entry && ("price_open" in entry ? entry.price_open : entry.price);
  const isOneGone = orders.length > 0 && orders.length < sent.execution.tickets.length;
  if (price === undefined && isOneGone) job.move(standing(lotsOf(orders)));
  const { status, hand: before } = job.read();
  const isNew = status === "waiting_entry";
  const [open, waits] = [lotsOf(opened), lotsOf(orders)];
  if (price !== undefined && before.waiting && open > (before.opened ?? 0) + NOISE) {
    job.move(filledOn({ price, lot: open, waits }));
  }
  if (entry && price !== undefined && isNew) {
    const late = await lateFill(job, sent, entry);
    const at = await momentOf(job, entry.time, sent.execution.sent_at);
    // While nobody looked, a part of it may have closed again.
    const lot = Math.max(open, exact(sent.execution.lot - waits));
    const { hand } = job.move(filled({ price, lot, waits }, at));
    if (hand.withdrawing) job.move(noticeOnce(ct("Order sudah terisi sebelum sempat dibatalkan.")));
    else if (late) {
      job.move(notice(toUser(late)));
      job.guard.opts.onTrouble?.({ event: "warning", symbol: sent.symbol, why: [late] });
    }
  }
  const seen = (await completeFills(job, opened)) ? await look(job, sent) : found;
  const { positions } = seen;
  noteUnset(job, positions);
  const one = job.read();
  // A rule that comes late must not move the stop of a position that its user has taken over. What has just filled gets its
  // rule in any case: its user may have changed the order.
  if (!atBroker(one) || (!isNew && (await isTakenOver(job, one, positions)))) return seen;
  await protectIn(job, positions);
  noteLate(job, positions);
  return seen;
}

/** Where the broker takes no order with an end, nobody cancels one in time while its terminal can't be reached from here. */
async function lateFill({ broker, now }: Job, one: SentCase, { time }: { time: number }): Promise<Reason | undefined> {
  const { id: number, plan, execution, hand } = one;
  if (!execution.tickets.some((ticket) => hand.seen?.[ticket]?.end === 0)) return undefined;
  const { server_time } = await broker.getAccount();
  const waited = ourTimeAt(time, { server_time }, now()) - Date.parse(execution.sent_at);
  const isOver = waited > plan.valid_minutes * 60_000;
  return isOver ? because("case_filled_late", { number, minutes: plan.valid_minutes }) : undefined;
}

/**
 * Where the price had reached the plan's break-even and turned before the rule was set, the stop may have to wait for the price.
 * Until it stands where it belongs, or somebody has moved it, the case says so.
 */
function noteLate(job: Job, positions: readonly Position[]): void {
  const { hand, summary } = job.read();
  if (!hand.late) return;
  const { tickets, why } = hand.late;
  const ours = positions.filter(({ ticket }) => tickets.includes(ticket));
  if (ours.some((position) => isStopOwed(job.guard, position))) {
    if (summary === null) job.move(unruled(why, {}));
    return;
  }
  job.move(unruled(summary === why ? null : summary, { late: undefined }));
  const moved = ours.filter((position) => isSecured(position, 0));
  for (const [to, together] of groupBy(moved, ({ sl }) => sl)) {
    const tickets = together.map(({ ticket }) => ticket);
    job.move(notice(toUser(because("auto_stop_made_up", { tickets, to }))));
  }
}

/** Some brokers open a position without its levels. Until it has them, the case says so. */
function noteUnset(job: Job, positions: readonly Position[]): void {
  const { hand, summary } = job.read();
  const { unset = [] } = hand;
  const ours = positions.filter(({ ticket }) => unset.includes(ticket));
  const tickets = ours.filter(({ sl }) => sl === 0).map(({ ticket }) => ticket);
  const why =
    tickets.length > 0
      ? toUser(because("opened_without_stop", { tickets, ...untried(job.guard, tickets, "sl") }))
      : null;
  if (why && why !== summary) job.move(unruled(why, {}));
  if (ours.length === 0 || ours.some(({ sl, tp }) => sl === 0 || tp === 0)) return;
  const set = ours.map(({ ticket }) => `#${ticket}`).join(", ");
  job.move(unruled(null, { unset: unset.filter((ticket) => !ours.some((one) => one.ticket === ticket)) }));
  job.move(notice(ct("SL dan TP posisi {set} sekarang terpasang.", { set })));
}

/** By the broker's clock: the computer's may be hours off until somebody sets it right. */
async function isLate({ broker }: Job, { plan }: SentCase, orders: readonly PendingOrder[]): Promise<boolean> {
  const { server_time } = await broker.getAccount();
  return orders.some(({ time_setup }) => server_time - time_setup >= plan.valid_minutes * 60);
}

function waitedInVain({ plan }: SentCase) {
  const waited = { price: plan.entry_from, n: plan.valid_minutes };
  const why = ct("Harga tidak sampai ke {price} dalam {n} menit. Order dibatalkan.", waited);
  return { outcome: "expired", why, by: "app" } as const;
}

/**
 * Cancels the waiting orders when that was asked for, their time is up, or the trade that they belong to is over. Those of a case
 * that its user has taken over stay, unless it was cancelled.
 */
async function withdraw(job: Job, seen: Seen): Promise<Withdrawal | undefined> {
  const { orders, deals } = seen;
  const one = job.read();
  if (orders.length === 0 || !atBroker(one)) return undefined;
  const { withdrawing } = one.hand;
  if (!withdrawing && !allClosed(deals) && !(await isLate(job, one, orders))) return undefined;
  const { tries, at } = one.hand.uncancelled ?? { tries: 0, at: 0 };
  if (isPausing(tries, job.now() - at, PAUSES_MS)) return undefined;
  if (withdrawing?.outcome === "cancelled") return cancelOrders(job, orders, async () => false);
  if (await isCaseTaken(job)) return undefined;
  if (!withdrawing && one.status === "waiting_entry") job.move(remember({ withdrawing: waitedInVain(one) }));
  return cancelOrders(job, orders);
}

/** Throws when the line fails: the next look shows what came of it. */
async function cancelOrders(
  job: Job,
  orders: readonly PendingOrder[],
  isTaken = () => isCaseTaken(job),
): Promise<Withdrawal> {
  const done: Withdrawal = { cancelled: 0 };
  for (const { ticket } of orders) {
    try {
      await carryOut(job, () => job.guard.previewCancel(ticket), isTaken);
      done.cancelled += 1;
    } catch (error) {
      if (refusedFor(error, "case_taken_over")) break;
      if (await lineBroke(job.broker, error)) throw error;
      if (isGone(error)) continue;
      done.refusal ??= { ticket, why: reasonsOf(error) };
    }
  }
  if (done.cancelled > 0 && (done.cancelled < orders.length || job.read().status === "active")) {
    job.move(noticeOnce(ct("{n} order yang belum terisi dibatalkan.", { n: done.cancelled })));
  }
  return done;
}

/** The order may still fill: the case goes on until it is gone, and says so. */
function refused(job: Job, one: SentCase, refusal: Uncancelled, deals: readonly Deal[], isAsked: boolean): Look {
  const { status, hand, summary } = one;
  const { withdrawing, uncancelled } = hand;
  // What the broker refuses now it may take in a moment. Any other refusal leaves a case as it was for whoever has asked.
  const isBrokers = refusal.why.some(({ facts }) => "retcode" in facts);
  if (isAsked && !isBrokers) {
    if (summary === null) job.move(remember({ withdrawing: undefined }));
    return { empty: false, refusal };
  }
  // In simulation nothing has left.
  const tries = (uncancelled?.tries ?? 0) + 1;
  if (job.guard.mode === "LIVE") job.move(remember({ uncancelled: { tries, at: job.now() } }));
  const over = allClosed(deals)
    ? ct("Bagian yang sudah terisi telah ditutup.")
    : ct("Masa berlakunya habis sebelum harga sampai.");
  const why = withdrawing?.outcome === "cancelled" ? withdrawing.why : over;
  const text = stillVoid({ ticket: refusal.ticket, why, refusal: refusal.why.map(toUser).join(" ") });
  job.move(status === "active" ? noticeOnce(text) : unsure(text));
  return { empty: false, refusal };
}

/** The case is over for the team. Whatever `ai` has done through this program, its user hasn't. */
function yieldTo(job: Job, ai: string | undefined, why: string): void {
  if (!ai) return void job.move(end("taken_over", why, "user"));
  job.move(remember({ taken_by: ai }));
  const by = ct("{ai} mengambil alih peluang ini.", { ai: senderText(ai, coreLang()) });
  job.move(end("taken_over", `${by[0].toUpperCase()}${by.slice(1)} ${why}`));
}

/**
 * Ends the case if its order or position was changed by anybody else: it is its user's from then on. The stops of waiting
 * orders still get to move as planned, since nobody could have set that rule before there is a position.
 */
async function yieldToUser(job: Job, one: SentCase, seen: Seen): Promise<void> {
  const { orders, positions } = seen;
  const changer = job.guard.audit.lastChanger(one.account, one.execution.tickets);
  if (await areOrdersMoved(job, one, seen)) {
    const why = userMovedOrder(one, orders, positions)
      ? ct("Order tim diubah di luar tim. Tim berhenti; order itu sekarang milik Anda.")
      : ct("Order tim diubah di luar tim sebelum terisi. Tim berhenti; posisinya sekarang milik Anda.");
    const { owed, without } = await owedRules(job, one, seen);
    const rule = ct("Break-even atau trailing stop dari rencana tetap dipasang saat order terisi, selama ZUV terbuka.");
    job.move(remember({ owed }));
    noteGiven(job, seen);
    return yieldTo(job, changer, [why, ...(owed ? [rule] : []), ...without].join(" "));
  }
  if (!(await isTakenOver(job, one, positions))) {
    const isEndless = orders.some(({ time_expiration }) => time_expiration === 0);
    const byUs =
      "Broker tidak menerima batas waktu untuk order ini. ZUV yang membatalkannya, selama terbuka dan tersambung.";
    if (isEndless) job.move(noticeOnce(ct(byUs)));
    return void job.move(seenWith([...orders, ...positions]));
  }
  // The list may be older than that of the last look, and show a stop as it was before the team moved it.
  if (!(await isCaseTaken(job))) return;
  const rules = await knownRules(job.guard);
  if (rules.some(({ ticket }) => positions.some((position) => position.ticket === ticket)))
    job.move(noticeOnce(ct("Aturan pengaman di EA tetap berjalan dan masih bisa memindahkan SL.")));
  const changed = ct("SL atau TP posisi tim diubah di luar tim. Tim berhenti menjaga semua posisi peluang ini.");
  const bare = positions.flatMap(({ ticket, sl }) => (sl === 0 ? `#${ticket}` : [])).join(", ");
  const { owed, without } = await owedRules(job, one, seen);
  const why = [
    changed,
    ...without,
    // Whoever has changed the position was told that they go on waiting.
    ...(orders.length > 0 ? [ct("Order yang masih menunggu tidak dibatalkan dan sekarang milik Anda.")] : []),
    ...(bare ? [ct("Sekarang TANPA stop loss: {tickets}.", { tickets: bare })] : []),
  ];
  job.move(remember({ owed }));
  yieldTo(job, changer, why.join(" "));
}

/** Whether a position stands as its order was last given its levels through the gate: nobody has changed it since it filled. */
function isAsGiven({ guard: { audit }, read }: Job, { ticket, sl, tp }: Position): boolean {
  const one = read();
  if (audit.isMovedByOthers(ticket, one.account)) return false;
  return Object.entries({ sl, tp }).every(([level, now]) => {
    const given = audit.levelsSet(one.account, ticket, level as "sl" | "tp").at(-1)?.to;
    return given !== undefined && samePrice(one, now, given);
  });
}

/** What somebody has given an order isn't a change of its position, which may have filled before any look saw that. */
const noteGiven = (job: Job, { orders, positions }: Pick<Seen, "orders" | "positions">) =>
  job.move(seenWith([...orders, ...positions.filter((position) => isAsGiven(job, position))]));

/** The orders and untouched positions that the plan's rule is still to be set for. `without`: tells which get none. */
async function owedRules(
  job: Job,
  one: SentCase,
  { orders, positions }: Seen,
): Promise<{ owed?: number[]; without: string[] }> {
  if (!hasRule(one.plan)) return { without: [] };
  const isBare = ({ ticket }: { ticket: number }) => !one.hand.ruled?.includes(ticket);
  // What fills of the rest of an order goes into the position of its first part.
  const isUnfilled = ({ ticket }: PendingOrder) => positions.every((position) => position.ticket !== ticket);
  const owed = orders.filter((order) => isBare(order) && isUnfilled(order)).map(({ ticket }) => ticket);
  const left: string[] = [];
  for (const position of positions.filter(isBare)) {
    const isOwed = isAsGiven(job, position) || !(await isTakenOver(job, one, [position]));
    if (isOwed) owed.push(position.ticket);
    else left.push(`#${position.ticket}`);
  }
  const tickets = left.join(", ");
  return {
    owed: owed.length > 0 ? owed : undefined,
    without: tickets
      ? [ct("Break-even atau trailing stop dari rencana tidak dipasang di {tickets}.", { tickets })]
      : [],
  };
}

/** Sets the rule on what has filled of the orders that are owed it, and forgets those that have it or are gone. */
async function settleRules(job: Job, owed: readonly number[], emptyBefore: boolean): Promise<Look> {
  const { broker } = job;
  const ours = ({ ticket }: { ticket: number }) => owed.includes(ticket);
  const orders = (await broker.getPendingOrders()).filter(ours);
  const positions = (await broker.getPositions()).filter(ours);
  noteGiven(job, { orders, positions });
  await protectIn(job, positions);
  const { ruled = [] } = job.read().hand;
  const left = owed.filter((ticket) => !ruled.includes(ticket));
  const listed = [...orders, ...positions].map(({ ticket }) => ticket);
  const gone = left.filter((ticket) => !listed.includes(ticket));
  // As for a running case, one look that finds too little proves nothing.
  if (gone.length > 0 && (!emptyBefore || !(await hasItsBroker(broker)))) return { empty: true };
  const deals = gone.length > 0 ? await broker.getHistory(HISTORY_DAYS) : [];
  const still = left.filter((ticket) => !gone.includes(ticket) || isListedLate(job, [ticket], deals));
  if (still.length < owed.length) job.move(remember({ owed: still.length > 0 ? still : undefined }));
  return { empty: false };
}

function isClosedByUser(job: Job, { hand }: SentCase, deals: readonly Deal[]): boolean {
  const last = inTimeOrder(deals).findLast(isClosing);
  if (!last || !wasAskedFor(last)) return false;
  return !hand.guarding && !job.notes().some((note) => isGuardDecision(note) && note.data?.action === "closed");
}

/** What has closed each position, as far as the broker and the audit log tell it. */
function closersOf({ guard }: Job, { account }: SentCase, deals: readonly Deal[]): PositionCloser[] {
  const closing = inTimeOrder(deals.filter(isClosing));
  const closers = closing.flatMap((deal): PositionCloser[] => {
    const { position_id: ticket } = deal;
    const reason = closedFor(deal);
    if (!reason) return [];
    const parts = closing.filter(({ position_id }) => position_id === ticket);
    const alike = parts.filter((part) => closedFor(part) === reason);
    const closer = { ticket, reason, ...(alike.length < parts.length && { lot: lotsOf(alike) }) };
    const ais = reason === "EXPERT" ? guard.audit.closersOf(account, ticket, true) : [];
    if (ais.length === 0) return [closer];
    const by_user = guard.audit.isClosedByPress(account, ticket) || undefined;
    // Which of several has closed how much isn't known.
    const own = ais.length > 1 ? { ticket, reason, own: true } : { ...closer, own: true };
    return ais.map((ai) => ({ ...own, ...(ai ? { ai } : by_user && { by_user }) }));
  });
  return closers.filter((one, at) => closers.findIndex((other) => isDeepStrictEqual(one, other)) === at);
}

/** Ends a case of which nothing is left at the broker. */
async function conclude(job: Job, one: SentCase, deals: Deal[]): Promise<void> {
  if (one.status === "active") {
    const last = allClosed(deals) ? inTimeOrder(deals).findLast(isClosing) : undefined;
    const at = await momentOf(job, last?.time, one.execution.sent_at);
    noteGuarding(job, [], deals);
    const why = one.execution.tickets.flatMap((ticket) => whyClosed(job.guard, ticket) ?? []);
    if (why.length > 0) job.move(noticeOnce(why.map(toUser).join(" ")));
    if (why.length === 0 && isClosedByUser(job, one, deals)) job.declined();
    const info = await infoIfAny(job.broker, one.symbol);
    const result = resultOf(one, deals, info);
    // Nobody could set the rule of a waiting order before it filled.
    const wasBare = hasRule(one.plan) && one.plan.order_type !== "market" && !one.hand.ruled?.length;
    if (wasBare && (result.profit ?? 0) < 0) {
      job.move(noticeOnce(ct("Posisi ditutup sebelum break-even atau trailing stop dari rencana sempat dipasang.")));
    }
    return void job.move(closed(result, at, closersOf(job, one, deals)));
  }
  // The broker removes by itself what has waited too long.
  const isOver = job.now() - Date.parse(one.execution.sent_at) >= one.plan.valid_minutes * 60_000;
  const withdrawing = one.hand.withdrawing ?? (isOver && waitedInVain(one));
  if (withdrawing) {
    if (withdrawing.by === "user") job.declined();
    return void job.move(end(withdrawing.outcome, withdrawing.why, withdrawing.by));
  }
  job.declined();
  const why = ct("Order tim sudah tidak ada di MT5 (dibatalkan di luar tim). Tim berhenti.");
  const { ais } = job.guard.audit.endedBy(one.account, one.execution.tickets);
  yieldTo(
    job,
    ais?.find((ai) => !ai.startsWith("team:")),
    why,
  );
}
