export const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

export const roundTo = (value: number, decimals: number): number => Number(value.toFixed(decimals));

/** How many of `length` sorted entries pass a test that holds up to some entry and never after it. */
export function countWhile(length: number, holds: (index: number) => boolean): number {
  let [passed, failed] = [0, length];
  while (passed < failed) {
    const middle = (passed + failed) >> 1;
    if (holds(middle)) passed = middle + 1;
    else failed = middle;
  }
  return passed;
}
