import type { ChildProcess } from "node:child_process";
import type { Readable, Writable } from "node:stream";

/** What the browser answers and reports: shaped by its own protocol, checked where a value is used. */
// biome-ignore lint/suspicious/noExplicitAny: the protocol has thousands of records; each caller names the fields it reads
export type Reply = any;

type Listener = (params: Reply, session: string | undefined) => void;

/** One target of the browser (a page, a worker): its calls and its events alone. */
export interface Session {
  readonly id: string;
  send(method: string, params?: object, timeLimit?: number): Promise<Reply>;
  on(event: string, listener: (params: Reply) => void): void;
}

interface Waiting {
  method: string;
  resolve(reply: Reply): void;
  reject(error: Error): void;
  timer: NodeJS.Timeout;
}

/** A call that the browser never answers (a crashed or hung page) must not hold its caller for ever. */
const TIME_LIMIT = 10_000;

interface PipeOptions {
  /** While the window starts: called after every further time limit that a call has waited; `ms` is its whole wait. */
  slow?: (ms: number) => void;
}

/** The browser's DevTools protocol over its private pipe: JSON messages, each ended by a NUL byte. */
export class Pipe {
  readonly #out: Writable;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Set<Listener>>();
  #parts: Buffer[] = [];
  #id = 0;
  #closed = false;
  readonly #slow: PipeOptions["slow"];
  /** Until the window has opened no call has a limit: a busy computer may need minutes for the first ones. */
  starting = true;

  constructor(browser: ChildProcess, { slow }: PipeOptions = {}) {
    this.#slow = slow;
    this.#out = browser.stdio[3] as Writable;
    const input = browser.stdio[4] as Readable;
    // Writing to a browser that has just ended is no fault: what waits is told by close().
    this.#out.on("error", () => this.close());
    input.on("error", () => this.close());
    input.on("data", (chunk: Buffer) => this.#read(chunk));
    input.on("close", () => this.close());
  }

  send(method: string, params: object = {}, session?: string, timeLimit = TIME_LIMIT): Promise<Reply> {
    return new Promise((resolve, reject) => {
      if (this.#closed) return reject(new Error(`${method}: the browser has ended`));
      const id = ++this.#id;
      let waited = 0;
      const timer = setInterval(() => {
        waited += timeLimit;
        if (this.starting) {
          // Only the oldest of the waiting calls reports.
          if (this.#waiting.keys().next().value === id) this.#slow?.(waited);
          return;
        }
        clearInterval(timer);
        this.#waiting.delete(id);
        reject(new Error(`${method}: no answer within ${waited} ms`));
      }, timeLimit);
      this.#waiting.set(id, { method, resolve, reject, timer });
      this.#out.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`);
    });
  }

  on(event: string, listener: Listener): void {
    const known = this.#listeners.get(event);
    if (known) known.add(listener);
    else this.#listeners.set(event, new Set([listener]));
  }

  session(id: string): Session {
    return {
      id,
      send: (method, params, timeLimit) => this.send(method, params, id, timeLimit),
      on: (event, listener) => this.on(event, (params, from) => from === id && listener(params)),
    };
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    for (const { method, reject, timer } of this.#waiting.values()) {
      clearInterval(timer);
      reject(new Error(`${method}: the browser has ended`));
    }
    this.#waiting.clear();
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      this.#parts.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.#parts).toString();
      this.#parts = [];
      start = end + 1;
      this.#take(JSON.parse(text));
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start));
  }

  #take(message: Reply): void {
    if (message.id === undefined) {
      for (const listener of this.#listeners.get(message.method) ?? []) listener(message.params, message.sessionId);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    if (!waiting) return;
    this.#waiting.delete(message.id);
    clearInterval(waiting.timer);
    if (message.error) waiting.reject(new Error(`${waiting.method}: ${message.error.message}`));
    else waiting.resolve(message.result);
  }
}
