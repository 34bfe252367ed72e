import { isCost, isTrade } from "../../core/analysis/deals.ts";
import { round } from "../../core/analysis/round.ts";
import { sum as sumOf } from "../../core/analysis/sum.ts";
import type { ToolAnswer } from "../base/data/tools.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const WIB = 7 * HOUR;

/** When the day and the week (from Monday) that hold this moment began in WIB. */
export function wibBounds(at: number): { dayStart: number; weekStart: number } {
  const day = Math.floor((at + WIB) / DAY) * DAY;
  const sinceMonday = (new Date(day).getUTCDay() + 6) % 7;
  return { dayStart: day - WIB, weekStart: day - sinceMonday * DAY - WIB };
}

/** A deal as the trade history tells it: its time is the broker's clock, written as if it were UTC; `net` counts every cost. */
export type HistoryDeal = ToolAnswer<"get_trade_history">["deals"][number];

export const isClosing = ({ entry }: Pick<HistoryDeal, "entry">): boolean => entry !== "IN";

/** What closing these positions has brought between two times of the broker's clock; none until the history has it. */
export function closedBetween(
  deals: readonly HistoryDeal[],
  tickets: readonly number[],
  [since, until]: readonly [number, number],
  /** What closed them, where that is known: others may have closed a part at the same time. */
  by?: { deal: number; order?: number },
): number | undefined {
  const own = deals.filter((deal) => {
    const at = Date.parse(deal.time);
    if (by !== undefined && deal.ticket !== by.deal && (deal.order === undefined || deal.order !== by.order))
      return false;
    return tickets.includes(deal.position_id) && isClosing(deal) && at >= since && at <= until;
  });
  return own.length > 0 ? round(own.reduce((sum, { net }) => sum + net, 0)) : undefined;
}

export interface ClosedSum {
  /** When its day or week began. */
  since: number;
  net: number;
  trades: number;
}

export interface ClosedProfit {
  today: ClosedSum;
  week: ClosedSum;
}

/**
 * What the trades closed in this WIB day and week brought, with swap and costs, also those that the broker has booked by
 * themselves. `offset`: the broker's clock minus UTC.
 */
export function realizedProfit(deals: readonly HistoryDeal[], now: number, offset: number): ClosedProfit {
  const { dayStart, weekStart } = wibBounds(now);
  const booked = deals
    .filter((deal) => isCost(deal) || (isTrade(deal) && isClosing(deal)))
    .map((deal) => ({ at: Date.parse(deal.time) - offset, net: deal.net, trades: isCost(deal) ? 0 : 1 }))
    // The clocks may differ by some seconds, and a trade from before the broker's went back looks an hour ahead.
    .filter(({ at }) => at >= weekStart && at <= now + HOUR + MINUTE);
  const sum = (since: number): ClosedSum => {
    const counted = booked.filter(({ at }) => at >= since);
    return { since, net: round(sumOf(counted, ({ net }) => net)), trades: sumOf(counted, ({ trades }) => trades) };
  };
  return { today: sum(dayStart), week: sum(weekStart) };
}
