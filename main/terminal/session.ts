import { basename } from "node:path";
import type { IPty } from "@lydell/node-pty";
import { steadyNow } from "../../core/steady-clock.ts";
import type { AiCli } from "../../shared/ai-clients.ts";
import type { Note } from "../../shim/endpoint.ts";
import { TypedLine } from "./typed-line.ts";

export type Pty = Pick<
  IPty,
  "pid" | "process" | "write" | "resize" | "kill" | "pause" | "resume" | "onData" | "onExit"
>;

const MAX_KEPT = 400_000;
/** Programs print in small pieces, and each message to the window has its price. */
const GATHER_MS = 5;
/** How far a program may print ahead of its tab. Further, the window would fill up, and Ctrl+C take long to show. */
const MAX_AHEAD = 256_000;
/** A new shell reads its start files first; what is typed meanwhile waits in its line. PowerShell's first start takes seconds. */
export const SHELL_START_MS = 15_000;
/** Shells, and what has a shell of its own in it: there nobody can tell whether an AI program still runs. */
const SHELL =
  /^-?((a|ba|c|da|fi|k|tc|z)?sh|elvish|nu|pwsh|xonsh|tmux|screen|zellij|ssh|mosh-client|sudo|su|doas|script)$/;

/**
 * What programs ask of a terminal. It was answered when it was printed; answered again, the answers would be typed into
 * whatever runs now.
 */
// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal's own language
const QUERIES = /\x1b(\[[>=?]?[\d;]*(c|n|\$p)|\[>\d*q|\[\?u|\][\d;]*\?(\x07|\x1b\\)|P[+$]q[^\x1b]*\x1b\\)/g;

/** What the emulator types by itself: that its tab has got or lost the focus, and its answers to those queries. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: a terminal's own language
const REPORTS = /^(\x1b(\[[IO]|\[[?>]?[\d;]*[cRn]|\[\?[\d;]*(u|\$y)|\][^\x07\x1b]*(\x07|\x1b\\)|P[^\x1b]*\x1b\\))+$/;

/** Who gets what is typed. "unread": that will be known in a moment. */
export type Front = "shell" | "program" | "unread";

/** An AI program that was started in a session. */
interface StartedAi {
  agent: AiCli;
  /** By the steady clock, as all times here. */
  at: number;
  /** Until then it may still be on its way, and the shell in front means nothing. */
  startsUntil: number;
  /**
   * What it told last of its turn, or that somebody has typed since. Most AI programs tell nothing: what is typed may
   * then be the answer to a question that stands there, such as whether a command may run.
   */
  turn?: Note | "typed";
  /** It has been in front. */
  seen?: boolean;
  /** Tells who is in front where the terminal doesn't. */
  front?: () => Front;
}

/** One shell, and what is known of the AI program in it. */
export class TerminalSession {
  readonly id: number;
  readonly pty: Pty;
  /** Whether a tab of the window has it; otherwise its output waits here. */
  shown = false;
  ai: StartedAi | undefined;
  /** The user has opened it, or typed in it. */
  own = true;
  readonly openedAt = steadyNow();
  printedAt = this.openedAt;
  /** A prompt stands in its line and waits for its Enter. */
  entering = false;
  readonly #shell: string;
  readonly #show: (text: string) => void;
  readonly #line = new TypedLine();
  /** Who was in front when that was typed. */
  #lineOf: Front | undefined;
  #output = "";
  #unsent = "";
  /** Printed for the tab, and not yet taken by it. */
  #ahead = 0;
  #gathering: NodeJS.Timeout | undefined;

  constructor(id: number, pty: Pty, shell: string, show: (text: string) => void) {
    this.id = id;
    this.pty = pty;
    this.#shell = basename(shell);
    this.#show = show;
  }

  /** For what comes from the session's tab; answers whether the user has typed it. */
  type(text: string): boolean {
    this.pty.write(text);
    if (REPORTS.test(text)) return false;
    this.own = true;
    if (this.#lineHasEnded()) this.#line.clear();
    this.#lineOf = this.front;
    // The Enter that answers an AI's question leaves what stands in the line below it.
    if (this.ai?.turn !== "ask" || text !== "\r") this.#line.type(text);
    if (this.ai?.turn) this.ai.turn = "typed";
    return true;
  }

  /** Something typed waits for its user's Enter: whatever is typed next would be sent with it. */
  get hasDraft(): boolean {
    return this.#line.hasWords && !this.#lineHasEnded();
  }

  end(): void {
    try {
      this.pty.kill();
    } catch {
      // It has ended by itself.
    }
  }

  /** What a tab that takes the session over shows first. */
  get output(): string {
    return this.#output.slice(-MAX_KEPT);
  }

  print(text: string): void {
    this.printedAt = steadyNow();
    this.#output += text;
    if (this.#output.length > 2 * MAX_KEPT) this.#output = this.output;
    if (!this.shown) return;
    this.#unsent += text;
    this.#gathering ??= setTimeout(() => this.flush(), GATHER_MS);
    this.#setAhead(this.#ahead + text.length);
  }

  taken(length: number): void {
    this.#setAhead(Math.max(0, this.#ahead - length));
  }

  #setAhead(ahead: number): void {
    const paused = this.#ahead > MAX_AHEAD;
    this.#ahead = ahead;
    if (ahead > MAX_AHEAD && !paused) this.pty.pause();
    if (ahead <= MAX_AHEAD && paused) this.pty.resume();
  }

  /** Shows at once what was gathered. */
  flush(): void {
    clearTimeout(this.#gathering);
    this.#gathering = undefined;
    const text = this.#unsent;
    this.#unsent = "";
    if (text) this.#show(text);
  }

  /** The tab is gone, and the session waits for another. */
  leave(): void {
    if (!this.shown) return;
    this.shown = false;
    this.#unsent = "";
    this.#setAhead(0);
    this.#output = this.output.replace(QUERIES, "");
  }

  /** None when the terminal has no answer. */
  get front(): Front | undefined {
    const front = this.#inFront();
    if (this.ai && front === "program") this.ai.seen = true;
    const mayComeYet = this.ai && !this.ai.seen && steadyNow() < this.openedAt + SHELL_START_MS;
    return front === "shell" && mayComeYet ? "unread" : front;
  }

  /** With the program that it was typed into. */
  #lineHasEnded(): boolean {
    return this.#lineOf === "program" && this.front === "shell";
  }

  #inFront(): Front | undefined {
    if (this.ai?.front) return this.ai.front();
    const name = basename(this.pty.process);
    if (!name) return undefined;
    return SHELL.test(name) || name === this.#shell ? "shell" : "program";
  }
}
