export declare function sum<T>(list: readonly T[], of: (item: T) => number): number;
/** Without the noise of binary fractions: 0.3 - 0.1 - 0.2 is 0, and neither a loss nor an open lot. */
export declare const exact: (total: number) => number;
