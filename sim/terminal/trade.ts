/*
 * Carries out trade commands on an account kept in memory, answering as a broker would. A command
 * is looked up by its action name and handed to one handler, together with the desk that holds the
 * account, the market and the expert. Handlers first find the entry or read the order, then run
 * the checks, which throw on refusal, and change the account or the expert's rules only when the
 * run is not dry. Replies that carry a `check` take its margin figures from the account.
 */
import type { PendingType, Side, TradeCheck, TradeReply } from "../../core/bridge/records.ts";
import { type Account, cents, type OpenPosition, type WaitingOrder } from "./account.ts";
import type { Expert } from "./expert.ts";
import type { Instrument } from "./instrument.ts";
import type { Market } from "./market.ts";
import { givenNumber, needNumber, needText, type Params } from "./params.ts";

export interface Desk {
  account: Account;
  market: Market;
  expert: Expert;
}

type Action = (desk: Desk, params: Params, dry: boolean) => TradeReply;

/**
 * `since` is the minor version of the expert that first knows the action, so 12 means 1.12.
 */
const ACTIONS: Record<string, { since: number; run: Action }> = {
  open: { since: 0, run: open },
  close: { since: 0, run: close },
  modify: { since: 0, run: modify },
  cancel: { since: 0, run: cancel },
  auto: { since: 0, run: auto },
  modify_order: { since: 12, run: modifyOrder },
  close_many: { since: 21, run: closeMany },
  basket: { since: 27, run: basket },
};

/**
 * The keys double as the text of the error, so renaming one changes what callers read.
 */
const CODES = {
  "Invalid price": 10015,
  "Invalid volume": 10014,
  "Invalid stops": 10016,
  "Trade disabled": 10017,
  "No money": 10019,
  "Invalid expiration": 10022,
};

/**
 * Returns the error instead of throwing it, so that `throw refused(...)` shows the compiler where
 * a branch ends. "No money" gives "broker check failed: retcode 10019 No money".
 */
function refused(reason: keyof typeof CODES): Error {
  return new Error(`broker check failed: retcode ${CODES[reason]} ${reason}`);
}

/** The command "trade": the same checks whether it is only validated (dry) or sent. */
export function trade(desk: Desk, params: Params): TradeReply {
  const name = needText(params, "action");
  const action = ACTIONS[name];
  // An action too new for the expert gets the same answer as one that does not exist.
  if (!action || !desk.expert.since(action.since)) throw new Error(`unknown trade action: ${name}`);
  const dry = params.dry === "1";
  const blocked = desk.expert.blocked();
  // A block stops only what would really be sent; a dry run still gets its checks.
  if (blocked && !dry) throw new Error(blocked);
  return action.run(desk, params, dry);
}

