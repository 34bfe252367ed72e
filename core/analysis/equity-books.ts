import type { Deal, Position } from "../bridge/records.ts";
import { dealNet, isCredit, isFlow, isTrade } from "./deals.ts";
import { directionOf } from "./positions.ts";
import { NOISE } from "./round.ts";
import { exact } from "./sum.ts";

interface Leg {
  symbol: string;
  direction: 1 | -1;
  volume: number;
  price: number;
}

/** What is open on a symbol between two of its deals, as one line: at a price it floats with `net * price - cost`. */
export interface Holding {
  lots: number;
  net: number;
  cost: number;
  /** What its trades have brought since the candle began. */
  realized: number;
  /** Of the deal that led to it; none for what the candle began with. */
  price?: number;
  /** How many deals the candle had seen by then. */
  since: number;
}

const NOTHING: Holding = { lots: 0, net: 0, cost: 0, realized: 0, since: 0 };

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

  get isFlat(): boolean {
    return this.#legs.size === 0;
  }

  nextCandle(): void {
    this.seen = 0;
    for (const [symbol, all] of this.holdings) {
      const { lots, net, cost } = all[all.length - 1];
      if (lots > 0) this.holdings.set(symbol, [{ lots, net, cost, realized: 0, since: 0 }]);
      else this.holdings.delete(symbol);
    }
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
      const { position_id: id, symbol, price } = deal;
      const leg = this.#legs.get(id);
      this.#put(id, this.#held.has(id) ? leg : legAfter(deal, leg), { symbol, price, realized: net });
    }
    return isFlow(deal) ? deal.profit : 0;
  }

  /** For a position whose opening is not among the deals: it counts as it stands today, whatever was closed of it. */
  hold({ ticket, symbol, type, volume, price_open: price }: Position): void {
    if (this.#held.has(ticket)) return;
    this.#held.add(ticket);
    this.seen++;
    this.#put(ticket, { symbol, direction: directionOf(type), volume, price }, { symbol, price, realized: 0 });
  }

  #put(id: number, leg: Leg | undefined, by: { symbol: string; price: number; realized: number }): void {
    const all = this.holdings.get(by.symbol) ?? [NOTHING];
    const { lots, net, cost, realized } = all[all.length - 1];
    const before = this.#legs.get(id);
    const after = leg && leg.volume > NOISE ? leg : undefined;
    const change = (of: (leg: Leg) => number) => (after ? of(after) : 0) - (before ? of(before) : 0);
    all.push({
      lots: exact(lots + change(({ volume }) => volume)),
      net: exact(net + change(({ direction, volume }) => direction * volume)),
      cost: exact(cost + change(({ direction, volume, price }) => direction * volume * price)),
      realized: realized + by.realized,
      price: by.price,
      since: this.seen,
    });
    this.holdings.set(by.symbol, all);
    if (after) this.#legs.set(id, after);
    else this.#legs.delete(id);
  }
}

function legAfter({ symbol, type, entry, volume, price }: Deal, leg: Leg | undefined): Leg | undefined {
  const opened: Leg = { symbol, direction: type === "BUY" ? 1 : -1, volume, price };
  if (entry === "INOUT") return { ...opened, volume: volume - (leg?.volume ?? 0) };
  if (entry !== "IN") return leg && { ...leg, volume: leg.volume - volume };
  if (!leg) return opened;
  const total = leg.volume + volume;
  return { ...leg, volume: total, price: (leg.price * leg.volume + price * volume) / total };
}
