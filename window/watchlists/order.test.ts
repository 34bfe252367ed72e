/*
 * Checks how rows are filtered, sorted and moved, on five small rows that cover the edge cases: no
 * scan, a failed scan, a null RSI and an RSI right at the filter's limit. Symbols are single
 * letters, so an expected order is written as one word.
 */
import { expect, test } from "vitest";
import { type WatchFilter, watchFilterText } from "./filters.ts";
import { displayOrder, dropped, inOwnOrder, nextSort, swapped, type WatchRow, type WatchSort } from "./order.ts";
import { scanned } from "./testing.ts";

/**
 * F is the only favourite. A row given no chg keeps undefined, which must sort last.
 */
const row = (symbol: string, scan: WatchRow["scan"], chg?: number): WatchRow => ({
  ...{ symbol, base: symbol, favourite: symbol === "F", scan },
  quote: { bid: 1, chg },
});
const ROWS = [
  row("D", undefined),
  row("B", scanned("B", { rsi: 29.4, rating: "strong_buy", rating_level: 4 }), -1),
  row("C", { symbol: "C", error: "not enough history yet" }, 2),
  row("F", scanned("F", { rsi: null })),
  row("A", scanned("A", { rsi: 29.5, rating: "sell", rating_level: 1 }), 0),
];
/**
 * The gap skips C, which is used as ROWS[2] below.
 */
const [D, B, , F, A] = ROWS;
/**
 * A has exactly 29.5 and must fail "lt", while B at 29.4 passes.
 */
const RSI_LOW: WatchFilter = { field: "rsi", op: "lt", value: 29.5 };
const NOT_SELL: WatchFilter = { field: "rating", op: "ne", value: "sell" };

// F leads wherever it is shown, being the favourite. Rows without a value close the list in both
// directions and keep their given order: by rate, B (4) and A (1) come before D and C. NOT_SELL
// drops D and C too, as they have no figures, and RSI_LOW drops F for its null RSI.
test.each<[string, WatchFilter[], WatchSort | undefined]>([
  ["FDBCA", [], undefined],
  ["FABCD", [], { key: "sym", dir: 1 }],
  ["FCABD", [], { key: "chg", dir: -1 }],
  ["FBACD", [], { key: "chg", dir: 1 }],
  ["FABDC", [], { key: "rsi", dir: -1 }],
  ["FBADC", [], { key: "rate", dir: -1 }],
  ["FB", [NOT_SELL], undefined],
  ["B", [NOT_SELL, RSI_LOW], undefined],
])("%s are shown under the filters %j and the sort %j", (shown, filters, sort) => {
  expect(displayOrder(ROWS, filters, sort).map(({ symbol }) => symbol)).toEqual([...shown]);
});

test("a filter reads as a sentence", () => {
  expect([RSI_LOW, NOT_SELL].map(watchFilterText)).toEqual(["RSI < 29,50", "Rating: bukan Jual"]);
});

test("a column sorts one way, the other way, and not at all", () => {
  // The sort by symbol before it has no say: another column starts at its own first direction, -1
  // for rsi.
  const first = nextSort({ key: "sym", dir: 1 }, "rsi");
  const second = nextSort(first, "rsi");
  expect([first?.dir, second?.dir, nextSort(second, "rsi")]).toEqual([-1, 1, undefined]);
});

test("rows move among their like only", () => {
  const symbols = [..."DBCFA"];
  expect(dropped(symbols, D, A, true)?.join("")).toBe("BCFAD");
  expect(dropped(symbols, A, B, false)?.join("")).toBe("DABCF");
  expect(swapped(symbols, A, ROWS[2])?.join("")).toBe("DBAFC");
  // The first drop would put D where it already is; the other two would cross the line between
  // favourites and the rest.
  for (const none of [dropped(symbols, D, B, false), dropped(symbols, F, D, false), swapped(symbols, D, F)]) {
    expect(none).toBeUndefined();
  }
  // X is not in the list and falls out; A and C, never placed by the user, follow D and B.
  expect(inOwnOrder([..."ABCD"], [..."DXB"]).join("")).toBe("DBAC");
});
