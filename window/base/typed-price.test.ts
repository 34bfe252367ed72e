/*
 * Pins how typed text becomes a price: typedPrice refuses what is ambiguous with undefined,
 * figureWhileTyped with NaN. The decimals passed in decide whether three digits after a sign are a
 * fraction or thousands.
 */
import { expect, test } from "vitest";
import { figureWhileTyped, priceText, typedPrice } from "./typed-price.ts";

test.each<[string, number, number | undefined]>([
  ["", 2, 0],
  ["0", 2, 0],
  [" 2350,4 ", 2, 2350.4],
  ["2350.4", 2, 2350.4],
  ["2.350,40", 2, 2350.4],
  ["2,350.40", 2, 2350.4],
  ["1.085", 5, 1.085],
  ["150,275", 3, 150.275],
  [".05", 2, 0.05],
  [",5", 2, 0.5],
  ["2.350", 2, undefined],
  [".", 2, undefined],
  ["23,50.4", 2, undefined],
  ["2350,", 2, undefined],
  ["2350a", 2, undefined],
  ["-5", 2, undefined],
  ["1e3", 2, undefined],
])("%j with %i decimals is read as %s", (text, digits, price) => expect(typedPrice(text, digits)).toBe(price));

test("a field's own text is read as the same price", () => {
  // The zero row works because priceText gives an empty text for 0, and typedPrice reads an empty
  // text as 0.
  for (const [price, digits] of [
    [38_500, 0],
    [2350.4, 2],
    [1.08, 5],
    [0, 2],
  ]) {
    expect(typedPrice(priceText(price, digits), digits)).toBe(price);
  }
});

// `toBe` compares with Object.is, so an expected NaN matches. "0,125" is no thousands group, as
// those start with 1 to 9.
test.each<[string, number | undefined, number]>([
  ["4,750", 2, Number.NaN],
  ["7.500", 2, Number.NaN],
  ["4,750.5", 2, 4750.5],
  ["4,75", 2, 4.75],
  ["0,125", 2, 0.125],
  ["1,085", 5, 1.085],
  ["2.618", undefined, 2.618],
  ["-5", undefined, -5],
  ["4,750.", 2, Number.NaN],
  ["2.880", 0, 2880],
  ["0/1", 2, Number.NaN],
  ["1e3", 2, Number.NaN],
])("%j with %s decimals counts as %s while it is typed", (text, decimals, figure) =>
  expect(figureWhileTyped(text, decimals)).toBe(figure),
);
