import type { Area } from "../../base/chart/layer.ts";
import { HIT_LINE_H } from "../../base/chart/lines/price-lines.ts";
import type { Crowd } from "./crowds.ts";
import { isEntry } from "./group-lines.ts";
import { BUTTONS_REACH, LABEL_H, type PlacedLabel } from "./place-labels.ts";
import type { HandState } from "./trade-hand.ts";
import { SHORT_LINE_PX, type TradeLine } from "./trade-line.ts";

/** Lines this near to each other share the width, so that each can be taken. */
const SAME_HEIGHT_PX = 7;
export const CLOSE_W = 20;
export const HANDLE_W = 32;
const BUTTON_GAP = 4;
const EDGE = 8;
/** The room of a close button and two handles, which a badge keeps clear of. */
const BUTTONS_W = CLOSE_W + 2 * HANDLE_W + 3 * BUTTON_GAP;
const BADGE_LEFT = EDGE + BUTTONS_W + 6;
export const BADGE_W = 34;
const BADGE_H = 18;
/** Between a label and the buttons before it. */
const BEFORE_LABEL = 24;
/** What a line that is covered by the labels of others has left beside them. */
const GRIP_W = 16;

export interface RowPlot {
  plotW: number;
  y: (price: number) => number;
  holds: (y: number) => boolean;
  /** Where the labels are; the buttons take the other end, or stand just before a short line's label. */
  labels: "right" | "left" | "compact";
  labelWidth: (label: string) => number;
  placed?: readonly PlacedLabel[];
  canClose: boolean;
}

export interface RowButtons {
  owner: string;
  closeX?: number;
  handles: { line: TradeLine; x: number }[];
  from: number;
  to: number;
  /** Stands for the buttons while they are hidden. */
  dotX: number;
}

/** The part of the width where a line can be taken. */
interface LinePart {
  from: number;
  to: number;
}

/** What can be touched of a trade's line. */
export interface LineRow extends LinePart {
  /** As it was given, at its own price also while it is dragged, with what it shares on the chart. */
  line: TradeLine;
  y: number;
  /** Its label, by which it can be taken as well. */
  label?: Area;
  buttons?: RowButtons;
}

/** A list chooses among the members. Those that are painted as a group have no rows. */
export interface RowCrowd extends Pick<Crowd, "members"> {
  id: string;
  rows: LineRow[];
  /** What names them all while none is chosen. */
  label?: Area;
  x: number;
  y: number;
}

/** Where the buttons of lines end whose heights are given from top to bottom: before all labels that stand there. */
function buttonsEnd(lines: readonly TradeLine[], ys: readonly number[], plot: RowPlot): number {
  const { plotW, labels, labelWidth, placed = [] } = plot;
  if (labels === "left") return plotW - EDGE;
  const [top, bottom] = [ys[0] - BUTTONS_REACH, ys[ys.length - 1] + BUTTONS_REACH];
  const beside = placed.filter(({ side, y }) => side === "right" && y > top && y < bottom);
  return Math.min(
    ...lines.map(({ label }) => plotW - labelWidth(label) - 2 * EDGE),
    ...beside.map(({ x, width }) => x - width - BEFORE_LABEL),
  );
}

function buttonsOf(line: TradeLine, y: number, add: readonly TradeLine[], plot: RowPlot): RowButtons | undefined {
  const closable = plot.canClose && line.own && /^p\d+$/.test(line.id);
  if (!line.owner || (!closable && add.length === 0)) return undefined;
  const closeRoom = closable ? CLOSE_W + BUTTON_GAP : 0;
  const width = closeRoom + add.length * (HANDLE_W + BUTTON_GAP) - BUTTON_GAP;
  const leftwards = plot.labels !== "right";
  const from = leftwards ? Math.max(EDGE, buttonsEnd([line], [y], plot) - width) : EDGE;
  const xOf = (before: number, own: number) => (leftwards ? from + width - before - own : from + before);
  return {
    owner: line.owner,
    closeX: closable ? xOf(0, CLOSE_W) : undefined,
    handles: add.map((handle, k) => ({ line: handle, x: xOf(closeRoom + k * (HANDLE_W + BUTTON_GAP), HANDLE_W) })),
    from,
    to: from + width,
    dotX: xOf(6, 0),
  };
}

interface LabelArea {
  line: TradeLine;
  area: Area;
}

/** The text, and the line above or below it. */
function labelArea({ line, side, x, y, width }: PlacedLabel, lineY: number): LabelArea {
  const top = Math.min(y - LABEL_H / 2, lineY - HIT_LINE_H / 2);
  const bottom = Math.max(y + LABEL_H / 2, lineY + HIT_LINE_H / 2);
  return { line, area: { x: side === "left" ? x : x - width, y: top, width, height: bottom - top } };
}

const isShared = (label: TradeLine, { common }: TradeLine) => common !== undefined && label.common === common;

/**
 * The widest part of a line that no other's label covers: a press there means what is read there. One that only stands close
 * to the line leaves it whole, since it is taken where it is drawn.
 */
