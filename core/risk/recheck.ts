import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { changedSince, loosens, remadeSince } from "../analysis/changed-since.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { floatingOf, isEatenBySwap } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { exact, sum } from "../analysis/sum.ts";
import type { AccountInfo, OpenRequest, PendingOrder, Position, SymbolInfo, TradeRequest } from "../bridge/records.ts";
import { assertGone } from "../broker/line.ts";
import { byAi, lastingName, theCall } from "../call/call.ts";
import { isSameRule, toldRules } from "./auto-stops.ts";
import type { Bundle } from "./bundles/bundle.ts";
import { endedOutside } from "./bundles/ended-outside.ts";
import { groupGrids } from "./bundles/group-grids.ts";
import { joinedRiskProblems, memberProblems, orderRiskProblems, positionRiskProblems } from "./change.ts";
import {
  deviationLeft,
  entriesLimit,
  entriesProblems,
  leftClickProblems,
  leftRangeProblems,
  lotProblems,
  nettingProblems,
  notAllowed,
  spreadProblems,
  symbolAllowed,
} from "./checks.ts";
import { isUsersYes } from "./declined.ts";
import { entryPrice } from "./entry-price.ts";
import type { TradeGuard } from "./guard.ts";
import { partsJustClosed } from "./just-closed.ts";
import { dailyLossProblems, dayResult, lossInUsd, noRoomInDay } from "./loss.ts";
import { movedOrderProblems } from "./moved-order.ts";
import type { StoredPreview } from "./open-previews.ts";
import { isPart } from "./own-closes.ts";
import { entriesBeforeOrder, goneOrder } from "./ownership.ts";
import type { Held, HeldEach, HeldPosition, WaitingOrder } from "./previews/prepared.ts";
import { timing } from "./timing.ts";
import { fixed, lossBeyond } from "./volume.ts";

/** An order that would lose so many times what its user agreed to, or gain so many times less, is another trade. */
const MOST_TIMES = 2;

type ChangeRequest = Extract<TradeRequest, { action: "modify" | "modify_order" }>;
type CloseRequest = Extract<TradeRequest, { action: "close" }>;
type CloseManyRequest = Extract<TradeRequest, { action: "close_many" }>;
type AutoRequest = Extract<TradeRequest, { action: "auto" }>;

/** By ticket: what the slip has told its user. */
export type ShownLots = Readonly<Record<string, number>>;

/** What ends whole and was read within this time goes without another look: a close or a cancel at one click stays fast. */
const HELD_MS = 1500;

/** An AI that confirms within this time closes at about the price that its preview told. */
const GAIN_MS = 10_000;

/** What may have changed since a new order was previewed. */
export async function recheckOpen(guard: TradeGuard, request: OpenRequest, preview: StoredPreview): Promise<Reason[]> {
  const { limits, broker } = guard;
  const { unread, wrongAt } = preview;
  const { symbol } = request;
  await guard.broker.prime({ symbol, history: limits.max_daily_loss_usd !== null });
  const netting = await nettingProblems(guard);
  if (netting.length > 0) return netting;
  const [entries, room] = await Promise.all([entriesBeforeOrder(guard), entriesLimit(guard)]);
  const ended = await endedOutside(guard, preview, entries);
  if (ended) return [ended];
  const full = entriesProblems(room, entries.count, true);
  if (full.length > 0) return full;
  const fences = lotProblems(limits, request.volume);
  if (!(await symbolAllowed(guard, symbol))) fences.unshift(notAllowed(limits, symbol, true));
  if (fences.length > 0) return fences;

  const watched = [
    limits.max_risk_per_trade_usd,
    limits.max_daily_loss_usd,
    limits.max_spread_points,
    limits.news_block_minutes,
    limits.trading_hours_wib,
  ];
  if (watched.every((limit) => limit === null)) return [];

  const [info, account] = await Promise.all([broker.checked.getSymbolInfo(symbol), broker.checked.getAccount()]);
  const problems = spreadProblems(limits, info, true);
  if (request.type === "market") problems.push(...movedPriceProblems(limits, [request], info, account));
  // The orders of a new grid are looked at as a whole. One that joins a grid may find more there than at its preview.
  if (!guard.previews.wholeOf(preview)) {
    const grids = groupGrids(entries.positions, entries.orders, guard.opts.magic);
    const entry = entryPrice({ ...request, limit_price: request.stoplimit }, info);
    problems.push(...(await joinedRiskProblems(guard, grids, { ...request, volume: unread ?? request.volume, entry })));
  }
  if (limits.max_daily_loss_usd !== null) {
    const day = await dayResult(guard, account.server_time, entries);
    problems.push(...dailyLossProblems(limits, account.currency, day, true));
    // Another that enters by itself may have taken the room.
    if (problems.length === 0 && unread) {
      const together = { entry: entryPrice(request, info), sl: request.sl, volume: unread, wrongAt };
      problems.push(...(await noRoomInDay(guard, account.currency, day, entries, info, together)));
    }
  }
  return [...problems, ...(await timing(guard, info, account.server_time)).problems];
}

