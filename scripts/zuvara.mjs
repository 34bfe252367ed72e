#!/usr/bin/env node
// The one door to the project: start, demo, build, types, test, bench. Each works as the first command in a fresh
// clone, so this file uses nothing but Node itself until the packages are there.
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { installPackages } from "./install.mjs";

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
// A signal to npm may end npm and its shell and reach nobody below them.
if (process.env.npm_lifecycle_event) {
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, "SIGTERM");
  }, 500).unref();
}
try {
  installPackages(root);
  process.exitCode = (await command()) ?? 0;
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}
