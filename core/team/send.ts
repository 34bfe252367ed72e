import type { NewsPause } from "../../shared/refusals/limits.ts";
import {
  because,
  isFor,
  isOfLimits,
  Refusal,
  reasonsOf,
  refuse,
  refusedFor,
  toUser,
  userWords,
} from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { DeskHand, TeamCase, TeamPlan } from "../../shared/team.ts";
import { lotsOf } from "../analysis/positions.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { hasItsBroker, LineError, lineBroke } from "../broker/line.ts";
import { going, inNameOf, sleptSince, theCall } from "../call/call.ts";
import { daysSince, type FoundOrder, findOrder, foundOf, foundTickets } from "../desks/find-order.ts";
import { sendNoted } from "../desks/send-noted.ts";
import { iso } from "../iso.ts";
import type { Bracket } from "../risk/bracket.ts";
import { noteFound } from "../risk/found-again.ts";
import { ownMagics } from "../risk/magic.ts";
import { heldSince } from "../risk/previews/beside.ts";
import { fixed } from "../risk/volume.ts";
import { ct } from "../text/ct.ts";
import { type Job, momentOf } from "./job.ts";
import { elsewhere } from "./moves/move.ts";
import {
  besideOthers,
  executed,
  leftToPress,
  noticeOnce,
  notSent,
  remember,
  simulated,
  unsure,
} from "./moves/order.ts";
import { reReview } from "./moves/risk.ts";
import { end, notice } from "./moves/turns.ts";
import { checkOrder, entryPrice, type OrderVerdict } from "./plan.ts";
import { protectIn, tellRuled } from "./protect.ts";
import { sizeOf, worstEntry } from "./risk-checks.ts";
import { teamSource } from "./roles.ts";
import { endIfStopMet } from "./stop-met.ts";

/** One order that the broker has taken; it has a price once it has filled. */
type Leg = NonNullable<DeskHand["sending"]>["taken"][number];

/**
 * The desk cancels a waiting order in time. The broker removes it a little later, by its own clock, for the hours in
 * which this program doesn't run or the market lets nobody cancel.
 */
const BROKER_EXPIRY_SLACK_MIN = 2;

/** The comment by which the case's orders are found again, and recognised in MT5. */
const orderComment = (id: number) => `tim#${id}`;

const USER_SENDS = "is in advisor mode: the user sends the order";

function approved(now: TeamCase, byUser: boolean): { plan: TeamPlan; lot: number } {
  const { status, plan, risk, mode, hand } = now;
  if (status !== "approved" || !plan || !risk.lock) throw elsewhere(now, "is not approved");
  if (hand.sending) throw refuse("case_sending", { number: now.id });
  if (mode === "advisor" && !byUser) throw elsewhere(now, USER_SENDS);
  return { plan, lot: risk.lock.lot };
}

/**
 * Sends the approved order, once. Before the first order leaves, the case notes on disk that it is being sent. From
 * then on it goes on or ends only by what the broker is known to have done.
 */
