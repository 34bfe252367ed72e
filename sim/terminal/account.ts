import type { AccountInfo, Deal, PendingOrder, Position, Side } from "../../core/bridge/records.ts";
import type { Instrument } from "./instrument.ts";
import type { Market } from "./market.ts";
import { DAY_SECONDS, weekday } from "./time.ts";

export type OpenPosition = Position & { own: boolean };
/** `price_stoplimit`: where the limit order of a stop-limit order will lie once the trigger is reached. */
export type WaitingOrder = PendingOrder & { own: boolean; price_stoplimit?: number };
type BookedDeal = Deal & { order: number; reason: string; own: boolean };

/** MT5's reasons of a deal. */
export type DealReason = "CLIENT" | "MOBILE" | "WEB" | "EXPERT" | "SL" | "TP" | "SO" | "OTHER";

export interface AccountOptions {
  login: number;
  name: string;
  server: string;
  company: string;
  currency: string;
  leverage: number;
  tradeMode: "real" | "demo" | "contest";
  /** Money a lot and deal. */
  commission: number;
  /** One position a symbol, which every order changes. */
  netting: boolean;
}

export interface Fill {
  symbol: string;
  side: Side;
  volume: number;
  price: number;
  sl?: number;
  tp?: number;
  magic?: number;
  comment?: string;
  own?: boolean;
  /** Epoch seconds of the broker's clock. */
  time?: number;
  reason?: DealReason;
  /** The order that is filled; a new one when absent. */
  ticket?: number;
}

export const cents = (money: number): number => Math.round(money * 100) / 100;
export const lots = (volume: number): number => Math.round(volume * 1e6) / 1e6;

/**
 * An account at the broker, whose balance is the sum of its deals. Every fill is a position of its own, unless the
 * account is a netting one.
 */
export class Account {
  readonly positions = new Map<number, OpenPosition>();
  readonly orders = new Map<number, WaitingOrder>();
  readonly deals: BookedDeal[] = [];
  readonly options: AccountOptions;
  balance = 0;
  tradeAllowed = true;
  brokerConnected = true;
  /** The part of each market order that finds another side; the rest lapses. */
  filledPart = 1;
  /** By how much a market order is filled worse than quoted. */
  slippage = 0;
  /** False at a broker that opens market orders without their stop and target. */
  takesLevels = true;
  readonly stopOutLevel = 50;
  /** The tickets under which the positions were opened: their deals keep it. */
  readonly #identifiers = new WeakMap<OpenPosition, number>();
  readonly #market: Market;
  readonly #booked: (deal: BookedDeal) => void;
  #order: number;
  #deal: number;
  #night: number;

  constructor(options: AccountOptions, market: Market, booked: (deal: BookedDeal) => void) {
    this.options = options;
    this.#market = market;
    this.#booked = booked;
    this.#order = (options.login % 9000) * 100_000 + 100_000_000;
    this.#deal = this.#order - 50_000_000;
    this.#night = Math.floor(market.clock.server() / DAY_SECONDS);
  }

  filled(volume: number): number {
    return lots(volume * this.filledPart);
  }

  ticket(): number {
    return ++this.#order;
  }

  /** Gives a position another ticket, as some brokers do overnight. */
  renumber(ticket: number): OpenPosition {
    const position = this.positions.get(ticket);
    if (!position) throw new Error(`position not found: ${ticket}`);
    this.positions.delete(ticket);
    position.ticket = this.ticket();
    this.positions.set(position.ticket, position);
    return position;
  }

  instrument(entry: { symbol: string }): Instrument {
    return this.#market.named(entry.symbol);
  }

