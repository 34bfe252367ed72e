import type { ChartDrawing } from "../../shared/drawings.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useTool } from "../base/data/use-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { changerOf } from "../drawings/record.ts";
import { isTrendLineKind } from "./line-level.ts";
import { type AlertLine, alertAccountMatches, alertDrawnLines, type PriceAlert } from "./records.ts";

export const DRAWING_REUSE_MS = 5000;

/** The drawings of the active account, or of the one named; none when they can't be read. */
export async function fetchChartDrawings(
  of: { symbol?: string; account?: string } = {},
): Promise<readonly ChartDrawing[] | undefined> {
  const answer = await callTool("list_chart_drawings", of).catch(() => undefined);
  return answer?.ok ? answer.data.drawings : undefined;
}

export const canBeLevel = ({ kind, points }: ChartDrawing): boolean => isTrendLineKind(kind) && points.length >= 2;

export const drawnLineExists = (line: AlertLine, drawings: readonly ChartDrawing[]): boolean =>
  drawings.some((drawing) => drawing.id === line.drawing && canBeLevel(drawing));

/**
 * What has become of the drawn lines that an alert watches: whether one is gone, and the AI that has changed one of its
 * user's. Another account's lines can't be seen from here.
 */
export function useLinesOf(alerts: readonly PriceAlert[]): (alert: PriceAlert) => { gone: boolean; changer?: string } {
  const account = useAccountKey();
  const wanted = alerts.some((alert) => alertDrawnLines(alert).length > 0);
  const drawings = useTool("list_chart_drawings", undefined, DRAWING_REUSE_MS, wanted).data?.drawings;
  return (alert) => {
    if (!drawings || !alertAccountMatches(alert, account)) return { gone: false };
    const lines = alertDrawnLines(alert);
    const changed = drawings.filter(({ id }) => lines.some(({ drawing }) => drawing === id));
    return {
      gone: lines.some((line) => !drawnLineExists(line, drawings)),
      changer: changed.map(changerOf).find(Boolean),
    };
  };
}
