import type { Deal, Position } from "../bridge/records.ts";
import { dealNet, isCredit, isFlow, isTrade } from "./deals.ts";
import { directionOf } from "./positions.ts";

const NO_VOLUME = 1e-9;

export interface Leg {
  symbol: string;
  direction: 1 | -1;
  volume: number;
  price: number;
  /** When it was opened. */
  since: number;
}

/** An account as its deals, replayed in their order, leave it. */
export class EquityBooks {
  balance = 0;
  credit = 0;
  /** By the position's id. */
  readonly legs = new Map<number, Leg>();

  /** Answers what the deal paid in or out, which is neither won nor lost. */
  apply(deal: Deal): number {
    if (isCredit(deal)) {
      this.credit += deal.profit;
      return deal.profit;
    }
    this.balance += dealNet(deal);
    if (isTrade(deal)) {
      const leg = legAfter(deal, this.legs.get(deal.position_id));
      if (leg && leg.volume > NO_VOLUME) this.legs.set(deal.position_id, leg);
      else this.legs.delete(deal.position_id);
    }
    return isFlow(deal) ? deal.profit : 0;
  }

  /** For a position whose opening is not among the deals: it counts as it stands today, whatever was closed of it. */
  hold({ ticket, symbol, type, volume, price_open, time: since }: Position): void {
    this.legs.set(ticket, { symbol, direction: directionOf(type), volume, price: price_open, since });
  }
}

function legAfter({ symbol, type, entry, volume, price, time: since }: Deal, leg: Leg | undefined): Leg | undefined {
  const opened: Leg = { symbol, direction: type === "BUY" ? 1 : -1, volume, price, since };
  if (entry === "INOUT") return { ...opened, volume: volume - (leg?.volume ?? 0) };
  if (entry !== "IN") return leg && { ...leg, volume: leg.volume - volume };
  if (!leg) return opened;
  const total = leg.volume + volume;
  return { ...leg, volume: total, price: (leg.price * leg.volume + price * volume) / total };
}
