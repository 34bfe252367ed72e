type Cell = string | number | null | undefined;

/**
 * A spreadsheet runs a text that begins like a formula, and notes and comments are written by others; an apostrophe
 * keeps it a text. Numbers stay numbers, the negative ones too.
 */
export function csvCell(value: Cell): string {
  if (typeof value !== "string") return String(value ?? "");
  const text = /^[=+\-@\t\r]/.test(value) ? `'${value}` : value;
  // Where the list separator is a semicolon, as in Indonesia, a bare one would begin a new cell.
  return /[",;\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function csvOf<Column extends string>(
  columns: readonly Column[],
  rows: readonly Partial<Record<NoInfer<Column>, Cell>>[],
): string {
  const lines = [columns, ...rows.map((row) => columns.map((column) => row[column]))];
  return lines.map((cells) => `${cells.map(csvCell).join(",")}\n`).join("");
}
