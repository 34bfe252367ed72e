import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { groupBy } from "../analysis/group-by.ts";
import { directionOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { Position } from "../bridge/records.ts";
import { sanitize } from "../bridge/wire.ts";
import type { Broker } from "../broker/broker.ts";
import type { Level } from "../broker/levels-seen.ts";
import { hasItsBroker, isOfLine, LineError } from "../broker/line.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { inNameOf, PROGRAM } from "../call/call.ts";
import { Turns } from "../desks/turns.ts";
import { steadyNow } from "../steady-clock.ts";
import type { UnansweredOrder } from "../store/lost-orders.ts";
import { nearProblems } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { isLeftToUser, leaveToUser, noteOwnLevels } from "./left-to-user.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { LOST_MS } from "./persistence.ts";
import { Refused } from "./refused.ts";

/** An order whose answer takes longer is looked for. */
const ANSWER_MS = 2000;
/** Later than this after the opening, its user may have removed a level that is missing. */
const FRESH_S = 300;
/** A terminal may list a new position so much later than it has told of its deal. */
const LISTED_MS = 1000;
/** So far back is looked when the price came to a level. */
const MOST_DAYS = 7;

/** The stop and target that a broker left out of a position that it opened; 0 for one that it has set. */
export interface MissingLevels {
  ticket: number;
  symbol: string;
  sl: number;
  tp: number;
}

type SetLate = "levels_set_late" | "stop_set_late";

interface Look {
  /** The price of each position when something was last refused to it. */
  refusedAt: Map<number, number>;
  /** Those that the last look didn't find: one that two looks in a row miss has closed. */
  unlisted: Set<number>;
  /** What was told of those that were given what they lacked, or only their stop. */
  set: Map<number, SetLate>;
  /** What its user was told of each position that was closed, if only in part. */
  closed: Map<number, Reason>;
  /** Those that were looked at as soon as they were open. */
  seen: Set<number>;
}

const turns = new Turns<TradeGuard>();
const openings = new Turns<TradeGuard>();
const refused = new Refused();
const looks = new WeakMap<TradeGuard, Look>();

function lookOf(guard: TradeGuard): Look {
  const look = looks.get(guard) ?? {
    refusedAt: new Map(),
    unlisted: new Set(),
    set: new Map(),
    closed: new Map(),
    seen: new Set(),
  };
  looks.set(guard, look);
  return look;
}

/** Whether a level that this position lacks can't have been removed by its user yet. */
export const isFreshlyOpened = ({ time }: Position, serverTime: number): boolean => serverTime - time <= FRESH_S;

/** Whether a position lacks a level that nobody has taken off. */
export const wasLeftOut = (
  broker: Pick<Broker, "hadLevel">,
  position: Pick<Position, "ticket" | Level>,
  level: Level,
): boolean => position[level] === 0 && !broker.hadLevel(position.ticket, level);

/**
 * Sets at once what the broker has left out of these orders, or closes what the price has carried past it by now: whoever has
 * sent them may have looked away. What can't be set yet is tried again, also after the program's next start. Answers what was
 * done.
 */
export async function setMissing(
  guard: TradeGuard,
  opened: readonly { position?: Position; sl?: number; tp?: number }[],
): Promise<Reason[]> {
  const { broker } = guard;
  const { server_time } = await broker.getAccount();
  const missing = opened.flatMap(({ position, sl = 0, tp = 0 }): MissingLevels[] => {
    if (!position || !isFreshlyOpened(position, server_time)) return [];
    const { ticket } = position;
    const isOwed = (level: Level) => wasLeftOut(broker, position, level) && !isLeftToUser(guard, ticket, level);
    const left = { sl: isOwed("sl") ? sl : 0, tp: isOwed("tp") ? tp : 0 };
    return left.sl || left.tp ? [{ ticket, symbol: position.symbol, ...left }] : [];
  });
  if (missing.length === 0) return [];
  for (const one of missing) keep(guard, one);
  return turns.take(guard, () => settle(guard, missing));
}

/**
 * Looks at what has just opened, and sets what the broker has left out. Whatever opens next waits for this, and so does a rule:
 * over a slow line, a position would have no stop for as long as all of that takes.
 */
export function completeOpened(guard: TradeGuard): Promise<void> {
  const { audit, broker, opts } = guard;
  const key = opts.accountKey ?? "";
  return openings.take(guard, async () => {
    const { seen } = lookOf(guard);
    const opened = audit.owed.unseenLevels(key, 0).filter((ticket) => !seen.has(ticket));
    if (opened.length === 0) return;
    const asked = audit.askedWith(key, opened);
    const end = steadyNow() + LISTED_MS;
    for (;;) {
      await broker.prime({});
      const positions = await broker.getPositions();
      const found = positions.flatMap((position) => {
        const order = asked.get(position.ticket);
        return order ? { position, sl: order.sl, tp: order.tp } : [];
      });
      await setAndTell(guard, found);
      if (found.length >= opened.length || steadyNow() >= end) break;
      await sleep(opts.lostMs ?? LOST_MS);
    }
    for (const ticket of opened) seen.add(ticket);
  });
}

/**
 * Why nothing more of an entry may open behind these positions: the broker refuses one of them its stop. Throws where only the
 * line keeps that from being set.
 */
export async function bareProblems(guard: TradeGuard, tickets: readonly number[]): Promise<Reason[]> {
  if (guard.mode !== "LIVE") return [];
  await completeOpened(guard);
  const { audit, opts } = guard;
  const bare = () =>
    audit.owed
      .missingLevels(opts.accountKey ?? "")
      .filter(({ ticket, sl }) => sl && tickets.includes(ticket) && !whyClosed(guard, ticket));
  const isUntried = ({ ticket }: MissingLevels) => !refused.has(guard, ticket);
  if (bare().some(isUntried)) await turns.take(guard, () => settle(guard, bare()));
  const left = bare();
  if (left.some(isUntried)) throw new LineError();
  return left.length > 0 ? [because("stop_still_missing", { tickets: left.map(({ ticket }) => ticket) })] : [];
}

/** A full disk keeps no position from its stop. */
function keep({ audit, opts }: TradeGuard, missing: MissingLevels): void {
  try {
    audit.owed.keepMissing(opts.accountKey ?? "", missing);
  } catch (error) {
    opts.log?.("the levels that a broker left out could not be noted:", errorText(error));
  }
}

/** For whoever tells that these positions lack a level: marks those that the program doesn't go on trying to set. */
export function untried({ audit, opts }: TradeGuard, tickets: readonly number[], level: Level): { untried?: true } {
  const owed = audit.owed.missingLevels(opts.accountKey ?? "").filter((one) => one[level]);
  return tickets.every((ticket) => owed.some((one) => one.ticket === ticket)) ? {} : { untried: true };
}

/** What the program has done since its start about levels that these positions lacked. */
export function mended(guard: TradeGuard, tickets: readonly number[]): Reason[] {
  const { set, closed } = looks.get(guard) ?? {};
  return [...setLate(tickets, set), ...tickets.flatMap((ticket) => closed?.get(ticket) ?? [])];
}

function setLate(tickets: readonly number[], set?: ReadonlyMap<number, SetLate>): Reason[] {
  return (["levels_set_late", "stop_set_late"] as const).flatMap((code) => {
    const those = tickets.filter((ticket) => set?.get(ticket) === code);
    return those.length > 0 ? because(code, { tickets: those }) : [];
  });
}

/** Why the program has closed this position by itself, if it has since its start. */
export const whyClosed = (guard: TradeGuard, ticket: number): Reason | undefined =>
  mended(guard, [ticket]).find((reason) => isFor([reason], "closed_past_level"));

/**
 * An answer that never comes is given up after half a minute, and what the program's end has cut short is looked for with
 * patience. Their positions don't stand without a stop for as long: what was asked for is known from the notes on disk.
 */
async function lookForUnanswered({ key, guard }: TradingAccount): Promise<void> {
  const { audit, broker } = guard;
  const unanswered = audit.lost.unanswered(key).filter(({ at, isLost }) => {
    const age = Date.now() - Date.parse(at);
    return isLost ? age < FRESH_S * 1000 : age >= ANSWER_MS;
  });
  const hanging = unanswered.filter(({ isLost }) => !isLost);
  // The orders of an entry are looked at once all have been answered.
  const unseen = audit.owed.unseenLevels(key, hanging.length > 0 ? 0 : undefined);
  if (unanswered.length + unseen.length === 0) return;
  const positions = await broker.getPositions();
  await noteLostOrders(guard, [...positions, ...(await broker.getPendingOrders())]);
  const news = [...unseen, ...audit.lost.untold(key)];
  const asked = audit.askedWith(
    key,
    positions.map(({ ticket }) => ticket),
  );
  const levelsOf = ({ ticket, symbol, comment, type, own }: Position) => {
    if (asked.has(ticket)) return news.includes(ticket) ? asked.get(ticket) : undefined;
    const isIt = ({ symbol: name, request }: UnansweredOrder) =>
      name === symbol && sanitize(request.comment) === comment && request.side === type && own !== false;
    return hanging.find(isIt)?.request;
  };
  const opened = positions.flatMap((position) => {
    const levels = levelsOf(position);
    return levels ? { position, sl: levels.sl, tp: levels.tp } : [];
  });
  await setAndTell(guard, opened);
}

async function setAndTell(
  guard: TradeGuard,
  opened: readonly { position: Position; sl?: number; tp?: number }[],
): Promise<void> {
  for (const [symbol, those] of groupBy(opened, ({ position }) => position.symbol)) {
    const why = await setMissing(guard, those);
    if (why.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol, why });
  }
}

