import { AsyncLocalStorage } from "node:async_hooks";
import type { Broker } from "../broker/broker.ts";
import type { TradeGuard } from "../risk/guard.ts";
import type { AccountScope } from "../store/db.ts";

/** One known account. An empty key stands for the time before any is known. */
export interface TradingAccount {
  key: string;
  broker: Broker;
  guard: TradeGuard;
}

/** The account that the current work is about; it follows the work through every asynchronous step. */
export const accountContext = new AsyncLocalStorage<TradingAccount>();

export const accountScope: AccountScope = () => accountContext.getStore()?.key || undefined;
