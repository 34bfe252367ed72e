/*
 * Checks the arithmetic of grids at one fixed quote: the orders made from a request, their lots
 * and totals, the refusals, and the id read back from an order's comment. Most cases lay a small
 * change over one valid request, so a different result comes from that change. Refusals are
 * compared as the finished sentences and in order, so rewording a reason or moving a check fails
 * here too.
 */
import { describe, expect, it } from "vitest";
import { toAi } from "../../../shared/refusals/refusals.ts";
import { type GridRequest, gridIdOf, gridLegs, gridLot, gridTotals } from "./grid-legs.ts";

/**
 * The spread of 0.5 shows which side a price came from: a BUY grid starts at 2000.5, a SELL grid
 * at 2000.
 */
const gold = { bid: 2000, ask: 2000.5, digits: 2, volume_step: 0.01, volume_min: 0.01 };
const buyLimit: GridRequest = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 2, volume: 0.01 };
const problemsOf = (change: Partial<GridRequest>) => gridLegs({ ...buyLimit, ...change }, gold).problems.map(toAi);
const prices = (change: Partial<GridRequest>) =>
  gridLegs({ ...buyLimit, ...change }, gold).legs.map((leg) => leg.price);

describe("the orders of a grid", () => {
  it("start at market without a first price", () => {
    expect(gridLegs(buyLimit, gold)).toEqual({
      legs: [
        { n: 1, type: "market", price: 2000.5, volume: 0.01 },
        { n: 2, type: "limit", price: 1998.5, volume: 0.01 },
        { n: 3, type: "limit", price: 1996.5, volume: 0.01 },
      ],
      problems: [],
    });
  });

  it("step away from the price as limits and with it as stops", () => {
    // Later prices are worked out from the unrounded start: 1999.999 - 2 = 1997.999, which rounds
    // to 1998.
    expect(prices({ first_price: 1999.999 })).toEqual([2000, 1998, 1996]);
    expect(prices({ kind: "stop" })).toEqual([2000.5, 2002.5, 2004.5]);
    expect(prices({ side: "SELL" })).toEqual([2000, 2002, 2004]);
    expect(prices({ side: "SELL", kind: "stop" })).toEqual([2000, 1998, 1996]);
  });

  it("carry their own stop and target, or a shared one", () => {
    const levels = (change: Partial<GridRequest>) =>
      gridLegs({ ...buyLimit, orders: 2, ...change }, gold).legs.map(({ sl, tp }) => [sl, tp]);
    // Distances count from each order's own price: 2000.5 - 5 and + 3, then 1998.5 - 5 and + 3.
    expect(levels({ sl_mode: "distance", sl: 5, tp_mode: "distance", tp: 3 })).toEqual([
      [1995.5, 2003.5],
      [1993.5, 2001.5],
    ]);
    expect(levels({ side: "SELL", sl_mode: "distance", sl: 5, tp_mode: "price", tp: 1990.001 })).toEqual([
      [2005, 1990],
      [2007, 1990],
    ]);
    // Mode "none" ignores the sl that was given, and a basket target puts no tp on single orders.
    expect(levels({ sl_mode: "none", sl: 5, tp_mode: "basket", basket_profit: 10 })).toEqual([
      [undefined, undefined],
      [undefined, undefined],
    ]);
  });

  // Each lot is worked out from the first, not from the rounded one before it: 0.01 times 1, 1.5,
  // 2.25 and 3.375 rounds to 0.01, 0.02, 0.02 and 0.03. In the last row the least lot lifts 0.01
  // to 0.1, and the multiplier does nothing without its mode.
  it.each<[Partial<GridRequest>, number, number[]]>([
    [{ lot_mode: "multiply", lot_multiplier: 2 }, 0.01, [0.01, 0.02, 0.04, 0.08]],
    [{ lot_mode: "multiply", lot_multiplier: 1.5 }, 0.01, [0.01, 0.02, 0.02, 0.03]],
    [{ lot_mode: "add", lot_add: 0 }, 0.01, [0.01, 0.01, 0.01, 0.01]],
    [{ lot_mode: "add", lot_add: 0.1, volume: 0.1 }, 0.1, [0.1, 0.2, 0.3, 0.4]],
    [{ volume: 0.01, lot_multiplier: 2 }, 0.1, [0.1, 0.1, 0.1, 0.1]],
  ])("%j with a least lot of %d have the lots %j", (change, least, lots) => {
    const facts = { volume_min: least, volume_step: 0.01 };
    expect([0, 1, 2, 3].map((i) => gridLot({ ...buyLimit, ...change }, i, facts))).toEqual(lots);
  });
});

