import { createServer, type IncomingMessage, type RequestListener, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

/** One request as it came in. */
export interface Asked {
  method: string;
  path: string;
  query: URLSearchParams;
  headers: Readonly<Record<string, string>>;
  /** The JSON body; the text itself when it is none; undefined without a body. */
  // biome-ignore lint/suspicious/noExplicitAny: tests read the fields that they expect
  body: any;
}

type Respond = (asked: Asked, response: ServerResponse) => void | Promise<void>;

/** A server on the loopback address that remembers what it was asked. */
export class SimulatedService {
  readonly asked: Asked[] = [];
  readonly #server: Server;
  readonly #scheme: string;

  constructor(respond: Respond, make = (listener: RequestListener): Server => createServer(listener), scheme = "http") {
    this.#scheme = scheme;
    this.#server = make(async (request, response) => {
      const asked = await read(request);
      this.asked.push(asked);
      try {
        await respond(asked, response);
      } catch (error) {
        if (!response.headersSent) answer(response, 500, { message: (error as Error).message });
        else response.destroy();
      }
    });
    // Idle connections stay open: on a busy machine, a request could come just as one is closed.
    this.#server.keepAliveTimeout = 0;
  }

  async listen(): Promise<this> {
    await new Promise<void>((listening) => this.#server.listen(0, "127.0.0.1", listening));
    return this;
  }

  get url(): string {
    return `${this.#scheme}://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    this.#server.closeAllConnections();
    await new Promise((closed) => this.#server.close(closed));
  }
}

async function read(request: IncomingMessage): Promise<Asked> {
  let text = "";
  for await (const piece of request.setEncoding("utf8")) text += piece;
  const url = new URL(request.url ?? "/", "http://localhost");
  return {
    method: request.method ?? "GET",
    path: url.pathname,
    query: url.searchParams,
    headers: request.headers as Record<string, string>,
    body: text === "" ? undefined : parsed(text),
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

export function answer(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
}

/** How a scripted answer may go wrong or take its time, for every model service. */
export interface StreamFaults {
  /** An HTTP error in place of the answer. */
  status?: number;
  error?: string;
  /** Ms before each event. */
  pace?: number;
  /** Cuts the connection after so many events. */
  breakAfter?: number;
}

/** Writes the events of a stream, in time, until the script or the reader breaks it off. */
export async function stream(response: ServerResponse, events: readonly string[], faults: StreamFaults): Promise<void> {
  response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-cache" });
  response.flushHeaders();
  for (const [index, event] of events.entries()) {
    if (faults.pace) await new Promise((next) => setTimeout(next, faults.pace));
    if (response.destroyed) return;
    if (index === faults.breakAfter) {
      // let what was written arrive before the line goes
      await new Promise((next) => setTimeout(next, 10));
      response.destroy();
      return;
    }
    response.write(event);
  }
  response.end();
}

/** The arguments of a call as they go out: a text as it is, whole or not. */
export const jsonOf = (input: object | string): string => (typeof input === "string" ? input : JSON.stringify(input));

/** Text in pieces as a model streams them, about a word each. */
export function pieces(text: string): string[] {
  return text.match(/\s*\S+\s*$|\s*\S+/g) ?? (text ? [text] : []);
}
