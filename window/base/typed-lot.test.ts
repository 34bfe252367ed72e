/*
 * Reads typed lots under different volume rules, and reads back what the program writes.
 */
import { expect, test } from "vitest";
import { lotDigits, typedLot } from "./typed-lot.ts";

const FOREX = { volume_min: 0.01, volume_max: 100, volume_step: 0.01 };
const COINS = { volume_min: 1, volume_max: 100_000, volume_step: 1 };
const BOTH = { volume_min: 0.001, volume_max: 100_000, volume_step: 0.001 };

// "1.500" may be 1.5 or 1500, and a maximum of 100 leaves 1.5; 20 and 20000 both suit `BOTH`, so
// neither is taken.
test.each<[string, typeof FOREX | undefined, number]>([
  ["1.500", FOREX, 1.5],
  ["1,500", COINS, 1500],
  ["20,000", BOTH, Number.NaN],
  ["20.000", undefined, Number.NaN],
  ["1.555", FOREX, Number.NaN],
  ["1.50", BOTH, 1.5],
  ["1,5000", BOTH, 1.5],
  ["0.125", BOTH, 0.125],
  ["1.500,00", BOTH, 1500],
  ["20,", BOTH, 20],
  ["", BOTH, 0],
  [".", BOTH, Number.NaN],
])("%s lot of a symbol with %j is %d", (text, rules, lot) => expect(typedLot(text, rules)).toBe(lot));

test("a lot that the program writes into a field is read as the same one", () => {
  // 1.125 is written as "1.1250", since four decimals can't be taken for thousands.
  for (const lot of [0.01, 1.125, 12.5, 1500, 0.1 + 0.2]) expect(typedLot(lotDigits(lot), BOTH)).toBeCloseTo(lot, 8);
});
