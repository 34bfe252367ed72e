import type { ExecutionMode } from "../../shared/status.ts";
import type { Side } from "../bridge/records.ts";
import type { ConfirmResult, TradeGuard } from "./guard.ts";
import { type QuickCheck } from "./previews/new-order.ts";
/** How long the check of a quick order covers the next clicks. */
export declare const QUICK_BURST_MS = 1500;
/** A market order without stop loss and take profit. */
export interface QuickOrder {
  symbol: string;
  side: Side;
  volume: number;
  comment?: string;
}
/** The last quick order that was sent: the clicks that follow within a moment go by its check. */
export interface QuickBurst {
  at: number;
  account: string | undefined;
  symbol: string;
  check: QuickCheck;
}
/** Checks and sends in one call. */
export declare function quickOpen(guard: TradeGuard, quick: QuickOrder): Promise<ConfirmResult>;
type CloseAllResult =
  | (ConfirmResult & {
      order: string;
      positions: number;
      estimated_result: number;
    })
  | {
      mode: ExecutionMode;
      executed: false;
      positions: 0;
      note: string;
    };
/** Closes everything that may be managed, in one call. */
export declare function closeAll(guard: TradeGuard, onlyProfit: boolean): Promise<CloseAllResult>;
