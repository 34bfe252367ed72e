const LEAST_SHARE = 0.12;

/**
 * The weights after the divider before child `at` has moved by a share of the split's length. Only its two neighbours
 * change, and neither gets less than its least share.
 */
export function movedDivider(weights: readonly number[], at: number, share: number): number[] {
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  // Nine in a row can't each have that share.
  const floor = total * (weights.length * LEAST_SHARE < 1 ? LEAST_SHARE : 0.5 / weights.length);
  const [before, after] = [weights[at - 1], weights[at]];
  const delta = Math.min(Math.max(share * total, Math.min(0, floor - before)), Math.max(0, after - floor));
  return weights.with(at - 1, before + delta).with(at, after - delta);
}
