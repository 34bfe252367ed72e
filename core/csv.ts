type Cell = string | number | null | undefined;

/**
 * A spreadsheet runs a text that begins like a formula, and notes and comments are written by others; an apostrophe
 * keeps it a text. Where the list separator is a semicolon, as in Indonesia, it also takes the text after one, or after a
 * line break, for a cell: there quotes count only at the beginning of a cell. Numbers stay numbers, the negative ones too.
 */
export function csvCell(value: Cell): string {
  if (typeof value !== "string") return String(value ?? "");
  const text = value.replace(/(?<=^|[;\r\n]"*)(?=[=+\-@\t\r])/g, "'");
  return /[",;\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function csvOf<Column extends string>(
  columns: readonly Column[],
  rows: readonly Partial<Record<NoInfer<Column>, Cell>>[],
): string {
  const lines = [columns, ...rows.map((row) => columns.map((column) => row[column]))];
  return lines.map((cells) => `${cells.map(csvCell).join(",")}\n`).join("");
}
