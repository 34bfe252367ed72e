import type { Area } from "../../base/chart/layer.ts";
import type { Crowd } from "./crowds.ts";
import { isEntry } from "./group-lines.ts";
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

export interface RowPlot {
  plotW: number;
  y: (price: number) => number;
  holds: (y: number) => boolean;
  /** Where the labels are; the buttons take the other end, or stand just before a short line's label. */
  labels: "right" | "left" | "compact";
  labelWidth: (label: string) => number;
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

/** What can be touched of a trade's line. */
export interface LineRow {
  /** As it was given: at its own price, also while it is dragged. */
  line: TradeLine;
  y: number;
  /** The part of the width where it can be taken. */
  from: number;
  to: number;
  buttons?: RowButtons;
}

/** The rows of a crowd; a list chooses among them. */
export interface RowCrowd {
  id: string;
  rows: LineRow[];
  x: number;
  y: number;
}

function buttonsOf(line: TradeLine, add: readonly TradeLine[], plot: RowPlot): RowButtons | undefined {
  const closable = plot.canClose && line.own && /^p\d+$/.test(line.id);
  if (!line.owner || (!closable && add.length === 0)) return undefined;
  const closeRoom = closable ? CLOSE_W + BUTTON_GAP : 0;
  const width = closeRoom + add.length * (HANDLE_W + BUTTON_GAP) - BUTTON_GAP;
  const leftwards = plot.labels !== "right";
  const end = plot.labels === "left" ? plot.plotW - EDGE : plot.plotW - plot.labelWidth(line.label) - 2 * EDGE;
  const from = leftwards ? Math.max(EDGE, end - width) : EDGE;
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
  const { plotW, labelWidth } = plot;
  const paintedById = new Map(painted.map((line) => [line.id, line]));
  const given = new Set(lines.map(({ id }) => id));
  const placed = lines.flatMap((line) => {
    const shown = paintedById.get(line.id);
    if (!shown || line.kind === "avg") return [];
    if (!line.drag && !line.add?.length && !isEntry(line)) return [];
    const y = plot.y(shown.price);
    const inHand = line.id === dragId || line.add?.some(({ id }) => id === dragId);
    return plot.holds(y) || inHand ? { line, y, short: shown.short } : [];
  });

  return placed.map(({ line, y, short }) => {
    const sharing = placed.filter((other) => other.line.drag && Math.abs(other.y - y) <= SAME_HEIGHT_PX);
    // When lines share the width, the shares stay while one grows under the pointer: else it would slip away.
    const shared = sharing.length > 1;
    const widest = Math.max(...(shared ? sharing : [{ line }]).map((one) => labelWidth(one.line.label)));
    const atEnd = short || (shared && plot.labels === "compact");
    const width = atEnd ? Math.min(plotW, Math.max(SHORT_LINE_PX, widest + EDGE)) : plotW;
    const share = width / Math.max(1, sharing.length);
    const from = plotW - width + share * (line.drag ? sharing.findIndex((other) => other.line === line) : 0);
    // A level that waits for its confirmation has a line already, and needs no handle.
    const missing = line.add?.filter(({ id }) => !given.has(id)) ?? [];
    return { line, y, from, to: from + share, buttons: buttonsOf(line, missing, plot) };
  });
}

export function rowCrowds(
  crowds: readonly Crowd[],
  rows: readonly LineRow[],
  { plotW, labels, labelWidth }: RowPlot,
): RowCrowd[] {
  const rowOf = new Map(rows.map((row) => [row.line.id, row]));
  return crowds.map(({ line: all, members }) => {
    const run = members.flatMap(({ id }) => rowOf.get(id) ?? []);
    const widest = Math.max(...[all, ...members].map(({ label }) => labelWidth(label)));
    const end = labels === "left" ? plotW - EDGE : plotW - widest - 2 * EDGE;
    return {
      id: run[0].line.id,
      rows: run,
      x: Math.max(BADGE_LEFT, labels === "right" ? 0 : end - BUTTONS_W - 40),
      y: (run[0].y + run[run.length - 1].y) / 2,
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
