/*
 * Turns the economic calendar's reply into chart markers, each with its time in seconds, a label
 * and the full release for whoever needs more. Two clocks are at work: the filter compares real
 * times with the server's present, while the label shows the time on the chart's clock.
 */
import { useMemo } from "react";
import { useNow } from "../../base/clocks.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { formatTime } from "../../base/format.ts";
import type { NewsItem } from "../../news/on-chart/news-groups.ts";
import { useMarket } from "../context.tsx";
import { onChartClock, useChartClock } from "../settings/chart-clock.ts";
import { shownSettings } from "../settings/draft.ts";

const MINUTE = 60_000;

/** The releases that bear on the symbol. */
export function useNewsMarkers(): NewsItem[] | undefined {
  const { symbol } = useMarket();
  const wanted = shownSettings.usePart(({ news }) => news);
  const futureOnly = shownSettings.usePart(({ newsFutureOnly }) => newsFutureOnly);
  const args = { symbol, hours_ahead: 24, hours_back: 168, min_importance: "high", limit: 2000 } as const;
  const { data, stale } = useTool("get_economic_calendar", args, 10 * MINUTE, wanted);
  const clock = useChartClock();
  // Without a known server offset, the local time is used as it is.
  const serverNow = useNow(MINUTE) + (clock.serverOffsetMs ?? 0);
  // A bound of 0 lets past releases through, yet a missing time becomes NaN and fails the
  // comparison.
  const after = futureOnly ? serverNow / 1000 : 0;
  // The clock is a dependency because the labels are written with it.
  return useMemo(() => {
    if (!wanted || stale) return undefined;
    return data?.events
      .map((detail) => ({
        t: Date.parse(detail.time ?? "") / 1000,
        high: detail.importance === "high",
        label: `${detail.currency} ${detail.event}, ${formatTime(onChartClock(detail.time ?? "", clock))}`,
        detail,
      }))
      .filter((marker) => marker.t > after);
  }, [wanted, data, stale, after, clock]);
}
