import { setTimeout as sleep } from "node:timers/promises";
import type { ChangedLevels } from "../../shared/changed-levels.ts";
import { errorText } from "../../shared/error-text.ts";
import { because, isFor, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, problemOf } from "../../shared/result.ts";
import { noteWarning } from "../accounts/recording.ts";
import { sum } from "../analysis/sum.ts";
import type { EaAutoRule, PendingOrder, Position, TradeReply, TradeRequest } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker, lineBack } from "../broker/line.ts";
import { asProgram, theCall } from "../call/call.ts";
import { lookUntil } from "../desks/looks.ts";
import type { Runtime } from "../runtime.ts";
import type { RequestUnderWay } from "../store/outgoing-orders.ts";
import { isSameRule } from "./auto-stops.ts";
import { announce, arrived } from "./bundles/under-way.ts";
import type { ConfirmResult } from "./confirm.ts";
import { cutCloses } from "./cut-closes.ts";
import { addWarnings, noteFilled } from "./filled.ts";
import { tellLookedFor } from "./found-again.ts";
import type { TradeGuard } from "./guard.ts";
import { closedItself } from "./lost-closes.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing } from "./own-closes.ts";
import { closedAgain, goneOrder } from "./ownership.ts";
import { LOST_MS } from "./persistence.ts";
import { changedLevels } from "./previews/prepared.ts";
import { tellEach } from "./tell-each.ts";
import { ticketsOf } from "./turns.ts";
import { LATE_MS } from "./unsure-orders.ts";
import { fixed } from "./volume.ts";

/** By then its user has read that the answer was lost: the window looks on for some seconds before it says so. */
const TOLD_MS = 10_000;
/** Less than any broker's smallest lot. */
const NO_LOTS = 1e-6;

/** One that the program's end has cut short, and that its user would take for done, or for undone. */
export interface CutRequest {
  account: string;
  what: "close" | "cancel" | "change";
  symbol: string;
  /** How many positions or orders it was for, and how many of them are as they were. */
  asked: number;
  undone: number;
  /** Those that are as they were, or the position of which a part was closed. */
  tickets: readonly number[];
  /** The levels that the change was to set. */
  changed?: ChangedLevels;
  /** The part of a position that was closed all the same, and what is left: whoever closes it once more closes twice as much. */
  part?: { closed: number; left: number };
  /** The order that was to be cancelled had filled, and its position has closed again. */
  closed?: Reason;
}

/** A position with the rule by which the expert moves its stop, where that was to change. */
type Ruled = Position & { rule?: Partial<EaAutoRule> };

/** By which the request of a preview is noted, beside what its log knows. */
export const requestNote = (token: string): string => `request-${token}`;

/**
 * Confirms a single preview. What closes, cancels, or changes levels or an automatic stop is noted on disk until its user can
 * know what came of it. New orders have a note of their own, and so has what goes in several steps, and what a desk or a
 * schedule looks after.
 */
export async function confirmNoted(
  guard: TradeGuard,
  preview: StoredPreview,
  confirm: () => Promise<ConfirmResult>,
): Promise<ConfirmResult> {
  const underWay = guard.mode === "LIVE" ? underWayOf(preview) : undefined;
  const { by, arranged, takenOver } = theCall();
  const account = preview.account ?? guard.opts.accountKey;
  // The automatic stop of a plan, or of an entry with several targets, is set again until the position has it.
  const isOwed = preview.request.action === "auto" && takenOver !== undefined;
  if (!underWay || !account || arranged || isOwed) return confirm();
  const token = requestNote(preview.token);
  guard.previews.sending(token);
  const note = { token, action: "request", symbol: preview.symbol, request: underWay, account };
  if (by.kind !== "seat") announce(guard, note, false);
  try {
    const answer = await confirm();
    arrived(guard, token);
    return answer;
  } catch (error) {
    if (fateOf(error) === "unknown") {
      setTimeout(() => arrived(guard, token), TOLD_MS).unref();
      void follow(guard, underWay, preview.symbol).then((isKnown) => isKnown && arrived(guard, token));
    } else arrived(guard, token);
    throw error;
  }
}

