/*
 * Checks the grid figures against sums done by hand on a sample gold account. The cases run from
 * one full hedged grid through targets, stops and orders met on the way to a price, to empty,
 * fully hedged and unpriced grids. Most go through `analyzeGrid`, while the orders' part is also
 * called directly. The sample quote is a bid of 2000 and an ask of 2000.5, and one lot earns 100
 * for a move of 1, which the expected numbers rest on.
 */
import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import { analyzeGrid, filledOnTheWay } from "./grid.ts";
import { account, gold, order, position } from "./sample-account.ts";

/**
 * The stop-out lies at 50% of the margin of 1000, so 5000 - 500 = 4500 can be lost before it.
 */
const ACCOUNT = account({ equity: 5000, margin: 1000, stop_out_level: 50 });

test("a hedged grid worked out by hand", () => {
  // With swap the gold positions float at -306, -302 and 96, together -512. The EURUSD one must
  // not show up in any figure.
  const positions = [
    position("BUY", 0.1, 2030, { profit: -300, swap: -6, magic: 7, sl: 1900 }),
    position("BUY", 0.3, 2010, { profit: -300, swap: -2 }),
    position("SELL", 0.2, 2005.5, { profit: 100, swap: -4, magic: 7, sl: 2100 }),
    position("BUY", 9, 1.1, { symbol: "EURUSD", profit: 999 }),
  ];
  const orders = [order("BUY_LIMIT", 0.1, 1990), order("BUY_LIMIT", 0.2, 1980), order("BUY_STOP", 1, 1.2, "EURUSD")];
  const grid = analyzeGrid("XAUUSD", positions, orders, gold(), ACCOUNT, 2050);
  // Compares by position, so the order of the fields in the summary matters here. The average is
  // (0.1 * 2030 + 0.3 * 2010) / 0.4 = 2015, and the swap of -8 at 40 per move of 1 lifts the
  // break-even by 0.2.
  expect(Object.values(grid.buy)).toEqual([2, 0.4, 2015, 2010, 2030, -608, 2015.2]);
  // For a short the swap works the other way: -4 at 20 per move of 1 lowers the break-even from
  // 2005.5 to 2005.3.
  expect(Object.values(grid.sell)).toEqual([1, 0.2, 2005.5, 2005.5, 2005.5, 96, 2005.3]);
  // Net 0.2 lots earn 20 per move of 1, so the loss of 512 needs 25.6 and the cushion of 4500
  // lasts for 225. Both magic groups hold 0.3 lots, and the tie keeps the order of first
  // appearance.
  expect(grid).toMatchObject({
    net_lots: 0.2,
    floating_total: -512,
    value_per_1_price_move: 20,
    breakeven_price_all: 2025.6,
    distance_to_breakeven: 25.6,
    result_at_target: { price: 2050, result: 488 },
    stop_out_estimate: { stop_out_level: "50%", equity_cushion: 4500, adverse_move: 225, approx_price: 1775 },
    largest_positions: [{ volume: 0.3, floating: -302 }, { volume: 0.2 }, { volume: 0.1 }],
    by_magic: [
      { magic: 7, positions: 2, lots: 0.3, floating: -210 },
      { magic: 0, positions: 1, lots: 0.3, floating: -302 },
    ],
    pending_orders: { count: 2, lots: 0.3, lowest_price: 1980, highest_price: 1990 },
    warnings: [because("hedged"), because("positions_without_stop", { open: 1, all: 3 })],
  });
});

test.each([
  // The long ends at its target with +100, the short at its stop with -200.
  [2030, -100, 2],
  [2015, -50, 1],
  [2005, 0, undefined],
  [1980, 150, 1],
])("what ends on the way to %d counts with its result there", (target, result, closed_on_the_way) => {
  const positions = [position("BUY", 0.1, 2000, { sl: 1995, tp: 2010 }), position("SELL", 0.1, 2000, { sl: 2020 })];
  // Bid and ask are equal, so no spread blurs the results: at 2015 the long has ended with 100 and
  // the short stands at -150.
  const grid = analyzeGrid("XAUUSD", positions, [], gold({ bid: 2000, ask: 2000 }), ACCOUNT, target);
  expect(grid.result_at_target).toEqual({ price: target, result, closed_on_the_way });
});

test("a break-even is told to be none where positions close at their own targets before it", () => {
  // A tenth of a lot earns 10 per move of 1, so the profit fits the bid of 2000.
  const inLoss = (price: number, tp: number) => position("BUY", 0.1, price, { tp, profit: (2000 - price) * 10 });
  const warningsOf = (tp: number) => {
    // The two float at -20 and -100. At 20 per move of 1 that puts the break-even at 2006.
    const positions = [inLoss(2002, tp), inLoss(2010, 2020)];
    return analyzeGrid("XAUUSD", positions, [], gold(), ACCOUNT).warnings;
  };
  // At 2006 the one has won 20 and the other lost 40.
  const facts = { price: 2006, closed: 1, filled: 0, result: -20, currency: "USD" };
  expect(warningsOf(2004)).toContainEqual(because("breakeven_wont_hold", facts));
  // A target exactly at the break-even closes its position there with 40 against -40. The sum is
  // still zero, so no warning may come.
  expect(warningsOf(2006)).toEqual([because("positions_without_stop", { open: 2, all: 2 })]);
});