export async function send(
  job: Job,
  byUser: boolean,
  sendOff: () => string | undefined,
  isCancelled: () => boolean,
): Promise<void> {
  const { broker, guard, move } = job;
  const { id, symbol, created_at, hand } = job.read();
  const { side } = approved(job.read(), byUser).plan;
  if (await endIfStopMet(job)) return;
  await guard.opts.pauseIfOlder?.();
  const [info, { server_time, broker_connected }, budget, like] = await Promise.all([
    broker.checked.getSymbolInfo(symbol),
    broker.checked.getAccount(),
    guard.budget(),
    heldSince(guard, { symbol, side }, job.now() - Date.parse(created_at), hand.beside),
  ]);
  if (sleptSince()) throw refuse("computer_slept");

  // From here to the bracket nothing waits: the case, the mode and the user's permission stay what they are.
  const now = job.read();
  const { plan, lot: most } = approved(now, byUser);
  if (isCancelled()) return;
  const price = entryPrice(plan, info);
  // The approval may have waited for its user while the account shrank.
  const size = sizeOf(plan, { info, budget });
  const lot = Math.min(most, size.lot) || most;
  const verdict = checkOrder(now, { ...plan, symbol, price, lot }, job.now());
  if (!verdict.ok) return void move(turnedBack(verdict, plan, price));
  if (size.lot === 0 || size.targets < plan.tps.length) {
    return void move(
      reReview(ct("Modal akun atau batas lot sudah berubah dan tidak cukup lagi untuk lot rencana ini.")),
    );
  }
  if (lot < most) {
    const sizes = { lot, was: most };
    move(noticeOnce(ct("Modal akun atau batas lot sudah berubah, jadi lotnya {lot}, bukan {was}.", sizes)));
  }
  if (guard.mode === "LIVE") {
    const why = now.simulated ? undefined : sendOff();
    if (why) move(notice(why));
    if (now.simulated || why) return void move(simulated(lot, price));
  }
  if (guard.mode === "LIVE" && broker_connected === false) throw new LineError();
  if (guard.mode === "LIVE" && like.length > 0) {
    const why = because("adds_to_held", { symbol, orders: like });
    move(besideOthers(like, byUser ? undefined : toUser(why)));
    if (byUser) throw new Refusal([why]);
    return;
  }
  const waits = plan.order_type !== "market";
  const order = {
    symbol,
    side: plan.side,
    type: plan.order_type,
    price: waits ? plan.entry_from : undefined,
    worst_price: waits ? undefined : worstEntry(plan),
    expires_in_minutes: waits ? plan.valid_minutes + BROKER_EXPIRY_SLACK_MIN : undefined,
    volume: lot,
    sl: plan.sl,
    tps: plan.tps,
    be_trigger: plan.breakeven_at,
    comment: orderComment(id),
    noted: true,
  } as const;
  // Unless the user pressed the button it is an AI's order: a locked window's hold stops it.
  const sender = byUser ? theCall().by : ({ kind: "seat", seat: teamSource("executor", id) } as const);
  const sending = { at: iso(job.now()), server_time, expected: plan.tps.length, taken: [] };
  const isUsersToSend = () => !byUser && job.read().mode === "advisor";
  const revoked = () => {
    if (isCancelled()) return because("case_cancelled");
    if (isUsersToSend()) return because("case_elsewhere", { number: id, what: USER_SENDS });
    // The gate never holds a user's press, but whoever pauses the AIs wants nothing more of the team's to leave.
    const { pause } = guard.opts.rules();
    if (pause) return because("ai_paused", pause);
    return guard.mode === "LIVE" && sendOff() ? because("team_simulates") : undefined;
  };
  const books = {
    leaving: () => move(remember({ sending, tick_size: info.tick_size })),
    stayed: () => move(remember({ sending: undefined })),
  };
  let bracket: Bracket | undefined;
  try {
    bracket = await sendNoted(books, () =>
      going({ revoked }, () => inNameOf(sender, async () => assertLeft(broker, await guard.bracket(order)))),
    );
  } catch (error) {
    // Whoever cancels the case has the next turn, and ends it.
    if (isCancelled()) return;
    // After a sleep or a broken line the approval still stands: the order can be sent later, at the prices of then. So it
    // can by its user, who has switched to advisor mode meanwhile.
    if (sleptSince() || isUsersToSend()) throw error;
    if (await lineBroke(broker, error)) throw new LineError(reasonsOf(error));
    if (refusedFor(error, "price_left_range")) return void move(reReview(userWords(error)));
    const why = userWords(error);
    if (newsPauseLeft(error) < Date.parse(now.risk.lock!.expires_at) - job.now()) {
      if (byUser) throw error;
      return void move(leftToPress(why, { was_auto: true }));
    }
    const byLimits = isOfLimits(reasonsOf(error));
    return void move(
      notSent((byLimits ? ct("Order ditolak penjaga risiko: {why}", { why }) : notTaken(why)).slice(0, 380)),
    );
  }
  if (!bracket) return recover(job);
  if (bracket.mode !== "LIVE") return void move(simulated(bracket.total_volume, price));

  const taken = takenLegs(bracket, price);
  const expected = leftLegs(bracket).length;
  // If the plan trails its stop, these positions still need its rule, which replaces the bracket's own.
  const ruled = plan.trail_distance ? [] : bracket.legs.flatMap((leg) => (leg.break_even && leg.result?.order) ?? []);
  move(remember({ sending: { ...sending, expected, taken }, ruled }));
  // Which orders are missing is told below, once it is known.
  const asFilled = bracket.why?.filter((reason) => !isFor([reason], "targets_unsent")) ?? [];
  tellOpened(job, asFilled, ticketsOf(taken));
  if (taken.length < expected) return recover(job);
  record(job, taken, refusedLeg(bracket)?.why?.map(toUser).join(" ").slice(0, 300) ?? "", job.now());
  if (ruled.length > 0) tellRuled(job, plan);
  if (plan.order_type === "market") await protectIn(job, taken);
}

/** For how long (ms) the user's pause around news still refuses what it has refused. */
function newsPauseLeft(error: unknown): number {
  const pause = reasonsOf(error).find((reason) => isFor([reason], "news_ahead", "news_past"));
  return pause ? (pause.facts as NewsPause).left * 60_000 : Number.POSITIVE_INFINITY;
}

const leftLegs = ({ legs }: Bracket) => legs.filter(({ sent, fate }) => sent || fate === "unknown");
const refusedLeg = ({ legs }: Bracket) => legs.find(({ error }) => error !== undefined);

/** Throws if one of the bracket's orders was refused and none has left, as for a single order. */
async function assertLeft(broker: Broker, bracket: Bracket): Promise<Bracket> {
  const refused = refusedLeg(bracket);
  if (!refused || leftLegs(bracket).length > 0) return bracket;
  throw (await hasItsBroker(broker)) ? new Refusal(refused.why ?? []) : new LineError(refused.why);
}

const notTaken = (why = ct("sambungan terputus")) => ct("Order tidak terkirim: {why}", { why });

