import type { PendingOrder, Side } from "../../bridge/records.ts";
import type { TradeGuard } from "../guard.ts";
export interface BulkActionRequest {
  action: "clear_sl" | "clear_tp" | "cancel_pending";
  /** Omitted or blank: every symbol. */
  symbol?: string;
  side?: Side;
  /** For cancel_pending; omitted: every kind. */
  order_types?: readonly PendingOrder["type"][];
  /** For clear_sl and clear_tp. */
  include?: "positions" | "orders" | "all";
}
/** One action on many entries. What the limits refuse is left out with its reason; the others still go. */
export declare function previewBulkAction(
  guard: TradeGuard,
  request: BulkActionRequest,
): Promise<
  import("../../../shared/orders.ts").TradePreview<{
    order: string;
    bulk_action: "cancel_pending" | "clear_sl" | "clear_tp";
    scope: {
      symbol: string | null;
      side: Side | null;
      order_types?: readonly import("../../bridge/records.ts").PendingType[] | undefined;
    };
    positions: number;
    orders: number;
    new_sl?: number | undefined;
    new_tp?: number | undefined;
    left_out?: number | undefined;
    skipped?: string[] | undefined;
    warnings?: string[] | undefined;
    steps: string[];
  }>
>;
