import { isDeepStrictEqual } from "node:util";
import { errorText } from "../../shared/error-text.ts";
import { because, toUser, userWords } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TicketLevels, WatchFinding, WatchTicket } from "../../shared/watch.ts";
import { loosens } from "../analysis/changed-since.ts";
import { allClosed, levelsOf } from "../analysis/deals.ts";
import { NOISE } from "../analysis/round.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import { lineBroke } from "../broker/line.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { infoIfAny } from "../broker/symbol-infos.ts";
import { going } from "../call/call.ts";
import { completeFill } from "../desks/complete-fill.ts";
import { daysSince } from "../desks/find-order.ts";
import { isGone, stillVoid } from "../desks/still-void.ts";
import { metSince } from "../desks/void-level.ts";
import { iso } from "../iso.ts";
import { sentences } from "../report/page/format.ts";
import { whyClosed } from "../risk/missing-levels.ts";
import { canBeByRule } from "../risk/moved-by-rule.ts";
import { isRefusedFor } from "../risk/off-tick.ts";
import { ct } from "../text/ct.ts";
import { type Books, type Ending, endFinding, type Held, holds, isOverdue, type Job, readHeld } from "./job.ts";
import { orderText, placedText, stopEnding, voidEnding } from "./order.ts";
import { outcomeOf } from "./outcome.ts";
import { isOfOthers, isPriceOfOthers, isStopUnset, levelAt } from "./prices.ts";
import { watchSource } from "./seat.ts";

/** How long after its closing a ticket's outcome is looked for. */
const SETTLE_MS = 3 * 86_400_000;
const JUST_CLOSED_MS = 60_000;
const MAX_HISTORY_DAYS = 30;
/** By the broker's clock, which follows its prices, an order's time may be over this much earlier. */
const EXPIRES_EARLY_MS = 60_000;

/** The last two minutes' candles tell what the price did between two looks; after a longer pause, all of them do. */
const UNSEEN_MS = 30_000;

const keyOf = ({ watch_id, ticket }: WatchTicket) => `${watch_id}:${ticket}`;

/** Between two cancels of an order that the broker refuses to let go; each pause is twice the one before. */
const FIRST_PAUSE_MS = 30_000;
const LONGEST_PAUSE_MS = 16 * FIRST_PAUSE_MS;
const MARKET_CLOSED = 10_018;

/** An order that is void and still at the broker. It stays void, though the price may have come back since. */
interface Void {
  why: string;
  /** Set once its cancel was refused. */
  again?: {
    at: number;
    pause: number;
    /** The last bid of a market that has been closed for long: with another one it opens. */
    closedAt?: number;
  };
}

/** What earlier looks at the tickets have left for the next. */
export class Looks {
  /** The tickets that the last look didn't find: a ticket is closed only when two looks in a row miss it. */
  readonly missing = new Set<string>();
  readonly void = new Map<string, Void>();
  /** When the price was last held against each finding's void level. */
  readonly priced = new Map<number, number>();
}

/**
 * Brings an account's tickets in line with its broker, and lets go of what waits for a yes and is void. It cancels stale
 * orders, and never touches a position.
 */
export async function careFor(job: Job, looks: Looks): Promise<void> {
  const { missing } = looks;
  const { tickets, findings } = job.watches;
  for (const finding of findings.waiting(job.key)) {
    await dropVoid(job, finding, looks).catch((error) => job.log(`finding ${finding.id}:`, errorText(error)));
  }
  const open = tickets.openTickets(job.key);
  const closed = tickets.unsettled(job.key, job.now() - SETTLE_MS);
  if (open.length + closed.length === 0) return;
  const held = await readHeld(job.broker);

  for (const own of open) {
    if (holds(held, own.ticket)) {
      missing.delete(keyOf(own));
      await lookAfter(job, own, held, looks);
    } else if (missing.delete(keyOf(own))) {
      closeGone(job, own, looks);
    } else {
      missing.add(keyOf(own));
    }
  }

  // Reopen what the broker shows after all: a new terminal's lists are empty at first, and cancelled orders can fill.
  for (const own of closed.filter(({ ticket }) => holds(held, ticket))) {
    tickets.reopen(own);
    findings.decline(own.finding_id, null);
    noteBack(job, own);
    job.changed();
  }
  await settle(job, SETTLE_MS);
}

