import { type ReactNode, useLayoutEffect, useRef } from "react";
import type { ChartView } from "./chart-view.ts";
import { Clips } from "./clips.tsx";
import { describeChart } from "./description.ts";

interface SurfaceProps {
  view: ChartView;
  /** What the layers say of themselves. */
  told: string;
  children: ReactNode;
}

/** The SVG layer over the canvas: it takes the pointer, the wheel and the keys. */
export function Surface({ view, told, children }: SurfaceProps) {
  const { hands, scene } = view;
  const { width, height } = scene.usePart((now) => now.layout);
  const ref = useRef<SVGSVGElement>(null);

  useLayoutEffect(() => {
    const svg = ref.current!;
    // React's own wheel listener is passive, and could not keep the page from scrolling.
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      hands.wheel(event);
    };
    svg.addEventListener("wheel", turn, { passive: false });
    return () => svg.removeEventListener("wheel", turn);
  }, [hands]);

  // Written past React, because it changes with every zoom step and every quote.
  useLayoutEffect(() => {
    const describe = () => {
      if (scene.get().moving) return;
      const text = describeChart(scene.get(), told);
      if (ref.current?.getAttribute("aria-label") !== text) ref.current?.setAttribute("aria-label", text);
    };
    describe();
    return scene.subscribe(describe);
  }, [scene, told]);

  return (
    <svg
      ref={ref}
      className="chart-surface"
      width={width}
      height={height}
      // An image would hide the lines and handles in it from a screen reader, and keep the arrow keys from it.
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it is moved and read by keyboard
      tabIndex={0}
      onPointerMove={hands.move}
      onPointerUp={hands.release}
      onPointerCancel={hands.release}
      onPointerLeave={hands.hideCross}
      onBlur={hands.hideCross}
      onKeyDown={(event) => !event.defaultPrevented && hands.key(event) && event.preventDefault()}
    >
      <Clips view={view} />
      {children}
    </svg>
  );
}
