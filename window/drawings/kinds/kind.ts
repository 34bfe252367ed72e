import type { ChartDrawing, DrawingPoint } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { Keys } from "../../base/widgets/keys.ts";
import type { Picture, Spot } from "./parts/picture.ts";

/** What a picture is made from. */
export interface View extends Pick<ChartDrawing, "points" | "text" | "width" | "set"> {
  /** Where the points lie. */
  at: Spot[];
  geo: ChartGeometry;
  /** Fibonacci levels have colours of their own, and bands between them. */
  fibColors: boolean;
}

/** All that the window knows of one kind of drawing. */
export interface Kind {
  name(): string;
  /** How it is drawn, for the user who has just taken it in hand. */
  hint(): string;
  /** A line on a grid of 24 units. */
  icon: string;
  keys?: Keys;
  /**
   * How far it shows beyond its points: at any price, on to the right, or anywhere. Without this it stays near them.
   * What can't reach the plot is never built.
   */
  reach?: "column" | "rightward" | "anywhere";
  /** It runs from bar to bar, so it is only right where all bars from its first point on are there. */
  spans?: true;
  /** Null when nothing of it is to be seen. */
  picture(view: View): Picture | null;
  /** With its own tool in hand, a press here takes this drawing instead of making another on top of it. */
  grabs?(at: Spot, press: Spot): boolean;
  /** All its points from one press. */
  placed?(point: DrawingPoint, geo: ChartGeometry): DrawingPoint[];
  /** After one grip has moved its point: what follows for the others. */
  reshaped?(points: DrawingPoint[], grip: number): DrawingPoint[];
  /** Where an AI's star stands, if not at its first point. */
  anchor?(at: Spot, geo: ChartGeometry): Spot;
}
