import type { EaCondGuard, EaCondParams } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
import type { NewOrder } from "./previews/new-order.ts";
/** The order inside a conditional order that the expert keeps. */
export type CondOrder = Pick<
  EaCondParams,
  "symbol" | "side" | "type" | "volume" | "comment" | "deviation" | "price" | "sl" | "tp" | "magic"
>;
export declare function condRequest(guard: TradeGuard, order: NewOrder): CondOrder;
/** The limits as the expert applies them when a condition comes true, possibly with this program closed. */
export declare function condGuard(guard: TradeGuard): Promise<EaCondGuard>;
/** What would refuse the order whenever its condition came true. */
export declare function condProblems(guard: TradeGuard, symbol: string, volume: number): Promise<string[]>;
