import { isRecord } from "../../shared/is-record.ts";
import { theCall } from "../call/call.ts";

/** Whether a model reads the answer itself. What an AI's click sets off is read by the window. */
export function readByAi(): boolean {
  const { by } = theCall();
  return by.kind === "seat" || (by.kind === "ai" && !by.click);
}

function tableOf(records: readonly Record<string, unknown>[]) {
  const columns = [...new Set(records.flatMap(Object.keys))];
  return { columns, rows: records.map((record) => columns.map((name) => record[name] ?? null)) };
}

/**
 * Tells these lists of an answer as tables: the names of their fields once, then a row of values for each record. Short
 * lists as well, since a client's script counts on one form.
 */
export const asTables = (...lists: string[]) =>
  function told(value: unknown): unknown {
    if (Array.isArray(value)) return value.map(told);
    if (!isRecord(value)) return value;
    const parts = Object.entries(value).map(([name, part]) => {
      const isTable = lists.includes(name) && Array.isArray(part) && part.every(isRecord);
      return [name, isTable ? tableOf(part) : told(part)];
    });
    return Object.fromEntries(parts);
  };
