import { createHash } from "node:crypto";
import { realpathSync } from "node:fs";
import { connect } from "node:net";
import { homedir } from "node:os";
import { join } from "node:path";

// As desktop/application.ts has it, which nothing here can read before the packages are installed.
function dataFolder() {
  const { ZUV_USER_DATA_DIR, APPDATA, XDG_CONFIG_HOME } = process.env;
  if (ZUV_USER_DATA_DIR) return ZUV_USER_DATA_DIR;
  if (process.platform === "win32") return join(APPDATA ?? join(homedir(), "AppData", "Roaming"), "Zuvara");
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", "Zuvara");
  return join(XDG_CONFIG_HOME || join(homedir(), ".config"), "Zuvara");
}

function lockOf(folder) {
  if (process.platform !== "win32") return join(folder, "lock");
  return `\\\\.\\pipe\\${createHash("sha256").update(folder).digest("hex").slice(0, 24)}`;
}

/** Hands this start over to the program that runs with the same data; answers whether there is one. */
export function handOver(args) {
  let folder;
  try {
    folder = realpathSync.native(dataFolder());
  } catch {
    return false;
  }
  return new Promise((resolve) => {
    let alive = false;
    const socket = connect(lockOf(folder), () => {
      alive = true;
      socket.end(JSON.stringify({ args, folder: process.cwd() }));
    });
    socket.setTimeout(3000, () => socket.destroy());
    socket.on("error", () => {});
    socket.on("close", () => resolve(alive));
  });
}