/** Follows what the broker holds of a ticket, and cancels what should wait no longer. */
export async function lookAfter(job: Job, own: WatchTicket, held: Held, looks: Looks): Promise<void> {
  await follow(job, own, held);
  const order = held.orders.get(own.ticket);
  if (!order) return;
  const isOpen = held.positions.has(own.ticket);
  await cancelStale(job, own, order, isOpen, looks).catch((error) =>
    job.log(`ticket ${own.ticket}:`, errorText(error)),
  );
}

/**
 * The broker no longer has it. A waiting order that is gone before its time, and that neither the program nor its watch has
 * cancelled, was cancelled by its user, unless its deals tell otherwise.
 */
function closeGone(job: Job, own: WatchTicket, looks: Looks): void {
  const { broker, watches, now, changed } = job;
  if (broker.isLoading()) return;
  const { findings, tickets, actions } = watches;
  const until = Date.parse(findings.get(own.finding_id)?.valid_until ?? "");
  const isOurs = looks.void.has(keyOf(own)) || actions.hasClosed(own);
  tickets.closeTicket(own, now());
  if (own.levels?.filled === false && now() < until - EXPIRES_EARLY_MS && !isOurs) {
    findings.decline(own.finding_id, iso(now()));
  }
  noteGone(job, own, ct("Tidak ada yang terbuka darinya."));
  changed();
}

/**
 * Before a new finding is judged by what its user has said no to: they may have ended one like it since the last look. A
 * ticket that no look has seen yet may only be late to show.
 */
export async function lookForEnded(job: Job, { watch_id, symbol, side }: WatchFinding, looks: Looks): Promise<void> {
  const open = job.watches.tickets.openOf(watch_id);
  const like = open.filter((own) => own.symbol === symbol && own.side === side && own.levels !== null);
  if (like.length === 0) return;
  const held = await readHeld(job.broker);
  for (const own of like) if (!holds(held, own.ticket)) closeGone(job, own, looks);
  await settle(job);
}

/**
 * Brings the cards of an account's tickets up to date, between two looks: what is open, and what has just been closed. One that
 * is gone may only be late to show, unless its deals tell that it has closed.
 */
export async function followAll(job: Job, looks: Looks): Promise<void> {
  const open = job.watches.tickets.openTickets(job.key);
  if (open.length > 0) {
    const held = await readHeld(job.broker);
    for (const own of open) await follow(job, own, held);
    const gone = open.filter(({ ticket }) => !holds(held, ticket));
    const deals = gone.length > 0 ? await job.broker.getHistory(daysOpen(job, gone)) : [];
    for (const own of gone) {
      if (allClosed(deals.filter(({ position_id }) => position_id === own.ticket))) closeGone(job, own, looks);
    }
  }
  await settle(job);
}

/** How many days back the deals of these tickets may lie. */
const daysOpen = ({ now }: Job, tickets: readonly WatchTicket[]): number =>
  Math.min(MAX_HISTORY_DAYS, Math.max(...tickets.map(({ opened_at }) => daysSince(opened_at, now()))));

/**
 * The ticket, with its stop as its watch's own where an automatic stop has moved that, whoever has set one: nobody has changed
 * it by hand.
 */
export async function withRuledStop({ guard, watches }: Job, own: WatchTicket, held: Held): Promise<WatchTicket> {
  const position = held.positions.get(own.ticket);
  if (!position || own.own_sl === null || !isOfOthers(own, "sl", position)) return own;
  const isLoosened = loosens({ type: position.type, sl: own.own_sl }, position.sl);
  if (isLoosened || !(await canBeByRule(guard, [position]))) return own;
  watches.tickets.setOwn(own, "sl", position.sl);
  return { ...own, own_sl: position.sl };
}