/**
 * An AI's user has agreed to the loss and the gain that the preview showed, maybe minutes ago. When the price has run away
 * from the stop, or most of the way to the target, they are asked again; who presses the button in the slip sees for
 * themselves. So they are where an order at the market would open beyond the price deviation. Lots from a risk and a desk's
 * plan have a worst price of their own.
 */
export async function recheckAgreed({ broker, limits }: TradeGuard, preview: StoredPreview): Promise<Reason[]> {
  const { request, entry, worst } = preview;
  if (!byAi() || request.action !== "open" || !entry) return [];
  const { symbol, side, type, sl, tp } = request;
  if (type !== "market" && !(sl || tp)) return [];
  const info = await broker.checked.getSymbolInfo(symbol);
  const now = side === "BUY" ? info.ask : info.bid;
  const times = sl ? fixed((now - sl) / (entry - sl), 1) : 0;
  if (times >= MOST_TIMES) return [because("loss_grown", { before: entry, now, times })];
  const left = tp ? (tp - now) / (tp - entry) : 1;
  if (left * MOST_TIMES <= 1) return [because("gain_shrunk", { before: entry, now, tp: tp! })];
  const isHeld = type === "market" && !worst && !isUsersYes();
  const hasLeft = isHeld && leftClickProblems(limits, { side, clicked_price: entry }, info).length > 0;
  return hasLeft ? [because("price_left_preview", { before: entry, now })] : [];
}

/**
 * An AI's user has agreed to take a profit. When it has become a loss since, they are asked again. A loss that they agreed to
 * is closed wherever the price is, and so is what they, the program or a desk close by themselves.
 */
export async function recheckGain(
  guard: TradeGuard,
  { gain }: Pick<StoredPreview, "gain">,
  requests: readonly TradeRequest[],
): Promise<Reason[]> {
  const { by, arranged } = theCall();
  if (by.kind !== "ai" || arranged || !gain || guard.now() - gain.at < GAIN_MS) return [];
  const lots = new Map<number, number | undefined>();
  for (const request of requests) {
    if (request.action === "close") lots.set(request.ticket, request.volume);
    // The expert itself leaves open what is in loss.
    if (request.action === "close_many" && !request.only_profit) {
      for (const ticket of request.tickets.split(",")) lots.set(Number(ticket), undefined);
    }
  }
  // A list that can't be read must not keep a position open.
  const open = await guard.broker
    .prime({})
    .then(() => guard.broker.getPositions())
    .catch(() => []);
  const closing = open.filter(({ ticket }) => lots.has(ticket));
  const result = sum(closing, (one) => (floatingOf(one) * (lots.get(one.ticket) ?? one.volume)) / one.volume);
  return result < 0 ? [because("gain_lost", { before: gain.result, now: fixed(result, 2) })] : [];
}

