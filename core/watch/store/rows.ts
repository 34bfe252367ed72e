import { errorText } from "../../../shared/error-text.ts";

/** The most characters of a summary, or of a sentence on what became of something. */
export const MAX_SENTENCE = 400;

export type Log = (...words: string[]) => void;

/** Reads rows of one kind. One that can't be read is left out, and logged once: it must not stop the others. */
export function rowReader<Row extends { id: number }, T>(kind: string, read: (row: Row) => T, log: Log) {
  const logged = new Set<number>();
  return (rows: Row[]): T[] =>
    rows.flatMap((row) => {
      try {
        return [read(row)];
      } catch (error) {
        if (!logged.has(row.id)) log(`${kind} ${row.id} can't be read and is left out:`, errorText(error));
        logged.add(row.id);
        return [];
      }
    });
}
