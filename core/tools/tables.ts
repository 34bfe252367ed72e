import { isRecord } from "../../shared/is-record.ts";
import { theCall } from "../call/call.ts";

/** With fewer rows, a table is no shorter than records that repeat their field names. */
const FEWEST_ROWS = 4;

/** Whether a model reads the answer itself. What an AI's click sets off is read by the window. */
export function readByAi(): boolean {
  const { by } = theCall();
  return by.kind === "seat" || (by.kind === "ai" && !by.click);
}

/** Tells a list of like records as a table: the names of their fields once, then a row of values for each. */
export function asTables(value: unknown): unknown {
  if (Array.isArray(value)) {
    if (value.length < FEWEST_ROWS || !value.every(isRecord)) return value;
    const columns = [...new Set(value.flatMap(Object.keys))];
    return { columns, rows: value.map((record) => columns.map((name) => record[name] ?? null)) };
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, asTables(part)]));
}
