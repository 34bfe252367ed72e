/*
 * Checks the pure functions behind the panel: which symbol, positions and orders a view shows, how
 * they are sorted and held in place, and what the figures add up to. The cases share a few small
 * positions and orders, so the expected ticket numbers follow from the profits, prices and quotes
 * set at the top.
 */
import { expect, test } from "vitest";
import { gold } from "../../../core/analysis/sample-account.ts";
import type { ListedOrder, ListedPosition } from "../../closing/position-rules.ts";
import { type PositionsViewState, positionsView } from "../list-views.ts";
import { levelResultOf, levelSums, listFigures } from "./figures.ts";
import { pricesFor, scopeOf, shownOrders, shownPositions, sortedByColumn } from "./lists.ts";
import { inPlaces, placesOf } from "./steady-order.ts";

/**
 * Zero for `sl` and `tp` means that there is no such level.
 */
const ENTRY = { symbol: "XAUUSD", volume: 0.1, price_open: 100, sl: 0, tp: 0, magic: 1, own: true, comment: "" };
/**
 * A BUY that went from 100 to 101 and made 10, so each unit of price is worth 10 by its own
 * profit. The given fields come last and win.
 */
const position = (ticket: number, fields: Partial<ListedPosition>): ListedPosition => ({
  ...{ ...ENTRY, ticket, type: "BUY", price_current: 101, profit: 10, swap: 0, time: "" },
  ...fields,
});
/**
 * `time_setup` has to be there even when empty: `sortedByColumn` tells an order from a position by
 * that key.
 */
const order = (ticket: number, type: ListedOrder["type"], price_open: number, symbol = "XAUUSD"): ListedOrder => ({
  ...{ ...ENTRY, ticket, type, price_open, symbol, time_setup: "", time_expiration: "GTC" },
});
const viewOf = (fields: Partial<PositionsViewState>) => ({ ...positionsView("").get(), ...fields });
const tickets = (rows: readonly { ticket: number }[]) => rows.map(({ ticket }) => ticket);
const can = ({ own }: { own?: boolean }) => own === true;
/**
 * US500 has no quote on purpose. `shownOrders` then takes the order's own price, which makes its
 * distance 0, and the column "now" takes 0.
 */
const priceFor = pricesFor({ XAUUSD: { bid: 95.5, ask: 99 } });

/**
 * Profits of 0, -4, 10 and 7; only ticket 4 isn't manageable.
 */
const POSITIONS = [
  position(1, { profit: 0 }),
  position(2, { type: "SELL", profit: -4 }),
  position(3, {}),
  position(4, { own: false, profit: 7 }),
];
/**
 * Distances are 99/95 - 1, about 4.2%, for ticket 1, about 3.5% for ticket 2 (95.5 against 99),
 * and 0 for ticket 3.
 */
const ORDERS = [order(1, "BUY_LIMIT", 95), order(2, "SELL_STOP_LIMIT", 99), order(3, "BUY_STOP", 500, "US500")];

test.each([
  [{}, "XAUUSD", undefined],
  [{ all: false }, "XAUUSD", "XAUUSD"],
  [{ all: false, sym: "US500" }, "XAUUSD", "US500"],
  [{ all: false }, "", undefined],
])("the view %j beside the chart of %j shows %j", (fields, chart, scope) => {
  expect(scopeOf(viewOf(fields), chart)).toBe(scope);
});

// A profit of exactly 0 counts among the losers, so "lose" shows ticket 1 as well as 2. The last
// row presses both sides, which narrows nothing.
test.each<[Partial<PositionsViewState>, number[], number[]]>([
  [{}, [3, 4, 1, 2], [3, 2, 1]],
  [{ f: "lose", of: "stop" }, [1, 2], [3, 2]],
  [{ f: "win", own: true, of: "limit" }, [3], [1]],
  [{ sell: true }, [2], [2]],
  [{ sell: true, buy: true, sort: "oldest", osort: "far" }, [1, 2, 3, 4], [1, 2, 3]],
])("the view %j shows the positions %j and the orders %j", (fields, positions, orders) => {
  expect(tickets(shownPositions(POSITIONS, viewOf(fields), can))).toEqual(positions);
  expect(tickets(shownOrders(ORDERS, viewOf(fields), can, priceFor))).toEqual(orders);
});

