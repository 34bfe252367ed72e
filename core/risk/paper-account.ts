/*
 * Holds a trading account in plain fields and puts a real `TradeGuard` on it, so that tests need
 * no terminal. A read notes its command, waits for `onAsk` and only then takes its answer from the
 * fields. A trade takes the same way and, unless it is a dry run, goes on to `carryOut`, which
 * changes the lists that the next read shows. No price moves, stop, fill or deal comes by itself:
 * a test writes those into the fields.
 */
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { gold } from "../analysis/sample-account.ts";
import type { RecordKind } from "../bridge/figures.ts";
import type {
  AccountInfo,
  CalendarEvent,
  Deal,
  EaAutoRule,
  EaLimits,
  OpenRequest,
  PendingOrder,
  Position,
  SymbolInfo,
  TradeReply,
  TradeRequest,
} from "../bridge/records.ts";
import type { AccountReads, Broker, PrimeTarget } from "../broker/broker.ts";
import { type Level, LevelsSeen } from "../broker/levels-seen.ts";
import { checkedReads, tolerantReads } from "../broker/readers.ts";
import type { Rules } from "../call/may.ts";
import { AuditLog, type AuditOutcome, type AuditRecord } from "../store/audit.ts";
import { TradeGuard } from "./guard.ts";
import type { GuardOptions } from "./guard-options.ts";
import { riskLimitsSchema } from "./limits.ts";

const XAUUSD = gold();

/** An account in memory for the guard's tests: what it is asked is noted, what it is sent is carried out. */
export class PaperAccount {
  /**
   * The broker's clock, in seconds. It shows 14:05:09 where the clock of `paperGuard` shows 12:00,
   * and moving one leaves the other where it is.
   */
  readonly account = {
    login: 1,
    server: "Paper",
    currency: "USD",
    hedging: true,
    balance: 10_000,
    equity: 10_000,
    margin: 0,
    free_margin: 10_000,
    margin_level: 0,
    server_time: Date.UTC(2026, 0, 6, 14, 5, 9) / 1000,
  } as AccountInfo;
  /**
   * With `ownership` at "ticket", `manageablePositions` may mix others' entries with the program's
   * own.
   */
  readonly limits = { ownership: "ticket", magic: 999_001, max_lot: 0, max_entries: 0 } as EaLimits;
  /**
   * Each account gets its own copy, so a price set in one test doesn't reach the next.
   */
  readonly symbols = new Map([[XAUUSD.symbol, { ...XAUUSD }]]);
  /**
   * Opening pushes into this array but closing replaces it, so read the field anew after a trade.
   */
  positions: Position[] = [];
  orders: PendingOrder[] = [];
  /**
   * Closing adds nothing here. Unless a test adds the closing deal too, `closedAgain` finds none
   * for that ticket.
   */
  deals: Deal[] = [];
  news: CalendarEvent[] = [];
  autos: EaAutoRule[] = [];
  /** The terminal was started without its broker: it knows of nothing, and sends nothing. */
  isCutOff = false;
  /** Every command but the snapshots' reads. */
  readonly asked: string[] = [];
  /** What was really sent. */
  readonly sent: TradeRequest[] = [];
  /** Runs before each answer; a test makes it wait, fail or change the world. */
  onAsk: (command: string, request?: TradeRequest) => Promise<void> | void = () => {};
  /** Every record passes it on its way out; with it a test makes the terminal give impossible figures. */
  bend: <T extends object>(kind: RecordKind, record: T) => T = (_, record) => record;
  /**
   * Positions and orders share this count, and the first ticket is 101. An entry that is given its
   * own ticket uses up a number as well.
   */
  #ticket = 100;
  readonly #levels = new LevelsSeen<Position>();

  get gold(): SymbolInfo {
    return this.symbols.get("XAUUSD")!;
  }