/** Notes how the broker shows a ticket now, for whoever reads its card, and completes a position that has just filled. */
export async function follow(job: Job, booked: WatchTicket, held: Held): Promise<void> {
  const own = await withRuledStop(job, booked, held);
  const position = held.positions.get(own.ticket);
  const finding = job.watches.findings.get(own.finding_id);
  const isNew = position && !own.levels?.filled && finding && finding.order_type !== "market";
  // Before the first look, the order has what it was sent with.
  const order = own.levels ?? (finding?.size ? finding : {});
  const entry = own.levels?.price ?? finding?.entry ?? position?.price_open ?? 0;
  const why = isNew ? await completeFill(job.guard, position, { ...order, entry }) : [];
  if (why.length === 0) return noteShown(job, own, held);
  const now = await readHeld(job.broker);
  const shown = now.positions.has(own.ticket) ? now : held;
  // What isn't set yet, nobody has removed.
  const isUnset = own.own_sl !== null && shown.positions.get(own.ticket)?.sl === 0;
  if (isUnset) job.watches.tickets.setOwn(own, "sl", 0);
  noteShown(job, isUnset ? { ...own, own_sl: 0 } : own, shown);
  const { id, status_note } = job.watches.findings.get(own.finding_id) ?? {};
  if (id) job.watches.findings.noteFinding(id, [status_note, ...why.map(toUser)].join(" "));
}

export function noteShown(books: Books, own: WatchTicket, { orders, positions }: Held): void {
  const { watches } = books;
  const position = positions.get(own.ticket);
  const shown = position ?? orders.get(own.ticket);
  if (!shown) return;
  const isSetLate = own.own_sl === 0 && shown.sl === own.first_sl;
  if (isStopUnset(own, shown)) watches.tickets.setOwn(own, "sl", 0);
  // What has filled has its price of the market, and the broker may have left out its target.
  const isBare = position && !own.levels?.filled && position.tp === 0;
  const set = [...(position ? [] : ["price" as const]), "sl" as const, ...(isBare ? [] : ["tp" as const])];
  for (const level of set) {
    if (own[`own_${level}`] === null || !isOfOthers(own, level, shown)) continue;
    const is = levelAt(shown, level);
    const isOwn = (level === "sl" && isSetLate) || watches.actions.mayHaveSet(own, level, is);
    watches.tickets.setOwn(own, level, isOwn ? is : null);
  }
  const { price_open: price, sl, tp, volume } = shown;
  const rest = position && orders.get(own.ticket)?.volume;
  const part = rest === undefined ? own.levels?.part && Math.max(own.levels.part, volume) : volume;
  const end = own.levels?.end ?? orders.get(own.ticket)?.time_expiration;
  const start = position || sl === 0 ? own.levels?.start : sl;
  const levels = {
    ...{ filled: position !== undefined, price, sl, tp, volume },
    ...(position && part !== undefined && { part }),
    ...(rest !== undefined && { waits: rest }),
    ...(end !== undefined && { end }),
    ...(start !== undefined && { start }),
  };
  if (isDeepStrictEqual(levels, own.levels)) return;
  noteMended(watches, own, isSetLate ? because("levels_set_late", { tickets: [own.ticket] }) : undefined, shown);
  noteLevels(books, own, levels);
}

/** Before the first look, the order has what it was sent with. */
function placedNote(finding: WatchFinding, levels: TicketLevels | null): string {
  const { entry = 0, sl, lot, size } = finding;
  return placedText(orderText(finding, lot ?? 0), size === null, levels ?? { filled: false, price: entry, sl });
}

function noteLevels({ watches, changed }: Books, own: WatchTicket, levels: TicketLevels): void {
  watches.tickets.setLevels(own, levels);
  const finding = watches.findings.get(own.finding_id);
  if (finding && finding.lot !== null && finding.order_type !== "market") {
    const [old, now] = [own.levels, levels].map((those) => placedNote(finding, those));
    const note = finding.status_note ?? "";
    if (now !== old)
      watches.findings.noteFinding(finding.id, now + (note.startsWith(old) ? note.slice(old.length) : ""));
  }
  changed();
}

