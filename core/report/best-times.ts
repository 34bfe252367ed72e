/*
 * Picks the best session, weekday and hours by net profit, and words them as an answer with local
 * clocks.
 */
import { type BreakdownGroup, indonesianHours } from "../analysis/performance/breakdown.ts";
import { sum } from "../analysis/sum.ts";
import { sessionHours } from "./groups.ts";
import type { BreakdownReportData } from "./records.ts";

type Sets = BreakdownReportData["sets"];

/** From so many trades on, a group needs `FEWEST_TRADES` to be ranked: one lucky trade makes no best hour. */
const MANY_TRADES = 50;
const FEWEST_TRADES = 5;
const BEST_HOURS = 5;

/** Equal ones keep their order. */
export const bestFirst = (groups: readonly BreakdownGroup[]): BreakdownGroup[] =>
  groups.toSorted((a, b) => b.net_profit - a.net_profit);

/** The page and the tool's answer name the same times. */
export function rankTimes(sets: Sets) {
  // The symbol groups together hold every trade: with 49 the minimum is 1, with 50 it is 5.
  const minimum = sum(sets.symbol, ({ trades }) => trades) >= MANY_TRADES ? FEWEST_TRADES : 1;
  const ranked = (groups: readonly BreakdownGroup[]) => {
    const eligible = groups.filter(({ trades }) => trades >= minimum);
    // When no group reaches the minimum all are ranked, so that existing trades still give a best
    // time.
    return bestFirst(eligible.length > 0 ? eligible : groups);
  };
  // Ranked in full before the cut to five, because the worst hour is the last of all. The first is
  // skipped there: one hour gives a best but no worst.
  const hours = ranked(sets.hour);
  return {
    minimum,
    session: ranked(sets.session).at(0),
    weekday: ranked(sets.weekday).at(0),
    hours: hours.slice(0, BEST_HOURS),
    worstHour: hours.slice(1).at(-1),
  };
}

function wibSession(group: string): string | null {
  const hours = sessionHours(group, "WIB");
  return hours ? `${hours.join("-")} WIB` : null;
}

export function bestTimes(sets: Sets, serverUtcOffset: number) {
  const { minimum, session, weekday, hours, worstHour } = rankTimes(sets);
  const figures = ({ trades, net_profit, win_rate_pct }: BreakdownGroup) => ({ trades, net_profit, win_rate_pct });
  // With an offset such as 5.5 a full broker hour would start at half past elsewhere, so the
  // broker's own hour stands alone.
  const clocks = ({ group }: BreakdownGroup) =>
    Number.isInteger(serverUtcOffset) ? indonesianHours(group, serverUtcOffset) : { server: group };
  // A minimum of 1 leaves no group out and isn't worth telling.
  const least = minimum > 1 ? `, only groups with at least ${minimum} trades` : "";
  return {
    rule: `ranked by net profit${least}; time = when the position was opened`,
    best_session: session ? { session: session.group, wib: wibSession(session.group), ...figures(session) } : null,
    best_hours: hours.map((hour) => ({ ...clocks(hour), server: hour.group, ...figures(hour) })),
    worst_hour: worstHour ? { ...clocks(worstHour), ...figures(worstHour) } : null,
    best_weekday: weekday ? { weekday: weekday.group, ...figures(weekday) } : null,
  };
}
