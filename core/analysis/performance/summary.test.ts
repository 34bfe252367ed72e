/*
 * Checks computePerformance from raw deals to finished figures. One history is compared in full by
 * weeks, a table of special cases checks selected figures by days, and a last test checks where
 * weeks and months begin. The amounts are small and round so that each expected figure can be
 * worked out again by hand; where a rule changes on purpose, work it out anew rather than copy the
 * result.
 */
import { expect, test } from "vitest";
import { deal, paid, won } from "../sample-account.ts";
import { computePerformance } from "./summary.ts";

// Returns of +10 %, -10 %, +10 % and -2 %; Wednesday and Friday are quiet.
const HISTORY = [
  paid("2026-03-02T08:00", 1000),
  deal("2026-03-02T09:00", "BUY", { position_id: 1, commission: -3 }),
  won("2026-03-02T11:00", 103, { position_id: 1 }),
  won("2026-03-03T11:00", -108, { swap: -2 }),
  paid("2026-03-05T08:00", 1010),
  won("2026-03-05T11:00", 200),
  won("2026-03-09T11:00", -44),
  paid("2026-03-09T12:00", -200),
];

test("eight days worked out by hand, from deals in any order", () => {
  // The ledger needs deals in time order, so reversed ones show that they are sorted first.
  // Freezing makes a sort in place throw: the caller's array must stay as it was. toReversed
  // copies, so HISTORY itself isn't frozen.
  const { buckets, ...overall } = computePerformance(Object.freeze(HISTORY.toReversed()), "weekly");
  // Compares the whole object, so a new figure has to be added here too. The opening's commission
  // belongs to its close, 103 - 3 = 100, which makes the gross profit 300 and the worst trade -108
  // - 2 = -110. For the ratios, Wednesday and Friday count as returns of 0, which makes six
  // returns; the weekend adds none.
  expect(overall).toEqual({
    first_deal: "2026-03-02T08:00:00Z",
    last_deal: "2026-03-09T12:00:00Z",
    days_active: 4,
    total_deposits: 2010,
    total_withdrawals: 200,
    net_profit: 146,
    end_balance: 1956,
    credit: 0,
    return_on_deposits_pct: 7.26,
    carried_balance: 0,
    average_capital: 1736.25,
    return_on_average_capital_pct: 8.41,
    low_capital_days: [],
    time_weighted_return_pct: 6.72,
    closed_trades: 4,
    wins: 2,
    losses: 2,
    win_rate_pct: 50,
    gross_profit: 300,
    gross_loss: 154,
    profit_factor: 1.95,
    average_win: 150,
    average_loss: -77,
    best_trade: 200,
    worst_trade: -110,
    max_drawdown: 110,
    max_drawdown_pct: 10,
    best_period: { period: "2026-03-02", profit: 190, return_pct: 8.9 },
    worst_period: { period: "2026-03-09", profit: -44, return_pct: -2 },
    profitable_periods: 1,
    losing_periods: 1,
    risk: {
      expectancy: 36.5,
      payoff_ratio: 1.9481,
      wins_per_loss: 0.51,
      max_consecutive_wins: 1,
      max_consecutive_losses: 1,
      longest_losing_streak_amount: -110,
      worst_losing_streak_amount: -110,
      recovery_factor: 1.33,
      sharpe: 2.76,
      sortino: 5.08,
      worst_trade_pct_of_capital: 6.34,
    },
    costs: {
      swap: -2,
      commission: -3,
      fee: 0,
      total: -5,
      share_of_gross_profit_pct: 3.31,
      share_is_of: "net profit before costs",
    },
  });
  // The columns follow the order in which bucketsOf writes its fields. Each week starts with the
  // balance that the one before it left: 2200 - 44 - 200 = 1956.
  expect(buckets.map(Object.values)).toEqual([
    ["2026-03-02", 0, 2010, 0, 190, 8.9, 2200, 190, 8.9, 3, 2, 1, -2, -3, 0],
    ["2026-03-09", 2200, 0, 200, -44, -2, 1956, 146, 6.72, 1, 0, 1, 0, 0, 0],
  ]);
});

