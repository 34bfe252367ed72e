import type { AccountInfo, SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";

/** How long the figures of a quick order's check are good for the next clicks. */
export const QUICK_BURST_MS = 1500;

/** What a full check of a quick order found; it also covers the orders that follow within a moment. */
export interface QuickCheck {
  /** When it began to read its figures. A slow line ages them, and so does an order that is answered late. */
  at: number;
  info: SymbolInfo;
  account: AccountInfo;
  /** The most lots of an order that it covers. */
  volume: number;
  /** How many orders it covers: the entries that were free, and no more than the day bears of their spreads. */
  covers: number;
  /** How many orders the guard had sent when the check began. */
  opens: number;
}

/** Whether a check still covers the next order. Every order sent since it began counts among those that it covers. */
export const coversNext = (guard: TradeGuard, { at, covers, opens }: QuickCheck): boolean =>
  guard.now() - at < QUICK_BURST_MS && guard.sent.count - opens < covers;
