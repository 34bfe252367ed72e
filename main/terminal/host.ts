import { createRequire } from "node:module";
import type { IPtyForkOptions } from "@lydell/node-pty";
import { steadyNow } from "../../core/steady-clock.ts";
import { POWERSHELL } from "../../desktop/system-program.ts";
import { AI_CLIS, type AiCli, type TerminalAsked, type WaitingTerminal } from "../../shared/ai-clients.ts";
import { type Note, TERMINAL_SESSION } from "../../shim/endpoint.ts";
import { loginShell } from "../ai-clients/login-shell.ts";
import type { ShimCommand } from "../ai-clients/shim-command.ts";
import { shellEnvironment } from "./environment.ts";
import { findInstalled, type Installed } from "./installed.ts";
import { type Pty, SHELL_START_MS, TerminalSession } from "./session.ts";
import { cleanPrompt, startCommand } from "./start-command.ts";
import { windowsFront } from "./windows-front.ts";
import { prepareWorkspace } from "./workspace.ts";

const WATCH_MS = 1000;
/** How long a program may take to appear in front of the shell that starts it. */
const START_MS = 2000;
const SHELL_READY_MS = 400;
/** An AI program takes a prompt and Enter in one piece for pasted text, and doesn't answer it. */
const ENTER_MS = 250;
/**
 * Ctrl+U, twice: a shell that was left with an Esc or the like takes the next key for the other half of a shortcut. PowerShell
 * has no such halves, and would type this.
 */
const EMPTY_LINE = "\x15\x15";
/** How long the user may take to answer the AI in a task's session. */
const LEFT_MS = 30 * 60_000;
const LAUNCHED_SIZE = { cols: 120, rows: 32 };

type SpawnPty = (program: string, args: string[], options: IPtyForkOptions) => Pty;

export interface TerminalHostOptions {
  /** The folder that every session starts in. */
  workspace: string;
  shim: ShimCommand;
  /** Whether the terminal's AIs send orders themselves. */
  autoOrders: () => boolean;
  /** Points Claude Code at a service of the user's own. */
  provider: () => Record<string, string> | undefined;
  /** The AI program that was started last. */
  remember: { get: () => AiCli | undefined; set: (agent: AiCli) => void };
  onData: (id: number, text: string) => void;
  onExit: (id: number, code: number) => void;
  /** The AI program of a session has ended. */
  onIdle: (id: number) => void;
  /** A session was opened for a scheduled task, and waits for a tab. */
  onLaunch: (id: number, agent: AiCli) => void;
  log: (...parts: unknown[]) => void;
  /** In place of the user's own shell, and of a search in it. */
  shell?: { program: string; args: string[] };
  installed?: Installed;
  /** In place of real pseudo-terminals. */
  spawn?: SpawnPty;
  platform?: NodeJS.Platform;
}

const clamp = (value: number, usual: number, least: number, most: number) =>
  Math.min(most, Math.max(least, Math.round(value) || usual));
const clampCols = (cols: number) => clamp(cols, 80, 20, 500);
const clampRows = (rows: number) => clamp(rows, 24, 4, 300);

/** Loaded with the first session, so that the program also starts where the library doesn't. */
const spawnPty: SpawnPty = (program, args, options) =>
  (createRequire(import.meta.url)("@lydell/node-pty") as typeof import("@lydell/node-pty")).spawn(
    program,
    args,
    options,
  );

function usualShell(): { program: string; args: string[] } {
  return process.platform === "win32"
    ? { program: POWERSHELL, args: ["-NoLogo", "-ExecutionPolicy", "RemoteSigned"] }
    : { program: loginShell(), args: ["-l"] };
}

/**
 * The shells of the terminal panel, and the AI programs that are started in them. A prompt is typed only where an AI
 * program is in front: a shell would run it as a command.
 */
export class TerminalHost {
  readonly #options: TerminalHostOptions;
  readonly #shim: ShimCommand;
  readonly #sessions = new Map<number, TerminalSession>();
  #lastId = 0;
  #installed: Installed | undefined;
  #search: Promise<Installed> | undefined;
  #watch: NodeJS.Timeout | undefined;

  constructor(options: TerminalHostOptions) {
    this.#options = options;
    this.#shim = { ...options.shim, env: { ...options.shim.env, ZUV_MCP_SOURCE: "terminal" } };
    this.#installed = options.installed;
  }

  get workspace(): string {
    return this.#options.workspace;
  }

