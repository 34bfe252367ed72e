/*
 * Checks the arithmetic of a planned grid, the limits set on it, the layout of its labels and
 * brackets, and how running grids are put together from filled and waiting orders. Many cases
 * start from `PLAN`, the defaults for `QUOTE`: five buy limits of 0.01 lot, from 1999 downwards, 1
 * apart. `viewOf` lays a few fields over it and runs the result through `gridPlanView`, so a case
 * names just what it changes. The cases for running grids build their orders with `entry`.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { groupGrids } from "../../core/risk/bundles/group-grids.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { gridLimitProblems } from "./grid-checks.ts";
import {
  defaultGridStep,
  draggedGridPlan,
  gridDefaults,
  gridPlanFromRange,
  gridPlanView,
  moveGridEnd,
} from "./grid-plan.ts";
import { labelledLegs, runningGridMarks } from "./overlay-layout.ts";
import { gridMembers, gridTitle, gridTypeText } from "./running-grid.ts";

/**
 * Twice the spread of 0.5 is 1, and so is a twentieth of a percent of 2000, hence the step of 1. A
 * tick of 0.01 is worth 1 per lot, so a move of 1 brings 100 for a lot and 1 for 0.01 lot.
 */
const QUOTE = {
  bid: 2000,
  ask: 2000.5,
  digits: 2,
  point: 0.01,
  stops_level: 0,
  volume_step: 0.01,
  volume_min: 0.01,
  volume_max: 100,
  tick_value: 1,
  tick_size: 0.01,
  currency_base: "XAU",
  currency_profit: "USD",
};
const PLAN = gridDefaults(QUOTE);
const viewOf = (fields: Partial<GridFormState>, quote = QUOTE) =>
  gridPlanView({ ...PLAN, ...fields }, "XAUUSD", quote, "USD");
const pricesOf = (plan: GridFormState) => viewOf(plan).legs.map(({ price }) => price);

// Bids of 3000, 0.7 and 15,000 give leads of exactly 1.5, 3.5 and 7.5, which go up to 2, 5 and 10.
// In the last two rows a spread of 0.25 needs 0.5, which is just met, while 0.26 needs 0.52 and
// goes on to 1.
test.each([
  [2350, 0.2, 2, 1],
  [1.085, 0.00015, 5, 0.0005],
  [3000, 0, 2, 2],
  [0.7, 0, 5, 0.0005],
  [15_000, 0, 2, 10],
  [1, 0, 2, 0.01],
  [0, 0, 3, 0.001],
  [141.8, 0.25, 2, 0.5],
  [141.8, 0.26, 2, 1],
])("at a bid of %d with a spread of %d and %d digits the orders are %d apart", (bid, spread, digits, step) => {
  expect(defaultGridStep({ bid, ask: bid + spread, digits })).toBe(step);
});

test("no order of a grid is stopped by its own spread, and what a typed stop inside it loses is told", () => {
  // The spread of 5 asks for a room of 10. The buys end at 1986, so their stop is 1976; the sells
  // end at 2024, so theirs is 2034.
  const wide = { ...QUOTE, ask: 2005 };
  const dense = { ...PLAN, first: 1990, step: 1 };
  expect(viewOf(dense, wide)).toMatchObject({ input: { sl: 1976 } });
  expect(viewOf({ ...dense, side: "SELL", first: 2020 }, wide)).toMatchObject({ input: { sl: 2034 } });
  // Five orders of 0.01 lot: the last one alone would lose 1, and each loses 5 at least.
  expect(viewOf({ ...dense, sl: 1985 }, wide).loss).toBeCloseTo(-25);
});

test.each([
  ["BUY", "limit", 1999, 1994, 2000],
  ["SELL", "limit", 2001.5, 2006.5, 2000.5],
  ["BUY", "stop", 2001.5, 2000.5, 2006.5],
  ["SELL", "stop", 1999, 2000, 1994],
] as const)(
  "a new %s %s grid begins at %d, with stops at %d and %d that the guard accepts",
  (side, kind, first_price, sl, tp) => {
    // Buy limits run from 1999 down to 1995, with the stops one step outside at 1994 and 2000. Buy
    // stops run up from 2001.5 to 2005.5, so their stop loss lies next to the first order instead.
    const view = viewOf({ ...gridDefaults(QUOTE, side, kind), tpMode: "price" });
    expect(view).toMatchObject({ problems: [], input: { first_price, sl, tp } });
  },
);

test("what a new grid suggests keeps the broker's minimum distance", () => {
  // 500 points are 5, and `leastRoom` adds twice the spread, so 6 is kept and "more than 5" holds.
  const strict = { ...QUOTE, stops_level: 500 };
  for (const [side, kind] of [
    ["BUY", "limit"],
    ["SELL", "stop"],
  ] as const) {
    const plan = gridDefaults(strict, side, kind);
    for (const mode of ["price", "distance"] as const) {
      const { legs } = viewOf({ ...plan, slMode: mode, tpMode: mode }, strict);
      expect(Math.abs(legs[0].price - QUOTE.bid)).toBeGreaterThan(5);
      // A missing stop falls back to the order's own price: its distance of 0 fails the check
      // instead of being passed over.
      const distances = legs.flatMap(({ price, sl = price, tp = price }) => [
        Math.abs(price - sl),
        Math.abs(tp - price),
      ]);
      expect(Math.min(...distances)).toBeGreaterThan(5);
    }
  }
});

