export const DAY_SECONDS = 86_400;
/** Bars at least this long are months. */
export const MONTH_LEAST_SECONDS = 27 * DAY_SECONDS;
const ZERO = "0".charCodeAt(0);

// Candles come in runs of one day, and the calendar is what costs: the date is worked out once for each run.
let known = { date: "1970-01-01T", midnight: 0 };

const pairAt = (text: string, at: number) => (text.charCodeAt(at) - ZERO) * 10 + text.charCodeAt(at + 1) - ZERO;
const pair = (value: number) => (value < 10 ? `0${value}` : `${value}`);

/** A candle's time, "2024-06-03T10:45:00Z", in whole seconds. */
export function secondsOfTime(time: string): number {
  const date = time.slice(0, 11);
  if (date !== known.date) known = { date, midnight: Date.parse(`${date}00:00Z`) / 1000 };
  return known.midnight + pairAt(time, 11) * 3600 + pairAt(time, 14) * 60 + pairAt(time, 17);
}

/** The other way round. */
export function timeOfSeconds(seconds: number): string {
  const midnight = Math.floor(seconds / DAY_SECONDS) * DAY_SECONDS;
  if (midnight !== known.midnight) known = { date: new Date(midnight * 1000).toISOString().slice(0, 11), midnight };
  const minutes = Math.floor((seconds - midnight) / 60);
  return `${known.date}${pair(Math.floor(minutes / 60))}:${pair(minutes % 60)}:${pair(seconds - midnight - minutes * 60)}Z`;
}
