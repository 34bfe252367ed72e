import type { CalendarEvent, PendingType } from "../../core/bridge/records.ts";
import {
  Account,
  type AccountOptions,
  type DealReason,
  type Fill,
  lots,
  type OpenPosition,
  type WaitingOrder,
} from "./account.ts";
import { type Terminal as Commanded, carryOut } from "./commands.ts";
import { runConditions } from "./conditions.ts";
import { Expert, type ExpertOptions } from "./expert.ts";
import { type Fault, Faults } from "./faults.ts";
import { Line } from "./line.ts";
import { Market } from "./market.ts";
import { Matching } from "./matching.ts";
import { type Params, readParams } from "./params.ts";
import { liveNow, livePast } from "./past.ts";
import type { SymbolFacts } from "./symbols.ts";
import { BrokerClock } from "./time.ts";

export interface TerminalOptions extends AccountOptions, ExpertOptions {
  port: number;
  host: string;
  /** Its own word in the greeting. */
  token: string;
  /** The first deposit. */
  balance: number;
  /** The same seed gives the same prices at the same times. */
  seed: number;
  build: string;
  /** What this broker appends to symbol names. */
  suffix: string;
  /** Hours of the broker's clock before UTC. */
  utcOffset: number;
  /** UTC in ms. */
  clock: () => number;
  speed: number;
  /** Days of deals made up for the past. */
  historyDays: number;
  /** Starts with some open positions and pending orders. */
  lively: boolean;
  /** Ms between two looks at the market, and between two pushed quotes. */
  quoteEvery: number;
  /** Pushes a quote at every look, changed or not. */
  busy: boolean;
  /** Ms; 0 for a terminal that never sends one. */
  heartbeatEvery: number;
  /** Ms between the moments at which commands are read; 0 reads them at once. */
  answerEvery: number;
  reconnectEvery: number;
}

interface ReceivedCommand {
  id: string;
  command: string;
  params: Params;
  /** Ms of the computer's clock. */
  at: number;
}

type HandOrder = Omit<Fill, "price" | "reason" | "ticket"> & { price?: number };

const USUAL: Omit<TerminalOptions, "port"> = {
  host: "127.0.0.1",
  token: "sim",
  login: 50_012_345,
  server: "Zuvara-Demo",
  name: "Demo Trader",
  company: "Zuvara Simulated Markets",
  currency: "USD",
  balance: 10_000,
  leverage: 500,
  tradeMode: "demo",
  commission: 0,
  netting: false,
  seed: 1,
  ea: "1.27",
  build: "5320",
  suffix: "",
  utcOffset: 3,
  clock: Date.now,
  speed: 1,
  magic: 999_001,
  maxLot: 0,
  maxEntries: 0,
  anyAccount: false,
  historyDays: 0,
  lively: false,
  quoteEvery: 100,
  busy: false,
  heartbeatEvery: 1000,
  answerEvery: 0,
  reconnectEvery: 250,
};

/** Starts a terminal and answers once its first attempt to connect has ended; it goes on trying by itself. */
export async function startTerminal(options: Partial<TerminalOptions> & { port: number }): Promise<SimulatedTerminal> {
  // An expert keeps its own word, whichever account its terminal logs in to later.
  const token = options.login === undefined ? USUAL.token : `${USUAL.token}${options.login}`;
  const terminal = new SimulatedTerminal({ ...USUAL, token, ...options });
  await terminal.online();
  return terminal;
}

export class SimulatedTerminal {
  readonly options: TerminalOptions;
  readonly market: Market;
  readonly account: Account;
  readonly expert: Expert;
  /** Real sends ("trade" with dry=0) that reached the expert, whatever became of them. */
  sent = 0;
  readonly #world: Commanded;
  readonly #matching: Matching;
  readonly #line: Line;
  readonly #faults = new Faults();
  readonly #received: ReceivedCommand[] = [];
  readonly #waiting = new Set<{ command: string; got: (received: ReceivedCommand) => void }>();
  readonly #opening = new Set<() => void>();
  readonly #timers: NodeJS.Timeout[] = [];
  #unread: string[] = [];
  #lastQuote = "";

