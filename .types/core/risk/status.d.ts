/*
 * Two asynchronous snapshots of one guard: the first puts the configured limits beside the
 * expert's, the second sets limits against what is used now. Each result holds plain figures from
 * the time of the call, so ask again after an order.
 */
import type { RiskLimits } from "../../shared/risk.ts";
import type { AiPause, ExecutionMode } from "../../shared/status.ts";
import type { EaLimits } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
import { type OrderMagic } from "./magic.ts";
export interface GuardStatus {
  mode: ExecutionMode;
  mode_note: string;
  server_limits: RiskLimits & {
    magic: number;
    /**
     * Only the mode: the number of a "static" magic is not part of it.
     */
    order_magic: OrderMagic["mode"];
  };
  /**
   * Check for `error` before reading a limit: an error text can take the limits' place.
   */
  ea_limits:
    | EaLimits
    | {
        error: string;
      };
  ea_limits_note: string;
  assistant_entries_now: number;
  assistant_entries_left: number;
}
export declare function guardStatus(guard: TradeGuard): Promise<GuardStatus>;
/** How much room the limits leave right now. The limits and the day's figures are in USD. */
export interface RiskBudget {
  mode: ExecutionMode;
  ai_paused: AiPause | false;
  can_open_now: boolean;
  blockers: string[];
  entries: {
    open: number;
    max: number;
    left: number;
  };
  max_lot_per_order: number;
  max_risk_per_trade_usd: number | null;
  daily_loss: {
    limit_usd: number | null;
    result_today_usd: number | null;
    closed_usd: number | null;
    floating_usd: number | null;
    /**
     * Test for null before comparing: in JavaScript `null <= 0` is true, which would read as
     * nothing left.
     */
    left_usd: number | null;
  };
  orders_per_hour: {
    sent_last_hour: number;
    max: number | null;
    left: number | null;
  };
  trading_hours_wib: string | null;
  news_block_minutes: number | null;
  inside_trading_hours: boolean;
  /**
   * Amounts here are in `currency`, so they compare with the USD figures above only after
   * conversion.
   */
  account: {
    currency: string;
    balance: number;
    equity: number;
    margin_free: number;
    margin_level: number;
  };
  note: string;
}
export declare function riskBudget(guard: TradeGuard): Promise<RiskBudget>;
