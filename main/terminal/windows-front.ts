import { isRunning, type WindowsProcess, windowsProcesses } from "../../desktop/processes.ts";
import { AI_CLIS } from "../../shared/ai-clients.ts";
import type { Front } from "./session.ts";

/** An AI program is one of its own, or a script that one of these runs. */
const AI_PROCESS = new RegExp(`^(${[...AI_CLIS, "node", "bun"].join("|")})\\b`, "i");

/**
 * The AI program that a shell started after `since`, also through scripts and starters. Not the starter: a batch file
 * outlives its program to ask whether to end. Nor what the AI program itself started, which may outlive it.
 */
function aiProcess(processes: WindowsProcess[], shell: number, since: number): WindowsProcess | undefined {
  const below = (id: number): WindowsProcess[] =>
    processes
      .filter(({ parent, started }) => parent === id && started >= since)
      .flatMap((child) => (AI_PROCESS.test(child.name) ? [child] : below(child.id)));
  return below(shell).sort((a, b) => b.started - a.started)[0];
}

/**
 * Who gets what is typed after an AI program was started on Windows, whose terminals don't tell. A list of the processes
 * is slow, so the program is looked for only until it is found; whether it still runs is then known at every moment.
 */
export function windowsFront(shell: number, since: number, failed: (error: Error) => void): () => Front {
  let looks = true;
  let read = false;
  let program: number | undefined;
  const look = async () => {
    looks = false;
    try {
      program = aiProcess(await windowsProcesses(), shell, since)?.id;
      looks = program === undefined;
    } catch (error) {
      failed(error as Error);
    }
    read = true;
  };
  return () => {
    if (looks) void look();
    if (!read) return "unread";
    if (program !== undefined && !isRunning(program)) program = undefined;
    return program === undefined ? "shell" : "program";
  };
}
