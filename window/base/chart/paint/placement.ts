import type { ChartLine } from "../chart-line.ts";
import type { ChartFrame } from "./frame.ts";

/* Where texts stand so that none covers another. Earlier lines win over later ones, and the last price over all. */

const LABEL_ROOM = 13;
const LABEL_GAP = 12;
const TICK_ROOM = 16;
export const TAG_HEIGHT = 20;
/** What the countdown adds under the last price's tag. */
export const NOTE_HEIGHT = 14;

/** A line that lies within the visible prices. */
export interface ShownLine {
  line: ChartLine;
  y: number;
}

export interface PlacedLabel {
  line: ChartLine;
  side: "left" | "right";
  /** The end of the text that is nearer to its side. */
  x: number;
  y: number;
}

export const isShown = ({ lo, hi }: Pick<ChartFrame, "lo" | "hi">, price: number | undefined): price is number =>
  price !== undefined && price >= lo && price <= hi;

export const shownLines = (frame: ChartFrame): ShownLine[] =>
  frame.lines.filter(({ price }) => isShown(frame, price)).map((line) => ({ line, y: frame.y(line.price) }));

const isStop = ({ kind, short }: ChartLine): boolean => (kind === "sl" || kind === "tp") && !short;

/** Labels of stops that meet stand side by side; any other label that meets one is left out. */
export function placeLabels(
  { look, plotW, top }: ChartFrame,
  lines: readonly ShownLine[],
  measure: (text: string) => number,
): PlacedLabel[] {
  const placed: PlacedLabel[] = [];
  const widths = new Map<ChartLine, number>();
  for (const { line, y: lineY } of lines) {
    if (line.kind === "alert") continue;
    const onLeft = !line.short && (look.labelLeft || (isStop(line) && look.labelSplit));
    const side = onLeft ? "left" : "right";
    // At the top it would be cut off, and on the left run into the legend.
    const y = (onLeft ? lineY - top < 39 : lineY < 16) ? lineY + 14 : lineY - 9;
    const near = placed.filter((other) => other.side === side && Math.abs(other.y - y) < LABEL_ROOM);
    if (isStop(line) ? near.some((other) => !isStop(other.line)) : near.length > 0) continue;

    let x = onLeft ? Math.min(96, plotW / 4) : plotW - 8;
    if (isStop(line)) {
      for (const other of near) {
        const past = (widths.get(other.line) ?? 0) + LABEL_GAP;
        x = onLeft ? Math.max(x, other.x + past) : Math.min(x, other.x - past);
      }
      const width = measure(line.label);
      widths.set(line, width);
      if (onLeft ? x + width > 0.6 * plotW : x - width < 0.4 * plotW) continue;
    }
    placed.push({ line, side, x, y });
  }
  return placed;
}

/** The heights that the last price's tag covers on the axis. */
export function lastPriceSpan(frame: Pick<ChartFrame, "lo" | "hi" | "y" | "bid" | "bidNote">): [number, number][] {
  if (!isShown(frame, frame.bid)) return [];
  const y = frame.y(frame.bid);
  return [[y - TAG_HEIGHT / 2, y + TAG_HEIGHT / 2 + (frame.bidNote ? NOTE_HEIGHT : 0)]];
}

/** The lines that get a tag on the price axis. */
export function placeTags(frame: ChartFrame, lines: readonly ShownLine[]): ShownLine[] {
  const taken = lastPriceSpan(frame);
  return lines.filter(({ y }) => {
    const [from, to] = [y - TAG_HEIGHT / 2, y + TAG_HEIGHT / 2];
    if (taken.some(([start, end]) => to > start - 1 && from < end + 1)) return false;
    taken.push([from, to]);
    return true;
  });
}

/** The ticks whose figure neither a tag nor a pane's edge can touch. */
export function labelledTicks(frame: ChartFrame, lines: readonly ShownLine[]): number[] {
  const clear = TICK_ROOM - TAG_HEIGHT / 2;
  const last = lastPriceSpan(frame);
  return frame.ticks.filter((tick) => {
    const y = frame.y(tick);
    if (frame.panes.length > 0 && y > frame.top + frame.plotH - clear) return false;
    if (last.some(([start, end]) => y > start - clear && y < end + clear)) return false;
    return !lines.some((line) => Math.abs(line.y - y) < TICK_ROOM);
  });
}

interface PlacedZone {
  entry: boolean;
  top: number;
  height: number;
  /** None where an earlier zone's stands. */
  label?: { text: string; y: number };
}

export function placeZones({ zones, lo, hi, y, top: plotTop, plotH }: ChartFrame): PlacedZone[] {
  const placed: PlacedZone[] = [];
  for (const zone of zones) {
    const [high, low] = [Math.min(hi, zone.high), Math.max(lo, zone.low)];
    if (high <= low) continue;
    const top = Math.min(y(high), y(low));
    const labelY = Math.min(top + 13, plotTop + plotH - 4) - 4;
    const crowded = placed.some(({ label }) => label && Math.abs(label.y - labelY) < 16);
    placed.push({
      entry: zone.kind === "entry",
      top,
      height: Math.max(2, Math.abs(y(high) - y(low))),
      label: crowded ? undefined : { text: zone.label, y: labelY },
    });
  }
  return placed;
}
