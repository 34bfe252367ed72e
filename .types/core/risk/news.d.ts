import type { CalendarEvent, SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
export declare function symbolCurrencies(
  info: Pick<SymbolInfo, "symbol" | "currency_base" | "currency_profit">,
): string[];
/** "in 2 h 5 min", or "… ago" for negative seconds, in the user's language. */
export declare function inWords(seconds: number): string;
/** High-impact releases around now for the symbol's currencies. A calendar that can't be read warns of nothing. */
export declare function newsWarnings(
  broker: Broker,
  info: SymbolInfo,
  serverTime: number,
  hours?: number,
): Promise<{
  warnings: string[];
  events: CalendarEvent[];
}>;
