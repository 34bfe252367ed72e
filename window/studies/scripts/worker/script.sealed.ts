import { LINES_BEFORE, RUNNING, SCRIPT_LIMITS, type ScriptRunRequest, type ScriptRunResult } from "../protocol.ts";
import { scriptNames } from "./script-names.ts";
import { seal } from "./seal.ts";

/*
 * The thread in which one script runs once. What must always hold: a script reaches nothing outside it.
 * Three things see to that, each without the others' help where it can:
 * - a file with ".sealed" in its name is served with a policy that allows no connection, and no code but a blob's;
 * - `seal` leaves the script the language's own library and nothing of the browser;
 * - the window refuses the word "import", and believes nothing that this thread answers.
 */

declare function importScripts(address: string): void;
declare const __script: (...given: unknown[]) => void;

const load = importScripts.bind(globalThis);
const answer: (message: ScriptRunResult | typeof RUNNING) => void = postMessage.bind(globalThis);

/** The line of the script at which something was thrown. */
function lineOf(error: unknown, address: string): number | undefined {
  const after = error instanceof Error ? error.stack?.split(`${address}:`)[1] : undefined;
  return after ? Number.parseInt(after, 10) - LINES_BEFORE : undefined;
}

function run({ code, ...request }: ScriptRunRequest): void {
  const { names, out } = scriptNames(request);
  const source = `globalThis.__script = function (${Object.keys(names).join(", ")}) {\n"use strict";\n${code}\n};`;
  const address = URL.createObjectURL(new Blob([source], { type: "text/javascript" }));
  answer(RUNNING);
  seal();
  // A syntax error is not caught: only the window's error event knows its line.
  load(address);
  try {
    __script(...Object.values(names));
    answer({ ok: true, out });
  } catch (error) {
    const text = String(error instanceof Error ? error.message : error);
    answer({ ok: false, error: text.slice(0, SCRIPT_LIMITS.error), line: lineOf(error, address) });
  }
}

addEventListener("message", ({ data }) => run(data), { once: true });
