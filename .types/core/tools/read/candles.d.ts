export declare const candleReads: (
  | import("../tool.ts").Tool<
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
  | import("../tool.ts").Tool<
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
  | import("../tool.ts").Tool<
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
)[];
