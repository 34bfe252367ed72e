/** The timeframes whose candles a terminal serves, shortest first. */
export const TIMEFRAMES = [
  "M1",
  "M2",
  "M3",
  "M4",
  "M5",
  "M6",
  "M10",
  "M12",
  "M15",
  "M20",
  "M30",
  "H1",
  "H2",
  "H3",
  "H4",
  "H6",
  "H8",
  "H12",
  "D1",
  "W1",
  "MN1",
] as const;
export type Timeframe = (typeof TIMEFRAMES)[number];

const UNIT_SECONDS: Record<string, number> = { M: 60, H: 3600, D: 86_400, W: 604_800 };

/** How long its candles last; a month counts as its longest. */
export function timeframeSeconds(timeframe: Timeframe): number {
  return timeframe === "MN1" ? 31 * 86_400 : UNIT_SECONDS[timeframe[0]] * Number(timeframe.slice(1));
}
