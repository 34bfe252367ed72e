import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { EventEmitter } from "node:events";
import { accessSync, chmodSync, constants, existsSync, mkdirSync, realpathSync, rmSync, statSync } from "node:fs";
import { createServer, type Server } from "node:net";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { connectTo, listenAt } from "./local-socket.ts";

/** Whether the program runs without its sources beside it, as it is installed at a user's. */
export function isPackaged(): boolean {
  let folder = dirname(fileURLToPath(import.meta.url));
  for (let up = 0; up < 3; up++) {
    if (existsSync(join(folder, "package-lock.json"))) return false;
    folder = dirname(folder);
  }
  return true;
}

/** Where a program keeps its user's data by the custom of the system; ZUV_USER_DATA_DIR moves it. */
export function userDataFolder(name: string, env: NodeJS.ProcessEnv = process.env): string {
  if (env.ZUV_USER_DATA_DIR) return env.ZUV_USER_DATA_DIR;
  if (process.platform === "win32") return join(env.APPDATA ?? join(homedir(), "AppData", "Roaming"), name);
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", name);
  return join(env.XDG_CONFIG_HOME || join(homedir(), ".config"), name);
}

export interface QuitQuestion {
  /** The system or the starting program ends us: nobody is there to answer a question. */
  readonly forced: boolean;
  /** Keeps the program running; whoever held the quit calls `quit` again when it may go on. */
  hold(): void;
}

interface ApplicationEvents {
  "second-instance": [args: string[], folder: string];
  "before-quit": [question: QuitQuestion];
  "will-quit": [];
}

/** A forced quit has this long to stop everything in order. */
const FORCED_LIMIT = 10_000;

/** The exit code that tells scripts/run.mjs to start the program again. */
const RESTART_CODE = 75;

const LOCK_LIMIT = 10_000;
const LONGEST_CALL = 100_000;

/** Takes other users' rights away from a folder that was there before. */
function closeToOthers(folder: string): void {
  if (process.platform === "win32" || (statSync(folder).mode & 0o077) === 0) return;
  try {
    chmodSync(folder, 0o700);
  } catch {
    // Some disks have no access rights; the folder is used all the same.
  }
}

/** The running program: one for each data folder, from its start to its orderly end. */
export class Application extends EventEmitter<ApplicationEvents> {
  readonly userData: string;
  #restart = false;
  readonly #closers = new Set<() => Promise<void>>();
  #server: Server | undefined;
  #forced = false;
  #ending = false;

  constructor(name: string, userData = userDataFolder(name)) {
    super();
    try {
      mkdirSync(userData, { recursive: true, mode: 0o700 });
      // The system's own answer also has the letter case right, so that a folder has one name and one lock.
      this.userData = realpathSync.native(userData);
      accessSync(this.userData, constants.W_OK);
      closeToOthers(this.userData);
    } catch (cause) {
      const { code } = cause as NodeJS.ErrnoException;
      throw new Error(`The data folder ${userData} can't be written (${code}).`, { cause });
    }
  }

  /**
   * Takes the data folder for this process. When another one has it, hands this start's arguments over to that one and
   * answers false: then there is nothing left to do here but to end.
   */
  async lock(args = process.argv.slice(2), folder = process.cwd()): Promise<boolean> {
    const address = lockAddress(this.userData);
    const heard = (text: string) => this.#secondInstance(text);
    for (const end = Date.now() + LOCK_LIMIT; Date.now() < end; ) {
      this.#server = await listen(address, heard);
      if (!this.#server) {
        if (await call(address, JSON.stringify({ args, folder }))) return false;
        this.#server = await replaceDead(address, heard);
      }
      if (this.#server) return true;
    }
    throw new Error(`The data folder ${this.userData} can't be locked.`);
  }

  /** True once everyone has agreed to the quit and the windows close. */
  get ending(): boolean {
    return this.#ending;
  }

  /** From here on signals, and the end of the program that started this one, quit in order. */
  listenForEnd(): void {
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => this.forceQuit());
    if (process.connected) process.on("disconnect", () => this.forceQuit());
  }

