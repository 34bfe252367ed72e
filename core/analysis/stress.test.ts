/*
 * Works the stress test through on small accounts whose figures can be checked by hand: positions
 * and pending orders are carried along a list of price moves, and a row tells lots, equity, margin
 * and status after each move. The cases start from one shared long position and replace single
 * inputs, so a change to it shifts expected numbers throughout. Grids get their closing prices
 * from closedAtTarget before they are fed in, and one stop-out is compared with the estimate of
 * analyzeGrid.
 */
import { expect, test } from "vitest";
import { analyzeGrid } from "./grid.ts";
import { closedAtTarget } from "./grid-target.ts";
import { account, gold, order, position } from "./sample-account.ts";
import { defaultMoves, niceMove, type StressInput, stressTest } from "./stress.ts";

/**
 * One dollar of price is worth 0.5 * 100 = 50 here, and the margin is 0.5 * 2000 = 1000, so the
 * stop-out at 50% comes at an equity of 500. The expected rows start from an equity of 10,000,
 * which already contains the profit of -10.
 */
const LONG: StressInput = {
  symbol: "XAUUSD",
  positions: [position("BUY", 0.5, 2000)],
  orders: [],
  account: account({ profit: -10, margin: 1000, stop_out_level: 50, margin_call_level: 100 }),
  info: gold(),
  valuePerPoint: 100,
  marginPerLot: 2000,
};

test("orders fill on the way down, take margin and bring the stop-out nearer", () => {
  const orders = [order("BUY_LIMIT", 0.5, 1950), order("BUY_LIMIT", 9, 2001), order("SELL_LIMIT", 0.2, 2010)];
  const result = stressTest({ ...LONG, orders, moves: [20, -50, -110, -120] });
  // Object.values makes the order of the row's properties part of the test. At +20 the long wins
  // 1000 and the 0.2 lots sold at 2010 lose 210 at an ask of 2020.5, so equity is 10,790 and
  // margin 1000 + 400. At -110 the long has lost 5500 and the lots bought at 1950 another 3000.
  expect(result.rows.map(Object.values)).toEqual([
    // What was sold closes at the ask, half a dollar higher.
    [20, 2020, 1, 0.2, 0.3, 780, 10_790, 1400, 770.71, "ok"],
    [-50, 1950, 1, 0.5, 1, -2510, 7500, 2000, 375, "ok"],
    [-110, 1890, 1, 0.5, 1, -8510, 1500, 2000, 75, "margin_call"],
    [-120, 1880, 1, 0.5, 1, -9510, 500, 2000, 25, "stop_out"],
  ]);
  // Equity is 1000 there, half of the margin.
  expect(result).toMatchObject({ stop_out_price: 1885, stop_out_move: -115 });
  expect(result.notes).toEqual([
    "3 pending order(s) on XAUUSD are filled in the scenarios when the price reaches them.",
    "Other symbols are assumed to stand still; swap and spread widening are ignored.",
    expect.stringContaining("analyze_grid estimates one without them"),
  ]);
});

test("what the stops would hold is told beside rows that ignore them", () => {
  const positions = [
    position("BUY", 0.5, 2000, { sl: 1990 }),
    position("SELL", 0.1, 2000, { sl: 2005 }),
    position("BUY", 1, 2000),
  ];
  const { notes } = stressTest({ ...LONG, positions });
  // The BUY loses 10 * 50 = 500 at its stop and the SELL 5 * 10 = 50. The third position has no
  // stop and stays out of both the count and the sum.
  expect(notes[0]).toMatch(/^Stop losses are not applied.* 2 position\(s\) on XAUUSD have one.* with -550 together\.$/);

  const orders = [{ ...order("BUY_LIMIT", 0.5, 1990), sl: 1980 }, order("BUY_LIMIT", 1, 1980)];
  // For a waiting order the loss runs from its own price to its stop: 10 dollars on 0.5 lots.
  const [waiting] = stressTest({ ...LONG, positions: [], orders }).notes;
  expect(waiting).toMatch(/^Stop losses are not applied.* 1 order\(s\) on XAUUSD that wait.* with -500 together\.$/);
});