  /**
   * Must stand above `broker`, whose initializer spreads it: fields are set in the order in which
   * they are written.
   */
  readonly #raw: AccountReads = {
    getAccount: async () =>
      this.#answer("account", () =>
        this.bend("account", { ...this.account, ...(this.isCutOff && { broker_connected: false }) }),
      ),
    // Levels are noted after `bend`, as the guard gets to see them, and only when positions are
    // read: a stop set and moved between two reads leaves no trace.
    getPositions: async () =>
      this.#answer("positions", () =>
        this.#levels.note(
          this.#listed(this.positions).map((one) => this.bend("position", { ...one })),
          0,
        ),
      ),
    getPendingOrders: async () =>
      this.#answer("orders", () => this.#listed(this.orders).map((one) => this.bend("order", { ...one }))),
    getSymbolInfo: async (symbol: string) =>
      this.#answer("symbol_info", () => {
        // Looked up only after `onAsk`, which may therefore still add the symbol; an unknown one
        // is noted in `asked` all the same.
        const info = this.symbols.get(symbol);
        if (!info) throw new Error(`unknown symbol: ${symbol}`);
        return this.bend("symbol", { ...info });
      }),
    getHistory: async () => this.#answer("history", () => this.deals.map((one) => this.bend("deal", { ...one }))),
  };

  /**
   * The cast hides whatever `Broker` has and this object lacks, so a call to such a member fails
   * only at run time.
   */
  readonly broker = {
    ready: true,
    ...this.#raw,
    ...tolerantReads(this.#raw),
    checked: checkedReads(this.#raw),
    wasWaiting: () => false,
    isLoading: () => false,
    listedWithin: () => [],
    hadLevel: (ticket: number, level: Level) => this.#levels.has(ticket, level),
    // Loads nothing, and swallows an error of `onAsk`, so a hook that fails every command first
    // shows at a later read.
    prime: (_: PrimeTarget) => this.#ask("snapshot").catch(() => {}),
    isNetting: async () => this.account.hedging === false,
    knownNetting: () => this.account.hedging === false,
    getTradeLimits: async () => this.#answer("limits", () => ({ ...this.limits })),
    getEaIdentity: async () => this.#answer("limits", () => ({ ...this.limits })),
    listSymbols: async () => [...this.symbols.keys()].map((symbol) => ({ symbol })),
    getCandles: async () => [],
    getCalendar: async () => this.#answer("calendar", () => [...this.news]),
    getAutoRules: async () => this.#answer("autos", () => [...this.autos]),
    closesTogether: () => true,
    basketSupported: () => true,
    listBaskets: async () => [],
    trade: async (request: TradeRequest, dryRun: boolean) => {
      // Thrown before anything is noted: such a request is neither in `asked` nor in `sent`.
      if (this.isCutOff) throw new Error("no connection to the trade server");
      await this.#ask(dryRun ? "validate" : "trade", request);
      // The margin is 5 whatever the volume, so `prepareOpen` works out 50 per lot for 0.1 lots.
      // The level of 0 brings no margin call warning for a market order checked at its full
      // volume.
      return dryRun ? { check: { margin: 5, margin_free: 0, margin_level: 0, comment: "" } } : this.carryOut(request);
    },
  } as unknown as Broker;

  #listed<T>(entries: T[]): T[] {
    return this.isCutOff ? [] : entries;
  }

  async #ask(command: string, request?: TradeRequest): Promise<void> {
    this.asked.push(command);
    await this.onAsk(command, request);
  }

  async #answer<T>(command: string, answer: () => T): Promise<T> {
    await this.#ask(command);
    // Runs after the hook, so what `onAsk` changes already shows in this answer.
    return answer();
  }

  carryOut(request: TradeRequest): TradeReply {
    this.sent.push(request);
    switch (request.action) {
      case "open":
        return { order: this.#open(request).ticket };
      case "close":
        // A ticket that isn't open passes silently here, while "cancel" refuses one.
        this.positions = this.positions.filter((position) => position.ticket !== request.ticket);
        return {};
      case "close_many": {
        const tickets = request.tickets.split(",").map(Number);
        this.positions = this.positions.filter((position) => !tickets.includes(position.ticket));
        return {};
      }
      case "cancel":
        this.#find(this.orders, request.ticket);
        this.orders = this.orders.filter((order) => order.ticket !== request.ticket);
        return {};
      case "modify":
      case "modify_order": {
        const entry = this.#find(request.action === "modify" ? this.positions : this.orders, request.ticket);
        // A price of 0 or none keeps the old one, but `sl` or `tp` of 0 is written and so takes
        // the level away; only a missing one is kept.
        entry.price_open = ("price" in request && request.price) || entry.price_open;
        entry.sl = request.sl ?? entry.sl;
        entry.tp = request.tp ?? entry.tp;
        return {};
      }
      default:
        return {};
    }
  }

  #find(entries: readonly (Position | PendingOrder)[], ticket: number): Position | PendingOrder {
    const entry = entries.find((each) => each.ticket === ticket);
    // Told by identity: hand in `this.orders` itself, as a filtered copy would be refused as a
    // position.
    const code = entries === this.orders ? "ea_order_gone" : "ea_position_gone";
    if (!entry) throw new Refusal([because(code, { ticket })]);
    return entry;
  }

  #open({ symbol, side, type, volume, price = 0, sl = 0, tp = 0, comment }: OpenRequest): Position | PendingOrder {
    const entry = { symbol, volume, sl, tp, comment };
    if (type === "market") return this.hold({ ...entry, type: side });
    // "SELL" and "stop_limit" give "SELL_STOP_LIMIT". The request's expiry isn't carried over, so
    // the order has `time_expiration` 0.
    return this.wait({ ...entry, type: `${side}_${type}`.toUpperCase() as PendingOrder["type"], price_open: price });
  }

  /** Adds a position; it is the program's own unless told otherwise. */
  hold(fields: Partial<Position>): Position {
    // `fields` come last, so even an undefined one replaces its default. For another's position
    // pass `own: false`: a different magic alone changes nothing, as `owns` looks at `own` first.
    const position: Position = {
      ...this.#entry(),
      type: "BUY",
      price_open: 2000,
      price_current: 2000,
      profit: 0,
      swap: 0,
      time: this.account.server_time,
      ...fields,
    };
    this.positions.push(position);
    return position;
  }

  /** Adds a pending order. */
  wait(fields: Partial<PendingOrder>): PendingOrder {
    const order: PendingOrder = {
      ...this.#entry(),
      type: "BUY_LIMIT",
      price_open: 1990,
      time_setup: this.account.server_time,
      time_expiration: 0,
      ...fields,
    };
    this.orders.push(order);
    return order;
  }

  #entry() {
    const ticket = ++this.#ticket;
    return { ticket, symbol: "XAUUSD", volume: 0.01, sl: 0, tp: 0, magic: 999_001, comment: "", own: true };
  }
}

