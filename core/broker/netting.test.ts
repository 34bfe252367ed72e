import { expect, test } from "vitest";
import type { Deal } from "../bridge/records.ts";
import { NettingSigns } from "./netting.ts";

const entry = { ticket: 1, position_id: 10, entry: "IN", magic: 5, order: 10 } as Deal;

test.each<[string, Partial<Deal>, boolean]>([
  ["another part of the same order", {}, false],
  ["another part, of which the order isn't told", { order: undefined }, false],
  ["a close", { entry: "OUT", order: 11, magic: 0 }, false],
  ["a position of its own", { position_id: 11, order: 11 }, false],
  ["another order", { order: 11 }, true],
  ["a program's order that isn't told", { order: undefined, magic: 6 }, true],
  ["a turn", { entry: "INOUT" }, true],
])("an entry and %s", (_, second, isNetting) => {
  const signs = new NettingSigns();
  signs.read([entry, { ...entry, ticket: 2, ...second }]);
  expect(signs.found).toBe(isNetting);
});

test("an entry whose order isn't told hides nothing of the two after it", () => {
  const signs = new NettingSigns();
  signs.read([
    { ...entry, order: 0 },
    { ...entry, ticket: 2 },
    { ...entry, ticket: 3, order: 11 },
  ]);
  expect(signs.found).toBe(true);
});