function turnedBack({ code }: OrderVerdict & { ok: false }, plan: TeamPlan, price: number) {
  if (code === "expired") return reReview(ct("Persetujuan risiko sudah kedaluwarsa sebelum order dikirim."));
  if (code !== "out_of_range")
    return end("failed", ct("Order tidak dikirim: ordernya tidak sama dengan rencana yang disetujui."));
  const range = { price, from: plan.entry_from, to: plan.entry_to };
  return reReview(ct("Harga {price} sudah di luar rentang entry {from} sampai {to}.", range));
}

function takenLegs({ type, legs }: Bracket, quoted: number): Leg[] {
  return legs.flatMap(({ sent, volume, result }) => {
    if (!sent || !result?.order) return [];
    return {
      ticket: result.order,
      volume: result.filled_volume ?? volume,
      price: type === "market" ? result.fill_price || quoted : null,
    };
  });
}

/** Of a position its user may have closed a part since: `deals` tell what had opened. */
const foundLegs = ({ orders, positions, closed }: FoundOrder, deals: readonly Deal[]): Leg[] => [
  ...orders.map(({ ticket, volume }) => ({ ticket, volume, price: null })),
  ...positions.map(({ ticket, volume, price_open }) => {
    const opened = lotsOf(deals.filter((deal) => deal.entry === "IN" && deal.position_id === ticket));
    return { ticket, volume: opened || volume, price: price_open };
  }),
  ...closed.map(({ position_id, volume, price }) => ({ ticket: position_id, volume, price })),
];

/**
 * Asks the broker what became of an order whose answer was lost, with the line or with the program. While it can't be
 * asked the case stays as it is and says so; `absent` ends it once the order is known not to be there.
 */
export async function recover(job: Job, absent = notTaken()): Promise<void> {
  const { id, symbol, hand, plan } = job.read();
  if (!hand.sending) return;
  const { at, server_time, expected, taken } = hand.sending;
  const comment = orderComment(id);
  const magics = () => ownMagics(job.guard);
  const days = daysSince(at, job.now());
  const search = { symbol, comment, magics, expected, since: server_time, days, pauseMs: job.lostMs };
  const found = await findOrder(job.broker, search);
  if (!found) {
    const text = ct(
      "Pengiriman order terputus, dan MT5 belum bisa ditanya. Periksa MT5: bila ada posisi atau order berkomentar {mark}, ia punya SL tetapi tidak dijaga tim.",
      { mark: comment },
    );
    return void job.move(unsure(text));
  }
  const deals = found.positions.length > 0 ? await job.broker.getHistory(days) : [];
  const legs = [...new Map([...foundLegs(found, deals), ...taken].map((leg) => [leg.ticket, leg])).values()];
  if (legs.length === 0) return void job.move(notSent(absent));
  // Of those that were answered the case tells already.
  const untold = foundTickets(found).filter((ticket) => !taken.some((leg) => leg.ticket === ticket));
  const worst = plan?.order_type === "market" ? worstEntry(plan) : undefined;
  const why = await noteFound(job.guard, foundOf(untold, found), worst);
  const filled = [...found.positions, ...found.closed].map(({ time }) => time);
  const filledAt = await momentOf(job, filled.length > 0 ? Math.min(...filled) : undefined, at);
  job.move(notice(ct("Pengiriman order sempat terputus. Yang sampai di broker tetap dijaga tim.")));
  tellOpened(job, why, untold);
  record(job, legs, ct("pengirimannya terputus"), filledAt);
  await protectIn(job, found.positions);
}

/** `why`: what its user must know of the positions with these tickets. */
export function tellOpened(job: Job, why: readonly Reason[], tickets: readonly number[]): void {
  if (why.length === 0) return;
  // What is true of the whole case is found with each of its positions.
  job.move(noticeOnce(why.map(toUser).join(" ")));
  const without = why.filter((reason) => isFor([reason], "opened_without_stop", "opened_without_target"));
  const unset = isFor(why, "levels_unchecked")
    ? tickets
    : without.flatMap(({ facts }) => (facts as { tickets: number[] }).tickets);
  if (unset.length > 0) job.move(remember({ unset: [...(job.read().hand.unset ?? []), ...unset] }));
}

const ticketsOf = (entries: { ticket: number }[]) => entries.map(({ ticket }) => ticket).sort((a, b) => a - b);

/** `failure` tells why, if some orders of the plan are missing. `filledAt` (ms): when the first has filled, if any has. */
function record(job: Job, legs: Leg[], failure: string, filledAt: number): void {
  const entered = legs.filter(({ price }) => price !== null);
  const paid = sum(entered, ({ volume, price }) => volume * (price ?? 0));
  const price = entered.length > 0 ? fixed(paid / lotsOf(entered), 8) : null;
  const sent = { tickets: ticketsOf(legs), lot: lotsOf(legs), price };
  const { plan } = job.move(executed(sent, price === null ? undefined : filledAt));
  const n = plan?.tps.length ?? 0;
  if (legs.length < n) {
    job.move(notice(ct("Hanya {m} dari {n} order sampai di broker: {why}", { m: legs.length, n, why: failure })));
  }
}