test("a figure that can't be read holds the grid back, where its mode is on", () => {
  // `lotAdd` isn't part of the request while all lots are the same, so the third plan has no
  // problem.
  const problems = [{ volume: Number.NaN }, { expiry: Number.NaN }, { lotAdd: Number.NaN }].map(
    (fields) => viewOf(fields).problems,
  );
  const [figure, minutes] = [expect.stringContaining("4823,15"), expect.stringContaining("harus bilangan bulat")];
  expect(problems).toEqual([[figure], [minutes], []]);
});

test("the request holds only what its modes use", () => {
  const fields = { atMarket: true, lotMode: "multiply", slMode: "none", sl: 1, tpMode: "basket", basket: 12 } as const;
  // `toStrictEqual` also refuses keys that are present but undefined: the unused `sl` and
  // `first_price` must be left out altogether.
  expect(viewOf({ ...fields, expiry: 30 }).input).toStrictEqual({
    ...{ symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 5, step: 1, volume: 0.01, expires_in_minutes: 30 },
    ...{ lot_mode: "multiply", lot_multiplier: 1.5, sl_mode: "none", tp_mode: "basket", basket_profit: 12 },
  });
});

test("until a total target is typed, it is what all orders bring with targets two steps away, in any currency", () => {
  const target = (fields: Partial<GridFormState>, quote = QUOTE) =>
    viewOf({ tpMode: "basket", ...fields }, quote).input.basket_profit;
  // Five orders of 0.01 lot make 10 over two steps, times 150. Below, 2 lots over a distance of 6
  // make 1200, and lots of 0.01 to 0.05, 0.15 in all, make 30.
  expect(target({}, { ...QUOTE, tick_value: 150 * QUOTE.tick_value })).toBe(1500);
  expect(target({ volume: 0.2, orders: 10, step: 3 })).toBe(1200);
  expect(target({ lotMode: "add" })).toBe(30);
  expect(target({ volume: 0.2, basket: 25 })).toBe(25);
  expect(viewOf({ tpMode: "basket" }, { ...QUOTE, tick_value: 0 }).problems).toHaveLength(1);
});

test("the worst case is a figure only where it can be known", () => {
  // The stop at 1994 is 5, 4, 3, 2 and 1 away from the orders, 15 in all; the targets are 2 away
  // from each, 10 in all.
  expect(viewOf({})).toMatchObject({ loss: -15, profit: 10 });
  expect(viewOf({}, { ...QUOTE, tick_value: 0 })).toMatchObject({ loss: null, profit: null });
  expect(viewOf({ slMode: "none" }).loss).toBeNull();
  expect(viewOf({ step: 0 })).toMatchObject({ legs: [], loss: null });
});

test("a dragged range buys below the price and sells above it, from the end nearer to the price", () => {
  // The middle of the range, 1992.5, is below the bid, so it buys. Five orders leave four gaps of
  // 1.25.
  expect(pricesOf(draggedGridPlan(1990, 1995, QUOTE))).toEqual([1995, 1993.75, 1992.5, 1991.25, 1990]);
  expect(draggedGridPlan(2010, 2006, QUOTE)).toMatchObject({ side: "SELL", first: 2006, step: 1 });
  // A range without width gives a step of 0, for which the plan's own step stays.
  expect(gridPlanFromRange(PLAN, 1990, 1990, 2).step).toBe(PLAN.step);
});

test("an end dragged past the other turns the grid around; at market only the step follows", () => {
  expect(pricesOf(moveGridEnd(PLAN, 1987, 1995, 2))).toEqual([1995, 1993, 1991, 1989, 1987]);
  const atMarket = { ...PLAN, atMarket: true, sl: 1991, tp: 2010 };
  expect(moveGridEnd(atMarket, 1992.5, 2000.5, 2)).toMatchObject({ atMarket: true, step: 2, sl: 1991, tp: 2010 });
  // What was typed stays until the grid has come past it.
  expect(moveGridEnd({ ...PLAN, sl: 1986, tp: 1996 }, 1986, 1995, 2)).toMatchObject({ sl: undefined, tp: 1996 });
  const sell = { ...PLAN, side: "SELL", sl: 2020, tp: 2001 } as const;
  // For a sell the target is the lower level. At 2001 it only touches the end, and that already
  // counts as passed.
  expect(moveGridEnd(sell, 2010, 2001, 2)).toMatchObject({ sl: 2020, tp: undefined });
  // 0.01 over four gaps rounds to a step of 0, so the same plan object comes back.
  expect(moveGridEnd(atMarket, 2000.51, 2000.5, 2)).toBe(atMarket);
});

