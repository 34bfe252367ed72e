import { conditionedOrder, conditionText } from "./condition-text.ts";

type Told = Readonly<Record<string, unknown>>;

/** "Grid BUY XAUUSD". One that was sent elsewhere is told without its side and symbol. */
export const gridName = ({ side, symbol }: Told): string => ["Grid", side, symbol].filter(Boolean).join(" ");

/** The conditional order that a refusal is about, in words. Earlier versions noted only its number and symbol. */
export function notedOrder({ symbol, order, condition }: Told): string | undefined {
  if (!order || !condition) return undefined;
  const asked = conditionedOrder(order as Parameters<typeof conditionedOrder>[0], String(symbol));
  return conditionText(asked, condition as Parameters<typeof conditionText>[1]);
}
