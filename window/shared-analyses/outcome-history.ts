import {
  type AnalysisOutcome,
  analysisOutcome,
  EXPIRY_MS,
  type JudgedAnalysis,
  type OutcomeCandle,
} from "./outcome.ts";

export const CANDLE_PAGE = 1000;
/** Pages overlap, since every candle that opens between two reads moves them by one. */
const OVERLAP = 10;
const FARTHEST = 200_000;
const MOST_GUESSES = 14;
const HOUR = 3_600_000;

type Grain = "M5" | "H1";

/** A page of candles, oldest first, whose newest lies `start` candles back; empty beyond the history. */
export type ReadCandles = (timeframe: Grain, start: number) => Promise<readonly OutcomeCandle[]>;

const timeOf = (candle: OutcomeCandle | undefined) => Date.parse(candle?.time ?? "");

/** The terminal counts candles, not hours, and weekends have none: the page is guessed from those already read. */
async function pageHolding(moment: number, timeframe: Grain, read: ReadCandles) {
  let [start, tooNew, tooOld] = [0, 0, FARTHEST];
  let newest = Number.NaN;
  for (let guesses = 0; guesses < MOST_GUESSES; guesses++) {
    const candles = await read(timeframe, start);
    const [first, last] = [timeOf(candles.at(0)), timeOf(candles.at(-1))];
    if (start === 0) newest = last;
    if (first <= moment && (start === 0 || last >= moment)) return { start, candles };
    if (first > moment) tooNew = start;
    else tooOld = start;
    const historyEnds = first > moment && candles.length < CANDLE_PAGE;
    // An old expert answers the latest candles, whatever was asked.
    const startIgnored = start > OVERLAP && last >= newest;
    if (historyEnds || startIgnored || tooOld - tooNew <= 1) return undefined;
    const back = ((start + candles.length) * (newest - moment)) / (newest - first);
    const guess = Math.round(back - 0.8 * CANDLE_PAGE);
    start = guess > tooNew && guess < tooOld ? guess : Math.round((tooNew + tooOld) / 2);
  }
  return undefined;
}

/**
 * Judges an analysis by the same candles however old it is, so that its outcome never changes with its age: five
 * minutes each for the days in which the entry counts, an hour each after them. Reads no further than to the verdict.
 * None when the terminal's history doesn't reach back to the posting.
 */
export async function outcomeFromHistory(
  analysis: JudgedAnalysis,
  read: ReadCandles,
  offsetMs: number,
  now = Date.now(),
): Promise<AnalysisOutcome | undefined> {
  const posted = Date.parse(analysis.createdAt) + offsetMs;
  const seam = (Math.floor((posted + EXPIRY_MS) / HOUR) + 1) * HOUR;
  const stretches: [Grain, number, number][] = [["M5", posted, seam]];
  if (seam <= now + offsetMs) stretches.push(["H1", seam, Infinity]);

  const seen: OutcomeCandle[] = [];
  for (const [timeframe, from, until] of stretches) {
    let page = await pageHolding(from, timeframe, read);
    for (;;) {
      if (!page?.candles.length) return undefined;
      const after = Math.max(from - 1, timeOf(seen.at(-1)) || 0);
      seen.push(...page.candles.filter((candle) => timeOf(candle) > after && timeOf(candle) < until));
      const reached = timeOf(page.candles.at(-1));
      const soFar = analysisOutcome(analysis, seen, offsetMs, Math.min(now, reached - offsetMs));
      if (soFar?.state !== "waiting" && soFar?.state !== "running") return soFar;
      if (page.start === 0 || reached >= until) break;
      const start: number = Math.max(0, page.start - CANDLE_PAGE + OVERLAP);
      page = { start, candles: await read(timeframe, start) };
    }
  }
  return analysisOutcome(analysis, seen, offsetMs, now);
}
