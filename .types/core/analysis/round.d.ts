/**
 * To the nearest value with so many decimals, ties upwards (-2.5 gives -2). The point is moved in the number's text, so
 * that 1.005 is the tie that it reads as and not the 1.00499… that it is in binary.
 */
export declare function round(value: number, decimals?: number): number;