/**
 * The card no longer asks its user for levels that the broker had left out and that are set by now, or whose position has
 * closed (`shown` is absent), nor to look at what a slow terminal hadn't told. `how`: what the program did about it.
 */
function noteMended(
  { findings }: Books["watches"],
  { finding_id, ticket }: WatchTicket,
  how: Reason | undefined,
  shown?: Pick<Position, "sl" | "tp" | "volume">,
): void {
  const finding = findings.get(finding_id);
  const note = finding?.status_note;
  if (!finding || !note) return;
  const { id, order_type, lot, tp } = finding;
  const tickets = [ticket];
  const unread = because("volume_unread");
  const isBare = shown?.sl === 0 || (shown?.tp === 0 && tp !== undefined);
  const asks = [
    ...(shown?.sl === 0 ? [] : [because("opened_without_stop", { tickets })]),
    ...(shown?.tp === 0 ? [] : [because("opened_without_target", { tickets })]),
    ...(isBare ? [] : [because("levels_unchecked")]),
    unread,
  ].map(toUser);
  if (!asks.some((ask) => note.includes(ask))) return;
  // Of an order that has waited, the card tells by itself how much has filled.
  const isPart = shown && lot !== null && order_type === "market" && shown.volume < lot - NOISE;
  const part =
    isPart && note.includes(toUser(unread)) && because("filled_in_part", { filled: shown.volume, volume: lot });
  const rest = asks.reduce((text, ask) => text.replace(ask, ""), note);
  const text = sentences(rest, part && toUser(part), how && toUser(how));
  findings.noteFinding(id, text.replace(/ +/g, " ").trim());
}

/** The finding's void level, if the price has met it since `from` (in the broker's time), also while nobody looked. */
async function voidSince({ broker, now }: Job, finding: WatchFinding, from: number, { priced }: Looks) {
  const { id, created_at } = finding;
  if (finding.void_beyond === undefined) return undefined;
  const isUnseen = Math.abs(now() - (priced.get(id) ?? 0)) > UNSEEN_MS;
  const level = await metSince(broker, finding, from, isUnseen ? now() - Date.parse(created_at) : 0);
  priced.set(id, now());
  return level;
}

async function dropVoid(job: Job, finding: WatchFinding, looks: Looks): Promise<void> {
  const ended = await endedByPrice(job, finding, looks);
  if (ended) endFinding(job, finding, "waiting", ended);
}

/**
 * How the price has ended a finding that waits for a yes, if it has. Whoever says it later must not get what was void before,
 * though the price may have come back. Nor what its stop would have ended by now; a breakout hasn't begun before its entry.
 */
export async function endedByPrice(job: Job, finding: WatchFinding, looks = new Looks()): Promise<Ending | undefined> {
  const { side, order_type, sl, void_beyond = sl } = finding;
  const { server_time } = await job.broker.getAccount();
  const from = Date.parse(finding.created_at) / 1000 + serverUtcOffsetHours(server_time, job.now()) * 3600;
  const nearest = side === "buy" ? Math.max(sl, void_beyond) : Math.min(sl, void_beyond);
  const idea = order_type === "stop" ? finding : { ...finding, void_beyond: nearest };
  const level = await voidSince(job, idea, from, looks);
  if (level === undefined) return undefined;
  return level === finding.void_beyond ? voidEnding(level) : stopEnding(level);
}

/** Whether what waits is the rest of an order whose filled part has closed again. Only by filling does one lose lots. */
async function isTradeOver({ broker, now }: Job, own: WatchTicket, { lot }: WatchFinding, { volume }: PendingOrder) {
  if (!own.levels?.filled && !(lot !== null && volume < lot - NOISE)) return false;
  const deals = await broker.getHistory(daysSince(own.opened_at, now()));
  return allClosed(deals.filter(({ position_id }) => position_id === own.ticket));
}

/** By the broker's clock: the computer's may be hours off until somebody sets it right. */
async function hasWaited({ broker, watches }: Job, { id }: WatchFinding, { time_setup }: PendingOrder) {
  const { server_time } = await broker.getAccount();
  return server_time - time_setup >= watches.findings.waitsFor(id);
}

