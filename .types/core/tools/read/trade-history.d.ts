export declare const tradeHistoryTools: import("../tool.ts").Tool<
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
>[];
