/*
 * Keeps one TCP connection to a server and exchanges text lines over it. start() makes the first
 * attempt, and the close of a socket schedules another one unless stop() has set the away flag. On
 * connecting, the greeting is written before the opened hook runs; complete lines then go to the
 * received hook. drop() cuts the connection but leaves the retry on.
 */
import { connect, type Socket } from "node:net";

interface LineHooks {
  greeting: () => string;
  opened: () => void;
  received: (line: string) => void;
}

/** The expert's end of the connection: it comes back by itself until it is told to stay away. */
export class Line {
  readonly #host: string;
  readonly #port: number;
  readonly #retryMs: number;
  readonly #hooks: LineHooks;
  #socket: Socket | undefined;
  #retry: NodeJS.Timeout | undefined;
  #away = true;
  #open = false;

  constructor(host: string, port: number, retryMs: number, hooks: LineHooks) {
    this.#host = host;
    this.#port = port;
    this.#retryMs = retryMs;
    this.#hooks = hooks;
  }

  get open(): boolean {
    return this.#open;
  }

  /** Answers when the first attempt has ended, either way. */
  start(): Promise<void> {
    if (!this.#away) return Promise.resolve();
    this.#away = false;
    return new Promise((ended) => this.#connect(ended));
  }

  stop(): Promise<void> {
    // Set before the socket is destroyed, because the close handler reads it to decide on another
    // attempt.
    this.#away = true;
    clearTimeout(this.#retry);
    const socket = this.#socket;
    if (!socket || socket.destroyed) return Promise.resolve();
    return new Promise((closed) => {
      socket.once("close", () => closed());
      socket.destroy();
    });
  }

  drop(): void {
    this.#open = false;
    this.#socket?.destroy();
  }

  write(line: string): void {
    // Lines written while disconnected are lost, not queued.
    if (this.#open) this.#socket?.write(`${line}\n`);
  }

  #connect(ended?: () => void): void {
    const socket = connect(this.#port, this.#host);
    this.#socket = socket;
    socket.setEncoding("utf8").setNoDelay(true);
    let rest = "";
    socket.on("connect", () => {
      this.#open = true;
      this.write(this.#hooks.greeting());
      this.#hooks.opened();
      ended?.();
    });
    socket.on("data", (text: string) => {
      // A chunk can end in mid-line: after PI, a chunk of NG, a newline and PO gives the line PING
      // and keeps PO for later.
      const lines = (rest + text).split("\n");
      rest = lines.pop() ?? "";
      // Asked again for each line, as the hook may call drop(), and the remaining lines are then
      // skipped.
      for (const line of lines) if (line && this.#socket === socket && this.#open) this.#hooks.received(line);
    });
    // what went wrong shows in the close that follows
    socket.on("error", () => {});
    socket.on("close", () => {
      this.#open = false;
      ended?.();
      if (!this.#away) this.#retry = setTimeout(() => this.#connect(), this.#retryMs);
    });
  }
}
