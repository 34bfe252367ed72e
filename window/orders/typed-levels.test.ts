/*
 * Checks which typed levels become changes, which are left out as equal to the current ones, and
 * which are refused as unreadable.
 */
import { expect, test } from "vitest";
import { type LevelName, levelChanges, type TypedLevels } from "./typed-levels.ts";

/**
 * The 2300 differs from the current levels in these tests, so a mix-up of before and now would
 * show.
 */
const typed = (texts: Partial<Record<LevelName, string>>): TypedLevels =>
  Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, { text, before: 2300 }]));

test("only what was changed is sent, and told with what its user found there", () => {
  const now = { sl: 2345, tp: 2360 };
  const before = { tp: 2300 };
  expect(levelChanges(now, typed({ tp: "2370" }), 2)).toEqual({ changes: { tp: 2370 }, before, unreadable: [] });
  expect(levelChanges(now, typed({ sl: "", tp: "2360,00" }), 2).changes).toEqual({ sl: 0 });
  expect(levelChanges({ ...now, price: 2350 }, typed({ price: "", sl: "x" }), 2).unreadable).toEqual(["price", "sl"]);
});

// 2350,0004 rounds to the current 2350 and is no change; 0,0001 rounds to 0, which would remove
// the stop loss.
test("a price is rounded to the symbol's decimals, and never to nothing", () => {
  const now = { price: 2350, sl: 2345, tp: 0 };
  expect(levelChanges(now, typed({ price: "2350,0004", tp: "2360,4567" }), 2).changes).toEqual({ tp: 2360.46 });
  expect(levelChanges(now, typed({ sl: "0,0001" }), 2)).toMatchObject({ changes: {}, unreadable: ["sl"] });
});
