import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";

/** A4 within its margins. */
const PAPER_WIDTH = 696;

/** The width of a chart's box in whole pixels, so that the chart is drawn at its real size. */
export function usePlotWidth(first: number, least: number) {
  const box = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(first);
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const measure = () => setWidth(Math.max(least, Math.floor(element.clientWidth)));
    // The observer doesn't run while a page is printed, and a chart that is merely shrunk can't be read.
    const fitPaper = () => flushSync(() => setWidth(PAPER_WIDTH));
    const observer = new ResizeObserver(measure);
    measure();
    observer.observe(element);
    addEventListener("beforeprint", fitPaper);
    addEventListener("afterprint", measure);
    return () => {
      observer.disconnect();
      removeEventListener("beforeprint", fitPaper);
      removeEventListener("afterprint", measure);
    };
  }, [least]);
  return { box, width };
}

/** Which of a chart's marks is being read, by pointer or arrows. `indexAt` gets the distance from the plot's left edge. */
export function useChosenMark(count: number, indexAt: (x: number) => number) {
  const [index, setIndex] = useState<number>();
  const within = (wanted: number) => Math.max(0, Math.min(count - 1, wanted));
  const chosen = index === undefined ? undefined : within(index);
  const clear = () => setIndex(undefined);

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === "ArrowLeft") setIndex(within((chosen ?? count) - 1));
    else if (event.key === "ArrowRight") setIndex(within((chosen ?? -1) + 1));
    else if (event.key === "Escape") clear();
    else return;
    event.preventDefault();
  }

  const onPointerMove = ({ clientX, currentTarget }: PointerEvent) =>
    setIndex(within(indexAt(clientX - currentTarget.getBoundingClientRect().left)));

  return { chosen, keys: { tabIndex: 0, onKeyDown, onBlur: clear }, pointer: { onPointerMove, onPointerLeave: clear } };
}
