import { useMemo } from "react";
import { isPriceChartKind } from "../../base/chart/kinds/chart-kinds.ts";
import type { ChartLook } from "../../base/chart/paint/look.ts";
import { CANDLE_PALETTES, CHART_BACKGROUNDS } from "../../base/chart-colors.ts";
import type { ChartSettings } from "../../base/chart-settings.ts";
import type { TradeLook } from "../trade-lines/line-style.ts";
import { shownSettings } from "./draft.ts";

function chartLook(settings: ChartSettings): ChartLook {
  const { body, borders, wick, byPrevClose, bodyUp, bodyDown, borderUp, borderDown, wickUp, wickDown } = settings;
  const { vGrid, hGrid, cross, text, lastLine, padTop, padBottom, padRight, countdown, prevClose, highLow } = settings;
  return {
    ...{ body, borders, wick, byPrevClose, vGrid, hGrid, cross, text, lastLine },
    ...{ padTop, padBottom, padRight, countdown, prevClose, highLow },
    candle: CANDLE_PALETTES[settings.palette].colors,
    bg: CHART_BACKGROUNDS[settings.bg].colors,
    parts: { bodyUp, bodyDown, borderUp, borderDown, wickUp, wickDown },
    labelDigits: settings.precision ?? undefined,
    mdy: settings.dateFormat === "mdy",
    h12: settings.hour12,
    lastColor: settings.lineLast,
    crossColor: settings.lineCross,
    legend: {
      title: settings.stTitle,
      ohlc: settings.stOhlc,
      change: settings.stChange,
      volume: settings.stVolume,
      studyValues: settings.stIndValues,
    },
  };
}

/** The look of a chart of this kind, on a timeframe of this unit; the same record until one of them or a setting changes. */
export function useChartLook(kind: string, unit: string): ChartLook {
  const settings = shownSettings.use();
  // A bar of bricks or of ticks ends at no known time.
  const timed = !isPriceChartKind(kind) && unit !== "T";
  return useMemo(() => chartLook({ ...settings, countdown: settings.countdown && timed }), [settings, timed]);
}

const tradeLook = (settings: ChartSettings): TradeLook => ({
  buy: settings.lineBuy,
  sell: settings.lineSell,
  pending: settings.linePending,
  sl: settings.lineSl,
  tp: settings.lineTp,
  avg: settings.lineAvg,
  alpha: settings.lineOpacity / 100,
  width: settings.lineWidth,
  dash: settings.lineStyle,
  labelSide: settings.labelSide,
});

export function useTradeLook(): TradeLook {
  const settings = shownSettings.use();
  return useMemo(() => tradeLook(settings), [settings]);
}

/** The colour of alerts' lines, and of all tags on the axis that belong to no trade. */
export const useAlertColor = (): string => shownSettings.usePart(({ lineAlert }) => lineAlert || "var(--draw-1)");
