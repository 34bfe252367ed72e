import { EventEmitter } from "node:events";
import type { EaEvent } from "./records.ts";
import { type BridgeSessionInfo } from "./session.ts";
import { type BridgeParams } from "./wire.ts";
export interface BridgeOptions {
  host: string;
  port: number;
  /** How long a reply may take when the caller sets no limit of its own. */
  requestTimeoutMs: number;
  bulkGhostMs?: number;
  /** Read again at every greeting. */
  maxAccounts?: number | (() => number | undefined);
}
interface BridgeRejection {
  reason: string;
  code: "max_accounts";
  account: string;
  login: string;
  server: string;
  build: string;
  /** The accounts that used up the limit. */
  connected: string[];
}
/** An event as the expert pushed it. An unreadable line has its text in `raw` and no `event`. */
export interface PushedEvent extends EaEvent {
  received_at: string;
  account: string;
}
interface BridgeEvents {
  log: [text: string];
  rejected: [rejection: BridgeRejection];
  connected: [info: BridgeSessionInfo, account: string];
  disconnected: [account: string, info: BridgeSessionInfo];
  heartbeat: [brokerTime: number | null, account: string];
  quote: [quote: EaEvent, account: string];
  event: [event: PushedEvent, account: string];
  error: [error: Error];
}
export declare class BridgeNotConnectedError extends Error {
  name: string;
  readonly account: string | undefined;
  constructor(account?: string);
}
/** Requests made by `fn` and the work it starts wait for each other, so that a long scan never delays an order. */
export declare function inBulkLane<T>(fn: () => T): T;
/** Every MT5 terminal's expert connects here and stays: one session an account, the newest connection wins. */
export declare class BridgeServer extends EventEmitter<BridgeEvents> {
  #private;
  constructor(options: BridgeOptions);
  listen(): Promise<void>;
  close(): Promise<void>;
  get address(): string;
  get maxAccounts(): number;
  get accounts(): string[];
  get connected(): boolean;
  isConnected(account: string): boolean;
  isHealthy(account: string): boolean;
  infoOf(account: string): Partial<BridgeSessionInfo>;
  brokerUp(account: string): boolean | null;
  heartbeatAgeSec(account: string): number | null;
  /** The broker's clock at the account's last heartbeat, also after the expert has left. */
  brokerTime(account: string): number | null;
  /** Newest first. */
  recentEvents(limit?: number, account?: string): PushedEvent[];
  bulkWaiting(account: string): number;
  request<T = unknown>(account: string, cmd: string, params?: BridgeParams, timeoutMs?: number): Promise<T>;
}
