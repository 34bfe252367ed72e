import { recordOf } from "../../../shared/is-record.ts";

// Two averages bear the name ATR, so whoever answers one says which.

const WILDERS_ATR =
  "ATR here is Wilder's average over 14 candles; the chart's ATR study and MetaTrader's own (get_indicators, get_mt5_indicator) are simple averages. After quiet or wild hours the two can lie far apart.";

export const SIMPLE_ATR =
  "The simple average of the true range, as MetaTrader's own; get_market_regime, scan_symbols and find_entry_zones use Wilder's, which can lie far from it after quiet or wild hours.";

export const withAtrNote = (answer: unknown) => ({ ...recordOf(answer), atr_note: WILDERS_ATR });
