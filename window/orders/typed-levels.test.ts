import { expect, test } from "vitest";
import { levelChanges, priceText, typedPrice } from "./typed-levels.ts";

test.each<[string, number, number | undefined]>([
  ["", 2, 0],
  ["0", 2, 0],
  [" 2350,4 ", 2, 2350.4],
  ["2350.4", 2, 2350.4],
  ["2.350,40", 2, 2350.4],
  ["2,350.40", 2, 2350.4],
  ["1.085", 5, 1.085],
  ["150,275", 3, 150.275],
  ["2.350", 2, undefined],
  ["23,50.4", 2, undefined],
  ["2350,", 2, undefined],
  ["2350a", 2, undefined],
  ["-5", 2, undefined],
  ["1e3", 2, undefined],
])("%j with %i decimals is read as %s", (text, digits, price) => expect(typedPrice(text, digits)).toBe(price));

test("a field's own text is read as the same price", () => {
  for (const [price, digits] of [
    [38_500, 0],
    [2350.4, 2],
    [1.08, 5],
    [0, 2],
  ]) {
    expect(typedPrice(priceText(price, digits), digits)).toBe(price);
  }
});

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