function underWayOf(preview: StoredPreview): RequestUnderWay | undefined {
  const { token, request, held, heldEach, ruled, waited } = preview;
  if (request.action === "close") {
    const { volume = held?.volume ?? 0 } = request;
    return { token, request, stays: held ? held.volume - volume : 0, held: held?.volume };
  }
  if (request.action === "close_many") {
    const lots = [...(heldEach?.of ?? [])].map(([ticket, { volume }]) => [ticket, volume]);
    return { token, request, heldEach: Object.fromEntries(lots) };
  }
  if (request.action === "cancel") return { token, request, whole: waited && fixed(waited.filled + waited.volume, 8) };
  if (request.action === "auto") return ruled && !isSameRule(ruled, request) ? { token, request, ruled } : undefined;
  const changed = changedLevels(preview);
  return changed && { token, request, changed };
}

/**
 * Looks what became of one of several steps that were confirmed with this token. While its `answer` is still out, it may be
 * done at any time.
 */
export async function followStep(
  guard: TradeGuard,
  preview: StoredPreview,
  token: string,
  answer?: Promise<unknown>,
): Promise<void> {
  const underWay = underWayOf(preview);
  if (!underWay) return;
  await answer?.catch(() => {});
  await follow(guard, underWay, preview.symbol, token);
}

/**
 * Looks what became of a request whose answer was lost just now; answers whether its user knows it now. `told`: the token by
 * which they know the request.
 */
async function follow(
  guard: TradeGuard,
  underWay: RequestUnderWay,
  symbol: string,
  told = underWay.token,
): Promise<boolean> {
  const { broker, opts } = guard;
  if (!(await lineBack(broker, opts.lostMs))) return false;
  const look = async () => (await looksDone(guard, underWay)) && isOwnDoing(guard, underWay);
  let isDone = await lookUntil(look, Boolean, opts.lostMs);
  // A terminal that is just back may still be fetching the deals of an order that has filled.
  if (!isDone || underWay.request.action === "cancel") {
    await sleep(opts.lateMs ?? LATE_MS, undefined, { ref: false });
    isDone = await look().catch(() => undefined);
  }
  if (isDone) noteDone(guard, underWay, symbol, await partsBeside(guard, underWay));
  else if (isDone === undefined || !(await noteUndone(guard, underWay, symbol))) return false;
  await tellLookedFor(guard, told);
  return true;
}

/** What each position held that a close was for. */
const heldBefore = ({ request, held = 0, heldEach = {} }: RequestUnderWay): ReadonlyMap<number, number> =>
  new Map(closing(request).map((ticket) => [ticket, request.action === "close" ? held : (heldEach[ticket] ?? 0)]));

/** Whether what shows as done was done by this request, and not by another one or a stop; undefined while that can't be told. */
async function isOwnDoing(guard: TradeGuard, underWay: RequestUnderWay): Promise<boolean | undefined> {
  const { token, request } = underWay;
  if (request.action === "cancel") {
    return guard.audit.endedBeside(token, guard.opts.accountKey ?? "", request.ticket, "cancel").length === 0;
  }
  if (closing(request).length === 0) return true;
  const lots = await closedItself(guard, token, heldBefore(underWay), await guard.broker.getPositions());
  return lots && [...lots.values()].every((own) => own > NO_LOTS);
}

/**
 * Writes down, and tells, that a request whose answer was lost has left its entry as it was, or has closed only a part of it;
 * answers whether that is so.
 */
