import { once } from "node:events";
import { readFileSync, realpathSync } from "node:fs";
import type { Socket } from "node:net";
import { join } from "node:path";
import { userDataFolder } from "../desktop/application.ts";
import { connectTo } from "../desktop/local-socket.ts";
import { ASK_KEY, endpointFor, firstLine, HELLO, KEY_FILE, NOTES, SEAT_TOKEN, TERMINAL_SESSION } from "./endpoint.ts";

// What an AI client starts as its MCP server. It joins the client to the running program and then only copies bytes;
// without the program it tells the AI so. It has no translator: its few words are Indonesian.

const HANDSHAKE_MS = 4000;
const NOTE_MS = 2000;
const SOURCE = /^[a-z]{1,16}$/;

/** Fails when the program never ran with this data folder. */
function door(): { endpoint: string; key: string } {
  const userData = realpathSync.native(userDataFolder("Zuvara"));
  const key = readFileSync(join(userData, KEY_FILE), "utf8").trim();
  return { endpoint: process.env.ZUV_MCP_ENDPOINT || endpointFor(userData), key };
}

/** The session of the program's terminal in which this runs, if any. */
const session = () => Number(process.env[TERMINAL_SESSION]) || "";

/** Whom this process speaks for: a desk's seat before a kind of client. */
function caller(): string {
  const { ZUV_MCP_TOKEN: token = "", ZUV_MCP_SOURCE: source = "" } = process.env;
  if (SEAT_TOKEN.test(token)) return ` ${token}`;
  return SOURCE.test(source) ? ` ${source} ${session()}` : "";
}

/** A connection to the program that has let this client in, or why there is none. */
async function enter(): Promise<Socket | string> {
  let endpoint: string;
  let key: string;
  try {
    ({ endpoint, key } = door());
  } catch {
    return "Aplikasi Zuvara belum pernah dibuka di komputer ini.";
  }
  const socket = connectTo(endpoint);
  try {
    await once(socket, "connect");
  } catch {
    return "Aplikasi Zuvara tidak sedang terbuka.";
  }
  // An error also closes the connection; the "close" listener handles it.
  socket.on("error", () => {});
  socket.write(`${HELLO} ${key}${caller()}\n`);
  if ((await firstLine(socket, HANDSHAKE_MS)) !== "OK") {
    socket.destroy();
    return "Aplikasi menolak sambungan (kunci tidak cocok). Buka ulang aplikasi.";
  }
  return socket;
}

/** The program may have been opened since. */
async function whyAlone(): Promise<string | undefined> {
  const found = await enter();
  if (typeof found === "string") return found;
  found.destroy();
  return undefined;
}

/** Copies bytes between the client and the program until one of them ends. */
function joinClient(socket: Socket): void {
  // The client may keep our input open for good, so the end doesn't wait for it, only for what is still to be read.
  socket.once("close", (failed) => process.stdout.write("", () => process.exit(failed ? 1 : 0)));
  process.stdout.on("error", () => process.exit(0));
  process.stdin.pipe(socket);
  socket.pipe(process.stdout);
}

/** Tells the program how an AI's turn goes. The hook that runs this must never be held up or fail. */
function tell(note: string | undefined): void {
  const leave = () => process.exit(0);
  if (!NOTES.some((known) => known === note)) leave();
  setTimeout(leave, NOTE_MS);
  try {
    const { endpoint, key } = door();
    const socket = connectTo(endpoint).once("connect", () =>
      socket.write(`${HELLO} ${key} note:${note} ${session()}\n`),
    );
    socket.once("data", leave).once("close", leave).once("error", leave);
  } catch {
    leave();
  }
}

/** Prints the key for the AI program that asks, so that it stands in no file and in no environment. */
async function printKey(): Promise<void> {
  const { endpoint, key } = door();
  const socket = connectTo(endpoint).once("connect", () => socket.write(`${HELLO} ${key} ${ASK_KEY}\n`));
  socket.on("error", () => {});
  const answer = await firstLine(socket, HANDSHAKE_MS);
  socket.destroy();
  if (answer) process.stdout.write(`${answer}\n`);
  else process.exitCode = 1;
}

const noteAt = process.argv.indexOf("--note");
if (noteAt >= 0) {
  tell(process.argv[noteAt + 1]);
} else if (process.argv.includes("--key")) {
  await printKey();
} else {
  const found = await enter();
  if (typeof found === "string") {
    process.stderr.write(`[zuvara-mcp] ${found}\n`);
    const { serveAlone } = await import("./no-program.ts");
    await serveAlone(whyAlone);
  } else joinClient(found);
}
