/*
 * Makes what a chart needs to show drawings, either with an editor behind it or for viewing alone.
 * Both hooks take the list from `useShown` and give it to two outlets: `paint`, which draws on the
 * easel, and `render`, which returns elements. With an editor, the tool, selection and new
 * drawings go through it; without one, those callbacks do nothing.
 */
import { useMemo } from "react";
import type { ChartDraw } from "../../base/chart/props.ts";
import type { DrawingEditor } from "../editor.ts";
import { hideDraw, keepTool, magnet } from "../prefs.ts";
import { shownOn } from "../record.ts";
import type { ChartDrawings } from "../store/chart-drawings.ts";
import { useChartDrawings } from "../store/use-chart-drawings.ts";
import { DrawingLayer, type DrawingLayerProps } from "./drawing-layer.tsx";
import { type DrawingLook, Drawn } from "./drawn.tsx";
import { paintMoving } from "./paint-moving.ts";

/**
 * `shownOn` makes a new array at each call, so the memo keeps one array until the list, the hide
 * switch or the timeframe changes.
 */
export function useShown({ state }: ChartDrawings, timeframe: string) {
  const list = state.usePart((now) => now.list);
  const hidden = hideDraw.use();
  return useMemo(() => (hidden ? [] : shownOn(list, timeframe)), [list, hidden, timeframe]);
}

type Host = Pick<DrawingLayerProps, "aiMarks" | "fibColors" | "onMenu" | "onGrid">;

/** The `draw` prop of the chart on which the user draws. */
export function useDraw(editor: DrawingEditor, timeframe: string, host: Host): ChartDraw {
  const drawings = useShown(editor.drawings, timeframe);
  // The selected id is read inside `paint`, at the time of painting, so a change of selection
  // needs no new closure.
  return {
    tool: editor.tool.use(),
    magnet: magnet.use(),
    keep: keepTool.use(),
    count: drawings.length,
    onSelect: editor.select,
    onCreate: editor.create,
    onToolEnd: () => editor.pick(null),
    paint: editor.inHand.use()
      ? undefined
      : (easel, geo) => paintMoving(easel, geo, drawings, host, editor.selected.get()?.id),
    render: (geo, axisW, onAskNote) => <DrawingLayer {...{ editor, drawings, geo, axisW, onAskNote }} {...host} />,
  };
}

const nothing = () => {};

/** The `draw` prop of a chart that only shows its symbol's drawings; the pointer goes through them. */
export function useReadOnlyDraw(
  symbol: string | undefined,
  timeframe: string,
  enabled: boolean,
  { aiMarks, fibColors }: DrawingLook,
): ChartDraw | null {
  // The hooks run before the early return, since React needs the same hooks at each render.
  const drawings = useShown(useChartDrawings(symbol, enabled), timeframe);
  if (!enabled || drawings.length === 0) return null;
  return {
    ...{ tool: null, magnet: false, keep: false, onSelect: nothing, onCreate: nothing, onToolEnd: nothing },
    count: drawings.length,
    paint: (easel, geo) => paintMoving(easel, geo, drawings, { aiMarks, fibColors }),
    render: (geo, axisW) => <Drawn {...{ geo, axisW, drawings, aiMarks, fibColors }} />,
  };
}
