/*
 * Checks the figures, the balance check and the warnings that loadPerformance gives for small
 * hand-made histories. Each case passes its deals and the account's balance through `load`, so the
 * gap between the two is set by the test. Cases with a number of days also hang on the sample
 * account's clock, whose day is 2026-03-31: the last two days begin on 2026-03-30.
 */
import { expect, test } from "vitest";
import { because, toAi } from "../../../shared/refusals/refusals.ts";
import { account, deal, paid, won } from "../../analysis/sample-account.ts";
import type { Deal } from "../../bridge/records.ts";
import { loadPerformance } from "./load-performance.ts";

/**
 * The same deals come back whatever range is asked for, so loadPerformance itself has to leave out
 * the earlier days.
 */
const load = (deals: Deal[], balance: number, days = 0) =>
  loadPerformance({ getHistory: async () => deals, getAccount: async () => account({ balance }) }, "daily", days);

// The tolerance grows with the balance: at 500 a gap of 0.8 passes and 1.1 is told, at 5000 a gap
// of 4 passes and 6 is told.
test.each([
  [499.2, 500, 0],
  [498.9, 500, 1],
  [4996, 5000, 0],
  [5006, 5000, 1],
])("a history of %d against a balance of %d gives %d warnings", async (rebuilt, balance, count) => {
  expect((await load([paid(0, rebuilt)], balance)).warnings).toHaveLength(count);
});

test("every doubt is told, in its order", async () => {
  const { warnings, balanceCheck } = await load(
    [
      deal("2026-03-01T00:00", "CORRECTION", { profit: 100, comment: "archived" }),
      won("2026-03-02T10:00", 12.5),
      won("2026-03-03T10:00", -3),
      paid("2026-03-04T10:00", 90_000),
      deal("2026-03-04T10:00", "CREDIT", { profit: 0.75 }),
    ],
    90_309.5,
  );
  // Credit is no part of the balance: 100 + 12.5 - 3 + 90,000 = 90,109.5, without the 0.75.
  expect(balanceCheck).toEqual({ from_history: 90_109.5, account_balance: 90_309.5, difference: 200 });
  // The missing 200 counts as there from the start, hence a capital of 100 + 200 = 300 on the
  // first trading day.
  expect(warnings.map(toAi)).toEqual([
    expect.stringMatching(/^Balance rebuilt from the history does not match/),
    "Left out of the percentages (capital under 5% of the average): 2026-03-02 profit 12.5 on capital 300; 2026-03-03 profit -3 on capital 312.5. Their profit is still counted.",
    expect.stringMatching(/^The broker archived older deals: 100 is/),
    expect.stringMatching(/^The account holds 0.75 of/),
  ]);
});

// 10,700 less the deals' 700 leaves 10,000 at the start. It falls to 9,900 (1%) and rises to
// 10,200 (2%); the deposit of 500 is no return.
test("a part of the history begins with the balance that it really had", async () => {
  const deals = [won("2026-03-02T10:00", -100), won("2026-03-03T10:00", 300), paid("2026-03-04T10:00", 500)];
  expect((await load(deals, 10_700, 30)).perf).toMatchObject({
    time_weighted_return_pct: 2,
    max_drawdown_pct: 1,
    end_balance: 10_700,
    carried_balance: 0,
  });
});

test("the last days read as they do in the whole history", async () => {
  const deals = [
    paid("2026-03-01T08:00", 1000),
    deal("2026-03-01T08:00", "CREDIT", { profit: 1000 }),
    deal("2026-03-29T09:00", "BUY", { position_id: 1, commission: -7 }),
    // Opened before the last two days, and won only if that had cost nothing.
    won("2026-03-30T01:00", 5, { position_id: 1 }),
    won("2026-03-30T20:00", 100),
    won("2026-03-31T11:00", -50),
  ];
  const [whole, part] = [(await load(deals, 1048)).perf, (await load(deals, 1048, 2)).perf];
  const facts = ({ period, start_balance, profit, return_pct, wins, losses }: (typeof whole.buckets)[number]) =>
    [period, start_balance, profit, return_pct, wins, losses].join(" ");
  expect(part.buckets.map(facts)).toEqual(whole.buckets.slice(-2).map(facts));
  // Percentages are of balance plus credit: 105 / (993 + 1000) = 5.27%.
  expect(part.buckets.map(facts)).toEqual(["2026-03-30 993 105 5.27 1 1", "2026-03-31 1098 -50 -2.38 0 1"]);
  // Position 1 made 5 - 7 = -2, so it is a loss although its entry lies before the window.
  expect(part).toMatchObject({ wins: 1, losses: 2, worst_trade: -50, credit: 1000 });
});

// Eleven days leave out the deal of 2026-03-20, so 50.5 is measured on 10,050: 0.5%.
test.each([
  [0, 1.01, ["history_incomplete"]],
  // They hold all that there is.
  [30, 1.01, ["history_incomplete"]],
  [11, 0.5, ["history_partial", "history_incomplete"]],
] as const)("of the last %d days, a terminal with only the latest deals tells %d%%", async (days, pct, codes) => {
  const deals = [won("2026-03-20T10:00", 50), won("2026-03-21T10:00", 50.5)];
  const { perf, warnings } = await load(deals, 10_100.5, days);
  expect(perf.time_weighted_return_pct).toBe(pct);
  expect(warnings).toEqual(codes.map((code) => because(code)));
});
