import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { descendants, runningProcesses } from "../desktop/processes.ts";
import { PROGRAM } from "../sim/cli/install.ts";

/** Asks until the answer is something, and says what it waited for when it never was. */
export async function until<T>(
  what: string,
  ask: () => T | Promise<T>,
  limit = 20_000,
): Promise<NonNullable<Awaited<T>>> {
  for (const end = Date.now() + limit; ; ) {
    const answer = await ask();
    if (answer) return answer;
    if (Date.now() > end) throw new Error(`Waited ${limit} ms in vain for ${what}`);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

export interface Program {
  readonly child: ChildProcess;
  readonly dataDir: string;
  /** What the program has printed so far. */
  readonly output: () => string;
  /** The window's page as its user has it. After the window was closed and opened again, ask again. */
  page(): Promise<Page>;
  /** Ends the program by a signal, unless it has ended; fails when a process is left over. Answers its exit code. */
  stop(signal?: NodeJS.Signals): Promise<number | null>;
}

interface ProgramOptions {
  env?: NodeJS.ProcessEnv;
  args?: string[];
  /** Kept after the end when given; otherwise the program gets a fresh one, removed with it. */
  dataDir?: string;
  /** It leads a process group, as a command in a terminal does. */
  ownGroup?: boolean;
  /** Where it would start itself again, it only ends and leaves that to the test. */
  endsToRestart?: boolean;
}

/** Starts the built program, unseen, with a data folder of its own. */
export function startProgram({ env = {}, args = [], dataDir, ownGroup, endsToRestart }: ProgramOptions = {}): Program {
  const folder = dataDir ?? mkdtempSync(join(tmpdir(), "zuv-test-"));
  const portFile = join(folder, "browser", "DevToolsActivePort");
  // A killed program leaves the port of a browser that is gone.
  rmSync(portFile, { force: true });
  const child = spawn(process.execPath, ["--enable-source-maps", "dist/main.js", ...args], {
    stdio: ["ignore", "pipe", "pipe", process.platform === "win32" || endsToRestart ? "ipc" : "ignore"],
    detached: ownGroup,
    env: {
      ...process.env,
      ZUV_USER_DATA_DIR: folder,
      ZUV_TEST_PORT: "1",
      ZUV_HEADLESS: "1",
      // The settings screen asks the AI program for its models: never the one that is installed here.
      ZUV_WATCH_CLI: PROGRAM,
      ...env,
    },
  });
  let output = "";
  child.stdout!.on("data", (chunk) => (output += chunk));
  child.stderr!.on("data", (chunk) => (output += chunk));
  const ended = new Promise<number | null>((resolve) => child.once("exit", resolve));
  let attached: Browser | undefined;

  // Noted while it runs: once the program has ended, its children can't be told from others.
  const started = new Set<number>();
  const noteChildren = () => {
    for (const id of descendants(child.pid!)) started.add(id);
  };

  const alive = () => {
    if (child.exitCode !== null) throw new Error(`The program ended with code ${child.exitCode}:\n${output}`);
  };

  return {
    child,
    dataDir: folder,
    output: () => output,
    async page() {
      if (!attached?.isConnected()) {
        const address = await until("the window's browser", () => {
          alive();
          const [port, path] = existsSync(portFile) ? readFileSync(portFile, "utf8").split("\n") : [];
          return path && `ws://127.0.0.1:${port}${path}`;
        });
        attached = await chromium.connectOverCDP(address);
      }
      const browser = attached;
      const page = await until("the window's page", () => {
        alive();
        const pages = browser.contexts().flatMap((context) => context.pages());
        return pages.find((page) => page.url().startsWith("https://"));
      });
      await page.waitForLoadState();
      noteChildren();
      return page;
    },
    async stop(signal = "SIGTERM") {
      noteChildren();
      // On Windows every signal kills outright; there the program quits in order when its starter lets go of it.
      if (child.connected && signal !== "SIGKILL") child.disconnect();
      else if (child.exitCode === null) child.kill(signal);
      const code = await ended;
      const left = () => runningProcesses().filter(({ id }) => started.has(id));
      await until("the end of every process that the program started", () => left().length === 0, 5000);
      if (!dataDir) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
      return code;
    },
  };
}
