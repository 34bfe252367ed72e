import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { groupBy } from "../analysis/group-by.ts";
import { orderSide } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { fills } from "../analysis/stress.ts";
import { exact, sum } from "../analysis/sum.ts";
import type { PendingOrder } from "../bridge/records.ts";
import { hasItsBroker, isOfLine } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import { steadyNow } from "../steady-clock.ts";
import type { WaitingOrder } from "../store/waiting-orders.ts";
import { gridIdOf } from "./bundles/grid-legs.ts";
import { lastClosing, STROKE_S } from "./bundles/grid-result.ts";
import { jumpedRisk } from "./change.ts";
import { limitPriceOf } from "./limit-price.ts";
import { owns } from "./ownership.ts";

const DAY_S = 86_400;
/** The deal of an order that fills may be listed later, and a terminal that has just started lists too little. */
const GONE_MS = 3000;
/** For an order that went while nobody watched: its deals lie in a history that the terminal may still be loading. */
const UNSEEN_MS = 30_000;
/** What happened within this time is read in bars of a second, anything older in minutes. */
const RECENT_S = 600;
/** A heartbeat tells the broker's time each second, and may be late. */
const CLOCK_S = 2;
const MOST_MINUTES = 10_000;
/** An order that was seen so long ago may have been cancelled before the price came. */
const WATCHED_S = 30;

/** After a look that failed otherwise than for the line: the next one may well fail, too. */
const REST_MS = 60_000;

interface Looks {
  busy: boolean;
  restsUntil: number;
  /** The broker's time when each order was last listed. */
  seen: Map<number, number>;
  /** When each order was first missed: by the steady clock, and by the broker's. */
  missed: Map<number, { at: number; time: number }>;
}

const looks = new WeakMap<TradingAccount, Looks>();

function looksAt(account: TradingAccount): Looks {
  const known = looks.get(account) ?? { busy: false, restsUntil: 0, seen: new Map(), missed: new Map() };
  looks.set(account, known);
  return known;
}

/**
 * Tells the user of each order of this program that is gone and has opened nothing although the price has reached it: that
 * is how a broker drops one for which there is no money, or the rest of one that has filled in part. Neither the expert nor
 * its terminal says a word about it, nor of one that has expired. Nor does anybody else see that one has filled so far beyond
 * its price that it risks too much.
 */
export async function lookForDropped(rt: Runtime, account: TradingAccount): Promise<void> {
  const look = looksAt(account);
  const { key } = account;
  const clock = rt.bridge.brokerClock(key);
  if (look.busy || !clock || rt.bridge.brokerUp(key) === false || steadyNow() < look.restsUntil) return;
  // The last heartbeat may be from before the terminal was away.
  const now = Math.floor(clock.time + (Date.now() - clock.readAt) / 1000);
  look.busy = true;
  try {
    const gone = await missing(rt, account, look, now);
    if (gone.length > 0) await settle(rt, account, look, gone, now);
  } catch (error) {
    if (isOfLine(error)) return;
    look.restsUntil = steadyNow() + REST_MS;
    throw error;
  } finally {
    look.busy = false;
  }
}

/** Notes what waits now; answers what waited before and has been gone for long enough. */
async function missing(
  rt: Runtime,
  { key, broker, guard }: TradingAccount,
  { seen, missed }: Looks,
  now: number,
): Promise<WaitingOrder[]> {
  const listed = new Map((await broker.getPendingOrders()).map((order) => [order.ticket, order]));
  const noted = rt.waitingOrders.waiting(key);
  for (const order of listed.values()) {
    if (!owns(guard, order)) continue;
    seen.set(order.ticket, now);
    missed.delete(order.ticket);
    const before = noted.find(({ ticket }) => ticket === order.ticket);
    if (!isSame(order, before)) rt.waitingOrders.keep(key, noteOf(order, now, before));
  }
  if (broker.isLoading()) return [];
  const at = steadyNow();
  return noted.filter(({ ticket }) => {
    if (listed.has(ticket)) return false;
    const since = missed.get(ticket) ?? { at, time: now };
    missed.set(ticket, since);
    const isSeen = since.time - (seen.get(ticket) ?? 0) <= WATCHED_S;
    return at - since.at >= (isSeen ? GONE_MS : UNSEEN_MS);
  });
}

