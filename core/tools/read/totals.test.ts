/*
 * Checks that an account whose equity arrives as NaN or null is left out of the whole dollar
 * total, its balance included, and is named with the reason "no data".
 */
import { expect, test } from "vitest";
import { summaryTotal } from "./totals.ts";

test("an equity that can't be read is none of 0", () => {
  const row = (account: string, equity: number) => {
    const result = { currency: "USD", balance: 10, equity, floating_profit: 0, open_positions: 1 };
    return { account, label: account, demo: false, result };
  };
  const rows = [row("A", 12), row("B", Number.NaN), row("C", null as unknown as number)];
  expect(summaryTotal(rows)).toMatchObject({
    balance: 10,
    equity: 12,
    counted: ["A"],
    left_out: ["B", "C"].map((account) => ({ account, why: "no data" })),
  });
});
