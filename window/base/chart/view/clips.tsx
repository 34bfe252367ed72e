import { useLayoutEffect, useRef } from "react";
import { axisClipId, labelsClipId } from "../geometry.ts";
import type { Area } from "../layer.ts";
import type { ChartView, Scene } from "./chart-view.ts";

const hole = ({ x, y, width, height }: Area) => `M${x} ${y}h${width}v${height}H${x}Z`;

/** Holes for what is to be kept clear on the price axis, or beside it. */
const holes = ({ layout: { plotW }, clear = [] }: Scene, onAxis: boolean) =>
  clear
    .filter(({ x }) => x >= plotW === onAxis)
    .map(hole)
    .join("");

function besideTags(scene: Scene): string {
  const { layout, lastTag: [from, to] = [0, 0] } = scene;
  const { width, height, plotW } = layout;
  const besideLast = `M0 0H${width}V${Math.round(from)}H${plotW}V${Math.round(to)}H${width}V${height}H0Z`;
  return besideLast + holes(scene, true);
}

/** The plot without the texts that layers keep clear; none while the canvas paints the shapes under those texts. */
function besideTexts(scene: Scene) {
  const { plotW, plotBottom } = scene.layout;
  return scene.asleep ? undefined : `M0 0H${plotW}V${plotBottom}H0Z${holes(scene, false)}`;
}

interface CutProps {
  view: ChartView;
  id: string;
  /** None leaves the outline as it is. */
  outline: (scene: Scene) => string | undefined;
}

/** Written past React, because it moves with every quote and every frame of a drag. */
function Cut({ view: { scene }, id, outline }: CutProps) {
  const ref = useRef<SVGPathElement>(null);
  useLayoutEffect(() => {
    const cut = () => {
      const path = outline(scene.get());
      if (path && ref.current?.getAttribute("d") !== path) ref.current?.setAttribute("d", path);
    };
    cut();
    return scene.subscribe(cut);
  }, [scene, outline]);
  return (
    <clipPath id={id}>
      <path ref={ref} clipRule="evenodd" />
    </clipPath>
  );
}

/** The clip paths by which the SVG layer keeps to the plot, and off what the canvas has written. */
export function Clips({ view }: { view: ChartView }) {
  const { plotW, plotBottom } = view.scene.usePart((now) => now.layout);
  const { geo } = view.scene.get();
  return (
    <>
      <clipPath id={geo.clipId}>
        <rect width={plotW} height={plotBottom} />
      </clipPath>
      <Cut view={view} id={axisClipId(geo)} outline={besideTags} />
      <Cut view={view} id={labelsClipId(geo)} outline={besideTexts} />
    </>
  );
}
