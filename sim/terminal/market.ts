/*
 * Holds one instrument per listed symbol under its suffixed name, and reads one clock for the tick
 * at which they are priced. Money is converted through the dollar: rate() divides two dollar
 * values, worth() multiplies that rate by the contract size, and margins and tick values are built
 * on worth(). Where a currency pair is involved the current bid decides, so these amounts move
 * with the market and with held prices.
 */
import type { SymbolInfo, SymbolListItem } from "../../core/bridge/records.ts";
import { Instrument, type Quote } from "./instrument.ts";
import { SYMBOLS } from "./symbols.ts";
import type { BrokerClock } from "./time.ts";

/** What this broker lists, and what its prices are worth in the account's currency. */
export class Market {
  readonly instruments = new Map<string, Instrument>();
  readonly clock: BrokerClock;
  readonly #currency: string;
  readonly #suffix: string;
  #frozen: Instrument[] = [];

  constructor(clock: BrokerClock, seed: number, suffix: string, currency: string) {
    this.clock = clock;
    this.#currency = currency;
    this.#suffix = suffix;
    for (const spec of SYMBOLS) {
      const instrument = new Instrument(spec, suffix, seed);
      this.instruments.set(instrument.name, instrument);
    }
    // Comes after the loop, since the rate is looked up among the instruments. An unlisted
    // currency gives NaN, which the negated comparison catches and a plain <= 0 would let through.
    if (!(this.#usd(currency) > 0)) throw new Error(`the simulated broker has no accounts in ${currency}`);
  }

  /** By the broker's exact name. */
  find(name: string): Instrument {
    const instrument = this.instruments.get(name);
    if (!instrument) throw new Error(`unknown symbol: ${name}`);
    if (instrument.facts.noTicks) throw new Error(`no tick data for ${name}`);
    return instrument;
  }

  /** For tests, which may leave the suffix out. */
  named(name: string): Instrument {
    const instrument = this.instruments.get(name) ?? this.instruments.get(name + this.#suffix);
    if (!instrument) throw new Error(`the simulated broker doesn't list ${name}`);
    return instrument;
  }

  /** Prices stand still while the broker is away; those that a test holds stay held afterwards. */
  freeze(on: boolean): void {
    const tick = this.clock.tick();
    if (!on) for (const instrument of this.#frozen) instrument.hold(tick, null);
    // Instruments that are already held are left out, so the later release doesn't free a price
    // that was held before the freeze.
    this.#frozen = on ? [...this.instruments.values()].filter((instrument) => !instrument.isHeld(tick)) : [];
    for (const instrument of this.#frozen) instrument.hold(tick, instrument.bid(tick));
  }

  quote(instrument: Instrument): Quote {
    return instrument.quote(this.clock.tick());
  }

  /** Cent accounts count the profit of dollar symbols in cents, and trade a hundredth of the others. */
  contract(instrument: Instrument): number {
    const { contract, profit } = instrument.spec;
    // With a contract of 100000, a yen symbol trades 1000 on a cent account; a dollar symbol keeps
    // 100000, and its profit counts as cents.
    return this.#currency === "USC" && profit !== "USD" ? contract / 100 : contract;
  }

  /** Money of a price difference of 1 for one lot, in the account's currency. */
  worth(instrument: Instrument): number {
    return this.contract(instrument) * this.rate(this.profitCurrency(instrument));
  }

  profitCurrency(instrument: Instrument): string {
    return this.#currency === "USC" && instrument.spec.profit === "USD" ? "USC" : instrument.spec.profit;
  }

  /** Units of the account's currency for one unit of another. */
  rate(currency: string): number {
    // In a EUR account with EURUSD at 1.25, one dollar is 1 / 1.25 = 0.8.
    return currency === this.#currency ? 1 : this.#usd(currency) / this.#usd(this.#currency);
  }

  margin(instrument: Instrument, volume: number, price: number, leverage: number): number {
    // For 0.1 lots at 1.2, a worth of 100000, leverage 100 and a symbol factor of 1, this is 12000
    // / 100 = 120. A symbol factor below 1 raises the margin.
    return (volume * price * this.worth(instrument)) / (leverage * instrument.spec.leverage);
  }

  info(instrument: Instrument): SymbolInfo & Record<string, unknown> {
    const { spec, facts, point } = instrument;
    return {
      symbol: instrument.name,
      description: spec.description,
      ...this.quote(instrument),
      digits: spec.digits,
      point,
      tick_size: facts.tickSize,
      tick_value: Number((facts.tickSize * this.worth(instrument)).toPrecision(10)),
      volume_min: spec.volumeMin,
      volume_max: spec.volumeMax,
      volume_step: spec.volumeStep,
      contract_size: this.contract(instrument),
      currency_base: spec.base,
      currency_profit: this.profitCurrency(instrument),
      swap_long: spec.swapLong,
      swap_short: spec.swapShort,
      stops_level: facts.stops_level,
      trade_allowed: facts.trade_allowed,
    };
  }

  list(watchedOnly: boolean, filter: string): (SymbolListItem & Record<string, unknown>)[] {
    const words = filter.toLowerCase();
    // An empty filter lets every symbol through, since any text includes the empty string.
    return [...this.instruments.values()]
      .filter(({ facts }) => facts.watched || !watchedOnly)
      .filter(({ name, spec }) => `${name} ${spec.description}`.toLowerCase().includes(words))
      .map(({ name, spec, facts }) => ({
        symbol: name,
        description: spec.description,
        path: spec.path.replace(spec.name, name),
        in_market_watch: facts.watched,
        trade_allowed: facts.trade_allowed,
        digits: spec.digits,
        volume_min: spec.volumeMin,
        spread: facts.spread,
      }));
  }

  #usd(currency: string): number {
    if (currency === "USD") return 1;
    if (currency === "USC") return 0.01;
    const tick = this.clock.tick();
    const direct = this.instruments.get(`${currency}USD${this.#suffix}`);
    if (direct) return direct.bid(tick);
    // A pair quoted the other way round is inverted: USDJPY at 150 makes one yen 1 / 150 dollar.
    // With neither pair listed the result is NaN, which spreads through rate() and worth().
    const inverse = this.instruments.get(`USD${currency}${this.#suffix}`);
    return inverse ? 1 / inverse.bid(tick) : Number.NaN;
  }
}
