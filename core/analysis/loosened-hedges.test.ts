/*
 * Closes some lots of small hedged accounts and checks which side is then told as standing alone,
 * and how many of its positions have a stop.
 */
import { expect, test } from "vitest";
import { loosenedHedges } from "./loosened-hedges.ts";
import { position } from "./sample-account.ts";

const buy = position("BUY", 0.5, 2000, { ticket: 1 });
const sell = position("SELL", 0.5, 2000, { ticket: 2 });
const stopped = position("BUY", 0.2, 2000, { ticket: 3, sl: 1990 });
const gold = { symbol: "XAUUSD", side: "BUY" } as const;

// A row holds the open positions, pairs of ticket and lots to close, and what is told. In the
// second, 0.7 lots bought against 0.5 sold are 0.2 net; closing 0.2 of the sell makes that 0.4,
// which is more.
test.each([
  ["the whole of one side", [buy, sell], [[2, 0.5]], [{ ...gold, volume: 0.5, stops: "none" }]],
  ["a part of it", [buy, stopped, sell], [[2, 0.2]], [{ ...gold, volume: 0.4, stops: "some" }]],
  ["the larger side", [stopped, sell], [[2, 0.5]], [{ ...gold, volume: 0.2, stops: "all" }]],
  ["a part of the larger side", [stopped, sell], [[2, 0.2]], []],
  [
    "both sides",
    [buy, sell],
    [
      [1, 0.5],
      [2, 0.5],
    ],
    [],
  ],
  ["what a side has beyond the other", [buy, stopped, sell], [[3, 0.2]], []],
  ["what nothing goes against", [buy, stopped, { ...sell, symbol: "EURUSD" }], [[1, 0.5]], []],
] as const)(
  "closing %s of a hedge tells what stands alone only where that is more than before, or the other side",
  (_, open, closing, told) => {
    expect(loosenedHedges(open, new Map(closing))).toEqual(told);
  },
);