async function noteUndone(guard: TradeGuard, underWay: RequestUnderWay, symbol: string): Promise<boolean> {
  const { broker, opts } = guard;
  const { token, request, held = 0, stays = 0 } = underWay;
  if (request.action === "close_many") return noteStillOpen(guard, underWay, symbol);
  if (!("ticket" in request)) return false;
  const { action, ticket } = request;
  const [orders, positions, now] = await entriesAfter(guard, underWay);
  const position = positions.find((one) => one.ticket === ticket);
  const filled =
    action === "close" ? (await closedItself(guard, token, heldBefore(underWay), positions))?.get(ticket) : 0;
  // Of a part that was to close, another expert may have closed as much.
  if (filled === undefined || (filled > NO_LOTS && (stays > NO_LOTS || !position))) return false;
  const [entry] = action === "close" ? [position] : undoneOf(underWay, positions, orders);
  const isByOthers = !entry && (action === "close" || (action === "cancel" && !(await isOwnDoing(guard, underWay))));
  const gone = action === "cancel" && !entry && !isByOthers ? await goneOrder(guard, ticket) : undefined;
  const closed = gone && isFor([gone], "order_closed") ? gone : undefined;
  if (!(entry || closed || isByOthers) || !(await hasItsBroker(broker))) return false;
  const row = { token, action, symbol, request, account: opts.accountKey };
  const tell = (why: readonly Reason[]) => {
    if (theCall().by.kind !== "seat") opts.onTrouble?.({ event: "warning", symbol, why });
  };
  if (filled > NO_LOTS) {
    const reply: TradeReply = { filled_volume: filled, left_open: position?.volume };
    const why = [because("closed_in_part", { ticket, filled, volume: held })];
    addWarnings(reply, why);
    guard.auditSafe("executed", { ...row, detail: reply });
    tell(why);
    return true;
  }
  const byOthers = because("lost_request_undone", { ticket, left: action === "cancel" ? "cancelled" : "closed" });
  const why = [closed ?? (isByOthers || !entry ? byOthers : undoneReason(underWay, [entry], now))];
  guard.auditSafe("failed", { ...row, detail: problemOf(new Refusal(why)) });
  if (isByOthers) guard.closes.undone(token);
  else countAsUndone(guard, underWay);
  tell(why);
  return true;
}

/** That a request has left these entries as they were, with the levels that one has `now`: only closes are for several. */
function undoneReason(
  { request, changed }: RequestUnderWay,
  undone: readonly (Position | PendingOrder)[],
  now: readonly (Position | PendingOrder)[],
): Reason {
  if (request.action === "close_many") {
    return because("lost_closes_undone", { tickets: undone.map(({ ticket }) => ticket) });
  }
  const [entry] = undone;
  const { ticket } = entry;
  const [standing] = changed ? changedAmong(request, now) : [];
  if (standing) return because("lost_change_undone", { ticket, ...levelsOf(standing) });
  const ofCancel = "time_setup" in entry ? "order" : "filled";
  const left = request.action === "cancel" ? ofCancel : request.action === "close" ? "position" : "levels";
  return because("lost_request_undone", { ticket, left });
}

/** What was taken for closed or cancelled since its answer was lost is as it was. */
function countAsUndone({ closes, declined }: TradeGuard, { token, request }: RequestUnderWay): void {
  closes.undone(token);
  if (request.action === "cancel") declined.dropEnded(request.ticket);
}

const levelsOf = (entry: Position | PendingOrder) => ({
  ...("time_setup" in entry && { price: entry.price_open }),
  sl: entry.sl,
  tp: entry.tp,
});

/** The same for several positions that were to close: some of them may have. */
async function noteStillOpen(guard: TradeGuard, underWay: RequestUnderWay, symbol: string): Promise<boolean> {
  const { broker, opts } = guard;
  const { token, request, heldEach = {} } = underWay;
  const positions = await broker.getPositions();
  if (!(await hasItsBroker(broker))) return false;
  const lots = await closedItself(guard, token, heldBefore(underWay), positions);
  if (!lots) return false;
  const [open, gone] = [true, false].map((is) =>
    closing(request).filter((ticket) => positions.some((position) => position.ticket === ticket) === is),
  );
  const isOwn = (ticket: number) => lots.get(ticket)! > NO_LOTS;
  const parts = new Map(open.filter(isOwn).map((ticket) => [ticket, lots.get(ticket)!]));
  const closed = gone.filter(isOwn);
  const others = gone.filter((ticket) => !isOwn(ticket));
  const untouched = open.filter((ticket) => !parts.has(ticket));
  const undone = undoneOf(underWay, positions, []).flatMap(({ ticket }) => (parts.has(ticket) ? [] : ticket));
  const isUndone = closed.length + parts.size === 0;
  const why = isUndone
    ? [because("lost_closes_undone", { tickets: open })]
    : [
        ...(undone.length > 0 ? [because("still_open", { tickets: undone })] : []),
        ...[...parts].map(([ticket, filled]) =>
          because("closed_in_part", { ticket, filled, volume: heldEach[ticket] }),
        ),
      ];
  const reply: TradeReply = {
    sent: [
      ...closed.map((ticket) => ({ ticket })),
      ...[...parts].map(([ticket, filled_volume]) => ({ ticket, filled_volume })),
    ],
    skipped: [
      ...others.map((ticket) => ({ ticket, reason: "gone" })),
      ...untouched.map((ticket) => ({ ticket, reason: undone.includes(ticket) ? "open" : "not_profit" })),
    ],
  };
  addWarnings(reply, why);
  const detail = isUndone ? problemOf(new Refusal(why)) : reply;
  const row = { token, action: request.action, symbol, request, account: opts.accountKey };
  guard.auditSafe(isUndone ? "failed" : "executed", { ...row, detail });
  if (why.length > 0 && theCall().by.kind !== "seat") opts.onTrouble?.({ event: "warning", symbol, why });
  return true;
}

