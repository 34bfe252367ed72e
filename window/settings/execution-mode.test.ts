/*
 * Checks that `outOfReach` reports only orders kept by MT5 for an account whose expert is offline.
 */
import { expect, test } from "vitest";
import { outOfReach } from "./execution-mode.tsx";

test("whoever goes back to the simulation hears of the orders that an expert out of reach still sends", () => {
  // "here" is online and the third entry keeps 0, so only "away" is expected.
  const armed = [
    { account: "away", kept_by_mt5: 2 },
    { account: "here", kept_by_mt5: 1 },
    { account: "watched by the program", kept_by_mt5: 0 },
  ];
  const accounts = [
    { key: "away", online: false },
    { key: "here", online: true },
  ];
  expect(outOfReach(armed, accounts)).toEqual([{ account: "away", orders: 2 }]);
});
