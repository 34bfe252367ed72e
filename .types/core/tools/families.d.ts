import type { AnyTool } from "./tool.ts";
/** Every tool that there is. Callers see them in this order. */
export declare const FAMILIES: readonly [
  import("./tool.ts").Tool<
    "bridge_status",
    "reads",
    "none",
    {
      [x: string]: never;
    },
    | {
        login?: string | undefined;
        server?: string | undefined;
        build?: string | undefined;
        ea?: string | undefined;
        connectedAt?: string | undefined;
        backend: string;
        ready: boolean;
        recent_events: {
          [x: string]: unknown;
          event: string;
          time?: number;
          received_at: string;
          account: string;
        }[];
        listening_on: string;
        connected: boolean;
        healthy: boolean;
        heartbeat_age_s: number | null;
        active_account: string | null;
        accounts_connected: number;
        max_accounts: number;
        accounts: {
          login?: string | undefined;
          server?: string | undefined;
          build?: string | undefined;
          ea?: string | undefined;
          connectedAt?: string | undefined;
          account: string;
          alias: string | null;
          healthy: boolean;
          broker_connected: boolean | null;
          heartbeat_age_s: number | null;
        }[];
      }
    | {
        build?: string | undefined;
        ea?: string | undefined;
        connectedAt?: string | undefined;
        backend: string;
        ready: boolean;
        recent_events: {
          [x: string]: unknown;
          event: string;
          time?: number;
          received_at: string;
          account: string;
        }[];
        round_trip_ms: number;
        server_time: string;
        login: number;
        server: string;
        listening_on: string;
        connected: boolean;
        healthy: boolean;
        heartbeat_age_s: number | null;
        active_account: string | null;
        accounts_connected: number;
        max_accounts: number;
        accounts: {
          login?: string | undefined;
          server?: string | undefined;
          build?: string | undefined;
          ea?: string | undefined;
          connectedAt?: string | undefined;
          account: string;
          alias: string | null;
          healthy: boolean;
          broker_connected: boolean | null;
          heartbeat_age_s: number | null;
        }[];
      }
  >[],
  (
    | import("./tool.ts").Tool<
        "get_account_summary",
        "reads",
        "all",
        {
          account?: string | undefined;
        },
        {
          login: number;
          name: string;
          server: string;
          company: string;
          currency: string;
          leverage: number;
          balance: number;
          equity: number;
          floating_profit: number;
          margin: number;
          free_margin: number;
          margin_level_pct: number;
          margin_call_level: number | null;
          stop_out_level: number | null;
          stop_out_mode: string | null;
          usd_per_unit: number | null;
          usd_rate_source: string | null;
          trade_allowed: boolean;
          broker_connected: boolean | null;
          open_positions: number;
          total_open_lots: number;
          pending_orders: number;
          server_time: string;
        }
      >
    | import("./tool.ts").Tool<
        "get_pending_orders",
        "reads",
        "all",
        {
          account?: string | undefined;
          symbol?: string | undefined;
        },
        {
          count: number;
          orders: {
            ticket: number;
            symbol: string;
            type: import("../bridge/records.ts").PendingType;
            volume: number;
            price_open: number;
            sl: number;
            tp: number;
            magic: number;
            comment: string;
            own?: boolean;
            time_setup: string;
            time_expiration: string;
          }[];
        }
      >
    | import("./tool.ts").Tool<
        "get_positions",
        "reads",
        "all",
        {
          account?: string | undefined;
          symbol?: string | undefined;
          min_profit?: number | undefined;
        },
        {
          summary: {
            open_positions: number;
            total_lots: number;
            floating_profit: number;
            per_symbol: {
              [x: string]: {
                buy_lots: number;
                sell_lots: number;
                net_lots: number;
                count: number;
                floating_profit: number;
              };
            };
          };
          positions: {
            ticket: number;
            symbol: string;
            type: import("../bridge/records.ts").Side;
            volume: number;
            price_open: number;
            price_current: number;
            sl: number;
            tp: number;
            magic: number;
            comment: string;
            own?: boolean;
            profit: number;
            swap: number;
            time: string;
          }[];
        }
      >
  )[],
  (
    | import("./tool.ts").Tool<
        "get_symbol_info",
        "reads",
        "one",
        {
          account?: string | undefined;
          symbol: string;
        },
        {
          symbol: string;
          bid: number;
          ask: number;
          spread: number;
          digits: number;
          point: number;
          tick_size: number;
          tick_value: number;
          volume_min: number;
          volume_max: number;
          volume_step: number;
          contract_size: number;
          currency_base: string;
          currency_profit: string;
          swap_long?: number;
          swap_short?: number;
          stops_level: number;
          trade_allowed: boolean;
        }
      >
    | import("./tool.ts").Tool<
        "list_symbols",
        "reads",
        "one",
        {
          account?: string | undefined;
          market_watch_only?: boolean | undefined;
          filter?: string | undefined;
          limit?: number | undefined;
        },
        {
          count: number;
          suffix_guess: string | null;
          symbols: {
            symbol: string;
            description: string;
            path: string;
            in_market_watch: boolean;
            trade_allowed: boolean;
          }[];
          truncated?: boolean | undefined;
          note?: string | undefined;
        }
      >
  )[],
  (
    | import("./tool.ts").Tool<
        "get_candles",
        "reads",
        "one",
        {
          account?: string | undefined;
          symbol: string;
          timeframe?:
            | "D1"
            | "H1"
            | "H12"
            | "H2"
            | "H3"
            | "H4"
            | "H6"
            | "H8"
            | "M1"
            | "M10"
            | "M12"
            | "M15"
            | "M2"
            | "M20"
            | "M3"
            | "M30"
            | "M4"
            | "M5"
            | "M6"
            | "MN1"
            | "W1"
            | undefined;
          count?: number | undefined;
          start?: number | undefined;
        },
        {
          symbol: string;
          timeframe:
            | "D1"
            | "H1"
            | "H12"
            | "H2"
            | "H3"
            | "H4"
            | "H6"
            | "H8"
            | "M1"
            | "M10"
            | "M12"
            | "M15"
            | "M2"
            | "M20"
            | "M3"
            | "M30"
            | "M4"
            | "M5"
            | "M6"
            | "MN1"
            | "W1";
          count: number;
          candles: {
            open: number;
            high: number;
            low: number;
            close: number;
            tick_volume: number;
            spread: number;
            time: string;
          }[];
        }
      >
    | import("./tool.ts").Tool<
        "get_mt5_indicator",
        "reads",
        "one",
        {
          account?: string | undefined;
          symbol: string;
          timeframe?:
            | "D1"
            | "H1"
            | "H12"
            | "H2"
            | "H3"
            | "H4"
            | "H6"
            | "H8"
            | "M1"
            | "M10"
            | "M12"
            | "M15"
            | "M2"
            | "M20"
            | "M3"
            | "M30"
            | "M4"
            | "M5"
            | "M6"
            | "MN1"
            | "W1"
            | undefined;
          name:
            | "ac"
            | "adxw"
            | "alligator"
            | "ao"
            | "atr"
            | "bb"
            | "bears"
            | "bulls"
            | "cci"
            | "dem"
            | "dema"
            | "ema"
            | "env"
            | "force"
            | "ichimoku"
            | "macd"
            | "mfi"
            | "mom"
            | "obv"
            | "osma"
            | "rsi"
            | "rvi"
            | "sar"
            | "sma"
            | "stddev"
            | "stoch"
            | "tema"
            | "wma"
            | "wpr";
          params?: number[] | undefined;
          count?: number | undefined;
        },
        {
          symbol: string;
          timeframe:
            | "D1"
            | "H1"
            | "H12"
            | "H2"
            | "H3"
            | "H4"
            | "H6"
            | "H8"
            | "M1"
            | "M10"
            | "M12"
            | "M15"
            | "M2"
            | "M20"
            | "M3"
            | "M30"
            | "M4"
            | "M5"
            | "M6"
            | "MN1"
            | "W1";
          name:
            | "ac"
            | "adxw"
            | "alligator"
            | "ao"
            | "atr"
            | "bb"
            | "bears"
            | "bulls"
            | "cci"
            | "dem"
            | "dema"
            | "ema"
            | "env"
            | "force"
            | "ichimoku"
            | "macd"
            | "mfi"
            | "mom"
            | "obv"
            | "osma"
            | "rsi"
            | "rvi"
            | "sar"
            | "sma"
            | "stddev"
            | "stoch"
            | "tema"
            | "wma"
            | "wpr";
          time: string[];
          buffers: (number | null)[][];
        }
      >
    | import("./tool.ts").Tool<
        "get_tick_bars",
        "reads",
        "one",
        {
          account?: string | undefined;
          symbol: string;
          unit: "S" | "T";
          size: number;
          count?: number | undefined;
        },
        {
          symbol: string;
          timeframe: string;
          count: number;
          candles: {
            open: number;
            high: number;
            low: number;
            close: number;
            tick_volume: number;
            spread: number;
            time: string;
          }[];
        }
      >
  )[],
  import("./tool.ts").Tool<
    "get_trade_history",
    "reads",
    "all",
    {
      account?: string | undefined;
      days?: number | undefined;
      symbol?: string | undefined;
      include_balance_ops?: boolean | undefined;
      include_opening?: boolean | undefined;
      limit?: number | undefined;
    },
    {
      truncated?: boolean | undefined;
      total?: number | undefined;
      note?: string | undefined;
      days: number;
      closed_trades: number;
      opening_total?: number | undefined;
      deals: {
        ticket: number;
        position_id: number;
        symbol: string;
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
        own?: boolean;
        time: string;
      }[];
      opening_deals?:
        | {
            ticket: number;
            position_id: number;
            symbol: string;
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
            own?: boolean;
            time: string;
          }[]
        | undefined;
      realized_profit: number;
      per_symbol: {
        [x: string]: {
          trades: number;
          wins: number;
          losses: number;
          profit: number;
        };
      };
    }
  >[],
  import("./tool.ts").Tool<
    "list_accounts",
    "reads",
    "none",
    {
      [x: string]: never;
    },
    {
      active: string | null;
      connected: number;
      max_accounts: number;
      mode: import("../../shared/status.ts").ExecutionMode;
      note: string;
      accounts: (
        | {
            account: string;
            alias: string | null;
            label: string;
            login: string;
            server: string;
            active: boolean;
            online: boolean;
            healthy: boolean;
            demo: boolean;
            mode: import("../../shared/status.ts").ExecutionMode;
            last_seen: string;
          }
        | {
            account: string;
            alias: string | null;
            label: string;
            login: string;
            server: string;
            active: boolean;
            online: boolean;
            healthy: boolean;
            demo: boolean;
            mode: import("../../shared/status.ts").ExecutionMode;
            last_seen: string;
            name: string;
            currency: string;
            leverage: number;
            balance: number;
            equity: number;
            floating_profit: number;
            margin_level_pct: number | null;
            open_positions: number;
            equity_usd: number | null;
            trading_allowed: boolean;
            can_trade_now: boolean;
            blocked_by: string | null;
          }
        | {
            account: string;
            alias: string | null;
            label: string;
            login: string;
            server: string;
            active: boolean;
            online: boolean;
            healthy: boolean;
            demo: boolean;
            mode: import("../../shared/status.ts").ExecutionMode;
            last_seen: string;
            error: string;
          }
        | {
            account: string;
            alias: string | null;
            label: string;
            login: string;
            server: string;
            active: boolean;
            online: boolean;
            healthy: boolean;
            demo: boolean;
            mode: import("../../shared/status.ts").ExecutionMode;
            last_seen: string;
            name: string;
            currency: string;
            leverage: number;
            balance: number;
            equity: number;
            floating_profit: number;
            margin_level_pct: number | null;
            open_positions: number;
            as_of: string;
          }
      )[];
    }
  >[],
  (
    | import("./tool.ts").Tool<
        "get_trade_limits",
        "reads",
        "all",
        {
          account?: string | undefined;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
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
            order_magic: import("../risk/magic.ts").OrderMagic["mode"];
          };
          ea_limits:
            | import("../bridge/records.ts").EaLimits
            | {
                error: string;
              };
          ea_limits_note: string;
          assistant_entries_now: number;
          assistant_entries_left: number;
        }
      >
    | import("./tool.ts").Tool<
        "list_auto_stops",
        "reads",
        "all",
        {
          account?: string | undefined;
        },
        unknown
      >
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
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
    | import("./tool.ts").Tool<
        "preview_cancel_order",
        "previews",
        "one",
        {
          account?: string | undefined;
          ticket: number;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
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
    | import("./tool.ts").Tool<
        "preview_close_position",
        "previews",
        "one",
        {
          account?: string | undefined;
          ticket: number;
          volume?: number | undefined;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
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
    | import("./tool.ts").Tool<
        "preview_close_positions",
        "previews",
        "one",
        {
          account?: string | undefined;
          tickets: number[];
          only_profit?: boolean | undefined;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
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
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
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
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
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
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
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
  )[],
  (
    | import("./tool.ts").Tool<
        "list_grids",
        "reads",
        "one",
        {
          account?: string | undefined;
        },
        {
          grid_id: number;
          symbol: string;
          side: import("../bridge/records.ts").Side;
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
            type: import("../bridge/records.ts").Side;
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
            type: import("../bridge/records.ts").PendingOrder["type"];
          }[];
          started: string;
        }[]
      >
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
          account?: string;
          account_label?: string;
          confirm_token: string;
          expires_in_s: number;
          next: string;
          order: string;
          bulk_action: "cancel_pending" | "clear_sl" | "clear_tp";
          scope: {
            symbol: string | null;
            side: import("../bridge/records.ts").Side | null;
            order_types?: readonly import("../bridge/records.ts").PendingType[] | undefined;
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
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
          account?: string;
          account_label?: string;
          confirm_token: string;
          expires_in_s: number;
          next: string;
          order: string;
          grid_id: number;
          comment: string;
          side: import("../bridge/records.ts").Side;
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
    | import("./tool.ts").Tool<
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
          mode: import("../../shared/status.ts").ExecutionMode;
          account?: string;
          account_label?: string;
          confirm_token: string;
          expires_in_s: number;
          next: string;
          order: string;
          grid_id: number;
          grid_action: import("../risk/bundles/grid-groups.ts").GridAction;
          positions: number;
          orders: number;
          new_sl?: number | null | undefined;
          new_tp?: number | null | undefined;
          estimated_result?: number | undefined;
          steps: string[];
        }
      >
  )[],
  (
    | import("./tool.ts").Tool<
        "close_all_now",
        "sends",
        "one",
        {
          account?: string | undefined;
          only_profit?: boolean | undefined;
        },
        | {
            mode: import("../../shared/status.ts").ExecutionMode;
            executed: false;
            positions: 0;
            note: string;
          }
        | {
            mode: import("../../shared/status.ts").ExecutionMode;
            executed: boolean;
            note?: string;
            audit_error?: string;
            result: {
              [x: string]: unknown;
              order?: number;
              deal?: number;
              fill_price?: number;
              comment?: string;
              check?:
                | {
                    margin: number;
                    margin_free: number;
                    margin_level: number;
                    comment: string;
                  }
                | undefined;
            };
            order: string;
            positions: number;
            estimated_result: number;
          }
      >
    | import("./tool.ts").Tool<
        "confirm_trade",
        "sends",
        "none",
        {
          confirm_token: string;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
          executed: boolean;
          note?: string;
          audit_error?: string;
          result: {
            [x: string]: unknown;
            order?: number;
            deal?: number;
            fill_price?: number;
            comment?: string;
            check?:
              | {
                  margin: number;
                  margin_free: number;
                  margin_level: number;
                  comment: string;
                }
              | undefined;
          };
        }
      >
    | import("./tool.ts").Tool<
        "get_risk_budget",
        "reads",
        "one",
        {
          account?: string | undefined;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
          ai_paused: import("../../shared/status.ts").AiPause | false;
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
          account: {
            currency: string;
            balance: number;
            equity: number;
            margin_free: number;
            margin_level: number;
          };
          note: string;
        }
      >
    | import("./tool.ts").Tool<
        "quick_order",
        "sends",
        "one",
        {
          account?: string | undefined;
          symbol: string;
          side: "BUY" | "SELL";
          volume?: number | undefined;
        },
        {
          mode: import("../../shared/status.ts").ExecutionMode;
          executed: boolean;
          note?: string;
          audit_error?: string;
          result: {
            [x: string]: unknown;
            order?: number;
            deal?: number;
            fill_price?: number;
            comment?: string;
            check?:
              | {
                  margin: number;
                  margin_free: number;
                  margin_level: number;
                  comment: string;
                }
              | undefined;
          };
        }
      >
  )[],
  (
    | import("./tool.ts").Tool<
        "pause_trading",
        "writes",
        "one",
        {
          account?: string | undefined;
          reason?: string | undefined;
        },
        {
          paused?: true | undefined;
          by?: "ai" | "user" | undefined;
          reason?: string | undefined;
          at?: string | undefined;
          note: string;
        }
      >
    | import("./tool.ts").Tool<
        "resume_trading",
        "writes",
        "one",
        {
          account?: string | undefined;
        },
        | {
            paused: boolean;
            note: string;
            was?: undefined;
          }
        | {
            note?: undefined;
            paused: boolean;
            was: {
              paused: true;
              by: "user" | "ai";
              reason: string;
              at: string;
            };
          }
      >
  )[],
  import("./tool.ts").Tool<
    "get_audit_log",
    "reads",
    "all",
    {
      account?: string | undefined;
      limit?: number | undefined;
    },
    {
      id: number;
      at: string;
      outcome: import("../store/audit.ts").AuditOutcome;
      token: string | null;
      action: string;
      symbol: string | null;
      request: unknown;
      detail: unknown;
      account: string | null;
      source: import("../accounts/context.ts").CallSource | null;
    }[]
  >[],
  (
    | import("./tool.ts").Tool<
        "add_journal_note",
        "writes",
        "one",
        {
          account?: string | undefined;
          note: string;
          ticket?: number | undefined;
          symbol?: string | undefined;
          tags?: string[] | undefined;
        },
        {
          id: number;
          at: string;
          ticket: number | null;
          symbol: string | null;
          tags: string[];
          note: string;
          account: string | null;
        }
      >
    | import("./tool.ts").Tool<
        "delete_journal_note",
        "writes",
        "one",
        {
          account?: string | undefined;
          id: number;
        },
        {
          removed: boolean;
        }
      >
    | import("./tool.ts").Tool<
        "get_events",
        "reads",
        "all",
        {
          account?: string | undefined;
          kind?: "alert" | "auto_sl" | "deal" | undefined;
          days?: number | undefined;
          limit?: number | undefined;
        },
        {
          stored_total: number;
          events: {
            id: number;
            received_at: string;
            kind: string;
            source: "push" | "history";
            data: {
              [x: string]: unknown;
            };
            account: string | null;
          }[];
        }
      >
    | import("./tool.ts").Tool<
        "get_journal",
        "reads",
        "all",
        {
          account?: string | undefined;
          days?: number | undefined;
          symbol?: string | undefined;
          ticket?: number | undefined;
          tag?: string | undefined;
          strategy_id?: number | undefined;
          limit?: number | undefined;
        },
        {
          id: number;
          at: string;
          ticket: number | null;
          symbol: string | null;
          tags: string[];
          note: string;
          account: string | null;
        }[]
      >
  )[],
];
export declare const TOOLS: readonly AnyTool[];
