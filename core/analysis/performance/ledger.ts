import type { Deal } from "../../bridge/records.ts";
import { dealNet, isClosing, isCredit, isFlow } from "../deals.ts";
import { exact } from "../sum.ts";
import type { ClosedTrade } from "./closed-trades.ts";
import { DAY, dayKey, daysBetween } from "./days.ts";
import { LEAST_LEFT } from "./since-peak.ts";

/** On a day with less than this share of the average capital, a small profit would read as a huge return. */
const MIN_CAPITAL_SHARE = 0.05;

/** What was made from one payment to the next, and the balance and credit that it was made with. */
interface Stretch {
  capital: number;
  profit: number;
}

/** One day of the broker's calendar on which there was a deal. */
export interface LedgerDay {
  day: string;
  /** Balance and credit at its start, and all that was paid in during it; withdrawals don't lower it. */
  capital: number;
  /** Held at its end. */
  credit: number;
  start: number;
  deposits: number;
  withdrawals: number;
  profit: number;
  stretches: Stretch[];
  /** That of its stretches, one after the other; null on a day with too little capital. */
  ret: number | null;
  end: number;
  trades: number;
  wins: number;
  losses: number;
  swap: number;
  commission: number;
  fee: number;
}

/** Where a cost that the broker books as a deal of its own belongs. */
const COST_OF: Partial<Record<string, "commission" | "swap" | "fee">> = {
  COMMISSION: "commission",
  INTEREST: "swap",
  CHARGE: "fee",
};

/** What an account held before the first deal. */
export interface Opening {
  balance: number;
  credit: number;
}

/**
 * The deals are in time order, and without the carried balances that are part of `opening`. `trades` are their closes:
 * whether one was won depends on what its opening cost, too.
 */
export function dailyLedger(
  deals: readonly Deal[],
  trades: readonly ClosedTrade[],
  opening: Opening,
): { days: LedgerDay[]; averageCapital: number } {
  const days: LedgerDay[] = [];
  let closes = 0;
  let midnight = Number.NEGATIVE_INFINITY;
  for (const deal of deals) {
    if (deal.time >= midnight) {
      const before = days.at(-1);
      days.push(newDay(dayKey(deal.time), before?.end ?? opening.balance, before?.credit ?? opening.credit));
      midnight = (Math.floor(deal.time / DAY) + 1) * DAY;
    }
    const day = days[days.length - 1];
    book(day, deal);
    if (!isClosing(deal)) continue;
    day.trades += 1;
    day[trades[closes++].net >= 0 ? "wins" : "losses"] += 1;
  }
  const averageCapital = averageCapitalOf(days);
  for (const day of days) day.ret = returnOf(day, averageCapital * MIN_CAPITAL_SHARE);
  return { days, averageCapital };
}

function returnOf({ capital, stretches }: LedgerDay, least: number): number | null {
  const isEnough = (amount: number) => exact(amount) > 0 && amount >= least;
  // Nobody loses more than everything, though a broker may make up for a balance below 0 only later.
  const growth = (profit: number, on: number) => Math.max(0, 1 + profit / on);
  if (!isEnough(capital)) return null;
  // With the little that a withdrawal left, trading goes on. A larger result is that of positions opened before.
  const isMadeWith = ({ capital: left, profit }: Stretch) => left > capital * LEAST_LEFT && Math.abs(profit) < left;
  let grown = 1;
  // Made with next to nothing, as a fee after nearly all was withdrawn: it counts by what the whole day had.
  let rest = 0;
  for (const stretch of stretches) {
    if (isEnough(stretch.capital) || isMadeWith(stretch)) grown *= growth(stretch.profit, stretch.capital);
    else rest += stretch.profit;
  }
  return grown * growth(rest, capital) - 1;
}

function newDay(day: string, balance: number, credit: number): LedgerDay {
  return {
    day,
    capital: balance + credit,
    credit,
    start: balance,
    deposits: 0,
    withdrawals: 0,
    profit: 0,
    stretches: [{ capital: balance + credit, profit: 0 }],
    ret: null,
    end: balance,
    trades: 0,
    wins: 0,
    losses: 0,
    swap: 0,
    commission: 0,
    fee: 0,
  };
}

function book(day: LedgerDay, deal: Deal): void {
  if (isCredit(deal) || isFlow(deal)) {
    if (isCredit(deal)) {
      day.credit += deal.profit;
    } else {
      day.end += deal.profit;
      day[deal.profit >= 0 ? "deposits" : "withdrawals"] += Math.abs(deal.profit);
    }
    day.capital += Math.max(0, deal.profit);
    day.stretches.push({ capital: day.end + day.credit, profit: 0 });
    return;
  }
  const net = dealNet(deal);
  day.profit += net;
  day.stretches[day.stretches.length - 1].profit += net;
  day.end += net;
  day.swap += deal.swap;
  day.commission += deal.commission;
  day.fee += deal.fee ?? 0;
  const cost = COST_OF[deal.type];
  if (cost) day[cost] += deal.profit;
}

/** Over every day of the calendar: a day without deals holds what the one before it left. */
function averageCapitalOf(days: readonly LedgerDay[]): number {
  let total = 0;
  let count = 0;
  days.forEach((day, i) => {
    const quiet = i + 1 < days.length ? daysBetween(day.day, days[i + 1].day) - 1 : 0;
    total += day.capital + quiet * (day.end + day.credit);
    count += 1 + quiet;
  });
  return count === 0 ? 0 : total / count;
}
