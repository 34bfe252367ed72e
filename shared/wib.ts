/** The program's own clock for days and schedules: seven hours ahead of UTC, all year. */
export const WIB_MS = 7 * 3_600_000;
const DAY_MS = 86_400_000;

export const wibDayStart = (now: number): number => Math.floor((now + WIB_MS) / DAY_MS) * DAY_MS - WIB_MS;

/** "2026-03-02 14:05" */
export const wibMoment = (at: number): string => new Date(at + WIB_MS).toISOString().slice(0, 16).replace("T", " ");

/** "14.05" */
export const wibClock = (at: number): string => wibMoment(at).slice(11).replace(":", ".");
