import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { TAG_HEIGHT } from "../../base/chart/paint/placement.ts";
import { KINDS } from "../kinds/index.ts";
import { rectangle, withinX, withinY } from "../kinds/parts/paths.ts";
import type { Label, Path, Spot } from "../kinds/parts/picture.ts";
import { isAiDrawing } from "../record.ts";
import { type Built, spotsOf } from "./pictures.ts";

export const STAR = "M0-5L1.4-1.4 5 0 1.4 1.4 0 5-1.4 1.4-5 0-1.4-1.4Z";
const EDGE_ROW_PX = 14;
const ABOVE_PX = 11;

type Sign = Spot & Pick<Built, "drawing">;

/** The height over which a star stands: its place, or the label that begins there. */
function footOf({ labels }: Built["picture"], { x, y }: Spot): number {
  const label = labels?.find((one) => !one.anchor && Math.abs(one.x - x) < 6 && Math.abs(one.y - y) < ABOVE_PX);
  return label ? label.y - 5 : y;
}

/** A star over each drawing that an AI made. A set says whose it is on its card. */
export function aiStars(built: readonly Built[], geo: ChartGeometry, selected: number | undefined): Sign[] {
  return built.flatMap(({ drawing, picture }) => {
    if (!isAiDrawing(drawing) || drawing.set !== null || drawing.id === selected) return [];
    const [first] = spotsOf(drawing.points, drawing.kind, geo);
    const { x, y } = KINDS[drawing.kind].anchor?.(first, geo) ?? first;
    return withinX(geo, x, 6) && withinY(geo, y) ? { drawing, x, y: footOf(picture, { x, y }) - ABOVE_PX } : [];
  });
}

/** The prices of horizontal lines, as tags on the axis. */
export function levelTags(built: readonly Built[], { plotW }: ChartGeometry, axisW: number): Built[] {
  const [left, width] = [Math.round(plotW) + 2, axisW - 4];
  return built.flatMap(({ drawing, picture: { level } }): Built[] => {
    if (!level || level.beyond) return [];
    const y = Math.round(level.y);
    const plate: Path = { look: "plate", d: rectangle(left, y - TAG_HEIGHT / 2, width, TAG_HEIGHT, 4) };
    const price: Label = { x: left + width / 2, y: y + 4, text: level.price, anchor: "middle", look: "tag" };
    return [{ drawing, picture: { paths: [plate], labels: [price] } }];
  });
}

/** For each line of a set that lies beyond the plot: an arrow at that edge, and its price. */
export function levelArrows(built: readonly Built[], geo: ChartGeometry): (Sign & { text: string; arrow: string })[] {
  const rows = { above: 0, below: 0 };
  return built.flatMap(({ drawing, picture: { level } }) => {
    if (!level?.beyond) return [];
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
