interface FloatingSplit {
  /** Percent of the bar that the floating result takes. */
  bar: number;
  /** Percent of the balance, rounded; none without a balance. */
  share: number | undefined;
  /** There is a floating result to speak of. */
  shown: boolean;
}

/** A loss is cut out of the balance, a gain stands beside it. */
export function floatingSplit(balance: number, floating: number): FloatingSplit {
  const base = floating < 0 ? balance : balance + floating;
  const bar = base > 0 ? Math.min(100, (Math.abs(floating) / base) * 100) : 0;
  const share = balance > 0 ? Math.round((Math.abs(floating) / balance) * 100) : undefined;
  return { bar, share, shown: Math.abs(floating) >= 0.005 && bar > 0 };
}