async function whyVoid(job: Job, finding: WatchFinding, order: PendingOrder, looks: Looks) {
  const level = await voidSince(job, finding, order.time_setup, looks);
  return level === undefined ? undefined : ct("Harga melewati batas batal ({level}).", { level });
}

/**
 * Whether the order is its user's to end. One that they have moved is no longer what the void level is about, and keeps its
 * time; one with an end of theirs keeps that.
 */
export function isUsersToEnd(
  job: Job,
  own: WatchTicket,
  finding: WatchFinding,
  order: PendingOrder,
  isLate: boolean,
): boolean {
  const { levels } = own;
  if (levels?.end !== undefined && levels.end !== order.time_expiration) return true;
  if (isLate || finding.entry === undefined) return false;
  return isPriceOfOthers(own, order.price_open, [finding.entry, ...job.watches.actions.pricesOf(own)]);
}

/** The program's own act, so it also works while trading by AI is paused. In simulation nothing real is touched. */
async function cancelStale(
  job: Job,
  own: WatchTicket,
  order: PendingOrder,
  isOpen: boolean,
  looks: Looks,
): Promise<void> {
  const { watches, guard } = job;
  const { ticket, watch_id } = own;
  const finding = watches.findings.get(own.finding_id);
  if (!finding) return;
  const isLate = await hasWaited(job, finding, order);
  if (isUsersToEnd(job, own, finding, order, isLate)) return void looks.void.delete(keyOf(own));
  const left = looks.void.get(keyOf(own));
  const isOver = !isOpen && (await isTradeOver(job, own, finding, order));
  const over = isOver ? ct("Bagian yang sudah terisi telah ditutup.") : undefined;
  const late = isLate ? ct("Masa berlakunya habis sebelum harga sampai.") : undefined;
  const why = left?.why ?? over ?? late ?? (await whyVoid(job, finding, order, looks));
  if (!why) return;
  if (guard.mode !== "LIVE") {
    // What is overdue the broker removes by itself.
    if (left || isLate) return;
    looks.void.set(keyOf(own), { why });
    const text = ct(
      "Order {ticket} semestinya dibatalkan: {why} Simulasi tidak menyentuhnya: batalkan di MT5, atau aktifkan LIVE.",
      { ticket, why },
    );
    watches.findings.noteFinding(finding.id, text);
    job.tell("not_cancelled", { watch_id, finding: finding.id }, text);
    return;
  }
  const stale = left ?? { why };
  looks.void.set(keyOf(own), stale);
  if (!(await isDue(job, order, stale))) return;
  try {
    const cancel = async () => guard.confirm((await guard.previewCancel(ticket)).confirm_token);
    const { executed } = await going({ plannedBy: watchSource(watch_id) }, cancel);
    if (!executed) return;
  } catch (error) {
    if (await lineBroke(job.broker, error)) throw error;
    // It may also have filled by now.
    if (isGone(error)) return isLate ? noteGone(job, own) : undefined;
    return noteRefused(job, finding, order, stale, error);
  }
  looks.void.delete(keyOf(own));
  const isRest = isOpen || isOver;
  const text = isRest
    ? ct("Sisa order {ticket} yang belum terisi dibatalkan aplikasi: {why}", { ticket, why })
    : ct("Order {ticket} dibatalkan aplikasi: {why}", { ticket, why });
  if (!isOpen) watches.tickets.closeTicket(own, job.now());
  watches.findings.noteFinding(finding.id, isRest ? `${finding.status_note ?? ""} ${text}`.trim() : text);
  job.tell("cancelled", { watch_id, finding: finding.id }, text);
}

async function isDue({ broker, now }: Job, { symbol }: PendingOrder, { again }: Void): Promise<boolean> {
  if (!again || now() >= again.at) return true;
  return again.closedAt !== undefined && (await broker.getSymbolInfo(symbol)).bid !== again.closedAt;
}

