/*
 * Turns a deal history into one record of performance figures, for the whole history or for its
 * latest part. The deals are put in time order, cut where the part starts and rid of the carried
 * ones; with the closed trades and the opening amounts they feed a daily ledger, and its days give
 * the buckets, sums, costs and return ratios. The work is a generator whose bare yields hand
 * control back between steps, while computePerformance runs it through atOnce for callers that
 * want just the result.
 */
import type { Deal } from "../../bridge/records.ts";
import { dealNet, inTimeOrder, isCarried, isCredit } from "../deals.ts";
import { round } from "../round.ts";
import { atOnce } from "../steps.ts";
import { exact, sum } from "../sum.ts";
import { bucketsOf, type PerformanceBucket } from "./buckets.ts";
import { type ClosedTrade, tally, tradesOfOrdered } from "./closed-trades.ts";
import type { Period } from "./days.ts";
import { dailyLedger, type LedgerDay } from "./ledger.ts";
import { balanceDrawdown, returnRatios, streaks } from "./risk-figures.ts";
import { pctOf, ratio } from "./shares.ts";

/** Amounts are in the account's currency; a figure that has nothing to be divided by is null. */
export type PerformanceSummary = ReturnType<typeof computePerformance>;

/** The deals include the balance operations. */
export const computePerformance = (history: readonly Deal[], period: Period) =>
  atOnce(performanceSteps(history, period));

export interface LatestPart {
  /**
   * In seconds, like the time of a deal. The border belongs to the part: a deal at exactly this
   * time is in it.
   */
  from: number;
  /** Tells with how much the part began. */
  balanceNow: number;
}

/** The figures of the whole history, or of its latest part. */
export function* performanceSteps(history: readonly Deal[], period: Period, part?: LatestPart) {
  const ordered = inTimeOrder(history);
  yield;
  // Since the deals are in time order, the earlier ones are a prefix, so their count is also the
  // index at which the part starts. Without that order the slice below would cut off the wrong
  // deals.
  const earlier = part ? ordered.filter(({ time }) => time < part.from) : [];
  const all = ordered.slice(earlier.length);
  const carriedOver = all.filter(isCarried);
  const carried = sum(carriedOver, ({ profit }) => profit);
  // In a whole history the carried amounts are already the opening balance; left among the deals,
  // they would enter the ledger a second time.
  const deals = carriedOver.length > 0 ? all.filter((deal) => !isCarried(deal)) : all;
  // A part's opening balance is worked out backwards: with 1200 now, and a deposit of 100 and a
  // trade of 50 net since, it began with 1050. Credit is left out there because it is kept beside
  // the balance, as the sum of the credits before the part.
  const opening = {
    balance: part ? part.balanceNow - sum(deals, (deal) => (isCredit(deal) ? 0 : dealNet(deal))) : carried,
    credit: sum(earlier.filter(isCredit), ({ profit }) => profit),
  };
  yield;
  // Taken from the whole history: a trade of this part may have paid its opening costs before the part began.
  const closed = yield* tradesOfOrdered(ordered);
  // A trade belongs to the part in which it closes, even if it was opened earlier.
  const trades = part ? closed.filter(({ close_time }) => close_time >= part.from) : closed;
  const { days, averageCapital } = dailyLedger(deals, trades, opening);
  yield;
  const buckets = bucketsOf(days, period);
  const { wins, losses, grossProfit, grossLoss } = tally(trades);
  const { best, worst } = extremes(trades);
  const drawdown = balanceDrawdown(deals, opening.balance + opening.credit);
  yield;
  const deposits = sum(days, (day) => day.deposits);
  const withdrawals = sum(days, (day) => day.withdrawals);
  const profit = sum(days, (day) => day.profit);
  // The two ratios guarded by this divide averages, and an average needs at least one trade on its
  // side. Three wins of 300 in all and four losses of 200 average 100 and 50, so the payoff is 2
  // and half a win makes up for a loss.
  const both = wins > 0 && losses > 0;
  return {
    first_deal: timeOf(all.at(0)),
    last_deal: timeOf(all.at(-1)),
    days_active: days.filter((day) => day.trades > 0).length,
    total_deposits: round(deposits),
    total_withdrawals: round(withdrawals),
    net_profit: round(profit),
    end_balance: round(opening.balance + deposits - withdrawals + profit),
    credit: round(days.at(-1)?.credit ?? opening.credit),
    return_on_deposits_pct: pctOf(profit, deposits + opening.balance),
    carried_balance: round(carried),
    average_capital: round(averageCapital),
    return_on_average_capital_pct: pctOf(profit, averageCapital),
    low_capital_days: days
      .filter((day) => day.ret === null && exact(day.profit) !== 0)
      .map((day) => ({ day: day.day, capital: round(day.capital), profit: round(day.profit) })),
    time_weighted_return_pct: buckets.at(-1)?.cumulative_return_pct ?? 0,
    closed_trades: trades.length,
    wins,
    losses,
    win_rate_pct: pctOf(wins, trades.length),
    gross_profit: round(grossProfit),
    gross_loss: round(grossLoss),
    profit_factor: ratio(grossProfit, grossLoss),
    average_win: ratio(grossProfit, wins),
    average_loss: ratio(-grossLoss, losses),
    best_trade: best,
    worst_trade: worst,
    max_drawdown: round(drawdown.amount),
    max_drawdown_pct: drawdown.pct,
    ...periodFigures(buckets),
    risk: {
      expectancy: ratio(grossProfit - grossLoss, trades.length),
      payoff_ratio: both ? ratio(grossProfit / wins, grossLoss / losses, 4) : null,
      wins_per_loss: both ? ratio(grossLoss / losses, grossProfit / wins) : null,
      ...streaks(trades),
      recovery_factor: ratio(profit, drawdown.amount),
      ...returnRatios(days),
      worst_trade_pct_of_capital: worst === null ? null : pctOf(Math.max(0, -worst), averageCapital),
    },
    costs: costsOf(days, profit),
    buckets,
  };
}