  constructor(options: TerminalOptions) {
    this.options = options;
    const clock = new BrokerClock(options.clock, options.speed, options.utcOffset);
    this.market = new Market(clock, options.seed, options.suffix, options.currency);
    this.account = new Account(options, this.market, ({ ticket, reason, own, ...deal }) => {
      const { symbol, type, entry, volume, price, profit, position_id, time } = deal;
      const fields = { deal: ticket, position_id, symbol, type, entry, volume, price, profit, reason, time };
      this.event("deal", this.expert.since(16) ? { ...fields, own } : fields);
    });
    this.expert = new Expert(options, this.account, this.market, (event, fields) => this.event(event, fields));
    this.#world = {
      market: this.market,
      account: this.account,
      expert: this.expert,
      subscribed: "",
      events: undefined,
    };
    const { historyDays, balance, seed, magic } = options;
    this.account.book("BALANCE", balance, "Deposit", clock.server() - (historyDays + 1) * 86_400);
    if (historyDays > 0) livePast(this.account, this.market, historyDays, seed, magic);
    if (options.lively) liveNow(this.account, this.market, seed, magic);
    this.#matching = new Matching(this.account, this.market);
    this.#line = new Line(options.host, options.port, options.reconnectEvery, {
      greeting: () => `zuvara\t${options.token}\t${options.login}\t${options.server}\t${options.build}\t${options.ea}`,
      opened: () => this.#opened(),
      received: (line) => (options.answerEvery > 0 ? this.#unread.push(line) : this.#read(line)),
    });
    this.#every(options.quoteEvery, () => this.step());
    this.#every(options.heartbeatEvery, () => this.heartbeat());
    this.#every(options.answerEvery, () => {
      const lines = this.#unread;
      this.#unread = [];
      for (const line of lines) this.#read(line);
    });
  }

  /** Works out what has happened since the last look: fills, stops, alerts, conditions, a pushed quote. */
  step(): void {
    if (this.account.brokerConnected) {
      this.#matching.run();
      this.expert.run();
      runConditions(this.#world, ({ id, status }) => this.event("cond", { id, status }));
    }
    const { subscribed } = this.#world;
    if (!subscribed || !this.#line.open) return;
    const quote = this.market.quote(this.market.named(subscribed));
    const key = `${quote.bid} ${quote.ask}`;
    if (key === this.#lastQuote && !this.options.busy) return;
    this.#lastQuote = key;
    this.event("quote", { symbol: subscribed, ...quote });
  }

  heartbeat(): void {
    const up = this.expert.since(25) ? `\t${this.account.brokerConnected ? 1 : 0}` : "";
    this.send(`HB\t${this.market.clock.server()}${up}`);
  }

  /** The bid stands there until null gives it back to the market. Everything that waits for it happens at once. */
  setPrice(symbol: string, bid: number | null, spread?: number): void {
    this.step();
    const instrument = this.market.named(symbol);
    if (spread !== undefined) instrument.facts.spread = spread;
    instrument.hold(this.market.clock.tick(), bid);
    this.step();
  }

  setSymbol(symbol: string, facts: Partial<SymbolFacts>): void {
    Object.assign(this.market.named(symbol).facts, facts);
  }

  /** Puts these events into the calendar in place of the usual ones; without a list those come back. */
  setCalendar(events?: CalendarEvent[]): void {
    this.#world.events = events;
  }

  /** Opens a position by hand, at the market unless a price is given. */
  open(order: HandOrder): OpenPosition {
    this.step();
    const instrument = this.market.named(order.symbol);
    const { bid, ask } = this.market.quote(instrument);
    const price = order.price ?? (order.side === "BUY" ? ask : bid);
    const { position } = this.account.fill({ ...order, symbol: instrument.name, price, reason: "CLIENT" });
    this.account.refresh();
    return position;
  }

  /** Places a pending order by hand. */
  place(
    order: Omit<HandOrder, "side" | "price"> & { type: PendingType; price: number; expiration?: number },
  ): WaitingOrder {
    this.step();
    const waiting: WaitingOrder = {
      ticket: this.account.ticket(),
      symbol: this.market.named(order.symbol).name,
      type: order.type,
      volume: order.volume,
      price_open: order.price,
      sl: order.sl ?? 0,
      tp: order.tp ?? 0,
      magic: order.magic ?? 0,
      comment: order.comment ?? "",
      time_setup: order.time ?? this.market.clock.server(),
      time_expiration: order.expiration ?? 0,
      own: order.own ?? false,
    };
    this.account.orders.set(waiting.ticket, waiting);
    return waiting;
  }

  /** The broker fills so many lots of a waiting order at its price; the rest goes on waiting. */
  fillPart(ticket: number, volume: number): OpenPosition {
    const order = this.account.orders.get(ticket);
    if (!order || volume >= order.volume) throw new Error(`no order to fill in part: ${ticket}`);
    order.volume = lots(order.volume - volume);
    const side = order.type.startsWith("BUY") ? "BUY" : "SELL";
    const reason = order.own ? "EXPERT" : "CLIENT";
    return this.account.fill({ ...order, side, volume, price: order.price_open, time: undefined, reason }).position;
  }

  close(ticket: number, volume?: number, reason: DealReason = "CLIENT"): void {
    this.step();
    this.account.refresh();
    const position = this.account.positions.get(ticket);
    if (!position) throw new Error(`position not found: ${ticket}`);
    this.account.close(position, volume ?? position.volume, position.price_current, reason);
  }

  /** A deposit, or a withdrawal when below 0. */
  deposit(amount: number): void {
    this.account.book("BALANCE", amount, amount < 0 ? "Withdrawal" : "Deposit");
  }

  /** Bends the answers to one command, or to all ("*"), until undone. */
  fault(command: string, fault: Fault): () => void {
    return this.#faults.add(command, fault);
  }

  /** The terminal loses or finds its broker: without it prices stand still and no order can leave. */
  brokerUp(up: boolean): void {
    if (up === this.account.brokerConnected) return;
    this.step();
    this.account.brokerConnected = up;
    this.market.freeze(!up);
    this.heartbeat();
  }

  drop(): void {
    this.#line.drop();
  }

  /** Stays away until `online`. */
  offline(): Promise<void> {
    return this.#line.stop();
  }

  online(): Promise<void> {
    return this.#line.start();
  }

  /** Any line, as it is. */
  send(line: string): void {
    this.#line.write(line);
  }

  event(event: string, fields: Record<string, unknown> = {}): void {
    if (this.#line?.open) this.send(`EVT\t${JSON.stringify({ event, time: this.market.clock.server(), ...fields })}`);
  }

  commands(name?: string): readonly ReceivedCommand[] {
    return name ? this.#received.filter((received) => received.command === name) : this.#received;
  }

  /** The next such command that comes in. */
  next(command: string): Promise<ReceivedCommand> {
    return new Promise((got) => this.#waiting.add({ command, got }));
  }

  connected(): Promise<void> {
    return this.#line.open ? Promise.resolve() : new Promise((open) => this.#opening.add(open));
  }

  async stop(): Promise<void> {
    for (const timer of this.#timers) clearInterval(timer);
    await this.#line.stop();
  }

  #every(ms: number, run: () => void): void {
    if (ms > 0) this.#timers.push(setInterval(run, ms));
  }

  #opened(): void {
    this.#unread = [];
    this.#world.subscribed = "";
    if (this.options.heartbeatEvery > 0) this.heartbeat();
    for (const open of this.#opening) open();
    this.#opening.clear();
  }

  #read(line: string): void {
    const [id, command = "", rest = ""] = line.split("\t");
    const params = readParams(rest);
    const received = { id, command, params, at: Date.now() };
    this.#received.push(received);
    if (command === "trade" && params.dry !== "1") this.sent++;
    for (const waiting of this.#waiting)
      if (waiting.command === command) {
        this.#waiting.delete(waiting);
        waiting.got(received);
      }

    const fault = this.#faults.take(command, params);
    const reply = fault.drop === "before" ? "" : this.#reply(command, params, fault);
    const answer = `${id}\t${fault.garbage ?? reply}`;
    if (fault.drop) this.drop();
    else if (fault.delay) setTimeout(() => this.send(answer), fault.delay);
    else if (!fault.silent) this.send(answer);
  }

  #reply(command: string, params: Params, fault: Fault): string {
    try {
      if (fault.refuse !== undefined) throw new Error(fault.refuse);
      if ("answer" in fault)
        return JSON.stringify({
          ok: true,
          data: typeof fault.answer === "function" ? fault.answer(params) : fault.answer,
        });
      this.step();
      const data = carryOut(this.#world, command, params);
      return JSON.stringify({ ok: true, data: fault.bend ? fault.bend(data) : data });
    } catch (error) {
      return JSON.stringify({ ok: false, error: (error as Error).message });
    }
  }
}