describe("a grid is refused", () => {
  it("with everything that is wrong with the request, and no orders", () => {
    const nothing = {
      orders: 1,
      step: 0,
      volume: Number.NaN,
      first_price: 0,
      lot_mode: "add",
      sl_mode: "price",
    } as const;
    expect(gridLegs({ ...buyLimit, ...nothing, tp_mode: "basket" }, gold).legs).toEqual([]);
    // The sentences come in the order of the checks in requestProblems.
    expect(problemsOf({ ...nothing, tp_mode: "basket" })).toEqual([
      "a grid has 2 to 100 orders",
      "the distance between orders must be above 0",
      "the lot must be above 0",
      "lot_add is needed for lot_mode add",
      "the stop loss price is missing",
      "the profit target of the grid is missing",
      "the price of the first order must be above 0",
    ]);
    // 1990 and 1989.996 both round to 1990. Starting well below the bid keeps this the only
    // problem.
    expect(problemsOf({ step: 0.004, first_price: 1990 })).toEqual([
      "step is too small: neighbouring orders would have the same price. The smallest is 0.01",
    ]);
    expect(problemsOf({ orders: 101, lot_mode: "multiply", lot_multiplier: 0.9, tp_mode: "distance" })).toEqual([
      "a grid has 2 to 100 orders",
      "lot_multiplier of 1 or more is needed for lot_mode multiply",
      "the take profit distance is missing",
    ]);
    expect(problemsOf({ sl: 1990, tp: 2010, basket_profit: 5 })).toEqual([
      "sl needs sl_mode: price or distance",
      "tp needs tp_mode: price or distance",
      "basket_profit needs tp_mode basket",
    ]);
  });

  // Each change breaks exactly one rule. With step 0.5 the market order at 2000.5 is passed over
  // and the first waiting one, at 2000, is judged. Step 1100 leads to 2000.5, 900.5 and -199.5. A
  // level equal to an order's price counts as wrong, so sl 1998.5 fails for two orders.
  it.each<[Partial<GridRequest>, string]>([
    [{ first_price: 2000 }, "the grid's first BUY LIMIT at 2000 must be below the bid 2000"],
    [{ step: 0.5 }, "the grid's first BUY LIMIT at 2000 must be below the bid 2000"],
    [{ side: "SELL", first_price: 2000.5 }, "the grid's first SELL LIMIT at 2000.5 must be above the ask 2000.5"],
    [{ kind: "stop", first_price: 2000 }, "the grid's first BUY STOP at 2000 must be above the ask 2000.5"],
    [
      { side: "SELL", kind: "stop", first_price: 2001 },
      "the grid's first SELL STOP at 2001 must be below the bid 2000",
    ],
    [{ volume: 0.016 }, "volume must be a multiple of 0.01"],
    [{ tp_mode: "basket", basket_profit: 0 }, "the profit target of the grid is missing"],
    [{ step: 1100 }, "the grid reaches a price of 0 or below; use fewer orders or a smaller distance"],
    [
      { sl_mode: "price", sl: 1998.5 },
      "the stop loss 1998.5 is on the wrong side of 2 order(s): for a BUY grid it must be below every order, for a SELL grid above",
    ],
    [
      { side: "SELL", tp_mode: "price", tp: 2001 },
      "the take profit 2001 is on the wrong side of 1 order(s): for a BUY grid it must be above every order, for a SELL grid below",
    ],
  ])("though its orders are known: %j", (change, problem) => {
    expect(problemsOf(change)).toEqual([problem]);
    // The orders are still returned beside the problem, unlike for a request that makes no sense.
    // A missing basket target is the one request problem that keeps them.
    expect(prices(change)).toHaveLength(3);
  });
});

describe("the totals of a grid", () => {
  it("weigh prices by lots, and count stops and targets only when every order has one", () => {
    const { legs } = gridLegs(
      { ...buyLimit, lot_mode: "add", lot_add: 0.01, sl_mode: "price", sl: 1990, tp_mode: "distance", tp: 1 },
      gold,
    );
    // The lots are 0.01, 0.02 and 0.03; at 100 per lot they weigh 1, 2 and 3 in the sums below.
    const totals = gridTotals(legs, "BUY", () => 100, gold);
    expect(totals.volume).toBeCloseTo(0.06);
    expect(totals.average).toBeCloseTo((2000.5 + 2 * 1998.5 + 3 * 1996.5) / 6);
    expect(totals.loss_if_all_sl).toBeCloseTo(-(10.5 + 2 * 8.5 + 3 * 6.5));
    expect(totals.profit_if_all_tp).toBeCloseTo(6);

    const [first, ...others] = legs;
    // One order without levels is enough to make both totals null, since its loss or profit has no
    // end.
    const bare = gridTotals([{ ...first, sl: undefined, tp: undefined }, ...others], "BUY", () => 100, gold);
    expect(bare).toMatchObject({ loss_if_all_sl: null, profit_if_all_tp: null });
    // No volume gives an average of 0 instead of a division by zero.
    expect(gridTotals([], "BUY", () => 100, gold).average).toBe(0);
  });
});

// The id has at most ten digits and must end at a word boundary: "[tp]" may follow, but an
// eleventh digit or a letter may not. Text before the prefix rules the comment out.
it.each([
  ["ZUV grid 6140509", 6140509],
  ["ZUV grid 21090000[tp]", 21090000],
  ["ZUV grid 12345678901", undefined],
  ["ZUV grid 12a", undefined],
  ["my ZUV grid 12", undefined],
  ["ZUV grid ", undefined],
  [undefined, undefined],
])("the comment %j belongs to grid %s", (comment, id) => expect(gridIdOf(comment)).toBe(id));
