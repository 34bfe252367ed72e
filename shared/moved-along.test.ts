import { expect, test } from "vitest";
import { movedAlong } from "./moved-along.ts";

const zone = (...prices: number[]) => ({ kind: "zone" as const, points: prices.map((p, t) => ({ t, p })) });

test.each([
  ["on its near edge", { price: 110 }, 90, { price: 130 }],
  ["on its far edge", { price: 120 }, 90, { price: 140 }],
  ["on its near edge, which is the other one once it has passed the price", { price: 120 }, 125, { price: 130 }],
  ["on both", { price: 120, price2: 110 }, undefined, { price: 140, price2: 130 }],
  ["beside it", { price: 115 }, 90, undefined],
])("a zone that moves up takes along an alert that stands %s", (_, alert, bid, moved) => {
  expect(movedAlong({ ...alert, digits: 2 }, zone(110, 120.001), zone(140, 130).points, bid)).toEqual(moved);
});
