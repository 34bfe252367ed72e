/*
 * Gives the chart the account's executions as marks, or null while they are switched off, the
 * history is stale, or the candles belong to another symbol than the one chosen.
 */
import { useMemo } from "react";
import { useHistoryAfter } from "../../base/data/use-cached-tool.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { useMarket, useMarketCandles, usePositions } from "../context.tsx";
import { shownSettings } from "../settings/draft.ts";
import { type ExecMark, tradeExecMarks } from "./exec-marks.ts";

/** Never those of another symbol than the candles'. */
export function useSymbolExecutions(): ExecMark[] | null {
  const { symbol, brokerSymbol } = useMarket();
  const { candleSymbol } = useMarketCandles();
  const wanted = shownSettings.usePart(({ execMarks }) => execMarks);
  const args = { symbol, days: 120, include_opening: true, include_balance_ops: true, limit: 5000 };
  const { data, stale, refresh } = useTool("get_trade_history", args, 60_000, wanted);
  // Reduced to what changes when a position opens, closes or shrinks: a new price or profit leaves
  // this text equal, so it isn't taken for a new trade.
  const open = usePositions()?.map(({ ticket, type, volume }) => `${ticket} ${type} ${volume}`);
  useHistoryAfter(open?.join(), refresh);
  const history = wanted && !stale && brokerSymbol === candleSymbol ? data : undefined;
  return useMemo(() => (history ? tradeExecMarks(history.deals, history.opening_deals) : null), [history]);
}
