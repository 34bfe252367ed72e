import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { setTimeout as wait } from "node:timers/promises";

// A socket, because the system lets go of it when its process ends, however that ends. It is reached from the project's
// folder, since the system takes only short paths for one.
const id = () => createHash("sha256").update(process.cwd().toLowerCase()).digest("hex").slice(0, 16);
const DOOR = process.platform === "win32" ? `\\\\.\\pipe\\zuvara-busy-${id()}` : ".busy";

const isHeld = () =>
  new Promise((resolve) => {
    const socket = connect(DOOR, () => resolve(true)).on("error", () => resolve(false));
    socket.on("connect", () => socket.destroy());
  });

async function takeTurn() {
  for (;;) {
    const server = createServer((socket) => socket.destroy());
    const error = await new Promise((done) => server.once("error", done).listen(DOOR, () => done(undefined)));
    // Where the disk can't hold sockets, nobody waits for a turn.
    if (error?.code !== "EADDRINUSE") return server;
    if (await isHeld()) await wait(200);
    else rmSync(DOOR, { force: true });
  }
}

/** Does what only one process at a time may do in this folder. */
export async function inTurn(work) {
  const server = await takeTurn();
  try {
    return await work();
  } finally {
    server.close();
  }
}
