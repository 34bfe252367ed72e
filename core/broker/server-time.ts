/**
 * ISO text of epoch seconds, without milliseconds that are zero. Broker times keep showing the broker's own clock. Empty
 * for what is no time: a missing one must not hide the account and its positions.
 */
export function isoFromUnix(seconds: number): string {
  const date = new Date(seconds * 1000);
  return Number.isNaN(date.getTime()) ? "" : date.toISOString().replace(".000Z", "Z");
}

/** The same for whoever takes a Z for UTC, as AIs and spreadsheets do. */
export const withoutZone = (time: string): string => time.replace(/Z$/, "");

export const isoOrNull = (seconds: number | null): string | null => (seconds === null ? null : isoFromUnix(seconds));

/** How many hours the broker's clock is ahead of UTC, to the half hour unless `partsOfAnHour` says otherwise. */
export function serverUtcOffsetHours(serverTime: number, nowMs = Date.now(), partsOfAnHour = 2): number {
  return Math.round(((serverTime - nowMs / 1000) / 3600) * partsOfAnHour) / partsOfAnHour + 0;
}

/**
 * How far a broker's clock goes back when summer time ends. Nobody can tell beforehand when: brokers keep the dates of
 * Europe, of New York or none. What happens within this time after it looks older than what was before.
 */
export const CLOCK_CHANGE_S = 3600;

/** Candles, deals or positions as tools answer them. */
export function withIsoTimes<T extends { time: number }>(rows: readonly T[]): (Omit<T, "time"> & { time: string })[] {
  return rows.map((row) => ({ ...row, time: isoFromUnix(row.time) }));
}
