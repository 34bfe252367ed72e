import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { win32 } from "node:path";
import { z } from "zod";
import { POWERSHELL, powershell, windowsProgram } from "../../desktop/system-program.ts";

/** One installation that runs. */
export interface Mt5Instance {
  /** terminal64.exe on Windows, the app bundle on macOS. */
  path: string;
  pids: number[];
  /** The switches that a terminal was started with, on Windows only. */
  args: string[];
}

interface Mt5RestartResult {
  closed: number;
  started: number;
  paths: string[];
  /** Only when a change was asked for. */
  changed?: boolean;
  changeError?: string;
}

export interface Mt5System {
  platform: NodeJS.Platform;
  /** Runs a program of the system, without a shell. One that fails or takes too long answers another code than 0. */
  run: (program: string, args: string[], env?: Record<string, string>) => Promise<{ code: number; output: string }>;
  exists: (path: string) => boolean;
  wait: (ms: number) => Promise<void>;
  env: NodeJS.ProcessEnv;
}

export const mt5System: Mt5System = {
  platform: process.platform,
  run: (program, args, env) =>
    new Promise((resolve) => {
      const limits = { timeout: program === POWERSHELL ? 15_000 : 10_000, maxBuffer: 4 * 1024 * 1024 };
      const how = { ...limits, windowsHide: true, env: { ...process.env, ...env } };
      execFile(program, args, how, (error, output) => resolve({ code: error ? Number(error.code) || -1 : 0, output }));
    }),
  exists: existsSync,
  wait: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
  env: process.env,
};

const LIST_WINDOWS = `$ErrorActionPreference = 'Stop'
  Get-CimInstance Win32_Process -Filter "Name='terminal64.exe'" |
  Select-Object ProcessId, ExecutablePath, CommandLine | ConvertTo-Json -Compress`;

const START_WINDOWS = `$ErrorActionPreference = 'Stop'
  if ($env:MT5_ARGS) { Start-Process -FilePath $env:MT5_PATH -ArgumentList $env:MT5_ARGS }
  else { Start-Process -FilePath $env:MT5_PATH }`;

const processSchema = z.object({
  ProcessId: z.number(),
  /** Kept from us when the terminal runs as administrator. */
  ExecutablePath: z.string().nullish(),
  CommandLine: z.string().nullish(),
});

