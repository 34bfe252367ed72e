/*
 * Passes broker operations on to the broker of the account that a given function picks at the
 * moment of the call. One instance can thus serve several accounts, as it keeps none of its own.
 * Operations go through `target`, which lets a failed pick through, while `ready`, `prime` and the
 * support questions go through `#reachable`, which turns the failure into nothing. Some optional
 * operations get a substitute answer here where a broker lacks them.
 */
import type { AlertKind, EaCondGuard, EaCondParams, TradeRequest } from "../bridge/records.ts";
import type { Broker, CalendarQuery, PrimeTarget } from "../broker/broker.ts";
import type { RoutedAccount } from "./context.ts";

/**
 * The broker of whichever account the current work is about. Where no account can be picked, an operation fails with
 * the reason; the questions that answer at once say no.
 */
export class RoutedBroker implements Broker {
  readonly kind = "mt5-ea-bridge";
  readonly #pick: () => RoutedAccount;

  constructor(pick: () => RoutedAccount) {
    this.#pick = pick;
  }

  target(): Broker {
    return this.#pick().broker;
  }

  get ready(): boolean {
    return this.#reachable()?.ready ?? false;
  }

  /**
   * Being async, this and the other operations turn an error thrown by the pick into a rejected
   * promise. The pick still runs before any await, within the caller's own context.
   */
  async getAccount() {
    return this.target().getAccount();
  }

  async getPositions() {
    return this.target().getPositions();
  }

  async getPendingOrders() {
    return this.target().getPendingOrders();
  }

  async getSymbolInfo(symbol: string) {
    return this.target().getSymbolInfo(symbol);
  }

  async listSymbols(marketWatchOnly: boolean, filter?: string) {
    return this.target().listSymbols(marketWatchOnly, filter);
  }

  async getCandles(symbol: string, timeframe: string, count: number, start?: number) {
    return this.target().getCandles(symbol, timeframe, count, start);
  }

  async getTickBars(symbol: string, unit: "S" | "T", size: number, count: number) {
    return this.target().getTickBars(symbol, unit, size, count);
  }

  async getMt5Indicator(symbol: string, timeframe: string, name: string, params: readonly number[], count: number) {
    return this.target().getMt5Indicator(symbol, timeframe, name, params, count);
  }

  async getHistory(days: number, includeBalanceOps?: boolean) {
    return this.target().getHistory(days, includeBalanceOps);
  }

  async getCalendar(query: CalendarQuery) {
    return this.target().getCalendar(query);
  }

  /**
   * Does nothing without an account or where the broker has no `prime`, but a failure of the
   * broker's own `prime` still rejects.
   */
  async prime(target: PrimeTarget) {
    await this.#reachable()?.prime?.(target);
  }

  /**
   * Answers null where the broker has no such operation; a missing account still rejects.
   */
  async getQuotesMany(symbols: readonly string[], withChange: boolean) {
    return (await this.target().getQuotesMany?.(symbols, withChange)) ?? null;
  }

  async getTradeLimits() {
    return this.target().getTradeLimits();
  }

  /**
   * Picks once, so that the check and the call concern the same broker. Its trade limits serve
   * where it has no operation for the identity.
   */
  async getEaIdentity() {
    const broker = this.target();
    return broker.getEaIdentity ? broker.getEaIdentity() : broker.getTradeLimits();
  }

  async trade(request: TradeRequest, dryRun: boolean) {
    return this.target().trade(request, dryRun);
  }

  async getAutoRules() {
    return this.target().getAutoRules();
  }

  async listAlerts() {
    return this.target().listAlerts();
  }

  async setAlert(kind: AlertKind, value: number, symbol?: string) {
    return this.target().setAlert(kind, value, symbol);
  }

  async deleteAlerts(which: number | "fired" | "all") {
    return this.target().deleteAlerts(which);
  }

  condSupported(): boolean {
    return this.#reachable()?.condSupported() ?? false;
  }

  basketSupported(): boolean {
    return this.#reachable()?.basketSupported?.() ?? false;
  }

  async listBaskets() {
    return (await this.target().listBaskets?.()) ?? [];
  }

  async condAdd(params: EaCondParams) {
    return this.target().condAdd(params);
  }

  async condList() {
    return this.target().condList();
  }

  async condDel(id: number) {
    return this.target().condDel(id);
  }

  async condGuard(params: EaCondGuard) {
    return this.target().condGuard(params);
  }

  /**
   * Catches whatever the pick throws, so the reason is lost here and shows only once an operation
   * is tried.
   */
  #reachable(): Broker | undefined {
    try {
      return this.target();
    } catch {
      return undefined;
    }
  }
}

/** The account's own broker; what is kept for each account is kept under it. */
export function unwrapBroker(broker: Broker): Broker {
  // A router without an account at hand throws here; any other broker comes back as it is, with no
  // pick needed.
  return broker instanceof RoutedBroker ? broker.target() : broker;
}
