import { z } from "zod";
import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { balanceAfter, isCarried, isFlow } from "../../analysis/deals.ts";
import { closedTradeSteps } from "../../analysis/performance/closed-trades.ts";
import { type Period, startOfLast } from "../../analysis/performance/days.ts";
import { type PerformanceSummary, performanceSteps } from "../../analysis/performance/summary.ts";
import { round } from "../../analysis/round.ts";
import type { AccountInfo } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { isoFromUnix, serverUtcOffsetHours } from "../../broker/server-time.ts";
import { inTurns } from "../../in-turns.ts";
import { shortHistory } from "../../report/short-history.ts";
import type { Runtime } from "../../runtime.ts";
import { ownName, underNamesNow } from "../symbol-text.ts";

/** How many of the last days a tool is asked about; 0 for all. */
export const days = z.int().min(0).max(36_500).default(0);

type HistoryReader = Pick<Broker, "getHistory" | "getAccount">;

/*
 * The last days are whole days of the broker's calendar, today being one of them. Their figures are taken from the whole
 * history, so that a day or a trade reads the same whichever days are asked for.
 */

/** The figures of the last days (0: of the whole history), and every doubt about them. */
export async function loadPerformance(broker: HistoryReader, period: Period, days: number) {
  const [deals, account] = await Promise.all([broker.getHistory(0, true), broker.getAccount()]);
  const from = startOfLast(days, account.server_time);
  const whole = shortHistory(deals, account.balance);
  const isWhole = days === 0 || deals.every(({ time }) => time >= from);
  const part = isWhole ? whole.part : { from, balanceNow: account.balance };
  const perf = await inTurns(performanceSteps(deals, period, part));
  const opened = perf.buckets.at(0)?.start_balance === 0 ? perf.first_deal : undefined;
  const rebuilt = round(balanceAfter(deals));
  const balanceCheck = {
    from_history: rebuilt,
    account_balance: round(account.balance),
    difference: round(account.balance - rebuilt),
  };
  return {
    perf,
    account,
    warnings: [...(isWhole ? [] : [because("history_partial")]), ...whole.missing, ...warningsOf(perf)],
    balanceCheck: isWhole ? balanceCheck : undefined,
    /** Whether the balance has moved by more than the profit since the account was opened. */
    paidSince: deals.some(
      (deal) => isFlow(deal) && !isCarried(deal) && deal.time >= from && isoFromUnix(deal.time) !== opened,
    ),
  };
}

/** Since when the figures of the last days count. The broker's day isn't the one by which the window tells "Today". */
export const countedSince = ({ server_time }: AccountInfo, days: number) =>
  days > 0 && {
    counted: {
      since_server_time: isoFromUnix(startOfLast(days, server_time)),
      note: "whole days of the broker's clock, until now; the app's top bar counts Today and This week from 00:00 WIB, so it may show other figures",
    },
  };

/** What is open now, told beside figures of closed trades, which may look good while it is deep in loss. */
export const openNow = ({ profit, equity }: AccountInfo) =>
  profit !== 0 && {
    open_now: {
      floating: round(profit),
      equity: round(equity),
      note: "the floating result of open positions is in none of the other figures, drawdown included",
    },
  };

function warningsOf(perf: PerformanceSummary): Reason[] {
  const warnings: Reason[] = [];
  if (perf.low_capital_days.length > 0) warnings.push(because("low_capital_days", { days: perf.low_capital_days }));
  if (perf.carried_balance !== 0) warnings.push(because("deals_archived", { balance: perf.carried_balance }));
  if (perf.credit !== 0) warnings.push(because("broker_credit", { credit: perf.credit }));
  if (perf.first_deal === null) warnings.push(because("no_deals"));
  return warnings;
}

/** The closed trades of the last days (0: all), of one symbol or of all, with the clock that their times are on. */
export async function loadTrades(rt: Runtime, days: number, text?: string) {
  const { broker } = rt.account();
  const [listed, account, symbol] = await Promise.all([
    broker.getHistory(0, true),
    broker.getAccount(),
    ownName(rt, text),
  ]);
  const deals = await underNamesNow(rt, listed);
  const from = startOfLast(days, account.server_time);
  const trades = await inTurns(closedTradeSteps(symbol ? deals.filter((deal) => deal.symbol === symbol) : deals));
  return {
    trades: trades.filter(({ close_time }) => close_time >= from),
    account,
    symbol,
    serverOffset: serverUtcOffsetHours(account.server_time),
    warnings: shortHistory(deals, account.balance).missing,
  };
}
