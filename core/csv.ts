type Cell = string | number | null | undefined;

/**
 * An apostrophe keeps text from running as a formula in a spreadsheet: notes and comments may be written by others.
 * Where the list separator is a semicolon, as in Indonesia, text after a semicolon or a line break becomes a cell of
 * its own: there quotes count only at the beginning of a cell. Other programs also part cells at tabs. Numbers stay
 * numbers, the negative ones too.
 */
export function csvCell(value: Cell): string {
  if (typeof value !== "string") return String(value ?? "");
  const text = value.replace(/(?<=^|[;\t\r\n]"*)(?=[=+\-@\t\r])/g, "'");
  return /[",;\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

export function csvOf<Column extends string>(
  columns: readonly Column[],
  rows: readonly Partial<Record<NoInfer<Column>, Cell>>[],
): string {
  const lines = [columns, ...rows.map((row) => columns.map((column) => row[column]))];
  return lines.map((cells) => `${cells.map(csvCell).join(",")}\n`).join("");
}
