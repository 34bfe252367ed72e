import type { TradeCheck, TradeRequest } from "../../bridge/records.ts";
import type { TradeGuard } from "../guard.ts";
/** The expert's validation: its figures, "ok" where it gives none, "skipped" where it only happens with the send. */
export type BrokerCheck = TradeCheck | "ok" | "skipped";
/** What a preview shows beside its frame. */
export interface Figures {
  order: string;
  broker_check?: BrokerCheck;
}
/** A checked request, ready to be kept under a token. */
export interface Prepared<F extends Figures = Figures> {
  request: TradeRequest;
  symbol: string;
  figures: F;
}
/** Has the expert validate the request; nothing is sent. */
export declare function brokerCheck(guard: TradeGuard, request: TradeRequest, symbol: string): Promise<BrokerCheck>;
/** Refuses what the expert could not tell from the entries of others. */
export declare function refuseUnmarked(guard: TradeGuard, request: TradeRequest, symbol: string): Promise<void>;
/** The result if the price gets to `level`, for a level that is there. */
export declare function resultAt(level: number, from: number, dir: number, perPrice: number): number | null;
/** 0 removes a level, an absent one stays. */
export interface Levels {
  sl?: number;
  tp?: number;
}
export declare const NO_LEVELS = "give sl, tp or both (0 removes the level)";
