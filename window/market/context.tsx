import { type Context, createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useState } from "react";
import type { Candle } from "../../core/studies/records.ts";
import { useApp } from "../base/app-context.ts";
import { parseTimeframe, type TimeframeInfo } from "../base/chart/timeframes.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { decimalsOf } from "../base/format.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { NO_QUOTE_FEED, QuoteFeed, type SymbolFacts } from "../candles/quote-feed.ts";
import { type ChartCandles, useChartCandles } from "../candles/use-chart-candles.ts";
import type { ListedPosition } from "../closing/position-rules.ts";
import { useListedOrders, useListedPositions } from "../closing/use-listed-positions.ts";
import { suffixOf } from "../symbols/base-name.ts";
import { noteListedName } from "../symbols/listed-name.ts";
import { namedAsIn } from "../symbols/rows.ts";
import { useSymbolList } from "../symbols/use-symbols.ts";
import { chosenSymbol, chosenTimeframe, positionsHeld } from "./state.ts";

/** What the screen shows, without bid, ask, positions and candles: a tick draws only the parts that show those. */
export interface Market {
  /** As it was chosen; also its key in `quoteStore`. */
  symbol: string;
  /** With the broker's suffix; none until the broker has answered for this symbol. */
  brokerSymbol: string | undefined;
  /** Any name as the symbol picker shows it: without the broker's suffix, unless another symbol has that name. */
  baseName(name: string): string;
  plan: TimeframeInfo;
  /** None unless the quote is fresh: these are never the facts of the symbol before. */
  facts: SymbolFacts | undefined;
  digits: number;
  quoteError: string | null;
  tickHint: string | null;
  limits: ToolAnswer<"get_trade_limits"> | undefined;
  refreshPositions(): void;
  refreshOrders(): void;
}

type Positions = readonly ListedPosition[];
type Orders = ToolAnswer<"get_pending_orders">["orders"];

const MarketContext = createContext<Market | undefined>(undefined);
const CandlesContext = createContext<ChartCandles | undefined>(undefined);
const PositionsContext = createContext<Positions | undefined>(undefined);
const OrdersContext = createContext<Orders | undefined>(undefined);

function useProvided<T>(context: Context<T | undefined>): T {
  const value = useContext(context);
  if (!value) throw new Error("Used outside the market screen");
  return value;
}

export const useMarket = (): Market => useProvided(MarketContext);
/** Of the active chart. */
export const useMarketCandles = (): ChartCandles => useProvided(CandlesContext);
/** Of the whole account; none until they were read. */
export const usePositions = (): Positions | undefined => useContext(PositionsContext);
export const useOrders = (): Orders | undefined => useContext(OrdersContext);

const DIGIT_BARS = 50;

/** As many decimals as the latest prices show. */
export const digitsShown = (bars: readonly Candle[]): number =>
  Math.max(...bars.slice(-DIGIT_BARS).flatMap(({ high, low, close }) => [high, low, close].map(decimalsOf)));

/** Of the prices on the chart, whose candles may still be those of the symbol before. */
export function useChartDigits(): number {
  const { brokerSymbol, digits } = useMarket();
  const { liveCandles, candleSymbol } = useMarketCandles();
  return brokerSymbol === candleSymbol || liveCandles.length === 0 ? digits : digitsShown(liveCandles);
}

/** The step of the prices on the chart; none until it is known for the symbol of its candles. */
export function useChartTickSize(): number | undefined {
  const { brokerSymbol, facts } = useMarket();
  return brokerSymbol === useMarketCandles().candleSymbol ? facts?.tick_size : undefined;
}

const later = () => {};

function useSteadyCandles(symbol: string, plan: TimeframeInfo, connected: boolean): ChartCandles {
  const chart = useChartCandles({ symbol, plan, connected });
  const { candles, awaited, candlesKept, liveCandles, candleSymbol, candlePlan, canLoadMore } = chart;
  // Without a connection a page stays empty, and would pass for the end of the history.
  const needHistory = connected ? chart.needHistory : later;
  return useMemo(
    () => ({ candles, awaited, candlesKept, liveCandles, candleSymbol, candlePlan, canLoadMore, needHistory }),
    [candles, awaited, candlesKept, liveCandles, candleSymbol, candlePlan, canLoadMore, needHistory],
  );
}

/** None until the symbol has candles of its own. */
function digitsOfCandles({ data, stale }: ChartCandles["candles"]): number | undefined {
  return stale || !data?.candles.length ? undefined : digitsShown(data.candles);
}

/** Asks for what several parts of the screen need, once, and hands each answer only to those who show it. */
export function MarketProvider({ children }: { children: ReactNode }) {
  const { connected, hasPrices } = useApp();
  const symbol = chosenSymbol.use();
  const tf = chosenTimeframe.use();
  const plan = useMemo(() => parseTimeframe(tf)!, [tf]);
  const [quote, setQuote] = useState(NO_QUOTE_FEED);
  const candles = useSteadyCandles(symbol, plan, connected);

  const held = positionsHeld.use();
  const { data: limits } = useTool("get_trade_limits", undefined, 30_000, connected);
  const { positions, refresh: refreshPositions } = useListedPositions(connected && !held);
  const { data: pending, refresh: refreshOrders } = useListedOrders(positions, 5000, connected);

  const current = quote.of === symbol;
  const facts = (current && !quote.stale && quote.data) || undefined;
  const brokerSymbol = facts?.symbol ?? (candles.candles.stale ? undefined : candles.candles.data?.symbol);
  // Never the digits of the symbol before: a stop typed for this one would be rounded by them.
  const digits = facts?.digits ?? digitsOfCandles(candles.candles) ?? quote.data?.digits ?? 2;
  const quoteError = current ? quote.error : null;
  const { tickHint } = quote;

  // The suffix is the broker's, so it holds while the next symbol is on its way.
  const [own, setOwn] = useState("");
  if (brokerSymbol && suffixOf(symbol, brokerSymbol) !== own) setOwn(suffixOf(symbol, brokerSymbol));
  // The chart's symbol may have none where the account's others have one.
  const { rows, suffix } = useSymbolList();
  const baseName = useMemo(() => namedAsIn(rows, suffix || own), [rows, suffix, own]);

  const account = useAccountKey();
  const listed = rows.find((row) => row.symbol === brokerSymbol)?.base;
  useLayoutEffect(() => {
    if (listed) noteListedName(account, symbol, listed);
  }, [account, symbol, listed]);

  const market = useMemo(
    () => ({
      symbol,
      brokerSymbol,
      baseName,
      plan,
      facts,
      digits,
      quoteError,
      tickHint,
      limits,
      refreshPositions,
      refreshOrders,
    }),
    [
      symbol,
      brokerSymbol,
      baseName,
      plan,
      facts,
      digits,
      quoteError,
      tickHint,
      limits,
      refreshPositions,
      refreshOrders,
    ],
  );

  return (
    <MarketContext value={market}>
      <QuoteFeed {...{ symbol, connected, hasPrices }} onState={setQuote} />
      <CandlesContext value={candles}>
        <PositionsContext value={positions}>
          <OrdersContext value={pending?.orders}>{children}</OrdersContext>
        </PositionsContext>
      </CandlesContext>
    </MarketContext>
  );
}
