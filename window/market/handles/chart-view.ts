/*
 * Tells callers what the active chart shows and moves it for them. A request is checked first,
 * then the chart's symbol and timeframe are changed, and its move is stored until the screen
 * reports the fitting candles. Reports and requests meet in reportLoaded, which carries out the
 * stored move. The chosen symbol and timeframe decide throughout whether a report is about the
 * active chart.
 */
import type { ChartMove } from "../../../shared/chart-view.ts";
import { t } from "../../../shared/i18n/t.ts";
import { barSeconds, parseTimeframe, type TimeframeInfo } from "../../base/chart/timeframes.ts";
import type { GotoRequest } from "../../base/chart/view/goto.ts";
import { type Slot, slotTimeframe } from "../charts/arrangement.ts";
import { activateChart, changeSlot, changeUnchosen, chartCount, shownCharts } from "../charts/multi-chart.ts";
import { setNote } from "../messages.ts";
import { screenStore } from "../screen-store.ts";
import { chosenSymbol, chosenTimeframe, goTo } from "../state.ts";

export interface ChartView {
  /** The broker's name, once its candles have come. */
  symbol: string | undefined;
  name: string;
  timeframe: string;
  /** In unix seconds, with when the chart last told it; none while the chart shows other candles. */
  range: { from: number; to: number; at: number } | undefined;
  loading: boolean;
  charts: number;
}

/** What the active chart shows, and the way to move it. */
export interface ChartViewHandle {
  get(): ChartView;
  /** Answers nothing, or why nothing was moved. */
  set(request: ChartMove & { by_user?: boolean }): string | undefined;
}

type Move = Omit<GotoRequest, "key">;

const range = screenStore<ChartView["range"]>(undefined);
const loaded = screenStore<(Slot & { brokerSymbol: string }) | undefined>(undefined);
/** A move that waits for the candles that it is meant for. */
const waitingMove = screenStore<(Slot & { move: Move }) | undefined>(undefined);

/**
 * The moment is in milliseconds, as Date.now gives it.
 */
export const reportRange = (from: number, to: number): void => range.set({ from, to, at: Date.now() });

/**
 * Compares with the choice at the time of the call, so a slot that was the main one stops being so
 * when the user picks another.
 */
const isMain = (slot: Slot | undefined) => slot?.symbol === chosenSymbol.get() && slot.tf === chosenTimeframe.get();

/** Told by the screen whose candles its chart has now, if any. */
export function reportLoaded(shown: (Slot & { brokerSymbol: string }) | undefined): void {
  loaded.set(shown);
  if (!isMain(shown)) return;
  const waiting = waitingMove.get();
  // Cleared before it is used, so a move is made once. One that was meant for other candles than
  // those now shown is dropped here as well, and can't jump the chart later.
  waitingMove.set(undefined);
  if (waiting && isMain(waiting)) goTo(waiting.move);
}

/**
 * A full range wins over a single time, and that over a way back. A lone from or to counts for
 * nothing.
 */
function moveOf({ at, from, to, back_seconds: back }: ChartMove, plan: TimeframeInfo): Move | undefined {
  const spacing = barSeconds(plan);
  if (from !== undefined && to !== undefined) return { at: from, to, spacing };
  if (at !== undefined) return { at, spacing };
  return back === undefined ? undefined : { back, spacing };
}

function get(): ChartView {
  // Candles of an earlier choice may still be reported here; the view then counts as loading and
  // gives neither their symbol nor their range.
  const shown = isMain(loaded.get()) ? loaded.get() : undefined;
  return {
    symbol: shown?.brokerSymbol,
    name: chosenSymbol.get(),
    timeframe: chosenTimeframe.get(),
    range: shown && range.get(),
    loading: !shown,
    charts: chartCount(),
  };
}

export const chartViewHandle = (baseName: (name: string) => string): ChartViewHandle => ({
  get,
  set(request) {
    const { slots, active } = shownCharts();
    const index = request.chart === undefined ? active : request.chart - 1;
    const slot = slots[index];
    if (!slot) {
      const shown = slots.length === 1 ? "one chart is shown" : `${slots.length} charts are shown`;
      return `chart must be 1 to ${slots.length}: ${shown} (set_chart_layout changes how many)`;
    }
    const plan = request.timeframe ? parseTimeframe(request.timeframe) : slotTimeframe(slot.tf);
    if (!plan) return `unknown timeframe "${request.timeframe}"; use for example M15, H1, H4, D1`;

    const target = { symbol: request.symbol ? baseName(request.symbol) : slot.symbol, tf: plan.id };
    // Everything that can be refused has been checked by now, so a refused request leaves even the
    // active chart as it was.
    changeUnchosen(() => {
      activateChart(index);
      changeSlot(index, target);
    });
    const move = moveOf(request, plan);
    // Set even without a move, which clears one that still waits from an earlier request.
    waitingMove.set(move && { ...target, move });
    // If the chart already has these candles, no new report need come, so the last one is used
    // again and the move is made at once. Otherwise it waits.
    reportLoaded(loaded.get());
    if (!request.by_user) {
      const who = request.label ?? "AI";
      setNote(t("{who} memindahkan chart ke {symbol} {tf}.", { who, symbol: target.symbol, tf: plan.label }));
    }
  },
});
