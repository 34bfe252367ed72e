import { useEffect, useMemo } from "react";
import { windowApi } from "../../base/api.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { refreshTool } from "../../base/data/questions.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { ChartDrawings } from "./chart-drawings.ts";

const EVERY_MS = 10_000;

const rested = () => refreshTool("list_chart_drawings");

/** Kept for as long as the page lives, so that what was done on a symbol can be undone after a look at another one. */
const known = new Map<string, ChartDrawings>();

export function drawingsOf(symbol: string, account: string | undefined): ChartDrawings {
  const key = JSON.stringify([account, symbol]);
  const drawings = known.get(key) ?? new ChartDrawings({ symbol, account, call: callTool, rested });
  known.set(key, drawings);
  return drawings;
}

/**
 * The drawings of a symbol, by the broker's name for it. It is the same object whenever the symbol is shown on this
 * account; who shows something of it reads its `state`. While `enabled`, it follows what is changed elsewhere.
 */
export function useChartDrawings(name: string | null | undefined, enabled: boolean): ChartDrawings {
  const symbol = name ?? "";
  const account = useAccountKey();
  const drawings = useMemo(() => drawingsOf(symbol, account), [symbol, account]);
  const following = enabled && symbol !== "";
  const { data, stale, refresh } = useTool("list_chart_drawings", { symbol }, EVERY_MS, following);

  useEffect(() => {
    if (data && !stale) drawings.take(data.drawings);
  }, [drawings, data, stale]);

  useEffect(() => {
    if (following) return windowApi.onDrawingsChanged((change) => change.symbol === symbol && refresh());
  }, [following, symbol, refresh]);

  return drawings;
}
