#!/usr/bin/env node
// The one door to the project: start, demo, build, types, test, bench. Each works as the first command in a fresh
// clone, so this file uses nothing but Node itself until the packages are there.
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { isBuilt } from "./build.mjs";
import { runChild } from "./child.mjs";
import { install, nodeForProgram } from "./install.mjs";
import { handOver } from "./running.mjs";

const root = join(dirname(fileURLToPath(import.meta.url)), "..");
process.chdir(root);

const commands = {
  start: async () => (await import("./run.mjs")).start(),
  demo: async () => (await import("./run.mjs")).demo(),
  build: async () => (await import("./build.mjs")).build({ force: true }),
  types: async () => ((await (await import("./types.mjs")).types()) ? 0 : 1),
  test: async () => (await import("./test.mjs")).test(process.argv.slice(3)),
  bench: async () => (await import("./bench.mjs")).bench(process.argv.slice(3)),
};

const command = commands[process.argv[2]];
if (!command) {
  console.error(`Usage: node scripts/zuvara.mjs ${Object.keys(commands).join(" | ")}`);
  process.exit(2);
}

/** Runs the same command on another Node. `main/ai-clients/shim-command.ts` says what ZUV_USERS_NODE is for. */
const goOnWith = (node) =>
  runChild(node, process.argv.slice(1), {
    stdio: ["inherit", "inherit", "inherit", "ipc"],
    env: { ...process.env, ZUV_USERS_NODE: process.execPath },
  });

const end = () => process.kill(process.pid, "SIGTERM");
// If the process that started this one is killed outright, end too.
if (process.connected) {
  process.on("disconnect", end);
  process.channel.unref();
}
// A signal to npm may end only npm and its shell, so watch for the parent's end.
if (process.env.npm_lifecycle_event) {
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    end();
  }, 500).unref();
}

/**
 * A second start only shows the window of the first. It installs and builds nothing: that would take files away that the
 * running program still reads. Answers the exit code when there is nothing left to do.
 */
async function showRunning() {
  if (process.argv[2] !== "start" || !(await handOver(process.argv.slice(3)))) return undefined;
  if (isBuilt()) return 0;
  console.error("Zuvara is still running as it was before this update. Quit it, then start it again.");
  return 1;
}

try {
  const code = await showRunning();
  if (code !== undefined) process.exit(code);
  await install();
  const node = nodeForProgram();
  process.exitCode = (await (node === process.execPath ? command() : goOnWith(node))) ?? 0;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
