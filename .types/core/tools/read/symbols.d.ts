export declare const symbolReads: (
  | import("../tool.ts").Tool<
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
  | import("../tool.ts").Tool<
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
)[];
