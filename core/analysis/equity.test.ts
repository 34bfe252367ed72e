/*
 * Checks how an equity curve and its drawdown are estimated from deals, open positions and price
 * candles, with figures small enough to work out by hand. Many tests share four hourly candles, a
 * deposit of 1000 and one lot bought at 100, and add the deals of their own case. The helper
 * `estimate` runs the generator to its end and returns points, stats and `fallenTo`. Deals in one
 * candle are set seconds or minutes apart where their order matters, because the estimate replays
 * them by time. The last tests cover the choice of timeframe and the thinning of points.
 */
import { expect, test } from "vitest";
import type { Deal, Position } from "../bridge/records.ts";
import { equitySteps, equityTimeframe, type RecordedEquity, thin } from "./equity.ts";
import { deal, paid, position, unix } from "./sample-account.ts";
import { atOnce } from "./steps.ts";
import { brokerCandles } from "./testing.ts";

/**
 * Each row is open, high, low, close. One lot bought at 100 is worth +100 at the second close,
 * -200 at the third low and -100 at the third close, which is where the recurring 1100, 800 and
 * 900 come from.
 */
const CANDLES = brokerCandles([
  [100, 101, 99, 100],
  [100, 112, 100, 110],
  [110, 110, 80, 90],
  [90, 105, 90, 104],
]);
/** A minute into that candle. */
const at = (bar: number) => CANDLES[bar].time + 60;
/**
 * Deals share position 1 unless `more` says otherwise. It is spread last, so that it can replace
 * any default, such as the position of a second trade.
 */
const trade = (bar: number, type: string, entry: Deal["entry"], volume: number, price: number, more = {}) =>
  deal(at(bar), type, { position_id: 1, entry, volume, price, ...more });
const DEPOSIT = paid(at(0), 1000);
const BOUGHT = trade(0, "BUY", "IN", 1, 100);

/**
 * A point is worth 10 per lot, so a move from 100 to 90 costs one lot 100. Opening balance, finer
 * candles and spreads keep their defaults.
 */
const estimate = (deals: Deal[], open: Position[] = [], from = 0, recorded: RecordedEquity[] = []) =>
  atOnce(equitySteps(deals, open, new Map([["XAUUSD", CANDLES]]), 3600, new Map([["XAUUSD", 10]]), from, recorded));

// The first candle's low of 99 does not count, as the lot may have been bought after it. The
// drawdown runs from the close at 1100 to 800: 300 / 1100 = 27.27 %. The high of 112 makes no
// peak, since only a close or a trade proves what the account had.
test("a trade that ended in profit was 200 under water", () => {
  const { points, stats, unvalued_symbols } = estimate([
    DEPOSIT,
    BOUGHT,
    trade(3, "SELL", "OUT", 1, 104, { profit: 40 }),
  ]);
  expect(points.map(({ time, ...point }) => Object.values(point))).toEqual([
    [1000, 1000, 1000, 0, 1],
    [1000, 1100, 1000, 100, 1],
    [1000, 900, 800, -100, 1],
    // It was sold on the way up from 90.
    [1040, 1040, 900, 0, 0],
  ]);
  // What it holds an hour has earned by its end.
  expect(points.map(({ time }) => time)).toEqual(CANDLES.map(({ time }) => time + 3600));
  const time = CANDLES[2].time;
  expect(stats).toEqual({
    max_drawdown: 300,
    max_drawdown_pct: 27.27,
    max_drawdown_time: time,
    peak_before_drawdown: 1100,
    paid_since_peak: 0,
    min_equity: 800,
    min_equity_time: time,
    worst_floating: -200,
    worst_floating_time: time,
    max_open_lots: 1,
  });
  expect(unvalued_symbols).toEqual([]);
});

// The last equity of 1040 is below 1100, so 1100 remains the peak from which `fallenTo` counts.
test("a fall that goes on is counted from the latest peak", () => {
  const { fallenTo } = estimate([DEPOSIT, BOUGHT]);
  expect([1100, 550].map(fallenTo)).toEqual([
    { drawdown: 0, drawdown_pct: 0 },
    { drawdown: 550, drawdown_pct: 50 },
  ]);
});

