/*
 * Checks that, in English, a price alert still waiting reads in the present tense, "rises" or
 * "falls", followed by its threshold.
 */
import { expect, test } from "vitest";
import { eaAlertText } from "./alert-kinds.ts";
import { setLang } from "./i18n/t.ts";

test("an alert that waits isn't worded as if it had fired", () => {
  setLang("en");
  const words = (kind: string) => eaAlertText({ symbol: "XAUUSD", kind, threshold: 4911 });
  expect(["price_above", "price_below"].map(words)).toEqual([
    "XAUUSD price rises above 4911",
    "XAUUSD price falls below 4911",
  ]);
});