  /** Brings prices and floating results up to the moment. */
  refresh(): { profit: number; margin: number } {
    let profit = 0;
    let margin = 0;
    const seen = new Map<string, { bid: number; ask: number; worth: number; instrument: Instrument }>();
    for (const position of this.positions.values()) {
      let now = seen.get(position.symbol);
      if (!now) {
        const instrument = this.instrument(position);
        const { bid, ask } = this.#market.quote(instrument);
        now = { bid, ask, worth: this.#market.worth(instrument), instrument };
        seen.set(position.symbol, now);
      }
      const buy = position.type === "BUY";
      position.price_current = buy ? now.bid : now.ask;
      const move = (position.price_current - position.price_open) * (buy ? 1 : -1);
      position.profit = cents(move * now.worth * position.volume);
      profit += position.profit + position.swap;
      margin +=
        (position.volume * position.price_open * now.worth) / (this.options.leverage * now.instrument.spec.leverage);
    }
    return { profit: cents(profit), margin: cents(margin) };
  }

  info(): AccountInfo & Record<string, unknown> {
    const { profit, margin } = this.refresh();
    const equity = cents(this.balance + profit);
    const { login, name, server, company, currency, leverage, tradeMode } = this.options;
    return {
      login,
      name,
      server,
      company,
      currency,
      leverage,
      balance: this.balance,
      equity,
      profit,
      margin,
      free_margin: cents(equity - margin),
      margin_level: margin > 0 ? cents((equity / margin) * 100) : 0,
      margin_call_level: 100,
      stop_out_level: this.stopOutLevel,
      stop_out_mode: "percent",
      trade_mode: tradeMode,
      trade_allowed: this.tradeAllowed,
      server_time: this.#market.clock.server(),
    };
  }

  fill(fill: Fill): { position: OpenPosition; deal: BookedDeal } {
    const ticket = fill.ticket ?? this.ticket();
    const time = fill.time ?? this.#market.clock.server();
    // On any account, what an order fills later adds to what it has opened before.
    const held = this.options.netting
      ? [...this.positions.values()].find(({ symbol }) => symbol === fill.symbol)
      : this.positions.get(ticket);
    if (held) return { position: held, deal: this.#net(held, fill, ticket, time) };
    const position: OpenPosition = {
      ticket,
      symbol: fill.symbol,
      type: fill.side,
      volume: fill.volume,
      price_open: fill.price,
      price_current: fill.price,
      sl: fill.sl ?? 0,
      tp: fill.tp ?? 0,
      profit: 0,
      swap: 0,
      magic: fill.magic ?? 0,
      comment: fill.comment ?? "",
      time,
      own: fill.own ?? false,
    };
    this.positions.set(ticket, position);
    this.#identifiers.set(position, ticket);
    const deal = this.#book(position, {
      order: ticket,
      type: fill.side,
      entry: "IN",
      volume: fill.volume,
      price: fill.price,
      profit: 0,
      swap: 0,
      comment: position.comment,
      reason: fill.reason ?? "CLIENT",
      time,
    });
    return { position, deal };
  }

