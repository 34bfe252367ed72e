/*
 * Checks floatLevelOf with the default thresholds: the sign is ignored, and no balance or no
 * result gives 0.
 */
import { expect, test } from "vitest";
import { FLOAT_LEVELS_DEFAULT, floatLevelOf } from "./float-levels.ts";

test.each([
  [-0.6, 500, 2],
  [0.3, 100, 3],
  [0.01, 10_000, 1],
  [60, 10_000, 4],
  [5, 0, 0],
  [0, 500, 0],
])("a floating %d on a balance of %d is of level %i", (profit, balance, level) => {
  expect(floatLevelOf(profit, balance, FLOAT_LEVELS_DEFAULT)).toBe(level);
});
