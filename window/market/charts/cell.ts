import { createContext, type RefObject, useLayoutEffect, useState } from "react";
import type { ChartLook } from "../../base/chart/paint/look.ts";

const NARROW_WIDTH = 380;
const NARROW_HEIGHT = 220;

/** The room that a chart has in its frame. */
type CellRoom = "unseen" | "narrow" | "wide";

/** The active chart's room; a single chart is always wide. */
export const ActiveRoom = createContext<CellRoom>("wide");

export function useCellRoom(cell: RefObject<HTMLElement | null>): CellRoom {
  const [seen, setSeen] = useState(true);
  const [narrow, setNarrow] = useState(false);
  useLayoutEffect(() => {
    const element = cell.current;
    if (!element) return;
    const measure = () => setNarrow(element.clientWidth < NARROW_WIDTH || element.clientHeight < NARROW_HEIGHT);
    measure();
    const watchers = [
      new ResizeObserver(measure),
      new IntersectionObserver((changes) => setSeen(changes.at(-1)?.isIntersecting === true)),
    ];
    for (const watcher of watchers) watcher.observe(element);
    return () => {
      for (const watcher of watchers) watcher.disconnect();
    };
  }, [cell]);
  return seen ? (narrow ? "narrow" : "wide") : "unseen";
}

/** The frame's head names the chart, and in a narrow one even the prices would cover the candles. */
export const withReducedLegend = (look: ChartLook, narrow: boolean): ChartLook => ({
  ...look,
  legend: { title: false, change: false, volume: false, studyValues: false, ohlc: !narrow && look.legend?.ohlc },
});
