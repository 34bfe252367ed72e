import { type ChartDrawing, type DrawingKind, type DrawingPoint } from "../../shared/drawings.ts";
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
export declare function isDrawingKind(kind: string): kind is DrawingKind;
export declare function fitsKind(kind: DrawingKind, points: unknown[]): boolean;
/** Callers steer by the messages, AI callers too. */
export declare function checkDrawing(input: DrawingShape): CheckedShape;
