import { expect, test } from "vitest";
import { levelChanges } from "./typed-levels.ts";

test("only what was changed is sent", () => {
  const now = { sl: 2345, tp: 2360 };
  expect(levelChanges(now, { tp: "2370" }, 2)).toEqual({ changes: { tp: 2370 }, unreadable: [] });
  expect(levelChanges(now, { sl: "", tp: "2360,00" }, 2)).toEqual({ changes: { sl: 0 }, unreadable: [] });
  expect(levelChanges({ ...now, price: 2350 }, { price: "", sl: "x" }, 2).unreadable).toEqual(["price", "sl"]);
});

test("a price is rounded to the symbol's decimals, and never to nothing", () => {
  const now = { price: 2350, sl: 2345, tp: 0 };
  expect(levelChanges(now, { price: "2350,0004", tp: "2360,4567" }, 2).changes).toEqual({ tp: 2360.46 });
  expect(levelChanges(now, { sl: "0,0001" }, 2)).toEqual({ changes: {}, unreadable: ["sl"] });
});
