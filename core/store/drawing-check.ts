import {
  type ChartDrawing,
  DRAWING_COLORS,
  DRAWING_MAX_WIDTH,
  DRAWING_STYLES,
  type DrawingKind,
  type DrawingPoint,
  isFreehandKind,
  MAX_DRAWING_TEXT,
  MAX_PATH_POINTS,
  POINTS,
} from "../../shared/drawings.ts";
import { unfit } from "../../shared/refusals/refusals.ts";

const MAX_TFS = 30;
const MAX_Z = 1_000_000;

/** What a caller says about a drawing, before it is checked. */
export interface DrawingShape {
  kind: string;
  points: DrawingPoint[];
  text?: string | null;
  color?: number;
  width?: number;
  style?: number;
  locked?: boolean;
  hidden?: boolean;
  tfs?: string[] | null;
  z?: number;
}

export type CheckedShape = Pick<
  ChartDrawing,
  "kind" | "points" | "text" | "color" | "width" | "style" | "locked" | "hidden" | "tfs" | "z"
>;

export function isDrawingKind(kind: string): kind is DrawingKind {
  return Object.hasOwn(POINTS, kind);
}

export function fitsKind(kind: DrawingKind, points: unknown[]): boolean {
  return isFreehandKind(kind)
    ? points.length >= POINTS[kind] && points.length <= MAX_PATH_POINTS
    : points.length === POINTS[kind];
}

/** Throws a message that tells the caller, often an AI, how to mend the input. */
export function checkDrawing(input: DrawingShape): CheckedShape {
  const { kind } = input;
  if (!isDrawingKind(kind)) throw unfit(`unknown drawing kind "${kind}"`);
  const points = checkPoints(kind, input.points);
  const text = input.text?.trim().slice(0, MAX_DRAWING_TEXT) || null;
  if (!text && kind === "note") throw unfit("a note needs its text");
  if (!text && kind === "icon") throw unfit("an icon needs its symbol as text");
  return {
    kind,
    points,
    text,
    color: whole(input.color ?? 0, 0, DRAWING_COLORS - 1, "color must be 0..9"),
    width: whole(input.width ?? 2, 1, DRAWING_MAX_WIDTH, "width must be 1..4"),
    style: whole(input.style ?? 0, 0, DRAWING_STYLES - 1, "style must be 0..2"),
    tfs: checkTimeframes(input.tfs),
    z: whole(input.z ?? 0, -MAX_Z, MAX_Z, "z must be a whole number"),
    locked: Boolean(input.locked),
    hidden: Boolean(input.hidden),
  };
}

function checkPoints(kind: DrawingKind, points: DrawingPoint[]): DrawingPoint[] {
  if (!Array.isArray(points) || !fitsKind(kind, points)) {
    const count = isFreehandKind(kind) ? `2 to ${MAX_PATH_POINTS}` : POINTS[kind];
    throw unfit(`a ${kind} drawing takes ${count} point(s)`);
  }
  return points.map(({ t, p }) => {
    if (!(Number.isFinite(t) && t >= 0 && Number.isFinite(p) && p > 0))
      throw unfit("drawing points need a time (unix seconds) and a price above 0");
    return { t: Math.round(t), p };
  });
}

function checkTimeframes(tfs: string[] | null | undefined): string[] | null {
  if (!tfs?.length) return null;
  const names = [...new Set(tfs)];
  if (names.length > MAX_TFS || !names.every((name) => /^[A-Z]{1,2}\d{1,2}$/.test(name)))
    throw unfit("tfs must be timeframe names such as H1 or M15");
  return names;
}

function whole(value: number, from: number, to: number, problem: string): number {
  if (!Number.isInteger(value) || value < from || value > to) throw unfit(problem);
  return value;
}
