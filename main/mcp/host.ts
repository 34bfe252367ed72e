import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { chmodSync, existsSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server, type Socket } from "node:net";
import { join } from "node:path";
import { replaceFile } from "../../core/replace-file.ts";
import { connectTo, listenAt } from "../../desktop/local-socket.ts";
import { ASK_KEY, endpointFor, firstLine, HELLO, KEY_FILE, NOTES, type Note, SEAT_TOKEN } from "../../shim/endpoint.ts";
import { sameSecret } from "../same-secret.ts";
import { type Client, type SeatGrant, type SessionHooks, serveClient } from "./client-session.ts";

const HANDSHAKE_MS = 5000;
const KEY = /^[0-9a-f]{64}$/;
const OWNER_ONLY = 0o600;
const WINDOWS = process.platform === "win32";

export interface McpHostOptions extends SessionHooks {
  userData: string;
  /** In place of the data folder's own address. */
  endpoint?: string;
  /** Who sits in the seats of the desks. A token belongs to the first connection that shows it. */
  seats?: { bind: (token: string, connection: string) => SeatGrant | undefined };
  /** An AI program in this session of the terminal tells how its turn goes. */
  onNote?: (source: "terminal", note: Note, session: number) => void;
  onClients?: (count: number) => void;
  /** The key of the service that works in Anthropic's place. */
  providerKey?: () => string | undefined;
}

/**
 * The door for AI clients outside this process. Whoever shows the key of the data folder is served the tools under the
 * name of its kind, so that what it does is governed and noted as its own; everyone else is turned away without a word.
 */
export class McpHost {
  readonly endpoint: string;
  readonly #options: McpHostOptions;
  readonly #open = new Set<Socket>();
  readonly #served = new Set<Socket>();
  /** Connections of outside clients, by the name that each gives itself. */
  readonly #outside = new Map<Socket, string>();
  readonly #shutOut = new Set<string>();
  #server: Server | undefined;
  #key = "";

  constructor(options: McpHostOptions) {
    this.#options = options;
    this.endpoint = options.endpoint ?? endpointFor(options.userData);
  }

  get clients(): number {
    return this.#served.size;
  }

  /**
   * Ends the connections of the outside client with this name, and serves it no more until it is let in. "unsure": none
   * has this name, but one whose name isn't known is connected and may be the one.
   */
  shutOut(name: string): "ended" | "unsure" | "none" {
    this.#shutOut.add(name);
    const own = [...this.#outside].filter(([, named]) => named === name);
    for (const [socket] of own) socket.destroy();
    if (own.length > 0) return "ended";
    return this.#outside.size > 0 ? "unsure" : "none";
  }

  letIn(name: string): void {
    this.#shutOut.delete(name);
  }

  async start(): Promise<void> {
    const { userData, log } = this.#options;
    this.#key = ensureKey(userData);
    if (!WINDOWS && existsSync(this.endpoint)) {
      if (await answers(this.endpoint)) throw new Error("another app instance already serves the MCP socket");
      rmSync(this.endpoint, { force: true });
    }
    const server = createServer({ allowHalfOpen: true }, (socket) => {
      this.#accept(socket).catch((error) => {
        log(`mcp host: could not serve a client (${(error as Error).message})`);
        socket.destroy();
      });
    });
    await listenForOwner(server, this.endpoint);
    server.on("error", (error) => log("mcp host:", error));
    this.#server = server;
    log("mcp host listening on", this.endpoint);
  }

  async stop(): Promise<void> {
    const server = this.#server;
    if (!server) return;
    this.#server = undefined;
    const closed = new Promise((resolve) => server.close(resolve));
    for (const socket of this.#open) socket.destroy();
    await closed;
    if (!WINDOWS) rmSync(this.endpoint, { force: true });
  }

  async #accept(socket: Socket): Promise<void> {
    const { onNote, seats, log } = this.#options;
    this.#open.add(socket);
    socket.once("close", () => this.#open.delete(socket));
    // A broken connection also closes, and that is all there is to do.
    socket.on("error", () => {});

    const line = await firstLine(socket, HANDSHAKE_MS);
    if (line === undefined || socket.destroyed) return void socket.destroy();
    const [key, word = "", session] = line.startsWith(`${HELLO} `) ? line.slice(HELLO.length + 1).split(" ") : [""];
    if (!sameSecret(key, this.#key)) {
      log("mcp host: client refused (wrong key)");
      return void socket.destroy();
    }

    const note = NOTES.find((note) => word === `note:${note}`);
    if (note) {
      socket.write("OK\n");
      socket.destroySoon();
      try {
        onNote?.("terminal", note, Number(session));
      } catch (error) {
        log("mcp host:", error);
      }
      return;
    }

    if (word === ASK_KEY) {
      socket.end(`${this.#options.providerKey?.() ?? ""}\n`);
      return;
    }

    if (word === "terminal") return this.#serve(socket, { source: word, terminal: Number(session) });
    if (!SEAT_TOKEN.test(word)) return this.#serve(socket, { source: "mcp" });
    const connection = randomBytes(8).toString("hex");
    const grant = seats?.bind(word, connection);
    if (!grant) {
      log("mcp host: client refused (team token unknown, expired or already in use)");
      return void socket.destroy();
    }
    const seat = { ...grant, holds: () => seats!.bind(word, connection) !== undefined };
    await this.#serve(socket, { source: grant.source, seat });
  }

  async #serve(socket: Socket, client: Client): Promise<void> {
    const { source } = client;
    const { seats, onClients, providerKey, log, ...hooks } = this.#options;
    this.#served.add(socket);
    if (source === "mcp") this.#outside.set(socket, "");
    const onName = (name: string) => {
      if (!this.#outside.has(socket)) return;
      this.#outside.set(socket, name);
      if (this.#shutOut.has(name)) socket.destroy();
    };
    socket.once("close", () => {
      this.#served.delete(socket);
      this.#outside.delete(socket);
      onClients?.(this.clients);
      log(`mcp host: client left (${this.clients})`);
    });
    onClients?.(this.clients);
    log(`mcp host: client connected (${this.clients}) from ${source}`);
    socket.write("OK\n");
    await serveClient(socket, client, { ...hooks, onName, log });
    socket.resume();
  }
}

/** The key that a client must show. It stays the same as long as its file holds one, so that clients needn't start anew. */
function ensureKey(userData: string): string {
  const file = join(userData, KEY_FILE);
  const kept = existsSync(file) ? readFileSync(file, "utf8").trim() : "";
  const key = KEY.test(kept) ? kept : randomBytes(32).toString("hex");
  if (key !== kept) replaceFile(file, `${key}\n`, OWNER_ONLY);
  chmodSync(file, OWNER_ONLY);
  return key;
}

/** Whether a program serves this socket; what a killed one left behind doesn't answer. */
async function answers(endpoint: string): Promise<boolean> {
  const socket = connectTo(endpoint);
  try {
    await once(socket, "connect");
    return true;
  } catch {
    return false;
  } finally {
    socket.destroy();
  }
}

async function listenForOwner(server: Server, endpoint: string): Promise<void> {
  // The socket appears within this call. With a later chmod alone, others could open it for a moment.
  const before = process.umask(0o177);
  try {
    listenAt(server, endpoint);
  } finally {
    process.umask(before);
  }
  await once(server, "listening");
  if (!WINDOWS) chmodSync(endpoint, OWNER_ONLY);
}