/**
 * One close a day at noon, from Monday 2 March on. The day is a single digit after a 0, so there
 * is room for eight profits at most.
 */
const days = (...profits: number[]) => profits.map((profit, i) => won(`2026-03-0${2 + i}T12:00`, profit));
/**
 * Booked four hours before the first of `days`, so that the first day's result is measured against
 * 1000.
 */
const DEPOSIT = paid("2026-03-02T08:00", 1000);

// Each row holds a title, the deals and just the figures that matter to it; an empty object in
// `buckets` only says that there is such a period. The row on little capital has 100 on one day
// and 19,900 on the next, 10,000 on average: 100 is below 5 % of that, so the day has no return.
// In the row with a loss of 66 %, each payment starts a new stretch: 0.34 * 1.1 = 0.374, a loss of
// 62.6 %.
test.each([
  [
    "no deals",
    [],
    { first_deal: null, time_weighted_return_pct: 0, max_drawdown_pct: null, win_rate_pct: null, buckets: [] },
  ],
  [
    "a carried balance is capital from the start, whenever it was booked",
    [...days(100), deal("2026-03-20T00:00", "CORRECTION", { profit: 1000, comment: "ARCHIVED" })],
    { carried_balance: 1000, total_deposits: 0, end_balance: 1100, time_weighted_return_pct: 10, buckets: [{}] },
  ],
  [
    "credit is capital, but no balance",
    [DEPOSIT, deal("2026-03-02T09:00", "BONUS", { profit: 1000 }), ...days(-100)],
    { credit: 1000, end_balance: 900, time_weighted_return_pct: -5, max_drawdown_pct: 5 },
  ],
  [
    "a day with little capital counts in money only",
    [paid("2026-03-02T08:00", 100), ...days(50), paid("2026-03-03T08:00", 19_750)],
    {
      net_profit: 50,
      time_weighted_return_pct: 0,
      low_capital_days: [{ day: "2026-03-02", capital: 100, profit: 50 }],
      buckets: [{ return_pct: null }, { return_pct: 0 }],
    },
  ],
  [
    "costs that are deals of their own",
    [DEPOSIT, ...["COMMISSION", "INTEREST", "CHARGE"].map((type, i) => deal(DEPOSIT.time, type, { profit: -1 - i }))],
    { net_profit: -6, total_withdrawals: 0, closed_trades: 0, costs: { commission: -1, swap: -2, fee: -3 } },
  ],
  [
    "money paid in during a drawdown does not end it",
    [DEPOSIT, ...days(-100, -100), paid("2026-03-03T08:00", 1000)],
    { max_drawdown: 200, max_drawdown_pct: 14.74 },
  ],
  [
    "a loss of 59 % stays one, however much is paid in after it",
    [DEPOSIT, ...days(-590), paid("2026-03-03T08:00", 9590), won("2026-03-03T12:00", -100)],
    { max_drawdown: 690, max_drawdown_pct: 59.41, time_weighted_return_pct: -59.41 },
  ],
  [
    "a loss of 66 % stays one where money is paid in on the same day",
    [DEPOSIT, won("2026-03-03T09:00", -660), paid("2026-03-03T10:00", 2000), won("2026-03-03T11:00", 234)],
    { time_weighted_return_pct: -62.6, buckets: [{}, { return_pct: -62.6 }] },
  ],
  [
    "half of what a withdrawal left is half, and a fee on the last of it no loss of everything",
    [
      DEPOSIT,
      paid("2026-03-03T09:00", -800),
      won("2026-03-03T10:00", -100),
      paid("2026-03-03T11:00", -99),
      deal("2026-03-03T12:00", "CHARGE", { profit: -1 }),
    ],
    { time_weighted_return_pct: -50.05, low_capital_days: [] },
  ],
  [
    "a balance below 0, which the broker makes up for, is a loss of everything and no more",
    [DEPOSIT, ...days(-1050), paid("2026-03-02T13:00", 50), paid("2026-03-03T08:00", 1000), ...days(0, -100)],
    { time_weighted_return_pct: -100, buckets: [{ return_pct: -100 }, { return_pct: -10 }] },
  ],
  [
    "a loss of 10 % is no more than that once most of the money is taken out",
    [DEPOSIT, ...days(-100), paid("2026-03-03T08:00", -800), won("2026-03-03T12:00", -1)],
    { max_drawdown: 101, max_drawdown_pct: 10.9 },
  ],
  [
    "half of what a withdrawal left is half, however much is paid in later",
    [
      paid("2026-03-02T08:00", 2000),
      paid("2026-03-03T10:00", -1900),
      won("2026-03-03T12:00", -50),
      paid("2026-03-04T08:00", 5000),
      won("2026-03-09T12:00", 50),
    ],
    { time_weighted_return_pct: -49.5, max_drawdown: 50, max_drawdown_pct: 50 },
  ],
  [
    "what a position from before a withdrawal brings was not made with the little that this left",
    [paid("2026-03-02T08:00", 2000), paid("2026-03-03T10:00", -1950), won("2026-03-03T12:00", 500)],
    { time_weighted_return_pct: 25 },
  ],
  [
    "the drawdown's percentage is that of the deepest fall in money",
    [DEPOSIT, ...days(-300, 320), paid("2026-03-04T08:00", 9000), won("2026-03-04T12:00", -350)],
    { max_drawdown: 350, max_drawdown_pct: 3.49 },
  ],
  [
    "what was won back after a withdrawal is no drawdown below nothing",
    [
      paid("2026-03-02T08:00", 2000),
      ...days(-100),
      paid("2026-03-03T08:00", -1400),
      won("2026-03-03T12:00", 80),
      paid("2026-03-04T08:00", 5000),
      won("2026-03-04T12:00", -200),
    ],
    { max_drawdown: 220, max_drawdown_pct: 5 },
  ],
  [
    "a fee on the last of the money is no drawdown of everything",
    [DEPOSIT, ...days(-100), paid("2026-03-03T08:00", -899), deal("2026-03-04T08:00", "CHARGE", { profit: -1 })],
    { max_drawdown: 101, max_drawdown_pct: 10 },
  ],
  [
    "a trade that ends at 0 is won, and ends a losing run",
    [DEPOSIT, ...days(-1, -2), won("2026-03-04T12:00", 0.3, { swap: -0.1, fee: -0.2 }), won("2026-03-05T12:00", -2.5)],
    { wins: 1, risk: { max_consecutive_losses: 2, worst_losing_streak_amount: -3, wins_per_loss: null } },
  ],
  [
    "the longest losing run may not be the costliest",
    [DEPOSIT, ...days(-90, 1, -2, -3, 1, -4, -5)],
    {
      risk: { max_consecutive_losses: 2, longest_losing_streak_amount: -9, worst_losing_streak_amount: -90 },
    },
  ],
  ["four returns are too few for a ratio", [DEPOSIT, ...days(1, -2, 3, 4)], { risk: { sharpe: null, sortino: null } }],
  ["equal returns don't deviate", [DEPOSIT, ...days(100, 110, 121, 133.1, 146.41)], { risk: { sharpe: null } }],
  [
    "of equal periods the later is the best and the earlier the worst",
    [DEPOSIT, ...days(5, -5, 5, -5)],
    { best_period: { period: "2026-03-04" }, worst_period: { period: "2026-03-03" } },
  ],
])("%s", (_, deals, figures) => expect(computePerformance(deals, "daily")).toMatchObject(figures));

test.each([
  ["weekly", ["2026-02-23", "2026-03-02"]],
  ["monthly", ["2026-02", "2026-03"]],
] as const)("%s periods", (period, keys) => {
  // A Saturday, a Sunday and a Monday around the turn of the month: by weeks the Sunday belongs
  // with the Saturday before it, by months with the Monday after it. The last second of a day and
  // midnight test the edges.
  const deals = [won("2026-02-28T23:59:59", 1), won("2026-03-01T23:59:59", 1), won("2026-03-02T00:00", 1)];
  expect(computePerformance(deals, period).buckets.map((row) => row.period)).toEqual(keys);
});
