import { eaVersionAtLeast } from "../../shared/ea-version.ts";
import { oneLine } from "../../shared/one-line.ts";
import { refuse, refusedFor } from "../../shared/refusals/refusals.ts";
import { allClosed, dealNet, filledWith } from "../analysis/deals.ts";
import { closedTradeSteps } from "../analysis/performance/closed-trades.ts";
import { round } from "../analysis/round.ts";
import { atOnce } from "../analysis/steps.ts";
import { sum } from "../analysis/sum.ts";
import { reasonOf } from "../bridge/expert-words.ts";
import { isSound } from "../bridge/figures.ts";
import type {
  AccountInfo,
  AlertKind,
  BrokerCandle,
  CalendarEvent,
  Deal,
  EaAlert,
  EaAutoRule,
  EaBasket,
  EaCondEntry,
  EaCondGuard,
  EaCondParams,
  EaCondTaken,
  EaLimits,
  EaSnapshot,
  IndicatorSeries,
  PendingOrder,
  Position,
  QuoteRow,
  SymbolInfo,
  SymbolListItem,
  TradeReply,
  TradeRequest,
} from "../bridge/records.ts";
import { BridgeNotConnectedError, type BridgeServer } from "../bridge/server.ts";
import { takeConditional } from "../bridge/take-conditional.ts";
import { type BridgeParams, sanitize } from "../bridge/wire.ts";
import { steadyNow } from "../steady-clock.ts";
import type { AccountReads, Broker, CalendarQuery, PrimeTarget } from "./broker.ts";
import { DealHistory, type DealsStamp, HISTORY_DAYS } from "./deal-history.ts";
import { type Level, LevelsSeen } from "./levels-seen.ts";
import { NettingSigns } from "./netting.ts";
import { checkedReads, tolerantReads } from "./readers.ts";
import { RenumberedPositions } from "./renumbered-positions.ts";
import { learnUsdRate } from "./usd-rates.ts";

/** How long one snapshot answers the reads that follow it. */
const PRIME_MS = 300;
/** An order that leaves meanwhile makes a snapshot outdated. */
const PRIME_TRIES = 3;
/** How long an older expert is not asked again for a command that it didn't know. */
const UNKNOWN_RETRY_MS = 60_000;
const NO_TICKS_WAIT_MS = 1200;
/** A terminal that has just started may list nothing for so long, although it is linked to its broker. */
const LOADS_MS = 15_000;
/** No terminal starts again faster than this: one that was away for less has only had its expert's chart changed. */
const RESTART_MS = 2000;

const CANDLES_MS = 15_000;
const LIST_MS = 20_000;
const TRADE_MS = 30_000;
/** The order is through, and its sender waits to hear so. */
const FILLED_MS = 1000;
const WHOLE_HISTORY_MS = 60_000;

/** The calendar's names are others' words, and stand above the chart when a release is near. */
const LONGEST_HEADLINE = 120;

type Bridge = Pick<BridgeServer, "request" | "isConnected" | "infoOf" | "brokerUp" | "drop">;

/** What one connection has told. The next one may be another terminal, and starts with none of it. */
interface Learnt {
  connectedAt: Date | undefined;
  history: DealHistory;
  primed?: { at: number; snapshot: EaSnapshot };
  identity?: Pick<EaLimits, "ownership" | "magic">;
  /** As they were listed last. */
  positions?: Position[];
  orders?: PendingOrder[];
  /** What the connection before it has listed last, until this one lists anything. */
  before: { positions: Position[]; orders: PendingOrder[] };
  /** When positions were last listed, if only by the connection before it. */
  readAt: number;
  /** So long it may list nothing although it has something. */
  loadsUntil: number;
  /** Its last account record came from the broker. */
  hasBroker?: boolean;
  noSnapshotUntil: number;
  noQuotesManyUntil: number;
}

const NOTHING: Learnt["before"] = { positions: [], orders: [] };

/** Hears of each account record, with how many positions and pending orders were listed before it. */
type OnRead = (info: AccountInfo, positions: number, orders: number) => void;

