/** What becomes of keys and the wheel in a terminal. */

type Press = Pick<KeyboardEvent, "type" | "code" | "key" | "ctrlKey" | "shiftKey" | "altKey" | "metaKey">;

/** "window": the panel's own key, and pasting. A Mac copies and pastes with Cmd, so there Ctrl stays the program's. */
export function keyGoesTo(press: Press, mac: boolean, selected: boolean): "program" | "window" | "copy" {
  if (press.ctrlKey && press.code === "Backquote") return "window";
  if (mac || press.type !== "keydown" || !press.ctrlKey || press.altKey || press.metaKey) return "program";
  const key = press.key.toLowerCase();
  if (key === "v") return "window";
  return key === "c" && (press.shiftKey || selected) ? "copy" : "program";
}

/** Turns a wheel's fractions of a line into whole ones. */
export function lineCounter(): (lines: number) => number {
  let rest = 0;
  return (lines) => {
    rest = Math.sign(lines) === Math.sign(rest) ? rest + lines : lines;
    const whole = Math.trunc(rest);
    rest -= whole;
    return whole;
  };
}

const MOST_REPORTS = 30;

/** Tells a program that asked for the mouse (in the SGR form) of a turn over a cell, counted from 1. */
export const wheelReports = (lines: number, column: number, row: number): string =>
  `\x1b[<${lines < 0 ? 64 : 65};${column};${row}M`.repeat(Math.min(Math.abs(lines), MOST_REPORTS));

/** A text that an AI types must not press Enter or any other key: that is an act of its own. */
export const withoutKeys = (text: string): string => text.replace(/\r\n|[\p{Cc}\p{Zl}\p{Zp}]/gu, " ");
