import { type AccountRef, type AccountScope } from "./db.ts";
export interface EquityRow {
  /** Unix seconds of the broker's clock. */
  time: number;
  balance: number;
  equity: number;
  floating: number;
  margin: number;
  margin_level: number | null;
  positions: number;
}
/** Every account's equity over time; at most one row for each second of its server's clock. */
export declare class EquityLog {
  #private;
  constructor(file: string, scope: AccountScope);
  add(row: EquityRow, account?: AccountRef): void;
  /** Oldest first; of every account when there is none. */
  list(sinceUnix?: number, account?: AccountRef): EquityRow[];
  count(account?: AccountRef): number;
  claimLegacy(account: string): number;
}
