import type { OrderType, Side, SymbolInfo } from "../../bridge/records.ts";
import type { TradeGuard } from "../guard.ts";
import { type BrokerCheck } from "./prepared.ts";
export interface NewOrder {
  symbol: string;
  side: Side;
  type: OrderType;
  volume: number;
  /** Pending orders; the trigger of a stop-limit order. */
  price?: number;
  /** Stop-limit orders: the price of the limit order that the trigger places. */
  limit_price?: number;
  expires_in_minutes?: number;
  sl?: number;
  tp?: number;
  comment?: string;
}
/** What a full check of a quick order found; it also covers the orders that follow within a moment. */
export interface QuickCheck {
  info: SymbolInfo;
  /** Entries that were free. */
  free: number;
  /** The guard's `opens` when the check began. */
  opens: number;
}
/**
 * Checks a new order against every limit. A quick order leaves the expert's validation to the send, where the expert
 * validates anyway.
 */
export declare function prepareOpen(
  guard: TradeGuard,
  order: NewOrder,
  quick?: boolean,
): Promise<{
  request: {
    magic?: number;
    action: "open";
    symbol: string;
    side: Side;
    type: OrderType;
    volume: number;
    price?: number | undefined;
    stoplimit?: number | undefined;
    expiration?: number | undefined;
    sl?: number | undefined;
    tp?: number | undefined;
    comment: string;
    deviation: number;
  };
  symbol: string;
  figures: {
    order: string;
    trigger_price?: number | undefined;
    expires_at_server_time?: string | undefined;
    assistant_result_today: {
      realized: number;
      floating: number;
      currency: string;
    } | null;
    warnings: string[];
    entries_after: string;
    broker_check: BrokerCheck;
    entry_price: number;
    bid: number;
    ask: number;
    sl: number | null;
    tp: number | null;
    spread_cost: number;
    loss_if_sl: number | null;
    profit_if_tp: number | null;
    value_per_1_price_move: number;
  };
  check: QuickCheck;
}>;
export declare function openRequest(
  guard: TradeGuard,
  order: NewOrder,
  symbol: string,
  serverTime: number,
): {
  magic?: number;
  action: "open";
  symbol: string;
  side: Side;
  type: OrderType;
  volume: number;
  price?: number | undefined;
  stoplimit?: number | undefined;
  expiration?: number | undefined;
  sl?: number | undefined;
  tp?: number | undefined;
  comment: string;
  deviation: number;
};
