export declare const accountReads: (
  | import("../tool.ts").Tool<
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
  | import("../tool.ts").Tool<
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
          type: import("../../bridge/records.ts").PendingType;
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
  | import("../tool.ts").Tool<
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
          type: import("../../bridge/records.ts").Side;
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
)[];
