import type { Candle } from "../../../core/studies/records.ts";
import { CANDLE_PAGE } from "../../candles/candle-history.ts";
import { resampleCandles } from "../../chart/resample.ts";
import type { TimeframeInfo } from "../../chart/timeframes.ts";
import { callTool } from "../../data/call-tool.ts";
import { LEAST_CANDLES, type PlotValues } from "../readings.ts";
import { type AlertCondition, isMoveOp } from "../records.ts";

const CANDLE_REUSE_MS = 20_000;
const USUAL_BARS = 300;
const LONGEST_PERIOD = 500;
const MOST_CANDLES = 50_000;

/** How many bars a condition can't be read without: a study has no value before its longest period is over. */
export function barsNeeded({ op, bars = 1, source }: AlertCondition): number {
  const periods = Object.values(source?.inputs ?? {}).filter((input) => typeof input === "number");
  return LEAST_CANDLES + (isMoveOp(op) ? bars : 0) + Math.ceil(Math.min(LONGEST_PERIOD, Math.max(0, ...periods)));
}

/** The bars of one symbol and timeframe, as fresh and as many as its alerts need. */
export class AlertBars {
  bars: readonly Candle[] = [];
  /** What scripts have worked out on these very bars. */
  readonly scriptPlots = new Map<string, PlotValues>();
  readonly #of: { symbol: string; account: string | undefined };
  readonly #timeframe: TimeframeInfo;
  /** Of the broker's timeframe. */
  #candles: readonly Candle[] = [];
  #fetched: { at: number; count: number } | undefined;

  constructor(symbol: string, timeframe: TimeframeInfo, account: string | undefined) {
    this.#of = { symbol, account };
    this.#timeframe = timeframe;
  }

  /** After a failure the older bars stay, and the next call asks again. */
  async refresh(needed: number, now: number): Promise<void> {
    const { factor, seconds, tick } = this.#timeframe;
    const usual = Math.min(CANDLE_PAGE, USUAL_BARS * factor);
    const count = Math.min(tick ? CANDLE_PAGE : MOST_CANDLES, Math.max(usual, needed * factor));
    // Only the last closed bar is read, so none may come and go between two fetches.
    const reuseMs = Math.min(CANDLE_REUSE_MS, (seconds * 1000) / 2);
    if (this.#fetched && now - this.#fetched.at < reuseMs && count <= this.#fetched.count) return;

    const newest = await this.#page(Math.min(CANDLE_PAGE, count));
    if (!newest?.length) return;
    let candles = count > CANDLE_PAGE ? this.#heldBefore(newest[0]).concat(newest) : newest;
    this.#fetched = { at: now, count };
    while (candles.length < count && candles.length >= CANDLE_PAGE) {
      const page = await this.#page(CANDLE_PAGE, candles.length);
      if (!page) this.#fetched = undefined;
      // By time: a new candle shifts what the start counts from, and an old expert ignores it.
      const older = page?.filter(({ time }) => time < candles[0].time);
      if (!older?.length) break;
      candles = older.concat(candles);
    }
    this.#candles = candles.slice(-count);
    this.bars = resampleCandles(this.#candles, this.#timeframe);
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
