import type { MovedLevel } from "../../shared/refusals/orders.ts";
import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { loosens } from "../analysis/changed-since.ts";
import { groupBy } from "../analysis/group-by.ts";
import { NOISE } from "../analysis/round.ts";
import type { PendingOrder, Position, TradeRequest } from "../bridge/records.ts";
import { infoIfAny } from "../broker/symbol-infos.ts";
import { lastingName, theCall } from "../call/call.ts";
import { isUsersYes, REMEMBERED_MS } from "./declined.ts";
import type { TradeGuard } from "./guard.ts";
import { beyondDay, dayResult, lossAtStops, lossInUsd } from "./loss.ts";
import { canBeByRule } from "./moved-by-rule.ts";
import { nettedWith, stopGiven } from "./netted.ts";
import { assistantEntries, owns } from "./ownership.ts";
import type { OrderChange } from "./previews/prepared.ts";

const limit = "max_daily_loss_usd";

/** Whether the entry's stop is gone after the change, or lies further from where it enters. */
function isLoosened(entry: Position | PendingOrder, { price, sl = entry.sl }: OrderChange): boolean {
  if (price === undefined || sl === 0) return loosens(entry, sl);
  return entry.sl > 0 && Math.abs(price - sl) > Math.abs(entry.price_open - entry.sl) + NOISE;
}

/** Whether two levels are one to the broker, which rounds them. */
async function sameLevels({ broker }: TradeGuard, symbol: string) {
  const { tick_size = 0 } = (await infoIfAny(broker, symbol)) ?? {};
  return (one: number | undefined, other: number) =>
    one !== undefined && Math.abs(one - other) <= tick_size / 2 + NOISE;
}

type Level = keyof OrderChange;

const levelOf = (entry: Position | PendingOrder, level: Level) => (level === "price" ? entry.price_open : entry[level]);

/**
 * Where this level was put through the gate, oldest first. One whose answer was lost counts where the level has stood there
 * since, also if its entry is gone before anybody has looked.
 */
function levelsPut(
  { audit, opts }: TradeGuard,
  entry: Position | PendingOrder,
  level: Level,
  isAt: (one: number | undefined, other: number) => boolean,
) {
  const all = audit.levelsSet(opts.accountKey ?? "", entry.ticket, level);
  const next = (at: number) => all[at + 1]?.from ?? levelOf(entry, level);
  return all.filter(({ isUnsure, to }, at) => !isUnsure || isAt(next(at), to));
}

/** Where its user has last put this level, here or by hand in MT5, whoever has moved it since; nothing if they haven't. */
async function usersLevel(guard: TradeGuard, entry: Position | PendingOrder, level: Level) {
  const { audit, broker, opts } = guard;
  const { symbol, ticket, magic, own } = entry;
  const account = opts.accountKey ?? "";
  const isAt = await sameLevels(guard, symbol);
  const now = levelOf(entry, level);
  let users: number | undefined;
  let at: number | undefined;
  // What stood there before anybody put it through the gate may be another expert's, or from before the log began.
  const wasMoved = (to: number) => to > 0 && (at === undefined ? !own && magic === 0 : !isAt(at, to));
  const isStop = level === "sl";
  const hasRule = isStop && audit.rulesSet(account, ticket).length > 0;
  for (const { from = 0, to, ai } of levelsPut(guard, entry, level, isAt)) {
    if (wasMoved(from) && !hasRule) users = from;
    // Who puts it to where it was asked for before only makes up for what the broker has left out.
    if (!ai && !isAt(at, to)) users = to;
    at = to;
  }
  const wasTakenOff =
    level !== "price" && now === 0 && at !== 0 && broker.hadLevel(ticket, level, !("profit" in entry));
  const isByRule = async () => isStop && "profit" in entry && (await canBeByRule(guard, [entry]));
  return wasTakenOff || (wasMoved(now) && !(await isByRule())) ? now : users;
}

const isRecent = (guard: TradeGuard, { at }: { at: number }): boolean => guard.now() - at < REMEMBERED_MS;

