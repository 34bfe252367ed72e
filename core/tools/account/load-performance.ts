import { z } from "zod";
import { closedTradeSteps } from "../../analysis/performance/closed-trades.ts";
import { type Period, startOfLast } from "../../analysis/performance/days.ts";
import { type PerformanceSummary, performanceSteps } from "../../analysis/performance/summary.ts";
import { round } from "../../analysis/round.ts";
import type { Broker } from "../../broker/broker.ts";
import { serverUtcOffsetHours } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { inTurns } from "../../in-turns.ts";

/** How many of the last days a tool is asked about; 0 for all. */
export const days = z.int().min(0).max(36_500).default(0);

type HistoryReader = Pick<Broker, "getHistory" | "getAccount">;

/** Whether a balance rebuilt from deals is further from the broker's than cents and roundings explain. */
export const balanceDisagrees = (rebuilt: number, balance: number): boolean =>
  Math.abs(round(balance - rebuilt)) > Math.max(1, Math.abs(balance) * 0.001);

/*
 * The last days are whole days of the broker's calendar, today being one of them. Their figures are taken from the whole
 * history, so that a day or a trade reads the same whichever days are asked for.
 */

/** The figures of the last days (0: of the whole history), and every doubt about them in words. */
export async function loadPerformance(broker: HistoryReader, period: Period, days: number) {
  const [deals, account] = await Promise.all([broker.getHistory(0, true), broker.getAccount()]);
  const part = { from: startOfLast(days, account.server_time), balanceNow: account.balance };
  const perf = await inTurns(performanceSteps(deals, period, days === 0 ? undefined : part));
  const balanceCheck = {
    from_history: perf.end_balance,
    account_balance: round(account.balance),
    difference: round(account.balance - perf.end_balance),
  };
  return {
    perf,
    account,
    warnings: warningsOf(perf, days === 0 ? account.balance : undefined),
    balanceCheck: days === 0 ? balanceCheck : undefined,
  };
}

/** A report knows each of them by its first words. Only the whole history has a balance to be held against. */
function warningsOf(perf: PerformanceSummary, balance: number | undefined): string[] {
  const warnings: string[] = [];
  if (balance === undefined) {
    warnings.push(
      "Only part of the history was requested: percentages are relative to the balance at the start of the range, worked back from the balance now.",
    );
  } else if (balanceDisagrees(perf.end_balance, balance)) {
    warnings.push(
      "Balance rebuilt from the history does not match the account balance: the terminal may not hold the full history (in MT5: History tab > right click > All History), or the broker archived old deals. Percentages may be off.",
    );
  }
  if (perf.low_capital_days.length > 0) {
    const days = perf.low_capital_days.map(
      ({ day, profit, capital }) => `${day} profit ${profit} on capital ${capital}`,
    );
    warnings.push(
      `Left out of the percentages (capital under 5% of the average): ${days.join("; ")}. Their profit is still counted.`,
    );
  }
  if (perf.carried_balance !== 0) {
    warnings.push(
      `The broker archived older deals: ${perf.carried_balance} is the balance carried over from them. It is counted as starting capital, and trades from before the archive are not in this report.`,
    );
  }
  if (perf.credit !== 0) {
    warnings.push(
      `The account holds ${perf.credit} of broker credit / bonus; it is counted as capital for the percentages but is not part of the balance.`,
    );
  }
  if (perf.first_deal === null) warnings.push("No deals found.");
  return warnings;
}

/** The closed trades of the last days (0: all), of one symbol or of all, with the clock that their times are on. */
export async function loadTrades(broker: Broker, days: number, symbolText?: string) {
  const [deals, account, symbol] = await Promise.all([
    broker.getHistory(0, true),
    broker.getAccount(),
    symbolText ? resolveSymbol(broker, symbolText) : undefined,
  ]);
  const from = startOfLast(days, account.server_time);
  const trades = await inTurns(closedTradeSteps(symbol ? deals.filter((deal) => deal.symbol === symbol) : deals));
  return {
    trades: trades.filter(({ close_time }) => close_time >= from),
    account,
    symbol,
    serverOffset: serverUtcOffsetHours(account.server_time),
  };
}