// Both payments are in the balance with which the curve begins, so their moments are dropped.
// Counted again, they would lift the peak of 1500 + 100 = 1600, and 300 would be less than 18.75 %
// of it.
test("what is paid at a weekend, before the first candle, counts once", () => {
  const weekend = [paid(at(0) - 7200, 1000), paid(at(0) - 3600, 500)];
  const fallen = { max_drawdown: 300, max_drawdown_pct: 18.75, peak_before_drawdown: 1600, min_equity: 1300 };
  expect(estimate([...weekend, BOUGHT]).stats).toMatchObject(fallen);
});

// Only candles that open later than one candle length before the first deal are used. The one that
// closes at the deposit is left out, or the curve would start with a point at 0.
test("a deposit at the very opening of a candle begins the curve with it", () => {
  const { points, stats } = estimate([paid(CANDLES[1].time, 1000)]);
  expect(points.map(({ equity }) => equity)).toEqual([1000, 1000, 1000]);
  expect(stats).toMatchObject({ min_equity: 1000, max_drawdown: 0 });
});

// The low of 80 would be a loss of 50 on a lot bought at 85, but it may have come before the
// purchase. Only the price of the trade and the close of 90 are certain.
test("what the price did in the candle before a position was opened is no loss of it", () => {
  expect(estimate([DEPOSIT, trade(2, "BUY", "IN", 1, 85)]).stats).toMatchObject({ max_drawdown: 0, worst_floating: 0 });
});

// The balance ends at 400. Before the sale the account had 400 - 100 + 700 = 1000; without adding
// the withdrawal back, that would read as a low of 300.
test("what was withdrawn after a gain was there before it", () => {
  const sold = trade(1, "SELL", "OUT", 1, 110, { profit: 100 });
  const { stats } = estimate([DEPOSIT, BOUGHT, sold, paid(at(1) + 60, -700)]);
  expect(stats).toMatchObject({ min_equity: 400, max_drawdown: 0 });
});

// The fall is placed before the trade that ended it, so later payments in the same candle are
// taken out of it: 1100 to 900 is 200 / 1100 = 18.18 %.
test("what is paid in after a loss makes that no smaller part of what there was", () => {
  const lost = [DEPOSIT, BOUGHT, trade(2, "SELL", "OUT", 1, 90, { profit: -100 })];
  const drawdown = { max_drawdown: 200, max_drawdown_pct: 18.18, peak_before_drawdown: 1100 };
  expect(estimate(lost).stats).toMatchObject(drawdown);
  expect(estimate([...lost, paid(at(2) + 60, 500), paid(at(2) + 120, 1000)]).stats).toMatchObject(drawdown);
});

// With 5000 paid in at 900, the moved peak is 6100 and the low 5760, which is still 340. The
// reported peak takes the 5000 off again and is 1100.
test.each([5000, -500])("a peak is one that the account had, though %d was paid before the low", (amount) => {
  const lost = [DEPOSIT, BOUGHT, trade(2, "SELL", "OUT", 1, 90, { profit: -100 })];
  const again = { position_id: 2 };
  const later = [trade(3, "BUY", "IN", 10, 104, again), trade(3, "SELL", "OUT", 10, 90, { ...again, profit: -140 })];
  const { stats } = estimate([...lost, paid(at(2) + 60, amount), later[0], { ...later[1], time: at(3) + 60 }]);
  expect(stats).toMatchObject({ max_drawdown: 340, peak_before_drawdown: 1100, paid_since_peak: amount });
});