/** Tries again what couldn't be set, and tells the user once it is. */
export async function lookForMissing(account: TradingAccount): Promise<void> {
  const { key, guard } = account;
  await lookForUnanswered(account);
  for (const { ticket, symbol } of guard.audit.owed.missingLevels(key)) {
    const left = () => guard.audit.owed.missingLevels(key).filter((one) => one.ticket === ticket);
    const why = await turns.take(guard, () => settle(guard, left()));
    if (why.length > 0) guard.opts.onTrouble?.({ event: "warning", symbol, why });
  }
}

async function settle(guard: TradeGuard, missing: readonly MissingLevels[]): Promise<Reason[]> {
  const { audit, broker, opts } = guard;
  if (!(await hasItsBroker(broker))) return [];
  const look = lookOf(guard);
  const set: number[] = [];
  const closed: Reason[] = [];
  const open: Reason[] = [];
  for (const noted of missing) {
    const { ticket } = noted;
    // While the one before it was set, somebody may have given it levels of their own.
    const positions = await broker.getPositions().catch((error) => {
      if (set.length + closed.length === 0) throw error;
      opts.log?.(`what the broker left out of ${ticket} is set later:`, errorText(error));
    });
    if (!positions) break;
    const position = positions.find((each) => each.ticket === ticket);
    const over = () => audit.owed.dropMissing(opts.accountKey ?? "", ticket);
    if (!position) {
      if (!look.unlisted.delete(ticket)) look.unlisted.add(ticket);
      else {
        // Whoever has closed the rest, none of it is still open.
        if (!whyClosed(guard, ticket)) look.closed.delete(ticket);
        over();
      }
      continue;
    }
    if (!position.sl && broker.hadLevel(ticket, "sl")) noteOwnLevels(guard, { ticket, sl: 0 });
    // Whoever has given it a level since looks after that one, also if they have taken it off again.
    const lacking = (level: Level) =>
      position[level] || broker.hadLevel(ticket, level) || isLeftToUser(guard, ticket, level) ? 0 : noted[level];
    const one = { ...noted, sl: lacking("sl"), tp: lacking("tp") };
    if (!one.sl && !one.tp) {
      over();
      continue;
    }
    if (one.sl !== noted.sl || one.tp !== noted.tp) keep(guard, one);
    if (guard.mode !== "LIVE") continue;
    const level = passed(position, one);
    // A pause holds up no close, unless the price stands still since that was refused, as in a closed market.
    const isDue = level !== undefined && position.price_current !== look.refusedAt.get(ticket);
    if (!isDue && refused.isPausing(guard, ticket) && !(await hasRoomAgain(guard, position, one))) continue;
    try {
      if (level && (await isLongPast(guard, position, level, level === one.sl))) {
        leaveToUser(guard, ticket, level === one.sl ? ["sl", "tp"] : ["tp"]);
        open.push(because("left_past_level", { ticket, level, bare: level === one.sl }));
        continue;
      }
      if (level) {
        const why = await inNameOf(PROGRAM, () => close(guard, ticket, level));
        closed.push(why);
        look.closed.set(ticket, why);
        // It stays noted until no list has it: a part may be left open.
        refused.forget(guard, ticket);
        continue;
      }
      const rest = await setLevels(guard, one);
      set.push(ticket);
      look.set.set(ticket, rest ? "stop_set_late" : "levels_set_late");
      if (rest) {
        keep(guard, rest);
        continue;
      }
      refused.forget(guard, ticket);
      over();
    } catch (error) {
      opts.log?.(`what the broker left out of ${ticket} could not be set:`, errorText(error));
      if (isOfLine(error)) continue;
      refused.note(guard, ticket);
      look.refusedAt.set(ticket, position.price_current);
    }
  }
  return [...setLate(set, look.set), ...closed, ...open];
}