/**
 * An order against an open position is often meant to hedge it. When that has closed since, by its stop say, the order would
 * open a position of its own, so an AI is told that once. What it has closed by itself is no news to it.
 */
export async function recheckAgainst(guard: TradeGuard, preview: StoredPreview | Bundle): Promise<Reason[]> {
  const { audit, broker, opts } = guard;
  const { by, arranged } = theCall();
  const { symbol, against = [] } = preview;
  if (by.kind !== "ai" || by.click || arranged || against.length === 0) return [];
  const [{ side: held }] = against;
  await broker.prime({ symbol });
  const open = (await broker.getPositions())
    .filter((one) => one.symbol === symbol && one.type === held)
    .map(({ ticket, volume }) => ({ ticket, side: held, volume }));
  const [volume, left] = [against, open].map((lots) => exact(sum(lots, (one) => one.volume)));
  if (left >= volume) return [];
  await assertGone(broker);
  preview.against = open;
  const isKnown = (before: (typeof against)[number]) => {
    const left = open.find(({ ticket }) => ticket === before.ticket);
    if (left && left.volume >= before.volume) return true;
    return audit.endedBy(opts.accountKey ?? "", [before.ticket!], left !== undefined).ais?.includes(lastingName(by)!);
  };
  return against.every(isKnown) ? [] : [because("opposite_closed", { symbol, held, volume, left })];
}

/** The checks may have taken so long that the price has left the one that was clicked, or the range of its plan. */
export async function recheckClicked({ broker, limits }: TradeGuard, preview: StoredPreview): Promise<Reason[]> {
  const { request, clicked, worst, byRisk } = preview;
  if (request.action !== "open" || request.type !== "market" || !(clicked || worst)) return [];
  const info = await broker.checked.getSymbolInfo(request.symbol);
  const click = { side: request.side, clicked_price: clicked, worst_price: worst, by_risk: byRisk };
  request.deviation = deviationLeft(limits, click, info);
  return [...leftClickProblems(limits, click, info), ...leftRangeProblems(click, info)];
}

/**
 * A grid is one trade. If its first order opens at the market, all of it may lose more by now than its preview said, also
 * where no single order is above the limit. So it may where the limit is another one by now.
 */
export async function recheckGrid(
  { limits, broker }: TradeGuard,
  orders: readonly OpenRequest[],
  isLimitNew = false,
): Promise<Reason[]> {
  if (!isLimitNew && orders.every(({ type }) => type !== "market")) return [];
  const { symbol } = orders[0];
  await broker.prime({ symbol });
  const limit = "max_risk_per_trade_usd";
  const most = limits[limit];
  if (most === null) return [];
  if (orders.some(({ sl }) => !sl)) return [because("grid_stop_loss_required", { limit, most })];
  const [info, account] = await Promise.all([broker.checked.getSymbolInfo(symbol), broker.checked.getAccount()]);
  return movedPriceProblems(limits, orders, info, account);
}

/**
 * Checks a change again: the entry may have changed since the preview, by another request, by the expert's trailing stop or
 * by the user in MT5.
 */
export async function recheckChange(
  guard: TradeGuard,
  request: ChangeRequest,
  preview: Pick<StoredPreview, "seen" | "opened" | "ofGrid" | "rest">,
): Promise<Reason[]> {
  const { broker } = guard;
  const { ofGrid, opened } = preview;
  const { ticket } = request;
  await broker.prime({ ticket });
  const ofWhole = async (entry: Position | PendingOrder) => (ofGrid ? [] : memberProblems(guard, entry, request));
  if (request.action === "modify") {
    const position = (await broker.getPositions()).find((each) => each.ticket === ticket);
    if (position) {
      // The slip follows what others have added. An AI's user has read of fewer lots.
      const remade = opened && remadeSince(opened, position, byAi() && broker.knownNetting() === true);
      if (remade) return [remade];
      preview.rest = (await broker.getPendingOrders()).find((each) => each.ticket === ticket);
      const problems = await positionRiskProblems(guard, position, request.sl);
      problems.push(...(await ofWhole(position)));
      return problems.length > 0 ? problems : changedProblems(position, request, preview);
    }
    await assertGone(broker);
    return [because("position_gone", { ticket })];
  }
  const order = (await broker.getPendingOrders()).find((each) => each.ticket === ticket);
  if (order) {
    const problems = await orderRiskProblems(guard, order, request);
    const moved = await movedOrderProblems(guard, order, request.price, true);
    problems.push(...(await ofWhole(order)), ...moved.problems);
    return problems.length > 0 ? problems : changedProblems(order, request, preview);
  }
  await assertGone(broker);
  return [await goneOrder(guard, ticket)];
}

