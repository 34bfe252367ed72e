/*
 * Gives the groups of a breakdown the names a reader sees, with their hours on other clocks where
 * these help. The table at the end picks a function by the kind of breakdown, and each gets the
 * group and its neighbours in the same table. Only symbols look at the neighbours, since
 * shortening can make two of them alike.
 */
import { WEEKDAYS } from "../../core/analysis/performance/days.ts";
import { t } from "../../shared/i18n/t.ts";
import { CLOCK_ZONES, zoneHoursText } from "../base/clocks.ts";
import { clockDigits, weekdayLong } from "../base/format.ts";
import type { BreakdownBy } from "./choices.ts";

interface GroupName {
  name: string;
  /** Its hours on other clocks. */
  under?: string;
}

interface Group {
  group: string;
  wib?: string;
  wita?: string;
  wit?: string;
}

const SIDE_LABELS: Record<string, string> = { BUY: "Buy", SELL: "Sell" };

/** XAUUSDm is XAUUSD to a reader; the tail of US30.cash belongs to its name. */
const symbolBase = (symbol: string): string => symbol.replace(/^([A-Z0-9]{6,})[a-z.#]+$/, "$1");

function sessionLabel(group: string): GroupName {
  const parts = /^(.+) \((\d\d)-(\d\d) UTC\)$/.exec(group);
  // A group not written like "Late (21-24 UTC)" is shown as it came, without hours.
  if (!parts) return { name: group };
  const [, name, from, to] = parts;
  return {
    name: name === "Late" ? t("Larut malam") : name,
    under: CLOCK_ZONES.map(({ zone }) => zoneHoursText(Number(from), Number(to), zone)).join(", "),
  };
}

/** `all`: the groups that stand in one table. */
export const GROUP_NAMES: Record<BreakdownBy, (group: Group, all: readonly Group[]) => GroupName> = {
  symbol({ group }, all) {
    const name = symbolBase(group);
    // The group itself is left out of the search, or each symbol would clash with its own short
    // name.
    const isShared = all.some((other) => other.group !== group && symbolBase(other.group) === name);
    return { name: isShared ? group : name };
  },
  side: ({ group }) => ({ name: SIDE_LABELS[group] ?? group }),
  session: ({ group }) => sessionLabel(group),
  weekday: ({ group }) => ({ name: weekdayLong(WEEKDAYS.indexOf(group)) }),
  // Local time leads when wib is given and the server's hour moves below it; otherwise the
  // server's hour is the name.
  hour({ group, wib, wita = "", wit = "" }) {
    const server = clockDigits(group);
    return wib
      ? {
          name: `${clockDigits(wib)} WIB`,
          under: `${clockDigits(wita)} WITA, ${clockDigits(wit)} WIT, ${server} server`,
        }
      : { name: server, under: t("waktu server") };
  },
};
