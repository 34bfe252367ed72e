import type { Deal } from "../bridge/records.ts";
import { type AccountRef, type AccountScope } from "./db.ts";
export interface StoredEvent {
  id: number;
  received_at: string;
  /** What the expert calls it: "deal", "alert", "auto_sl" and others; "unknown" when it says nothing. */
  kind: string;
  source: "push" | "history";
  data: Record<string, unknown>;
  account: string | null;
}
interface EventQuery {
  account?: AccountRef;
  kind?: string;
  /** Of the event's own time on the broker's clock: from here on, and before `untilUnix`. */
  sinceUnix?: number;
  untilUnix?: number;
  limit?: number;
}
/** What the experts push, kept for good. Rows are only ever added. */
export declare class EventStore {
  #private;
  constructor(file: string, scope: AccountScope);
  /** False when it is a deal that is stored already. */
  addPushed(event: Record<string, unknown>, account?: AccountRef): boolean;
  /** Answers how many of the deals were new. */
  addDealsFromHistory(deals: Deal[], account?: AccountRef): number;
  /** Newest first by the event's own time, those without one last; of every account when there is none. */
  recent(query?: EventQuery): StoredEvent[];
  count(account?: AccountRef): number;
  claimLegacy(account: string): number;
}
