import type { Terminal } from "@xterm/xterm";
import { lineCounter, wheelReports } from "./input.ts";

const SGR_MOUSE = 1006;

/** Whether the program asked for SGR mouse reports. The parser also sees a sequence that came in two pieces. */
function followSgrMode(terminal: Terminal): () => boolean {
  let on = false;
  for (const final of ["h", "l"]) {
    terminal.parser.registerCsiHandler({ prefix: "?", final }, (modes) => {
      if (modes.includes(SGR_MOUSE)) on = final === "h";
      return false;
    });
  }
  return () => on;
}

export const screenOf = (host: Element): DOMRect =>
  (host.querySelector(".xterm-screen") ?? host).getBoundingClientRect();

const cellAt = (part: number, cells: number) => Math.min(cells, Math.max(1, Math.floor(part * cells) + 1));

/**
 * Reports the wheel to a program that asked for the mouse: one step for each line, where the emulator would report one
 * in all. With Shift the wheel scrolls back as usual.
 */
export function reportWheel(terminal: Terminal, host: HTMLElement): void {
  const sgr = followSgrMode(terminal);
  const whole = lineCounter();
  const onWheel = (event: WheelEvent) => {
    const { shiftKey, altKey, ctrlKey, metaKey, deltaMode } = event;
    // Some systems turn the wheel sideways while Shift is held.
    const delta = event.deltaY || (shiftKey ? event.deltaX : 0);
    if (terminal.modes.mouseTrackingMode === "none" || delta === 0 || altKey || ctrlKey || metaKey) return;
    if (!shiftKey && !sgr()) return;
    event.preventDefault();
    event.stopPropagation();
    const { rows, cols } = terminal;
    const screen = screenOf(host);
    const lines = whole(delta * [rows / screen.height, 1, rows][deltaMode]);
    if (lines === 0) return;
    if (shiftKey) return terminal.scrollLines(lines);
    const column = cellAt((event.clientX - screen.left) / screen.width, cols);
    const row = cellAt((event.clientY - screen.top) / screen.height, rows);
    terminal.input(wheelReports(lines, column, row), false);
  };
  host.addEventListener("wheel", onWheel, { capture: true, passive: false });
}
