import { atOnce, type Steps } from "../../analysis/steps.ts";
import { ct } from "../../text/ct.ts";
import { signed, type Tone, tone } from "./format.ts";
import { type Content, type Html, html, idOf } from "./html.ts";

export const section = (id: string, title: Content, note: Content, ...inner: Content[]): Html =>
  html`<section class="sec" aria-labelledby="h-${id}">
<div class="rail"><h2 id="h-${id}">${title}</h2><p id="n-${id}">${note}</p></div>
<div class="body">${inner}</div>
</section>`;

export const empty = (text: string): Html => html`<p class="empty">${text}</p>`;

export const subHeading = (text: string): Html => html`<h3 class="sub-h">${text}</h3>`;

/** A signed amount in the colour of its sign; nothing won or lost has none. */
export const result = (amount: number | null): Content =>
  amount ? html`<span class="${tone(amount)}">${signed(amount)}</span>` : signed(amount);

/** The word carries the meaning; its dot only helps the eye down a column. */
export const status = (word: string, look?: Tone): Html => html`<i class="status ${look}"></i>${word}`;

export interface KeyFigure {
  label: string;
  value: Content;
  /** Small, behind the value. */
  unit?: string | false;
  /** Under the value. */
  line?: string | false;
}

export function figs(entries: readonly (KeyFigure | false | undefined)[], id?: string): Html {
  const entry = ({ label, value, unit, line }: KeyFigure) =>
    html`<div><dt>${label}</dt><dd>${value}${unit && html` <small>${unit}</small>`}</dd>${line && html`<dd class="conv">${line}</dd>`}</div>`;
  return html`<dl class="figs"${idOf(id)}>${entries.map((each) => each && entry(each))}</dl>`;
}

export interface Column<Row> {
  head: string;
  cell(row: Row): Content;
  /** Figures stand to the right, words to the left; prose also wraps. */
  kind?: "word" | "prose";
}

export type Columns<Row> = readonly (Column<Row> | false)[];

export const table = <Row>(rows: readonly Row[], columns: Columns<Row>, id?: string): Html =>
  atOnce(tableSteps(rows, columns, id));

export function* tableSteps<Row>(rows: readonly Row[], columns: Columns<Row>, id?: string): Steps<Html> {
  const shown = columns
    .filter((column) => column !== false)
    .map((column) => ({ ...column, look: column.kind && html` class="${column.kind}"` }));
  const lines: Html[] = [];
  for (const row of rows) {
    lines.push(html`<tr>${shown.map(({ cell, look }) => html`<td${look}>${cell(row)}</td>`)}</tr>`);
    yield;
  }
  return html`<div class="scroll"><table${idOf(id)}>
<thead><tr>${shown.map(({ head, look }) => html`<th scope="col"${look}>${head}</th>`)}</tr></thead>
<tbody>${lines}</tbody>
</table></div>`;
}

export const tableOr = <Row>(emptyText: string, rows: readonly Row[], columns: Columns<Row>, id?: string): Html =>
  rows.length > 0 ? table(rows, columns, id) : empty(emptyText);

/** Opened on a press, and left out on paper. */
export const folded = (summary: string, inner: Content): Html =>
  html`<details><summary>${summary}</summary>${inner}</details>`;

export function notes(items: readonly { text: string; about: string }[], emptyText: string, id: string): Html {
  if (items.length === 0) return empty(emptyText);
  return html`<ul class="notes" id="${id}">${items.map(({ text, about }) => html`<li>${text}<small>${about}</small></li>`)}</ul>`;
}

/** Under a list that holds only so many. */
export const notShown = (count: number): Content =>
  count > 0 && empty(ct("{n} lainnya tidak ditampilkan.", { n: count }));

/** Something the reader chooses. The page holds every view of it, and shows the chosen one. */
export interface Choice<Value extends string> {
  name: string;
  values: readonly Value[];
  first: Value;
}

export const views = <Value extends string>(
  { name, values, first }: Choice<Value>,
  view: (value: Value) => Content,
): Html[] =>
  values.map(
    (value) =>
      html`<report-view data-of="${name}" data-value="${value}"${value !== first && html` hidden`}>${view(value)}</report-view>`,
  );

export function chooser<Value extends string>(
  { name, values, first }: Choice<Value>,
  look: "tabs" | "zones",
  label: string,
  nameOf: (value: Value) => string,
): Html {
  const button = (value: Value) =>
    html`<button type="button" name="${name}" value="${value}" aria-pressed="${String(value === first)}">${nameOf(value)}</button>`;
  return html`<span class="${look}" id="${look}" role="group" aria-label="${label}">${values.map(button)}</span>`;
}
