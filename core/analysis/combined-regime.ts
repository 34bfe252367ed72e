/*
 * Folds the regimes of several timeframes into one bias and one sentence of advice. The input is
 * sorted with the highest timeframe first; that one decides the bias, while the lower ones only
 * shape the advice and the `aligned` flag. The summary describes each timeframe in that same order
 * and ends with the text that `readingOf` picks.
 */
import { TIMEFRAMES, type Timeframe } from "../../shared/timeframes.ts";
import { ct, figure } from "../text/ct.ts";
import type { TimeframeRegime } from "./regime.ts";

export interface CombinedRegime {
  bias: "bullish" | "bearish" | "neutral";
  /** The highest timeframe, which alone sets the bias. */
  bias_timeframe: Timeframe;
  /** All timeframes trend the same way. */
  aligned: boolean;
  summary: string;
}

export type RegimeBrief = Pick<TimeframeRegime, "timeframe" | "regime" | "direction" | "adx">;

const TREND_WORDS = { up: "tren naik", down: "tren turun", mixed: "tren campuran" } as const;

const trends = ({ regime }: RegimeBrief) => regime === "trending";
const ranges = ({ regime }: RegimeBrief) => regime === "ranging";

function described({ timeframe, regime, direction, adx }: RegimeBrief): string {
  const words = { trending: ct(TREND_WORDS[direction]), ranging: "ranging", transitional: ct("transisi") };
  return `${timeframe} ${words[regime]} (ADX ${figure(adx)})`;
}

function readingOf(top: RegimeBrief, lower: readonly RegimeBrief[]): string {
  if (!trends(top)) {
    if (lower.some(trends)) {
      return ct("{tf} belum menunjukkan tren; timeframe kecil bergerak sendiri, risiko whipsaw", { tf: top.timeframe });
    }
    // One transitional timeframe is enough for the second text: H4 ranging with H1 transitional
    // does not count as ranging everywhere.
    return [top, ...lower].every(ranges)
      ? ct("market ranging di semua timeframe: trading dari tepi range, hindari mengejar breakout")
      : ct("belum ada tren yang jelas di timeframe mana pun: tunggu arahnya terbentuk sebelum entry");
  }
  const main = { trend: ct(TREND_WORDS[top.direction]), top: top.timeframe };
  // Opposition is looked for before rest: with H4 up, H1 ranging and M15 down, the advice is about
  // the correction in M15. As `lower` runs from high to low, the highest opposing timeframe is
  // named.
  const against = lower.find((one) => trends(one) && one.direction !== top.direction);
  if (against) {
    return ct("koreksi melawan {trend} di {tf}: tunggu koreksi selesai sebelum entry searah {top}", {
      ...main,
      tf: against.timeframe,
    });
  }
  const resting = lower.find((one) => !trends(one));
  if (resting) {
    const entry = ct(top.direction === "up" ? "BUY di support" : "SELL di resistance");
    return ct("konsolidasi di {tf} di dalam {trend} {top}: cari entry {entry}", {
      ...main,
      tf: resting.timeframe,
      entry,
    });
  }
  // Also reached with a single timeframe: `lower` is then empty and both searches find nothing.
  return ct("{trend} selaras di semua timeframe: momentum kuat, entry pada pullback kecil searah tren", main);
}

/** One or more timeframes as one bias, and a sentence on what they mean together. */
export function combineRegimes(regimes: readonly RegimeBrief[]): CombinedRegime {
  // Sorts a copy, so callers may pass any order, but at least one regime: the first is read
  // without a check.
  const ordered = regimes.toSorted((a, b) => TIMEFRAMES.indexOf(b.timeframe) - TIMEFRAMES.indexOf(a.timeframe));
  const [top, ...lower] = ordered;
  return {
    bias: trends(top) ? (top.direction === "up" ? "bullish" : "bearish") : "neutral",
    bias_timeframe: top.timeframe,
    aligned: ordered.every((one) => trends(one) && one.direction === top.direction),
    summary: ct("{parts}. Bacaan: {reading}.", {
      parts: ordered.map(described).join(", "),
      reading: readingOf(top, lower),
    }),
  };
}
