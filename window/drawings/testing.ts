/*
 * Gives drawing tests a store in memory, sample drawings and candles, and a chart geometry made of
 * plain arithmetic. All of them take their times from `bar`, an hour to each index, so a drawing,
 * a candle and a pixel position made from the same index meet.
 */
import type { Candle } from "../../core/studies/records.ts";
import type { ChartDrawing } from "../../shared/drawings.ts";
import { timeOfSeconds } from "../base/chart/candle-time.ts";
import type { ChartGeometry } from "../base/chart/geometry.ts";
import { roundTo } from "../base/chart/view/numbers.ts";
import { typedCalls } from "../base/data/tools.ts";
import { type DrawingInput, unsavedDrawing } from "./record.ts";
import { ChartDrawings } from "./store/chart-drawings.ts";

/**
 * Resolves in a timer task, so promise callbacks that are already queued run before the awaiting
 * test goes on.
 */
export const settled = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** For tests: drawings over a store in memory, which refuses what `refuses` names. */
export function testDrawings() {
  // `refuses` is looked up at each call, so a test can replace it midway to make later calls fail.
  const main = { stored: new Map<number, ChartDrawing>(), refuses: (_args: Record<string, unknown>) => false };
  // Keeps what was deleted, so that `put_back` can restore it under its old id.
  const removed = new Map<number, ChartDrawing>();
  let lastId = 0;
  const call = typedCalls(async (name, args) => {
    if (main.refuses(args)) return { ok: false, error: "refused" };
    // Without an id the counter gives 1, 2, 3 and so on; an id that is passed leaves the counter
    // where it was.
    const id = Number(args.id ?? ++lastId);
    const there = main.stored.get(id);
    if (name === "delete_chart_drawing") {
      if (there) removed.set(id, there);
      return { ok: true, data: { removed: main.stored.delete(id) } };
    }
    const old = there ?? unsavedDrawing(id, "XAUUSD", { kind: "hline", points: [] });
    const changed = { ...old, ...args, account: null, updated_at: new Date().toISOString() };
    // `put_back` ignores the other arguments, and a drawing that is still stored wins over a
    // removed one. The clone keeps the store from sharing nested values, such as points, with the
    // caller's arguments.
    const data = structuredClone(args.put_back ? (there ?? removed.get(id)) : changed);
    if (!data) return { ok: false, error: "unknown" };
    main.stored.set(id, data);
    return { ok: true, data };
  });
  return { main, drawings: new ChartDrawings({ symbol: "XAUUSD", account: undefined, call, rested() {} }) };
}

/** The time of a bar. */
export const bar = (index: number): number => 360_000 + index * 3600;

export const sketch = (kind: DrawingInput["kind"], points: number[][], more?: Partial<DrawingInput>): ChartDrawing =>
  unsavedDrawing(1, "XAUUSD", { kind, points: points.map(([index, p]) => ({ t: bar(index), p })), ...more });

export const candleAt = (index: number, close = 150, tick_volume = 1): Candle => ({
  ...{ time: timeOfSeconds(bar(index)), open: close, high: close, low: close, close, tick_volume },
});

/**
 * In each scale the two functions undo each other, and prices from 100 to 200 fill the 500 pixels.
 * A price of 150 lies at y 250 on the normal scale; on the log scale 100 lies at 500 * log2(2) =
 * 500.
 */
const SCALES = {
  normal: { y: (price: number) => (200 - price) * 5, priceOfY: (y: number) => 200 - y / 5 },
  inverted: { y: (price: number) => (price - 100) * 5, priceOfY: (y: number) => 100 + y / 5 },
  log: { y: (price: number) => 500 * Math.log2(200 / price), priceOfY: (y: number) => 200 / 2 ** (y / 500) },
};

/** A plot of 1000 by 500 pixels: ten to a bar, from bar 0; prices from 100 to 200. */
export function testGeometry(scale: keyof typeof SCALES = "normal", candles: readonly Candle[] = []): ChartGeometry {
  const { y, priceOfY } = SCALES[scale];
  return {
    ...{ clipId: "plot", plotW: 1000, plotH: 500, top: 0, slot: 10, digits: 2, candles, y, priceOfY },
    x: (index) => index * 10,
    indexOfX: (x) => x / 10,
    // Gives the whole bar, where `indexOfTime` keeps the fraction: half an hour after bar 2 is 2
    // here and 2.5 there.
    barAt: (seconds) => Math.floor((seconds - bar(0)) / 3600),
    indexOfTime: (seconds) => (seconds - bar(0)) / 3600,
    timeOfIndex: bar,
    // Goes to the nearest bar but not before bar 0: px 26 gives bar 3, px -30 gives bar 0.
    snap: (px, py) => ({ t: bar(Math.max(0, Math.round(px / 10))), p: roundTo(priceOfY(py), 2) }),
    local: ({ clientX, clientY }) => ({ px: clientX, py: clientY }),
  };
}
