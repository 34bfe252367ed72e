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
  IndicatorSeries,
  PendingOrder,
  Position,
  QuoteRow,
  SymbolInfo,
  SymbolListItem,
  TradeReply,
  TradeRequest,
} from "../bridge/records.ts";
import type { Level } from "./levels-seen.ts";

/** The most candles that an expert sends in one answer. */
export const CANDLE_PAGE = 1000;

export const ALERT_KINDS = [
  "price_above",
  "price_below",
  "margin_level_below",
  "floating_below",
  "equity_below",
] as const satisfies readonly AlertKind[];

export interface CalendarQuery {
  /** Epoch seconds of the broker's clock. */
  from: number;
  to: number;
  currencies?: readonly string[];
  minImportance?: CalendarEvent["importance"];
}

/** What the next reads will ask for, so that one snapshot can answer them. */
export interface PrimeTarget {
  symbol?: string;
  ticket?: number;
  history?: boolean;
}

/** What the risk checks read of an account. */
export type AccountReads = Pick<
  Broker,
  "getAccount" | "getPositions" | "getPendingOrders" | "getSymbolInfo" | "getHistory"
>;

/**
 * The one interface through which everything reads an MT5 account and sends it orders. It has a file apart from the
 * class, which knows sockets, because modules that the window shares name it too.
 */
export interface Broker {
  readonly ready: boolean;
  /** The same reads for decisions about a new order: they fail on an impossible figure, and name it. */
  readonly checked: AccountReads;
  getAccount(): Promise<AccountInfo>;
  getPositions(): Promise<Position[]>;
  /** The terminal lists the position that was opened as `first` under another ticket. Everywhere else it keeps the first. */
  renumbered(first: number, now: number): void;
  /** The ticket under which this program knows the position that the terminal lists, or has listed, under this one. */
  firstTicket(ticket: number): number;
  /** Whether this position, or order while it waited, was seen with a stop, or a target, since the program began. */
  hadLevel(ticket: number, level: Level, waited?: boolean): boolean;
  /** All that was listed within this time, as it was last. What has filled is a position. */
  listedWithin(ms: number): (Position | PendingOrder)[];
  /** Whether this order was listed as waiting since the program began. */
  wasWaiting(ticket: number): boolean;
  /**
   * Whether the terminal has just come back and lists nothing yet, although it had something before. What it had is answered as it
   * was then, unless a deal tells otherwise; an order may have been cancelled.
   */
  isLoading(): boolean;
  getPendingOrders(): Promise<PendingOrder[]>;
  getSymbolInfo(symbol: string): Promise<SymbolInfo>;
  listSymbols(marketWatchOnly: boolean, filter?: string): Promise<SymbolListItem[]>;
  getCandles(symbol: string, timeframe: string, count: number, start?: number): Promise<BrokerCandle[]>;
  getTickBars(symbol: string, unit: "S" | "T", size: number, count: number): Promise<BrokerCandle[]>;
  getMt5Indicator(
    symbol: string,
    timeframe: string,
    name: string,
    params: readonly number[],
    count: number,
  ): Promise<IndicatorSeries>;
  /** 0 days means the whole history. */
  getHistory(days: number, includeBalanceOps?: boolean): Promise<Deal[]>;
  /**
   * The lots that the order of this deal has filled so far, and what they have brought after all costs, also those of the
   * entry, if that is known; nothing while the terminal doesn't list the deal. Waits for a moment only, unless `isPatient`.
   */
  getFilled(deal: number, isPatient?: boolean): Promise<{ volume: number; result?: number } | undefined>;
  getCalendar(query: CalendarQuery): Promise<CalendarEvent[]>;
  /** Only makes the next reads faster; it never fails. */
  prime(target: PrimeTarget): Promise<void>;
  /** Null when the expert can't answer many quotes at once. */
  getQuotesMany(symbols: readonly string[], withChange: boolean): Promise<QuoteRow[] | null>;
  /** Whether every order of a symbol changes its one position, as far as the terminal has told. */
  isNetting(): Promise<boolean>;
  /** The same without a question to the terminal; nothing while neither it nor the deals have told. */
  knownNetting(): boolean | undefined;
  getTradeLimits(): Promise<EaLimits>;
  getEaIdentity(): Promise<Pick<EaLimits, "ownership" | "magic">>;
  trade(request: TradeRequest, dryRun: boolean): Promise<TradeReply>;
  getAutoRules(): Promise<EaAutoRule[]>;
  listAlerts(): Promise<EaAlert[]>;
  setAlert(kind: AlertKind, value: number, symbol?: string): Promise<EaAlert>;
  deleteAlerts(which: number | "fired" | "all"): Promise<{ removed: number }>;
  closesTogether(): boolean;
  condSupported(): boolean;
  basketSupported(): boolean;
  listBaskets(): Promise<EaBasket[]>;
  condAdd(params: EaCondParams): Promise<unknown>;
  condList(): Promise<EaCondEntry[]>;
  condDel(id: number): Promise<EaCondTaken>;
  condGuard(params: EaCondGuard): Promise<unknown>;
}
