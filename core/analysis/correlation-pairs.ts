/*
 * Compares every two histories once. Each pair is first cut down to the bars whose times both
 * have, then turned into log returns, correlated, rounded and put into words.
 */
import type { BrokerCandle } from "../bridge/records.ts";
import { correlation } from "./indicators.ts";
import { roundOrNull } from "./round.ts";

interface History {
  symbol: string;
  /** Closed ones, oldest first. */
  candles: readonly BrokerCandle[];
}

/** How the returns of every two symbols go together over the bars that both have; the strongest first. */
export function correlationPairs(histories: readonly History[]) {
  return histories
    .flatMap((a, i) => histories.slice(i + 1).map((b) => pairOf(a, b)))
    .sort((x, y) => Math.abs(y.correlation ?? 0) - Math.abs(x.correlation ?? 0));
}

function pairOf(a: History, b: History) {
  // Filtering both ways keeps the two lists equally long and, as both run oldest first, matched by
  // index; this needs times that are unique within a history.
  const [ours, theirs] = [closesShared(a, b), closesShared(b, a)];
  const value = roundOrNull(correlation(returnsOf(ours), returnsOf(theirs)));
  return { a: a.symbol, b: b.symbol, correlation: value, common_bars: ours.length, reading: readingOf(value) };
}

function closesShared(of: History, other: History): number[] {
  const times = new Set(other.candles.map(({ time }) => time));
  return of.candles.filter(({ time }) => times.has(time)).map(({ close }) => close);
}

/**
 * The slice shifts the index by one, so `closes[i]` is the close before `close`; n closes give n -
 * 1 returns.
 */
const returnsOf = (closes: readonly number[]): number[] =>
  closes.slice(1).map((close, i) => Math.log(close / closes[i]));

/**
 * Takes the rounded value, so the reading agrees with the number shown beside it.
 */
function readingOf(value: number | null) {
  if (value === null) return "not enough data";
  if (Math.abs(value) >= 0.7) return value > 0 ? "strongly together" : "strongly opposite";
  if (Math.abs(value) >= 0.4) return value > 0 ? "moderately together" : "moderately opposite";
  return "weak";
}