/** Hears whether it is a netting account, once that is known. `hasShown`: by what has happened, since the expert doesn't tell. */
type OnKind = (netting: boolean, hasShown: boolean) => void;

/** One account, read and traded through the expert in its terminal. It outlives the expert's connections. */
export class Mt5BridgeBroker implements Broker {
  readonly #bridge: Bridge;
  readonly #account: string;
  readonly #onRead: OnRead | undefined;
  readonly #onKind: OnKind | undefined;
  readonly #raw: AccountReads = {
    getAccount: () => this.#readAccount(),
    getPositions: () => this.#readPositions(),
    getPendingOrders: () => this.#readOrders(),
    getSymbolInfo: (symbol) => this.#readSymbol(symbol),
    getHistory: (days) => this.getHistory(days),
  };
  readonly #tolerant = tolerantReads(this.#raw);
  readonly checked = checkedReads(this.#raw);
  readonly #nettingSigns = new NettingSigns();
  readonly #levels = new LevelsSeen<Position>();
  readonly #waited = new LevelsSeen<PendingOrder>();
  readonly #renumbered = new RenumberedPositions();
  /** As its expert has told last; not every one does. */
  #hedging: boolean | undefined;
  #toldNetting: boolean | undefined;
  #learnt: Learnt | undefined;
  /** Grows with every change that makes a snapshot outdated, also one that is still on its way. */
  #changes = 0;

  /** An empty account stands for the time before any is known: every request then fails as not connected. */
  constructor(bridge: Bridge, account: string, onRead?: OnRead, onKind?: OnKind) {
    this.#bridge = bridge;
    this.#account = account;
    this.#onRead = onRead;
    this.#onKind = onKind;
  }

  get ready(): boolean {
    return this.#bridge.isConnected(this.#account);
  }

  getAccount(): Promise<AccountInfo> {
    return this.#tolerant.getAccount();
  }

  getPositions(): Promise<Position[]> {
    return this.#tolerant.getPositions();
  }

  /** A new order of the program, from before its start. */
  opened(order: number): void {
    this.#nettingSigns.sent({ order });
  }

  /** What was known of the account before the program's start. */
  wasNetting(netting: boolean): void {
    this.#nettingSigns.isNetting = netting;
    this.#toldNetting = netting;
  }

  renumbered(first: number, now: number): void {
    this.#renumbered.note(first, now);
  }

  firstTicket(ticket: number): number {
    return this.#renumbered.firstTicket(ticket);
  }

  hadLevel(ticket: number, level: Level, waited = false): boolean {
    return (waited ? this.#waited : this.#levels).has(ticket, level);
  }

  listedWithin(ms: number): (Position | PendingOrder)[] {
    const time = steadyNow() - ms;
    const all = [...this.#waited.since(time), ...this.#levels.since(time)];
    return [...new Map(all.map((entry) => [entry.ticket, entry])).values()];
  }

  wasWaiting(ticket: number): boolean {
    return this.#waited.knows(ticket);
  }

  isLoading(): boolean {
    const { before, loadsUntil } = this.#line;
    return before.positions.length + before.orders.length > 0 && steadyNow() < loadsUntil;
  }

  getPendingOrders(): Promise<PendingOrder[]> {
    return this.#tolerant.getPendingOrders();
  }

  getSymbolInfo(symbol: string): Promise<SymbolInfo> {
    return this.#tolerant.getSymbolInfo(symbol);
  }

  async #readAccount(): Promise<AccountInfo> {
    const line = this.#line;
    const held = this.#snapshot()?.account;
    const told = held && typeof held === "object" ? held : await this.#record<AccountInfo>("account");
    const account = { broker_connected: this.#bridge.brokerUp(this.#account) ?? undefined, ...told };
    this.#checkLogin(account);
    if (typeof account.hedging === "boolean") this.#hedging = account.hedging;
    this.#tellKind();
    if (typeof account.currency === "string") learnUsdRate(this, account.currency);
    // A terminal that loses its broker still has what it knew; one that has just started without it may know nothing.
    const hadBroker = line.hasBroker;
    line.hasBroker = account.broker_connected !== false;
    if (!line.hasBroker && this.isLoading()) line.loadsUntil = steadyNow() + LOADS_MS;
    const { positions, orders } = line;
    if ((line.hasBroker || hadBroker) && positions !== undefined && orders !== undefined) {
      this.#onRead?.(account, positions.length, orders.length);
    }
    return account;
  }

  async #readPositions(): Promise<Position[]> {
    const line = this.#line;
    const listed = await this.#entries<Position>(this.#snapshot()?.positions, "positions");
    this.#nettingSigns.listed(listed);
    this.#tellKind();
    const positions = this.#levels.note(this.#renumbered.positionsAsOpened(listed), steadyNow());
    line.readAt = steadyNow();
    if (positions.length > 0) line.before = NOTHING;
    line.positions = this.isLoading() && line.before.positions.length > 0 ? await this.#onceLoaded(line) : positions;
    return line.positions;
  }

  /**
   * What a terminal that has just started doesn't list yet is open as it was right before it went away, unless its deals tell
   * that it has closed: whoever took it for closed might open it once more.
   */
  async #onceLoaded(line: Learnt): Promise<Position[]> {
    const lists = await Promise.all([this.#list("positions"), this.#list("orders")]);
    if (lists.flat().length > 0) {
      line.before = NOTHING;
      line.primed = undefined;
      return this.#readPositions();
    }
    const deals = await line.history.read(HISTORY_DAYS, false);
    const isOpen = ({ ticket }: Position) => !allClosed(deals.filter(({ position_id }) => position_id === ticket));
    const positions = line.before.positions.filter(isOpen);
    line.before = { ...line.before, positions };
    return positions;
  }

  async #readOrders(): Promise<PendingOrder[]> {
    const line = this.#line;
    const orders = await this.#entries<PendingOrder>(this.#snapshot()?.orders, "orders");
    this.#renumbered.tellApart(orders);
    if (orders.length > 0) line.before = NOTHING;
    this.#waited.note(orders, steadyNow());
    line.orders = this.isLoading() && line.before.orders.length > 0 ? await this.#unfilled(line) : orders;
    return line.orders;
  }

  /** The same for what waited: whoever closes a grid would leave it at the broker. No deal tells of one that was cancelled. */
  async #unfilled(line: Learnt): Promise<PendingOrder[]> {
    const deals = await line.history.read(HISTORY_DAYS, false);
    const filled = new Set(deals.map(({ position_id }) => position_id));
    return line.before.orders.filter(({ ticket }) => !filled.has(ticket));
  }

  async #entries<T>(held: T[] | undefined, cmd: string): Promise<T[]> {
    return Array.isArray(held) ? held : this.#list(cmd);
  }

  async #readSymbol(symbol: string): Promise<SymbolInfo> {
    const held = this.#snapshot()?.symbol;
    if (held?.symbol === symbol) return held;
    try {
      return await this.#record<SymbolInfo>("symbol_info", { symbol });
    } catch (error) {
      if (!refusedFor(error, "symbol_without_price")) throw error;
    }
    // The terminal has only now subscribed to the symbol; its first price is a moment away.
    await new Promise((resolve) => setTimeout(resolve, NO_TICKS_WAIT_MS));
    return this.#record("symbol_info", { symbol });
  }

  listSymbols(marketWatchOnly: boolean, filter?: string): Promise<SymbolListItem[]> {
    return this.#list("symbols", { market_watch: marketWatchOnly ? 1 : 0, filter: filter || undefined }, LIST_MS);
  }

  getCandles(symbol: string, timeframe: string, count: number, start = 0): Promise<BrokerCandle[]> {
    return this.#list("candles", { symbol, tf: timeframe, count, start: start > 0 ? start : undefined }, CANDLES_MS);
  }

  getTickBars(symbol: string, unit: "S" | "T", size: number, count: number): Promise<BrokerCandle[]> {
    return this.#list("candles", { symbol, tf: `${unit}${size}`, count }, LIST_MS);
  }

  getMt5Indicator(
    symbol: string,
    timeframe: string,
    name: string,
    params: readonly number[],
    count: number,
  ): Promise<IndicatorSeries> {
    const [p1 = 0, p2 = 0, p3 = 0] = params;
    return this.#record("indicator", { symbol, tf: timeframe, name, p1, p2, p3, count }, LIST_MS);
  }

  getHistory(days: number, includeBalanceOps = false): Promise<Deal[]> {
    return this.#line.history.read(days, includeBalanceOps);
  }

  /** Past the kept history, which a new deal has made out of date: to read that anew takes longer than an answer may. */
  async getFilled(ticket: number, isPatient = false): Promise<{ volume: number; result?: number } | undefined> {
    const recent = await this.#readDeals(1, false, isPatient ? CANDLES_MS : FILLED_MS);
    const deals = filledWith(recent, ticket);
    const volume = sum(deals, (deal) => deal.volume);
    if (!(volume > 0)) return undefined;
    const [{ position_id }] = deals;
    const ofPosition = this.#line.history.kept(position_id);
    const known = new Set(ofPosition.map((deal) => deal.ticket));
    ofPosition.push(...recent.filter((deal) => deal.position_id === position_id && !known.has(deal.ticket)));
    // Many brokers charge their commission on the entry.
    const isWhole = ofPosition.some(({ entry }) => entry === "IN");
    const nets = new Map(atOnce(closedTradeSteps(ofPosition)).map((trade) => [trade.ticket, trade.net]));
    const result = round(
      sum(deals, (deal) => nets.get(deal.ticket) ?? dealNet(deal)),
      2,
    );
    return { volume: round(volume, 8), ...(isWhole && { result }) };
  }

  async getCalendar({ from, to, currencies = [], minImportance }: CalendarQuery): Promise<CalendarEvent[]> {
    const params = {
      from: Math.floor(from),
      to: Math.floor(to),
      currencies: currencies.length > 0 ? currencies.join(",") : undefined,
      min_importance: minImportance,
    };
    const events = await this.#list<CalendarEvent>("calendar", params, CANDLES_MS);
    return events.map((one) => ({ ...one, event: oneLine(String(one.event ?? ""), LONGEST_HEADLINE) }));
  }

  async prime({ symbol, ticket, history }: PrimeTarget): Promise<void> {
    const line = this.#line;
    line.primed = undefined;
    const known = ticket && this.#renumbered.ticketNow(ticket);
    const params = { symbol, ticket: symbol ? undefined : known, history: history ? HISTORY_DAYS : undefined };
    // Each read by itself would take longer than one more snapshot.
    for (let tries = 0; tries < PRIME_TRIES; tries++) {
      const changes = this.#changes;
      const snapshot = await this.#askSnapshot(params);
      if (snapshot && changes === this.#changes) line.primed = { at: steadyNow(), snapshot };
      if (!snapshot || line.primed) return;
    }
  }

  async getQuotesMany(symbols: readonly string[], withChange: boolean): Promise<QuoteRow[] | null> {
    if (symbols.length === 0) return [];
    if (steadyNow() < this.#line.noQuotesManyUntil) return null;
    try {
      const rows = await this.#list<QuoteRow>("quotes_many", {
        symbols: symbols.join(","),
        change: withChange ? 1 : 0,
      });
      return rows.map((row) => (row.error ? { ...row, why: [reasonOf(row.error)] } : row));
    } catch (error) {
      if (!refusedFor(error, "command_unknown")) throw error;
      this.#line.noQuotesManyUntil = steadyNow() + UNKNOWN_RETRY_MS;
      return null;
    }
  }

  async isNetting(): Promise<boolean> {
    await this.getAccount();
    return this.knownNetting() === true;
  }

  knownNetting(): boolean | undefined {
    return this.#hedging === undefined ? this.#nettingSigns.isNetting : !this.#hedging;
  }

  #tellKind(): void {
    const netting = this.knownNetting();
    if (netting === undefined || netting === this.#toldNetting) return;
    this.#toldNetting = netting;
    this.#onKind?.(netting, this.#hedging === undefined);
  }

  async getTradeLimits(): Promise<EaLimits> {
    return this.#snapshot()?.limits ?? this.#record("limits");
  }

  /** What marks this program's entries; it can't change while the expert stays connected. */
  async getEaIdentity(): Promise<Pick<EaLimits, "ownership" | "magic">> {
    const line = this.#line;
    if (line.identity) return line.identity;
    const limits = await this.getTradeLimits();
    line.identity = { ownership: limits.ownership, magic: limits.magic };
    return limits;
  }

  async trade(request: TradeRequest, dryRun: boolean): Promise<TradeReply> {
    if (!dryRun) this.#forgetSnapshot();
    const asked = this.#renumbered.requestNow(request);
    const told = await this.#ask<TradeReply | undefined>("trade", { ...asked, dry: dryRun ? 1 : 0 }, TRADE_MS);
    const reply = this.#renumbered.replyAsOpened(told);
    // The expert said yes: an answer without details must not make a sent order look like a failed one.
    if (typeof reply !== "object" || reply === null) return {};
    if (!dryRun && request.action === "open") this.#nettingSigns.sent(reply);
    return reply;
  }

  async getAutoRules(): Promise<EaAutoRule[]> {
    return this.#renumbered.asOpened(await this.#list<EaAutoRule>("autos"));
  }

  listAlerts(): Promise<EaAlert[]> {
    return this.#list("alerts");
  }

  setAlert(kind: AlertKind, value: number, symbol?: string): Promise<EaAlert> {
    return this.#ask("alert_set", { kind, value, ...(symbol ? { symbol } : this.#whose()) });
  }

  /** The account that an expert is to watch something for, also once its terminal has logged in to another one. */
  #whose(): Pick<EaCondParams, "login" | "server"> {
    const { login, server = "" } = this.#bridge.infoOf(this.#account);
    // The expert compares the name, which has to arrive as it is.
    return { login, ...(sanitize(server) === server && { server }) };
  }

  deleteAlerts(which: number | "fired" | "all"): Promise<{ removed: number }> {
    return this.#ask("alert_del", { id: which });
  }

  closesTogether(): boolean {
    return this.#isAtLeast("1.21");
  }

  condSupported(): boolean {
    return this.#isAtLeast("1.24");
  }

  basketSupported(): boolean {
    return this.#isAtLeast("1.27");
  }

  listBaskets(): Promise<EaBasket[]> {
    return this.#list("baskets");
  }

  condAdd(params: EaCondParams): Promise<unknown> {
    return this.#ask("cond_add", { ...params, ...this.#whose() });
  }

  condList(): Promise<EaCondEntry[]> {
    return this.#list("cond_list");
  }

  condDel(id: number): Promise<EaCondTaken> {
    this.#forgetSnapshot();
    return takeConditional((cmd, params) => this.#ask(cmd, params), id);
  }

  condGuard(params: EaCondGuard): Promise<unknown> {
    return this.#ask("cond_guard", { ...params });
  }

  async #readDeals(days: number, balance: boolean, timeoutMs: number): Promise<Deal[]> {
    const deals = await this.#list<Deal>("history", { days, balance: balance ? 1 : 0 }, timeoutMs);
    this.#nettingSigns.read(deals);
    this.#tellKind();
    return deals;
  }

  #ask<T>(cmd: string, params?: BridgeParams, timeoutMs?: number): Promise<T> {
    return this.#bridge.request<T>(this.#account, cmd, params, timeoutMs);
  }

  async #list<T>(cmd: string, params?: BridgeParams, timeoutMs?: number): Promise<T[]> {
    const answer = await this.#ask<unknown>(cmd, params, timeoutMs);
    if (!Array.isArray(answer)) throw refuse("answer_incomplete", { command: cmd, missing: "list" });
    return answer;
  }

  async #record<T extends object>(cmd: string, params?: BridgeParams, timeoutMs?: number): Promise<T> {
    const answer = await this.#ask<T | null | undefined>(cmd, params, timeoutMs);
    if (typeof answer !== "object" || answer === null) {
      throw refuse("answer_incomplete", { command: cmd, missing: "record" });
    }
    return answer;
  }

  /**
   * The terminal may have logged in to another account since its expert greeted. Its figures are then not this
   * account's, and it must not get this account's orders.
   */
  #checkLogin(account: Partial<AccountInfo> | undefined): void {
    const { login } = this.#bridge.infoOf(this.#account);
    const now = account?.login;
    if (login === undefined || typeof now !== "number" || now === Number(login)) return;
    this.#bridge.drop(this.#account, `the terminal of ${this.#account} has logged in to ${now}`);
    throw new BridgeNotConnectedError(this.#account);
  }

  #isAtLeast(version: string): boolean {
    return eaVersionAtLeast(this.#bridge.infoOf(this.#account).ea, version);
  }

  /** What was learnt over the current connection. An answer is kept with the connection that it was asked of. */
  get #line(): Learnt {
    const { connectedAt } = this.#bridge.infoOf(this.#account);
    if (!this.#learnt || this.#learnt.connectedAt !== connectedAt) {
      const history = new DealHistory(
        () => this.#dealsStamp(),
        (days, balance) => this.#readDeals(days, balance, days === 0 ? WHOLE_HISTORY_MS : CANDLES_MS),
      );
      this.#learnt = { connectedAt, history, ...this.#leftBefore(), noSnapshotUntil: 0, noQuotesManyUntil: 0 };
    }
    return this.#learnt;
  }

  /** What a new connection goes by until its terminal lists anything. */
  #leftBefore(): Pick<Learnt, "before" | "readAt" | "loadsUntil"> {
    const now = steadyNow();
    if (!this.#learnt) return { before: NOTHING, readAt: now, loadsUntil: 0 };
    const { before, readAt, loadsUntil, positions = before.positions, orders = before.orders } = this.#learnt;
    const hasStarted = now - readAt >= RESTART_MS;
    return { before: { positions, orders }, readAt, loadsUntil: hasStarted ? now + LOADS_MS : loadsUntil };
  }

  /** The held snapshot while it is fresh. */
  #snapshot(): EaSnapshot | undefined {
    const { primed } = this.#line;
    return primed && steadyNow() - primed.at <= PRIME_MS ? primed.snapshot : undefined;
  }

  #forgetSnapshot(): void {
    this.#line.primed = undefined;
    this.#changes += 1;
  }

  /** Nothing when it failed: a snapshot only saves time. */
  async #askSnapshot(params: BridgeParams): Promise<EaSnapshot | undefined> {
    if (steadyNow() < this.#line.noSnapshotUntil) return undefined;
    try {
      const snapshot = await this.#record<EaSnapshot>("snapshot", params);
      this.#checkLogin(snapshot.account);
      this.#hedging = snapshot.account?.hedging ?? this.#hedging;
      return snapshot;
    } catch (error) {
      if (refusedFor(error, "command_unknown")) this.#line.noSnapshotUntil = steadyNow() + UNKNOWN_RETRY_MS;
      return undefined;
    }
  }

  async #dealsStamp(): Promise<DealsStamp | undefined> {
    const held = this.#snapshot();
    const snapshot = held?.deals_stamp === undefined ? await this.#askSnapshot({ history: HISTORY_DAYS }) : held;
    const stamp = snapshot?.deals_stamp;
    const isUsable = snapshot && stamp !== undefined && stamp !== null && isSound("account", snapshot.account);
    return isUsable
      ? { stamp, now: snapshot.account.server_time, accountBalance: snapshot.account.balance }
      : undefined;
  }
}
