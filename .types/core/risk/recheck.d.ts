import type { TradeRequest } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";

type OpenRequest = Extract<
  TradeRequest,
  {
    action: "open";
  }
>;
/** What may have changed since a new order was previewed. */
export declare function recheckOpen(guard: TradeGuard, request: OpenRequest): Promise<string[]>;