/** A new installation's: AIs may do all that they ever may. */
export const PAPER_RULES: Rules = {
  pause: undefined,
  terminalSends: true,
  locked: false,
  holdsOrders: false,
  control: { terminal: "act", chat: "act", mcp: "act" },
  permissions: PERMS_DEFAULT,
};

type Row = AuditRecord & { outcome: AuditOutcome };

/** A guard on a paper account, with its audit rows and a clock that stands still. */
export function paperGuard(limits: Partial<RiskLimits> = {}, options: Partial<GuardOptions> = {}) {
  const paper = new PaperAccount();
  const clock = { now: Date.UTC(2026, 0, 6, 12) };
  const rows: Row[] = [];
  const audit = new AuditLog(":memory:", () => "Paper:1");
  // Bound before the method is replaced, or the replacement would call itself without end.
  const record = audit.record.bind(audit);
  audit.record = (outcome, entry) => {
    rows.push({ outcome, ...entry });
    record(outcome, entry);
  };
  const all = riskLimitsSchema.parse({
    max_lot_per_order: 1,
    max_assistant_entries: 100,
    allowed_symbols: ["XAUUSD"],
    ...limits,
  });
  const guard = new TradeGuard(paper.broker, all, audit, {
    magic: 999_001,
    dryRun: false,
    account: () => "Paper:1",
    accountKey: "Paper:1",
    // Read at each call, so a test moves the time by setting `clock.now`.
    now: () => clock.now,
    lostMs: 1,
    rules: () => PAPER_RULES,
    ...options,
  });
  return { paper, guard, rows, clock, limits: all };
}
