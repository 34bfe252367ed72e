/*
 * Draws the segment between two points: `straight`, given only the view, stops at both of them.
 */
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { dragHint, straight } from "./parts/straight.ts";

export const trend: Kind = {
  name: () => "Trend line",
  hint: dragHint,
  icon: `M7 17L17 7${circle(5.5, 18.5, 2)}${circle(18.5, 5.5, 2)}`,
  keys: "Alt+T",
  spans: true,
  picture: straight,
};
