/** Tools whose one confirmation sends many requests. */
export declare const bundleTools: (
  | import("../tool.ts").Tool<
      "list_grids",
      "reads",
      "one",
      {
        account?: string | undefined;
      },
      {
        grid_id: number;
        symbol: string;
        side: import("../../bridge/records.ts").Side;
        filled: number;
        waiting: number;
        volume_filled: number;
        average_open: number | null;
        floating: number;
        basket_profit: number | null;
        positions: {
          ticket: number;
          volume: number;
          price_open: number;
          sl: number;
          tp: number;
          time: never;
          kind: "position";
          type: import("../../bridge/records.ts").Side;
          profit: number;
        }[];
        orders: {
          ticket: number;
          volume: number;
          price_open: number;
          sl: number;
          tp: number;
          time: never;
          kind: "order";
          type: import("../../bridge/records.ts").PendingOrder["type"];
        }[];
        started: string;
      }[]
    >
  | import("../tool.ts").Tool<
      "preview_bulk_action",
      "previews",
      "one",
      {
        account?: string | undefined;
        action: "cancel_pending" | "clear_sl" | "clear_tp";
        symbol?: string | undefined;
        side?: "BUY" | "SELL" | undefined;
        order_types?:
          | ("BUY_LIMIT" | "BUY_STOP" | "BUY_STOP_LIMIT" | "SELL_LIMIT" | "SELL_STOP" | "SELL_STOP_LIMIT")[]
          | undefined;
        include?: "all" | "orders" | "positions" | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        bulk_action: "cancel_pending" | "clear_sl" | "clear_tp";
        scope: {
          symbol: string | null;
          side: import("../../bridge/records.ts").Side | null;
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
      }
    >
  | import("../tool.ts").Tool<
      "preview_grid",
      "previews",
      "one",
      {
        account?: string | undefined;
        symbol: string;
        side: "BUY" | "SELL";
        kind: "limit" | "stop";
        orders: number;
        step: number;
        first_price?: number | undefined;
        volume?: number | undefined;
        lot_mode?: "add" | "multiply" | "same" | undefined;
        lot_add?: number | undefined;
        lot_multiplier?: number | undefined;
        sl_mode?: "distance" | "none" | "price" | undefined;
        sl?: number | undefined;
        tp_mode?: "basket" | "distance" | "none" | "price" | undefined;
        tp?: number | undefined;
        basket_profit?: number | undefined;
        expires_in_minutes?: number | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        grid_id: number;
        comment: string;
        side: import("../../bridge/records.ts").Side;
        kind: "limit" | "stop";
        step: number;
        legs: {
          n: number;
          type: "market" | ("limit" | "stop");
          price: number;
          volume: number;
          sl?: number;
          tp?: number;
          entry_price: number;
          loss_if_sl: number | null;
          profit_if_tp: number | null;
        }[];
        bid: number;
        ask: number;
        total_volume: number;
        average_price: number;
        loss_if_all_sl: number | null;
        profit_if_all_tp: number | null;
        basket_profit: number | null;
        margin: number;
        currency: string;
        entries_after: string;
        warnings: string[];
      }
    >
  | import("../tool.ts").Tool<
      "preview_grid_action",
      "previews",
      "one",
      {
        account?: string | undefined;
        grid_id: number;
        action: "cancel" | "close" | "close_all" | "modify";
        sl?: number | undefined;
        tp?: number | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        grid_id: number;
        grid_action: import("../../risk/bundles/grid-groups.ts").GridAction;
        positions: number;
        orders: number;
        new_sl?: number | null | undefined;
        new_tp?: number | null | undefined;
        estimated_result?: number | undefined;
        steps: string[];
      }
    >
)[];