test("each of the account's limits is told, and one that is just met is none", () => {
  const plan = { ...PLAN, lotMode: "add", tpMode: "basket" } as const;
  expect(gridLimitProblems(plan, viewOf(plan), { entriesLeft: 5, maxLot: 0.05, basketOk: true })).toEqual([]);
  expect(gridLimitProblems(plan, viewOf(plan), { entriesLeft: 4, maxLot: 0.04, basketOk: false })).toHaveLength(3);
  // Fewer orders than a grid has can't be asked for.
  for (const entriesLeft of [0, 1]) {
    expect(gridLimitProblems(PLAN, viewOf({}), { entriesLeft })).toEqual([expect.stringContaining("tidak cukup")]);
  }
});

test("crowded orders are labelled as far as there is room, the last always", () => {
  const labelled = (count: number) =>
    labelledLegs(Array.from({ length: count }, (_, i) => i * 10)).flatMap((on, i) => (on ? [i + 1] : []));
  expect(labelled(7)).toEqual([1, 4, 7]);
  // Heights are 10 apart. Order 7 would be next, but is too close to the last one and gives way.
  expect(labelled(8)).toEqual([1, 4, 8]);
});

const MAGIC = 999_001;
const entry = (comment: string, price_open: number, clock: string) => {
  const time = clock && `2024-06-03T${clock}:00Z`;
  return {
    ticket: price_open,
    symbol: "XAUUSD",
    volume: 0.1,
    price_open,
    sl: 0,
    tp: 0,
    comment,
    magic: MAGIC,
    time,
    time_setup: time,
  };
};
const BUY = { type: "BUY", profit: 2, swap: -0.5 } as const;

test("running grids are found by their comment, the latest first", () => {
  const grids = groupGrids(
    [
      { ...entry("ZUV grid 7", 100, "11:00"), ...BUY },
      { ...entry("ZUV grid 7", 98, ""), ...BUY },
      { ...entry("zuv grid 7", 1, "08:00"), ...BUY },
    ],
    [
      { ...entry("ZUV grid 7", 96, "09:05"), type: "BUY_LIMIT" },
      { ...entry("ZUV grid 8", 112, "10:20"), type: "SELL_LIMIT" },
      { ...entry("ZUV grid 8", 110, "10:20"), type: "SELL_LIMIT" },
    ],
    MAGIC,
  );
  // Grid 7 dates from its waiting order at 09:05, not from the 11:00 of a filled one, and so comes
  // after grid 8.
  expect(grids.map((grid) => [gridTitle(grid), gridTypeText(grid), gridMembers(grid)[0].price_open])).toEqual([
    ["Grid 3 Jun, 10.20.00", "Sell Limit", 110],
    ["Grid 3 Jun, 09.05.00", "Buy Limit", 100],
  ]);
  // The comment in small letters isn't counted, so two are filled, and each brings 2 less 0.5.
  expect(grids[1]).toMatchObject({ filled: 2, waiting: 1, average_open: 99, floating: 3 });
  // The first lies above the plot, and keeps its column.
  const marks = runningGridMarks(grids, { top: 0, plotH: 300, y: (price) => (105 - price) * 10 });
  // Prices 100 and 96 lie at 50 and 90; those of grid 8 lie at -50 and -70, so it has no mark.
  expect(marks).toMatchObject([{ x: 16, top: 50, bottom: 90, labelY: 38 }]);
});

test("a grid keeps its name and its place in the list when its orders fill", () => {
  vi.useFakeTimers({ now: new Date(2024, 5, 3, 12) });
  // Registered before the checks, so that the real clock returns even if one fails.
  onTestFinished(() => void vi.useRealTimers());
  const filled = [{ ...entry("ZUV grid 3090507", 100, "11:00"), ...BUY }];
  const waiting = [{ ...entry("ZUV grid 3090540", 98, "09:05"), type: "BUY_LIMIT" as const }];
  // The comment's number gives the start: 3090507 is the 3rd at 09:05:07, whatever the orders' own
  // times are.
  expect(groupGrids(filled, waiting, MAGIC).map(gridTitle)).toEqual(["Grid 09.05.40", "Grid 09.05.07"]);
  // Made on the last day that May has, and left open since.
  expect(groupGrids([{ ...filled[0], comment: "ZUV grid 31235959" }], [], MAGIC)[0].started).toBe(
    "2024-05-31T23:59:59Z",
  );
});

test("a grid with a profit that wasn't given has no floating result", () => {
  // JSON writes NaN as null, so the round trip gives a profit of null that the types don't show.
  const unread = JSON.parse(JSON.stringify({ ...entry("ZUV grid 7", 100, "11:00"), ...BUY, profit: Number.NaN }));
  // Added up as it is, null would count as 0 and leave -0.5, which looks like a real result.
  expect(groupGrids([unread], [], MAGIC)[0].floating).toBeNaN();
});
