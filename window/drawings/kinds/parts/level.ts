import { formatNumber } from "../../../base/format.ts";
import type { View } from "../kind.ts";
import { across, withinY } from "./paths.ts";
import type { Label, Picture } from "./picture.ts";

/** So near to a line, a press takes it. */
export const GRAB_PX = 7;

/** A horizontal line from `left` to the plot's right edge. */
export function level({ at: [{ y }], points, geo, text, set }: View, left: number): Picture | null {
  const price = formatNumber(points[0].p, geo.digits);
  if (!withinY(geo, y, 1))
    return set ? { paths: [], level: { y, price, beyond: y < geo.top ? "above" : "below" } } : null;
  const place: Omit<Label, "text"> = set
    ? { x: geo.plotW - 6, y: y - 5, anchor: "end", stack: "right" }
    : { x: left + 8, y: y - 5 };
  const labels = text && left < geo.plotW ? [{ ...place, text }] : [];
  return { paths: [{ look: "line", d: across(left, Math.max(left, geo.plotW), y) }], labels, level: { y, price } };
}