  /** Closed when the program ends, after everyone agreed to the quit. */
  closeAtEnd(close: () => Promise<void>): void {
    this.#closers.add(close);
  }

  /** Asks everyone who listens to "before-quit"; when nobody holds it back, the process ends. */
  quit(): void {
    if (this.#ending) return;
    let held = false;
    this.emit("before-quit", { forced: this.#forced, hold: () => (held = true) });
    if (held) return;
    this.#ending = true;
    void this.#end();
  }

  /** Quits where nobody can be asked. */
  forceQuit(): void {
    if (this.#forced) return;
    this.#forced = true;
    setTimeout(() => process.exit(1), FORCED_LIMIT).unref();
    this.quit();
  }

  /** Quits, and starts the program again once it has ended. */
  relaunch(): void {
    this.#restart = true;
    this.quit();
  }

  async #end(): Promise<void> {
    await Promise.allSettled([...this.#closers].map((close) => close()));
    this.emit("will-quit");
    this.#server?.close();
    // `exit(undefined)` would overwrite `process.exitCode`, and end a failed start as a success.
    process.exit(this.#restart && !this.#forced ? startAgain() : process.exitCode);
  }

  #secondInstance(text: string): void {
    try {
      const { args, folder } = JSON.parse(text);
      if (Array.isArray(args)) this.emit("second-instance", args.map(String), String(folder));
    } catch {
      // The text came from something else than a second start.
    }
  }
}

/** Answers the exit code: RESTART_CODE where a starting program waits for our end, to start us again. */
function startAgain(): number {
  if (process.connected) return RESTART_CODE;
  const args = [...process.execArgv, ...process.argv.slice(1)];
  spawn(process.execPath, args, { detached: true, stdio: "ignore", windowsHide: true }).unref();
  return 0;
}

/** One address for each data folder. */
function lockAddress(userData: string): string {
  if (process.platform !== "win32") return join(userData, "lock");
  const id = createHash("sha256").update(userData).digest("hex").slice(0, 24);
  return `\\\\.\\pipe\\${id}`;
}

/**
 * Takes over the lock that a killed process left. Two starts may both have found it dead: the folder lets one of them at
 * a time look again and replace it, so that none removes the other's new lock.
 */
async function replaceDead(address: string, heard: (text: string) => void): Promise<Server | undefined> {
  const turn = `${address}.turn`;
  try {
    mkdirSync(turn);
  } catch {
    await new Promise((resolve) => setTimeout(resolve, 50));
    const since = statSync(turn, { throwIfNoEntry: false })?.mtimeMs;
    if (since && Date.now() - since > LOCK_LIMIT / 2) rmSync(turn, { recursive: true, force: true });
    return undefined;
  }
  try {
    if (await call(address, "")) return undefined;
    rmSync(address, { force: true });
    return await listen(address, heard);
  } finally {
    rmSync(turn, { recursive: true, force: true });
  }
}

/** Answers none when the address is taken. */
function listen(address: string, heard: (text: string) => void): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      let text = "";
      socket.setEncoding("utf8").on("data", (chunk: string) => {
        text += chunk;
        if (text.length > LONGEST_CALL) socket.destroy();
      });
      socket.on("error", () => {});
      socket.on("end", () => text !== "" && heard(text));
    });
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(undefined);
      else reject(error);
    });
    server.once("listening", () => resolve(server.unref()));
    listenAt(server, address);
  });
}

/** Answers whether somebody listens, be it one who is too busy to answer. */
function call(address: string, text: string): Promise<boolean> {
  return new Promise((resolve) => {
    let alive = false;
    const socket = connectTo(address).once("connect", () => {
      alive = true;
      socket.end(text);
    });
    socket.setTimeout(3000, () => socket.destroy());
    socket.on("error", () => {});
    socket.on("close", () => resolve(alive));
  });
}
