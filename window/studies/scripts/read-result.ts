import { z } from "zod";
import { SCRIPT_LIMITS as MOST, type ScriptRunResult, type Values } from "./protocol.ts";

const color = z.int().min(0).max(4);
const text = z.string().max(MOST.text);
const figure = z.number();

/** Checked without a schema: one for each of 600,000 values would hold the window up. */
function valuesOf(bars: number, passes: (value: number) => boolean) {
  return z.custom<Values>((list) => {
    if (!Array.isArray(list) || list.length !== bars) return false;
    for (const value of list) if (value !== null && !(Number.isFinite(value) && passes(value))) return false;
    return true;
  });
}

/** Checks every limit again, since a script can bend the worker's code to its will. None if the result breaks one. */
export function readResult(message: unknown, bars: number): ScriptRunResult | undefined {
  const kind = z.enum(["line", "hist", "dots"]);
  const plot = z.object({ label: text, kind, color, width: figure.min(1).max(4), values: valuesOf(bars, () => true) });
  const out = z.object({
    pane: z.boolean(),
    inputs: z.array(z.object({ label: text, def: figure })).max(MOST.inputs),
    plots: z.array(plot).max(MOST.plots),
    levels: z.array(figure).max(MOST.levels),
    bg: valuesOf(bars, (value) => Number.isInteger(value) && value >= 0 && value <= 4).nullable(),
    labels: z.array(z.object({ i: figure, v: figure, text, color })).max(MOST.labels),
    boxes: z.array(z.object({ i1: figure, v1: figure, i2: figure, v2: figure, color })).max(MOST.boxes),
    table: z
      .array(z.array(z.string().max(MOST.cell)).max(MOST.columns))
      .max(MOST.rows)
      .nullable(),
  });
  const good = z.object({ ok: z.literal(true), out });
  const line = z.int().positive().optional().catch(undefined);
  const failed = z.object({ ok: z.literal(false), error: z.string().max(MOST.error), line });
  return z.union([good, failed]).safeParse(message).data;
}
