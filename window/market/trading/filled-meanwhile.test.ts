/*
 * Checks how onceFilled treats an edited order, depending on whether its ticket is found among the
 * positions, the orders or both.
 */
import { expect, test } from "vitest";
import { type EditedLevels, onceFilled } from "./actions.ts";

/**
 * Price and stop loss have both been typed, so the test can tell which of them survives the fill.
 */
const order: EditedLevels = {
  ...{ kind: "o", ticket: 7, account: "A", digits: 2 },
  ...{
    price: 2010,
    sl: 2000,
    tp: 0,
    typed: { price: { text: "2011", before: 2010 }, sl: { text: "2005", before: 2000 } },
  },
};

test("an order that fills while its levels are typed is changed as the position that it is, at its stops alone", () => {
  // `toBe` asks for the very same object: where nothing changes, no copy is made.
  expect(onceFilled(order, [{ ticket: 8 }], [])).toBe(order);
  const filled = onceFilled(order, [{ ticket: 7 }], []);
  expect(filled).toMatchObject({ kind: "p", price: undefined, typed: { sl: { text: "2005" } } });
  expect(filled.typed).not.toHaveProperty("price");
  // Filled in part: the rest still waits.
  expect(onceFilled(order, [{ ticket: 7 }], [{ ticket: 7 }])).toBe(order);
});
