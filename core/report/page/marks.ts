import { ct } from "../../text/ct.ts";
import { type Tone, tone } from "./format.ts";
import { type Content, type Html, html, jsonBlock } from "./html.ts";
import { axisLabel, type ValueScale } from "./scale.ts";

/** What a pointer or the keyboard reads at one place of a chart: a title, then label, value and colour of each line. */
export type Tip = [title: string, ...rows: TipRow[]];
type TipRow = [label: string, value: string, key?: Tone | "plain"];

export const resultRow = (amount: number, shown: string): TipRow => [
  ct(amount >= 0 ? "untung" : "rugi"),
  shown,
  tone(amount),
];

/** In percent of the plot, from its top left corner. */
export interface Point {
  x: number;
  y: number;
}

const at = ({ x, y }: Point): string => `left:${x}%;top:${y}%`;

/** The host of a chart. Its readings stand in the order of its hit areas, or of the points that its slider passes. */
export const chart = (look: string, label: string, marks: Content, readings: readonly unknown[]): Html =>
  html`<div class="chart ${look}" role="group" aria-label="${label}"><div class="plot">${marks}</div>${jsonBlock(readings)}</div>`;

/** One stop of the Tab key for a whole chart; the arrows go from one area to the next. */
export const hit = (look: string, index: number, aria: string, inner: Content, style?: string): Html =>
  html`<div class="hit ${look}" role="img" tabindex="${index === 0 ? 0 : -1}" aria-label="${aria}"${style && html` style="${style}"`}>${inner}</div>`;

/** What only the eye needs: a screen reader gets the figures from the hit areas. */
export const decoration = (...inner: Content[]): Html => html`<div aria-hidden="true">${inner}</div>`;

export const gridLine = (y: number, label: string, look = ""): Html =>
  html`<div class="tick ${look}" style="top:${y}%"><span>${label}</span></div>`;

export function valueAxis({ ticks, y }: ValueScale): Html[] {
  const max = Math.max(...ticks.map(Math.abs));
  return ticks.map((tick) => gridLine(y(tick), axisLabel(tick, max, ticks[1] - ticks[0]), tick === 0 ? "zero" : ""));
}

export interface XLabel {
  x: number;
  text: string;
}

/** The widths in pixels that a plot has at least: on a desk or on paper, and on a phone. */
const [WIDE, NARROW] = [560, 250];

/** The first and the last, and those between that have room. */
function fitting(labels: readonly XLabel[], width: number): XLabel[] {
  const longest = labels.reduce((most, { text }) => Math.max(most, text.length), 0);
  const room = ((longest * 7 + (longest > 2 ? 22 : 3)) / width) * 100;
  const last = labels[labels.length - 1];
  const kept: XLabel[] = [];
  for (const label of labels) {
    const before = kept.at(-1);
    const free = !before || (label.x - before.x >= room && last.x - label.x >= room && label.text !== before.text);
    if (free || label === last) kept.push(label);
  }
  return kept;
}

export function xLabels(labels: readonly XLabel[]): Html[] {
  const wide = fitting(labels, WIDE);
  const narrow = fitting(wide, NARROW);
  return wide.map(
    (label) =>
      html`<span class="x${!narrow.includes(label) && " spare"}" style="left:${label.x}%">${label.text}</span>`,
  );
}

export const dot = (point: Point, look: string): Html => html`<i class="dot ${look}" style="${at(point)}"></i>`;

/** A name over its value, beside the place that they speak of. */
export const callout = (point: Point, look: string, name: Content, value: string): Html =>
  html`<div class="callout ${look}" style="${at(point)}"><b class="ref">${name}</b> <span class="val">${value}</span></div>`;

/** For a label that a narrow chart has no room for. */
export const orShort = (long: string, short: string): Html =>
  html`<span class="spare">${long}</span><span class="short">${short}</span>`;

export const legend = (...keys: ([look: string, text: string] | false)[]): Html =>
  html`<p class="legend">${keys.map((key) => key && html`<span><i class="${key[0]}"></i>${key[1]}</span>`)}</p>`;

/** Names the colours that the chart has. */
export function resultLegend(values: readonly number[]): Html {
  const [gains, losses] = [values.some((value) => value > 0), values.some((value) => value < 0)];
  return legend(gains && ["gain", ct("Untung")], losses && ["loss", ct("Rugi")]);
}
