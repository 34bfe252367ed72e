import type { Broker } from "../broker/broker.ts";
import type { TradeGuard } from "../risk/guard.ts";

/** One known account. An empty key stands for the time before any is known. */
export interface TradingAccount {
  key: string;
  broker: Broker;
  guard: TradeGuard;
  /** The time of its last figures from before this program began; 0 if there are none. */
  readBefore: number;
}
