import type { Reason } from "../../shared/refusals/wording.ts";
import { timeframeSeconds } from "../../shared/timeframes.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { CANDLE_PAGE } from "../broker/broker.ts";
import { pricesSince } from "../broker/prices-since.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";
import type { ConditionalOrder } from "./records.ts";

/** Looks come every second. After a longer pause, a condition that holds may have come true at any moment of it. */
const UNWATCHED_MS = 10_000;
/** So it is after so long already if the terminal was away: on another account, or closed. The line itself may break for a moment. */
const AWAY_MS = 3000;
/** After so long it counts as passed wherever the price is. Shorter ones are restarts, or an expert that was away. */
const LONG_UNWATCHED_MS = 15 * 60_000;
/** So much of the way from its level to its stop may a market order then open beyond the level. */
const MOST_OF_RISK = 0.25;

/** The program may have been closed for some days. */
const MOST_MINUTES = 10_000;

/** After MT5 has found its broker again, prices are the old ones until their next ticks. */
const FIRST_TICKS_MS = 10_000;

/** After so long without a look of this program, another may have sent an order: see `mayBeSentElsewhere`. */
const ELSEWHERE_MS = 60_000;

/** After so long without another try, it is news again that an order can't leave. */
const HELD_NEWS_MS = 30 * 60_000;

interface Looks {
  /** The last look at each waiting order's condition, by this program or the expert. */
  rows: Map<number, number>;
  /** The orders whose condition held, but that couldn't leave: the last try, and why. */
  held: Map<number, { at: number; why: readonly Reason[] }>;
  /** When the terminal was last seen without its broker. */
  cutOff: number;
  /** When it last said that it has its broker. */
  linked: number;
  /** When it first said so again after a pause: a computer that has just woken may have lost the broker unnoticed. */
  back: number;
}

const looks = new WeakMap<TradingAccount, Looks>();

function looksAt({ account }: Runtime): Looks {
  const known = looks.get(account());
  if (known) return known;
  const first: Looks = { rows: new Map(), held: new Map(), cutOff: 0, linked: 0, back: 0 };
  looks.set(account(), first);
  return first;
}

/** Whether the terminal has lost its broker, or has yet to tell: it then shows old prices and can't send. */
export function isCutOff(rt: Runtime, now: number): boolean {
  const isUp = rt.bridge.brokerUp(rt.account().key);
  const looks = looksAt(rt);
  if (isUp === false) looks.cutOff = now;
  if (isUp) {
    if (now - looks.linked > UNWATCHED_MS) looks.back = now;
    looks.linked = now;
  }
  return isUp !== true;
}

/** Whether the terminal may still show the prices of before it lost its broker: they don't tell which levels were passed. */
export const hasOldPrices = (rt: Runtime, now: number): boolean => now - looksAt(rt).cutOff < FIRST_TICKS_MS;

/** Whether the terminal has had time for new prices, and for the candles that it has missed. */
export const isCaughtUp = (rt: Runtime, now: number): boolean =>
  !isCutOff(rt, now) && !hasOldPrices(rt, now) && now - looksAt(rt).back >= FIRST_TICKS_MS;

/** Notes that somebody has looked whether these orders' conditions hold. A look at old prices is none. */
export function lookedAt(rt: Runtime, rows: readonly ConditionalRow[], now: number): void {
  if (!isCaughtUp(rt, now)) return;
  for (const { id } of rows) looksAt(rt).rows.set(id, now);
}

/**
 * Notes that an order couldn't leave though its condition holds, and answers whether that is news to its user. It counts as no
 * look: by the time it can leave, its level may have been passed long ago.
 */
export function heldBack(rt: Runtime, { id }: ConditionalRow, why: readonly Reason[], now: number): boolean {
  const { held } = looksAt(rt);
  const before = held.get(id);
  held.set(id, { at: now, why });
  return before === undefined || now - before.at > HELD_NEWS_MS;
}

/** Why it can't leave, as long as its condition holds. */
export function whyHeld(rt: Runtime, { id }: ConditionalRow): readonly Reason[] {
  const { held, rows } = looksAt(rt);
  const last = held.get(id);
  return last && last.at > (rows.get(id) ?? 0) ? last.why : [];
}