/**
 * Whether the price came to this level some time ago, as while the program or the terminal was closed. Right after a gap the
 * position is closed as its stop would have closed it; later, that is for its user to say.
 */
async function isLongPast(guard: TradeGuard, position: Position, level: number, isStop: boolean): Promise<boolean> {
  const { symbol, type, time } = position;
  const { server_time } = await guard.broker.getAccount();
  if (server_time - time <= FRESH_S) return false;
  const { point } = await guard.broker.getSymbolInfo(symbol);
  const since = Math.max(time, server_time - MOST_DAYS * 86_400);
  const candles = await pricesSince(guard, symbol, since, MOST_DAYS * 1440 + 10);
  const falls = (type === "BUY") === isStop;
  const first = candles?.find(({ time: begun, low, high, spread }) => {
    // They tell the bids, and a sell is closed at the ask.
    const more = type === "SELL" ? spread * point : 0;
    return begun > time && (falls ? low + more <= level + NOISE : high + more >= level - NOISE);
  });
  return !candles || (first !== undefined && server_time - first.time > FRESH_S);
}

/** Whether the stop was too near to the price when it was last refused, and isn't by now: that is worth no pause. */
async function hasRoomAgain(guard: TradeGuard, position: Position, { ticket, sl }: MissingLevels): Promise<boolean> {
  const refusedAt = lookOf(guard).refusedAt.get(ticket);
  if (!sl || refusedAt === undefined) return false;
  const info = await guard.broker.getSymbolInfo(position.symbol);
  const isNear = (price: number) => nearProblems("SL", sl, price, info).length > 0;
  return isNear(refusedAt) && !isNear(position.price_current);
}

