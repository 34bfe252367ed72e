/*
 * Checks when a gap between profit and trade sums is explained.
 */
import { expect, test } from "vitest";
import { whyOtherTotal } from "./other-total.ts";

// Three groups allow 0.02, so 1.01 against 1 passes.
test.each([
  ["another sum", -208.68, [-210.08], true],
  ["cents of rounding", 1, [0.34, 0.34, 0.33], false],
  ["no trades", -1.4, [], false],
])("%s", (_, profit, nets, isTold) => {
  const told = whyOtherTotal(
    profit,
    nets.map((net_profit) => ({ net_profit })),
  );
  expect(told !== undefined).toBe(isTold);
});