/**
 * Somebody who has moved the order since the preview still wants it, at its new price. What the program cancels by itself goes
 * wherever it waits, and so does what is left of an order that has filled in part.
 */
export async function recheckCancel(
  guard: TradeGuard,
  { token }: Pick<StoredPreview, "token">,
  ticket: number,
  { type, price_open: before, at }: WaitingOrder,
): Promise<Reason[]> {
  const { audit, broker, opts } = guard;
  const { by, arranged } = theCall();
  if (arranged || by.kind === "program" || by.kind === "seat" || guard.now() - at < HELD_MS) return [];
  // A list that can't be read must not keep an order waiting.
  const listed = await broker
    .prime({ ticket })
    .then(() => broker.getPendingOrders())
    .catch(() => []);
  const order = listed.find((each) => each.ticket === ticket);
  // The terminal itself refuses what is gone, and a stop-limit order whose trigger was reached waits at its limit price.
  if (!order || order.type !== type) return [];
  const { price_open: now } = order;
  const isAt = (price: number) => !(Math.abs(now - price) > NOISE);
  if (isAt(before)) return [];
  const own = audit.changedSince(token, opts.accountKey ?? "", ticket, true);
  if (own.some(({ price }) => price && isAt(price.to))) return [];
  return [because("order_moved_since", { ticket, before, now })];
}

/**
 * A rule that somebody has set or removed since stays so: a yes to the older preview wasn't meant to overrule that. Nor was it
 * for other prices, and the rule counts from the open price.
 */
export async function recheckAuto(
  guard: TradeGuard,
  request: AutoRequest,
  { opened, ruled }: Pick<StoredPreview, "opened" | "ruled">,
): Promise<Reason[]> {
  const { ticket } = request;
  if (opened) {
    await guard.broker.prime({ ticket });
    const position = (await guard.broker.getPositions()).find((each) => each.ticket === ticket);
    const remade = position && remadeSince(opened, position, true);
    if (remade) return [remade];
  }
  const rules = await toldRules(guard);
  if (!rules || !ruled) return [];
  const now = rules.find((rule) => rule.ticket === ticket);
  if (isSameRule(now ?? {}, ruled) || isSameRule(now ?? {}, request)) return [];
  if (!now) return [because("changed_since", { what: "automatic stop", now: 0 })];
  return [because("auto_stop_set_since", { ticket, be_trigger: now.be_trigger, trail: now.trail })];
}

/**
 * For a press in the slip, which has shown its user how many lots each position holds by now: those are what they agree to.
 * What was to be a part of one stays a part.
 */
export function agreeTo(preview: StoredPreview, shown: ShownLots): void {
  const { request, held, heldEach } = preview;
  const read = { at: Number.NEGATIVE_INFINITY, inSlip: true } as const;
  if (heldEach) {
    const of = [...heldEach.of].map(
      ([ticket, one]) => [ticket, { ...one, volume: shown[ticket] ?? one.volume }] as const,
    );
    preview.heldEach = { of: new Map(of), ...read };
  }
  if (request.action !== "close" || request.volume === undefined || !held) return;
  const volume = shown[request.ticket];
  if (!volume) return;
  if (!isPart(request, held)) request.volume = volume;
  else if (volume <= request.volume + NOISE) return;
  preview.held = { ...held, volume, ...read };
}

