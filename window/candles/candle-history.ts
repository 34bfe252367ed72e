import type { Candle } from "../../core/studies/records.ts";
import type { Timeframe } from "../../shared/timeframes.ts";
import { resampleCandles, resampleTail } from "../base/chart/resample.ts";
import type { TimeframeInfo } from "../base/chart/timeframes.ts";
import { store } from "../base/state/store.ts";

/** The most candles that one call gives. */
export const CANDLE_PAGE = 1000;
/** The most that one chart holds. */
export const MAX_CANDLES = 50_000;

/** How many candles are asked for until the user scrolls back: enough for about this many bars. */
export function firstWindow({ base, factor }: TimeframeInfo, bars = 500): number {
  return Math.min(CANDLE_PAGE, (base === "MN1" ? 120 : base === "W1" ? 260 : bars) * factor);
}

/** Candles of the broker's timeframe, `start` of them back from the forming one; none when the call failed. */
export type AskPage = (page: { timeframe: Timeframe; count: number; start: number }) => Promise<readonly Candle[]>;

export interface HeldCandles {
  /** The broker's name of their symbol; none before the first answer. */
  symbol: string | undefined;
  /** Of the broker's timeframe, oldest first: the older pages, then the polled window. */
  candles: readonly Candle[];
  /** How many of them the polled window has. */
  polled: number;
  /** The candles as bars of the chart's timeframe. */
  bars: readonly Candle[];
  /** The user has scrolled back, so the polled window has grown to a whole page. */
  moreHistory: boolean;
  historyEnd: boolean;
}

const sameCandle = (a: Candle, b: Candle | undefined) =>
  a.time === b?.time &&
  a.open === b.open &&
  a.high === b.high &&
  a.low === b.low &&
  a.close === b.close &&
  a.tick_volume === b.tick_volume;

/** `next`, reusing the objects of `before` for as long as both agree; `same` is how many those are. */
function keepStart(before: readonly Candle[], next: readonly Candle[], known = 0) {
  let same = known;
  while (same < next.length && sameCandle(next[same], before[same])) same++;
  const unchanged = same === next.length && same === before.length;
  return { same, list: unchanged ? before : before.slice(0, same).concat(next.slice(same)) };
}

/**
 * The candles of one symbol and timeframe: the newest as they are polled, older ones page by page.
 *
 * What always holds: they are one unbroken run of the broker's candles, each once. And a candle that hasn't changed
 * stays the object that it is, so that whoever follows them can tell by identity that only the tail is new.
 */
export class CandleHistory {
  readonly held = store<HeldCandles>({
    symbol: undefined,
    candles: [],
    polled: 0,
    bars: [],
    moreHistory: false,
    historyEnd: false,
  });
  readonly #plan: TimeframeInfo;
  readonly #askPage: AskPage;
  readonly #most: number;
  /** The page being loaded. If another is here when a page arrives, its run of candles was given up. */
  #asked: Promise<readonly Candle[]> | undefined;

  constructor(plan: TimeframeInfo, askPage: AskPage, most = MAX_CANDLES) {
    this.#plan = plan;
    this.#askPage = askPage;
    this.#most = most;
  }

  /** Whether asking for history may still bring some. */
  get canLoadMore(): boolean {
    const { candles, polled, moreHistory, historyEnd } = this.held.get();
    if (this.#plan.tick) return false;
    return !moreHistory || (!historyEnd && polled >= CANDLE_PAGE && candles.length < this.#most);
  }

  /** Takes a polled answer: the newest candles, which replace held ones of the same times. An empty one takes none away. */
  take(symbol: string, window: readonly Candle[]): void {
    const held = this.held.get();
    if (window.length === 0 && symbol === held.symbol) return;
    const before = held.candles;
    const first = window[0]?.time;
    // If the window begins after the newest candle held, an unknown number is missing between them.
    const overlaps = symbol === held.symbol && first !== undefined && first <= (before.at(-1)?.time ?? "");
    if (!overlaps) this.#asked = undefined;

    // Candles that slide out of the window are kept if older ones are held or being loaded: else there would be a gap.
    const leanedOn = overlaps && (before.length > held.polled || this.#asked !== undefined);
    const olderEnd = leanedOn ? before.findLastIndex((candle) => candle.time < first) + 1 : 0;
    const olderStart = Math.min(olderEnd, Math.max(0, olderEnd + window.length - this.#most));
    const joined = before.slice(olderStart, olderEnd).concat(window);
    const { list: candles, same } = keepStart(before, joined, olderStart === 0 ? olderEnd : 0);

    this.held.patch({
      symbol,
      candles,
      polled: window.length,
      bars: candles === before ? held.bars : this.#barsAfter(held.bars, candles, same),
      historyEnd: overlaps && held.historyEnd,
    });
  }

  /** Safe at any time: does nothing when no page may be asked for. */
  readonly needHistory = (): void => {
    const plan = this.#plan;
    const { candles, moreHistory } = this.held.get();
    if (plan.tick || this.#asked || !this.canLoadMore) return;
    if (moreHistory) void this.#loadPage(plan.base, candles.length);
    else this.held.patch({ moreHistory: true });
  };

  /** Called when the terminal is back: pages that failed meanwhile were taken for the end of the history. */
  reopen(): void {
    if (this.held.get().historyEnd) this.held.patch({ historyEnd: false });
  }

  async #loadPage(timeframe: Timeframe, start: number): Promise<void> {
    const asked = this.#askPage({ timeframe, count: CANDLE_PAGE, start });
    this.#asked = asked;
    const page = await asked;
    if (this.#asked !== asked) return;
    this.#asked = undefined;

    const before = this.held.get().candles;
    // Compared by time: new candles shift what `start` counts from, and an old expert ignores it.
    const older = page.filter((candle) => candle.time < before[0].time);
    if (older.length === 0) {
      this.held.patch({ historyEnd: true });
      return;
    }
    const candles = older.concat(before).slice(-this.#most);
    this.held.patch({ candles, bars: resampleCandles(candles, this.#plan) });
  }

  #barsAfter(bars: readonly Candle[], candles: readonly Candle[], same: number): readonly Candle[] {
    if (this.#plan.factor === 1) return candles;
    const joined = resampleTail(bars, candles, same, this.#plan);
    return keepStart(bars, joined, joined.findLastIndex((bar, i) => bar === bars[i]) + 1).list;
  }
}
