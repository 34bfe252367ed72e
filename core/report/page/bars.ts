/*
 * Turns lists of labelled values into bar charts, upright in `vbars` and lying in `hbars`, with
 * bars growing from a common zero and coloured by sign. A list too long for separate columns goes
 * from `vbars` to `needles`, which draws strokes and leaves the reading to the slider of
 * `lineChart`. In the other two, each item yields one hit area and one tip at the same index, so
 * neither list may be filtered or sorted alone.
 */
import { ct } from "../../text/ct.ts";
import { empty } from "./blocks.ts";
import { signed, type Tone, tone } from "./format.ts";
import { type Content, html } from "./html.ts";
import { lineChart } from "./lines.ts";
import { chart, decoration, hit, type Tip, valueAxis, xLabels } from "./marks.ts";
import { extent, linear, percent, valueScale } from "./scale.ts";

export interface Bar {
  label: string;
  value: number;
  tip: Tip;
  /** What a screen reader says. */
  aria: string;
}

/** Up to so many columns each has its figure written on it; of more, the highest and the lowest have. */
const ALL_FIGURES = 8;
/** More of them are too thin to point at. */
const MOST_COLUMNS = 300;

export function vbars(items: readonly Bar[], label: string): Content {
  if (items.length === 0) return undefined;
  if (items.length > MOST_COLUMNS) return needles(items, label);
  const values = items.map(({ value }) => value);
  const scale = valueScale(values);
  // `indexOf` names only the first of equal values; a bound that isn't among the values gives -1
  // and so marks no column.
  const extremes = extent(values, 0).map((value) => values.indexOf(value));
  const band = 100 / items.length;
  const column = ({ value, aria }: Bar, i: number) => {
    // A bar hangs from zero: for -5 the top is the zero line and the bottom is the place of -5.
    const [top, bottom] = [scale.y(Math.max(0, value)), scale.y(Math.min(0, value))];
    const named = extremes.includes(i) || items.length <= ALL_FIGURES;
    const figure = named && html`<b${!extremes.includes(i) && html` class="spare"`}>${signed(value)}</b>`;
    const bar = html`<i class="bar ${tone(value)}" style="top:${top}%;height:${percent(bottom - top)}%">${figure}</i>`;
    // A value of 0 draws no bar but keeps its hit area, so the indexes still match the tips.
    return hit("col", i, aria, value !== 0 && bar);
  };
  // Labels stand under the middle of their column: with four items, at 12.5, 37.5, 62.5 and 87.5.
  const labels = items.map(({ label }, i) => ({ x: percent(band * (i + 0.5)), text: label }));
  return chart(
    "columns",
    label,
    [decoration(valueAxis(scale), xLabels(labels)), items.map(column)],
    items.map(({ tip }) => tip),
  );
}

/** A stroke for each, read as a line is. */
function needles(items: readonly Bar[], label: string): Content {
  const scale = valueScale(items.map(({ value }) => value));
  // First and last item stand on the edges of the plot; the division into steps holds because only
  // long lists get here.
  const x = linear(0, items.length - 1);
  const points = items.map(({ value, tip }, i) => ({ x: x(i), y: scale.y(value), tip, look: tone(value) }));
  const strokes = (look: Tone) => {
    // All strokes of one colour share a single path, each moving to the zero line and then running
    // straight to its value.
    const steps = points.filter((point) => point.look === look).map(({ x, y }) => `M${x} ${scale.y(0)}V${y}`);
    return html`<path class="${look}" d="${steps.join("")}"/>`;
  };
  return lineChart({
    label,
    hint: ct("Geser atau pakai panah kiri dan kanan untuk membaca nilai"),
    scale,
    labels: items.map(({ label }, i) => ({ x: x(i), text: label })),
    shapes: [strokes("gain"), strokes("loss")],
    marks: [],
    readings: points,
  });
}

/** Lists that stand side by side are drawn to one scale: `range` holds the values of them all. */
export function hbars(
  items: readonly Bar[],
  label: string,
  emptyText = ct("Tidak ada data."),
  range = items.map(({ value }) => value),
): Content {
  if (items.length === 0) return empty(emptyText);
  const [lo, hi] = extent(range, 0);
  // If every value is 0 both bounds coincide, so 1 stands in as the upper one to keep the scale
  // from having no width.
  const x = linear(lo, lo === hi ? 1 : hi);
  // Space in characters for a figure written after the longest bar: "+1.250,00" has 9, so 10 are
  // kept free.
  const room = Math.max(signed(lo).length, signed(hi).length) + 1;
  const row = ({ label, value, aria }: Bar, i: number) => {
    const [left, right] = [x(Math.min(0, value)), x(Math.max(0, value))];
    const bar = html`<i class="bar ${tone(value)}" style="left:${left}%;width:${percent(right - left)}%"></i>`;
    const figure = html`<span class="hb-v" style="left:${right}%">${signed(value)}</span>`;
    return hit("hb", i, aria, [
      html`<span class="hb-l" title="${label}">${label}</span>`,
      html`<span class="hb-t" style="margin-right:${room}ch">${bar}<i class="origin" style="left:${x(0)}%"></i>${figure}</span>`,
    ]);
  };
  return chart(
    "rows",
    label,
    items.map(row),
    items.map(({ tip }) => tip),
  );
}
