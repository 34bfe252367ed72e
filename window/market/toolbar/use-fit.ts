import { type RefObject, useLayoutEffect, useRef } from "react";

/** What the toolbar can do without, the least missed first. Its style sheet says what each means. */
const SPARED = ["about", "words", "timeframes"];

/**
 * Keeps the toolbar within its row, or within two where sparing isn't enough, as beside the chat. By measuring and not
 * by the window's width: the language, the starred timeframes and the symbol's name all change what it needs.
 */
export function useFit(): RefObject<HTMLDivElement | null> {
  const toolbar = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const bar = toolbar.current;
    if (!bar) return;
    const spare = () => {
      for (const rows of ["1", "2"]) {
        bar.dataset.rows = rows;
        for (let n = 0; n <= SPARED.length; n++) {
          bar.dataset.without = SPARED.slice(0, n).join(" ");
          if (bar.scrollWidth <= bar.clientWidth) return;
        }
      }
    };
    spare();
    // In the next frame: an observer may not change the sizes that it observes.
    const observer = new ResizeObserver(() => requestAnimationFrame(spare));
    for (const part of [bar, ...bar.children]) observer.observe(part);
    return () => observer.disconnect();
  }, []);
  return toolbar;
}
