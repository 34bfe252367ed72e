import { createServer, type Socket } from "node:net";

/** A server that knows only the lines of the protocol, for the simulated terminal's own tests. */
export class PlainServer {
  port = 0;
  /** Every line that answers no request. */
  readonly lines: string[] = [];
  readonly #server = createServer((socket) => this.#take(socket));
  readonly #answers = new Map<string, (line: string) => void>();
  readonly #watchers = new Set<() => void>();
  #socket: Socket | undefined;
  #id = 0;

  async listen(): Promise<this> {
    await new Promise<void>((listening) => this.#server.listen(0, "127.0.0.1", listening));
    this.port = (this.#server.address() as { port: number }).port;
    return this;
  }

  /** The raw payload of the answer; never ends when none comes. */
  raw(command: string, params: Record<string, unknown> = {}): Promise<string> {
    const id = String(++this.#id);
    const pairs = Object.entries(params).map(([name, value]) => `${name}=${value}`);
    this.#socket?.write(`${id}\t${command}\t${pairs.join(";")}\n`);
    return new Promise((answer) => this.#answers.set(id, answer));
  }

  // biome-ignore lint/suspicious/noExplicitAny: tests read the fields that they expect
  async ask(command: string, params?: Record<string, unknown>): Promise<any> {
    const { ok, data, error } = JSON.parse(await this.raw(command, params));
    if (!ok) throw new Error(error);
    return data;
  }

  /** Ends once a line has come that fits. */
  async line(pattern: RegExp): Promise<string> {
    for (;;) {
      const found = this.lines.find((line) => pattern.test(line));
      if (found) return found;
      await new Promise<void>((came) => this.#watchers.add(came));
    }
  }

  events(kind: string): Record<string, unknown>[] {
    const found = this.lines.filter((line) => line.startsWith("EVT\t")).map((line) => JSON.parse(line.slice(4)));
    return found.filter(({ event }) => event === kind);
  }

  async close(): Promise<void> {
    this.#socket?.destroy();
    await new Promise((closed) => this.#server.close(closed));
  }

  #take(socket: Socket): void {
    this.#socket = socket;
    let rest = "";
    socket.setEncoding("utf8").on("error", () => {});
    socket.on("data", (text: string) => {
      const lines = (rest + text).split("\n");
      rest = lines.pop() ?? "";
      for (const line of lines) {
        const [head] = line.split("\t", 1);
        const answer = this.#answers.get(head);
        this.#answers.delete(head);
        if (answer) answer(line.slice(head.length + 1));
        else this.lines.push(line);
      }
      for (const came of this.#watchers) came();
      this.#watchers.clear();
    });
  }
}
