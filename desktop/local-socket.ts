import { chmodSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { connect, type Server, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";

// The system takes little over 100 bytes for a socket's path, and Node may cut a longer one without a word. Such a socket
// still lies in its own folder, where only the folder's owner can put one: each process reaches it through a link of its
// own, so that there is no shared name in the temporary folder to agree on, and none for another user to take.

const fits = (path: string): boolean => Buffer.byteLength(path) < 100;

function shortWay(address: string): { path: string; remove: () => void } {
  if (process.platform === "win32" || fits(address)) return { path: address, remove: () => {} };
  const name = basename(address);
  const parent = fits(join(tmpdir(), "way-XXXXXX", "to", name)) ? tmpdir() : "/tmp";
  const own = mkdtempSync(join(parent, "way-"));
  // The process's file mask may have taken some of the owner's rights.
  chmodSync(own, 0o700);
  symlinkSync(resolve(dirname(address)), join(own, "to"));
  return { path: join(own, "to", name), remove: () => rmSync(own, { recursive: true, force: true }) };
}

/** Listens at a socket's path of any length, or at a named pipe. */
export function listenAt(server: Server, address: string): void {
  const { path, remove } = shortWay(address);
  // The link stays as long as the server, which removes its socket by this path.
  const done = () => {
    process.off("exit", done);
    remove();
  };
  if (path !== address) process.once("exit", done);
  server.once("close", done).once("error", () => server.listening || done());
  server.listen(path);
}

/** Connects to a socket's path of any length, or to a named pipe. */
export function connectTo(address: string): Socket {
  const { path, remove } = shortWay(address);
  try {
    // `connect` reads the path at once, so the link can be removed right after it.
    return connect(path);
  } finally {
    remove();
  }
}