test("the orders of several symbols are as near as their share of the price", () => {
  // Gold is 1 away from its price and the euro only 0.12, but as shares that is about 0.02%
  // against 11%, so gold comes first.
  const [gold, euro] = [
    { ...ORDERS[0], ticket: 8, price_open: 4769 },
    { ...ORDERS[0], ticket: 9, price_open: 1.08 },
  ];
  // Both orders are copies with the same symbol, so the price is chosen by the size of
  // `price_open`.
  const priceOf = ({ price_open }: { price_open: number }) => (price_open > 2 ? 4770 : 1.2);
  expect(tickets(shownOrders([euro, gold], viewOf({ sort: "oldest", osort: "near" }), can, priceOf))).toEqual([8, 9]);
});

test("a column sorts by what it shows, and keeps the order of equals", () => {
  expect(tickets(sortedByColumn(POSITIONS, { col: "type", dir: -1 }, String, priceFor))).toEqual([2, 1, 3, 4]);
  // Without a quote 3 sorts as 0, then 2 at the bid of 95.5, then 1 at the ask of 99.
  expect(tickets(sortedByColumn(ORDERS, { col: "now", dir: 1 }, String, priceFor))).toEqual([3, 2, 1]);
});

test("under the pointer rows keep their places, whatever the price does to their order", () => {
  const places = placesOf(POSITIONS);
  // Ticket 1 has gone, 5 is new and the others are reversed. The new one gets place 4, the size of
  // the map, and so lands behind those that had a place.
  const later = [position(5, {}), ...POSITIONS.slice(1).reverse()];
  expect(tickets(inPlaces(later, places))).toEqual([2, 3, 4, 5]);
  // Without places the very same array comes back, not a copy.
  expect(inPlaces(later, undefined)).toBe(later);
});

// The move from 100 to 98 is -2. With a worth of 50 and a volume of 0.1 that makes -10; without
// one the own profit of 10 per unit makes -20. A profit under 1, or a price that hasn't moved,
// gives no basis for an estimate.
test.each<[Partial<ListedPosition>, number | undefined, number | undefined]>([
  [{}, 50, -10],
  [{ type: "SELL" }, 50, 10],
  [{}, undefined, -20],
  [{ profit: 0.9 }, undefined, undefined],
  [{ price_current: 100 }, undefined, undefined],
])("a position with %j, a unit of price worth %s, makes %s at 98", (fields, worth, result) => {
  const facts = worth === undefined ? undefined : gold({ tick_size: 1, tick_value: worth });
  expect(levelResultOf(position(1, fields), 98, facts, "USD")).toBe(result);
});

test("a stop without a result is neither summed nor counted as missing", () => {
  // The first makes -20 at its stop, the second has a stop but too small a profit to estimate
  // from, and the third has no stop. With no result at any target, `tp` is undefined rather than
  // 0.
  const shown = [position(1, { sl: 98 }), position(2, { sl: 98, profit: 0.5 }), position(3, {})];
  expect(levelSums(shown, {}, "USD")).toEqual({ sl: -20, tp: undefined, withoutSl: 1 });
});

test("what has just closed, or isn't the program's, is not offered for closing", () => {
  const { closable, winners, ...counts } = listFigures(POSITIONS, new Set([1]), can);
  // The floating sum of 13 is -4 + 10 + 7: it still includes ticket 4, which is locked, but no
  // longer ticket 1.
  expect([tickets(closable), tickets(winners), counts]).toEqual([[2, 3], [3], { floating: 13, losing: 1, locked: 1 }]);
});

test("a profit that the terminal didn't give is no loss, and leaves the sum unknown", () => {
  // The round trip through JSON turns NaN into null. As `null <= 0` is true in JavaScript, a bare
  // comparison would take it for a loss.
  const shown = JSON.parse(JSON.stringify([position(1, { profit: Number.NaN }), position(2, {})]));
  expect(listFigures(shown, new Set(), can).floating).toBeNaN();
  expect(shownPositions(shown, viewOf({ f: "lose" }), can)).toEqual([]);
});