test.each([
  ["orders fill before it", 0, [1995, 1985, 1970], { closed: 0, filled: 2, result: -200 }],
  ["a stop leaves the winning side alone", 1990, [], { closed: 1, filled: 0, result: 40 }],
])("a hedge's break-even is told to be none where %s", (_, sl, prices, facts) => {
  // Net -0.01 lots lose 1 per move up of 1, so the loss of 20 is made good at 1980. With the stop
  // at 1990 the long ends at -60 while the short goes on to 100, which leaves 40.
  const positions = [position("BUY", 0.04, 2005, { profit: -20, sl }), position("SELL", 0.05, 2000)];
  // On the way to 1980 the orders at 1995 and 1985 fill and lose 150 and 50; the one at 1970 is
  // not reached.
  const orders = prices.map((price) => order("BUY_LIMIT", 0.1, price));
  const { warnings } = analyzeGrid("XAUUSD", positions, orders, gold({ bid: 2000, ask: 2000 }), ACCOUNT);
  expect(warnings).toContainEqual(because("breakeven_wont_hold", { price: 1980, currency: "USD", ...facts }));
});

test("an order that fills on the way to a price counts up to there, or to its own stop, and pays its spread", () => {
  const orders = [
    order("BUY_LIMIT", 0.1, 1990),
    { ...order("BUY_LIMIT", 0.1, 1985), sl: 1984 },
    { ...order("SELL_STOP", 0.1, 1990), tp: 1970 },
    order("BUY_LIMIT", 0.1, 1970),
    order("BUY_STOP", 0.1, 1999),
  ];
  // The net side decides whether 1980 is a bid or an ask. As a bid the three bring -100, -10 and
  // 95, as an ask -105, -10 and 100: the sum is -15 both ways.
  for (const netLots of [0, -1]) {
    expect(filledOnTheWay(orders, 1980, gold(), ACCOUNT, netLots)).toEqual({ orders: 3, lots: 0.3, result: -15 });
  }
});

test("a conditional order is none of the pending ones, and nobody is safe while it waits", () => {
  const orders = [{ ...order("BUY_LIMIT", 1, 1990), isConditional: true as const }];
  // The order is left out of the count, yet it still adds the condition to the note.
  expect(analyzeGrid("XAUUSD", [position("BUY", 0.01, 2000)], orders, gold(), ACCOUNT)).toMatchObject({
    pending_orders: { count: 0 },
    stop_out_estimate: { note: expect.stringContaining("if no pending or conditional order fills") },
  });
});

const NOTHING_TO_TELL = { breakeven_price_all: null, distance_to_breakeven: null, stop_out_estimate: null };
/**
 * The stop at 1 is there so that no warning about a missing stop joins the expected ones.
 */
const LONG = position("BUY", 1, 2000, { sl: 1 });

// In the USD/CAD cases the loss is changed into USD at the moving price. A full lot loses 100000 *
// m / (1.25 - m), which reaches 4500 at m = 0.05383, where a straight line would give 0.05625. For
// the short of 0.01 lots, 1000 * m / (1.25 + m) stays below 1000 however far the price rises.
test.each([
  [
    "nothing open",
    [],
    {},
    {},
    { ...NOTHING_TO_TELL, buy: { lots: 0, average_price: null }, pending_orders: { lowest_price: null }, warnings: [] },
  ],
  [
    "a full hedge, though 0.1 + 0.2 is not 0.3 in binary",
    [position("BUY", 0.1, 2010, { profit: -100 }), position("BUY", 0.2, 2000), position("SELL", 0.3, 2000)],
    {},
    {},
    { ...NOTHING_TO_TELL, net_lots: 0, value_per_1_price_move: 0 },
  ],
  [
    "thousandths of a lot",
    [position("BUY", 0.005, 2100, { profit: -50 })],
    {},
    { equity: 1000 },
    { net_lots: 0.005, breakeven_price_all: 2100, stop_out_estimate: { approx_price: 1000 } },
  ],
  [
    "a short is stopped out above the ask, here by money",
    [position("SELL", 1, 2000)],
    {},
    { stop_out_mode: "money", stop_out_level: 100 },
    { stop_out_estimate: { stop_out_level: "100 USD", adverse_move: 49, approx_price: 2049.5 } },
  ],
  [
    "a long that survives",
    [position("BUY", 0.01, 2000)],
    {},
    {},
    { stop_out_estimate: { approx_price: null, note: expect.stringContaining("survives a move to zero") } },
  ],
  [
    "a long in the account's own currency",
    [position("BUY", 1, 1.25)],
    {
      bid: 1.25,
      ask: 1.25,
      digits: 5,
      tick_value: 0.8,
      tick_size: 0.00001,
      currency_base: "USD",
      currency_profit: "CAD",
    },
    {},
    { stop_out_estimate: { adverse_move: 0.05383, approx_price: 1.19617 } },
  ],
  [
    "a short in it that no rise stops out",
    [position("SELL", 0.01, 1.25)],
    {
      bid: 1.25,
      ask: 1.25,
      digits: 5,
      tick_value: 0.8,
      tick_size: 0.00001,
      currency_base: "USD",
      currency_profit: "CAD",
    },
    {},
    { stop_out_estimate: { approx_price: null, note: expect.stringContaining("survives any rise") } },
  ],
  ["an expert without a stop-out level", [LONG], {}, { stop_out_level: undefined }, { stop_out_estimate: null }],
  [
    "no tick value",
    [LONG],
    { tick_value: 0 },
    {},
    {
      ...NOTHING_TO_TELL,
      value_per_1_price_move: null,
      warnings: [expect.objectContaining({ code: "no_tick_value" })],
    },
  ],
])("%s", (_, positions, facts, state, figures) => {
  const grid = analyzeGrid("XAUUSD", positions, [], gold(facts), { ...ACCOUNT, ...state });
  expect(grid).toMatchObject(figures);
  // Without a target price the key itself is absent, not merely undefined.
  expect(grid).not.toHaveProperty("result_at_target");
});
