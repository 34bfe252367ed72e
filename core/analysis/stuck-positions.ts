/*
 * Lists the open positions as rounded rows and sums them up. The totals are taken from the rows,
 * so they agree with what the rows show. Positions, server time and digits all come from the
 * caller.
 */
import type { Position } from "../bridge/records.ts";
import { directionOf, floatingOf } from "./positions.ts";
import { round } from "./round.ts";
import { sum } from "./sum.ts";

/** For a symbol whose digits are not known: more than any price has. */
const MOST_DIGITS = 8;

export type StuckPositionsReport = ReturnType<typeof stuckPositions>;

/** The open positions with their age, the largest loss first. A distance is positive in profit. */
export function stuckPositions(open: readonly Position[], serverTime: number, digits: ReadonlyMap<string, number>) {
  // Sorting works on the new array, so the caller's list keeps its order. A position whose time is
  // ahead of the server's counts as 0 days old.
  const positions = open
    .map((position) => {
      const { ticket, symbol, type, volume, price_open, price_current, magic, comment } = position;
      return {
        ticket,
        symbol,
        type,
        volume,
        price_open,
        price_current,
        distance: round(directionOf(type) * (price_current - price_open), digits.get(symbol) ?? MOST_DIGITS),
        floating: round(floatingOf(position)),
        swap: round(position.swap),
        days_open: Math.max(0, round((serverTime - position.time) / 86_400, 1)),
        magic,
        comment,
      };
    })
    .sort((a, b) => a.floating - b.floating);
  const losing = positions.filter(({ floating }) => floating < 0);
  // Ages are already rounded here: 6.96 days became 7 and count as older than 7 days. Without
  // positions the oldest and the average are 0, not -Infinity or NaN.
  const ages = positions.map(({ days_open }) => days_open);
  return {
    positions,
    summary: {
      open: positions.length,
      losing: losing.length,
      floating_losing: round(sum(losing, ({ floating }) => floating)),
      swap_total: round(sum(positions, ({ swap }) => swap)),
      older_than_7_days: ages.filter((days) => days >= 7).length,
      oldest_days: Math.max(0, ...ages),
      average_days: round(sum(ages, (days) => days) / (ages.length || 1), 1),
    },
  };
}
