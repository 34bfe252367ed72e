import { createHash } from "node:crypto";
import {
  accessSync,
  chmodSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join, resolve } from "node:path";
import { runChild } from "./child.mjs";
import { inTurn } from "./turn.mjs";

const [major, minor] = process.versions.node.split(".").map(Number);
const isAtLeast = (least, part) => major > least || (major === least && minor >= part);

/** Whether the program and its tools run on this Node. An older one dies of SQLite's module without a word. */
const isNewEnough = isAtLeast(22, 12);
/** Where a Node of the program's own is installed for a computer that has an older one. */
const OWN_NODE = "node";

// Every binary comes inside its package: nothing is compiled, and nothing is fetched from elsewhere.
const NPM = "npm ci --ignore-scripts --no-audit --no-fund --no-progress --no-update-notifier --loglevel=error";

const stampFile = (folder) => join(folder, "node_modules", ".installed");

const stampOf = (folder) =>
  createHash("sha256")
    .update(readFileSync(join(folder, "package-lock.json")))
    .update(`${process.platform} ${process.arch}`)
    .digest("hex");

const isMissing = (folder) =>
  !existsSync(stampFile(folder)) || readFileSync(stampFile(folder), "utf8") !== stampOf(folder);

/** Answers whether it went well. */
async function installFolder(folder) {
  // If npm is killed half-way, the stamp of the install before must not stand for this one.
  rmSync(stampFile(folder), { force: true });
  // On Windows npm is a script, which only a shell starts; elsewhere the shell makes way for npm, which signals then reach.
  const command = process.platform === "win32" ? NPM : `exec ${NPM}`;
  const code = await runChild(command, [], { cwd: folder, stdio: ["ignore", "ignore", "inherit"], shell: true });
  if (code === 0) writeFileSync(stampFile(folder), stampOf(folder));
  return code === 0;
}

/** Installs what is missing or was locked anew since the last time: the packages, and a Node where this one is too old. */
export async function install() {
  const missing = () => (isNewEnough ? ["."] : [".", OWN_NODE]).filter(isMissing);
  if (missing().length === 0) return;
  // Under an older Node, npm leaves out packages that the build needs.
  if (!isAtLeast(20, 20)) throw new Error(`Zuvara needs Node.js 20.20 or newer; this is ${process.versions.node}.`);
  console.log("Installing packages …");
  const started = performance.now();
  const done = await inTurn(() => Promise.all(missing().map(installFolder)));
  if (done.includes(false)) throw new Error("The packages could not be installed; what npm says above tells why.");
  console.log(`Installed in ${((performance.now() - started) / 1000).toFixed(1)} s`);
}

/** The Node that runs the program: the one that runs this, or the one that was installed because this is too old. */
export function nodeForProgram() {
  if (isNewEnough) return process.execPath;
  const packages = join(OWN_NODE, "node_modules");
  const name = existsSync(packages) && readdirSync(packages).find((name) => name.startsWith("node-"));
  if (!name) throw new Error("Zuvara runs on Node.js 22.12 or newer: install it, or let `npm run build` fetch it.");
  const node = resolve(packages, name, "bin", process.platform === "win32" ? "node.exe" : "node");
  try {
    accessSync(node, constants.X_OK);
  } catch {
    // The program's folder came here by a USB stick or a cloud, which keep no such rights.
    chmodSync(node, 0o755);
  }
  return node;
}
