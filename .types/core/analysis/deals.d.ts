import type { Deal } from "../bridge/records.ts";
export declare const TRADE_TYPES: ReadonlySet<string>;
export declare const COST_TYPES: ReadonlySet<string>;
export declare const isTrade: (deal: Deal) => boolean;
export declare const isClosing: (deal: Deal) => boolean;
/** Lent by the broker: capital to trade with, but no part of the balance. */
export declare const isCredit: ({ type }: Deal) => boolean;
/** The balance that the broker carried over when it archived older deals. */
export declare const isCarried: ({ type, comment }: Deal) => boolean;
/** Money paid in or out, which is neither won nor lost. */
export declare const isFlow: (deal: Deal) => boolean;
export declare const dealNet: ({ profit, swap, commission, fee }: Deal) => number;
/** A copy in the order in which they happened. */
export declare const inTimeOrder: (deals: readonly Deal[]) => Deal[];