function open(desk: Desk, params: Params, dry: boolean): TradeReply {
  const { account, market, expert } = desk;
  const instrument = market.find(needText(params, "symbol"));
  const side = needText(params, "side") as Side;
  const type = params.type || "market";
  const volume = needNumber(params, "volume");
  // Both limits are the expert's own, and 0 switches one off. The 1e-9 lets a volume equal to the
  // limit pass despite rounding in floating point.
  const { maxLot, maxEntries } = expert.options;
  if (maxLot > 0 && volume > maxLot + 1e-9)
    throw new Error(`volume ${volume} exceeds the EA limit InpMaxLot = ${maxLot}`);
  // Waiting orders count as entries too, but only those that the expert owns.
  const entries = [...account.positions.values(), ...account.orders.values()].filter((e) => expert.owns(e)).length;
  if (maxEntries > 0 && entries >= maxEntries)
    throw new Error(`the assistant already has ${entries} entries; EA limit InpMaxEntries = ${maxEntries}`);

  // The cast above proves nothing; from here on the side really is one of the two.
  if (side !== "BUY" && side !== "SELL") throw new Error(`unknown side: ${side}`);
  if (!["market", "limit", "stop", "stop_limit"].includes(type)) throw new Error(`unknown order type: ${type}`);
  if (!instrument.facts.trade_allowed) throw refused("Trade disabled");
  checkVolume(instrument, volume);
  const quote = market.quote(instrument);
  // A market order buys at the ask and sells at the bid; the other types must name their price.
  const price = type === "market" ? (side === "BUY" ? quote.ask : quote.bid) : needNumber(params, "price");
  // For a stop-limit order, `price` is the trigger and `later` the limit price placed after it. A
  // `later` of 0 is refused like a missing one.
  const later = type === "stop_limit" ? givenNumber(params, "stoplimit") : undefined;
  if (type === "stop_limit" && !later) throw new Error("stoplimit price is required for a stop-limit order");
  if (type !== "market") checkWaiting(instrument, market, side, type === "limit", price);
  // 0 means no level, and it is also what a missing parameter becomes.
  const sl = instrument.round(givenNumber(params, "sl") ?? 0);
  const tp = instrument.round(givenNumber(params, "tp") ?? 0);
  // Levels are measured from where the position would be closed: a BUY opened at an ask of 2400.20
  // with the bid at 2400.00 needs its stop loss below 2400.00. A stop-limit order is measured from
  // its limit price, other waiting orders from their price.
  checkStops(instrument, side, type === "market" ? (side === "BUY" ? quote.bid : quote.ask) : (later ?? price), sl, tp);
  const expiration = givenNumber(params, "expiration") ?? 0;
  // Compared in seconds of the broker's clock; 0 means that the order does not expire.
  if (expiration > 0 && expiration <= market.clock.server()) throw refused("Invalid expiration");
  const check = checkMoney(desk, market.margin(instrument, volume, price, account.options.leverage));
  if (dry) return { comment: "Done", check };

  // An expert before 1.16 ignores a given magic and uses its own. `??` keeps a given 0.
  const magic = (expert.since(16) ? givenNumber(params, "magic") : undefined) ?? expert.options.magic;
  const entry = {
    symbol: instrument.name,
    volume,
    sl,
    tp,
    magic,
    comment: (params.comment ?? "").slice(0, 31),
    own: true,
  };
  if (type === "market") {
    // A positive slippage works against the trader: 0.05 turns a buy at 2400.20 into 2400.25 and a
    // sell at 2400.00 into 2399.95.
    const at = instrument.round(price + (side === "BUY" ? 1 : -1) * account.slippage);
    // The order of the spreads matters, since the later fields replace those of `entry`. On an
    // account that takes no levels with a market order, the position starts without them, although
    // they were checked above.
    const { deal } = account.fill({
      ...entry,
      ...(!account.takesLevels && { sl: 0, tp: 0 }),
      volume: account.filled(volume),
      side,
      price: at,
      reason: "EXPERT",
    });
    return { order: deal.order, deal: deal.ticket, fill_price: at, comment: "Done", retcode: 10009, check };
  }
  const ticket = account.ticket();
  // `modifyOrder` reads side and kind back out of the type, such as BUY_STOP_LIMIT, and relies on
  // `price_stoplimit` being undefined for the other kinds.
  account.orders.set(ticket, {
    ...entry,
    ticket,
    type: `${side}_${type.toUpperCase()}` as PendingType,
    price_open: instrument.round(price),
    price_stoplimit: later,
    time_setup: market.clock.server(),
    time_expiration: expiration,
  });
  return { order: ticket, comment: "Done", retcode: 10009, check };
}

function close(desk: Desk, params: Params, dry: boolean): TradeReply {
  const position = findPosition(desk, params);
  const instrument = desk.market.find(position.symbol);
  const volume = givenNumber(params, "volume") ?? position.volume;
  if (!instrument.facts.trade_allowed) throw refused("Trade disabled");
  // A full close may be below the minimum: with a minimum of 0.1, a position of 0.05 can be closed
  // whole, but not by 0.03.
  checkVolume(instrument, volume, volume >= position.volume - 1e-9);
  if (volume > position.volume + 1e-9) throw refused("Invalid volume");
  // Taken before the deal, so the reply shows the margin as it was before closing.
  const check = currentCheck(desk);
  if (dry) return { comment: "Done", check };
  const deal = desk.account.close(position, desk.account.filled(volume), position.price_current, "EXPERT");
  return { order: deal.order, deal: deal.ticket, fill_price: deal.price, comment: "Done", retcode: 10009, check };
}

