/*
 * Turns a generated price path into what a broker quotes. A price is looked up among the pins
 * first, and where none is in force it comes from the path; it is then rounded to the symbol's
 * digits, and the ask is built on top. Single prices and candles share the pins. These are
 * appended as they come and not sorted, so calls of hold() must go forward in time: the searches
 * rely on that order.
 */
import { type Bar, PricePath } from "./path.ts";
import { mix, textKey } from "./random.ts";
import type { SymbolFacts, SymbolSpec } from "./symbols.ts";

export interface Quote {
  bid: number;
  ask: number;
  /** Points. */
  spread: number;
}

interface Pin {
  tick: number;
  /** Null gives the price back to the market. */
  bid: number | null;
  spread: number;
}

/** One symbol as this broker lists it: the market's path, rounded to its digits, unless a test holds the price. */
export class Instrument {
  readonly name: string;
  readonly spec: SymbolSpec;
  readonly facts: SymbolFacts;
  readonly point: number;
  readonly #path: PricePath;
  readonly #scale: number;
  #pins: Pin[] = [];

  constructor(spec: SymbolSpec, suffix: string, seed: number) {
    this.name = spec.name + suffix;
    this.spec = spec;
    this.#scale = 10 ** spec.digits;
    this.point = 1 / this.#scale;
    const tickSize = this.point;
    this.facts = {
      ...{ trade_allowed: true, stops_level: 0, spread: spec.spread, tickSize },
      ...{ noTicks: false, watched: spec.watched },
    };
    this.#path = new PricePath({
      key: mix(textKey(spec.name), seed),
      anchor: spec.price,
      volatility: spec.volatility,
      ticksPerDay: spec.ticksPerDay,
      weekends: spec.alwaysOpen,
    });
  }

  round(price: number): number {
    return Math.round(price * this.#scale) / this.#scale;
  }

  /** Whether an order may have this price. */
  takes(price: number): boolean {
    // Dividing decimals leaves a tiny residue, so a millionth of a step is forgiven. With a tick
    // size of 0.01, 1.23 passes, while 1.235 is half a step off and fails.
    const steps = price / this.facts.tickSize;
    return Math.abs(steps - Math.round(steps)) < 1e-6;
  }

  bid(tick: number): number {
    const { tickSize } = this.facts;
    const price = this.#pinned(tick) ?? this.#path.price(tick);
    // A tick size above one point needs its own grid first: with point 0.01 and tick size 0.25,
    // 10.30 is 41.2 steps and becomes 10.25.
    return this.round(tickSize > this.point ? Math.round(price / tickSize) * tickSize : price);
  }

  quote(tick: number): Quote {
    const bid = this.bid(tick);
    return { bid, ask: this.round(bid + this.facts.spread * this.point), spread: this.facts.spread };
  }

  hold(tick: number, bid: number | null): void {
    this.#pins.push({ tick, bid, spread: this.facts.spread });
  }

  isHeld(tick: number): boolean {
    return this.#pinned(tick) !== null;
  }

  /** The first moment that a test has touched; bars before it are the market's own. */
  get heldFrom(): number {
    return this.#pins[0]?.tick ?? Number.POSITIVE_INFINITY;
  }

  /** Bids from one moment up to, not including, another. */
  range(from: number, to: number): Bar {
    const into: Bar = { open: Number.NaN, high: -Infinity, low: Infinity, close: 0, ticks: 0 };
    const add = (bar: Bar) => {
      if (Number.isNaN(into.open)) into.open = bar.open;
      into.high = Math.max(into.high, bar.high);
      into.low = Math.min(into.low, bar.low);
      into.close = bar.close;
      into.ticks += bar.ticks;
    };
    let at = from;
    let held = from > this.heldFrom ? this.#pinned(from - 1) : null;
    const stretch = (end: number) => {
      if (end <= at) return;
      if (held === null) add(this.#path.range(at, end));
      else add({ open: held, high: held, low: held, close: held, ticks: Math.ceil((end - at) / 10) });
      at = end;
    };
    for (const pin of this.#pins) {
      if (pin.tick < from) continue;
      if (pin.tick >= to) break;
      stretch(pin.tick);
      held = pin.bid;
      // The new price counts as a tick of its own, so it reaches high and low even when another
      // pin replaces it within the same tick.
      if (held !== null) add({ open: held, high: held, low: held, close: held, ticks: 1 });
    }
    stretch(to);
    // Pins in force somewhere in the range, releases included. With pins at 100 and 200, a range
    // from 200 drops the first, because the second has taken over by then. The last pin has no
    // successor, the comparison is false, and it stays.
    const holding = this.#pins.filter(({ tick }, i) => tick < to && !(this.#pins[i + 1]?.tick <= from));
    return {
      open: this.round(into.open),
      high: this.round(into.high),
      low: this.round(into.low),
      close: this.round(into.close),
      ticks: into.ticks,
      ...(holding.length > 0 && { spread: Math.max(...holding.map(({ spread }) => spread)) }),
    };
  }

  /** Units of the market's own path; asks nothing about held prices. */
  each(...args: Parameters<PricePath["each"]>): void {
    this.#path.each(...args);
  }

  #pinned(tick: number): number | null {
    // Newest first, so the last of several pins on one tick wins, and a null pin ends the search
    // without a held price.
    for (let i = this.#pins.length - 1; i >= 0; i--) if (this.#pins[i].tick <= tick) return this.#pins[i].bid;
    return null;
  }
}
