/*
 * Turns the groups of a performance breakdown into bars with readable names. `groupItems` makes
 * one bar per group, with a short label from `shortName` and the full name from `groupName` for
 * the tip and the spoken text. Hours and sessions are told in the reader's zone through the shared
 * `Clock`, and `sortGroups` orders hours by those converted labels.
 */
import type { BreakdownGroup, Grouping } from "../analysis/performance/breakdown.ts";
import { WEEKDAYS } from "../analysis/performance/days.ts";
import { ct } from "../text/ct.ts";
import type { Bar } from "./page/bars.ts";
import { minutes, signed, winRate } from "./page/format.ts";
import { resultRow } from "./page/marks.ts";

/** Indonesia's three clocks, with their hours ahead of UTC. */
const ZONES = { WIB: 7, WITA: 8, WIT: 9 };
export type Zone = keyof typeof ZONES;

/** The clock that hours are told in. Those of a broker whose offset is no whole number stay on its own. */
export interface Clock {
  zone: Zone;
  /**
   * Hours that the broker's clock is ahead of UTC; subtracted before the zone's own hours are
   * added.
   */
  serverOffset: number;
}

/**
 * Must keep the order of `WEEKDAYS`, as `groupName` finds the name by its index there.
 */
const DAY_NAMES = ["Minggu", "Senin", "Selasa", "Rabu", "Kamis", "Jumat", "Sabtu"] as const;

/**
 * Wraps past midnight both ways. Server hour 22 at offset 3 in WIB is 22 - 3 + 7 = 26, so "02";
 * the second `% 24` is for negative sums, where -3 becomes "21".
 */
const twoDigits = (hour: number): string => String(((hour % 24) + 24) % 24).padStart(2, "0");

/** Such as "14:00". */
export const localHour = (group: string, { zone, serverOffset }: Clock): string | undefined =>
  Number.isInteger(serverOffset)
    ? `${twoDigits(Number.parseInt(group, 10) - serverOffset + ZONES[zone])}:00`
    : undefined;

export function hourLabel(group: string, clock: Clock): string {
  const hour = localHour(group, clock);
  return hour ? `${hour} ${clock.zone}` : `${group} server`;
}

/** Sessions are set in UTC, so they follow the zone whatever the broker's clock is. */
export function sessionHours(group: string, zone: Zone): string[] | undefined {
  // "(13-16 UTC)" in WIB gives "20" and "23". A group without such hours gives undefined, and
  // `sessionLabel` then shows the bare name.
  return /\((\d+)-(\d+) UTC\)/
    .exec(group)
    ?.slice(1)
    .map((hour) => twoDigits(Number(hour) + ZONES[zone]));
}

const sessionName = (group: string): string => group.split(" (")[0].replace("Late", ct("Larut"));

function sessionLabel(group: string, zone: Zone): string {
  const hours = sessionHours(group, zone);
  return hours ? `${sessionName(group)} (${hours.join("–")} ${zone})` : sessionName(group);
}

export function groupName(by: Grouping, group: string, clock: Clock): string {
  if (by === "weekday") return ct(DAY_NAMES[WEEKDAYS.indexOf(group)]);
  if (by === "magic") return group === "0" ? "Manual (magic 0)" : `Magic ${group}`;
  if (by === "hour") return ct("Jam {hour}", { hour: hourLabel(group, clock) });
  return by === "session" ? sessionLabel(group, clock.zone) : group;
}

function shortName(by: Grouping, group: string, clock: Clock): string {
  if (by === "hour") return hourLabel(group, clock);
  // Leaves out a session's hours, which the full name still tells.
  return by === "session"
    ? sessionName(group).replace("London + New York", "London + NY")
    : groupName(by, group, clock);
}

/** Hours in the order of the reader's day. */
export function sortGroups(by: Grouping, groups: readonly BreakdownGroup[], clock: Clock): readonly BreakdownGroup[] {
  if (by !== "hour") return groups;
  // Comparing text works because hours have two digits and share one suffix: "02:00 WIB" comes
  // before "14:00 WIB". `toSorted` leaves the breakdown's own list as it was.
  return groups.toSorted((a, b) => hourLabel(a.group, clock).localeCompare(hourLabel(b.group, clock)));
}

export function groupItems(by: Grouping, groups: readonly BreakdownGroup[], cur: string, clock: Clock): Bar[] {
  return groups.map(({ group, net_profit, trades, wins, average_profit, average_hold_minutes }) => {
    const [name, profit] = [groupName(by, group, clock), signed(net_profit)];
    return {
      label: shortName(by, group, clock),
      value: net_profit,
      aria: ct("{name}: {profit} {cur}, {n} trade", { name, profit, cur, n: trades }),
      tip: [
        name,
        resultRow(net_profit, `${profit} ${cur}`),
        [ct("trade, {wins} menang ({rate})", { wins, rate: winRate(wins, trades) }), String(trades)],
        [ct("rata-rata per trade"), signed(average_profit)],
        [ct("rata-rata ditahan"), minutes(average_hold_minutes)],
      ],
    };
  });
}
