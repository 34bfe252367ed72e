import type { ChartGeometry } from "../../chart/geometry.ts";
import { KINDS } from "../kinds/index.ts";
import { withinX, withinY } from "../kinds/parts/paths.ts";
import type { Spot } from "../kinds/parts/picture.ts";
import { isAiDrawing } from "../record.ts";
import { type Built, spotsOf } from "./pictures.ts";

export const STAR = "M0-5L1.4-1.4 5 0 1.4 1.4 0 5-1.4 1.4-5 0-1.4-1.4Z";
const EDGE_ROW_PX = 14;

type Sign = Spot & Pick<Built, "drawing">;

/** A star over each drawing that an AI made. A set says whose it is on its card. */
export function aiStars(built: readonly Built[], geo: ChartGeometry, selected: number | undefined): Sign[] {
  return built.flatMap(({ drawing }) => {
    if (!isAiDrawing(drawing) || drawing.set !== null || drawing.id === selected) return [];
    const [first] = spotsOf(drawing.points, geo);
    const { x, y } = KINDS[drawing.kind].anchor?.(first, geo) ?? first;
    return withinX(geo, x, 6) && withinY(geo, y) ? { drawing, x, y: y - 11 } : [];
  });
}

/** The prices of horizontal lines: a tag on the axis, or an arrow at the edge of the plot that a set's line lies beyond. */
export function levelSigns(built: readonly Built[], geo: ChartGeometry): (Sign & { text: string; arrow?: string })[] {
  const rows = { above: 0, below: 0 };
  return built.flatMap(({ drawing, picture: { level } }) => {
    if (!level) return [];
    if (!level.beyond) return { drawing, x: geo.plotW + 2, y: level.y, text: level.price };
    const row = rows[level.beyond]++ * EDGE_ROW_PX;
    const above = level.beyond === "above";
    return {
      drawing,
      x: geo.plotW - 6,
      y: above ? geo.top + 36 + row : geo.top + geo.plotH - 6 - row,
      text: ` ${[drawing.text, level.price].filter(Boolean).join(" ")}`,
      arrow: above ? "▲" : "▼",
    };
  });
}
