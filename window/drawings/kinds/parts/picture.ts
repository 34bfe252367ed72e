/** Pixels from the chart's top left corner. */
export interface Spot {
  x: number;
  y: number;
}

/** The layer has a pen for each. */
export type PathLook =
  | "line"
  | "tip"
  | "guide"
  | "hairline"
  | "highlight"
  | "area"
  | "band"
  | "level-band"
  | "outcome"
  | "entry"
  | "dot"
  | "plate"
  | "ring";

export interface Path {
  look: PathLook;
  d: string;
  /** A CSS colour, if not the drawing's. */
  color?: string;
}

export interface Label extends Spot {
  text: string;
  anchor?: "middle" | "end";
  /** Labels are the drawing's colour with a halo, but for these. */
  look?: "ink" | "plain" | "tag" | "glyph";
  color?: string;
  /** It gives way to other labels of sets: down from those at the right edge, or up from those over boxes. */
  stack?: "right" | "box";
}

/** What is to be drawn of one drawing, with nothing left to decide. */
export interface Picture {
  paths: Path[];
  labels?: Label[];
  /** Each moves the point of its index. */
  grips?: Spot[];
  /** The price of a horizontal line: a tag on the axis, or a pointer at the edge that it lies beyond. */
  level?: { y: number; price: string; beyond?: "above" | "below" };
}
