interface FloatingSplit {
  /** Percent of the bar that the floating result takes. */
  bar: number;
  /** Percent of the balance, rounded: one below 1 to its first digit, since 0% would be none. None without a balance. */
  share: number | undefined;
  /** There is a floating result to speak of. */
  shown: boolean;
}

/** A loss is cut out of the balance, a gain stands beside it. */
export function floatingSplit(balance: number, floating: number): FloatingSplit {
  const base = floating < 0 ? balance : balance + floating;
  const bar = base > 0 ? Math.min(100, (Math.abs(floating) / base) * 100) : 0;
  const percent = (Math.abs(floating) / balance) * 100;
  const share = percent < 1 ? Number(percent.toPrecision(1)) : Math.round(percent);
  return { bar, share: balance > 0 ? share : undefined, shown: Math.abs(floating) >= 0.005 && bar > 0 };
}
