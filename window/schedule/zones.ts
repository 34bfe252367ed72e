import { DEFAULT_TZ, wallOf, ymd } from "../../core/automation/schedule.ts";

export const SCHEDULE_ZONES = [
  { zone: "Asia/Jakarta", label: "WIB" },
  { zone: "Asia/Makassar", label: "WITA" },
  { zone: "Asia/Jayapura", label: "WIT" },
] as const;

/** For a platform that can't list its own. */
const COMMON_ZONES = [
  "UTC",
  "Asia/Singapore",
  "Asia/Kuala_Lumpur",
  "Asia/Tokyo",
  "Asia/Dubai",
  "Europe/London",
  "Europe/Amsterdam",
  "America/New_York",
  "Australia/Sydney",
];

export function timeZoneList(): string[] {
  try {
    return Intl.supportedValuesOf("timeZone");
  } catch {
    return COMMON_ZONES;
  }
}

/** The zone of a new schedule. An Asian zone with the same time as an offered one becomes the offered one. */
export function userZone(system = Intl.DateTimeFormat().resolvedOptions().timeZone, now = Date.now()): string {
  const shown = (zone: string) => JSON.stringify(wallOf(zone, now));
  try {
    if (!system) return DEFAULT_TZ;
    if (!system.startsWith("Asia/")) return system;
    return SCHEDULE_ZONES.find(({ zone }) => shown(zone) === shown(system))?.zone ?? system;
  } catch {
    return DEFAULT_TZ;
  }
}

export const zoneLabel = (tz: string = DEFAULT_TZ): string =>
  SCHEDULE_ZONES.find(({ zone }) => zone === tz)?.label ?? tz.slice(tz.lastIndexOf("/") + 1).replaceAll("_", " ");

/** The date so many days ahead. Counted in dates: the day on which clocks are changed has 23 or 25 hours. */
export function dateInZone(zone: string, days = 0, now = Date.now()): string {
  const { y, mo, d } = wallOf(zone, now);
  return ymd(wallOf("UTC", Date.UTC(y, mo - 1, d + days)));
}