function switchesOf(commandLine: string): string[] {
  const found = commandLine.match(/(?<=\s)\/[A-Za-z]+(:("[^"]*"|\S+))?/g) ?? [];
  return found.map((one) => one.replaceAll('"', ""));
}

interface Seen {
  terminals: Mt5Instance[];
  /** False when another one may run that the system doesn't tell of. */
  all: boolean;
}

function windowsTerminals(output: string): Seen {
  // Without the byte order mark that a console may begin with.
  const listed = output.trim();
  const records: unknown = listed ? JSON.parse(listed) : [];
  const terminals = new Map<string, Mt5Instance>();
  let all = true;
  for (const record of Array.isArray(records) ? records : [records]) {
    const { success, data } = processSchema.safeParse(record);
    if (!success || !data.ExecutablePath) {
      all = false;
      continue;
    }
    const { ProcessId: pid, ExecutablePath: path, CommandLine: line } = data;
    const same = terminals.get(path.toLowerCase());
    if (same) same.pids.push(pid);
    else terminals.set(path.toLowerCase(), { path, pids: [pid], args: switchesOf(line ?? "") });
  }
  return { terminals: [...terminals.values()], all };
}

/** The bundle's own processes, and what they started: the terminal itself runs in Wine. */
function macTerminals(output: string): Seen {
  const processes = [...output.matchAll(/^\s*(\d+)\s+(\d+)\s+(.*)$/gm)].map(([, pid, parent, command]) => ({
    pid: Number(pid),
    parent: Number(parent),
    bundle: /^(.*?\/[^/]*metatrader[^/]*\.app)\/Contents\//i.exec(command)?.[1],
  }));
  const bundles = new Map(processes.flatMap(({ pid, bundle }) => (bundle ? [[pid, bundle] as const] : [])));
  for (let before = -1; before !== bundles.size; ) {
    before = bundles.size;
    for (const { pid, parent } of processes) {
      const bundle = bundles.get(parent);
      if (bundle && !bundles.has(pid)) bundles.set(pid, bundle);
    }
  }
  const terminals = [...new Set(bundles.values())].map((path) => {
    const pids = [...bundles].filter(([, bundle]) => bundle === path).map(([pid]) => pid);
    return { path, pids: pids.sort((a, b) => a - b), args: [] };
  });
  return { terminals, all: true };
}

async function look({ platform, run }: Mt5System): Promise<Seen> {
  const windows = platform === "win32";
  if (!windows && platform !== "darwin") return { terminals: [], all: true };
  const { code, output } = await (windows
    ? run(...powershell(LIST_WINDOWS))
    : run("/bin/ps", ["-axo", "pid=,ppid=,comm="]));
  const unknown = { terminals: [], all: false };
  if (code !== 0) return unknown;
  try {
    return windows ? windowsTerminals(output) : macTerminals(output);
  } catch {
    return unknown;
  }
}

export const findMt5 = async (system = mt5System): Promise<Mt5Instance[]> => (await look(system)).terminals;

/** Where the installer puts it, when it is there. */
export function defaultMt5({ platform, env, exists }: Mt5System): string | undefined {
  const programs = env.ProgramFiles ?? "C:\\Program Files";
  const places: Partial<Record<NodeJS.Platform, string>> = {
    darwin: "/Applications/MetaTrader 5.app",
    win32: win32.join(programs, "MetaTrader 5", "terminal64.exe"),
  };
  const place = places[platform];
  return place && exists(place) ? place : undefined;
}

async function kill({ path, pids }: Mt5Instance, { platform, run }: Mt5System): Promise<void> {
  if (platform === "win32") {
    await run(windowsProgram("taskkill.exe"), ["/F", "/T", ...pids.flatMap((pid) => ["/PID", String(pid)])]);
    return;
  }
  await run("/bin/kill", ["-9", ...pids.map(String)]);
  // Wine's server leaves its parent. pkill takes a pattern, and a path may hold its signs.
  const wine = `${path}/Contents/SharedSupport/wine`.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
  await run("/usr/bin/pkill", ["-9", "-f", wine]);
}

async function start({ path, args }: Mt5Instance, { platform, run }: Mt5System): Promise<boolean> {
  if (platform === "darwin") return (await run("/usr/bin/open", ["-a", path])).code === 0;
  const quoted = args.map((arg) => (/\s/.test(arg) ? arg.replace(/:(.*)$/, ':"$1"') : arg));
  const env = { MT5_PATH: path, MT5_ARGS: quoted.join(" ") };
  return (await run(...powershell(START_WINDOWS), env)).code === 0;
}

interface RestartOptions {
  /** Started when none runs now. */
  remembered?: Mt5Instance[];
  /** Made while every terminal is closed. */
  change?: () => void;
}

/** Closes every terminal and starts it again, whatever became of the change between. */
export async function restartMt5(
  { remembered = [], change }: RestartOptions,
  system = mt5System,
): Promise<Mt5RestartResult> {
  if (system.platform !== "win32" && system.platform !== "darwin") throw new Error("unsupported platform");
  let seen = await look(system);
  const running = seen.terminals;
  for (const terminal of running) await kill(terminal, system);
  for (let looks = 0; seen.terminals.length > 0 && looks < 25; looks++) {
    await system.wait(200);
    seen = await look(system);
  }
  const gone = seen.all && seen.terminals.length === 0;
  const result = change ? attempt(gone, change) : {};

  const path = defaultMt5(system);
  const usual = path ? [{ path, pids: [], args: [] }] : [];
  const targets = [running, remembered, usual].find((terminals) => terminals.length > 0) ?? [];
  const paths: string[] = [];
  for (const terminal of targets) if (await start(terminal, system)) paths.push(terminal.path);
  return { closed: running.length, started: paths.length, paths, ...result };
}

function attempt(gone: boolean, change: () => void): Pick<Mt5RestartResult, "changed" | "changeError"> {
  if (!gone) return { changed: false, changeError: "MT5 is still running" };
  try {
    change();
    return { changed: true };
  } catch (error) {
    return { changed: false, changeError: (error as Error).message };
  }
}
