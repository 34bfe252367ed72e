/*
 * Checks which source `priceNow` trusts: a tick of the answer's own symbol wins, even after an
 * error, and without one the answer counts only while it is neither stale nor failed.
 */
import { expect, test } from "vitest";
import { priceNow } from "./quote-feed.ts";

const price = (bid: number, symbol = "XAUUSD") => ({ symbol, bid, ask: bid + 0.2 });

test.each([
  ["an answer", { data: price(1) }, undefined, 1],
  ["a pushed tick", { data: price(1) }, price(2), 2],
  ["a tick of the symbol before", { data: price(1) }, price(2, "EURUSD"), 1],
  ["an answer for the symbol before", { data: price(1), stale: true }, undefined, undefined],
  ["an old answer, and none since", { data: price(1), error: "timeout" }, undefined, undefined],
  ["ticks that still come", { data: price(1), error: "timeout" }, price(2), 2],
])("with %s the price is the market's or none", (_, answer, tick, bid) => {
  // Each case overrides only the fields it names.
  expect(priceNow({ stale: false, error: undefined, ...answer }, tick)?.bid).toBe(bid);
});
