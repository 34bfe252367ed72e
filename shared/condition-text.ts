import { type Phrase, t } from "./i18n/t.ts";
import { number } from "./refusals/wording.ts";

const CONDITIONS = {
  price_above: "{order} bila harga di atas {level}",
  price_below: "{order} bila harga di bawah {level}",
  close_above: "{order} bila candle {tf} menutup di atas {level}",
  close_below: "{order} bila candle {tf} menutup di bawah {level}",
} as const satisfies Record<string, Phrase>;

export interface Condition {
  type: keyof typeof CONDITIONS;
  level: number;
  /** Of the candles that have to close. */
  timeframe?: string;
}

export interface ConditionedOrder {
  side: string;
  type: "market" | "limit" | "stop";
  price?: number;
  volume: number;
}

/** "SELL STOP 0.01 XAUUSD @ 4795": one that then goes on waiting at the broker must not read as sent at the market. */
export function conditionedOrder({ side, type, price, volume }: ConditionedOrder, symbol: string): string {
  const order = `${number(volume)} ${symbol}`;
  return type === "market" || !price ? `${side} ${order}` : `${side} ${type.toUpperCase()} ${order} @ ${number(price)}`;
}

/** What a conditional order waits for, after the order in words. */
export const conditionText = (order: string, { type, level, timeframe = "" }: Condition): string =>
  t(CONDITIONS[type], { order, level: number(level), tf: timeframe });