test("a take profit closes one side of a hedge, and the other runs alone", () => {
  const positions = [position("BUY", 0.5, 2000, { tp: 2010 }), position("SELL", 0.5, 2000)];
  // The moves go to both sides of the take profit: up to +5 the two sides cancel out, and only at
  // +100 has the BUY gone.
  const result = stressTest({ ...LONG, positions, moves: [-100, 5, 100] });
  expect(result.rows).toMatchObject([
    { net_lots: 0, equity: 10_000, floating: -10 },
    { net_lots: 0, equity: 10_000, floating: -10 },
    // 500 won at 2010; the SELL has lost 5000. Alone it may take as much margin as both did.
    { net_lots: -0.5, equity: 5500, floating: -5010, margin: 1000 },
  ]);
  // Equity is 500 at 2200, half of the margin.
  expect(result.stop_out_price).toBe(2200);
  expect(result.notes).toContainEqual(expect.stringContaining("1 position(s) on XAUUSD are closed"));
});

test("what is left of a hedge takes its full margin, also where the broker charged only what its sides differ by", () => {
  // The broker charges for the difference of 0.05 lots, which is 100. Once the BUY closes, 2.05
  // lots stand alone and take 4100; keeping the 100 would make the account look far safer than it
  // is. Equity is 10,000 + 2000 - 4100 = 7900.
  const positions = [position("BUY", 2, 2000, { tp: 2010 }), position("SELL", 2.05, 2000)];
  const net = account({ margin: 100, stop_out_level: 50, margin_call_level: 100 });
  expect(stressTest({ ...LONG, positions, account: net, moves: [5, 20] }).rows).toMatchObject([
    { margin: 100, status: "ok" },
    { net_lots: -2.05, equity: 7900, margin: 4100, margin_level_pct: 192.68 },
  ]);
});

test("what closes of a hedge gives back the margin that the rest doesn't take", () => {
  const positions = [position("BUY", 5, 2000, { tp: 2010 }), position("SELL", 1, 2000)];
  const both = account({ margin: 12_000 });
  const margins = (more: readonly (typeof positions)[number][]) =>
    stressTest({ ...LONG, positions: [...positions, ...more], account: both, moves: [5, 20] }).rows.map(
      ({ margin }) => margin,
    );
  // The margin of 12,000 covers all six lots; the one SELL that is left takes 2000.
  expect(margins([])).toEqual([12_000, 2000]);
  // What other symbols take stays.
  const other = position("SELL", 5, 1, { symbol: "EURUSD" });
  // The 300 for the other symbol is added to what the rest of the hedge takes: 2000 + 300.
  const beside = { positions: [...positions, other], account: account({ margin: 12_300 }), marginElsewhere: 300 };
  expect(stressTest({ ...LONG, ...beside, moves: [20] }).rows).toMatchObject([{ margin: 2300 }]);
  // Also where the broker charged only what the sides differ by.
  const net = { ...beside, account: account({ margin: 800 }), marginPerLot: 125 };
  // Here 800 is four lots of difference at 125, plus 300. The SELL left alone takes 125, so 425
  // remain.
  expect(stressTest({ ...LONG, ...net, moves: [20] }).rows).toMatchObject([{ margin: 425 }]);
  // Two sides are left, and nobody knows what a broker takes for them.
  expect(margins([position("BUY", 1, 2000)])).toEqual([12_000, 12_000]);
});

test("beside other symbols a take profit gives back what its lots take", () => {
  const other = position("SELL", 5, 1, { symbol: "EURUSD" });
  const positions = [position("BUY", 0.4, 2000, { tp: 2010 }), other];
  // No marginElsewhere is given, so the closed lots are subtracted from the total: 1500 - 0.4 *
  // 2000 = 700.
  const input = { ...LONG, positions, account: account({ margin: 1500 }), moves: [20] };
  expect(stressTest(input).rows).toMatchObject([{ margin: 700 }]);
});