/**
 * Whether it goes on asking, as nothing has left: the press was held up for too long, its AI has tried what only its user may
 * send or didn't know yet that what it goes against, or would bring back, has ended, or that it removes a stop, or the positions hold something else than
 * the slip showed, which it does by now.
 */
export function asksAgain(preview: StoredPreview | Bundle, why: readonly Reason[]): boolean {
  const ofNews = [
    "opposite_closed",
    "reopens_closed",
    "replaces_deleted",
    "auto_stop_just_removed",
    "level_removed",
  ] as const;
  const ofUsers = [
    "users_own_stop",
    "others_own_stop",
    "user_loosens_stop",
    "user_opens_beyond_day",
    "stop_left_out",
    "wider_than_ended",
  ] as const;
  if (isFor(why, "click_too_old", ...ofUsers, ...ofNews)) return true;
  if ("legs" in preview || byAi() || !(preview.held ?? preview.heldEach)?.inSlip) return false;
  return isFor(why, "part_closed_since", "position_grown") && !isFor(why, "position_turned");
}

/** Never on a netting account, where it may have been turned round in this very second. */
export const isFresh = (guard: TradeGuard, at: number): boolean =>
  !guard.broker.knownNetting() && guard.now() - at < HELD_MS;

/** Why it isn't any more what was to be closed. */
export function heldProblems(before: HeldPosition, { ticket, type: side, volume }: Position): Reason[] {
  if (side !== before.side) return [because("position_turned", { ticket, before: before.side, now: side })];
  if (volume <= before.volume + NOISE) return [];
  return [because("position_grown", { ticket, held: before.volume, now: volume })];
}

/**
 * Others may have closed a part of the position since its user, or its AI, read what it holds: maybe the very part that was
 * meant. So a part of it is closed only while it holds just that. A whole position still closes, with what is left of it; on
 * a netting account it may also have grown, or have been turned round, and that isn't what was to be closed.
 */
export async function recheckClose(guard: TradeGuard, request: CloseRequest, held: Held): Promise<Reason[]> {
  const { broker } = guard;
  const { ticket, volume } = request;
  if (volume === undefined) return [];
  const leavesRest = isPart(request, held);
  if (!leavesRest && isFresh(guard, held.at)) return [];
  const listed = await broker
    .prime({ ticket })
    .then(() => broker.getPositions())
    .catch((error) => {
      if (leavesRest) throw error;
      // A list that can't be read must not keep a position open.
      return [];
    });
  const now = listed.find((each) => each.ticket === ticket);
  // The terminal itself refuses what is gone.
  if (!now?.volume) return [];
  const { volume: left } = now;
  const changed = heldProblems(held, now);
  if (changed.length > 0) return changed;
  if (leavesRest && left <= volume + NOISE) {
    return [because("part_is_rest", { ticket, volume, held: held.volume, left })];
  }
  if (leavesRest && left < held.volume - NOISE) {
    return [because("part_closed_since", { ticket, volume, held: held.volume, left })];
  }
  if (!leavesRest) request.volume = left;
  return [];
}

/**
 * An AI that asks for a part once more while the first close has no answer mostly means one close, and its preview may show
 * the position without that part already. So it has to ask again once it knows what became of the first.
 */
export function recheckPart({ closes }: TradeGuard, { part }: StoredPreview): Reason[] {
  const { by, arranged } = theCall();
  const other = by.kind === "ai" && !by.click && !arranged && part ? closes.unanswered(part) : undefined;
  return other ? [because("close_unanswered", { ...other })] : [];
}

/**
 * An AI whose preview closes all of a position, of which its user has closed a part since and kept the rest, has to ask again.
 * For its user's own press the slip has shown what is left.
 */