/** Where another AI has lately set by itself the stop that the change removes or moves away, and which one. */
async function setByOther(guard: TradeGuard, entry: Position | PendingOrder, change: OrderChange) {
  const { symbol, type, sl: stands } = entry;
  const isAt = await sameLevels(guard, symbol);
  const all = levelsPut(guard, entry, "sl", isAt);
  // What the broker has left out of an AI's order the program sets in its place.
  const byUser = all.findLastIndex(({ ai, to }, at) => !ai && !isAt(all[at - 1]?.to, to));
  const last = all.slice(byUser + 1).findLast(({ ai }) => ai && ai !== lastingName());
  if (!last || !isRecent(guard, last)) return undefined;
  const set = { type, sl: last.to };
  // Somebody has moved it away since.
  if (loosens(set, stands) && !isAt(last.to, stands)) return undefined;
  const { price, sl = stands } = change;
  return price !== undefined || loosens(set, sl) ? { ai: last.ai!, at: last.to } : undefined;
}

/**
 * Whose stop the change removes, or takes beyond where they have put it, so that only its user may: their own, or the one that
 * another AI (`ai`) has lately set. What an AI has tightened it may take back.
 */
export async function holderOf(
  guard: TradeGuard,
  entry: Position | PendingOrder,
  change: OrderChange,
): Promise<{ at: number; ai?: string } | undefined> {
  if (!isLoosened(entry, change)) return undefined;
  const { price, sl = entry.sl } = change;
  const users = (await usersLevel(guard, entry, "sl")) ?? 0;
  const passesUsers = users > 0 && (price !== undefined || loosens({ type: entry.type, sl: users }, sl));
  return passesUsers ? { at: users } : setByOther(guard, entry, change);
}

const NAMES = { price: "price", sl: "stop loss", tp: "take profit" } as const;

/** For an AI that moves a level from where its user has put it, after an AI had it elsewhere, or lately another AI for them. */
export async function usersLevelWarnings(
  guard: TradeGuard,
  entry: Position | PendingOrder,
  change: OrderChange,
): Promise<Reason[]> {
  const { symbol, ticket, type } = entry;
  if (theCall().by.kind !== "ai") return [];
  const isAt = await sameLevels(guard, symbol);
  const warnings: Reason[] = [];
  const holder = await holderOf(guard, entry, change);
  if (holder) {
    const { sl: to = entry.sl } = change;
    const { ai, at: now } = holder;
    const stays = isAt(to, entry.sl) ? true : undefined;
    const stands = isAt(now, entry.sl) ? undefined : entry.sl;
    const facts = { what: NAMES.sl, tickets: [ticket], now, to, stands, ai, held: true, stays } as const;
    warnings.push(because("moves_users_level", facts));
  }
  for (const level of ["price", "sl", "tp"] as const) {
    const { [level]: to } = change;
    const now = levelOf(entry, level);
    const isStop = level === "sl";
    if (to === undefined || isAt(to, now) || (isStop && holder)) continue;
    const set = levelsPut(guard, entry, level, isAt);
    const last = set.at(-1);
    // What an AI has proposed its user has only agreed to.
    if (last?.asked && isAt(last.to, now)) {
      const { asked: ai, from } = last;
      const isOthers = !isStop && from !== undefined && ai !== lastingName() && isRecent(guard, last);
      if (isOthers) warnings.push(because("moves_users_level", { what: NAMES[level], tickets: [ticket], now, to, ai }));
      continue;
    }
    const ais = set.filter((one) => one.asked && !isAt(one.to, now));
    // A tighter stop only protects more, unless its user has given the entry more room than an AI had.
    const undoes = !isStop || loosens(entry, to) || ais.some((one) => loosens({ type, sl: one.to }, now));
    if (ais.length === 0 || !undoes || !isAt(await usersLevel(guard, entry, level), now)) continue;
    warnings.push(because("moves_users_level", { what: NAMES[level], tickets: [ticket], now, to }));
  }
  return warnings;
}

/** The same for several changes in one preview: those that move the same level from the same price are told as one. */
export function usersLevelsMoved(previews: readonly { why?: readonly Reason[] }[]): Reason[] {
  const moved = previews.flatMap(({ why = [] }) =>
    why.flatMap((reason) => (isFor([reason], "moves_users_level") ? (reason.facts as MovedLevel) : [])),
  );
  return [...groupBy(moved, ({ what, now, to, stands, ai }) => `${what} ${now} ${to} ${stands} ${ai}`).values()].map(
    (alike) => because("moves_users_level", { ...alike[0], tickets: alike.flatMap(({ tickets }) => tickets) }),
  );
}