function besideLabels(whole: LinePart, lineY: number, labels: readonly LabelArea[]): LinePart {
  const over = labels.map(({ area }) => area).filter(({ y, height }) => lineY > y && lineY < y + height);
  if (over.length === 0) return whole;
  let free = [whole];
  for (const { x, width } of over) {
    free = free.flatMap(({ from, to }) => [
      { from, to: Math.min(to, x) },
      { from: Math.max(from, x + width), to },
    ]);
  }
  const widest = free.reduce((best, part) => (part.to - part.from > best.to - best.from ? part : best));
  if (widest.to - widest.from >= GRIP_W) return widest;
  const end = Math.min(...over.map(({ x }) => x));
  return { from: Math.max(0, end - GRIP_W), to: end };
}

/**
 * The rows of the painted trade lines, in the order in which `lines` has them: painting moves a dragged line to the end,
 * but an element that moves in the page loses the pointer and the focus.
 */
export function lineRows(
  lines: readonly TradeLine[],
  painted: readonly TradeLine[],
  plot: RowPlot,
  dragId?: string,
): LineRow[] {
  const { plotW, labelWidth, placed = [] } = plot;
  const labels = placed
    .filter(({ line }) => (line.drag || isEntry(line)) && !line.hold)
    .map((label) => labelArea(label, plot.y(label.line.price)));
  const paintedById = new Map(painted.map((line) => [line.id, line]));
  const given = new Set(lines.map(({ id }) => id));
  const inPlace = lines.flatMap((one) => {
    const shown = paintedById.get(one.id);
    if (!shown || one.kind === "avg") return [];
    const line = shown.common === one.common ? one : { ...one, common: shown.common };
    if (!line.drag && !line.add?.length && !isEntry(line)) return [];
    const y = plot.y(shown.price);
    const inHand = line.id === dragId || line.add?.some(({ id }) => id === dragId);
    return plot.holds(y) || inHand ? { line, y, short: shown.short } : [];
  });

  return inPlace.map(({ line, y, short }) => {
    const sharing = inPlace.filter((other) => other.line.drag && Math.abs(other.y - y) <= SAME_HEIGHT_PX);
    // When lines share the width, the shares stay while one grows under the pointer: else it would slip away.
    const shared = sharing.length > 1;
    const widest = Math.max(...(shared ? sharing : [{ line }]).map((one) => labelWidth(one.line.label)));
    const atEnd = short || (shared && plot.labels === "compact");
    const width = atEnd ? Math.min(plotW, Math.max(SHORT_LINE_PX, widest + EDGE)) : plotW;
    const share = width / Math.max(1, sharing.length);
    const from = plotW - width + share * (line.drag ? sharing.findIndex((other) => other.line === line) : 0);
    // A level that waits for its confirmation has a line already, and needs no handle.
    const missing = line.add?.filter(({ id }) => !given.has(id)) ?? [];
    const part = { from, to: from + share };
    const others = labels.filter((other) => other.line.id !== line.id && !isShared(other.line, line));
    return {
      ...{ line, y },
      ...(line.drag ? besideLabels(part, y, others) : part),
      label: labels.find((label) => label.line.id === line.id)?.area,
      buttons: buttonsOf(line, y, missing, plot),
    };
  });
}

export function rowCrowds(crowds: readonly Crowd[], rows: readonly LineRow[], plot: RowPlot): RowCrowd[] {
  const rowOf = new Map(rows.map((row) => [row.line.id, row]));
  return crowds.map(({ line: all, lines, members }) => {
    const ys = lines.map(({ price }) => plot.y(price));
    const end = buttonsEnd([all, ...members], ys, plot);
    const label = plot.placed?.find(({ line }) => line.id === all.id);
    return {
      id: members[0].id,
      members,
      rows: lines.flatMap(({ id }) => rowOf.get(id) ?? []),
      label: label && labelArea(label, plot.y(all.price)).area,
      x: Math.max(BADGE_LEFT, plot.labels === "right" ? 0 : end - BUTTONS_W - 40),
      y: (ys[0] + ys[ys.length - 1]) / 2,
    };
  });
}

/** Where the badge stands at the left edge for a crowd whose lines are at these heights, from top to bottom. */
export const leftBadge = (ys: readonly number[]): Area => ({
  x: BADGE_LEFT,
  y: (ys[0] + ys[ys.length - 1] - BADGE_H) / 2,
  width: BADGE_W,
  height: BADGE_H,
});

/**
 * Whether a row shows its buttons. In a crowd the selected one alone does: where the pointer is there tells nothing, and
 * on the way to the close button it crosses the neighbours, whose buttons must not come up in its place.
 */
export function isActive(row: LineRow, crowd: RowCrowd | undefined, { hovered, selected, drag }: HandState): boolean {
  const { id, owner, add } = row.line;
  if (drag && (drag.id === id || add?.some((handle) => handle.id === drag.id))) return true;
  return owner === selected || (owner === hovered && !crowd);
}
