/*
 * Checks the contrast ratio at both ends of its range and just below 4.5.
 */
import { expect, test } from "vitest";
import { contrastRatio } from "./contrast.ts";

test.each([
  ["#ffffff", "#ffffff", 1],
  ["#000000", "#ffffff", 21],
  ["#ffffff", "#777777", 4.48],
])("the contrast of %s and %s is %d", (one, other, ratio) => {
  expect(contrastRatio(one, other)).toBeCloseTo(ratio, 2);
});
