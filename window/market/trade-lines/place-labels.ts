import type { Area } from "../../base/chart/layer.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import type { TradeLook } from "./line-style.ts";
import type { TradeLine } from "./trade-line.ts";

const LABEL_ROOM = 13;
/** From a line to the middle of its label. */
export const LABEL_ABOVE = -9;
const LABEL_BELOW = 14;
const LABEL_GAP = 12;
/** Of the text. */
export const LABEL_H = 12;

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

const isLevel = ({ kind }: TradeLine): boolean => kind === "sl" || kind === "tp";

/** Whether the line stands for several trades, and these labels tell only of others, or of levels. */
const isMissed = ({ kind, type }: TradeLine, labels: readonly PlacedLabel[]): boolean =>
  (kind === "avg" || kind === "group") &&
  labels.every(({ line }) => isLevel(line) || (line.type !== undefined && line.type !== type));

/**
 * Where labels stand so that none covers another: earlier lines win over later ones. Those of stops that meet stand side
 * by side; any other that meets one is left out. Only what several trades come to stands on the other side of its line
 * instead: of a hedge, one half must not go unnamed. What else is written at the left edge is `taken`: labels there stand
 * behind it.
 */
export function placeLabels(
  lines: readonly ShownLine[],
  { plotW, top }: { plotW: number; top: number },
  labelSide: TradeLook["labelSide"],
  measure: (text: string) => number,
  taken: readonly Area[] = [],
): PlacedLabel[] {
  const placed: PlacedLabel[] = [];
  for (const { line, y: lineY } of lines) {
    const onLeft = !line.short && (labelSide === "left" || (isLevel(line) && labelSide === "split"));
    const side = onLeft ? "left" : "right";
    // A label goes below its line where it would be cut off at the top, or run into the legend on the left.
    const above = lineY + LABEL_ABOVE;
    const below = lineY + LABEL_BELOW;
    const nearTo = (place: number) =>
      placed.filter((other) => other.side === side && Math.abs(other.y - place) < LABEL_ROOM);
    let y = (onLeft ? lineY - top < 39 : lineY < 16) ? below : above;
    let near = nearTo(y);
    if (near.length > 0 && isMissed(line, near)) {
      y = y === above ? below : above;
      near = nearTo(y);
    }
    if (isLevel(line) ? near.some((other) => !isLevel(other.line)) : near.length > 0) continue;

    const width = measure(line.label);
    let x = onLeft ? Math.min(96, plotW / 4) : plotW - 8;
    for (const area of onLeft ? taken : []) {
      const apart = Math.abs(area.y + area.height / 2 - y);
      if (apart < (area.height + LABEL_H) / 2) x = Math.max(x, area.x + area.width + LABEL_GAP);
    }
    if (isLevel(line)) {
      for (const other of near) {
        const past = other.width + LABEL_GAP;
        x = onLeft ? Math.max(x, other.x + past) : Math.min(x, other.x - past);
      }
      if (onLeft ? x + width > 0.6 * plotW : x - width < 0.4 * plotW) continue;
    }
    placed.push({ line, side, x, y, width });
  }
  return placed;
}
