/** Clock times and dates as people read them in a time zone, and the instants (UTC milliseconds) that they mean. */

const MINUTE = 60_000;

export const HHMM = /^([01]\d|2[0-3]):[0-5]\d$/;
/** The form only: in a stored schedule 2026-02-30 passes, and means 2 March. */
export const YMD = /^\d{4}-\d{2}-\d{2}$/;

/** Whether the calendar has that day. */
export const isDay = (text: string): boolean =>
  YMD.test(text) && !Number.isNaN(Date.parse(text)) && new Date(text).toISOString().startsWith(text);

interface WallClock {
  y: number;
  /** 1 to 12. */
  mo: number;
  d: number;
  /** 0 is Sunday. */
  wd: number;
  h: number;
  mi: number;
}

// Building a formatter costs a hundred times its use.
const formatters = new Map<string, Intl.DateTimeFormat>();

function formatter(zone: string): Intl.DateTimeFormat {
  let held = formatters.get(zone);
  if (!held) {
    held = new Intl.DateTimeFormat("en-US", { timeZone: zone, timeZoneName: "longOffset" });
    formatters.set(zone, held);
  }
  return held;
}

/** What the zone's clocks are ahead of UTC at an instant, in milliseconds. */
function offsetAt(zone: string, instant: number): number {
  const found = /GMT(.)(\d+):(\d+)/.exec(formatter(zone).format(instant));
  if (!found) return 0;
  const [, sign, hours, minutes] = found;
  return (sign === "+" ? 1 : -1) * (Number(hours) * 60 + Number(minutes)) * MINUTE;
}

/** Whether the time-zone database knows the name; no name stands for the default zone. */
export function validZone(zone: string | undefined): boolean {
  if (zone === undefined) return true;
  try {
    return Boolean(formatter(zone));
  } catch {
    return false;
  }
}

export function wallOf(zone: string, instant: number): WallClock {
  const wall = new Date(instant + offsetAt(zone, instant));
  return {
    y: wall.getUTCFullYear(),
    mo: wall.getUTCMonth() + 1,
    d: wall.getUTCDate(),
    wd: wall.getUTCDay(),
    h: wall.getUTCHours(),
    mi: wall.getUTCMinutes(),
  };
}

/**
 * The instant at which the zone's clocks show that date and so many minutes after midnight; days and minutes roll over.
 * For a time that the zone shows twice, it is the instant on which three corrections end: stored schedules rely on it.
 * A time that the zone skips moves later by as much as the clocks were put forward.
 */
export function wallToUtc(zone: string, year: number, month: number, day: number, minutes: number): number {
  const wanted = Date.UTC(year, month - 1, day, 0, minutes);
  let guess = wanted;
  for (let correction = 0; correction < 3; correction++) {
    const difference = wanted - (guess + offsetAt(zone, guess));
    if (difference === 0) break;
    guess += difference;
  }
  return Math.max(guess, wanted - offsetAt(zone, guess));
}

/** Minutes after midnight of "HH:MM". */
export function mins(time: string): number {
  return Number(time.slice(0, 2)) * 60 + Number(time.slice(3));
}

export function ymd({ y, mo, d }: Pick<WallClock, "y" | "mo" | "d">): string {
  return [y, String(mo).padStart(2, "0"), String(d).padStart(2, "0")].join("-");
}