/** What is paid in or out, and trades that win or lose. */
const inOneHour = (steps: ["paid" | "made", number][]) =>
  steps.flatMap(([kind, amount], i) => {
    // Steps are a minute apart and a trade closes one second after it opened, so no two steps
    // overlap.
    const time = at(2) + i * 60;
    if (kind === "paid") return paid(time, amount);
    // Each trade has a position of its own. Its closing price fits its result: -100 on one lot
    // closes at 100 - 10 = 90.
    const of = { position_id: 10 + i, symbol: "XAUUSD" };
    const bought = trade(2, "BUY", "IN", 1, 100, of);
    return [
      { ...bought, time },
      { ...trade(2, "SELL", "OUT", 1, 100 + amount / 10, { ...of, profit: amount }), time: time + 1 },
    ];
  });

// Percentages on both sides of a payment are chained, not added. In the third case 1000 falls to
// 800, which leaves 0.8; after the deposit 10000 falls to 9900, which leaves 0.99. Together 1 -
// 0.8 * 0.99 = 20.8 %.
test.each<[string, ["paid" | "made", number][], object]>([
  [
    "a deposit",
    [
      ["paid", 9000],
      ["made", -100],
    ],
    { max_drawdown: 100, max_drawdown_pct: 1, min_equity: 1000 },
  ],
  [
    "a withdrawal",
    [
      ["paid", -800],
      ["made", -100],
    ],
    { max_drawdown: 100, max_drawdown_pct: 50, min_equity: 100 },
  ],
  [
    "a deposit between two losses",
    [
      ["made", -200],
      ["paid", 9200],
      ["made", -100],
    ],
    { max_drawdown: 300, max_drawdown_pct: 20.8, min_equity: 800 },
  ],
  [
    "a withdrawal after a gain and a loss",
    [
      ["made", 100],
      ["made", -200],
      ["paid", -800],
    ],
    { max_drawdown: 200, max_drawdown_pct: 18.18, min_equity: 100 },
  ],
])("%s counts from its own moment in the candle", (_, steps, expected) => {
  expect(estimate([DEPOSIT, ...inOneHour(steps)]).stats).toMatchObject(expected);
});

// The 50 is a share of the 1000 before the withdrawal, not of the 100 left after it. Bar 4 lies
// between the last candle and one 48 hours later; its moments are still kept in order because
// nothing is open.
test.each([
  ["in a candle", 2],
  ["at a weekend", 4],
])("a charge before a withdrawal is a share of what there was by then, also %s", (_, bar) => {
  const time = CANDLES[0].time + bar * 3600 + 60;
  const charged = [deal(time, "CHARGE", { profit: -50 }), paid(time + 60, -900)];
  const later = { ...CANDLES[3], time: CANDLES[3].time + 48 * 3600 };
  const candles = new Map([["XAUUSD", [...CANDLES, later]]]);
  const { stats } = atOnce(equitySteps([DEPOSIT, ...charged], [], candles, 3600, new Map()));
  expect(stats).toMatchObject({ max_drawdown: 50, max_drawdown_pct: 5, min_equity: 50 });
});

// The curve begins at the previous close of 110, so with a worth of 1100 and one open lot. That
// lot is the only source of `max_open_lots` when the position is sold within the first candle
// shown.
test("a part of the history has a drawdown of its own, with what was open before it", () => {
  const { points, stats } = estimate([DEPOSIT, BOUGHT], [], CANDLES[2].time);
  expect(points.map(({ equity }) => equity)).toEqual([900, 1040]);
  expect(stats).toMatchObject({ max_drawdown: 300, peak_before_drawdown: 1100 });
  const sold = trade(2, "SELL", "OUT", 1, 90, { profit: -100 });
  const closed = estimate([DEPOSIT, BOUGHT, sold], [], CANDLES[2].time);
  expect(closed.stats).toMatchObject({ max_drawdown: 200, max_open_lots: 1 });
});

