/*
 * Makes the chart layer that holds the drawings, for a chart with an editor or for one that only
 * shows them. Both hooks filter the list through `useShown` and then memoize the whole layer
 * object, so that it changes only with something it depends on. `moving` paints on the easel,
 * while `shapes` returns elements from the same list.
 */
import { useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import type { DrawingEditor } from "../editor.ts";
import { hideDraw } from "../prefs.ts";
import { shownOn } from "../record.ts";
import type { ChartDrawings } from "../store/chart-drawings.ts";
import { useChartDrawings } from "../store/use-chart-drawings.ts";
import { DrawingLayer, type DrawingLayerProps } from "./drawing-layer.tsx";
import { type DrawingLook, Drawn } from "./drawn.tsx";
import { OpenNoteForm } from "./note-form.tsx";
import { paintMoving } from "./paint-moving.ts";

export function useShown({ state }: ChartDrawings, timeframe: string) {
  const list = state.usePart((now) => now.list);
  const hidden = hideDraw.use();
  return useMemo(() => (hidden ? [] : shownOn(list, timeframe)), [list, hidden, timeframe]);
}

/**
 * Begins with a comma, to follow other words; a count of 0 adds nothing.
 */
const toldOf = (count: number) => (count > 0 ? t(", {n} gambar Anda", { n: count }) : "");

type Host = Pick<DrawingLayerProps, "aiMarks" | "fibColors" | "onMenu" | "onGrid">;

/** For the chart on which the user draws. */
export function useDrawingsLayer(editor: DrawingEditor, timeframe: string, host: Host): ChartLayer {
  // Taken apart so that the memo depends on the single values: a `host` object made anew at each
  // render doesn't renew the layer.
  const { aiMarks, fibColors, onMenu, onGrid } = host;
  const drawings = useShown(editor.drawings, timeframe);
  // Reduced to a boolean, so changing from one tool to another keeps the layer.
  const hasPointer = editor.tool.use() !== null;
  const inHand = editor.inHand.use();
  return useMemo(() => {
    const look = { aiMarks, fibColors };
    return {
      id: "drawings",
      hasPointer,
      told: toldOf(drawings.length),
      // While something is in hand, no painting stands in for the shapes: they must follow every frame.
      moving: inHand
        ? undefined
        : (easel, { geo }) => paintMoving(easel, geo, drawings, look, editor.selected.get()?.id),
      shapes: (geo, axisW) => <DrawingLayer {...{ editor, drawings, geo, axisW, onMenu, onGrid }} {...look} />,
      cards: <OpenNoteForm editor={editor} />,
    };
  }, [editor, drawings, hasPointer, inHand, aiMarks, fibColors, onMenu, onGrid]);
}

/**
 * One shared object, so charts without drawings keep the same layer from render to render.
 */
const NOTHING: ChartLayer = { id: "drawings" };

/** For a chart that only shows its symbol's drawings; the pointer goes through them. They stay while it isn't `live`. */
export function useReadOnlyDrawingsLayer(
  symbol: string | undefined,
  timeframe: string,
  live: boolean,
  { aiMarks, fibColors }: DrawingLook,
): ChartLayer {
  const drawings = useShown(useChartDrawings(symbol, live), timeframe);
  return useMemo(() => {
    if (drawings.length === 0) return NOTHING;
    const look = { aiMarks, fibColors };
    return {
      id: "drawings",
      told: toldOf(drawings.length),
      // No selected id is passed, as there is no editor here.
      moving: (easel, { geo }) => paintMoving(easel, geo, drawings, look),
      shapes: (geo, axisW) => <Drawn {...{ geo, axisW, drawings }} {...look} />,
    };
  }, [drawings, aiMarks, fibColors]);
}