function closeMany(desk: Desk, params: Params, dry: boolean): TradeReply {
  const { account, expert } = desk;
  account.refresh();
  const sent: { ticket: number; profit: number; price: number }[] = [];
  const skipped: { ticket: number; reason: string }[] = [];
  // One ticket that cannot be closed does not stop the rest. It is listed with the first reason
  // that fits, so a foreign position at a loss is "foreign".
  for (const ticket of needText(params, "tickets").split(",").map(Number)) {
    const position = account.positions.get(ticket);
    if (!position) skipped.push({ ticket, reason: "gone" });
    else if (!mayTouch(expert, params, position)) skipped.push({ ticket, reason: "foreign" });
    else if (params.only_profit === "1" && position.profit <= 0) skipped.push({ ticket, reason: "not_profit" });
    else {
      // Read before closing, so that the reply keeps the figures on which the choice was made.
      const { profit, price_current: price } = position;
      // The expert asks for all of them and waits for no answer, so it knows of no refusal.
      const { facts, spec } = account.instrument(position);
      const isTaken = facts.trade_allowed && position.volume <= spec.volumeMax + 1e-9;
      if (!dry && isTaken) account.close(position, account.filled(position.volume), price, "EXPERT");
      sent.push({ ticket, profit, price });
    }
  }
  // Unlike in `close`, the margin is read after the loop and so reflects the closes.
  return { comment: "Done", sent, skipped, check: currentCheck(desk) };
}

function modify(desk: Desk, params: Params, dry: boolean): TradeReply {
  const position = findPosition(desk, params);
  const instrument = desk.market.find(position.symbol);
  const sl = instrument.round(givenNumber(params, "sl") ?? position.sl);
  const tp = instrument.round(givenNumber(params, "tp") ?? position.tp);
  // An unchanged level is passed as 0, which `checkStops` skips. A stop loss that the price has
  // come close to therefore does not prevent moving the take profit alone.
  const changed = { sl: sl === position.sl ? 0 : sl, tp: tp === position.tp ? 0 : tp };
  checkStops(instrument, position.type, position.price_current, changed.sl, changed.tp);
  const check = currentCheck(desk);
  // `position` is the object held by the account, so assigning to it is the whole change.
  if (!dry) Object.assign(position, { sl, tp });
  return dry ? { comment: "Done", check } : { order: position.ticket, comment: "Done", retcode: 10009, check };
}

function modifyOrder(desk: Desk, params: Params, dry: boolean): TradeReply {
  const order = findOrder(desk, params);
  const instrument = desk.market.find(order.symbol);
  const side: Side = order.type.startsWith("BUY") ? "BUY" : "SELL";
  const moved = givenNumber(params, "price");
  if (moved !== undefined && order.type.endsWith("STOP_LIMIT"))
    throw new Error("the price of a stop-limit order cannot be moved here; cancel it and place a new one");
  const price = instrument.round(moved ?? order.price_open);
  // Only a moved price is compared with the market, so levels can still be changed on an order
  // that the price has nearly reached.
  if (moved !== undefined) checkWaiting(instrument, desk.market, side, order.type === `${side}_LIMIT`, price);
  const sl = instrument.round(givenNumber(params, "sl") ?? order.sl);
  const tp = instrument.round(givenNumber(params, "tp") ?? order.tp);
  // Both levels are checked even if only the price moves, because that changes their distance from
  // it.
  checkStops(instrument, side, order.price_stoplimit ?? price, sl, tp);
  const check = currentCheck(desk);
  if (!dry) Object.assign(order, { price_open: price, sl, tp });
  return dry ? { comment: "Done", check } : { order: order.ticket, comment: "Done", retcode: 10009, check };
}

function cancel(desk: Desk, params: Params, dry: boolean): TradeReply {
  const order = findOrder(desk, params);
  if (dry) return { comment: "Done" };
  desk.account.orders.delete(order.ticket);
  return { order: order.ticket, comment: "Done", retcode: 10009 };
}

/** Break-even and trailing are kept by the expert, so the broker has no say in them. */
function auto(desk: Desk, params: Params, dry: boolean): TradeReply {
  const { ticket, symbol } = findPosition(desk, params);
  const [be_trigger, be_offset, trail] = ["be_trigger", "be_offset", "trail"].map((n) => givenNumber(params, n) ?? 0);
  if (Math.min(be_trigger, be_offset, trail) < 0) throw new Error("distances must not be negative");
  // With a trigger of 0, this leaves only an offset of 0.
  if (be_offset > be_trigger) throw new Error("be_offset must not be larger than be_trigger");
  if (dry) return { comment: "Done" };
  // Setting both to 0 removes the rule. Otherwise the whole rule is replaced, so a distance left
  // out becomes 0 and does not keep its old value.
  if (be_trigger === 0 && trail === 0) desk.expert.autos.delete(ticket);
  else desk.expert.autos.set(ticket, { ticket, symbol, be_trigger, be_offset, trail });
  return { order: ticket, comment: "Done" };
}

