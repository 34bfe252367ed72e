/*
 * Draws a chart beside the active one: it polls candles for one symbol and timeframe, lets the
 * newest bid move the last candle, and hands bars, studies and read-only trade lines and drawings
 * to CandleChart. ChartSlot settles the timeframe and the studies first, because both decide how
 * many candles useSlotCandles asks for. The candles then give the digits and the chart's kind, and
 * from these come the bars. As long as there are no bars, a placeholder tells why.
 */
import { useCallback, useContext, useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useServerClockOffset } from "../../account/server-clock.ts";
import { CandleChart } from "../../base/chart/candle-chart.tsx";
import { timeframeBarEnd } from "../../base/chart/resample.ts";
import type { TimeframeInfo } from "../../base/chart/timeframes.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { firstWindow, MAX_CANDLES } from "../../candles/candle-history.ts";
import { followBid, lastIsOver } from "../../candles/forming-candle.ts";
import { useTradingCalendar } from "../../candles/trading-calendar.ts";
import { useChartCandles } from "../../candles/use-chart-candles.ts";
import { useReadOnlyDrawingsLayer } from "../../drawings/layer/use-drawings-layer.tsx";
import { barsForStudies } from "../../studies/instance.ts";
import { digitsShown } from "../context.tsx";
import { noBarsYet } from "../plot/placeholder.tsx";
import { useBarsOf } from "../plot/use-bars.ts";
import { useKindPropsOf } from "../plot/use-kind-props.ts";
import { shownSettings } from "../settings/draft.ts";
import { useTradeLook } from "../settings/look.ts";
import { useSettingsProps, useShownTradeMode } from "../settings/use-settings-props.ts";
import { priceScaleOf } from "../symbol-prefs.ts";
import { useTradeLayers } from "../trade-lines/trade-layers.tsx";
import { tradeLines } from "../trading/trade-lines.ts";
import { useAccountTrades } from "../trading/use-account-trades.ts";
import { type Slot, slotTimeframe } from "./arrangement.ts";
import { withReducedLegend } from "./cell.ts";
import { useMultiChart } from "./multi-chart.ts";
import { useSlotStudies, useSlotStudyList } from "./use-slot-studies.ts";
import { SharedRange, useSyncProps } from "./use-sync-props.ts";

const BARS = 300;
const CANDLES_MS = 5000;
const SLOW_CANDLES_MS = 15_000;
const TICK_BARS_MS = 3000;

interface ChartSlotProps extends Slot {
  id: string;
  /** Connected and on the screen: only then does it ask for anything. */
  live: boolean;
  slow: boolean;
  narrow: boolean;
  quote: ToolAnswer<"get_symbol_info"> | undefined;
  /** The price now, if there is one. */
  bid: number | undefined;
  quoteError: string | undefined;
}

/** What was drawn stays through an error and an empty answer. */
function useSlotCandles(
  { symbol, live, slow, quote, bid: newest }: ChartSlotProps,
  plan: TimeframeInfo,
  needed: number,
) {
  // A tick chart asks for 300 bars every 3 seconds, slow or not. The others start from 300 or the
  // studies' need, whichever is larger, and ask every 5 seconds, or every 15 when slow.
  const [count, everyMs] = plan.tick
    ? [BARS, TICK_BARS_MS]
    : [firstWindow(plan, Math.max(BARS, needed)), slow ? SLOW_CANDLES_MS : CANDLES_MS];
  const polled = useChartCandles({ symbol, plan, connected: live, count, everyMs, enabled: live });
  const { liveCandles: bars, candleSymbol, canLoadMore } = polled;
  const needHistory = useReachableHistory(plan, polled.needHistory);
  // After a change the candles may still be of another symbol than the quote; its bid would then
  // pull their last candle to a foreign price.
  const bid = quote?.symbol === candleSymbol ? newest : undefined;
  // Until the offset is known no candle counts as over, and the last one goes on following the
  // bid.
  const offset = useServerClockOffset();
  // A candle that is over takes no more bids; the next one comes with a poll, which may be seconds away.
  const isOver =
    !plan.tick &&
    offset !== undefined &&
    lastIsOver(bars, (Date.now() + offset) / 1000, (start) => timeframeBarEnd(plan, start));
  // The memo keeps the function that followBid makes for these bars; a new bid only calls it
  // again, and a new poll makes another.
  const candles = useMemo(() => followBid(bars), [bars])(bid, isOver);
  return {
    ...{ candles, bid, candleSymbol },
    brokerSymbol: quote?.symbol ?? candleSymbol,
    error: polled.candles.error,
    history: { canLoadMore, onNeedHistory: live ? needHistory : undefined },
  };
}

