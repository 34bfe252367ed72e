import type { View } from "../kind.ts";
import { nearX, nearY, rectangle } from "./paths.ts";
import type { Label, Picture } from "./picture.ts";

/** The sides of a box, in pixels. */
interface Sides {
  left: number;
  right: number;
  top: number;
}

/** The box between two corners. In a set its label stands where `inSet` says. */
export function area(
  { at, geo, set }: View,
  text: string | null,
  inSet: (sides: Sides) => Omit<Label, "text">,
): Picture | null {
  const [left, right] = at.map(({ x }) => nearX(geo, x)).sort((a, b) => a - b);
  const [top, bottom] = at.map(({ y }) => nearY(geo, y)).sort((a, b) => a - b);
  if (right < 0 || left > geo.plotW || bottom < geo.top || top > geo.top + geo.plotH) return null;
  const place = set ? inSet({ left, right, top }) : { x: Math.max(left, 0) + 6, y: Math.max(top, geo.top) + 13 };
  return {
    paths: [{ look: "area", d: rectangle(left, top, Math.max(2, right - left), Math.max(2, bottom - top), 2) }],
    labels: text ? [{ ...place, text }] : [],
    grips: at,
  };
}
