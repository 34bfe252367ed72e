import type { TradeGuard } from "./guard.ts";
/** The pause as a refusal for this caller; the user's own window is never stopped. */
export declare function aiStopReason(guard: TradeGuard): string | undefined;
/** Why this caller may open nothing, though it may close and protect. */
export declare function aiHeldReason(guard: TradeGuard): string | undefined;
/** What stops a request whatever its figures; cheap enough to ask again right before the send. */
export declare function haltReasons(guard: TradeGuard, opens: boolean, arranged?: boolean): string[];
