/*
 * Runs the checks from the quickest to stop at to the slowest, and answers 1 at the first stage
 * that fails. The build comes before both Vitest runs, and words on the command line skip
 * everything but Vitest.
 */
import { needBrowser } from "./browser.mjs";
import { build } from "./build.mjs";
import { check } from "./check.mjs";
import { runChild } from "./child.mjs";
import { types } from "./types.mjs";

const tool = (name) => `node_modules/${name}`;

async function vitest(args) {
  const stdio = ["ignore", "inherit", "inherit"];
  return (await runChild(process.execPath, [tool("vitest/vitest.mjs"), "run", ...args], { stdio })) === 0;
}

/** Everything that CI runs: types, lint and imports between rooms, unit tests, end-to-end tests. */
export async function test(only) {
  if (only.length > 0) return (await vitest(only)) ? 0 : 1;
  const browser = needBrowser();
  // Set on this process, so that the Vitest processes started below inherit it; a value that the
  // user gave stays.
  process.env.ZUV_BROWSER ??= browser;
  const checks = await Promise.all([
    check("format, lint, imports between rooms", [tool("@biomejs/biome/bin/biome"), "ci", "--error-on-warnings", "."]),
    types(),
  ]);
  if (checks.includes(false)) return 1;
  await build();
  if (!(await vitest([]))) return 1;
  if (!(await vitest(["--config", "test/e2e/vitest.config.ts"]))) return 1;
  return 0;
}
