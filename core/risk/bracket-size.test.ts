/*
 * Checks how many lots a bracket gets for the money at risk, and which limit is named when one has
 * cut them.
 */
import { expect, test } from "vitest";
import { bracketSize } from "./bracket-size.ts";

const INFO = { volume_step: 0.01, volume_min: 0.01, volume_max: 5 };
const size = (money: number, targets: number, maxLot: number, maxRisk: number | null = null, lossPerLot = 500) =>
  bracketSize({ money, lossPerLot, targets, unitsPerUsd: 1 }, INFO, {
    max_lot_per_order: maxLot,
    max_risk_per_trade_usd: maxRisk,
  });

// The money is divided by a loss of 500 per lot. In the third case 145 gives 0.29 lot: 0.09 for
// each of three legs and 0.02 left over, which would make the first leg 0.11. With 0.28 it is
// 0.10, just within the limit. In the last case the symbol's own maximum cuts 10 lots to 5, which
// isn't told as a limit of the owner.
test.each<[string, Parameters<typeof size>, number, string?]>([
  ["as asked", [100, 2, 1], 0.2],
  ["cut to the lot limit", [500, 2, 0.1], 0.2, "1.00 lot; the limit of 0.1 lot per order allows 0.2"],
  [
    "the remainder would lift the first leg over it",
    [145, 3, 0.1],
    0.28,
    "0.29 lot; the limit of 0.1 lot per order allows 0.28",
  ],
  ["a limit between two steps", [500, 2, 0.105], 0.2, "1.00 lot; the limit of 0.105 lot per order allows 0.2"],
  ["cut to the risk limit", [500, 2, 1, 57], 0.11, "1.00 lot; the limit of 57 USD of risk per order allows 0.11"],
  ["cut by the symbol alone", [5000, 2, 50], 5],
])("%s", (_, given, lots, why) => {
  expect(size(...given)).toEqual({ lots, capped: why && `the risk asked for ${why}` });
});

test("a risk that can't give each target the least lot is refused, as is a symbol without a tick value", () => {
  // 10 / 500 is 0.02 lot, less than three times 0.01. With no loss per lot the division is
  // infinite, which must end as no lot and not as the largest one.
  expect(() => size(10, 3, 1)).toThrow("3 target(s): it gives 0.02 lot, and each target needs at least 0.01");
  expect(() => size(100, 1, 1, null, 0)).toThrow("it gives 0.00 lot");
});
