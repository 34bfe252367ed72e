import type { ChangedLevels } from "../../shared/changed-levels.ts";
import type { BundleStep } from "../../shared/orders.ts";
import type { Reason } from "../../shared/refusals/wording.ts";

/**
 * What the terminal's expert answers and pushes. Times are epoch seconds of the broker's server clock, money is in
 * the account's currency, distances in points count the symbol's `point`. The expert may send more fields than these;
 * they are passed on to the callers.
 */

export interface AccountInfo {
  login: number;
  name: string;
  server: string;
  company: string;
  /** The deposit currency, "USC" on cent accounts. */
  currency: string;
  leverage: number;
  balance: number;
  equity: number;
  /** Floating result of the open positions. */
  profit: number;
  margin: number;
  free_margin: number;
  /** Percent; 0 while no margin is used. */
  margin_level: number;
  margin_call_level?: number;
  stop_out_level?: number;
  /** "money" when the two levels are in account currency, any other value for percent. */
  stop_out_mode?: string;
  trade_mode?: "real" | "demo" | "contest";
  trade_allowed: boolean;
  server_time: number;
  /** False while the terminal has lost its broker. Older experts leave it out: the bridge knows it by then. */
  broker_connected?: boolean;
  /** False on a netting account, where all orders of a symbol change its one position. Not every expert tells it. */
  hedging?: boolean;
}

export type Side = "BUY" | "SELL";

export interface Position {
  ticket: number;
  /** Where its terminal lists it under another one by now. */
  mt5_ticket?: number;
  symbol: string;
  type: Side;
  volume: number;
  price_open: number;
  price_current: number;
  /** 0 means none, as for `tp`. */
  sl: number;
  tp: number;
  profit: number;
  swap: number;
  magic: number;
  comment: string;
  time: number;
  /** Opened by this program; absent from older experts, which are judged by `magic`. */
  own?: boolean;
}

export type PendingType = "BUY_LIMIT" | "SELL_LIMIT" | "BUY_STOP" | "SELL_STOP" | "BUY_STOP_LIMIT" | "SELL_STOP_LIMIT";

export interface PendingOrder {
  ticket: number;
  symbol: string;
  type: PendingType;
  volume: number;
  /** The order's price; the trigger of a stop-limit order. */
  price_open: number;
  sl: number;
  tp: number;
  magic: number;
  comment: string;
  time_setup: number;
  /** 0 means good till cancelled. */
  time_expiration: number;
  own?: boolean;
}

export interface SymbolInfo {
  symbol: string;
  bid: number;
  ask: number;
  spread: number;
  digits: number;
  point: number;
  tick_size: number;
  /** Money of one tick for one lot, in the account's currency. */
  tick_value: number;
  volume_min: number;
  volume_max: number;
  volume_step: number;
  contract_size: number;
  currency_base: string;
  currency_profit: string;
  swap_long?: number;
  swap_short?: number;
  /** Least distance of stops from the price, in points. */
  stops_level: number;
  trade_allowed: boolean;
}

export interface SymbolListItem {
  symbol: string;
  description: string;
  path: string;
  in_market_watch: boolean;
  trade_allowed: boolean;
}

/** Oldest first; the newest one may still be forming. */
export interface BrokerCandle {
  time: number;
  open: number;
  high: number;
  low: number;
  close: number;
  tick_volume: number;
  spread: number;
}

export interface IndicatorSeries {
  time: number[];
  /** One list for each buffer, aligned with `time`. */
  buffers: (number | null)[][];
}

export interface Deal {
  ticket: number;
  /** The order that it filled. Not every expert tells it. */
  order?: number;
  position_id: number;
  symbol: string;
  /** "BUY", "SELL", a charge or credit word; any other type is a deposit or withdrawal. */
  type: string;
  entry: "IN" | "OUT" | "INOUT" | "OUT_BY";
  volume: number;
  price: number;
  profit: number;
  swap: number;
  commission: number;
  fee?: number;
  magic: number;
  comment: string;
  time: number;
  /** Of an entry that this program opened; absent from older experts. */
  own?: boolean;
  /** What made it, as its event tells: "EXPERT", "CLIENT", "SL" and others. Not every expert tells it here. */
  reason?: string;
}

export interface CalendarEvent {
  id: number;
  time: number;
  currency: string;
  event: string;
  importance: "low" | "moderate" | "high";
  actual: number | null;
  forecast: number | null;
  previous: number | null;
}

export interface QuoteRow {
  symbol: string;
  bid?: number;
  ask?: number;
  spread?: number;
  digits?: number;
  prev_close?: number;
  error?: string;
  /** The reasons behind `error`. */
  why?: readonly Reason[];
}

export interface EaLimits {
  allow_trading: boolean;
  can_trade_now: boolean;
  /** What keeps trading from happening now; empty when nothing does. */
  blocked_by: string;
  /** 0 means no limit of the expert's own, as for `max_entries`. */
  max_lot: number;
  max_entries: number;
  /** "ticket" when the expert itself marks the entries that this program opened. */
  ownership?: string;
  magic: number;
}

