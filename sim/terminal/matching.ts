import type { Side } from "../../core/bridge/records.ts";
import { type Account, cents, type OpenPosition, type WaitingOrder } from "./account.ts";
import type { Instrument } from "./instrument.ts";
import type { Market } from "./market.ts";
import type { Bar } from "./path.ts";

/**
 * What the broker's server does with prices: it fills pending orders, closes at stops and targets, and closes the
 * worst position while the margin is gone. Looks at every price since the last time, not only at the newest.
 */
export class Matching {
  readonly #account: Account;
  readonly #market: Market;
  #seen: number;

  constructor(account: Account, market: Market) {
    this.#account = account;
    this.#market = market;
    this.#seen = market.clock.tick();
  }

  run(): void {
    const now = this.#market.clock.tick();
    // a price that a test holds can change within one tick
    const from = Math.min(this.#seen + 1, now);
    this.#seen = now;
    const ranges = new Map<string, { instrument: Instrument; bids: Bar }>();
    const look = (symbol: string) => {
      let found = ranges.get(symbol);
      if (!found) {
        const instrument = this.#market.named(symbol);
        found = { instrument, bids: instrument.range(from, now + 1) };
        if (from === now) found.bids.open = found.bids.high = found.bids.low = found.bids.close;
        ranges.set(symbol, found);
      }
      return found;
    };
    for (const position of this.#account.positions.values()) {
      const { instrument, bids } = look(position.symbol);
      if (position.sl > 0 || position.tp > 0) this.#stops(position, instrument, bids);
    }
    for (const order of this.#account.orders.values()) {
      const { instrument, bids } = look(order.symbol);
      this.#pending(order, instrument, bids);
    }
    this.#account.rollover();
    this.#stopOut();
  }

  #stops(position: OpenPosition, instrument: Instrument, bids: Bar): void {
    const buy = position.type === "BUY";
    const lift = buy ? 0 : instrument.facts.spread * instrument.point;
    const low = instrument.round(bids.low + lift);
    const high = instrument.round(bids.high + lift);
    const open = instrument.round(bids.open + lift);
    const { sl, tp, volume } = position;
    // where the price jumped over a level, the first price after it is what the position gets
    if (sl > 0 && (buy ? low <= sl : high >= sl))
      this.#account.close(position, volume, buy ? Math.min(sl, open) : Math.max(sl, open), "SL");
    else if (tp > 0 && (buy ? high >= tp : low <= tp))
      this.#account.close(position, volume, buy ? Math.max(tp, open) : Math.min(tp, open), "TP");
  }

  #pending(order: WaitingOrder, instrument: Instrument, bids: Bar): void {
    if (order.time_expiration > 0 && order.time_expiration <= this.#market.clock.server()) {
      this.#account.orders.delete(order.ticket);
      return;
    }
    const side: Side = order.type.startsWith("BUY") ? "BUY" : "SELL";
    const buy = side === "BUY";
    const lift = buy ? instrument.facts.spread * instrument.point : 0;
    const low = instrument.round(bids.low + lift);
    const high = instrument.round(bids.high + lift);
    const open = instrument.round(bids.open + lift);
    const limit = order.type === `${side}_LIMIT`;
    const wanted = order.price_open;
    if (limit === buy ? low > wanted : high < wanted) return;
    if (order.type.endsWith("STOP_LIMIT")) {
      order.type = `${side}_LIMIT`;
      order.price_open = order.price_stoplimit ?? wanted;
      order.price_stoplimit = undefined;
      return;
    }
    const price = limit === buy ? Math.min(wanted, open) : Math.max(wanted, open);
    this.#account.orders.delete(order.ticket);
    const need = this.#market.margin(instrument, order.volume, price, this.#account.options.leverage);
    if (need > this.#account.info().free_margin) return;
    this.#account.fill({ ...order, side, price, time: undefined, reason: order.own ? "EXPERT" : "CLIENT" });
  }

  #stopOut(): void {
    while (this.#account.positions.size > 0) {
      const { margin_level, margin } = this.#account.info();
      if (margin === 0 || margin_level >= this.#account.stopOutLevel) return;
      const worst = [...this.#account.positions.values()].reduce((a, b) => (b.profit < a.profit ? b : a));
      this.#account.close(worst, worst.volume, worst.price_current, "SO");
    }
    // the broker makes up for a loss beyond the balance, as a jump of the price can bring
    if (this.#account.balance < 0) this.#account.book("CORRECTION", cents(-this.#account.balance), "negative balance");
  }
}