// No trade ends this fall, so it is placed at the candle's end, after the payment has moved the
// peak: 300 / 1600 = 18.75 % or 300 / 600 = 50 %.
test.each([
  ["a deposit", paid(at(2), 500), 18.75],
  ["a withdrawal", paid(at(2), -500), 50],
  ["credit", deal(at(2), "CREDIT", { profit: 500 }), 18.75],
])("%s leaves the drawdown as it is", (_, flow, pct) => {
  expect(estimate([DEPOSIT, BOUGHT, flow]).stats).toMatchObject({
    max_drawdown: 300,
    max_drawdown_pct: pct,
    peak_before_drawdown: 1100 + flow.profit,
  });
});

// The high of 110 may have come while both sides were open, so it costs nothing for certain. In
// the next candle the short is alone at 105: 900 - 50 = 850, down from 1000.
test("what is left of a hedge was not alone at the worst price of the candle in which the other side was closed", () => {
  const sold = { position_id: 2 };
  const hedge = [BOUGHT, trade(0, "SELL", "IN", 1, 100, sold)];
  const { stats } = estimate([DEPOSIT, ...hedge, trade(2, "SELL", "OUT", 1, 90, { profit: -100 })]);
  expect(stats).toMatchObject({ min_equity: 850, max_drawdown: 150, min_equity_time: CANDLES[3].time });
});

// The trades alone prove a loss of 10. The record proves 720, and it lies before the payment, so
// its share is 280 / 1000 and not 280 / 1500.
test("a fall within one candle is known where it was recorded, whatever was paid in after it", () => {
  const [opened, closed] = [trade(2, "BUY", "IN", 1, 110), trade(2, "SELL", "OUT", 1, 109, { profit: -10 })];
  const deals = [DEPOSIT, opened, { ...closed, time: at(2) + 120 }, paid(at(2) + 180, 500)];
  const recorded = [{ time: at(2) + 60, equity: 720, floating: -280 }];
  expect(estimate(deals).stats).toMatchObject({ max_drawdown: 10, worst_floating: 0 });
  expect(estimate(deals, [], 0, recorded).stats).toMatchObject({
    ...{ max_drawdown: 280, max_drawdown_pct: 28, min_equity: 720, worst_floating: -280 },
    max_drawdown_time: CANDLES[2].time,
  });
});

// Taken as a moment after the payment, the recorded 1000 would be a fall of 500 from 1500.
test("what is paid in right after a record, within its second, is no fall", () => {
  const recorded = [{ time: at(1), equity: 1000, floating: 0 }];
  expect(estimate([DEPOSIT, paid(at(1), 500)], [], 0, recorded).stats).toMatchObject({ max_drawdown: 0 });
});

// The candle closes at the 1000 it began with, so only the value right after the second deal shows
// the peak: 160 / 1160 = 13.79 %.
test("what was won and lost again within one candle is known by its trades, whatever else was open", () => {
  const within = [
    trade(1, "BUY", "IN", 1.6, 100, { position_id: 2 }),
    trade(1, "SELL", "OUT", 1.6, 110, { position_id: 2, profit: 160 }),
    trade(1, "BUY", "IN", 1.6, 110, { position_id: 3 }),
    trade(1, "SELL", "OUT", 1.6, 100, { position_id: 3, profit: -160 }),
  ].map((one, i) => ({ ...one, time: one.time + i }));
  const fallen = { max_drawdown: 160, max_drawdown_pct: 13.79, peak_before_drawdown: 1160, max_open_lots: 1.6 };
  expect(estimate([DEPOSIT, ...within]).stats).toMatchObject(fallen);

  // This one ranges from -30 to +20 in that candle, so the peak is only sure to have been 1160 -
  // 30 = 1130. The next candle stands at 1000, which makes 130.
  const other = deal(at(0), "BUY", { position_id: 1, symbol: "EURUSD", entry: "IN", volume: 1, price: 1 });
  const candles = new Map([
    ["XAUUSD", CANDLES],
    ["EURUSD", brokerCandles([1, 3, 1, 1].map((high) => [1, high, high > 1 ? -2 : 1, 1]))],
  ]);
  const steps = equitySteps(
    [DEPOSIT, other, ...within],
    [],
    candles,
    3600,
    new Map([...candles.keys()].map((s) => [s, 10])),
  );
  // At the peak, the other may have been 30 under water.
  expect(atOnce(steps).stats).toMatchObject({ max_drawdown: 130, max_open_lots: 2.6 });
});