test("nobody is safe once orders fill whose margin isn't known", () => {
  const orders = [order("BUY_LIMIT", 0.5, 1950)];
  const result = stressTest({ ...LONG, orders, marginPerLot: null, moves: [-20, -60, -150] });
  // At -60 the order has filled and the margin level can't be told. At -150 the losses of 7500 and
  // 5000 exceed the equity, so it is a stop-out whatever the margin would be.
  expect(result).toMatchObject({
    rows: [{ status: "ok" }, { status: "unknown", margin_level_pct: null }, { status: "stop_out" }],
    stop_out_unknown: true,
  });
  // The account is stopped out before this one fills.
  const late = stressTest({ ...LONG, orders: [order("BUY_LIMIT", 0.5, 1700)], marginPerLot: null });
  expect(late).toMatchObject({ stop_out_price: 1810, stop_out_unknown: false });
});

test("an order that fills closes at its take profit, too, and wins nothing from there on", () => {
  const orders = [{ ...order("SELL_STOP", 0.5, 1990), tp: 1980 }];
  const result = stressTest({ ...LONG, positions: [], orders, moves: [-15, -100] });
  // At -15 the SELL would close at the ask of 1985.5, 4.5 below its price, and floats 225. At -100
  // it has closed with 500, which stays in equity but leaves what floats, and its margin is given
  // back.
  expect(result.rows).toMatchObject([
    { net_lots: -0.5, equity: 10_225, floating: 215 },
    { net_lots: 0, equity: 10_500, floating: -10, margin: 1000 },
  ]);
  expect(result.notes).toContainEqual(expect.stringContaining("1 pending order(s) on XAUUSD are filled"));
});

test("a grid closes as a whole at its total target, and leaves the other side of a hedge alone", () => {
  // Together they lack 80, which they have at 2004, or with what fills at 2002 at 2003.
  const positions = [position("BUY", 0.1, 2000), position("BUY", 0.1, 2005, { profit: -50, swap: -5 })];
  // The last order lies beyond the price at which the grid closes, so it must not fill on the way
  // to +20.
  const orders = [order("BUY_LIMIT", 0.1, 1990), order("BUY_STOP", 0.2, 2002), order("BUY_STOP", 1, 2010)];
  const tickets = [...positions, ...orders].map(({ ticket }) => ticket);
  const grid = closedAtTarget({ positions, orders }, { tickets, target: 25 }, gold(), 100);
  // At 2002.5 the first two lots have won 50 and the stop order 10. At 2003 the gains are 60 and
  // 20, and the grid closes with those 80 for good, though the move goes on to 2020.
  expect(stressTest({ ...LONG, ...grid, moves: [-20, 2.5, 20] }).rows).toMatchObject([
    { filled_orders: 1, net_lots: 0.3, equity: 9500 },
    { filled_orders: 1, net_lots: 0.4, equity: 10_060 },
    { filled_orders: 1, net_lots: 0, equity: 10_080 },
  ]);
  // Without orders the target is reached at 2004. The grid keeps its 80, while the SELL runs on
  // and loses 20 * 20 = 400.
  const alone = closedAtTarget({ positions, orders: [] }, { tickets, target: 25 }, gold(), 100).positions;
  const hedge = [...alone, position("SELL", 0.2, 2000)];
  const { rows, notes } = stressTest({ ...LONG, positions: hedge, moves: [20] });
  expect(rows).toMatchObject([{ net_lots: -0.2, equity: 9680 }]);
  expect(notes).toContainEqual(expect.stringContaining("2 position(s) on XAUUSD are closed"));
});

test("what is closed at its take profit takes no margin any more", () => {
  const positions = [position("BUY", 0.4, 2000, { tp: 2010 }), position("BUY", 0.1, 2000, { tp: 2030 })];
  // With nothing left open there is no margin to divide by, so the level is null and the status is
  // still ok.
  expect(stressTest({ ...LONG, positions, moves: [5, 20, 50] }).rows).toMatchObject([
    { net_lots: 0.5, margin: 1000 },
    { net_lots: 0.1, margin: 200 },
    { net_lots: 0, margin: 0, margin_level_pct: null, status: "ok" },
  ]);
});

test("what is closed at its take profit leaves no swap behind in what floats", () => {
  const floating = (swap: number) =>
    stressTest({ ...LONG, positions: [position("BUY", 0.4, 2000, { tp: 2010, swap })], moves: [20] }).rows[0].floating;
  // The account's profit of -10 includes the swap, which has to go when its position closes:
  // taking out -7 leaves 7 more than taking out 0.
  expect(floating(-7) - floating(0)).toBe(7);
});

