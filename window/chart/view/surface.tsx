import { type ReactNode, useLayoutEffect, useRef } from "react";
import { axisClipId } from "../geometry.ts";
import type { ChartView } from "./chart-view.ts";
import { describeChart } from "./description.ts";

interface SurfaceProps {
  view: ChartView;
  drawings: number;
  children: ReactNode;
}

/** Written past React, because it moves with every quote and every frame of a drag. */
function AxisClip({ view: { scene } }: { view: ChartView }) {
  const ref = useRef<SVGPathElement>(null);
  useLayoutEffect(() => {
    const cut = () => {
      const { layout, lastTag: [from, to] = [0, 0] } = scene.get();
      const { width, height, plotW } = layout;
      const path = `M0 0H${width}V${Math.round(from)}H${plotW}V${Math.round(to)}H${width}V${height}H0Z`;
      if (ref.current?.getAttribute("d") !== path) ref.current?.setAttribute("d", path);
    };
    cut();
    return scene.subscribe(cut);
  }, [scene]);
  return (
    <clipPath id={axisClipId(scene.get().geo)}>
      <path ref={ref} />
    </clipPath>
  );
}

/** The SVG layer over the canvas: it takes the pointer, the wheel and the keys. */
export function Surface({ view, drawings, children }: SurfaceProps) {
  const { hands, scene } = view;
  const { width, height, plotW, plotBottom } = scene.usePart((now) => now.layout);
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
      const text = describeChart(scene.get(), drawings);
      if (ref.current?.getAttribute("aria-label") !== text) ref.current?.setAttribute("aria-label", text);
    };
    describe();
    return scene.subscribe(describe);
  }, [scene, drawings]);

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
      <clipPath id={scene.get().geo.clipId}>
        <rect width={plotW} height={plotBottom} />
      </clipPath>
      <AxisClip view={view} />
      {children}
    </svg>
  );
}
