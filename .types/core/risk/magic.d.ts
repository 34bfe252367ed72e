import type { TradeRequest } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
/** Which magic number new orders carry: the expert's own, a fixed one, 0, or a new random one for each. */
export type OrderMagic =
  | {
      mode: "ea" | "empty" | "dynamic";
    }
  | {
      mode: "static";
      value: number;
    };
export declare function orderMagic(guard: TradeGuard): OrderMagic;
/** The magic field of a new order; absent where the expert puts its own. */
export declare function magicOfNewOrder(guard: TradeGuard): {
  magic?: number;
};
/** Why the expert could not tell this program's entries from others after this request. */
export declare function magicProblem(guard: TradeGuard, request?: TradeRequest): Promise<string | undefined>;
