import { useEffect, useLayoutEffect, useMemo, useRef } from "react";
import type { Candle } from "../../core/studies/records.ts";
import type { TimeframeInfo } from "../base/chart/timeframes.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { type ToolQuery, useTool } from "../base/data/use-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { type AskPage, CANDLE_PAGE, CandleHistory, firstWindow, type HeldCandles } from "./candle-history.ts";

const CANDLES_EVERY_MS = 5000;
const TICK_BARS_EVERY_MS = 1500;
/** Pauses after each try for an older page: an answer may get lost. If all tries fail, the history has ended. */
const PAGE_PAUSES_MS = [1000, 5000, 0];

type CandleQuery = ToolQuery<ToolAnswer<"get_candles" | "get_tick_bars">>;

/** The newest `count` bars that a timeframe is made of, from the tool that has them. */
export function useNewestCandles(
  symbol: string,
  plan: TimeframeInfo,
  count: number,
  everyMs: number,
  enabled: boolean,
): CandleQuery {
  const args = plan.tick ? { symbol, unit: plan.unit, size: plan.n, count } : { symbol, timeframe: plan.base, count };
  return useTool(plan.tick ? "get_tick_bars" : "get_candles", args, everyMs, enabled);
}

const pagesOf =
  (symbol: string, account: string | undefined): AskPage =>
  async (page) => {
    for (const pause of PAGE_PAUSES_MS) {
      const answer = await callTool("get_candles", { symbol, account, ...page }).catch(() => undefined);
      if (answer?.ok) return answer.data.candles;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
    return [];
  };

interface ChartCandlesOptions {
  symbol: string;
  plan: TimeframeInfo;
  connected: boolean;
}

export interface ChartCandles {
  /** The polled request, for its error. */
  candles: CandleQuery;
  /** What is shown answers an earlier request, and the answer to this one is still to come. */
  awaited: boolean;
  /** The request failed, and what is shown answers an earlier one. */
  candlesKept: boolean;
  /** The series to draw. After a change of symbol or timeframe it is the old one until the new one has come. */
  liveCandles: readonly Candle[];
  /** The broker's name of the symbol that `liveCandles` belong to. */
  candleSymbol: string | undefined;
  /** The timeframe of `liveCandles`. */
  candlePlan: TimeframeInfo;
  canLoadMore: boolean;
  needHistory(): void;
}

/** A chart's candles: the newest polled, older ones fetched when they are asked for. */
export function useChartCandles({ symbol, plan, connected }: ChartCandlesOptions): ChartCandles {
  const account = useAccountKey();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a plan is made anew by every parse; its id says all of it
  const history = useMemo(() => new CandleHistory(plan, pagesOf(symbol, account)), [account, symbol, plan.id]);
  const held = history.held.use();
  useEffect(() => {
    if (connected) history.reopen();
  }, [history, connected]);

  const count = plan.tick || held.moreHistory ? CANDLE_PAGE : firstWindow(plan);
  // Asked also while the terminal is away, so that who picks another symbol then is told why it doesn't come.
  const candles = useNewestCandles(symbol, plan, count, plan.tick ? TICK_BARS_EVERY_MS : CANDLES_EVERY_MS, true);
  const answer = candles.stale ? undefined : candles.data;
  useLayoutEffect(() => answer && history.take(answer.symbol, answer.candles), [history, answer]);

  const last = useRef<{ account: string | undefined; plan: TimeframeInfo; held: HeldCandles }>(undefined);
  if (!last.current || held.symbol !== undefined || last.current.account !== account)
    last.current = { account, plan, held };
  const { held: shown, plan: candlePlan } = last.current;

  const isOld = answer === undefined && shown.bars.length > 0;
  return {
    candles,
    awaited: isOld && candles.error === undefined,
    candlesKept: isOld && candles.error !== undefined,
    liveCandles: shown.bars,
    candleSymbol: shown.symbol,
    candlePlan,
    canLoadMore: history.canLoadMore,
    needHistory: history.needHistory,
  };
}