const OTHER = { position_id: 2 };

// A buy at 140 is done at the ask and does not tell what the long lot would fetch. The peak is the
// later close at 110: 1000 + 100 - 3 = 1097. Likewise a sale at 60 does not value the short, whose
// best close is 90: 996 + 100 = 1096.
test.each([
  ["what is long, when more is bought", [BOUGHT, trade(0, "BUY", "IN", 0.01, 140, OTHER)], 1097],
  [
    "what is short, when a hedge is sold",
    [
      trade(0, "SELL", "IN", 1, 100),
      trade(0, "BUY", "IN", 0.01, 100, OTHER),
      trade(0, "SELL", "OUT", 0.01, 60, { ...OTHER, profit: -4 }),
    ],
    1096,
  ],
])("a wide spread is no gain of %s", (_, deals, peak_before_drawdown) => {
  expect(estimate([DEPOSIT, ...deals]).stats).toMatchObject({ peak_before_drawdown });
});

// The worst of both symbols without regard to time would be 950 - 100 = 850. In their order, the
// account went from 1000 to 1100 and then to 950.
test("a gain in one symbol and a later loss in another are no low before the gain", () => {
  const yen = { symbol: "USDJPY", position_id: 2 };
  const deals = [
    DEPOSIT,
    BOUGHT,
    trade(1, "SELL", "OUT", 1, 110, { profit: 100 }),
    trade(1, "BUY", "IN", 1, 150, yen),
    trade(1, "SELL", "OUT", 1, 135, { ...yen, profit: -150 }),
  ].map((one, i) => ({ ...one, time: one.time + i }));
  const candles = new Map([
    ["XAUUSD", CANDLES],
    ["USDJPY", brokerCandles(CANDLES.map(() => [150, 150, 135, 135]))],
  ]);
  const steps = equitySteps(deals, [], candles, 3600, new Map([...candles.keys()].map((symbol) => [symbol, 10])));
  expect(atOnce(steps).stats).toMatchObject({ min_equity: 950, max_drawdown: 150 });
});

test("what is paid in after a fall makes it no smaller, and what is taken out no larger", () => {
  const fallen = (flow: number) => estimate([DEPOSIT, BOUGHT, paid(at(3), flow)]).stats.max_drawdown_pct;
  expect([0, 9000, -800].map(fallen)).toEqual([27.27, 27.27, 27.27]);
});

const OLDER = position("BUY", 1, 100, { ticket: 1, time: at(1) });
/** Has the ticket of the order that reversed it. */
const REVERSED = position("SELL", 2, 110, { ticket: 2, time: at(1) });

// Each row ends with the lows relative to 1000. With lots added at 110, the low of 80 costs 200 +
// 300 = 500. The reversal leaves two lots short from 110, which are 100 ahead even at the last
// high of 105. A position counted twice would show -400 instead of -200.
test.each([
  [
    "a hedge has one worst price",
    [DEPOSIT, BOUGHT, trade(0, "SELL", "IN", 1, 100, { position_id: 2 })],
    [],
    [0, 0, 0, 0],
  ],
  ["lots added move the price", [DEPOSIT, BOUGHT, trade(1, "BUY", "IN", 1, 110)], [], [0, 0, -500, -300]],
  ["a reversal keeps the rest", [DEPOSIT, BOUGHT, trade(1, "SELL", "INOUT", 3, 110)], [REVERSED], [0, 0, 0, 100]],
  ["an equal reversal closes", [DEPOSIT, BOUGHT, trade(1, "SELL", "INOUT", 1, 110)], [], [0, 0, 0, 0]],
  ["an older position stands as today", [DEPOSIT, trade(2, "SELL", "OUT", 1, 90)], [OLDER], [0, 0, -200, -100]],
  [
    "a position whose broker has given it another ticket counts once",
    [DEPOSIT, BOUGHT],
    [position("BUY", 1, 100, { ticket: 9, time: at(0) })],
    [0, 0, -200, -100],
  ],
  [
    "a carried balance was always there",
    [BOUGHT, deal(at(3), "CORRECTION", { profit: 1000, comment: "archive" })],
    [],
    [0, 0, -200, -100],
  ],
])("%s", (_, deals, open, lows) => {
  expect(estimate(deals, open).points.map(({ equity_low }) => equity_low - 1000)).toEqual(lows);
});