function basket({ expert }: Desk, params: Params, dry: boolean): TradeReply {
  const id = needNumber(params, "id");
  const target = needNumber(params, "target");
  const tickets = needText(params, "tickets").split(",").map(Number);
  if (target <= 0) throw new Error("the profit target must be above 0");
  // A basket with the same id replaces the earlier one.
  if (!dry) expert.baskets.set(id, { id, target, tickets });
  return { comment: "Done", id, target };
}

/**
 * Refreshes the account before the lookup, so handlers should use the position returned here and
 * not one fetched earlier.
 */
function findPosition(desk: Desk, params: Params): OpenPosition {
  const ticket = needNumber(params, "ticket");
  desk.account.refresh();
  const position = desk.account.positions.get(ticket);
  if (!position) throw new Error(`position not found: ${ticket}`);
  return managed(desk, params, position, `position ${ticket} was not opened`);
}

function findOrder(desk: Desk, params: Params): WaitingOrder {
  const ticket = needNumber(params, "ticket");
  const order = desk.account.orders.get(ticket);
  if (!order) throw new Error(`pending order not found: ${ticket}`);
  return managed(desk, params, order, `order ${ticket} was not placed`);
}

/** Entries of others are touched only when the program says that it knows (foreign=1, from 1.16 on). */
const mayTouch = (expert: Expert, params: Params, entry: OpenPosition | WaitingOrder): boolean =>
  expert.owns(entry) || (expert.since(16) && params.foreign === "1");

function managed<T extends OpenPosition | WaitingOrder>({ expert }: Desk, params: Params, entry: T, whose: string): T {
  if (mayTouch(expert, params, entry)) return entry;
  throw new Error(`${whose} by the assistant (magic ${entry.magic}); it is left alone`);
}

/** `isRest`: all that is left of a position closes, however little that is. */
function checkVolume({ spec }: Instrument, volume: number, isRest = false): void {
  // 0.3 / 0.1 gives 2.9999999999999996, so the number of steps is compared with its nearest whole
  // number and not tested for being whole.
  const steps = volume / spec.volumeStep;
  const whole = Math.abs(steps - Math.round(steps)) < 1e-6;
  const tooSmall = !isRest && volume < spec.volumeMin - 1e-9;
  if (!whole || tooSmall || volume > spec.volumeMax + 1e-9) throw refused("Invalid volume");
}

function checkWaiting(instrument: Instrument, market: Market, side: Side, limit: boolean, price: number): void {
  const { bid, ask } = market.quote(instrument);
  const buy = side === "BUY";
  const now = buy ? ask : bid;
  // `limit === buy` holds for a buy limit and a sell stop, which must lie below the market; sell
  // limits and buy stops must lie above it. A price equal to the market is refused, and `!(price >
  // 0)` also catches NaN.
  if (!(price > 0) || !instrument.takes(price) || (limit === buy ? price >= now : price <= now))
    throw refused("Invalid price");
}

function checkStops(instrument: Instrument, side: Side, price: number, sl: number, tp: number): void {
  // The small deduction lets a level at exactly the minimum distance pass. With 20 points of 0.01,
  // a SELL at 2400.00 refuses a stop loss at 2400.10 and takes one at 2400.20.
  const room = instrument.facts.stops_level * instrument.point - 1e-9;
  const direction = side === "BUY" ? 1 : -1;
  // The first test is needed when the minimum distance is 0, as `room` is then slightly negative.
  const bad = (distance: number) => distance <= 0 || distance < room;
  if (
    !instrument.takes(sl) ||
    !instrument.takes(tp) ||
    (sl > 0 && bad((price - sl) * direction)) ||
    (tp > 0 && bad((tp - price) * direction))
  )
    throw refused("Invalid stops");
}

function checkMoney({ account }: Desk, margin: number): TradeCheck {
  const now = account.info();
  // A free margin of exactly 0 is still enough.
  const free = cents(now.free_margin - margin);
  if (free < 0) throw refused("No money");
  // The level counts the new margin in: equity of 1000 with 100 in use and 100 more gives 500.
  return {
    margin: cents(margin),
    margin_free: free,
    margin_level: cents((now.equity / (now.margin + margin)) * 100),
    comment: "Done",
  };
}

/**
 * For actions that need no new margin: the account's figures as they stand, with nothing to
 * refuse.
 */
function currentCheck({ account }: Desk): TradeCheck {
  const { margin, free_margin, margin_level } = account.info();
  return { margin, margin_free: free_margin, margin_level, comment: "Done" };
}
