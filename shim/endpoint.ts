import { createHash } from "node:crypto";
import type { Socket } from "node:net";
import { join } from "node:path";

/** The first word of every connection; the key of the data folder follows it. */
export const HELLO = "ZUV-MCP 1";
export const KEY_FILE = "mcp.key";

/** The words by which the terminal's AI programs tell how their turns go. */
export const NOTES = ["ask", "resume", "stop", "prompt"] as const;
export type Note = (typeof NOTES)[number];

/** The variable that tells all that runs in a terminal's session which one that is. */
export const TERMINAL_SESSION = "ZUV_TERMINAL_SESSION";

/** The word by which an AI program in the terminal asks for the key of the service that it was pointed at. */
export const ASK_KEY = "provider-key";

/** A desk's session proves with such a token which seat it has. */
export const SEAT_TOKEN = /^[0-9a-f]{48}$/;

/** Where the running program listens for AI clients: one address for each data folder. */
export function endpointFor(userData: string, platform: NodeJS.Platform = process.platform): string {
  if (platform !== "win32") return join(userData, "mcp.sock");
  const id = createHash("sha256").update(userData.toLowerCase(), "utf8").digest("hex").slice(0, 16);
  return `\\\\.\\pipe\\zuvara-${id}`;
}

const MAX_LINE = 512;

/**
 * The first line that the other side sends; none when it hangs up, takes too long or sends too much without an end. What
 * came behind the line is read next from the socket, which is paused.
 */
export function firstLine(socket: Socket, limitMs: number): Promise<string | undefined> {
  return new Promise((resolve) => {
    let read = Buffer.alloc(0);
    const done = (line?: string) => {
      clearTimeout(timer);
      socket.off("data", take).off("close", gone).pause();
      resolve(line);
    };
    const gone = () => done();
    const take = (bytes: Buffer) => {
      read = Buffer.concat([read, bytes]);
      const end = read.indexOf("\n");
      if (end < 0 && read.length <= MAX_LINE) return;
      done(end < 0 ? undefined : read.toString("utf8", 0, end).trim());
      const rest = read.subarray(end + 1);
      if (end >= 0 && rest.length > 0) socket.unshift(rest);
    };
    const timer = setTimeout(gone, limitMs);
    socket.on("data", take).on("close", gone);
  });
}