/** Where the charts' common range begins before all that a chart of minutes can hold, it doesn't load that in vain. */
function useReachableHistory({ seconds, factor }: TimeframeInfo, needHistory: () => void): () => void {
  const common = useContext(SharedRange);
  return useCallback(() => {
    // Without a common range this is infinity, the count below becomes minus infinity, and history
    // loads as usual.
    const from = common?.last()?.from ?? Number.POSITIVE_INFINITY;
    // With 60 seconds and a factor of 1, a range that began a day ago gives 86,400 / 60 × 1 =
    // 1,440 candles.
    const candles = ((Date.now() / 1000 - from) / seconds) * factor;
    if (candles < MAX_CANDLES) needHistory();
  }, [common, seconds, factor, needHistory]);
}

/** To be looked at only: trades are changed on the active chart. */
export function useSlotLines(brokerSymbol: string | undefined, digits: number, info: ChartSlotProps["quote"]) {
  const trades = useAccountTrades();
  return useMemo(
    () =>
      tradeLines({ ...trades, brokerSymbol, digits, info })
        .filter(({ kind }) => kind !== "avg")
        .map((line) => ({ ...line, own: false, drag: false, add: undefined })),
    [trades, brokerSymbol, digits, info],
  );
}

/** The lighter chart of every frame but the active one. Its symbol and timeframe never change: another is made for that. */
export function ChartSlot(props: ChartSlotProps) {
  const { id, symbol, tf, live, narrow, quote, quoteError } = props;
  const plan = useMemo(() => slotTimeframe(tf), [tf]);
  const studies = useSlotStudyList(symbol, narrow);
  const needed = barsForStudies(studies, plan.id);
  const slotCandles = useSlotCandles(props, plan, needed);
  // The quote's error stands in only where the candles have none of their own.
  const { candles, bid, candleSymbol, brokerSymbol, error = quoteError, history } = slotCandles;
  // The quote's digits come first, then those seen in the candles; 2 only bridges the time before
  // either has come.
  const digits = quote?.digits ?? (candles.length > 0 ? digitsShown(candles) : 2);
  const { brick, ...kindProps } = useKindPropsOf({ symbol, digits, candles, candleSymbol, plan });
  const bars = useBarsOf(candles, brick);

  const { look: full, ...settings } = useSettingsProps(kindProps.kind, plan);
  const shownMode = useShownTradeMode();
  // Narrow frames turn only "all" into "compact"; another choice of the user's stays as it is.
  const mode = narrow && shownMode === "all" ? "compact" : shownMode;
  const lines = useSlotLines(brokerSymbol, digits, quote);
  // With drawings not synced, neither the drawings layer nor the calendar gets a symbol.
  const drawn = useMultiChart().sync.draw ? brokerSymbol : undefined;
  // Hooks are called inside this object, so it has to be built before the return for bars: behind
  // it, their order would change between renders.
  const features = {
    ...settings,
    ...kindProps,
    ...history,
    ...useSyncProps(id),
    scale: priceScaleOf(symbol).use(),
    look: useMemo(() => withReducedLegend(full, narrow), [full, narrow]),
    studies: useSlotStudies(studies, narrow, {
      bars,
      digits,
      tf: plan.id,
      brokerSymbol: brokerSymbol ?? symbol,
    }),
    layers: [
      useReadOnlyDrawingsLayer(drawn, plan.id, live, shownSettings.use()),
      ...useTradeLayers({ lines, mode, look: useTradeLook() }, {}),
    ],
    calendar: useTradingCalendar(drawn, live),
  };

  if (bars.length > 0) {
    return <CandleChart {...{ digits, bid }} candles={bars} title={`${brokerSymbol} ${plan.label}`} {...features} />;
  }
  // The order counts: candles that don't fill a brick yet are explained first, then an error is
  // shown, and only without either is the chart called loading.
  return (
    <div className="mk-placeholder">
      {brick && candles.length > 0 ? (
        noBarsYet(brick, digits)
      ) : error ? (
        <ErrorText>{error}</ErrorText>
      ) : (
        t("Memuat {symbol} {tf}…", { symbol, tf: plan.label })
      )}
    </div>
  );
}
