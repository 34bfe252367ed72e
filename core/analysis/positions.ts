import type { PendingType, Position, Side, SymbolInfo } from "../bridge/records.ts";
import { exact, sum } from "./sum.ts";

export const directionOf = (side: Side): 1 | -1 => (side === "BUY" ? 1 : -1);

export const orderSide = (type: Side | PendingType): Side => (type.startsWith("SELL") ? "SELL" : "BUY");

/** Whether this ticket means the position: until its first one is known again, the lists have it under that of its terminal. */
export const goesBy = (position: Pick<Position, "ticket" | "mt5_ticket">, ticket: number | undefined): boolean =>
  ticket !== undefined && (position.ticket === ticket || position.mt5_ticket === ticket);

/** What closing the position would bring: the terminal tells its profit without the swap that it has gathered. */
export const floatingOf = ({ profit, swap }: Pick<Position, "profit" | "swap">): number => profit + swap;

/** In profit by its price alone, which is what the expert goes by, but not once its swap is counted. */
export const isEatenBySwap = (position: Pick<Position, "profit" | "swap">): boolean =>
  position.profit > 0 && floatingOf(position) <= 0;

/** Never cut to two decimals: some symbols trade in thousandths of a lot. */
export const lotsOf = (entries: readonly { volume: number }[]): number => exact(sum(entries, ({ volume }) => volume));

/** Bought less sold. */
export const netLotsOf = (positions: readonly Pick<Position, "type" | "volume">[]): number =>
  exact(sum(positions, ({ type, volume }) => directionOf(type) * volume));

/** The price at which a net position would be closed. */
export const referencePrice = ({ bid, ask }: Pick<SymbolInfo, "bid" | "ask">, netLots: number): number =>
  netLots >= 0 ? bid : ask;

export const midPrice = ({ bid, ask }: SymbolInfo): number => (bid + ask) / 2;