test.each(["SELL_STOP", "SELL_STOP_LIMIT"] as const)("nobody can count on a %s that would protect", (type) => {
  // The stop order would reduce the long on the way down, so counting on it would flatter the
  // result. The limit order adds to the long and is counted.
  const orders = [order(type, 0.5, 1990), order("BUY_LIMIT", 0.5, 1950)];
  const result = stressTest({ ...LONG, orders, moves: [-5, -110] });
  // As without it; what adds to the exposure is filled.
  expect(result).toMatchObject({
    rows: [{ filled_orders: 0 }, { filled_orders: 1, net_lots: 1, equity: 1500, status: "margin_call" }],
    ...{ stop_out_price: 1885, protection_left_out: true },
  });
  expect(result.notes).toContainEqual(expect.stringContaining("may not fill"));
  // Where it does harm, it is filled.
  const harmful = stressTest({ ...LONG, orders: [order("SELL_LIMIT", 5, 2010)], moves: [5, 20] });
  // Five lots sold against a long of 0.5 leave the account net short, so this order is no
  // protection although it is on the opposite side.
  expect(harmful).toMatchObject({ rows: [{}, { filled_orders: 1 }], protection_left_out: false });
});

test("orders that wait on the other side can stop the account out there", () => {
  const orders = [order("SELL_LIMIT", 5, 2010)];
  const stopOut = (positions: StressInput["positions"]) => stressTest({ ...LONG, positions, orders }).stop_out_price;
  // 5 lots take 10,000 of margin: half of that is left when they are about 10 against them.
  expect([stopOut(LONG.positions), stopOut([])]).toEqual([2020.56, 2018.5]);
});

// Each stop-out is the loss that equity can bear, divided by the worth of a dollar: 9500 / 50 =
// 190 for the long, and the same distance up from an ask of 2000.5 for the short. A position of
// 0.01 lots loses at most 2000 even at a price of 0, so there is no stop-out. The order alone
// starts to lose at 1950 and reaches the level 190 lower.
test.each<[string, Partial<StressInput>, number | null, string]>([
  ["a long", {}, 1810, "Other symbols"],
  ["a short, from the ask", { positions: [position("SELL", 0.5, 2000)] }, 2190.5, "Other symbols"],
  ["levels in money", { account: account({ stop_out_mode: "money", stop_out_level: 5000 }) }, 1900, "Other symbols"],
  ["no margin: at an equity of 0", { account: account(), marginPerLot: null }, 1800, "The account reports 0 margin"],
  ["too small to be stopped out", { positions: [position("BUY", 0.01, 2000)] }, null, "Other symbols"],
  ["nothing open", { positions: [], account: account(), marginPerLot: null }, null, "No margin in use"],
  [
    "orders alone: at the level of the margin that another symbol uses",
    {
      positions: [position("SELL", 5, 1, { symbol: "EURUSD" })],
      orders: [order("BUY_LIMIT", 0.5, 1950)],
      marginPerLot: null,
    },
    1760,
    "The margin per lot of XAUUSD is not known",
  ],
  [
    "beside another symbol",
    { positions: [...LONG.positions, position("SELL", 5, 1, { symbol: "EURUSD" })] },
    1810,
    "Other symbols",
  ],
  ["no tick value", { valuePerPoint: 0 }, null, "the broker gave no tick value for XAUUSD"],
])("the stop-out of %s", (_, input, price, firstNote) => {
  const { stop_out_price, notes } = stressTest({ ...LONG, ...input });
  expect(stop_out_price).toBe(price);
  expect(notes[0]).toContain(firstNote);
});