export async function recheckKept(guard: TradeGuard, { request, held, heldEach }: StoredPreview): Promise<Reason[]> {
  const { by, arranged } = theCall();
  const at = (held ?? heldEach)?.at;
  if (by.kind !== "ai" || by.click || arranged || at === undefined || isFresh(guard, at)) return [];
  const before = (ticket: number) =>
    (request.action === "close" && request.ticket === ticket ? held : heldEach?.of.get(ticket))?.volume ?? 0;
  // A list that can't be read must not keep a position open.
  const listed = await guard.broker.getPositions().catch(() => []);
  const less = listed.filter(({ ticket, volume }) => volume < before(ticket) - NOISE);
  if (less.length === 0) return [];
  const told = await partsJustClosed(guard, less, true);
  const kept = less.filter(({ ticket }) => told.some(({ facts }) => (facts as { ticket: number }).ticket === ticket));
  return kept.map(({ ticket, volume: left }) =>
    because("part_closed_since", { ticket, volume: left, held: before(ticket), left }),
  );
}

/** The same for several that close together. On a hedging account they are what they were, or less. */
export async function recheckEach(guard: TradeGuard, { of, at }: HeldEach): Promise<Reason[]> {
  if (at === undefined || guard.broker.knownNetting() === false || isFresh(guard, at)) return [];
  // A list that can't be read must not keep a position open.
  const listed = await guard.broker
    .prime({})
    .then(() => guard.broker.getPositions())
    .catch(() => []);
  return listed.flatMap((now) => {
    const before = of.get(now.ticket);
    return before ? heldProblems(before, now) : [];
  });
}

/**
 * For those that close only in profit: a yes may come long after the preview, and the swap may have made a loss of some since.
 * The expert wouldn't see that, so they stay out of the request.
 */
export async function recheckProfits(
  guard: TradeGuard,
  request: CloseManyRequest,
  { of, at }: HeldEach,
): Promise<Reason[]> {
  if (!byAi() && (at === undefined || isFresh(guard, at))) return [];
  await guard.broker.prime({});
  const eaten = (await guard.broker.getPositions()).filter(isEatenBySwap).map(({ ticket }) => ticket);
  const tickets = [...of.keys()].filter((ticket) => !eaten.includes(ticket));
  if (tickets.length === 0) return [because("positions_without_profit")];
  request.tickets = tickets.join(",");
  return [];
}

/** What goes out is told as a change of what the entry has by now. */
function changedProblems(
  entry: Position | PendingOrder,
  request: ChangeRequest,
  preview: Pick<StoredPreview, "seen">,
): Reason[] {
  const { price_open: price, type, sl, tp } = entry;
  const { seen } = preview;
  const changed = changedSince(entry, request, seen);
  const isWidened = loosens({ type, sl: seen?.sl ?? 0 }, sl);
  preview.seen = { price, sl, tp };
  return changed.map((level) => {
    if (level === "price") return because("changed_since", { what: "price", now: price });
    if (level === "tp") return because("changed_since", { what: "take profit", now: tp });
    return request.sl && !isWidened
      ? because("stop_moved_since", { now: sl, to: request.sl })
      : because("changed_since", { what: "stop loss", now: sl });
  });
}

/** The loss at the stops of the orders that are one trade. Those at the market would open at the price of this moment. */
function movedPriceProblems(
  limits: RiskLimits,
  orders: readonly OpenRequest[],
  info: SymbolInfo,
  account: AccountInfo,
): Reason[] {
  const most = limits.max_risk_per_trade_usd;
  if (most === null) return [];
  const loss = sum(orders, ({ side, type, price = 0, sl = 0, volume }) => {
    const now = side === "BUY" ? info.ask : info.bid;
    const distance = sl ? lostDistance(Math.abs((type === "market" ? now : price) - sl), info) : Number.NaN;
    return lossInUsd(account.currency, info, { volume, distance, sl }) ?? Number.NaN;
  });
  if (!Number.isFinite(loss)) return [because("risk_unknown_now")];
  if (loss <= most + NOISE) return [];
  const facts = { limit: "max_risk_per_trade_usd", loss: lossBeyond(most, loss), most } as const;
  return [because(orders.length > 1 ? "grid_risk_above_limit_now" : "risk_above_limit_now", facts)];
}
