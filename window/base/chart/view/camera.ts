import type { SharedRange } from "../buses.ts";
import { type BarTimes, barTimes } from "./bar-times.ts";
import { glided, type Motion } from "./kinetic.ts";
import {
  type ChartViewport,
  clampViewport,
  DATE_SHARE,
  type Extent,
  followsNewest,
  latestViewport,
  PAD_RIGHT,
} from "./viewport.ts";

/** What a view keeps when it moves to a date by itself. */
export type ViewScale = Pick<ChartViewport, "span" | "price">;

/** Where a chart was left. */
export interface ChartLeft extends ChartViewport {
  /** Of its candles. */
  title: string;
  /** The time at a tenth of the plot. */
  seen: number;
  /** The time of the newest bar, from which `offset` counts. */
  newest: number;
  /** What it keeps to on other candles; none at the newest bar. */
  date: number | undefined;
  /** It waited for older candles to show that date. */
  waits: boolean;
}

/** Owns the viewport: every change passes through here, is kept inside the data, and is announced once. */
export class Camera {
  bars: BarTimes = barTimes([]);
  extent: Extent = { n: 0, padRight: PAD_RIGHT };
  viewport: ChartViewport = latestViewport(this.extent);
  #fling: Motion | null = null;
  #movedByUser = false;
  #date: number | undefined;
  /** Another chart's range that begins before these candles: older ones may come. */
  #awaited: SharedRange | null = null;
  readonly #changed: () => void;

  constructor(changed: () => void) {
    this.#changed = changed;
  }

  get gliding(): boolean {
    return this.#fling !== null;
  }

  /** The date that was gone to or is held, in unix seconds, until the user moves on. */
  get date(): number | undefined {
    return this.#date;
  }

  /** Holds what the user looks back to, for other candles to come. */
  holdDate(): void {
    if (!followsNewest(this.viewport)) this.#date ??= this.#seen();
  }

  /** Takes new candles, and keeps looking at the same bars, or at the newest one when it did. */
  follow(bars: BarTimes, padRight: number, sameSymbol = true): void {
    const before = this.bars;
    let { offset } = this.viewport;
    if (!followsNewest(this.viewport) && sameSymbol && bars.spacing === before.spacing) {
      // Goes by a bar in view, not the newest: that one may be a forming brick, which can vanish at any time.
      const seen = Math.max(0, Math.floor(before.n - offset) - 1);
      const moved = bars.barOf(before.timeOfIndex(seen)) - seen;
      offset = Math.max(1, offset + bars.n - before.n - moved);
    }
    if (offset === -this.extent.padRight) offset = -padRight;
    this.bars = bars;
    this.extent = { n: bars.n, padRight };
    this.#set(before.n === 0 ? latestViewport(this.extent) : { offset });
    if (this.#awaited) this.take(this.#awaited);
  }

  /** A change that the user made or asked for, perhaps to see a date. Answers whether anything changed. */
  move(change: Partial<ChartViewport>, date?: number): boolean {
    this.#awaited = null;
    const { span, offset } = this.viewport;
    const changed = this.#set(change);
    const moved = span !== this.viewport.span || offset !== this.viewport.offset;
    this.#movedByUser ||= moved;
    if (moved || date !== undefined) this.#date = date;
    return changed;
  }

  /** `awaited` is the view that older candles are to bring to the held date. */
  leave(title: string, awaited?: ViewScale): ChartLeft {
    this.holdDate();
    const [date, { n, timeOfIndex }] = [this.#date, this.bars];
    const waits = awaited !== undefined && date !== undefined && date < timeOfIndex(0);
    const scale = waits ? { span: awaited.span, price: awaited.price } : {};
    return { ...this.viewport, ...scale, title, seen: this.#seen(), newest: timeOfIndex(n - 1), date, waits };
  }

  /** Goes on where another chart was left. If these candles don't show that by themselves, answers what to stay at. */
  resume(left: ChartLeft, title: string): { at: number; stays: ViewScale } | undefined {
    const { span, offset, newest, seen, date, waits } = left;
    const { n, barOf, timeOfIndex } = this.bars;
    const sameBars = title === left.title;
    const price = sameBars ? left.price : null;
    this.#date = date;
    if (sameBars && !waits && seen >= timeOfIndex(0)) {
      const since = followsNewest(left) ? 0 : n - 1 - barOf(newest);
      this.#set({ span, price, offset: offset + since });
      return undefined;
    }
    if (date === undefined) {
      this.#set({ span, price });
      return undefined;
    }
    this.#date = sameBars && !waits ? seen : date;
    return { at: this.#date, stays: { span, price } };
  }

  readonly reset = (): void => {
    this.stop();
    this.#date = undefined;
    this.move(latestViewport(this.extent));
  };

  readonly autoPrice = (): void => {
    this.#set({ price: null });
  };

  fling(motion: Motion | null): void {
    if (motion === this.#fling) return;
    this.#fling = motion;
    this.#changed();
  }

  stop(): void {
    this.fling(null);
  }

  /** One frame of a running fling; it ends at once at an end of the data. */
  glide(now: number, plotW: number): void {
    if (!this.#fling) return;
    const { dx, rest } = glided(this.#fling, now);
    const { span, offset } = this.viewport;
    const moved = this.move({ offset: offset + (dx * span) / plotW });
    this.fling(moved || dx === 0 ? rest : null);
  }

  range(): SharedRange {
    const { span, offset } = this.viewport;
    const right = this.bars.n - offset;
    return {
      from: this.bars.timeOfIndex(right - span),
      to: this.bars.timeOfIndex(right),
      pad: followsNewest(this.viewport) ? -offset : null,
    };
  }

  /** Shows another chart's range. That is no move of the user's, so it is never told back. */
  take(range: SharedRange): void {
    this.stop();
    const { from, to, pad } = range;
    const { n, indexOfTime } = this.bars;
    this.#awaited = indexOfTime(from) < 0 ? range : null;
    const right = pad === null ? indexOfTime(to) : n + pad;
    this.#movedByUser = false;
    this.#date = undefined;
    this.#set({ span: right - indexOfTime(from), offset: n - right });
  }

  /** Whether the user moved the view in time since this was last asked. */
  takeUserMove(): boolean {
    const moved = this.#movedByUser;
    this.#movedByUser = false;
    return moved;
  }

  #seen(): number {
    const { span, offset } = this.viewport;
    return this.bars.timeOfIndex(this.bars.n - offset - (1 - DATE_SHARE) * span);
  }

  #set(change: Partial<ChartViewport>): boolean {
    const { span, offset, price } = this.viewport;
    const next = clampViewport({ ...this.viewport, ...change }, this.extent);
    const samePrice = price?.lo === next.price?.lo && price?.hi === next.price?.hi;
    if (samePrice && span === next.span && offset === next.offset) return false;
    this.viewport = next;
    this.#changed();
    return true;
  }
}