/** Whether a cancel or change whose answer was lost shows as done by now. */
export async function isChangedByNow(guard: TradeGuard, preview: StoredPreview): Promise<boolean> {
  const underWay = closing(preview.request).length > 0 ? undefined : underWayOf(preview);
  if (!underWay || !(await lineBack(guard.broker, LOST_MS))) return false;
  const isDone = (await lookUntil(() => looksDone(guard, underWay), Boolean, LOST_MS)) === true;
  if (isDone) noteDone(guard, underWay, preview.symbol);
  // Whoever waits for the whole isn't kept waiting for what a terminal that is just back may tell later.
  if (isDone && preview.request.action === "cancel") void follow(guard, underWay, preview.symbol);
  return isDone;
}

/** Whether a close, cancel or change that has left shows as done by now. */
export async function showsDone(guard: TradeGuard, preview: StoredPreview): Promise<boolean> {
  const underWay = underWayOf(preview);
  return underWay !== undefined && looksDone(guard, underWay);
}

async function looksDone(guard: TradeGuard, underWay: RequestUnderWay): Promise<boolean> {
  const { broker } = guard;
  const { request } = underWay;
  const [orders, positions] = await entriesAfter(guard, underWay);
  if (!(await hasItsBroker(broker)) || !isDone(underWay, positions, orders)) return false;
  if (request.action !== "cancel") return true;
  // What a part of it has opened stays, and is whole: a stop closes all of it.
  if (positions.some(({ ticket }) => ticket === request.ticket)) return true;
  // It may have filled, and closed again.
  const deals = await broker.getHistory(HISTORY_DAYS);
  const fills = deals.filter((deal) => deal.entry === "IN" && (deal.order || deal.position_id) === request.ticket);
  return !hasFilled(
    underWay,
    sum(fills, ({ volume }) => volume),
  );
}

/** Whether an order that was to be cancelled has filled altogether, by the lots that have. */
const hasFilled = ({ whole = 0 }: RequestUnderWay, lots: number): boolean => lots > Math.max(whole - NO_LOTS, 0);

/**
 * All entries; the one that a change was for as that has left it, since it may have been changed again by now. `now`: all of
 * them as they are.
 */
async function entriesAfter(
  { audit, broker, opts }: TradeGuard,
  { token, request, changed }: RequestUnderWay,
): Promise<[PendingOrder[], Ruled[], now: (PendingOrder | Position)[]]> {
  const asLeft = <Entry extends Position | PendingOrder>(entry: Entry): Entry => {
    if (!changed || !ticketsOf(request).includes(entry.ticket)) return entry;
    const later = audit.changedSince(token, opts.accountKey ?? "", entry.ticket);
    const first = (level: keyof ChangedLevels) => later.find((change) => change[level])?.[level]?.from;
    const { price_open, sl, tp } = entry;
    return { ...entry, price_open: first("price") ?? price_open, sl: first("sl") ?? sl, tp: first("tp") ?? tp };
  };
  const rules = request.action === "auto" ? await broker.getAutoRules() : [];
  // The rule, too, may have been set anew by now.
  const since = request.action === "auto" ? audit.ruledSince(token, opts.accountKey ?? "", request.ticket) : undefined;
  const withRule = (position: Position) => ({
    ...position,
    rule:
      (ticketsOf(request).includes(position.ticket) && since) || rules.find(({ ticket }) => ticket === position.ticket),
  });
  const orders = await broker.getPendingOrders();
  const positions = await broker.getPositions();
  return [orders.map(asLeft), positions.map(asLeft).map(withRule), [...orders, ...positions]];
}

