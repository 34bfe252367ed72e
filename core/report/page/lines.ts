/*
 * Builds line charts from points given in percent of the plot. A caller draws its shapes with
 * `line` and `area` and names them with `endLabels`, then `lineChart` sets them over the axes and
 * adds a slider. Shapes and readings must come from the same scales, or the slider would point
 * beside the line.
 */
import { type Content, type Html, html } from "./html.ts";
import { callout, chart, decoration, type Point, type Tip, valueAxis, type XLabel, xLabels } from "./marks.ts";
import { spread, type ValueScale } from "./scale.ts";

const path = (points: readonly Point[]): string => points.map(({ x, y }) => `${x},${y}`).join(" ");

export const line = (points: readonly Point[], look: string): Html =>
  html`<polyline class="${look}" points="${path(points)}"/>`;

/** Between two lines that both run from left to right. */
export const area = (upper: readonly Point[], lower: readonly Point[], look: string): Html =>
  html`<polygon class="${look}" points="${path([...upper, ...lower.toReversed()])}"/>`;

export interface EndLabel {
  point: Point;
  name: Content;
  value: string;
}

/** Lines are named where they end, in the margin. */
export function endLabels(...ends: EndLabel[]): Html[] {
  // Sorts a copy, so the caller's order stays as it was; `places` follows the sorted order and has
  // to be read with it.
  const sorted = ends.toSorted((a, b) => a.point.y - b.point.y);
  const places = spread(
    sorted.map(({ point }) => point.y),
    15,
    96,
  );
  return sorted.map(({ point, name, value }, i) => callout({ x: point.x, y: places[i] }, "end", name, value));
}

interface LineChart {
  label: string;
  /** Tells how the values are read by keys. */
  hint: string;
  scale: ValueScale;
  labels: readonly XLabel[];
  /** Of `line` and `area`. */
  shapes: Content;
  /** Dots and labels over them. */
  marks: Content;
  /**
   * In the order in which the slider passes them; at least one is needed, as the slider runs from
   * 0 to the last index and starts there.
   */
  readings: readonly (Point & { tip: Tip })[];
}

export function lineChart({ label, hint, scale, labels, shapes, marks, readings }: LineChart): Html {
  const last = readings.length - 1;
  // Readings are cut down to x, y and tip, so extra fields such as the `look` that `needles` adds
  // stay out of the page's JSON.
  return chart(
    "lines",
    label,
    [
      decoration(
        valueAxis(scale),
        xLabels(labels),
        html`<svg viewBox="0 0 100 100" preserveAspectRatio="none">${shapes}</svg>`,
      ),
      marks,
      html`<div class="scan" role="slider" tabindex="0" aria-label="${hint}" aria-valuemin="0" aria-valuemax="${last}" aria-valuenow="${last}"><i class="hair"></i><i class="dot gain"></i></div>`,
    ],
    readings.map(({ x, y, tip }) => [x, y, tip]),
  );
}
