import type { ReactNode } from "react";
import { useMemo } from "react";
import { createPortal } from "react-dom";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { store } from "../../base/state/store.ts";
import type { DrawingEditor } from "../editor.ts";

const place = store<SVGGElement | null>(null);
const shapes = () => <g ref={(element) => place.set(element)} className="drawing-grips" />;
/** The drawings' own layer paints the grips, too. */
const withDrawings = () => {};

/**
 * Holds the grips of the selected drawing over all other layers: a press on one must never be a press on the button of a
 * trade that lies there.
 */
export function useGripsLayer(editor: DrawingEditor): ChartLayer {
  const inHand = editor.inHand.use();
  return useMemo(() => ({ id: "drawing-grips", moving: inHand ? undefined : withDrawings, shapes }), [inHand]);
}

/** On a chart without that layer, the grips stay among the drawings. */
export function OverLayers({ geo, children }: { geo: ChartGeometry; children: ReactNode }) {
  const above = place.use();
  if (!above) return children;
  return createPortal(
    <g className="drawn" clipPath={`url(#${geo.clipId})`}>
      {children}
    </g>,
    above,
  );
}