test("on an account in euros the dollars of EURUSD are changed at the price that they come to", () => {
  const info = gold({ bid: 1.25, ask: 1.25, digits: 5, currency_base: "EUR" });
  // Bought at 1.25 and at 1.00: at 1.00 the one has lost 2500 dollars, the other all that it had won.
  const positions = [position("BUY", 0.1, 1.25), position("BUY", 0.1, 1, { profit: 2000 })];
  // The 80,000 is 100,000 dollars a lot in euros at 1.25. At 1.00 the first position has lost 2500
  // euros and the other its 2000, which leaves 5500.
  const euros = { ...LONG, info, positions, account: account({ currency: "EUR" }), valuePerPoint: 80_000 };
  const equityAt = (input: StressInput) => stressTest({ ...input, moves: [-0.25] }).rows[0].equity;
  expect(equityAt(euros)).toBe(5500);
  // At a fixed rate each position loses 0.1 * 80,000 * 0.25 = 2000 instead.
  expect(equityAt({ ...euros, account: account() })).toBe(6000);
  // What was closed on the way keeps the euros that it brought: 2000 dollars at 1.05.
  const sold = position("SELL", 0.1, 1.25, { tp: 1.05 });
  expect(equityAt({ ...euros, positions: [sold] })).toBeCloseTo(11_904.76, 2);
});

// A yen is worth 200 at a price of 150 and 200 * 150 / 112.5 = 266.67 at 112.5, so there 37.5 of
// price already costs 10,000. In the other two pairs its worth stays at 200, and it takes 50.
test.each([
  ["USD", "JPY", 112.5],
  ["USD", "IDR", 100],
  ["EUR", "JPY", 100],
])("on an account in rupiah the dollar stands still, and %s%s stops a long out at %d", (base, profit, price) => {
  const info = gold({ bid: 150, ask: 150, digits: 3, currency_base: base, currency_profit: profit });
  // The equity of 10,000 is 50 of price, or less where each yen becomes dearer on the way.
  const input = { info, positions: [position("BUY", 1, 150)], valuePerPoint: 200, marginPerLot: null };
  expect(stressTest({ ...LONG, ...input, account: account({ currency: "IDR" }) }).stop_out_price).toBe(price);
});

test("an index in the account's own currency loses the same for every point", () => {
  const info = gold({ bid: 28_000, ask: 28_000, currency_base: "USD" });
  const positions = [position("SELL", 1, 28_000)];
  const result = stressTest({ ...LONG, info, positions, valuePerPoint: 1, marginPerLot: 1400, moves: [3000] });
  expect(result.rows[0].equity).toBe(7000);
  // Half of the margin of 1000 is left.
  expect(result.stop_out_price).toBe(37_500);
  // The estimate for the grid must arrive at the same price by its own way: 10,000 - 9500 = 500
  // after 9500 points.
  const estimate = analyzeGrid("XAUUSD", positions, [], { ...info, tick_value: 0.01 }, LONG.account).stop_out_estimate;
  expect(estimate?.approx_price).toBe(37_500);
});

test("a move that ends on an order's price fills it, whatever binary makes of the sum", () => {
  // The sum of 1.1 and -0.0025 may land a hair beside 1.0975 in doubles, which must not keep the
  // order from filling.
  const input = { info: gold({ bid: 1.1, digits: 5 }), orders: [order("BUY_LIMIT", 1, 1.0975)], moves: [-0.0025] };
  expect(stressTest({ ...LONG, ...input }).rows[0].filled_orders).toBe(1);
});

test("moves are distances that a person would name", () => {
  // 96 goes up to 100 and 125 goes down to it, so this is not plain rounding down. Zero and
  // negative distances give 0, not an error.
  expect([125, 3.5, 6.25, 8.75, 0.0125, 96, 0, -1].map(niceMove)).toEqual([100, 3, 5, 7.5, 0.01, 100, 0, 0]);
  // The second argument is the side of the exposure: a short gets four moves up and two down. With
  // an empty list of moves the long below gets the mirror image, most of them where it loses.
  expect(defaultMoves(1.085, -1)).toEqual([-0.025, -0.01, 0.01, 0.025, 0.05, 0.1]);
  expect(stressTest({ ...LONG, moves: [] }).rows.map(({ move }) => move)).toEqual([-200, -100, -50, -20, 20, 50]);
});

test("on a netting account it is told that orders are counted beside the position which they would change", () => {
  const orders = [order("SELL_LIMIT", 0.1, 2020)];
  const isTold = (input: Partial<StressInput>) => stressTest({ ...LONG, ...input }).joins_left_out;
  // It takes both: orders on a hedging account and a netting account without orders leave the flag
  // false.
  expect([{ orders, isNetting: true }, { orders }, { isNetting: true }].map(isTold)).toEqual([true, false, false]);
});
