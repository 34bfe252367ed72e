import { errorText } from "../../shared/error-text.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";
import { isUnread } from "../../shared/once-read.ts";
import { because, isFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { reasonOf } from "../bridge/expert-words.ts";
import { RETCODE_TIMEOUT, retcodeOf } from "../bridge/no-answer.ts";
import type { EaCondEntry, TradeReply } from "../bridge/records.ts";
import { onceBack } from "../broker/line.ts";
import { isUnknown } from "../broker/symbol-names.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { arrangedBy, callerNamed } from "../call/call.ts";
import { brokerTimeAt, type Entry, foundTickets, ourTimeAt, timeOf } from "../desks/find-order.ts";
import { lookUntil } from "../desks/looks.ts";
import { addWarnings, noteFilled } from "../risk/filled.ts";
import { findAmongOthers } from "../risk/lost-orders.ts";
import { insideHours } from "../risk/timing.ts";
import { fixed } from "../risk/volume.ts";
import type { Runtime } from "../runtime.ts";
import type { AuditOutcome } from "../store/audit.ts";
import { eaCondsDirty, stateOf } from "./ea-state.ts";
import { entryOf, maybeSent, searchFor, sentOn } from "./maybe-sent.ts";
import {
  type ConditionalRow,
  endUnsent,
  expire,
  noteSent,
  type SentAt,
  tellExpired,
  tellOnBoth,
  tellUnsent,
} from "./outcome.ts";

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

export function end(rt: Runtime, row: ConditionalRow, outcome: "rejected" | "unknown", why: readonly Reason[]): void {
  if (!rt.automations.claim(row.id, row.status, "failed")) return;
  endUnsent(rt, row, outcome === "unknown" ? "unknown" : "refused", why);
  const unseen = outcome === "unknown" && leftAt(row);
  record(rt, row, outcome, { error: why.map(toAi).join("; "), why, by: "app", ...unseen });
}

/** Nobody saw when it left, if it did: at the broker it may be as old as its row. */
const leftAt = ({ created_at }: ConditionalRow) => ({ left_at: created_at });

type Ended = Pick<EaCondEntry, "status" | "result">;

/**
 * Writes down what the expert did with an order. While this program was closed, its terminal may have been on another account
 * than now: an order that was sent is told where it stands.
 */
export async function settle(rt: Runtime, row: ConditionalRow, ended: Ended): Promise<void> {
  const { key } = rt.account();
  const { order } = recordOf(readOutcome(ended.result));
  const isSent = ended.status === "sent" && typeof order === "number";
  const { on, entry } = isSent ? await whereSent(rt, row, order) : { on: key };
  const now = rt.automations.get(row.id);
  if (now?.kind !== "conditional") return;
  const isKnown = recordOf(now.data.result).order === order && order !== undefined;
  if (isKnown && (now.status === "sent" || !on)) return;
  if (on || now.status === "sent") rt.withAccount(on ?? key, () => settleHere(rt, now, ended, entry));
  else endUnfound(rt, now, ended);
}

/** What a broker tells of the moment at which an order left. */
type SentEntry = Pick<SentAt, "brokerTime" | "isFill">;

/** The account that has the order which the expert has sent, and since when; nothing if none does that is connected. */
async function whereSent(
  rt: Runtime,
  row: ConditionalRow,
  ticket: number,
): Promise<{ on?: string; entry?: SentEntry }> {
  const { key } = rt.account();
  // The expert told it from there.
  const time = stateOf(key).doneAt.get(row.id);
  if (time !== undefined) return { on: key, entry: { brokerTime: time } };
  const told = (entry: Entry): SentEntry => ({
    brokerTime: timeOf(entry),
    isFill: row.data.order.type !== "market" && !("time_setup" in entry),
  });
  const entry = await entryOf(rt, row, ticket);
  if (entry) return { on: key, entry: told(entry) };
  const others = rt.online().filter((other) => other.key !== key);
  for (const other of others) {
    const look = rt.withAccount(other.key, () => entryOf(rt, row, ticket));
    const entry = await look.catch(() => undefined);
    if (entry) return { on: other.key, entry: told(entry) };
  }
  return {};
}

/**
 * Its ticket stays with the row: whichever account connects later is asked for it, too. Until then no account's log has it: one
 * would take it for a lost order of its own.
 */
function endUnfound(rt: Runtime, row: ConditionalRow, { result }: Ended): void {
  const late = row.status === "cancelled" ? [because("conditional_sent_late")] : [];
  const why = [...late, because("conditional_unfound", { on: rt.account().key })];
  endUnsent(rt, { ...row, data: { ...row.data, result: readOutcome(result) } }, "unknown", why);
}

/**
 * Writes down, once, what the expert did with an order on this account. If the order was cancelled, refused or given up here
 * too late, it exists all the same, and the row must say so. `entry` tells when it was sent.
 */
function settleHere(rt: Runtime, row: ConditionalRow, { status, result }: Ended, entry?: SentEntry): void {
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
  const sentAt = momentOf(rt, entry);
  const triggered_at = new Date(sentAt?.at ?? Date.now()).toISOString();
  const done_on = key === own ? undefined : key;
  const ended = { runner: "ea", triggered_at, done_on, is_fill: sentAt?.isFill || undefined } as const;
  const { error: _, why: __, fate: ___, ...data } = { ...row.data, ...ended };
  const away = [...(doneAt === undefined ? [because("conditional_while_away")] : []), ...elsewhere];
  // Each broker has its own clock.
  const at = key === own ? doneAt : undefined;
  if (status === "failed") {
    const told = whyNotSent(rt, result, doneAt !== undefined);
    const retcode = retcodeOf(toAi(told));
    const isOpen = retcode === RETCODE_TIMEOUT;
    const reason = isOpen ? because("order_unsure", { why: [told] }) : told;
    const why = [...away, reason];
    endUnsent(rt, { ...row, data }, isOpen ? "unknown" : "refused", why, at);
    const refusal = retcode === undefined ? "rejected" : "failed";
    const unseen = isOpen && doneAt === undefined && leftAt(row);
    const detail = { error: why.map(toAi).join("; "), why, by: "ea", ...unseen };
    // One that was tried unheard was so on its own account, as far as anybody knows.
    const triedOn = doneAt === undefined && rt.accounts.has(own) ? own : key;
    rt.withAccount(triedOn, () => record(rt, row, isOpen ? "unknown" : refusal, detail));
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
  } else noteSent(rt, row, status === "sent", { sent: sentAt, late });
  if (status === "sent") {
    const noted = isRecord(outcome) ? noteOpened(rt, row, reply) : noteTicket(rt, row, reply);
    void noted.catch((error) => rt.log(`conditional ${row.id}: how it was filled can't be noted: ${errorText(error)}`));
  }
  if (status === "dry_run") tellUnsent(rt, row, [...away, because("simulation_on")], at);
  record(rt, row, status === "sent" ? "executed" : "dry_run", outcome, sentAt);
}

/**
 * Notes with a sent order what its user must know of its position, also when it was opened while this program was closed:
 * one without its stop may have stood so all night.
 */
async function noteOpened(rt: Runtime, { id, data }: ConditionalRow, reply: TradeReply): Promise<void> {
  if (!reply.deal) return;
  const { broker, guard } = rt.account();
  let isNews = true;
  const look = async () => {
    await onceBack(broker);
    // Not what was listed before the order went.
    await broker.prime({});
    const noted = { ...reply };
    const why = await noteFilled(guard, [{ reply: noted, order: data.order }], isNews);
    // Whoever couldn't read it goes on looking, and tells the user by itself.
    isNews = false;
    addWarnings(noted, why);
    const row = rt.automations.get(id);
    if (row?.kind === "conditional") rt.automations.note(id, { data: { ...row.data, result: noted } });
    return why;
  };
  await lookUntil(look, (why) => !isUnread(why), guard.opts.lostMs);
}

/**
 * An expert that is told to drop an order which it has just sent answers no ticket. Without one, a later order like it would
 * be taken for sent as well.
 */
async function noteTicket(rt: Runtime, row: ConditionalRow, reply: TradeReply): Promise<void> {
  const { key, broker, guard } = rt.account();
  const since = brokerTimeAt(row.created_at, await broker.getAccount(), Date.now());
  const found = await findAmongOthers(guard, {
    ...searchFor(rt, { ...row, account: key }, since),
    pauseMs: guard.opts.lostMs,
  });
  const [order] = found ? foundTickets(found).sort((a, b) => b - a) : [];
  const now = rt.automations.get(row.id);
  if (order && now?.kind === "conditional")
    rt.automations.note(row.id, { data: { ...now.data, result: { ...reply, order } } });
}

function whyNotSent(rt: Runtime, result: string, isHeard: boolean): Reason {
  if (!result) return because("conditional_not_sent");
  const reason = reasonOf(result);
  if (isFor([reason], "conditional_above_risk", "conditional_day_loss")) return inCurrency(rt, reason);
  // While the limits are lost the expert is told no figures, which to it looks the same as a currency without a rate.
  const { limits } = rt.account().guard;
  const { unseen, max_orders_per_hour: most, trading_hours_wib: hours } = limits;
  if (unseen && reason.code === "conditional_limit_unclear") return because("limits_unseen");
  // It is told other hours while those orders are used up and this program is open. Nobody knows when it refused unheard.
  const isOpen = hours === null || (isHeard && insideHours(hours, Date.now()));
  const isHourFull = most !== null && isOpen && reason.code === "conditional_outside_hours";
  return isHourFull ? because("conditional_hour_full", { limit: "max_orders_per_hour", most }) : reason;
}

/** The expert names no currency, and takes what the day has left for its orders for its user's own limits. */
function inCurrency(rt: Runtime, { code, facts }: Reason): Reason {
  const { key, guard } = rt.account();
  const { max_daily_loss_usd: day, max_risk_per_trade_usd: risk } = guard.limits;
  const currency = rt.book.get(key)?.last?.currency ?? "";
  const said = facts as Record<"loss" | "most", number | string>;
  const [loss, most] = [Number(said.loss), Number(said.most)];
  if (day === null) return { code, facts: { ...facts, loss, most, currency } };
  const isOfOne = code === "conditional_above_risk";
  const limit = isOfOne ? risk : day;
  const own = limit === null ? Number.NaN : fixed(limit * (unitsPerUsd(currency) ?? 1), 2);
  if (isOfOne ? loss > own : loss >= own) return { code, facts: { ...facts, loss, most: own, currency } };
  const ofDay = { limit: "max_daily_loss_usd", loss, currency, most: day } as const;
  return isOfOne ? because("conditional_above_day", ofDay) : because("conditional_beyond_day", ofDay);
}

function readOutcome(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** The expert may have sent it weeks ago, while this program was closed. */
function momentOf(rt: Runtime, entry: SentEntry | undefined): SentAt | undefined {
  const clock = rt.bridge.brokerClock(rt.account().key);
  if (!entry || !clock) return undefined;
  return { ...entry, at: ourTimeAt(entry.brokerTime, { server_time: clock.time }, clock.readAt) };
}

/** A row that can't be written must not hide what happened to the order. */
function record(
  rt: Runtime,
  { id, created_by, client, data: { symbol, ea_params, order } }: ConditionalRow,
  outcome: AuditOutcome,
  detail: unknown,
  { at, isFill }: Partial<SentAt> = {},
): void {
  try {
    const { guard } = rt.account();
    const row = { id, symbol, request: ea_params ?? order, detail, at, isFill };
    arrangedBy(callerNamed(created_by, client), () => guard.condRecord(outcome, row));
  } catch (error) {
    rt.log(`conditional ${id}: the audit log could not be written:`, errorText(error));
  }
}
