/*
 * Measures risk from three views of the same account: balanceDrawdown walks through the deals,
 * streaks through the closed trades and returnRatios through the ledger's days. Each depends on
 * its input being in time order, since falls, runs and gaps between days are found by comparing an
 * entry with what came before or comes next.
 */
import type { Deal } from "../../bridge/records.ts";
import { dealNet, isCredit, isFlow } from "../deals.ts";
import { round } from "../round.ts";
import { exact, sum } from "../sum.ts";
import type { ClosedTrade } from "./closed-trades.ts";
import { DAY, startOfDay, weekdayOf } from "./days.ts";
import type { LedgerDay } from "./ledger.ts";
import { SincePeak } from "./since-peak.ts";

const TRADING_DAYS_A_YEAR = 252;
const FEWEST_RETURNS = 5;
/** Equal returns differ by about this much once they are binary fractions. */
const NO_DEVIATION = 1e-12;

/** The deepest fall of what trading has made, and the share of the capital that it took. */
export function balanceDrawdown(deals: readonly Deal[], opening: number): { amount: number; pct: number | null } {
  let fallen = 0;
  let capital = opening;
  const since = new SincePeak(opening);
  let deepest: { amount: number; pct: number | null } = { amount: 0, pct: null };
  for (const deal of deals) {
    if (isCredit(deal) || isFlow(deal)) {
      // Must be told the capital from before the payment, which ends a stretch. With 1000, a loss
      // of 100, 1000 paid in and another loss of 100, 0.9 * 1800 / 1900 is kept: 14.74 % lost. The
      // payment leaves `fallen` alone.
      since.paid(capital, capital + deal.profit);
      capital += deal.profit;
      continue;
    }
    const net = dealNet(deal);
    capital += net;
    fallen = Math.max(0, exact(fallen - net));
    if (fallen === 0) since.peak(capital);
    // Asked even if this fall isn't the deepest, because the call also records the least that was
    // kept so far.
    const pct = since.lostPct(capital);
    if (fallen > deepest.amount) deepest = { amount: fallen, pct };
  }
  return deepest;
}

export function streaks(trades: readonly ClosedTrade[]) {
  const run = { wins: 0, losses: 0, lost: 0 };
  const most = { ...run };
  let lostInLongest = 0;
  for (const { net } of trades) {
    const won = net >= 0;
    run.wins = won ? run.wins + 1 : 0;
    run.losses = won ? 0 : run.losses + 1;
    run.lost = won ? 0 : run.lost + net;
    // Has to run before `most` is updated below, or no run would ever be longer. Among runs of
    // equal length the costliest counts: -2, -3 and later -4, -5 give -9.
    if (run.losses > most.losses) lostInLongest = run.lost;
    else if (run.losses === most.losses) lostInLongest = Math.min(lostInLongest, run.lost);
    most.wins = Math.max(most.wins, run.wins);
    most.losses = Math.max(most.losses, run.losses);
    most.lost = Math.min(most.lost, run.lost);
  }
  return {
    max_consecutive_wins: most.wins,
    max_consecutive_losses: most.losses,
    longest_losing_streak_amount: round(lostInLongest),
    /** Of the costliest one, which may be shorter. */
    worst_losing_streak_amount: round(most.lost),
  };
}

/** For a year, without a risk-free rate. */
export function returnRatios(days: readonly LedgerDay[]): { sharpe: number | null; sortino: number | null } {
  const returns = dailyReturns(days);
  const n = returns.length;
  const mean = sum(returns, (ret) => ret) / n;
  const over = (variance: number) => {
    const deviation = Math.sqrt(variance);
    // Also catches the NaN that dividing by n or n - 1 gives for no returns or just one.
    if (n < FEWEST_RETURNS || deviation < NO_DEVIATION) return null;
    return round((mean / deviation) * Math.sqrt(TRADING_DAYS_A_YEAR));
  };
  // Sharpe takes the spread around the mean, Sortino only the returns below 0, so without a losing
  // day it is null.
  return {
    sharpe: over(sum(returns, (ret) => (ret - mean) ** 2) / (n - 1)),
    sortino: over(sum(returns, (ret) => Math.min(0, ret) ** 2) / n),
  };
}

/** The returns day by day. After the first one, a working day without deals has a return of 0. */
function dailyReturns(days: readonly LedgerDay[]): number[] {
  const returns: number[] = [];
  days.forEach(({ day, ret }, i) => {
    // A day with too little capital is left out, not counted as 0.
    if (ret !== null) returns.push(ret);
    if (returns.length === 0 || i + 1 === days.length) return;
    const next = startOfDay(days[i + 1].day);
    for (let time = startOfDay(day) + DAY; time < next; time += DAY) {
      if (weekdayOf(time) >= 1 && weekdayOf(time) <= 5) returns.push(0);
    }
  });
  return returns;
}
