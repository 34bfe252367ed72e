/*
 * Puts the active chart on the screen, with the waiting notice, the grid card, the selected
 * drawing's controls and the message line over it. Hooks of the separate features each return a
 * share of the chart's props, which are merged into one object and spread onto the chart. If there
 * are no bars to draw, a placeholder takes the chart's place, while the overlays stay.
 */
import { t } from "../../../shared/i18n/t.ts";
import { ONE_PRESS } from "../../base/state/stray-presses.ts";
import { LiveChart } from "../../candles/live-chart.tsx";
import { useTradingCalendar } from "../../candles/trading-calendar.ts";
import { meetActiveChart } from "../charts/multi-chart.ts";
import { useChartDigits, useChartTickSize, useMarket, useMarketCandles } from "../context.tsx";
import { SelectedDrawing } from "../drawings/controls.tsx";
import { PlannedGridCard } from "../grids/on-chart.tsx";
import { useMenuProps } from "../menus/use-menus.ts";
import { setNote } from "../messages.ts";
import { gotoRequest } from "../state.ts";
import { useStudyProps } from "../studies/use-study-props.ts";
import { priceScaleOf } from "../symbol-prefs.ts";
import { MessageLine } from "./message-line.tsx";
import { usePlaceholder } from "./placeholder.tsx";
import type { PlotProps } from "./plot-props.ts";
import { useKindProps } from "./use-kind-props.ts";
import { useLayers } from "./use-layers.ts";
import { useLookProps } from "./use-look-props.ts";

/** The chart keeps the candles before until the asked ones have come: this says what it waits for. */
function Waiting() {
  const { symbol, plan } = useMarket();
  const { awaited } = useMarketCandles();
  if (!awaited) return null;
  return (
    <p className="mk-waiting" role="status">
      {t("Memuat {symbol} {tf}…", { symbol, tf: plan.label })}
    </p>
  );
}

/** The active chart, with what lies over it. */
export function MarketPlot() {
  const { symbol } = useMarket();
  const digits = useChartDigits();
  const tickSize = useChartTickSize();
  // The candle symbol and plan tell what the loaded candles are, which may still be the choice
  // before. The title uses these, so it matches the drawn bars, while the quote key follows the
  // chosen symbol.
  const { candles, liveCandles, candleSymbol, candlePlan, canLoadMore, needHistory } = useMarketCandles();

  // A later spread wins where two features give the same prop, and the whole object is spread last
  // on the chart, so it also wins over the props written there. The hooks run here, ahead of the
  // choice of a placeholder, so their order is the same on every render.
  const given: PlotProps = {
    goto: gotoRequest.use(),
    scale: priceScaleOf(symbol).use(),
    calendar: useTradingCalendar(candleSymbol),
    ...useLookProps(),
    ...useKindProps(),
    ...useMenuProps(),
    ...useStudyProps(),
    layers: useLayers(),
  };

  const placeholder = usePlaceholder();

  // The capture phase tells of a press or a turn of the wheel before the handlers of the chart
  // inside get it, even if those stop it from bubbling. The grid card is keyed by symbol, so its
  // state isn't carried to another one.
  return (
    <div className="mk-plot" {...ONE_PRESS} onPointerDownCapture={meetActiveChart} onWheelCapture={meetActiveChart}>
      {placeholder ? (
        <div className="mk-placeholder">{placeholder}</div>
      ) : (
        <LiveChart
          {...{ candleSymbol, digits, tickSize, canLoadMore }}
          quoteKey={symbol}
          title={`${candleSymbol} ${candlePlan.label}`}
          candles={liveCandles}
          onNeedHistory={needHistory}
          // Bars of ticks and seconds are polled often enough without this.
          onNewCandle={candlePlan.tick ? undefined : candles.refresh}
          onNote={setNote}
          {...given}
        />
      )}
      <Waiting />
      <PlannedGridCard key={symbol} />
      <SelectedDrawing />
      <MessageLine />
    </div>
  );
}
