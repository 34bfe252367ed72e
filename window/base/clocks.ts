import { useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { clockDigits } from "./format.ts";
import { keyOf } from "./state/schemas.ts";
import { stored } from "./state/stored.ts";

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

type FixedZone = "wib" | "wita" | "wit";
/** "server" is the broker's own clock. */
export type ClockZone = FixedZone | "server";

export const CLOCK_ZONES: readonly { zone: FixedZone; label: string; hours: number }[] = [
  { zone: "wib", label: "WIB", hours: 7 },
  { zone: "wita", label: "WITA", hours: 8 },
  { zone: "wit", label: "WIT", hours: 9 },
];
export const ZONE_LABELS: Record<ClockZone, string> = { wib: "WIB", wita: "WITA", wit: "WIT", server: "Server" };

const hoursOf = (zone: FixedZone) => CLOCK_ZONES.find((entry) => entry.zone === zone)!.hours;
const twoDigits = (value: number) => String(value).padStart(2, "0");

/** A date whose UTC fields read as the zone's wall clock. `offset` is the broker's clock minus UTC, in milliseconds. */
export function toZoneDate(ms: number, zone: ClockZone, offset: number): Date {
  return new Date(ms + (zone === "server" ? offset : hoursOf(zone) * HOUR));
}

/** When the zone's calendar day that holds `ms` began. */
export function zoneDayStart(ms: number, zone: ClockZone, offset: number): number {
  const clock = toZoneDate(ms, zone, offset).getTime();
  return Math.floor(clock / DAY) * DAY - (clock - ms);
}

export function zoneClockText(ms: number, zone: ClockZone, offset: number): string {
  return clockDigits(toZoneDate(ms, zone, offset).toISOString().slice(11, 16));
}

/** A span of UTC hours as the zone's hours: "20–05 WIB". */
export function zoneHoursText(from: number, to: number, zone: FixedZone): string {
  const shown = (hour: number) => twoDigits((((hour + hoursOf(zone)) % 24) + 24) % 24);
  return `${shown(from)}–${shown(to)} ${ZONE_LABELS[zone]}`;
}

/** The broker's clock minus UTC, from its time as read at the moment `at`; to the quarter hour. */
export function clockOffsetOf(serverTime: string | null | undefined, at: number): number | null {
  const server = serverTime ? Date.parse(serverTime) : Number.NaN;
  if (Number.isNaN(server)) return null;
  return Math.round((server - at) / (15 * MINUTE)) * 15 * MINUTE;
}

/** Whether `at` is less than `ms` ago. A moment that lies further ahead is from before the computer's clock was set back. */
export const isFresh = (at: number, now: number, ms: number): boolean => Math.abs(now - at) < ms;

export function countdownText(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  const days = Math.floor(seconds / 86_400);
  const clock = [Math.floor(seconds / 3600) % 24, Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(":");
  return days > 0 ? t("{d} hari {clock}", { d: days, clock }) : clock;
}

/** Tells the time while the window is visible, every `period`, and soon after the computer has slept; answers the end. */
export function tellTime(period: number, tell: (now: number) => void): () => void {
  let told = Date.now();
  const tick = () => {
    if (document.hidden) return;
    told = Date.now();
    tell(told);
  };
  // A timer stands still during a sleep, so a long one wouldn't notice it for long. A short one may come a little early.
  const look = () => Math.abs(Date.now() - told) > period - SECOND / 2 && tick();
  const timer = setInterval(look, Math.min(period, SECOND));
  document.addEventListener("visibilitychange", tick);
  return () => {
    clearInterval(timer);
    document.removeEventListener("visibilitychange", tick);
  };
}

/** The current time, kept up while the window is visible. */
export function useNow(period = SECOND): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => tellTime(period, setNow), [period]);
  return now;
}

/** The zone in which the person reads times. */
export const clockZone = stored("zuv.zone", keyOf(ZONE_LABELS), "wib");
