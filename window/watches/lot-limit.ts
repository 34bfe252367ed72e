/** Lots that differ by less than this are the same lot. */
const SAME_LOT = 1e-9;

export const exceeds = (lot: number, limit: number): boolean => lot > limit + SAME_LOT;
