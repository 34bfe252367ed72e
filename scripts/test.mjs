import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { needBrowser } from "./browser.mjs";
import { build } from "./build.mjs";

const tool = (name) => `node_modules/${name}`;
const TYPE_CHECKS = ["tsconfig.json", "tsconfig.pure.json", "window/tsconfig.json", "window/tsconfig.test.json"];

/** Answers whether the command succeeded; its output comes as one piece, so that checks can run side by side. */
function check(title, args) {
  return new Promise((resolve) => {
    const started = performance.now();
    const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "pipe"] });
    let output = "";
    child.stdout.on("data", (chunk) => (output += chunk));
    child.stderr.on("data", (chunk) => (output += chunk));
    child.on("close", (code) => {
      const seconds = ((performance.now() - started) / 1000).toFixed(1);
      console.log(`${code === 0 ? "ok    " : "FAILED"} ${title} (${seconds} s)`);
      if (code !== 0) console.log(output);
      resolve(code === 0);
    });
  });
}

function vitest(args) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [tool("vitest/vitest.mjs"), "run", ...args], {
      stdio: ["ignore", "inherit", "inherit"],
    });
    child.on("close", (code) => resolve(code === 0));
  });
}

/** Everything that CI runs: types, lint and imports between rooms, unit tests, end-to-end tests. */
export async function test(only) {
  if (only.length > 0) return (await vitest(only)) ? 0 : 1;
  const browser = needBrowser();
  process.env.ZUV_BROWSER ??= browser;
  const checks = await Promise.all([
    check("format, lint, imports between rooms", [tool("@biomejs/biome/bin/biome"), "ci", "."]),
    ...TYPE_CHECKS.map((project) => check(`types of ${project}`, [tool("typescript/bin/tsc"), "-p", project])),
  ]);
  if (checks.includes(false)) return 1;
  await build();
  if (!(await vitest([]))) return 1;
  if (existsSync("test/e2e") && !(await vitest(["--config", "test/e2e/vitest.config.ts"]))) return 1;
  return 0;
}