  /**
   * An order that adds to the position or turns it round replaces its levels; one that only lowers it leaves them. What it has
   * turned round goes by its ticket from then on.
   */
  #net(position: OpenPosition, fill: Fill, order: number, time: number): BookedDeal {
    const { side, volume, price, sl = 0, tp = 0, comment = "", reason = "CLIENT" } = fill;
    const closed = side === position.type ? 0 : Math.min(volume, position.volume);
    const opened = lots(volume - closed);
    const result = closed > 0 ? this.#takeOut(position, closed, price) : { profit: 0, swap: 0 };
    if (opened > 0) {
      const paid = position.price_open * position.volume + price * opened;
      position.volume = lots(position.volume + opened);
      position.price_open = paid / position.volume;
      const ticket = closed > 0 ? order : position.ticket;
      Object.assign(position, { ticket, type: side, sl, tp });
      this.positions.set(ticket, position);
    }
    const entry = closed === 0 ? "IN" : opened === 0 ? "OUT" : "INOUT";
    return this.#book(position, { order, type: side, entry, volume, price, ...result, comment, reason, time });
  }

  /** Takes lots out of a position; answers what they made. */
  #takeOut(position: OpenPosition, volume: number, price: number): Pick<Deal, "profit" | "swap"> {
    const move = (price - position.price_open) * (position.type === "BUY" ? 1 : -1);
    const swap = cents(position.swap * Math.min(1, volume / position.volume));
    position.volume = lots(position.volume - volume);
    position.swap = cents(position.swap - swap);
    if (position.volume <= 0) this.positions.delete(position.ticket);
    return { profit: cents(move * this.#market.worth(this.instrument(position)) * volume), swap };
  }

  /** Closes all or a part of a position at a price; the rest keeps its ticket. */
  close(position: OpenPosition, volume: number, price: number, reason: DealReason, time?: number): BookedDeal {
    const result = this.#takeOut(position, volume, price);
    // The level, whatever the price was by then.
    const level = reason === "SL" ? position.sl : reason === "TP" ? position.tp : undefined;
    const mark = level === undefined ? "" : `[${reason.toLowerCase()} ${level || price}]`;
    return this.#book(position, {
      order: this.ticket(),
      type: position.type === "BUY" ? "SELL" : "BUY",
      entry: "OUT",
      volume,
      price,
      ...result,
      comment: reason === "SO" ? "so" : mark,
      reason,
      time: time ?? this.#market.clock.server(),
    });
  }

  /** Deposits, withdrawals and charges: everything that moves the balance without a trade. */
  book(type: string, amount: number, comment: string, time = this.#market.clock.server()): void {
    this.balance = cents(this.balance + amount);
    this.#add({
      ticket: ++this.#deal,
      order: 0,
      position_id: 0,
      symbol: "",
      type,
      entry: "IN",
      volume: 0,
      price: 0,
      profit: amount,
      swap: 0,
      commission: 0,
      fee: 0,
      magic: 0,
      comment,
      time,
      reason: "OTHER",
      own: false,
    });
  }

  /** Swaps are charged at midnight of the broker's clock, three times on Wednesday. */
  rollover(): void {
    const today = Math.floor(this.#market.clock.server() / DAY_SECONDS);
    for (; this.#night < today; this.#night++)
      for (const position of this.positions.values()) position.swap = cents(position.swap + this.night(position));
  }

  /** The swap that a position pays or earns when the current day ends. */
  night(position: OpenPosition, day = this.#night): number {
    const at = weekday(day);
    const instrument = this.instrument(position);
    const nights = instrument.spec.alwaysOpen ? 1 : at === 3 ? 3 : at === 0 || at === 6 ? 0 : 1;
    const points = position.type === "BUY" ? instrument.spec.swapLong : instrument.spec.swapShort;
    return nights * points * instrument.point * this.#market.worth(instrument) * position.volume;
  }

  /** Deals from a moment on, oldest first. */
  since(time: number, balanceToo: boolean): BookedDeal[] {
    let low = 0;
    let high = this.deals.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.deals[middle].time < time) low = middle + 1;
      else high = middle;
    }
    const found = this.deals.slice(low);
    return balanceToo ? found : found.filter((deal) => deal.type === "BUY" || deal.type === "SELL");
  }

  #book(
    position: OpenPosition,
    deal: Omit<BookedDeal, "ticket" | "position_id" | "symbol" | "magic" | "own" | "commission">,
  ): BookedDeal {
    const commission = -cents(this.options.commission * deal.volume) || 0;
    const booked: BookedDeal = {
      ticket: ++this.#deal,
      position_id: this.#identifiers.get(position) ?? position.ticket,
      symbol: position.symbol,
      magic: position.magic,
      own: position.own,
      commission,
      fee: 0,
      ...deal,
    };
    this.balance = cents(this.balance + booked.profit + booked.swap + commission);
    this.#add(booked);
    this.#booked(booked);
    return booked;
  }

  #add(deal: BookedDeal): void {
    // entries made up for the past must not break the order by time
    let at = this.deals.length;
    while (at > 0 && this.deals[at - 1].time > deal.time) at--;
    this.deals.splice(at, 0, deal);
  }
}