export interface EaSnapshot {
  account: AccountInfo;
  positions: Position[];
  orders: PendingOrder[];
  limits: EaLimits;
  symbol?: SymbolInfo;
  /** Changes whenever the deals of the asked days change; only ever compared for equality. */
  deals_stamp?: string | number;
}

export type AlertKind = "price_above" | "price_below" | "margin_level_below" | "floating_below" | "equity_below";

export interface EaAlert {
  id: number;
  kind: AlertKind;
  symbol: string;
  threshold: number;
  current: number;
  state: "active" | "fired";
  changed: number;
}

/** A break-even and trailing rule that the expert keeps on a position. Distances are in price units; 0 is off. */
export interface EaAutoRule {
  ticket: number;
  symbol: string;
  be_trigger: number;
  be_offset: number;
  trail: number;
}

/** A grid whose profit target the expert watches. */
export interface EaBasket {
  id: number;
  target: number;
}

export interface TradeCheck {
  margin: number;
  margin_free: number;
  margin_level: number;
  comment: string;
}

export interface TradeReply {
  order?: number;
  deal?: number;
  /** In the place of `deal`, those of a close that went out in parts. Not the expert's. */
  deals?: readonly number[];
  fill_price?: number;
  /** Lots that were filled by the time of the answer. Not the expert's: it is read from the deals. */
  filled_volume?: number;
  /** What the close of a position has brought, with swap and all charges, also those of its entry. Read from the deals as well. */
  realized_result?: number;
  /** Lots of that position that are still open. */
  left_open?: number;
  /** Of requests that went out as one. Not the expert's either. */
  steps?: BundleStep[];
  /** What its user must know of what was carried out, with its reasons. Not the expert's either. */
  warning?: string;
  why?: readonly Reason[];
  /** What was changed of an entry; from the request, not from the expert. */
  changed?: ChangedLevels;
  comment?: string;
  /** The expert's validation of the request. */
  check?: TradeCheck;
  [field: string]: unknown;
}

export interface EaEvent {
  event: string;
  time?: number;
  [field: string]: unknown;
}

/** Sides and kinds of a new order. */
export type OrderType = "market" | "limit" | "stop" | "stop_limit";

export interface ForeignEntry {
  /** 1 when the entry was not opened by this program. */
  foreign?: 1;
}

/** The parameters of the expert's command "trade"; a field without a value is not sent. */
export type TradeRequest =
  | {
      action: "open";
      symbol: string;
      side: Side;
      type: OrderType;
      volume: number;
      price?: number;
      stoplimit?: number;
      expiration?: number;
      sl?: number;
      tp?: number;
      comment: string;
      deviation: number;
      magic?: number;
    }
  | ({ action: "close"; ticket: number; volume?: number; deviation: number } & ForeignEntry)
  | ({ action: "close_many"; tickets: string; only_profit?: 1; deviation: number } & ForeignEntry)
  | ({ action: "modify"; ticket: number; sl?: number; tp?: number } & ForeignEntry)
  | ({ action: "modify_order"; ticket: number; price?: number; sl?: number; tp?: number } & ForeignEntry)
  | ({ action: "auto"; ticket: number; be_trigger: number; be_offset: number; trail: number } & ForeignEntry)
  | ({ action: "cancel"; ticket: number } & ForeignEntry)
  | { action: "basket"; id: number; target: number; tickets: string };

export type OpenRequest = Extract<TradeRequest, { action: "open" }>;

/** The limits that the expert applies to a conditional order at the moment it comes true; 0 means no limit. */
export interface EaCondGuard {
  dry: 0 | 1;
  paused: 0 | 1;
  tsend: 0 | 1;
  max_lot: number;
  max_entries: number;
  /**
   * Account currency; -1 when the limit is set but can't be converted: the expert then refuses. Lower than its user's limit
   * by what the orders that it keeps may still lose.
   */
  day_loss: number;
  /** Account currency; also what the day has left for one order, where that is less than its user's limit. */
  risk_trade: number;
  spread: number;
  /** Minutes of the day in UTC+7. While this program is open, they begin later once the orders of the hour are used up. */
  h_from: number;
  h_to: number;
  news: number;
}

/** A conditional order as the expert takes it; `after` and `due` bound when it may come true. */
export interface EaCondParams {
  id: number;
  cond: string;
  level: number;
  tf?: string;
  after: number;
  due: number;
  by: string;
  symbol: string;
  side: Side;
  type: OrderType;
  volume: number;
  comment: string;
  deviation: number;
  price?: number;
  sl?: number;
  tp?: number;
  magic?: number;
  /** The account that it is for. It is named whenever the order is given to an expert. */
  login?: string;
  server?: string;
}

export interface EaCondEntry {
  id: number;
  symbol: string;
  level: number;
  status: "pending" | "sent" | "dry_run" | "failed" | "expired";
  result: string;
}

/** How an order stood as it was taken out of its expert; without a status, the expert had none of this id. */
export type EaCondTaken = Pick<EaCondEntry, "status" | "result"> | { status?: undefined };
