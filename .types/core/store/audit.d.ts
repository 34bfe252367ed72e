import { type CallSource } from "../accounts/context.ts";
import { type AccountRef, type AccountScope } from "./db.ts";
export type AuditOutcome =
  /** Passed the checks; a confirm token was issued. */
  | "previewed"
  | "rejected"
  /** Sent, and taken by the broker. */
  | "executed"
  | "dry_run"
  | "failed"
  /** The link was lost after the order had left: nobody knows whether it was executed. */
  | "unknown";
export interface AuditEntry {
  id: number;
  at: string;
  outcome: AuditOutcome;
  token: string | null;
  action: string;
  symbol: string | null;
  request: unknown;
  detail: unknown;
  account: string | null;
  source: CallSource | null;
}
export interface AuditRecord {
  token?: string | null;
  action: string;
  symbol?: string | null;
  request: unknown;
  detail?: unknown;
  account?: string | null;
  source?: CallSource | null;
}
/** Every preview, refusal and order, with who asked for it. Rows are only ever added. */
export declare class AuditLog {
  #private;
  constructor(file: string, scope: AccountScope);
  record(outcome: AuditOutcome, entry: AuditRecord): void;
  /** Newest first; of every account when there is none. */
  recent(limit?: number, account?: AccountRef): AuditEntry[];
  /** When the account's new orders went out, or were validated in DRY_RUN, within the last `ms`; the latest first. */
  opened(account: string, ms: number): number[];
  claimLegacy(account: string): number;
  close(): void;
}
