import { locale, t } from "../../shared/i18n/t.ts";
import {
  CLOCK_ZONES,
  type ClockZone,
  countdownText,
  toZoneDate,
  ZONE_LABELS,
  zoneClockText,
  zoneDayStart,
} from "../base/clocks.ts";
import { type CalendarEvent, relativeMinutesText } from "../news/news.ts";

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** `at` is its true instant; `time` is only what the broker's clock reads then. */
export type Release = CalendarEvent & { at: number };

/** In which zone times are read. `offset` is the broker's clock minus UTC, and 0 while that is unknown. */
export interface Clock {
  zone: ClockZone;
  offset: number;
}

export const withInstants = (events: readonly CalendarEvent[], offset: number): Release[] =>
  events.map((event) => ({ ...event, at: Date.parse(event.time) - offset }));

export const releaseKey = ({ id, time }: Release): string => `${id} ${time}`;

/** The sign of actual minus forecast. */
export const surpriseOf = ({ actual, forecast }: Release): number =>
  actual === null || forecast === null ? 0 : Math.sign(actual - forecast);

export const zoneName = (zone: ClockZone): string => (zone === "server" ? t("server") : ZONE_LABELS[zone]);

/** "19:30 WIB" */
export const zonedTime = (at: number, { zone, offset }: Clock): string =>
  `${zoneClockText(at, zone, offset)} ${zoneName(zone)}`;

export const dateText = (at: number, { zone, offset }: Clock, parts: Intl.DateTimeFormatOptions): string =>
  toZoneDate(at, zone, offset).toLocaleDateString(locale(), { ...parts, timeZone: "UTC" });

/** The time on another clock than the one that is `shown`, with the day where that is another there. */
export function timeElsewhere(at: number, clock: Clock, shown: Clock): string {
  const [day, shownDay] = [clock, shown].map((each) => dateText(at, each, { weekday: "short" }));
  return zonedTime(at, clock) + (day === shownDay ? "" : ` (${day})`);
}

const WIB: Clock = { zone: "wib", offset: 0 };

/** The moment in the Indonesian zones, but for the one that is shown already. */
export const indonesianTimes = (at: number, shown?: Clock): string[] =>
  CLOCK_ZONES.filter(({ zone }) => zone !== shown?.zone).map(({ zone }) =>
    timeElsewhere(at, { zone, offset: 0 }, shown ?? WIB),
  );

interface ReleaseDay {
  start: number;
  label: string;
  releases: Release[];
}

export function groupByDay(releases: readonly Release[], clock: Clock): ReleaseDay[] {
  const days: ReleaseDay[] = [];
  for (const release of releases) {
    const start = zoneDayStart(release.at, clock.zone, clock.offset);
    if (days.at(-1)?.start !== start) {
      days.push({
        start,
        label: dateText(start, clock, { weekday: "long", day: "numeric", month: "long" }),
        releases: [],
      });
    }
    days[days.length - 1].releases.push(release);
  }
  return days;
}

/** The last hour is counted down by the second. */
export function timeLeftText(left: number): string {
  if (left >= HOUR) return relativeMinutesText(Math.ceil(left / MINUTE));
  if (left >= 0) return t("{t} lagi", { t: countdownText(left).slice(3) });
  const elapsed = Math.floor(-left / MINUTE);
  // Zero has no sign: the other text would tell a release that is just out as still to come.
  return elapsed === 0 ? t("{t} lalu", { t: t("{m} menit", { m: 0 }) }) : relativeMinutesText(-elapsed);
}

export function standingOf({ at, importance }: Release, now: number): "past" | "soon" | undefined {
  if (at < now) return "past";
  return importance === "high" && at - now <= 3 * HOUR ? "soon" : undefined;
}
