/*
 * Holds the alerts, stop rules, baskets and conditional orders given to the expert, and carries
 * out the first three on every call of run. Commands fill and read the public maps directly, while
 * run compares them with the market's quotes and the account's positions, changes positions and
 * orders, and reports through the push callback. The version given at construction decides through
 * since which features and which ownership rule apply. Conditional orders are only kept here;
 * another module judges and sends them.
 */
import type { AlertKind, EaAlert, EaAutoRule, EaCondEntry } from "../../core/bridge/records.ts";
import type { Account, OpenPosition } from "./account.ts";
import type { Market } from "./market.ts";
import type { Params } from "./params.ts";

/**
 * Entries that are closed together as soon as the open ones among them have earned the target.
 */
interface Basket {
  id: number;
  target: number;
  tickets: number[];
}

/** A conditional order as it was armed, and what became of it. */
export interface Condition extends EaCondEntry {
  params: Params;
}

export interface ExpertOptions {
  /** Its version, "" for a greeting without one. */
  ea: string;
  magic: number;
  maxLot: number;
  maxEntries: number;
  /** It watches what it was given on whichever account its terminal is, as earlier ones do. */
  anyAccount: boolean;
}

type Push = (event: string, fields: Record<string, unknown>) => void;

/** What the expert itself keeps and watches, whether the program is connected or not. */
export class Expert {
  readonly options: ExpertOptions;
  readonly alerts = new Map<number, EaAlert>();
  readonly autos = new Map<number, EaAutoRule>();
  readonly baskets = new Map<number, Basket>();
  readonly conditions = new Map<number, Condition>();
  /** The limits for conditional orders as last received. */
  guard: Params | undefined;
  /** What keeps it from trading, in its own words; empty when nothing does. */
  blockedBy = "";
  readonly #account: Account;
  readonly #market: Market;
  readonly #push: Push;
  readonly #version: number;
  /** The accounts for which alerts were set, by their id. */
  readonly #alertsOf = new Map<number, Params>();
  /**
   * The id given last. It only rises, so an id isn't used again after its alert was deleted.
   */
  #alert = 0;

  constructor(options: ExpertOptions, account: Account, market: Market, push: Push) {
    this.options = options;
    this.#account = account;
    this.#market = market;
    this.#push = push;
    // Anything but two numbers with a dot between them, the empty greeting included, counts as
    // 1.0.
    const [major, minor] = /^\d+\.\d+$/.test(options.ea) ? options.ea.split(".").map(Number) : [1, 0];
    // Major and minor are joined as numbers so that 1.9 (1009) comes before 1.10 (1010), and 2.0
    // (2000) passes every check for a 1.x feature up to 1.1000.
    this.#version = major * 1000 + minor;
  }

  /** Whether this version is at least 1.{minor}. */
  since(minor: number): boolean {
    return this.#version >= 1000 + minor;
  }

  /** From 1.16 on it marks its own entries; before, the magic number tells. */
  owns(entry: { own: boolean; magic: number }): boolean {
    return this.since(16) ? entry.own : entry.magic === this.options.magic;
  }

  /**
   * The first reason wins, with blockedBy ahead of the account's own state. Callers take "" to
   * mean that trading is possible.
   */
  blocked(): string {
    if (this.blockedBy) return this.blockedBy;
    if (!this.#account.brokerConnected) return "MT5 is not connected to the broker's server";
    return this.#account.tradeAllowed ? "" : "trading is not allowed on this account";
  }

  /** Whether its terminal is logged in to the account for which it was given this, as far as that was named. */
  isFor({ login, server }: Params): boolean {
    const now = this.#account.options;
    // A login or server that wasn't given fits any account, so empty parameters match everywhere.
    const isSame = (!login || login === String(now.login)) && (!server || server === now.server);
    return isSame || this.options.anyAccount;
  }

  addAlert(kind: AlertKind, symbol: string, threshold: number, account: Params = {}): EaAlert {
    const id = ++this.#alert;
    const alert: EaAlert = {
      id,
      kind,
      symbol,
      threshold,
      current: 0,
      state: "active",
      changed: this.#market.clock.server(),
    };
    // The first reading is taken here, but an alert whose threshold is already passed still starts
    // active and fires on the next run.
    alert.current = this.#watched(alert);
    this.alerts.set(id, alert);
    this.#alertsOf.set(id, account);
    return alert;
  }

  /**
   * Alerts come last, so their values are read after baskets may have closed positions.
   */
  run(): void {
    this.#moveStops();
    this.#closeBaskets();
    this.#fireAlerts();
  }

  #watched({ kind, symbol }: EaAlert): number {
    if (kind === "price_above" || kind === "price_below") return this.#market.quote(this.#market.named(symbol)).bid;
    const { margin_level, profit, equity } = this.#account.info();
    return { margin_level_below: margin_level, floating_below: profit, equity_below: equity }[kind];
  }

