/*
 * Shows the draft and the measurement held by the drawing hand, redrawing when either store
 * changes. Both pass through `pictureMaker`, as finished drawings do, but skip the stacking of
 * labels against other drawings.
 */
import { isFreehandKind } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { pointCount } from "../kinds/index.ts";
import { Figure } from "./figure.tsx";
import type { DrawingDraft, DrawingHand } from "./hand.ts";
import { pictureMaker, type Sketch } from "./pictures.ts";

const SOLID = { color: 0, width: 2, style: 0 };
const DASHED = { ...SOLID, style: 1 };

/** The points that are still to come all lie under the pointer. */
function pointsOf({ kind, points, next }: DrawingDraft) {
  if (isFreehandKind(kind)) return [...points, next];
  // Fills up to the kind's full count, so that its picture can be made from the first click: of
  // three points with one placed, the other two are both `next`.
  return Array.from({ length: pointCount(kind) }, (_, i) => points[i] ?? next);
}

/** The drawing that is being made, and the last measurement. */
export function Preview({ hand, geo, fibColors }: { hand: DrawingHand; geo: ChartGeometry; fibColors: boolean }) {
  const draft = hand.draft.use();
  const measured = hand.measurement.use();
  const figure = (kind: Sketch["kind"], points: Sketch["points"]) => {
    // The width matches that of both looks, so what is laid out by width fits the stroke.
    const picture = pictureMaker(geo, fibColors)({ kind, points, text: null, width: SOLID.width, set: null });
    return picture && <Figure picture={picture} look={isFreehandKind(kind) ? SOLID : DASHED} />;
  };
  return (
    <g className="dw-preview">
      {draft && figure(draft.kind, pointsOf(draft))}
      {measured && figure("ruler", measured)}
    </g>
  );
}