/**
 * The price now, if the condition came true while nobody looked and its moment is over. It has been so for long, or the
 * price has left the level, on either side: the order would be another trade than the one that was planned there. Of an
 * order whose time is up, it tells whether that was so before.
 */
export async function passedUnseen(rt: Runtime, row: ConditionalRow, now: number): Promise<number | undefined> {
  const { id, created_at, due_at, data } = row;
  const last = Math.max(Date.parse(created_at), looksAt(rt).rows.get(id) ?? rt.account().readBefore);
  const until = Math.min(now, Date.parse(due_at));
  const unwatched = until - last;
  const { connectedAt } = rt.bridge.infoOf(rt.account().key);
  const wasAway = connectedAt !== undefined && connectedAt.getTime() > last;
  if (unwatched <= (wasAway ? AWAY_MS : UNWATCHED_MS)) return undefined;
  const holds = until === now && (await pricePast(rt, data)) !== undefined;
  if (!holds && !(await cameTrue(rt, data, last, until))) return undefined;
  const { bid } = await rt.account().broker.getSymbolInfo(data.symbol);
  if (!holds) return bid;
  if (unwatched > LONG_UNWATCHED_MS) return bid;
  const { type, sl } = data.order;
  if (type !== "market") return undefined;
  const { type: condition, level } = data.condition;
  const beyond = condition.endsWith("above") ? bid - level : level - bid;
  return beyond >= 0 && beyond <= MOST_OF_RISK * Math.abs(level - (sl || level)) ? undefined : bid;
}

/**
 * Whether the condition came true between two moments, as far as candles tell: the price in one that had begun before may be
 * older than the order.
 */
async function cameTrue(rt: Runtime, order: ConditionalOrder, since: number, until: number): Promise<boolean> {
  const { key, broker } = rt.account();
  const [from, to] = [since, until].map((at) => rt.bridge.brokerTimeAt(key, at));
  if (from === undefined || to === undefined) return false;
  const { symbol, condition, after_bar } = order;
  const { type, level, timeframe = "H1" } = condition;
  // Both clocks tell whole seconds.
  const isWithin = (time: number) => time > from + 1 && time <= to;
  if (type === "price_above" || type === "price_below") {
    const candles = (await pricesSince({ broker }, symbol, from, MOST_MINUTES)) ?? [];
    return candles.some(
      ({ time, high, low }) => isWithin(time) && (type === "price_above" ? high >= level : low <= level),
    );
  }
  const count = Math.ceil((to - from) / timeframeSeconds(timeframe)) + 2;
  const candles = await broker.getCandles(symbol, timeframe, Math.min(count, CANDLE_PAGE));
  // One has closed once the next has begun.
  return candles.slice(1).some((next, i) => {
    const { time, close } = candles[i];
    return time > after_bar && isWithin(next.time) && (type === "close_above" ? close > level : close < level);
  });
}

/**
 * Whether another program may have sent an order that this one watches: the data folder may be a backup from before
 * that, or a copy with which another program has run meanwhile.
 */
export function mayBeSentElsewhere(rt: Runtime, { id, created_at }: ConditionalRow, now: number): boolean {
  const [looked, set] = [looksAt(rt).rows.get(id), Date.parse(created_at)];
  return (looked === undefined && set < rt.startedAt) || now - (looked ?? set) > ELSEWHERE_MS;
}

/** The price that meets the condition; nothing while none does. */
export async function pricePast(rt: Runtime, order: ConditionalOrder): Promise<number | undefined> {
  const { symbol, condition, after_bar } = order;
  const { type, level, timeframe = "H1" } = condition;
  if (type === "price_above" || type === "price_below") {
    const { bid } = await rt.account().broker.getSymbolInfo(symbol);
    return bid > 0 && (type === "price_above" ? bid >= level : bid <= level) ? bid : undefined;
  }
  const closed = (await rt.account().broker.getCandles(symbol, timeframe, 2)).at(-2);
  if (!closed || !(closed.close > 0 && closed.time > after_bar)) return undefined;
  return (type === "close_above" ? closed.close > level : closed.close < level) ? closed.close : undefined;
}