/** The order may still fill, so its user hears of it at once, and only once. */
async function noteRefused(job: Job, finding: WatchFinding, order: PendingOrder, stale: Void, error: unknown) {
  const { ticket, symbol } = order;
  const { again } = stale;
  const opens = again && job.now() < again.at;
  const pause = again && !opens ? Math.min(again.pause * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS;
  const isClosed = pause === LONGEST_PAUSE_MS && isRefusedFor(error, [MARKET_CLOSED]);
  const closedAt = isClosed ? (await job.broker.getSymbolInfo(symbol)).bid : undefined;
  stale.again = { at: job.now() + pause, pause, closedAt };
  const text = stillVoid({ ticket, why: stale.why, refusal: userWords(error) });
  // After a restart the card may tell it already.
  if (finding.status_note === text) return;
  job.watches.findings.noteFinding(finding.id, text);
  if (!again) job.tell("not_cancelled", { watch_id: finding.watch_id, finding: finding.id }, text);
  else job.changed();
}

const goneTexts = (ticket: number) => ({
  over: ct("Masa berlaku order {ticket} sudah habis.", { ticket }),
  gone: ct("Order {ticket} tidak lagi ada di broker.", { ticket }),
});

/** The broker shows it after all. */
function noteBack({ watches: { findings } }: Books, { finding_id, ticket, levels }: WatchTicket): void {
  const finding = findings.get(finding_id);
  const isToldGone = Object.values(goneTexts(ticket)).some((text) => finding?.status_note?.startsWith(text));
  if (finding && isToldGone) findings.noteFinding(finding.id, placedNote(finding, levels));
}

/**
 * The card no longer tells of an order that waits, or that couldn't be cancelled, once the broker has removed it. Deals may come
 * late: only its outcome tells that it was never filled. `end`: what is known of it by now.
 */
function noteGone(books: Books, { finding_id, ticket, levels }: WatchTicket, end?: string): void {
  const { findings } = books.watches;
  const finding = findings.get(finding_id);
  if (!finding?.status_note || finding.order_type === "market" || levels?.filled) return;
  const { over, gone } = goneTexts(ticket);
  const told = [placedNote(finding, levels), stillVoid({ ticket, why: "", refusal: "" }).trim(), over, gone];
  if (!told.some((old) => finding.status_note?.startsWith(old))) return;
  findings.noteFinding(finding.id, sentences(isOverdue(books, finding) ? over : gone, end));
  books.changed();
}

/** Notes how the tickets have ended that were closed no longer ago than this. */
export async function settle(job: Job, ago = JUST_CLOSED_MS): Promise<void> {
  const { key, watches, broker, guard, now, changed } = job;
  const closed = watches.tickets.unsettled(key, now() - ago);
  if (closed.length === 0) return;
  const [deals, account] = await Promise.all([broker.getHistory(daysOpen(job, closed)), broker.getAccount()]);
  for (const own of closed) {
    const info = await infoIfAny(broker, own.symbol);
    const why = whyClosed(guard, own.ticket);
    const byUs = why !== undefined || watches.actions.hasClosed(own, ["close"]);
    const finding = watches.findings.get(own.finding_id);
    const outcome = outcomeOf(own, finding, deals, account, now(), info, byUs);
    if (!outcome) continue;
    noteMended(watches, own, why);
    if (outcome.kind === "not_filled") noteGone(job, own, ct("Order itu tidak pernah terisi."));
    // It may have filled, or its stop may have moved, since the last look.
    if (own.levels && outcome.entry !== null) {
      const { sl = own.levels.sl } = levelsOf(deals, own.ticket);
      const price = own.levels.filled ? own.levels.price : outcome.entry;
      const { waits: _, part: _seen, ...levels } = own.levels;
      const isPart = outcome.lot !== undefined && outcome.lot < (finding?.lot ?? 0) - NOISE;
      noteLevels(job, own, { ...levels, filled: true, price, sl, ...(isPart && { part: outcome.lot }) });
    }
    watches.tickets.setOutcome(own, outcome);
    if (outcome.kind !== "not_filled") {
      watches.findings.decline(own.finding_id, outcome.by_user ? outcome.closed_at : null);
    }
    changed();
  }
}
