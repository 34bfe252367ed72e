import { useLayoutEffect, useRef } from "react";
import { axisClipId, labelsClipId } from "../geometry.ts";
import { textWidth } from "../lines/label-width.ts";
import type { PlacedLabel } from "../paint/placement.ts";
import type { ChartView, Scene } from "./chart-view.ts";

/** Less than lies between two labels: where two holes overlap, the clip closes again. */
const LABEL_H = 12;
const LABEL_HALO = 2;

function besideLastTag({ layout: { width, height, plotW }, lastTag: [from, to] = [0, 0] }: Scene): string {
  return `M0 0H${width}V${Math.round(from)}H${plotW}V${Math.round(to)}H${width}V${height}H0Z`;
}

function hole({ line, side, x, y }: PlacedLabel): string {
  const width = textWidth(line.label);
  const left = Math.round(side === "left" ? x : x - width) - LABEL_HALO;
  return `M${left} ${Math.round(y) - LABEL_H / 2}h${width + 2 * LABEL_HALO}v${LABEL_H}H${left}Z`;
}

/** While the canvas shows the drawings of a chart that moves, it paints the labels over them itself. */
function besideLabels({ layout: { plotW, plotBottom }, labels = [], drawingsAsleep }: Scene) {
  return drawingsAsleep ? undefined : `M0 0H${plotW}V${plotBottom}H0Z${labels.map(hole).join("")}`;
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
      <Cut view={view} id={axisClipId(geo)} outline={besideLastTag} />
      <Cut view={view} id={labelsClipId(geo)} outline={besideLabels} />
    </>
  );
}
