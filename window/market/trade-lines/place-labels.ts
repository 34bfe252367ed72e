import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { Area } from "../../base/chart/layer.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import { isEntry } from "./group-lines.ts";
import type { TradeLook } from "./line-style.ts";
import type { TradeLine } from "./trade-line.ts";

const LABEL_ROOM = 13;
/** From a line to the middle of its label. */
export const LABEL_ABOVE = -9;
const LABEL_BELOW = 14;
const LABEL_GAP = 12;
/** How far the chart's legend reaches from the left, with the candle's figures and its change. */
const LEGEND_W = 450;
/** Of the text. */
export const LABEL_H = 12;
/** Of the plate behind it, on either side. */
export const PLATE_MARGIN = 4;
/** From a line to a label whose height its buttons would touch. */
export const BUTTONS_REACH = 13 + LABEL_H / 2;

/** A line that lies within the visible prices. */
interface ShownLine {
  line: TradeLine;
  y: number;
}

export const inSight = (lines: readonly TradeLine[], { lo, hi, y }: PriceScale): ShownLine[] =>
  lines.filter(({ price }) => price >= lo && price <= hi).map((line) => ({ line, y: y(line.price) }));

export interface PlacedLabel {
  line: TradeLine;
  side: "left" | "right";
  /** The end of the text that is nearer to its side. */
  x: number;
  y: number;
  width: number;
}

export const isLevel = ({ kind }: TradeLine): boolean => kind === "sl" || kind === "tp";

/** Whether one of these labels tells of the same trades as the line, which stands for several. */
function isTold({ kind, type }: TradeLine, labels: readonly PlacedLabel[]): boolean {
  const others = labels.map(({ line }) => line).filter((line) => !isLevel(line));
  if (kind === "avg") return others.some((other) => (other.type ?? type) === type);
  return kind === "group" && others.some((other) => other.kind === "avg" && other.type === type);
}

/** Whether a label at this height would stand beside the close button of another side's position. */
const isBesideClose = ({ type }: TradeLine, at: number, lines: readonly ShownLine[]): boolean =>
  lines.some(
    ({ line, y }) => line.kind === "entry" && line.own && line.type !== type && Math.abs(at - y) < BUTTONS_REACH,
  );

/**
 * On a narrow chart a label keeps its beginning, which tells the side and the lot: its last parts go, whole, since a part of a
 * figure reads as another.
 */
function shortened(line: TradeLine, room: number, measure: (text: string) => number): TradeLine {
  if (measure(line.label) <= room) return line;
  const fitting = (text: string, between: RegExp, end = "") => {
    const parts = text.split(between);
    while (parts.length > 1 && measure(parts.join("") + end) > room) parts.pop();
    return parts.join("") + end;
  };
  const head = fitting(line.label, /(?=, | · )/);
  return { ...line, label: measure(head) > room ? fitting(head, /(?= )/, "…") : head, pl: undefined };
}

/**
 * Where labels stand so that none covers another. Those that meet stand side by side; what several trades come to stands
 * on the other side of its line, if there is room. The levels' labels and those of others' trades leave a part of the
 * width to the rest: no order of one's own may go unnamed. In compact mode the buttons stand just before the labels, and
 * an average that would seem to be what they close goes unnamed. What else is written at the left edge is `taken`: labels
 * there stand behind it.
 */
export function placeLabels(
  lines: readonly ShownLine[],
  { plotW, plotH, top }: Pick<ChartGeometry, "plotW" | "plotH" | "top">,
  labelSide: TradeLook["labelSide"] | "compact",
  measure: (text: string) => number,
  taken: readonly Area[] = [],
): PlacedLabel[] {
  const placed: PlacedLabel[] = [];
  const heightsFor = (line: TradeLine, lineY: number, from: number): number[] => {
    const [above, below] = [lineY + LABEL_ABOVE, lineY + LABEL_BELOW];
    // A label goes below its line where it would be cut off at the top, or run into the legend.
    if (from < LEGEND_W ? lineY - top < 39 : lineY < 16) return [below];
    if (!isLevel(line)) return [above, below];
    // In compact mode a label may hide all that is drawn of another line. In the hand it keeps its side as it passes others.
    if (labelSide !== "compact" || line.hold) return [above];
    const isFree = (at: number) =>
      at + LABEL_H / 2 < top + plotH &&
      !lines.some((other) => other.line.id !== line.id && Math.abs(at - other.y) < LABEL_H / 2);
    const free = [above, below].filter(isFree);
    return free.length > 0 ? free : [above];
  };
  for (const { line: whole, y: lineY } of lines) {
    const onLeft = !whole.short && (labelSide === "left" || (isLevel(whole) && labelSide === "split"));
    const side = onLeft ? "left" : "right";
    const edge = onLeft ? Math.min(96, plotW / 4) : plotW - 8;
    const line = shortened(whole, (onLeft ? plotW - edge : edge) - PLATE_MARGIN, measure);
    const width = measure(line.label);
    const nearTo = (y: number) => placed.filter((other) => other.side === side && Math.abs(other.y - y) < LABEL_ROOM);
    const spotAt = (y: number) => {
      let x = edge;
      for (const area of onLeft ? taken : []) {
        const apart = Math.abs(area.y + area.height / 2 - y);
        if (apart < (area.height + LABEL_H) / 2) x = Math.max(x, area.x + area.width + LABEL_GAP);
      }
      const near = nearTo(y);
      for (const other of near) {
        const past = other.width + LABEL_GAP;
        x = onLeft ? Math.max(x, other.x + past) : Math.min(x, other.x - past);
      }
      const reach = (onLeft ? x : plotW - x) + width;
      const room = isLevel(line) || (isEntry(line) && !line.own) ? 0.6 * plotW : plotW;
      const alone = near.length === 0;
      return { x, y, alone, fits: reach <= room || (alone && !isLevel(line)) };
    };

    const heights = heightsFor(line, lineY, onLeft ? edge : edge - width);
    if (isTold(line, heights.flatMap(nearTo))) continue;
    const ofMany = !isLevel(line) && !isEntry(line);
    const clear = labelSide === "compact" && ofMany ? heights.filter((y) => !isBesideClose(line, y, lines)) : heights;
    // A group is opened at its label, so it always has one.
    const spots = (clear.length === 0 && line.kind === "group" ? heights : clear).map(spotAt);
    const spot = spots.find(({ alone }) => alone && ofMany) ?? spots.find(({ fits }) => fits);
    if (spot) placed.push({ line, side, x: spot.x, y: spot.y, width });
  }
  return placed;
}
