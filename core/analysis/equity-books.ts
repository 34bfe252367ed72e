import type { Deal, Position } from "../bridge/records.ts";
import { dealNet, isCredit, isFlow, isTrade } from "./deals.ts";
import { directionOf } from "./positions.ts";
import { NOISE } from "./round.ts";
import { exact } from "./sum.ts";
import type { NightSwap } from "./swap-nights.ts";

interface Leg {
  symbol: string;
  direction: 1 | -1;
  volume: number;
  price: number;
}

/** What is open on a symbol between two of its deals, as one line: see `floatingAt`. */
export interface Holding {
  lots: number;
  net: number;
  cost: number;
  /** What its nights have charged (below 0) or paid, and no deal has booked yet. */
  swap: number;
  /** What its trades have brought since the candle began. */
  realized: number;
  /** The bid at the deal that led to it; none for what the candle began with. */
  price?: number;
  /** How many deals the candle had seen by then. */
  since: number;
}

const NOTHING: Holding = { lots: 0, net: 0, cost: 0, swap: 0, realized: 0, since: 0 };

/** What it wins or loses at this bid. */
export const floatingAt = ({ net, cost, swap }: Holding, bid: number, perPoint: number): number =>
  perPoint * (net * bid - cost) + swap;

/** An account as its deals, replayed in their order, leave it. */
export class EquityBooks {
  balance = 0;
  credit = 0;
  /** By symbol: what was open one after the other since the candle began. The last is open now. */
  readonly holdings = new Map<string, Holding[]>();
  /** By the position's id. */
  readonly #legs = new Map<number, Leg>();
  readonly #held = new Set<number>();
  /** How many deals the candle has seen. */
  seen = 0;
  readonly #spreads: ReadonlyMap<string, number>;
  readonly #charged: ReadonlySet<Deal>;

  /**
   * `spreads`: how far each symbol's ask usually is above its bid. What is short closes there, so it counts as sold that much
   * lower. `charged`: the deals whose swap `charge` has told before.
   */
  constructor(spreads: ReadonlyMap<string, number>, charged: ReadonlySet<Deal>) {
    this.#spreads = spreads;
    this.#charged = charged;
  }

  get isFlat(): boolean {
    return this.#legs.size === 0;
  }

  nextCandle(): void {
    this.seen = 0;
    for (const [symbol, all] of this.holdings) {
      const { lots, net, cost, swap } = all[all.length - 1];
      if (lots > 0) this.holdings.set(symbol, [{ lots, net, cost, swap, realized: 0, since: 0 }]);
      else this.holdings.delete(symbol);
    }
  }

  /** Between two candles. */
  charge({ symbol, swap }: NightSwap): void {
    const open = this.holdings.get(symbol)?.at(-1);
    if (open) open.swap += swap;
  }

  /** At which bid a trade was done: a buy is done at the ask. */
  bidOf({ symbol, type, price }: Pick<Deal, "symbol" | "type" | "price">): number {
    return type === "BUY" ? price - this.#spreadOf(symbol) : price;
  }

  #spreadOf(symbol: string): number {
    return this.#spreads.get(symbol) ?? 0;
  }

  /** Answers what the deal paid in or out, which is neither won nor lost. */
  apply(deal: Deal): number {
    this.seen++;
    if (isCredit(deal)) {
      this.credit += deal.profit;
      return deal.profit;
    }
    const net = dealNet(deal);
    this.balance += net;
    if (isTrade(deal)) {
      const { position_id: id, symbol } = deal;
      const leg = this.#legs.get(id);
      const booked = this.#charged.has(deal) ? deal.swap : 0;
      const by = { symbol, price: this.bidOf(deal), realized: net, booked };
      this.#put(id, this.#held.has(id) ? leg : legAfter(deal, leg, this.#spreadOf(symbol)), by);
    }
    return isFlow(deal) ? deal.profit : 0;
  }

  /** For a position whose opening is not among the deals: it counts as it stands today, whatever was closed of it. */
  hold({ ticket, symbol, type, volume, price_open }: Position): void {
    if (this.#held.has(ticket)) return;
    this.#held.add(ticket);
    this.seen++;
    const price = type === "SELL" ? price_open - this.#spreadOf(symbol) : price_open;
    const by = { symbol, price: this.bidOf({ symbol, type, price: price_open }), realized: 0, booked: 0 };
    this.#put(ticket, { symbol, direction: directionOf(type), volume, price }, by);
  }

  #put(
    id: number,
    leg: Leg | undefined,
    by: { symbol: string; price: number; realized: number; booked: number },
  ): void {
    const all = this.holdings.get(by.symbol) ?? [NOTHING];
    const { lots, net, cost, swap, realized } = all[all.length - 1];
    const before = this.#legs.get(id);
    const after = leg && leg.volume > NOISE ? leg : undefined;
    const change = (of: (leg: Leg) => number) => (after ? of(after) : 0) - (before ? of(before) : 0);
    all.push({
      lots: exact(lots + change(({ volume }) => volume)),
      net: exact(net + change(({ direction, volume }) => direction * volume)),
      cost: exact(cost + change(({ direction, volume, price }) => direction * volume * price)),
      swap: exact(swap - by.booked),
      realized: realized + by.realized,
      price: by.price,
      since: this.seen,
    });
    this.holdings.set(by.symbol, all);
    if (after) this.#legs.set(id, after);
    else this.#legs.delete(id);
  }
}

function legAfter(deal: Deal, leg: Leg | undefined, spread: number): Leg | undefined {
  const { symbol, type, entry, volume } = deal;
  const price = type === "SELL" ? deal.price - spread : deal.price;
  const opened: Leg = { symbol, direction: type === "BUY" ? 1 : -1, volume, price };
  if (entry === "INOUT") return { ...opened, volume: volume - (leg?.volume ?? 0) };
  if (entry !== "IN") return leg && { ...leg, volume: leg.volume - volume };
  if (!leg) return opened;
  const total = leg.volume + volume;
  return { ...leg, volume: total, price: (leg.price * leg.volume + price * volume) / total };
}