test.each(["open", "closed"])(
  "a position that is %s by now has lost its swap in the nights that charged it",
  (state) => {
    // Prices stand still, so the swap alone moves the equity.
    const days = brokerCandles(Array(4).fill([100, 100, 100, 100]), 1440);
    // From a Monday to a Thursday, with three nights on Wednesday.
    const monday = unix("2026-03-02T00:00");
    const candles = days.map((candle, i) => ({ ...candle, time: monday + i * 86_400 }));
    const of = { position_id: 1, volume: 1, price: 100 };
    const opened = deal(monday + 60, "BUY", of);
    // The 50 is spread over 1 + 1 + 3 nights at 10 each, which gives 990, 980 and 950, whether the
    // swap is booked on the closing deal or still on the open position.
    const closed = deal(candles[3].time + 60, "SELL", { ...of, entry: "OUT", swap: -50 });
    const held = position("BUY", 1, 100, { ticket: 1, time: opened.time, swap: -50 });
    const [deals, open] = state === "open" ? [[opened], [held]] : [[opened, closed], []];
    const { points, stats } = atOnce(
      equitySteps(
        [paid(monday, 1000), ...deals],
        open,
        new Map([["XAUUSD", candles]]),
        86_400,
        new Map([["XAUUSD", 10]]),
      ),
    );
    expect(points.map(({ equity }) => equity)).toEqual([1000, 990, 980, 950]);
    expect(stats).toMatchObject({ max_drawdown: 50, min_equity: 950 });
  },
);

// Its floating result and lots count as 0, while its booked -7 is in the balance.
test("a symbol without candles is named, and its results still count", () => {
  const other = { symbol: "GONE", profit: -7 };
  const { points, unvalued_symbols } = estimate([DEPOSIT, trade(1, "BUY", "IN", 1, 5, other)]);
  expect(unvalued_symbols).toEqual(["GONE"]);
  expect(points.at(-1)).toMatchObject({ equity: 993, open_lots: 0 });
});

// Without a deal or position the start is infinite, so every candle is left out. The lowest equity
// is then null, not 0.
test("an account without a past has no curve", () => {
  expect(estimate([])).toMatchObject({ points: [], stats: { max_drawdown: 0, min_equity: null } });
});

// The limit is 950 candles: 39.5 days are 948 hours plus 30 spare, while 40 days are 960 hours and
// move on to H4.
test.each([
  [1, "H1", 54],
  [39.5, "H1", 978],
  [40, "H4", 252],
  [158, "H4", 960],
  [159, "D1", 1000],
])("%d days take %s", (days, tf, bars) => expect(equityTimeframe(days)).toMatchObject({ tf, bars }));

// The step is 1000 / 60 rounded up, 17. That keeps 59 points from 0 to 986, and the chosen 20 and
// the last 999 come on top, so the result may exceed the maximum. With 45 points the step is 1 and
// all stay.
test("thinning keeps the last point and the chosen one", () => {
  const all = Array.from({ length: 1000 }, (_, i) => i);
  const kept = thin(all, 60, (i) => i === 20);
  expect([kept.length, ...kept.slice(0, 4), ...kept.slice(-2)]).toEqual([61, 0, 17, 20, 34, 986, 999]);
  expect(thin(all.slice(0, 45), 60, () => false)).toHaveLength(45);
});
