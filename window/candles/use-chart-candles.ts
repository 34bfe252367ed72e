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
function useNewestCandles(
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

interface SharedHistory {
  history: CandleHistory;
  /** How many charts show it. */
  charts: number;
}

const shared = new Map<string, SharedHistory>();

/** Charts of the same candles share them: one that takes over from another looks back as far. */
function useSharedHistory(symbol: string, plan: TimeframeInfo): CandleHistory {
  const account = useAccountKey();
  const key = JSON.stringify([account, symbol, plan.id]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says all of it
  const mine = useMemo(() => {
    const known = shared.get(key) ?? { history: new CandleHistory(plan, pagesOf(symbol, account)), charts: 0 };
    shared.set(key, known);
    return known;
  }, [key]);
  useLayoutEffect(() => {
    // The chart before may have let go of it in this very moment.
    shared.set(key, mine);
    mine.charts++;
    return () => {
      mine.charts--;
      if (mine.charts === 0) shared.delete(key);
    };
  }, [key, mine]);
  return mine.history;
}

interface ChartCandlesOptions {
  symbol: string;
  plan: TimeframeInfo;
  connected: boolean;
  /** How many candles are asked for until the user scrolls back. */
  count?: number;
  everyMs?: number;
  /** Without it nothing is asked. */
  enabled?: boolean;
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
export function useChartCandles({
  symbol,
  plan,
  connected,
  count: first = plan.tick ? CANDLE_PAGE : firstWindow(plan),
  everyMs = plan.tick ? TICK_BARS_EVERY_MS : CANDLES_EVERY_MS,
  // Asked also while the terminal is away, so that who picks another symbol then is told why it doesn't come.
  enabled = true,
}: ChartCandlesOptions): ChartCandles {
  const account = useAccountKey();
  const history = useSharedHistory(symbol, plan);
  const held = history.held.use();
  useEffect(() => {
    if (connected) history.reopen();
  }, [history, connected]);

  // A smaller window than another chart of these candles asked for would take some from it.
  const count = held.moreHistory ? CANDLE_PAGE : Math.max(first, held.polled);
  const candles = useNewestCandles(symbol, plan, count, everyMs, enabled);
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
