import { AsyncLocalStorage } from "node:async_hooks";
import type { Broker } from "../broker/broker.ts";
import type { TradeGuard } from "../risk/guard.ts";

/** One known account. An empty key stands for the time before any is known. */
export interface TradingAccount {
  key: string;
  broker: Broker;
  guard: TradeGuard;
}

/**
 * Who asked: "chat", "terminal", "mcp", "team:{role}:{caseId}" or "watch:{watchId}"; undefined is the user.
 */
export type CallSource = string;

/** The account that the current work is about; it follows the work through every asynchronous step. */
export const accountContext = new AsyncLocalStorage<TradingAccount>();

const sourceContext = new AsyncLocalStorage<{ source: CallSource | undefined }>();

export function withAuditSource<T>(source: CallSource | undefined, fn: () => T): T {
  return sourceContext.run({ source }, fn);
}

export function callSource(): CallSource | undefined {
  return sourceContext.getStore()?.source;
}

/** Who a record says has written it. */
export const author = (): string => callSource() ?? "user";

/** Runs work as the program's own, whoever caused it: the pause of trading by AI doesn't hold it. */
export const asApp = <T>(fn: () => T): T => withAuditSource(undefined, fn);
