/*
 * Collects shapes as SVG path data and merges those painted alike, so that a picture needs few
 * elements. Callers make a Paint with wash for fills or pen for strokes and pass it with points to
 * a Sketch, whose drawing methods write the commands and leave the merging to `#add`. Shapes that
 * must lie above earlier ones need a call of nextLayer first.
 */
import type { StudyTone } from "../../../core/studies/records.ts";

export const WIDTH = 268;
export const HEIGHT = 156;

/** How a shape is painted, in the words of SVG. */
interface Paint {
  fill?: string;
  fillOpacity?: number;
  stroke?: string;
  strokeOpacity?: number;
  strokeWidth?: number;
  strokeDasharray?: string;
}

export type Point = readonly [x: number, y: number];

/**
 * Tone 2 gives `var(--draw-2)` and "up" gives `var(--up)`.
 */
export const toneColour = (tone: StudyTone): string =>
  typeof tone === "number" ? `var(--draw-${tone})` : `var(--${tone})`;
export const wash = (tone: StudyTone, fillOpacity: number): Paint => ({ fill: toneColour(tone), fillOpacity });
export const pen = (tone: StudyTone, strokeWidth: number, dash = 0): Paint => ({
  stroke: toneColour(tone),
  strokeWidth,
  strokeDasharray: [undefined, "4 3", "1 3"][dash],
});

const place = ([x, y]: Point) => `${x.toFixed(1)} ${y.toFixed(1)}`;

/** Shapes from back to front. Those of one layer that are painted alike become one path. */
export class Sketch {
  readonly paths: { paint: Paint; d: string }[] = [];
  #layer = new Map<string, { d: string }>();

  nextLayer(): void {
    // Only the lookup is emptied; `paths` stays. Without this a shape could join a path of an
    // earlier layer and end up beneath what was drawn in between.
    this.#layer = new Map();
  }

  /** Broken where a point is missing. */
  line(paint: Paint, points: readonly (Point | null)[]): void {
    this.#add(paint, points.map((point, i) => (point ? `${points[i - 1] ? "L" : "M"}${place(point)}` : "")).join(""));
  }

  shape(paint: Paint, corners: readonly Point[]): void {
    if (corners.length > 0) this.#add(paint, `M${corners.map(place).join("L")}Z`);
  }

  /** Between two corners, and at least `least` high. */
  box(paint: Paint, [x1, y1]: Point, [x2, y2]: Point, least = 0): void {
    // The corners may come in either vertical order. Missing height is added downwards: 50 to 50
    // with `least` 0.8 becomes 50 to 50.8.
    const top = Math.min(y1, y2);
    const bottom = Math.max(y1, y2, top + least);
    this.shape(paint, [
      [x1, top],
      [x2, top],
      [x2, bottom],
      [x1, bottom],
    ]);
  }

  dot(paint: Paint, [x, y]: Point, r: number): void {
    // Two half circles, because an arc that ends where it starts draws nothing.
    this.#add(paint, `M${place([x - r, y])}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`);
  }

  #add(paint: Paint, d: string): void {
    const key = JSON.stringify(paint);
    const known = this.#layer.get(key);
    if (known) known.d += d;
    else {
      // The same object goes into the list and the lookup, so text appended later shows up in
      // `paths`.
      const path = { paint, d };
      this.paths.push(path);
      this.#layer.set(key, path);
    }
  }
}
