/*
 * Joins the quote feed, the candle hook and the live chart for a symbol, timeframe and kind that
 * the user picks. QuoteFeed reports its state through onState into feed, which gives the digits
 * and the hint. The candle hook gives the candles, from which the box size, the chart and the
 * table follow.
 */
import { useMemo, useState } from "react";
import { useApp } from "../base/app-context.ts";
import { defaultBoxSize } from "../base/chart/kinds/box-size.ts";
import { CHART_KINDS, type ChartKindId, isChartKind, isPriceChartKind } from "../base/chart/kinds/chart-kinds.ts";
import { TimeframePicker } from "../base/chart/timeframe-picker/timeframe-picker.tsx";
import { parseTimeframe } from "../base/chart/timeframes.ts";
import { LiveChart } from "../candles/live-chart.tsx";
import { NO_QUOTE_FEED, QuoteFeed } from "../candles/quote-feed.ts";
import { QuoteCell } from "../candles/quote-views.tsx";
import { RecentCandlesTable } from "../candles/recent-candles-table.tsx";
import { useChartCandles } from "../candles/use-chart-candles.ts";

/** The way from the tools to a live chart, put together as a screen would: picture.mjs live [--scenario oldea]. */
export function LiveScreen() {
  const { connected } = useApp();
  const [symbol, setSymbol] = useState("XAUUSD");
  const [tf, setTf] = useState("M15");
  const [kind, setKind] = useState<ChartKindId>("candles");
  const [feed, setFeed] = useState(NO_QUOTE_FEED);
  // The assertion holds as long as the picker offers nothing that parseTimeframe turns down.
  const plan = parseTimeframe(tf)!;
  // The chart is titled by candleSymbol but gets the picked symbol as its quoteKey, so one can't
  // simply be swapped for the other.
  const { candles, candlesKept, liveCandles, candleSymbol, canLoadMore, needHistory } = useChartCandles({
    symbol,
    plan,
    connected,
  });
  // Until the feed has data, 2 digits are assumed; the box size is worked out again if the real
  // number differs.
  const digits = feed.data?.digits ?? 2;
  const box = useMemo(() => defaultBoxSize(liveCandles, digits), [liveCandles, digits]);

  // The chart is mounted once there are candles, so with an empty list just the controls and the
  // table are there. Its brick is set for price charts alone; other kinds pass null.
  return (
    <div style={{ display: "grid", grid: "auto minmax(0, 1fr) / minmax(0, 1fr) auto", gap: 12, height: "100%" }}>
      <QuoteFeed symbol={symbol} connected={connected} hasPrices={connected} onState={setFeed} />
      <div style={{ gridColumn: "1 / -1", display: "flex", gap: 12, alignItems: "center" }}>
        <select aria-label="Symbol" value={symbol} onChange={({ target }) => setSymbol(target.value)}>
          {["XAUUSD", "EURUSD", "BTCUSD", "NOSUCH"].map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
        <TimeframePicker value={tf} onChange={setTf} />
        <select
          aria-label="Kind"
          value={kind}
          onChange={({ target: { value } }) => isChartKind(value) && setKind(value)}
        >
          {CHART_KINDS.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </select>
        <output aria-label="Bid">
          <QuoteCell symbol={symbol} field="bid" digits={digits} />
        </output>
        <span className="warn">{candlesKept ? `Kept: ${candles.error}` : feed.tickHint}</span>
      </div>
      {liveCandles.length > 0 && (
        <LiveChart
          {...{ candleSymbol, digits, kind, box, canLoadMore }}
          quoteKey={symbol}
          title={`${candleSymbol} ${plan.label}`}
          candles={liveCandles}
          brick={isPriceChartKind(kind) ? { kind, box } : null}
          askLine
          onNeedHistory={needHistory}
        />
      )}
      <div>
        <RecentCandlesTable candles={liveCandles} digits={digits} />
      </div>
    </div>
  );
}
