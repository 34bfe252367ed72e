/*
 * Mounts a live chart with up to thirty studies and feeds it quotes through `quoteStore`, to see
 * how often it paints. `quote` may be called again and again; each call counts from zero.
 */
import { OFFERED_STUDIES } from "../../../core/studies/catalogue.ts";
import type { Candle } from "../../../core/studies/records.ts";
import { LiveChart } from "../../candles/live-chart.tsx";
import { quoteStore } from "../../candles/quote-store.ts";
import { madeUpCandles, madeUpStudy } from "../chart-data.ts";
import { countPaints, mount } from "./mount.ts";

const SYMBOL = "XAUUSD";
const CANDLES = madeUpCandles(1300).slice(-1000);

/** Of every family, and as many panes as the window has room for. */
const TYPES = [
  ...OFFERED_STUDIES.filter(({ pane }) => !pane).slice(-22),
  ...OFFERED_STUDIES.filter(({ pane }) => pane).slice(0, 8),
].map(({ id }) => id);

const viewsOf = (candles: readonly Candle[]) => TYPES.map((type) => madeUpStudy(type, candles));

mount(
  <LiveChart
    title={`${SYMBOL} M15`}
    digits={2}
    quoteKey={SYMBOL}
    candleSymbol={SYMBOL}
    candles={CANDLES}
    viewsOf={viewsOf}
  />,
);

const paints = countPaints();
let sent = 0;

/** Sends ten quotes a second, and answers how often the chart was painted meanwhile. */
export async function quote(seconds: number, moving: boolean): Promise<number> {
  paints.clear();
  const timer = setInterval(() => {
    if (moving) sent++;
    // Moving quotes swing within 3 of the last close. When `moving` is false `sent` stands still,
    // so the same bid is sent each time, which shows what unchanged quotes cost.
    const bid = Number((CANDLES[CANDLES.length - 1].close + 3 * Math.sin(sent * 1.7)).toFixed(2));
    quoteStore.set(SYMBOL, { symbol: SYMBOL, bid, ask: bid + 0.2, spread: 20 });
  }, 100);
  await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
  clearInterval(timer);
  // The busiest canvas counts, not the sum of all. The 0 is the answer when nothing was painted.
  return Math.max(0, ...paints.values());
}