const isSame = (order: PendingOrder, before: WaitingOrder | undefined): boolean =>
  before !== undefined &&
  (["type", "volume", "price_open", "time_expiration"] as const).every((field) => order[field] === before[field]);

function noteOf(order: PendingOrder, since: number, before: WaitingOrder | undefined): WaitingOrder {
  const { ticket, symbol, type, volume, price_open, time_expiration, comment } = order;
  const isLess = before !== undefined && volume < before.volume - NOISE;
  const whole = before?.whole ?? (isLess ? { volume: before.volume, since: before.since } : undefined);
  return { ticket, symbol, type, volume, price_open, time_expiration, comment, since, ...(whole && { whole }) };
}

async function settle(
  rt: Runtime,
  account: TradingAccount,
  { seen, missed }: Looks,
  gone: readonly WaitingOrder[],
  now: number,
): Promise<void> {
  const { key, broker, guard } = account;
  const positions = await broker.getPositions();
  const first = Math.min(...gone.map(({ since, whole }) => whole?.since ?? since));
  const deals = await broker.getHistory(Math.ceil((now - first) / DAY_S) + 1);
  // There an order's deal may belong to an older position. This program sends none to such an account.
  const isNetting = await broker.isNetting();
  const isFilled = ({ ticket }: WaitingOrder) =>
    positions.some((position) => position.ticket === ticket) ||
    deals.some((deal) => deal.position_id === ticket || deal.order === ticket);
  /** What its order has filled, where that is less than was asked for. */
  const partOf = ({ ticket, volume, whole }: WaitingOrder) => {
    const opening = deals.filter(
      ({ entry, position_id, order }) => entry === "IN" && (position_id === ticket || order === ticket),
    );
    // The deal of the last part may be listed later than its position.
    const open = positions.find((position) => position.ticket === ticket)?.volume ?? 0;
    const filled = Math.max(exact(sum(opening, (deal) => deal.volume)), open);
    const asked = whole?.volume ?? volume;
    return opening.length > 0 && filled < asked - NOISE ? { filled, volume: asked } : undefined;
  };
  const isThrough = (order: WaitingOrder) => isFilled(order) && !partOf(order);
  /** Those that neither the price nor anybody here has ended. */
  const deleted: WaitingOrder[] = [];
  const droppedAt = async (order: WaitingOrder) => {
    const { ticket, comment, since, whole, time_expiration: end } = order;
    if (isNetting || isThrough(order) || rt.audit.hasCancelled(key, ticket)) return undefined;
    const last = seen.get(ticket) ?? 0;
    const grid = gridIdOf(comment);
    const closing = grid === undefined ? undefined : lastClosing(deals, grid);
    // The expert cancels what waits of a grid as it closes that at its target.
    if (closing && closing.last.time >= last - STROKE_S) return undefined;
    // A minute earlier than it was last seen: it waited there all the time, and a bar may begin before.
    const to = missed.get(ticket)?.time ?? now;
    const reached = await reachedAt(account, order, { from: Math.max(whole?.since ?? since, last - 60), to, now });
    // Some brokers let orders end with the day, and tell no time for that.
    const hasExpired = (end > 0 && end <= to + CLOCK_S) || Math.floor(last / DAY_S) !== Math.floor(to / DAY_S);
    if (!reached && !hasExpired) deleted.push(order);
    return reached && Math.max(reached, last);
  };
  const dropped = new Map<WaitingOrder, number>();
  for (const order of gone) {
    const time = await droppedAt(order).catch((error) => {
      if (isOfLine(error)) throw error;
      // Its symbol may be gone as well.
      rt.log(`what became of order ${order.ticket} can't be told (${key}):`, errorText(error));
      return undefined;
    });
    if (time !== undefined) dropped.set(order, time);
  }
  if (!(await hasItsBroker(broker))) return;
  // No AI that had asked for them is to place them anew at once.
  guard.declined.addDeleted(deleted.map((order) => ({ id: order.ticket, order })));

  const tell = (symbol: string, why: Reason[], time: number) =>
    guard.opts.onTrouble?.({ event: "warning", symbol, why, time });
  const jumped = new Map<string, { symbol: string; why: Reason[]; time: number }>();
  for (const { ticket, symbol, price_open } of isNetting ? [] : gone) {
    const position = positions.find((each) => each.ticket === ticket);
    const why = position ? await jumpedRisk(guard, position, price_open) : [];
    // Orders that are one trade mostly fill together, and each tells the loss of all.
    if (position && why.length > 0) jumped.set(JSON.stringify([symbol, why]), { symbol, why, time: position.time });
  }
  for (const { symbol, why, time } of jumped.values()) tell(symbol, why, time);
  const expired: { symbol: string; end: number; why: Reason }[] = [];
  for (const order of gone) {
    const { ticket, symbol, type, volume, price_open: price, time_expiration: end } = order;
    const goneAt = missed.get(ticket)?.time ?? now;
    missed.delete(ticket);
    seen.delete(ticket);
    const facts = { ticket, type: type.replaceAll("_", " "), volume, price };
    const part = partOf(order);
    const droppedTime = dropped.get(order);
    if (droppedTime !== undefined) {
      if (part) rt.waitingOrders.forget(key, ticket);
      else rt.waitingOrders.keep(key, order, "dropped");
      const why = part ? because("order_rest_gone", { ...facts, ...part }) : because("order_dropped", facts);
      tell(symbol, [why], droppedTime);
      continue;
    }
    rt.waitingOrders.forget(key, ticket);
    if (isFilled(order) && !part) continue;
    if (end > 0 && end <= goneAt + CLOCK_S && !rt.audit.hasCancelled(key, ticket)) {
      const why = part ? because("order_rest_gone", { ...facts, ...part }) : because("order_expired", facts);
      expired.push({ symbol, end, why });
      continue;
    }
    if (part) continue;
    const by = rt.audit.endedBy(key, [ticket]).ais?.[0];
    rt.waitingOrders.noteCancelled(key, { symbol, why: because("order_cancelled", facts), by });
  }
  // A grid's orders end together.
  for (const together of groupBy(expired, ({ symbol, end }) => `${symbol} ${end}`).values()) {
    const [{ symbol, end }] = together;
    tell(
      symbol,
      together.map(({ why }) => why),
      end,
    );
  }
}

