import { type ChildProcess, execFileSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { powershell, runProgram, windowsProgram } from "./system-program.ts";

interface RunningProcess {
  id: number;
  parent: number;
}

export interface WindowsProcess extends RunningProcess {
  /** Milliseconds since 1970. */
  started: number;
  name: string;
}

const WINDOWS_LIST = powershell(
  "Get-CimInstance Win32_Process -Property ProcessId,ParentProcessId,CreationDate,Name | Where-Object CreationDate | " +
    "ForEach-Object { '{0} {1} {2} {3}' -f $_.ProcessId, $_.ParentProcessId, " +
    "([DateTimeOffset]$_.CreationDate).ToUnixTimeMilliseconds(), $_.Name }",
);

/** Windows reuses ids, so a new process may seem to be the parent of an ended one's children: those get none. */
function readWindowsList(output: string): WindowsProcess[] {
  const rows = [...output.matchAll(/^\uFEFF?(\d+) (\d+) (\d+) (.+)$/gm)].map(([, id, parent, started, name]) => ({
    id: Number(id),
    parent: Number(parent),
    started: Number(started),
    name,
  }));
  const starts = new Map(rows.map(({ id, started }) => [id, started]));
  const isChild = ({ id, parent, started }: WindowsProcess) => id !== parent && started >= (starts.get(parent) ?? 0);
  return rows.map((row) => (isChild(row) ? row : { ...row, parent: -1 }));
}

/** Takes about a second. */
export async function windowsProcesses(): Promise<WindowsProcess[]> {
  const { code, output } = await runProgram(...WINDOWS_LIST);
  const processes = readWindowsList(output);
  if (processes.length === 0) throw new Error(`Windows did not list its processes (code ${code}).`);
  return processes;
}

/** Without zombies. On Windows this blocks the program until the list is there. */
export function runningProcesses(): RunningProcess[] {
  const ask = (program: string, args: string[]) => execFileSync(program, args, { encoding: "utf8", windowsHide: true });
  if (process.platform === "win32") return readWindowsList(ask(...WINDOWS_LIST));
  const rows = existsSync("/proc/self/stat")
    ? readdirSync("/proc").flatMap(procRow)
    : ask("/bin/ps", ["-A", "-o", "pid=,stat=,ppid="]).trim().split("\n");
  return rows
    .map((row) => row.trim().split(/\s+/))
    .filter(([, state]) => !state.startsWith("Z"))
    .map(([id, , parent]) => ({ id: Number(id), parent: Number(parent) }));
}

/** Id, state and parent. */
function procRow(id: string): string[] {
  if (!/^\d+$/.test(id)) return [];
  try {
    const text = readFileSync(`/proc/${id}/stat`, "utf8");
    return [id + text.slice(text.lastIndexOf(")") + 1)];
  } catch {
    // Ended while we looked.
    return [];
  }
}

/** The processes that the given one started, and theirs. */
export function descendants(id: number, running = runningProcesses()): number[] {
  return running
    .filter(({ parent }) => parent === id)
    .flatMap((child) => [child.id, ...descendants(child.id, running)]);
}

/** Answers whether the signal could be sent; a negative id means a process group. */
function signal(id: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(id, name);
  } catch {
    return false;
  }
}

/** For the user's own processes; a negative id means a process group. */
export const isRunning = (id: number): boolean => signal(id, 0);

/**
 * Ends a child by force, with all that it started: alone, a script or a shell would leave the program in it running.
 * Never fails. A child that has ended is left alone, since its id may be another's by now.
 */
export async function endTree(child: ChildProcess): Promise<void> {
  const { pid } = child;
  if (pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
  try {
    if (process.platform === "win32")
      await runProgram(windowsProgram("taskkill.exe"), ["/F", "/T", "/PID", String(pid)]);
    // A child that leads a group also has in it those whose parents have ended.
    else for (const id of [...descendants(pid), -pid]) signal(id, "SIGKILL");
  } catch {
    // The system doesn't list its processes.
    signal(-pid, "SIGKILL");
  }
  child.kill("SIGKILL");
}

/** Asks a child and the group that it leads to end. Windows can't ask a program without a window, and uses force. */
export async function askTreeToEnd(child: ChildProcess): Promise<void> {
  const { pid } = child;
  if (pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
  if (process.platform === "win32") await endTree(child);
  else if (!signal(-pid, "SIGTERM")) child.kill();
}

/** Ends what is left of the group that a child led. Only at the moment of its exit: later the id may be another's. */
export function endGroup({ pid }: ChildProcess): void {
  if (pid !== undefined && process.platform !== "win32") signal(-pid, "SIGKILL");
}
