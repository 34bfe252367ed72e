/** All but the newest candle, which may still be forming. If there is only one, it stays. */
export const closedCandles = <C>(candles: readonly C[]): readonly C[] =>
  candles.length > 1 ? candles.slice(0, -1) : candles;

/** The fewest closed candles from which a regime or a rating is read. */
export const MIN_BARS = 60;