/** The broker's time when the price came to the order within this time, and before it expired; none if it didn't. */
async function reachedAt(
  { broker, guard }: TradingAccount,
  order: WaitingOrder,
  { from, to, now }: Record<"from" | "to" | "now", number>,
): Promise<number | undefined> {
  const { symbol, type, time_expiration: end } = order;
  const { bid, ask } = await broker.getSymbolInfo(symbol);
  const isRecent = now - from < RECENT_S;
  const bars = isRecent
    ? // An older expert has none of these, and the price of now must do.
      await broker.getTickBars(symbol, "S", 1, now - from + 10).catch(() => [])
    : await broker.getCandles(symbol, "M1", Math.min(MOST_MINUTES, Math.ceil((now - from) / 60) + 1));
  const length = isRecent ? 1 : 60;
  // The bar in which the order was placed may have been there before it.
  const within = bars.filter(({ time }) => time > from && time <= to + CLOCK_S && !(end > 0 && time + length > end));
  const looked = bars.length > 0 ? within : [{ time: to, low: bid, high: bid, close: bid }];
  // The ask fills a buy order.
  const lift = type.startsWith("BUY") ? ask - bid : 0;
  const meets = (one: Pick<PendingOrder, "type" | "price_open">, ...prices: number[]) =>
    prices.some((price) => fills(one, price + lift));
  const first = looked.findIndex(({ low, high }) => meets(order, low, high));
  const limit = limitPriceOf(guard, order);
  if (first < 0 || !limit) return looked[first]?.time;
  // The trigger of a stop-limit order only lets a limit order wait. Of its bar, only the last price surely came after it.
  const waits = { type: `${orderSide(type)}_LIMIT`, price_open: limit } as const;
  return looked.slice(first).find(({ low, high, close }, i) => meets(waits, ...(i > 0 ? [low, high] : [close])))?.time;
}
