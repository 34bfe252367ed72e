/*
 * Feeds short deal lists to `NettingSigns` and checks its verdict: true for netting, false for
 * hedging, undefined while neither has shown. The first table varies the deal that follows one
 * entry, the second the time at which another position opens, and the last test leaves out an
 * order. Each case takes a new instance, since a verdict stays once it is set.
 */
import { expect, test } from "vitest";
import type { Deal } from "../bridge/records.ts";
import { NettingSigns } from "./netting.ts";

const entry = { ticket: 1, position_id: 10, type: "BUY", entry: "IN", magic: 5, order: 10 } as Deal;

test.each<[string, Partial<Deal>, true | undefined]>([
  ["another part of the same order", {}, undefined],
  ["another part, of which the order isn't told", { order: undefined }, undefined],
  ["a close", { entry: "OUT", order: 11, magic: 0 }, undefined],
  ["a program's order to open that has reduced it", { entry: "OUT", order: 12 }, true],
  ["the same, of which the order isn't told", { entry: "OUT", order: undefined }, true],
  ["a position of its own", { position_id: 11, order: 11 }, undefined],
  ["another order", { order: 11 }, true],
  ["a program's order that isn't told", { order: undefined, magic: 6 }, true],
  ["a turn", { entry: "INOUT" }, true],
])("an entry and %s", (_, second, isNetting) => {
  const signs = new NettingSigns();
  // Order 12 is known as the program's own in every case, but by deal 2 only for the closes: there
  // `read` finds the order that the deal doesn't tell. For the others deal 3 is named, so that
  // deal 2 stays without an order.
  signs.sent({ order: 12, deal: second.entry === "OUT" ? 2 : 3 });
  signs.read([entry, { ...entry, ticket: 2, ...second }]);
  expect(signs.isNetting).toBe(isNetting);
});

test.each([
  ["while the first is open", 2, false],
  ["in the second in which the first closes", 3, undefined],
])("a second position of the symbol that opens %s", (_, time, isNetting) => {
  const signs = new NettingSigns();
  // The close at 3 comes after the second position's start at 2, which proves both open at once.
  // With a start at 3, 3 > 3 fails and nothing is proved.
  signs.read([
    { ...entry, time: 1 },
    { ...entry, ticket: 2, position_id: 11, order: 11, time },
    { ...entry, ticket: 3, entry: "OUT", order: 12, time: 3 },
  ]);
  expect(signs.isNetting).toBe(isNetting);
});

test("an entry whose order isn't told hides nothing of the two after it", () => {
  const signs = new NettingSigns();
  // Order 0 counts as not told, so the second deal's 10 is remembered and the third's 11 differs
  // from it.
  signs.read([
    { ...entry, order: 0 },
    { ...entry, ticket: 2 },
    { ...entry, ticket: 3, order: 11 },
  ]);
  expect(signs.isNetting).toBe(true);
});
