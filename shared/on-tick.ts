/** Whether prices go in steps of more than their last digit. */
export const isCoarse = (digits: number, tickSize: number): boolean => tickSize > 1.5 * 10 ** -digits;

/**
 * The nearest price that the broker takes. At some its prices go in steps of more than their last digit, as by 0.25 with two
 * digits, and it refuses all between them.
 */
export function onTick(price: number, digits: number, tickSize = 0): number {
  return Number((isCoarse(digits, tickSize) ? Math.round(price / tickSize) * tickSize : price).toFixed(digits));
}
