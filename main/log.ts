import { write } from "node:fs";

/** Lines that wait at most; what comes on top is not written. */
const MAX_WAITING = 1000;
const STUCK_MS = 100;
let waiting: string[] = [];
let isWriting = false;
let writingSince = 0;

/** What others write, such as an expert's own log, must not steer the terminal that shows it. */
const CONTROLS = /[^\P{Cc}\t\n]/gu;

/** One line on the standard output. */
export function log(...parts: unknown[]): void {
  const line = `[zuv] ${parts.map(String).join(" ").replace(CONTROLS, "\uFFFD")}\n`;
  try {
    if (process.stdout.isTTY) writeBeside(line);
    else process.stdout.write(line);
  } catch {
    // Nobody reads it any more.
  }
}

/**
 * A terminal that stands still (Ctrl+S, text being selected in a Windows console) holds up whoever writes to it. That must
 * not be the thread that orders go through.
 */
function writeBeside(line: string): void {
  if (waiting.length < MAX_WAITING) waiting.push(line);
  if (!isWriting) writeWaiting();
}

function writeWaiting(): void {
  const text = waiting.join("");
  waiting = [];
  isWriting = text !== "";
  writingSince = Date.now();
  if (isWriting) write(1, text, writeWaiting);
}

// If the terminal stands still, the end of the process would wait for it.
process.on("exit", () => {
  if (isWriting && Date.now() - writingSince > STUCK_MS) process.kill(process.pid, "SIGKILL");
});
