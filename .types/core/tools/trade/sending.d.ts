export declare const sendingTools: (
  | import("../tool.ts").Tool<
      "close_all_now",
      "sends",
      "one",
      {
        account?: string | undefined;
        only_profit?: boolean | undefined;
      },
      | {
          mode: import("../../../shared/status.ts").ExecutionMode;
          executed: false;
          positions: 0;
          note: string;
        }
      | {
          mode: import("../../../shared/status.ts").ExecutionMode;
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
  | import("../tool.ts").Tool<
      "confirm_trade",
      "sends",
      "none",
      {
        confirm_token: string;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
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
  | import("../tool.ts").Tool<
      "get_risk_budget",
      "reads",
      "one",
      {
        account?: string | undefined;
      },
      {
        mode: import("../../../shared/status.ts").ExecutionMode;
        ai_paused: import("../../../shared/status.ts").AiPause | false;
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
  | import("../tool.ts").Tool<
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
        mode: import("../../../shared/status.ts").ExecutionMode;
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
)[];
