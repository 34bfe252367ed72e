/*
 * Lets tests speak to the program's MCP endpoint, as raw bytes or as a proper client. joinEndpoint
 * opens a socket, greets with the key and, once OK has come back, turns the socket into a
 * transport for a client; connected does that last step for any transport.
 */
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";

/**
 * The key becomes part of a greeting of one line, which a line end from the file would cut in two.
 */
export const keyOf = (userData: string): string => readFileSync(join(userData, "mcp.key"), "utf8").trim();

/** Sends the bytes, and answers all that comes until the other side closes. */
export async function knock(endpoint: string, bytes: string): Promise<string> {
  // A failed connection emits an error and then closes. The empty listener keeps the error from
  // ending the test, and the caller gets what was heard until then, perhaps nothing.
  const socket = connect(endpoint).on("error", () => {});
  socket.write(bytes);
  let heard = "";
  socket.on("data", (chunk) => (heard += chunk));
  await once(socket, "close");
  return heard;
}

/** An AI client that speaks to the program without the shim between them. */
export async function joinEndpoint(endpoint: string, key: string, word = "", name?: string): Promise<Client> {
  const socket = connect(endpoint);
  socket.write(`ZUV-MCP 1 ${key} ${word}\n`);
  const [answer] = (await once(socket, "data")) as [Buffer];
  // The first chunk has to be this line and nothing more, because what follows belongs to the
  // client.
  if (String(answer) !== "OK\n") throw new Error(`answered ${answer}`);
  return connected(overSocket(socket), name);
}

export async function connected(transport: Transport, name = "stranger"): Promise<Client> {
  const client = new Client({ name, version: "1" });
  await client.connect(transport);
  return client;
}

/** The library's line framing works for either side. */
function overSocket(socket: Socket): Transport {
  const lines = new StdioServerTransport(socket, socket);
  // Kept before close is replaced, so that the new one can call it without calling itself.
  const close = lines.close.bind(lines);
  lines.close = async () => {
    socket.destroy();
    await close();
  };
  // When the other side hangs up, the transport is closed too, and with it the client learns of
  // the end.
  socket.once("close", () => void close());
  return lines;
}

export interface ToolAnswer {
  text: string;
  failed: boolean;
}

export async function callTool(client: Client, name: string, args: Record<string, unknown> = {}): Promise<ToolAnswer> {
  const { content, isError } = await client.callTool({ name, arguments: args });
  // Takes the first part of the content alone, which has to be a text. A missing isError counts as
  // success.
  return { text: (content as { text: string }[])[0].text, failed: isError === true };
}
