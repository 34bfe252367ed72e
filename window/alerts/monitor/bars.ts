import type { Candle, StudyEnv } from "../../../core/studies/records.ts";
import { secondsOfTime } from "../../base/chart/candle-time.ts";
import { resampleCandles, timeframeBarEnd } from "../../base/chart/resample.ts";
import { barSeconds, type TimeframeInfo } from "../../base/chart/timeframes.ts";
import { isFresh } from "../../base/clocks.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { CANDLE_PAGE } from "../../candles/candle-history.ts";
import { settlingBars } from "../../studies/instance.ts";
import { LEAST_CANDLES, type PlotValues } from "../readings.ts";
import { type AlertCondition, isMoveOp } from "../records.ts";

const CANDLE_REUSE_MS = 20_000;
const USUAL_BARS = 300;
const MOST_CANDLES = 50_000;
/**
 * As many as a chart opens with: how steep a line is that ends beyond them depends on the weekends among them, and an
 * old zone or balance of a study's counts only if it lies among them.
 */
const CHART_BARS = 500;
/** After a break, so many of the bars that closed meanwhile are read, with those that the oldest of them needs before it. */
const MOST_MISSED = 1000;
/** So few can be judged without more bars before them. */
const FEW_MISSED = 60;

/** How many bars a condition can't be read without: on fewer, a study would have another value than on the chart. */
export function barsNeeded({ op, bars = 1, source, line }: AlertCondition, barSeconds?: number): number {
  const settling = source ? settlingBars(source, barSeconds) : 0;
  return Math.max(line || source ? CHART_BARS : 0, LEAST_CANDLES + (isMoveOp(op) ? bars : 0) + settling);
}

/** In seconds: the broker's clock is known to the quarter of an hour. */
const CLOCK_DOUBT = 900;

/** How far back the bars must go. */
export interface Reach {
  bars: number;
  /** In the broker's seconds. */
  since: number;
  /** Whether a bid that has moved is judged by them: with that a new bar may have begun. */
  forNewBid: boolean;
}

const timeOf = ({ time }: Candle) => secondsOfTime(time);

/** The bars of one symbol and timeframe, as fresh and as many as its alerts need. */
export class AlertBars {
  bars: readonly Candle[] = [];
  /** How many bars have closed since those before were read, but for the newest: nobody has looked at them yet. */
  missed = 0;
  /** How many of them can be judged: these have the bars before them that the alerts need. */
  judgeable = 0;
  /** Whether the last call could read what it was asked for. */
  isCurrent = true;
  /** What scripts have worked out on these very bars. */
  readonly scriptPlots = new Map<string, PlotValues>();
  readonly barSeconds: number | undefined;
  readonly #of: { symbol: string; account: string | undefined };
  readonly #timeframe: TimeframeInfo;
  /** Of the broker's timeframe. */
  #candles: readonly Candle[] = [];
  #fetched: { at: number; count: number; since: number } | undefined;

  constructor(symbol: string, timeframe: TimeframeInfo, account: string | undefined) {
    this.#of = { symbol, account };
    this.#timeframe = timeframe;
    this.barSeconds = barSeconds(timeframe);
  }

  /** When the newest bar opened, if the market has closed since. */
  newestOver(now: number, { serverOffsetHours: ahead }: StudyEnv): number | undefined {
    const newest = this.bars.at(-1);
    if (!newest || ahead === undefined || this.#timeframe.tick) return undefined;
    const opened = timeOf(newest);
    const end = timeframeBarEnd(this.#timeframe, opened);
    return now / 1000 + ahead * 3600 > end + CLOCK_DOUBT ? opened : undefined;
  }

  /** The moment at which the bar closed that is so many `back` from the newest closed one. */
  closedAt(back: number, { serverOffsetHours: ahead }: StudyEnv): number | undefined {
    const bar = this.bars.at(-2 - back);
    if (!bar || ahead === undefined) return undefined;
    return 1000 * (timeframeBarEnd(this.#timeframe, timeOf(bar)) - ahead * 3600);
  }

  /** After a failure the older bars stay, and the next call asks again. */
  async refresh({ bars, since, forNewBid }: Reach, now: number): Promise<void> {
    this.missed = 0;
    this.judgeable = 0;
    this.isCurrent = true;
    const { factor, seconds, tick } = this.#timeframe;
    const usual = Math.min(CANDLE_PAGE, USUAL_BARS * factor);
    const most = tick ? CANDLE_PAGE : MOST_CANDLES;
    let count = Math.min(most, Math.max(usual, bars * factor));
    // Fetch at least twice per bar: only the last closed bar is read, and none may be missed.
    const reuseMs = Math.min(CANDLE_REUSE_MS, (seconds * 1000) / 2);
    const last = this.#fetched;
    if (last && isFresh(last.at, now, reuseMs) && count <= last.count && since >= last.since) {
      const latest = forNewBid ? await this.#page(1) : this.#candles;
      if (latest?.at(-1)?.time === this.#candles.at(-1)?.time) return;
    }

    // After a break, the oldest bar that was missed needs as many before it as the newest.
    const gone = last ? Math.floor((now - last.at) / (Math.max(1, seconds) * 1000)) : 0;
    count = Math.min(most, count + Math.min(MOST_MISSED, Math.max(0, gone)) * factor);
    const asked = Math.min(CANDLE_PAGE, count);
    const newest = await this.#page(asked);
    this.isCurrent = Boolean(newest?.length);
    if (!newest?.length) return;
    let candles = tick ? newest : this.#heldBefore(newest[0]).concat(newest);
    this.#fetched = { at: now, count, since };
    const reaches = () => candles.length >= count && timeOf(candles[0]) <= since;
    // If the newest page is short, the broker has no more.
    let isAll = newest.length < asked;
    while (!tick && newest.length >= asked && candles.length < MOST_CANDLES && !reaches()) {
      const page = await this.#page(CANDLE_PAGE, candles.length);
      if (!page) this.#fetched = undefined;
      // Compare times, since pages may overlap: a new candle shifts the start, and an old expert ignores it.
      const older = page?.filter(({ time }) => time < candles[0].time);
      isAll = older?.length === 0;
      if (!older?.length) break;
      candles = older.concat(candles);
    }
    const first = candles.findLastIndex((candle) => timeOf(candle) <= since);
    this.#candles = candles.slice(Math.max(0, Math.min(first, candles.length - count)));
    const read = this.bars.at(-2);
    this.bars = resampleCandles(this.#candles, this.#timeframe);
    this.missed = read ? this.bars.slice(0, -2).filter(({ time }) => time > read.time).length : 0;
    const settled = isAll ? this.missed : Math.max(FEW_MISSED, this.bars.length - bars);
    this.judgeable = Math.min(MOST_MISSED, this.missed, settled);
    this.scriptPlots.clear();
  }

  /** History that was paged before is kept, as long as it joins the newest page without a gap. */
  #heldBefore(first: Candle): Candle[] {
    const joint = this.#candles.findLastIndex(({ time }) => time === first.time);
    return this.#candles.slice(0, Math.max(0, joint));
  }

  async #page(count: number, start?: number): Promise<readonly Candle[] | undefined> {
    const timeframe = this.#timeframe;
    const answer = timeframe.tick
      ? await callTool("get_tick_bars", { ...this.#of, unit: timeframe.unit, size: timeframe.n, count })
      : await callTool("get_candles", { ...this.#of, timeframe: timeframe.base, count, start });
    return answer.ok ? answer.data.candles : undefined;
  }
}
