/*
 * Sorts closed trades into groups by one chosen trait and works out the same figures for each
 * group. KEYS turns a trade into its group's name, groupOf makes the figures from the group's
 * trades, and breakdownTrades then orders the groups by name or by profit. Hours travel as text
 * such as "09:00", which clock writes and both breakdownTrades and indonesianHours read back as
 * numbers.
 */
import { groupBy } from "../group-by.ts";
import { round } from "../round.ts";
import { sum } from "../sum.ts";
import { sessionOf } from "../trading-sessions.ts";
import { type ClosedTrade, tally } from "./closed-trades.ts";
import { WEEKDAYS, weekdayOf } from "./days.ts";
import { pct, ratio } from "./shares.ts";

export const GROUPINGS = ["symbol", "magic", "side", "hour", "weekday", "session"] as const;
export type Grouping = (typeof GROUPINGS)[number];

export interface BreakdownGroup {
  group: string;
  trades: number;
  wins: number;
  losses: number;
  win_rate_pct: number;
  net_profit: number;
  average_profit: number;
  profit_factor: number | null;
  average_hold_minutes: number | null;
}

/**
 * The remainder of a negative number is negative in JavaScript, so a day is added before the
 * second one: -1.5 becomes 22.5 and then 22.
 */
const withinDay = (hours: number): number => Math.floor(((hours % 24) + 24) % 24);
const clock = (hours: number): string => `${String(withinDay(hours)).padStart(2, "0")}:00`;

const KEYS: Record<Grouping, (trade: ClosedTrade, serverOffsetHours: number) => string> = {
  symbol: ({ symbol }) => symbol,
  magic: ({ magic }) => String(magic),
  side: ({ side }) => side,
  hour: ({ open_time }) => clock(open_time / 3600),
  weekday: ({ open_time }) => WEEKDAYS[weekdayOf(open_time)],
  // The one key that needs UTC, so the offset is taken off the broker's time here.
  session: ({ open_time }, offset) => sessionOf(withinDay(open_time / 3600 - offset)),
};

/** Hours and weekdays, those of the opening on the broker's clock, keep their order; other groups come best first. */
export function breakdownTrades(trades: readonly ClosedTrade[], by: Grouping, serverOffsetHours = 0): BreakdownGroup[] {
  const groups = [...groupBy(trades, (trade) => KEYS[by](trade, serverOffsetHours))].map(([name, members]) =>
    groupOf(name, members),
  );
  // The lowest place comes first, hence the minus sign before the profit.
  const place = ({ group, net_profit }: BreakdownGroup): number => {
    if (by === "hour") return Number.parseInt(group, 10);
    return by === "weekday" ? WEEKDAYS.indexOf(group) : -net_profit;
  };
  return groups.sort((a, b) => place(a) - place(b));
}

/** An hour of the broker's clock, such as "09:00", in Indonesia's three zones; the offset is a whole number. */
export function indonesianHours(serverHour: string, serverOffsetHours: number) {
  // This may be below 0 or above 23, as clock wraps it: "01:00" at an offset of 3 is -2, which
  // gives "05:00", "06:00" and "07:00".
  const utc = Number.parseInt(serverHour, 10) - serverOffsetHours;
  return { wib: clock(utc + 7), wita: clock(utc + 8), wit: clock(utc + 9) };
}

function groupOf(group: string, trades: readonly ClosedTrade[]): BreakdownGroup {
  const { wins, losses, grossProfit, grossLoss } = tally(trades);
  // A trade whose opening wasn't read has equal times. Counted as 0 minutes, it would pull the
  // average down.
  const held = trades.filter(({ open_time, close_time }) => close_time > open_time);
  const minutes = sum(held, ({ open_time, close_time }) => close_time - open_time) / 60;
  return {
    group,
    trades: trades.length,
    wins,
    losses,
    win_rate_pct: pct(wins / trades.length),
    net_profit: round(grossProfit - grossLoss),
    average_profit: round((grossProfit - grossLoss) / trades.length),
    profit_factor: ratio(grossProfit, grossLoss),
    average_hold_minutes: ratio(minutes, held.length, 0),
  };
}