/** The level at which the position would be closed by now. */
function passed({ type, price_current: price }: Position, { sl, tp }: MissingLevels): number | undefined {
  if (!(price > 0)) return undefined;
  const direction = directionOf(type);
  if (sl && (price - sl) * direction <= 0) return sl;
  return tp && (price - tp) * direction >= 0 ? tp : undefined;
}

/** Answers what its user must know: the broker may close only a part. */
async function close(guard: TradeGuard, ticket: number, level: number): Promise<Reason> {
  const { broker, opts } = guard;
  const { confirm_token, volume } = await guard.previewClose(ticket);
  // As if its level had closed it: that alone ends no entry that is still being sent.
  const preview = guard.previews.find(confirm_token);
  if (preview && "request" in preview) preview.brackets = [];
  const { deal, filled_volume } = (await guard.confirm(confirm_token)).result;
  const unread = (error: unknown) =>
    void opts.log?.(`how much of ${ticket} was closed could not be read:`, errorText(error));
  const filled = deal ? (await broker.getFilled(deal).catch(unread))?.volume : filled_volume;
  return filled && filled < volume - NOISE
    ? because("closed_in_part", { ticket, filled, volume })
    : because("closed_past_level", { ticket, level });
}

/**
 * Completes the order as it was checked: nothing about it is decided anew, and nobody has moved a level of theirs. A target
 * that the broker refuses keeps no stop out; then it is answered, for later.
 */
async function setLevels(
  guard: TradeGuard,
  { ticket, symbol, sl, tp }: MissingLevels,
): Promise<MissingLevels | undefined> {
  const set = async (levels: { sl?: number; tp?: number }) => {
    const request = { action: "modify", ticket, ...levels } as const;
    await guard.broker.trade(request, false);
    const row = { action: "set_levels", symbol, request, account: guard.opts.accountKey };
    inNameOf(PROGRAM, () => guard.auditSafe("executed", row));
  };
  if (!sl || !tp) return void (await set(sl ? { sl } : { tp }));
  try {
    await set({ sl, tp });
    return undefined;
  } catch (error) {
    if (isOfLine(error)) throw error;
    await set({ sl });
    return { ticket, symbol, sl: 0, tp };
  }
}