  #fireAlerts(): void {
    for (const alert of this.alerts.values()) {
      // While another account is logged in the alert rests entirely: even its current value stays
      // as it was.
      if (!this.isFor(this.#alertsOf.get(alert.id) ?? {})) continue;
      const value = this.#watched(alert);
      alert.current = value;
      // A fired alert keeps its current value up to date but isn't pushed a second time.
      if (alert.state === "fired") continue;
      const { kind, threshold, symbol } = alert;
      // price_above fires at or over the threshold, the other kinds at or under it.
      if (kind === "price_above" ? value < threshold : value > threshold) continue;
      // The margin level is stricter: with a threshold of 150, 149 fires, while 150 and 0 don't.
      if (kind === "margin_level_below" && (value === 0 || value === threshold)) continue;
      alert.state = "fired";
      alert.changed = this.#market.clock.server();
      this.#push("alert", { id: alert.id, kind, symbol, threshold, value });
    }
  }

  #moveStops(): void {
    for (const rule of this.autos.values()) {
      const position = this.#account.positions.get(rule.ticket);
      if (!position) {
        // The position is gone, so its rule goes too; a Map allows deletion while it is being
        // iterated.
        this.autos.delete(rule.ticket);
        continue;
      }
      const sl = this.#betterStop(rule, position);
      if (sl === undefined) continue;
      position.sl = sl;
      this.#push("auto_sl", { symbol: position.symbol, ticket: position.ticket, sl });
    }
  }

  /**
   * Returns the tightest stop that the rule allows, or undefined when the present one stays. A BUY
   * from 1.1000 with the bid at 1.1040 has gained 0.0040: a break-even offset of 0.0002 offers
   * 1.1002, a trail of 0.0030 offers 1.1010, and if both are reached and accepted, 1.1010 wins.
   */
  #betterStop(rule: EaAutoRule, position: OpenPosition): number | undefined {
    const instrument = this.#market.named(position.symbol);
    const { bid, ask } = this.#market.quote(instrument);
    const direction = position.type === "BUY" ? 1 : -1;
    const price = direction === 1 ? bid : ask;
    // Rounded, so that floating-point noise doesn't leave a gain just short of its trigger.
    const gain = instrument.round((price - position.price_open) * direction);
    let best = position.sl;
    const offer = (level: number) => {
      const sl = instrument.round(level);
      const room = (price - sl) * direction;
      // The stop must lie on the losing side of the price, at least stops_level points away, and
      // be a price that the instrument takes.
      if (room <= 0 || room < instrument.facts.stops_level * instrument.point - 1e-9 || !instrument.takes(sl)) return;
      // 0 means no stop yet. Otherwise it moves only in the position's favour, and by more than
      // half a point, so a rounding difference causes no push.
      if (best === 0 || (sl - best) * direction > instrument.point / 2) best = sl;
    };
    if (rule.be_trigger > 0 && gain >= rule.be_trigger) offer(position.price_open + rule.be_offset * direction);
    if (rule.trail > 0 && gain >= rule.trail) offer(price - rule.trail * direction);
    return best === position.sl ? undefined : best;
  }

  #closeBaskets(): void {
    if (this.baskets.size === 0) return;
    this.#account.refresh();
    for (const basket of this.baskets.values()) {
      const open = basket.tickets.flatMap((ticket) => this.#account.positions.get(ticket) ?? []);
      const waiting = basket.tickets.filter((ticket) => this.#account.orders.has(ticket));
      if (open.length + waiting.length === 0) {
        this.baskets.delete(basket.id);
        continue;
      }
      const profit = open.reduce((sum, position) => sum + position.profit + position.swap, 0);
      // A basket whose orders all still wait is kept, even with a target of 0 or less.
      if (open.length === 0 || profit < basket.target) continue;
      // Waiting orders go first, so that none is left to open a position after its basket has
      // ended.
      for (const ticket of waiting) this.#account.orders.delete(ticket);
      for (const position of open) this.#account.close(position, position.volume, position.price_current, "EXPERT");
      this.baskets.delete(basket.id);
      this.#push("basket", { id: basket.id, target: basket.target, profit: Math.round(profit * 100) / 100 });
    }
  }
}