/**
 * The slice cuts off the milliseconds and the Z, which is then put back: 0 becomes
 * 1970-01-01T00:00:00Z.
 */
const timeOf = (deal: Deal | undefined): string | null =>
  deal ? `${new Date(deal.time * 1000).toISOString().slice(0, 19)}Z` : null;

export function extremes(trades: readonly ClosedTrade[]): { best: number | null; worst: number | null } {
  if (trades.length === 0) return { best: null, worst: null };
  // Starting from the first trade instead of 0 keeps the signs right: nets of -5 and -2 give a
  // best of -2, not 0.
  let [best, worst] = [trades[0].net, trades[0].net];
  for (const { net } of trades) {
    best = Math.max(best, net);
    worst = Math.min(worst, net);
  }
  return { best: round(best), worst: round(worst) };
}

/** A period in which money was only paid in or out is neither good nor bad. */
function periodFigures(buckets: readonly PerformanceBucket[]) {
  // The sort works on the new array that filter and map have made, so the buckets keep their own
  // order for the result.
  const traded = buckets
    .filter(({ profit }) => profit !== 0)
    .map(({ period, profit, return_pct }) => ({ period, profit, return_pct }))
    .sort((a, b) => a.profit - b.profit);
  // A single traded period is both the best and the worst.
  return {
    best_period: traded.at(-1) ?? null,
    worst_period: traded.at(0) ?? null,
    profitable_periods: traded.filter(({ profit }) => profit > 0).length,
    losing_periods: traded.filter(({ profit }) => profit < 0).length,
  };
}

/** Costs are negative amounts, as the broker books them. */
function costsOf(days: readonly LedgerDay[], netProfit: number) {
  const swap = sum(days, (day) => day.swap);
  const commission = sum(days, (day) => day.commission);
  const fee = sum(days, (day) => day.fee);
  // Added up before rounding, so it can differ by a cent from the rounded parts: three times
  // -0.004 shows as -0.01 beside three zeros. Taking this negative total from the net profit gives
  // the profit before costs: 80 net with costs of -20 makes 100, of which the costs are 20
  // percent.
  const total = swap + commission + fee;
  return {
    swap: round(swap),
    commission: round(commission),
    fee: round(fee),
    total: round(total),
    share_of_gross_profit_pct: pctOf(-total, netProfit - total),
    // Not of the gross profit beside it, whatever its name says.
    share_is_of: "net profit before costs",
  };
}
