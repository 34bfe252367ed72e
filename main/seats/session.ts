import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { createWriteStream, type WriteStream } from "node:fs";
import { askTreeToEnd, endGroup, endTree } from "../../desktop/processes.ts";
import { errorText } from "../../shared/error-text.ts";
import { otherPrice, usageRow } from "../providers/prices.ts";
import type { ProviderInUse } from "../providers/provider.ts";
import { failureOf, type SessionFailure } from "./failure.ts";
import { SessionOutput } from "./output.ts";
import type { StartQueue } from "./start-queue.ts";

/** How long a session that was asked to end may take. */
const HARD_KILL_MS = 3000;
export const OWNER_ONLY = 0o600;

/** The service that answers in Claude's place. */
export type OtherService = Pick<ProviderInUse, "name" | "priceIn" | "priceOut">;

/** What a session took. */
export interface SessionSpent {
  tokens: number;
  /** 0 where the price isn't known. */
  cost_usd: number;
  /** Whom its user pays for it; none for Claude. */
  service?: string;
}

interface SessionStart {
  /** Starts the process, and tells who answers it; may throw. */
  launch: () => { child: ChildProcessWithoutNullStreams; service?: OtherService };
  /** Without one it starts at once. */
  starts?: StartQueue;
  brief: string;
  transcript: string;
  minutes: number;
  now: () => number;
  /** Takes the session's seat away. */
  unseat: () => void;
}

export interface SessionEnd {
  exitCode: number | null;
  /** What went wrong, if it handed nothing in; only its desk knows whether it did. */
  failure: SessionFailure;
}

/** One run of the AI program. Whichever way it goes, it ends once, and its seat and its children end with it. */
export class DeskSession {
  readonly started: number;
  /** When its desk ends it. The time that it waited for its start doesn't count. */
  deadline: number;
  readonly output = new SessionOutput();
  /** Never rejects. */
  readonly done: Promise<SessionEnd>;
  /** Its next tool call is refused; the process may go on and tell what it used. */
  readonly unseat: () => void;
  ended = false;
  /** Why it was stopped. */
  killed: string | undefined;

  #child: ChildProcessWithoutNullStreams | undefined;
  #service: OtherService | undefined;
  #transcript: WriteStream | undefined;
  #hardKill: NodeJS.Timeout | undefined;
  #resolve: (end: SessionEnd) => void = () => {};

  constructor({ launch, starts, brief, transcript, minutes, now, unseat }: SessionStart) {
    this.started = now();
    this.deadline = this.started + minutes * 60_000;
    this.unseat = unseat;
    this.done = new Promise((resolve) => {
      this.#resolve = resolve;
    });
    const start = () => {
      if (this.ended) return;
      if (starts) this.deadline = now() + minutes * 60_000;
      try {
        const { child, service } = launch();
        this.#child = child;
        this.#service = service;
        this.#listen(child, transcript);
        child.stdin.end(brief);
      } catch (error) {
        this.#finish(null, errorText(error));
      }
    };
    if (starts) starts.add(start);
    else start();
  }

  get spent(): SessionSpent {
    const { tokens, cost, usage } = this.output;
    const service = this.#service;
    if (!service) return { tokens, cost_usd: cost };
    // The AI program reckons with Claude's prices, whoever answers it.
    const read = {
      input_tokens: usage.input,
      output_tokens: usage.output,
      cache_creation_input_tokens: usage.cache_write,
      cache_read_input_tokens: usage.cache_read,
    };
    return { tokens, cost_usd: usageRow("", read, otherPrice(service)).cost_usd, service: service.name };
  }

  /** Asks it to end, and ends it by force when it doesn't. */
  kill(why: string): void {
    if (this.ended || this.killed !== undefined) return;
    this.killed = why;
    if (!this.#child) return void this.#finish(null);
    this.unseat();
    void askTreeToEnd(this.#child);
    this.#hardKill = setTimeout(() => void this.killNow(why), HARD_KILL_MS).unref();
  }

  async killNow(why: string): Promise<void> {
    if (this.ended) return;
    this.killed ??= why;
    this.unseat();
    if (this.#child) await endTree(this.#child);
    this.#finish(null);
  }

  #listen(child: ChildProcessWithoutNullStreams, transcript: string): void {
    child.on("error", (error: NodeJS.ErrnoException) => this.#finish(null, `${error.code} ${error.message}`));
    // The processes that the session left behind would run on, and keep its output open.
    child.on("exit", () => endGroup(child));
    child.on("close", (code) => this.#finish(code));
    // A program that ends without reading its brief is judged by its end.
    child.stdin.on("error", () => {});
    child.stderr.setEncoding("utf8").on("data", (piece: string) => this.output.pushErrors(piece));
    child.stdout.setEncoding("utf8").on("data", (piece: string) => this.#read(piece));
    this.#transcript = createWriteStream(transcript, { flags: "a", mode: OWNER_ONLY })
      .on("drain", () => child.stdout.resume())
      .on("error", () => {
        this.#transcript = undefined;
        child.stdout.resume();
      });
  }

  #read(piece: string): void {
    const lines = this.output.push(piece);
    if (lines.length === 0 || !this.#transcript) return;
    // A session that writes faster than the disk waits for the disk.
    if (!this.#transcript.write(`${lines.join("\n")}\n`)) this.#child?.stdout.pause();
  }

  #finish(exitCode: number | null, startError?: string): void {
    if (this.ended) return;
    this.ended = true;
    this.unseat();
    clearTimeout(this.#hardKill);
    this.#read("\n");
    this.#child?.stdout?.destroy();
    this.#child?.stderr?.destroy();
    this.#transcript?.end();
    this.#transcript = undefined;
    this.#resolve({
      exitCode,
      failure: failureOf(this.output.tail, { exitCode, startError, service: this.#service?.name }),
    });
  }
}
