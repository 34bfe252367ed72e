/** The value as it is written with so many decimals. */
export declare function fixed(value: number, decimals: number): number;
/** How many decimals a volume step has. */
export declare function stepDecimals(step: number): number;
/** The volume cut down to whole steps; 0 for what is no volume. */
export declare function floorToStep(volume: number, step: number): number;
/** `total` over `n` orders: equal whole steps, the first order taking the rest; empty when it can't be split so far. */
export declare function splitLot(total: number, n: number, step: number): number[];
