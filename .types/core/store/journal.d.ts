import { type AccountRef, type AccountScope } from "./db.ts";
import { type StoredRow } from "./snapshot.ts";
export interface JournalNote {
  id: number;
  at: string;
  ticket: number | null;
  symbol: string | null;
  tags: string[];
  note: string;
  account: string | null;
}
interface JournalInput {
  note: string;
  ticket?: number | null;
  symbol?: string | null;
  tags?: string[];
  account?: AccountRef;
}
interface JournalQuery {
  account?: AccountRef;
  /** Notes written from here on, and before `until`. */
  since?: Date;
  until?: Date;
  symbol?: string;
  ticket?: number;
  tag?: string;
  limit?: number;
}
/** The trader's notes, and those that AI callers write about their decisions. */
export declare class Journal {
  #private;
  constructor(file: string, scope: AccountScope);
  add(input: JournalInput, now?: Date): JournalNote;
  /** Newest first; of every account when there is none. */
  list(query?: JournalQuery): JournalNote[];
  /** Removes only the account's own note; of whatever account when there is none. */
  remove(id: number, account?: AccountRef): boolean;
  snapshot(account?: AccountRef): StoredRow[];
  /** Answers how many rows changed; `after` as in `restoreRows`. */
  restore(rows: StoredRow[], account?: AccountRef, after?: StoredRow[]): number;
  claimLegacy(account: string): number;
  close(): void;
}
