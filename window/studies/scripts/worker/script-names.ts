/*
 * Builds, for one run of a script, the names that the script can use and the record that its
 * drawing calls fill. The series calls check that they got an array and pass it on; the drawing
 * calls first bring what they are given down to finite numbers, short texts and colours from 0 to
 * 4. They all write to the same `out`, which is therefore complete only once the script has ended.
 * A missing array throws with a text from the request, while a bad number leads to a default or to
 * no mark.
 */
import { SCRIPT_LIMITS as MOST, type ScriptOutput, type ScriptRunRequest } from "../protocol.ts";
import { atr, ema, highest, isFigure, lowest, rsi, sma, stdev, within } from "./series.ts";

type Options = { color?: unknown; width?: unknown; style?: unknown } | null;

const textOf = (value: unknown, most: number = MOST.text) => String(value ?? "").slice(0, most);
/**
 * Rounds before it clamps: 2.4 becomes 2 and 7 becomes 4. What is no number gives `otherwise`, so
 * that `bg` can keep null for a bar without colour.
 */
const colorOf = <Else>(value: unknown, otherwise: Else) =>
  isFigure(value) ? within(0, 4, Math.round(value)) : otherwise;
/**
 * The way back through Number drops trailing zeros: 1.5 shows as "1.5", not "1.50000".
 */
const cellOf = (value: unknown) => textOf(isFigure(value) ? Number(value.toFixed(5)) : value, MOST.cell);

/** Past the limit the oldest goes: what a script marks on the latest candles is what its user trades by. */
function keepNewest<Mark>(marks: Mark[], mark: Mark, most: number, placeOf: (mark: Mark) => number): void {
  marks.push(mark);
  if (marks.length <= most) return;
  // One mark comes in per call, so taking one out is enough. Of marks at the same place the one
  // added first goes, and a new mark that lies before all the others is itself taken out.
  let oldest = 0;
  for (let i = 1; i < marks.length; i++) if (placeOf(marks[i]) < placeOf(marks[oldest])) oldest = i;
  marks.splice(oldest, 1);
}

/** All that a script is given, by the names that it knows, and the record into which it draws. */
export function scriptNames({ open, high, low, close, volume, time, inputs, texts }: Omit<ScriptRunRequest, "code">) {
  const bars = close.length;
  const out: ScriptOutput = {
    pane: false,
    inputs: [],
    plots: [],
    levels: [],
    bg: null,
    labels: [],
    boxes: [],
    table: null,
  };

  function arrayOf(given: unknown, refusal: string): unknown[] {
    if (!Array.isArray(given)) throw new Error(refusal);
    return given;
  }
  // The replacement is a function because a text would have its "$" patterns expanded, and `what`
  // can hold a name chosen by the script.
  const needsValues = (what: string) => texts.values.replace("{what}", () => what);
  // Typed arrays fail `Array.isArray`, so their values are copied into a plain array first.
  const checked = (name: string, series: typeof sma) => (values: unknown, n: unknown) =>
    series(arrayOf(ArrayBuffer.isView(values) ? Object.values(values) : values, needsValues(name)), n);

  // The keys become the parameter names of the script's function and the values its arguments, so
  // each key must be a valid identifier.
  const names = {
    ...{ open, high, low, close, volume, time, bars },
    input(name: unknown, given: unknown): number {
      const [label, def] = [textOf(name), isFigure(given) ? given : 0];
      // The first call with a label sets the default that is listed. A later call, or one past the
      // limit, still gets a number: the user's, else the default of that very call.
      const listed = out.inputs.some((input) => input.label === label);
      if (!listed && out.inputs.length < MOST.inputs) out.inputs.push({ label, def });
      return isFigure(inputs[label]) ? inputs[label] : def;
    },
    sma: checked("sma", sma),
    ema: checked("ema", ema),
    rsi: checked("rsi", rsi),
    atr: (n: unknown) => atr({ high, low, close }, n),
    stdev: checked("stdev", stdev),
    highest: checked("highest", highest),
    lowest: checked("lowest", lowest),
    pane(flag?: unknown): void {
      out.pane = flag !== false;
    },
    plot(name: unknown, given: unknown, options?: Options): void {
      const index = out.plots.length;
      // Too many plots stop the script, unlike levels and inputs, which are dropped silently past
      // their limit.
      if (index >= MOST.plots) throw new Error(texts.plots);
      const values = arrayOf(given, needsValues(`plot("${textOf(name)}")`));
      const { color, width, style } = options ?? {};
      // The values are cut or filled with null to one per bar. Without a colour of their own the
      // plots take 0 to 4 in turn, by their place.
      out.plots.push({
        label: textOf(name) || `Plot ${index + 1}`,
        kind: style === "hist" || style === "dots" ? style : "line",
        color: colorOf(color, index % 5),
        width: isFigure(width) ? within(1, 4, width) : 1.5,
        values: Array.from({ length: bars }, (_, i) => values[i]).map((value) => (isFigure(value) ? value : null)),
      });
    },
    level(value: unknown): void {
      if (isFigure(value) && out.levels.length < MOST.levels) out.levels.push(value);
    },
    bg(given: unknown): void {
      const colors = arrayOf(given, texts.bg);
      // Each call replaces the whole background, so the last one counts.
      out.bg = Array.from({ length: bars }, (_, i) => colorOf(colors[i], null));
    },
    label(i: unknown, v: unknown, text: unknown, options?: Options): void {
      if (!isFigure(i) || !isFigure(v)) return;
      const label = { i: Math.round(i), v, text: textOf(text), color: colorOf(options?.color, 0) };
      keepNewest(out.labels, label, MOST.labels, (one) => one.i);
    },
    box(i1: unknown, v1: unknown, i2: unknown, v2: unknown, options?: Options): void {
      if (!isFigure(i1) || !isFigure(v1) || !isFigure(i2) || !isFigure(v2)) return;
      const box = { i1: Math.round(i1), v1, i2: Math.round(i2), v2, color: colorOf(options?.color, 0) };
      // The ends may come in either order; a box is as new as its later end.
      keepNewest(out.boxes, box, MOST.boxes, (one) => Math.max(one.i1, one.i2));
    },
    table(given: unknown): void {
      // `Array.from` also visits the holes of a sparse row, which become empty cells. A row that
      // is no array becomes a single cell.
      const cells = (row: unknown) => Array.from(Array.isArray(row) ? row.slice(0, MOST.columns) : [row], cellOf);
      out.table = Array.from(arrayOf(given, texts.table).slice(0, MOST.rows), cells);
    },
  };
  return { names, out };
}