/** What a part of the order had opened before that was cancelled or changed: an answer would have told it. */
async function partsBeside(guard: TradeGuard, { request }: RequestUnderWay): Promise<Reason[]> {
  if (request.action !== "cancel" && request.action !== "modify_order") return [];
  return noteFilled(guard, [{ reply: {}, waiting: request }], false, true);
}

/** What the broker shows as done is no longer told as unknown to whoever reads of it later. */
function noteDone(
  { audit, opts }: TradeGuard,
  { token, request, changed }: RequestUnderWay,
  symbol: string,
  why: readonly Reason[] = [],
): void {
  const { action } = request;
  const detail: TradeReply = { changed };
  addWarnings(detail, why);
  try {
    if (audit.of(token).at(-1)?.outcome !== "unknown") return;
    audit.record("executed", { token, action, symbol, request, detail, account: opts.accountKey });
  } catch (error) {
    opts.log?.("what was found to be done could not be written down:", errorText(error));
  }
}

/**
 * Tells the user of each close, cancel or change that the program's end has cut short, if it is still undone, or closed a
 * part of a position.
 */
export async function tellCutRequests(rt: Runtime, account: string): Promise<void> {
  const known = rt.accounts.get(account);
  if (!known?.broker.ready) return;
  const { broker, guard } = known;
  const { outgoing } = rt.audit;
  // Of what was pressed in the window, its user is told as a whole.
  const pressed = new Set(cutCloses(outgoing, account).flatMap(({ request: { tickets } }) => tickets));
  await tellEach(rt, known, outgoing.cutRequests(account), async ({ token: note, symbol, request: underWay }) => {
    const [orders, positions, now] = await entriesAfter(guard, underWay);
    // The terminal has lost its broker: it is asked again once that is back.
    if (!(await hasItsBroker(broker))) return;
    const { token, request } = underWay;
    const undone = undoneOf(underWay, positions, orders);
    const closedPart = partOf(underWay, positions);
    // Its user may have closed as much in MT5.
    const isOthers = closedPart && (await asProgram(() => isOwnDoing(guard, underWay))) === false;
    const part = isOthers ? undefined : closedPart;
    // What is gone altogether may have been ended by others while the program was away.
    if (part || ((underWay.changed ?? underWay.ruled) && isDone(underWay, positions, orders))) {
      asProgram(() => noteDone(guard, underWay, symbol));
    }
    const isPressed = !part && undone.every(({ ticket }) => pressed.has(ticket)) && whatIsCut(request) === "close";
    const isGone = request.action === "cancel" && undone.length === 0 && !(await looksDone(guard, underWay));
    const closed = isGone ? await closedAgain(guard, request.ticket) : undefined;
    if ((undone.length === 0 && !part && !closed) || isPressed) {
      arrived(guard, note);
      return;
    }
    if (!part) countAsUndone(guard, underWay);
    const asked = request.action === "close_many" ? request.tickets.split(",").length : 1;
    const symbols = undone.length > 0 ? [...new Set(undone.map((entry) => entry.symbol))].join(", ") : symbol;
    const cut: CutRequest = {
      account,
      what: whatIsCut(request),
      symbol: symbols,
      asked,
      undone: undone.length,
      tickets: undone.length > 0 ? undone.map(({ ticket }) => ticket) : ticketsOf(request),
      ...(underWay.changed && { changed: underWay.changed }),
      ...(part && { part }),
      ...(closed && { closed }),
    };
    const isDue = async () =>
      undone.length === 0 || asProgram(() => isStillUndone(guard, underWay, undone)).catch(() => true);
    return async () => {
      await rt.hooks.onRequestCut(cut, isDue);
      if (!part) noteWarning(rt, account, symbols, [closed ?? undoneReason(underWay, undone, now)]);
      if (!part) {
        const detail = closed
          ? problemOf(new Refusal([closed]))
          : { error: "the program ended while it sent this, and it was not done" };
        asProgram(() => rt.audit.record("failed", { token, action: request.action, symbol, request, detail, account }));
      }
      arrived(guard, note);
    };
  });
}

