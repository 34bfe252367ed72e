export declare const previewTools: (
  | import("../tool.ts").Tool<
      "get_trade_limits",
      "reads",
      "all",
      {
        account?: string | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        mode_note: string;
        server_limits: {
          max_lot_per_order: number;
          max_assistant_entries: number;
          allowed_symbols: string[];
          manage_foreign_positions: boolean;
          max_daily_loss_usd: number | null;
          max_risk_per_trade_usd: number | null;
          max_spread_points: number | null;
          trading_hours_wib: string | null;
          news_block_minutes: number | null;
          max_orders_per_hour: number | null;
          confirm_ttl_seconds: number;
          max_deviation_points: number;
          magic: number;
          order_magic: import("../../risk/magic.ts").OrderMagic["mode"];
        };
        ea_limits:
          | import("../../bridge/records.ts").EaLimits
          | {
              error: string;
            };
        ea_limits_note: string;
        assistant_entries_now: number;
        assistant_entries_left: number;
      }
    >
  | import("../tool.ts").Tool<
      "list_auto_stops",
      "reads",
      "all",
      {
        account?: string | undefined;
      },
      unknown
    >
  | import("../tool.ts").Tool<
      "preview_auto_stop",
      "previews",
      "one",
      {
        account?: string | undefined;
        ticket: number;
        be_trigger?: number | undefined;
        be_offset?: number | undefined;
        trail?: number | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        opened_at: number;
        price_now: number;
        break_even:
          | "off"
          | {
              when_price_reaches: number;
              stop_moves_to: number;
            };
        trailing:
          | "off"
          | {
              starts_when_price_reaches: number;
              stop_follows_at_distance: number;
            };
        note: string;
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
      }
    >
  | import("../tool.ts").Tool<
      "preview_cancel_order",
      "previews",
      "one",
      {
        account?: string | undefined;
        ticket: number;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
      }
    >
  | import("../tool.ts").Tool<
      "preview_close_position",
      "previews",
      "one",
      {
        account?: string | undefined;
        ticket: number;
        volume?: number | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        opened_at: number;
        price_now: number;
        estimated_result: number;
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
      }
    >
  | import("../tool.ts").Tool<
      "preview_close_positions",
      "previews",
      "one",
      {
        account?: string | undefined;
        tickets: number[];
        only_profit?: boolean | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
        order: string;
        positions: number;
        left_out: number;
        estimated_result: number;
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
      }
    >
  | import("../tool.ts").Tool<
      "preview_modify_order",
      "previews",
      "one",
      {
        account?: string | undefined;
        ticket: number;
        price?: number | undefined;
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
        price: {
          from: number;
          to: number;
        };
        sl: {
          from: number;
          to: number;
        };
        tp: {
          from: number;
          to: number;
        };
        bid: number;
        ask: number;
        result_at_sl: number | null;
        result_at_tp: number | null;
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
      }
    >
  | import("../tool.ts").Tool<
      "preview_modify_position",
      "previews",
      "one",
      {
        account?: string | undefined;
        ticket: number;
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
        sl: {
          from: number;
          to: number;
        };
        tp: {
          from: number;
          to: number;
        };
        price_now: number;
        result_at_sl: number | null;
        result_at_tp: number | null;
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
      }
    >
  | import("../tool.ts").Tool<
      "preview_order",
      "previews",
      "one",
      {
        account?: string | undefined;
        symbol: string;
        side: "BUY" | "SELL";
        type?: "limit" | "market" | "stop" | "stop_limit" | undefined;
        volume?: number | undefined;
        price?: number | undefined;
        limit_price?: number | undefined;
        expires_in_minutes?: number | undefined;
        sl?: number | undefined;
        tp?: number | undefined;
        comment?: string | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        account?: string;
        account_label?: string;
        confirm_token: string;
        expires_in_s: number;
        next: string;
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
        broker_check:
          | "ok"
          | "skipped"
          | {
              margin: number;
              margin_free: number;
              margin_level: number;
              comment: string;
            };
        entry_price: number;
        bid: number;
        ask: number;
        sl: number | null;
        tp: number | null;
        spread_cost: number;
        loss_if_sl: number | null;
        profit_if_tp: number | null;
        value_per_1_price_move: number;
      }
    >
)[];
