import type { SymbolInfo } from "../bridge/records.ts";

type Quote = Pick<SymbolInfo, "bid" | "ask">;

/**
 * How far the price goes against a waiting order until it is stopped out. It fills at one side of the market and its stop
 * is met by the other: a stop nearer than the spread closes it as it fills, with the whole spread lost.
 */
export const lostDistance = (toStop: number, { bid, ask }: Quote): number => Math.max(toStop, ask - bid);

/** Whether a waiting order would be stopped out as it fills; a sum of prices is never quite exact. */
export const isInsideSpread = (toStop: number, { bid, ask }: Quote): boolean => toStop <= (ask - bid) * (1 + 1e-6);