export function whatIsCut({ action }: TradeRequest): CutRequest["what"] {
  if (action === "cancel") return action;
  return action.startsWith("close") ? "close" : "change";
}

/** What was closed of a position that stays open with the rest. */
function partOf({ request, stays = 0 }: RequestUnderWay, positions: readonly Position[]): CutRequest["part"] {
  if (request.action !== "close" || !request.volume || stays <= NO_LOTS) return undefined;
  const left = positions.find(({ ticket }) => ticket === request.ticket)?.volume;
  return left && left <= stays + NO_LOTS ? { closed: request.volume, left } : undefined;
}

function isDone(underWay: RequestUnderWay, positions: readonly Ruled[], orders: readonly PendingOrder[]): boolean {
  const { request, changed } = underWay;
  if (request.action === "auto") {
    return positions.some(({ ticket, rule }) => ticket === request.ticket && isSameRule(rule ?? {}, request));
  }
  if (changed) {
    const { price, sl, tp } = changed;
    const isAt = (level: number, change?: { to: number }) => !change || level === change.to;
    return changedAmong(request, [...positions, ...orders]).some(
      (one) => isAt(one.price_open, price) && isAt(one.sl, sl) && isAt(one.tp, tp),
    );
  }
  // One that was to close only in profit may be open with a loss by now.
  if (request.action !== "close_many") return undoneOf(underWay, positions, orders).length === 0;
  return !positions.some(({ ticket }) => closing(request).includes(ticket));
}

/** What a change was for. The rest of an order that has filled in part has its position's number, and levels of its own. */
function changedAmong<Entry extends Position | PendingOrder>(
  request: TradeRequest,
  entries: readonly Entry[],
): Entry[] {
  const there = entries.filter(({ ticket }) => ticketsOf(request).includes(ticket));
  const isOrder = request.action === "modify_order" && there.some((one) => "time_setup" in one);
  return there.filter((one) => "time_setup" in one === isOrder);
}

/** Whether any of these is as it was even now. */
async function isStillUndone(
  guard: TradeGuard,
  underWay: RequestUnderWay,
  undone: readonly (Position | PendingOrder)[],
): Promise<boolean> {
  const [orders, positions] = await entriesAfter(guard, { ...underWay, changed: undefined });
  if (!(await hasItsBroker(guard.broker))) return true;
  // One that was to close only in profit may be open with a loss by now.
  if (underWay.request.action === "close_many") {
    return positions.some(({ ticket }) => undone.some((one) => one.ticket === ticket));
  }
  return undoneOf(underWay, positions, orders).length > 0;
}

/** The entries that are as they were. */
function undoneOf(
  underWay: RequestUnderWay,
  positions: readonly Ruled[],
  orders: readonly PendingOrder[],
): (Position | PendingOrder)[] {
  const { request, stays = 0, changed = {}, ruled = {} } = underWay;
  if (request.action === "close_many") {
    const tickets = request.tickets.split(",").map(Number);
    return positions.filter(({ ticket, profit }) => tickets.includes(ticket) && (!request.only_profit || profit > 0));
  }
  if (!("ticket" in request)) return [];
  const { action, ticket } = request;
  if (action === "close") return positions.filter((one) => one.ticket === ticket && one.volume > stays + NO_LOTS);
  if (action === "auto") return positions.filter((one) => one.ticket === ticket && isSameRule(one.rule ?? {}, ruled));
  const entries = [...orders, ...positions];
  // The order may have been filled meanwhile: its user then holds what they didn't want any more.
  if (action === "cancel")
    return entries.filter((one) => one.ticket === ticket && ("time_setup" in one || hasFilled(underWay, one.volume)));
  const { price, sl, tp } = changed;
  return changedAmong(request, entries).filter(
    (one) => one.sl === sl?.from || one.tp === tp?.from || one.price_open === price?.from,
  );
}
