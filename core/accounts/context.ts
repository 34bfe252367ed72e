import { AsyncLocalStorage } from "node:async_hooks";
import type { RiskLimits } from "../../shared/risk.ts";
import type { Broker } from "../broker/broker.ts";
import type { TradeGuard } from "../risk/guard.ts";

/** One known account. The detached record, for the time before any account is known, has an empty key. */
export interface RoutedAccount {
  key: string;
  login: string;
  server: string;
  broker: Broker;
  guard: TradeGuard;
  /** Shared with the guard and updated in place when limits are saved. */
  limits: RiskLimits;
}

/**
 * Who asked: "chat", "terminal", "mcp", "team:{role}:{caseId}" or "watch:{watchId}"; undefined is the user.
 */
export type CallSource = string;

/** The account that the current work is about; it follows the work through every asynchronous step. */
export const accountContext = new AsyncLocalStorage<RoutedAccount>();

const sourceContext = new AsyncLocalStorage<{ source: CallSource | undefined }>();

export function withAuditSource<T>(source: CallSource | undefined, fn: () => T): T {
  return sourceContext.run({ source }, fn);
}

/** Runs `fn` as the program itself, whoever asked for the work around it. */
export function asApp<T>(fn: () => T): T {
  return withAuditSource(undefined, fn);
}

export function callSource(): CallSource | undefined {
  return sourceContext.getStore()?.source;
}

/** Names an account everywhere, for example "Broker-Live:12345678". */
export function accountKey(login: string | number, server: string): string {
  return `${server}:${login}`;
}
