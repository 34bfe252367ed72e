/*
 * Turns three tool replies into marks for the chart: price zones, economic releases and executed
 * trades. Each hook reads its switch from the shown settings, passes it to useTool and tests it
 * again before it uses the reply, so marks go away as soon as the switch is off. Zones and
 * executions are also held back while the candles belong to another symbol, which can happen
 * because the market's symbol and the candles come from separate hooks.
 */
import { useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useServerClockOffset } from "../../account/server-clock.ts";
import { type ExecMark, tradeExecMarks } from "../../base/chart/marks/exec-marks.ts";
import type { NewsItem } from "../../base/chart/marks/news-groups.ts";
import type { PriceZone } from "../../base/chart/paint/frame.ts";
import { useNow } from "../../base/clocks.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { formatTime } from "../../base/format.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { shownSettings } from "../settings/draft.ts";
import { zoneSide } from "../state.ts";
import type { PlotProps } from "./plot-props.ts";

/**
 * In milliseconds, whereas the markers' times are in seconds.
 */
const MINUTE = 60_000;

/**
 * Asks for at most four zones on the side that zoneSide holds; a change of symbol or side changes
 * the arguments of the request.
 */
export function useEntryZones(enabled = true) {
  const { symbol } = useMarket();
  return useTool("find_entry_zones", { symbol, side: zoneSide.use(), max_zones: 4 }, MINUTE, enabled);
}

export function useChartZones(): PriceZone[] | undefined {
  const wanted = shownSettings.usePart(({ aiZones }) => aiZones);
  const { candleSymbol } = useMarketCandles();
  const { data } = useEntryZones(wanted);
  return useMemo(() => {
    // The reply's own symbol is compared, not the requested one, since the prices must fit the
    // candles that are drawn.
    if (!wanted || !data || data.symbol !== candleSymbol) return undefined;
    // The opposing zones lie against the trade: resistance for a buy, support otherwise.
    const against = data.side === "BUY" ? t("Resisten") : "Support";
    // Entry zones come first, then no more than two opposing ones, however many the reply holds.
    return [
      ...data.zones.map(
        ({ zone_low: low, zone_high: high, rank }): PriceZone => ({
          low,
          high,
          kind: "entry",
          label: t("Zona {n}", { n: rank }),
        }),
      ),
      ...data.opposing_zones
        .slice(0, 2)
        .map(({ zone_low: low, zone_high: high }): PriceZone => ({ low, high, kind: "opposing", label: against })),
    ];
  }, [wanted, data, candleSymbol]);
}

export function useNewsMarkers(): NewsItem[] | undefined {
  const { symbol } = useMarket();
  const wanted = shownSettings.usePart(({ news }) => news);
  const futureOnly = shownSettings.usePart(({ newsFutureOnly }) => newsFutureOnly);
  // Seven days back and one day ahead.
  const args = { symbol, hours_ahead: 24, hours_back: 168, min_importance: "high", limit: 2000 } as const;
  const { data, stale } = useTool("get_economic_calendar", args, 10 * MINUTE, wanted);
  // While the server's offset is unknown it counts as 0, so the local clock decides what is still
  // to come.
  const serverNow = useNow(MINUTE) + (useServerClockOffset() ?? 0);
  // With past releases allowed this stays 0, so the passing minutes don't rebuild the list. The
  // filter still has work then: a missing time parses to NaN, and NaN > 0 is false, so that
  // release is dropped.
  const after = futureOnly ? serverNow / 1000 : 0;
  return useMemo(() => {
    if (!wanted || stale) return undefined;
    return data?.events
      .map((detail) => ({
        t: Date.parse(detail.time ?? "") / 1000,
        high: detail.importance === "high",
        label: `${detail.currency} ${detail.event}, ${formatTime(detail.time)}`,
        detail,
      }))
      .filter((marker) => marker.t > after);
  }, [wanted, data, stale, after]);
}

function useExecMarks(): ExecMark[] | null {
  const { symbol, brokerSymbol } = useMarket();
  const { candleSymbol } = useMarketCandles();
  const wanted = shownSettings.usePart(({ execMarks }) => execMarks);
  const args = { symbol, days: 120, include_opening: true, include_balance_ops: true, limit: 5000 };
  const { data, stale } = useTool("get_trade_history", args, MINUTE, wanted);
  // A stale reply counts as none, and so does one for a symbol whose candles aren't the ones
  // drawn.
  const history = wanted && !stale && brokerSymbol === candleSymbol ? data : undefined;
  return useMemo(() => (history ? tradeExecMarks(history.deals, history.opening_deals) : null), [history]);
}

/** What is marked on the chart beside the price; never those of another symbol than its candles'. */
export const useMarkProps = (): PlotProps => ({
  zones: useChartZones(),
  events: useNewsMarkers(),
  execs: useExecMarks(),
});
