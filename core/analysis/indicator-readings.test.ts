/*
 * Checks the words and figures read from the last two bars on series short enough to work out by
 * hand. Ties, values right on a zone's limit and lines still warming up get cases of their own.
 */
import { expect, test } from "vitest";
import { candlesOf } from "../studies/testing.ts";
import { readAverages, readRsi, readStochastic } from "./indicator-readings.ts";

test("averages in the order asked; one that is not there yet stays out of the stacking", () => {
  expect(readAverages([1, 2, 3, 5], "sma", [3, 2, 9], 2)).toEqual({
    type: "sma",
    stacking: "bullish (shorter averages above longer ones)",
    values: [
      { period: 3, value: 3.33, previous: 2, price_is: "above" },
      { period: 2, value: 4, previous: 2.5, price_is: "above" },
      { period: 9, value: null, previous: null, price_is: null },
    ],
  });
});

// Equal averages count as bullish. The closes 9, 1, 2, 3 average 2.5, 2 and 3.75, which go down
// and then up; two closes give one average, too few to stack.
test.each([
  [[4, 4, 4, 4], "bullish"],
  [[4, 3, 2, 1], "bearish"],
  [[9, 1, 2, 3], "mixed"],
  [[1, 2], "n/a"],
])("the closes %j stack as %s", (closes, word) => {
  expect(readAverages(closes, "sma", [2, 3, 4], 2).stacking).toContain(word);
});

// Gains of 7 against losses of 3 make exactly 70, which belongs to the zone already.
test.each([
  [[1, 1, 1], 50, "neutral"],
  [[10, 17, 14], 70, "overbought"],
  [[3, 2, 1], 0, "oversold"],
  [[1, 2], null, null],
])("the RSI of %j", (closes, value, zone) => expect(readRsi(closes, 2)).toMatchObject({ value, zone }));

test.each([
  [[50, 40, 90], { k: 90, d: 65, previous_k: 40, previous_d: 45, zone: "overbought", cross: "%K crossed above %D" }],
  [[50, 50, 10], { zone: "oversold", cross: "%K crossed below %D" }],
  [[30, 40, 50], { zone: "neutral", cross: "no cross on the last bar" }],
  [[40, 50], { previous_d: null, cross: null }],
])("the stochastic of closes at %j percent of their range", (closes, reading) => {
  // With a range of 0 to 100 and no slowing, %K equals the close.
  expect(readStochastic(candlesOf(closes.map((close) => [close, 100, 0, close])), [1, 2, 1])).toMatchObject(reading);
});