/**
 * Why an AI may not send these changes by itself: they remove a stop that its user, or lately another AI, has set, or move it
 * away, or that could let the day's loss pass its limit. Its user may, who reads in the slip what that means. What loosens no
 * stop is free, also where the day can't be worked out.
 */
export async function loosenedProblems(guard: TradeGuard, requests: readonly TradeRequest[]): Promise<Reason[]> {
  const { broker, limits } = guard;
  const most = limits.max_daily_loss_usd;
  if (theCall().by.kind !== "ai" || isUsersYes()) return [];
  const changes = new Map<number, OrderChange>();
  for (const request of requests) {
    const isChange = request.action === "modify" || request.action === "modify_order";
    if (isChange) changes.set(request.ticket, request);
  }
  // No close waits for the lists.
  if (changes.size === 0) return [];
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  for (const order of orders) {
    const change = changes.get(order.ticket);
    const given = change && stopGiven(guard, order, change, nettedWith(broker, positions, order.symbol));
    if (given && !changes.has(given.position.ticket)) changes.set(given.position.ticket, { sl: given.sl });
  }
  const listed = [...positions, ...orders];
  const all = listed.filter((entry) => isLoosened(entry, changes.get(entry.ticket) ?? {}));
  const users: number[] = [];
  const others = new Map<number, string>();
  for (const entry of all) {
    const holder = await holderOf(guard, entry, changes.get(entry.ticket)!);
    if (holder?.ai) others.set(entry.ticket, holder.ai);
    else if (holder) users.push(entry.ticket);
  }
  if (users.length > 0) return [because("users_own_stop", { tickets: users })];
  if (others.size > 0) return [because("others_own_stop", { tickets: [...others.keys()], ais: [...others.values()] })];
  // The day counts nothing of what others have opened.
  const loosened = all.filter((entry) => owns(guard, entry));
  if (most === null || loosened.length === 0) return [];
  const alone = because("user_loosens_stop", { limit, most });
  if (loosened.some(({ ticket }) => changes.get(ticket)!.sl === 0)) return [alone];

  const [{ symbol, ticket, sl: before }] = loosened;
  const { sl = before } = changes.get(ticket)!;
  await broker.prime({ symbol, history: true });
  const [info, { currency, server_time }, entries] = await Promise.all([
    broker.checked.getSymbolInfo(symbol),
    broker.checked.getAccount(),
    assistantEntries(guard),
  ]);
  const perPrice = lossInUsd(currency, info, { volume: 1, distance: 1, sl });
  if (perPrice === undefined) return [because("day_loss_not_in_usd", { limit, currency }), alone];
  if (!Number.isFinite(perPrice)) return [because("risk_of_change_unknown", { symbol }), alone];
  const day = await dayResult(guard, server_time, entries);
  const moved = <T extends Position | PendingOrder>(entry: T): T => {
    const { price = entry.price_open, sl = entry.sl } = changes.get(entry.ticket) ?? {};
    return { ...entry, price_open: price, sl };
  };
  const then = { positions: entries.positions.map(moved), orders: entries.orders.map(moved) };
  const lossOf = (some: typeof then) => lossAtStops(guard, currency, day, some, { info, sl, loss: 0 });
  const [now, after] = [await lossOf(entries), await lossOf(then)];
  // Others of its grid may come nearer by more.
  if (now !== undefined && after !== undefined && after <= now + NOISE) return [];
  const beyond = beyondDay(limits, then, after, true);
  return beyond.length > 0 ? [...beyond, alone] : [];
}

/**
 * Tells an AI in the preview that the day's limit leaves these changes to its user, before it asks them for a yes. What the day
 * would lose, and whose stop it is, stands there anyway.
 */
export async function userSendsWarnings(guard: TradeGuard, requests: readonly TradeRequest[]): Promise<Reason[]> {
  // What can't be read keeps no slip from its user.
  const why = await loosenedProblems(guard, requests).catch(() => []);
  return why.filter((reason) => isFor([reason], "user_loosens_stop"));
}
