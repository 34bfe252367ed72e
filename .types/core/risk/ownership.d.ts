import type { PendingOrder, Position } from "../bridge/records.ts";
import type { Asked, TradeGuard } from "./guard.ts";

/** What tells whose a position, an order or a deal is; older experts give only the magic number. */
interface Marked {
  own?: boolean;
  magic: number;
}
/** Whether this program opened the entry. */
export declare function owns(guard: TradeGuard, entry: Marked): boolean;
export declare function mayManage(guard: TradeGuard, entry: Marked): boolean;
/** The request's mark for entries that others opened; the expert refuses to touch them without it. */
export declare function foreignFlag(
  guard: TradeGuard,
  entry: Marked,
): {
  foreign?: 1;
};
export declare function ownPosition(guard: TradeGuard, ticket: number, asked: Asked): Promise<Position>;
export declare function ownOrder(guard: TradeGuard, ticket: number, asked: Asked): Promise<PendingOrder>;
interface AssistantEntries {
  positions: Position[];
  orders: PendingOrder[];
  count: number;
}
/** What this program has open; the entries of others never use up its limits. */
export declare function assistantEntries(guard: TradeGuard): Promise<AssistantEntries>;