  get count(): number {
    return this.#sessions.size;
  }

  /** Writes the workspace's files as the settings want them now. */
  prepare(): void {
    const { workspace, autoOrders, provider, log } = this.#options;
    prepareWorkspace({
      folder: workspace,
      shim: this.#shim,
      auto: autoOrders(),
      provider: provider(),
      platform: process.platform,
      log,
    });
  }

  open(cols: number, rows: number): number {
    return this.#open(cols, rows, true).id;
  }

  /** Answers whether the user has typed it. */
  write(id: number, text: string): boolean {
    return this.#sessions.get(id)?.type(text) ?? false;
  }

  /** The session's tab has worked in this much of its output. */
  taken(id: number, length: number): void {
    this.#sessions.get(id)?.taken(length);
  }

  resize(id: number, cols: number, rows: number): void {
    try {
      this.#sessions.get(id)?.pty.resize(clampCols(cols), clampRows(rows));
    } catch {
      // The session's shell is just ending.
    }
  }

  close(id: number): void {
    const session = this.#sessions.get(id);
    if (!session) return;
    this.#sessions.delete(id);
    session.end();
  }

  closeAll(): void {
    for (const id of [...this.#sessions.keys()]) this.close(id);
  }

  /** Types the start of an AI program into a session; false when the session is gone. */
  start(id: number, agent: AiCli, prompt?: string): boolean {
    const session = this.#sessions.get(id);
    if (!session) return false;
    this.prepare();
    const { workspace, remember, log, platform = process.platform } = this.#options;
    const at = steadyNow();
    // An AI program may hand its servers only the variables that its command names.
    const shim = { ...this.#shim, env: { ...this.#shim.env, [TERMINAL_SESSION]: String(id) } };
    const emptied = platform === "win32" ? "" : EMPTY_LINE;
    session.pty.write(`${emptied}${startCommand(agent, workspace, shim, platform, prompt)}\r`);
    const startsUntil = Math.max(at + START_MS, session.ai?.startsUntil ?? 0);
    const unread = (error: Error) => log(`terminal ${id}: can't tell whether ${agent} runs:`, error.message);
    const front = platform === "win32" ? windowsFront(session.pty.pid, Date.now(), unread) : undefined;
    session.ai = { agent, at, startsUntil, front };
    this.#watch ??= setInterval(() => this.#look(), WATCH_MS).unref();
    remember.set(agent);
    return true;
  }

  /** Opens a session and starts an AI program with a prompt. "wait": ask again in a moment. "none": there is no such program. */
  launch(prompt: string): { id: number; agent: AiCli } | "wait" | "none" {
    const { remember, onLaunch, log } = this.#options;
    const installed = this.#installed;
    if (!installed) {
      void this.agents();
      return "wait";
    }
    const agent = [remember.get(), ...AI_CLIS].find((name) => name && installed[name]);
    if (!agent) {
      void this.agents(true);
      return "none";
    }
    this.#endLeftSessions();
    const session = this.#open(LAUNCHED_SIZE.cols, LAUNCHED_SIZE.rows, false);
    session.own = false;
    const { id } = session;
    const at = steadyNow();
    session.ai = { agent, at, startsUntil: at + SHELL_START_MS };
    setTimeout(() => {
      try {
        this.start(id, agent, prompt);
      } catch (error) {
        session.ai = undefined;
        log(`terminal ${id}: could not start ${agent}:`, (error as Error).message);
      }
    }, SHELL_READY_MS);
    log(`terminal ${id}: opened for a scheduled task (${agent})`);
    onLaunch(id, agent);
    return { id, agent };
  }

  /** Whether an AI program runs in the session, as far as is known. */
  hasAi(id: number): boolean {
    return this.#sessions.get(id)?.ai !== undefined;
  }

  /** The sessions that no tab shows. */
  waiting(): WaitingTerminal[] {
    return [...this.#sessions.values()]
      .filter(({ shown }) => !shown)
      .map(({ id, ai }) => ({ id, agent: ai?.agent ?? null }));
  }

  /** A tab takes over a waiting session: answers its output so far, what comes next goes to the window. */
  adopt(id: number): string | undefined {
    const session = this.#sessions.get(id);
    if (!session || session.shown) return undefined;
    session.shown = true;
    return session.output;
  }

  /** The window's page is gone, and its tabs with it: their sessions wait for the next page. */
  release(): void {
    for (const session of this.#sessions.values()) session.leave();
  }

  /** The AI program of a session tells how its turn goes. */
  noted(id: number, note: Note): void {
    const ai = this.#sessions.get(id)?.ai;
    if (ai) ai.turn = note;
  }

  /**
   * Types a prompt while nobody looks, for the AI program that was started last among those known to wait for one, and
   * answers its session. "wait": one may come to that in a moment. Nothing when none will.
   */
  sendToAgent(prompt: string): number | "wait" | undefined {
    this.#look();
    const started = [...this.#sessions.values()].filter(({ ai }) => ai).sort((a, b) => b.ai!.at - a.ai!.at);
    const free = started.find(({ id, ai }) => ai!.turn === "stop" && this.ask(id, prompt) === "typed");
    if (free) return free.id;
    const soon = started.some(
      ({ ai, front }) => steadyNow() < ai!.startsUntil || front === "unread" || (ai!.turn && front === "program"),
    );
    return soon ? "wait" : undefined;
  }

  /** Whether a text of the user's waits there for its Enter. */
  hasDraft(id: number): boolean {
    return this.#sessions.get(id)?.hasDraft ?? false;
  }

  /**
   * Types the user's request for the AI program of one session. "asks": that is known to wait for an answer first. "draft":
   * a text of the user's stands in its line, and would be sent with it.
   */
  ask(id: number, prompt: string): TerminalAsked | "asks" | "draft" {
    const session = this.#sessions.get(id);
    if (!session?.ai) return "gone";
    if (session.entering || steadyNow() < session.ai.startsUntil) return "wait";
    const { front } = session;
    if (front === "unread") return "wait";
    if (front !== "program") return "gone";
    if (session.ai.turn === "ask") return "asks";
    if (session.hasDraft) return "draft";
    session.pty.write(cleanPrompt(prompt));
    session.entering = true;
    if (session.ai.turn) session.ai.turn = "typed";
    setTimeout(() => this.#enter(session), ENTER_MS);
    return "typed";
  }

  /** Which AI programs the user's shell finds. */
  async agents(fresh = false): Promise<Installed> {
    const { installed, workspace } = this.#options;
    if (installed) return installed;
    if (this.#installed && !fresh) return this.#installed;
    this.#search ??= findInstalled(shellEnvironment(workspace)).finally(() => {
      this.#search = undefined;
    });
    this.#installed = await this.#search;
    return this.#installed;
  }

  #open(cols: number, rows: number, shown: boolean): TerminalSession {
    this.prepare();
    const { workspace, shell = usualShell(), spawn = spawnPty, onData, onExit, log } = this.#options;
    const id = ++this.#lastId;
    const pty = spawn(shell.program, shell.args, {
      name: "xterm-256color",
      cols: clampCols(cols),
      rows: clampRows(rows),
      cwd: workspace,
      env: { ...shellEnvironment(workspace), [TERMINAL_SESSION]: String(id) },
    });
    const session = new TerminalSession(id, pty, shell.program, (text) => {
      if (this.#sessions.has(id)) onData(id, text);
    });
    session.shown = shown;
    this.#sessions.set(id, session);
    pty.onData((text) => session.print(text));
    pty.onExit(({ exitCode }) => {
      session.flush();
      if (this.#sessions.delete(id)) onExit(id, exitCode);
    });
    log(`terminal ${id}: opened (${shell.program})`);
    return session;
  }

  /** Ends what scheduled tasks left idle: a repeating one would add an AI program each time. Their tabs stay. */
  #endLeftSessions(): void {
    for (const session of this.#sessions.values()) {
      if (!session.own && steadyNow() - session.printedAt > LEFT_MS) session.end();
    }
  }

  /** Forgets the AI programs that have given the shell back. */
  #look(): void {
    const started = [...this.#sessions.values()].filter(({ ai }) => ai);
    for (const session of started) {
      if (steadyNow() < session.ai!.startsUntil || session.front !== "shell") continue;
      session.ai = undefined;
      this.#options.onIdle(session.id);
    }
    if (started.length > 0) return;
    clearInterval(this.#watch);
    this.#watch = undefined;
  }

  #enter(session: TerminalSession): void {
    session.entering = false;
    if (!this.#sessions.has(session.id)) return;
    if (session.ai && session.front === "program") {
      session.pty.write("\r");
      return;
    }
    // The AI program ended under the prompt; Ctrl+C empties the shell's line.
    session.pty.write("\x03");
    this.#options.log(`terminal ${session.id}: the AI ended before it took the prompt`);
  }
}
