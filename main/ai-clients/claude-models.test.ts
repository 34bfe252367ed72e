import { spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installCli } from "../../sim/cli/install.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { unixTest } from "../../test/platform.ts";
import type { CliLaunch } from "./claude-cli.ts";
import { ClaudeModels, cheapestFirst, readModels } from "./claude-models.ts";

let folder: string;
beforeEach(() => {
  folder = freshFolder();
});
// Without this the stubbed HOME and SHELL would reach later tests.
afterEach(() => void vi.unstubAllEnvs());

const answer = (models: unknown) => JSON.stringify({ type: "control_response", response: { response: { models } } });
const values = (models: { value: string }[]) => models.map(({ value }) => value);

unixTest("the user's own CLI is found through their shell, and asked once for all", async () => {
  const models = [
    { value: "opus", displayName: "Opus", resolvedModel: "claude-opus-5-5" },
    { value: "haiku", displayName: "  ", resolvedModel: "claude-haiku-5-5" },
  ];
  installCli(join(folder, "bin"), "claude", { models });
  // The shell's greeting lands on the same output as the answer, so the reader must skip lines
  // that aren't JSON.
  writeFileSync(join(folder, ".bash_profile"), `echo welcome; PATH='${join(folder, "bin")}':$PATH`);
  vi.stubEnv("HOME", folder);
  vi.stubEnv("SHELL", "/bin/bash");
  const cli = new ClaudeModels({ cwd: join(folder, "watch", "room") });
  const [first, second] = await Promise.all([cli.list(), cli.list(true)]);
  expect(first).toEqual({
    live: true,
    models: [
      { value: "haiku", name: "haiku", resolved: "claude-haiku-5-5" },
      { value: "opus", name: "Opus", resolved: "claude-opus-5-5" },
    ],
  });
  // Even a refresh joins a question still under way: both calls get the very same object, not just
  // an equal one.
  expect(second).toBe(first);
});

test("an answer is kept for ten minutes, and outlives a question that fails", async () => {
  let now = 0;
  let asked = 0;
  // The script stays alive after answering, so the list must return on the answer itself, not at
  // the end of the output. `launch` reads the variable at every start, so assigning it later
  // changes what the next child does.
  let script = `console.log(${JSON.stringify(answer([{ value: "sonnet" }]))}); setInterval(() => {}, 1000)`;
  const launch: CliLaunch = ({ cwd }) => {
    asked++;
    return spawn(process.execPath, ["-e", script], { cwd });
  };
  const cli = new ClaudeModels({ cwd: folder, launch, now: () => now, timeoutMs: 5000 });
  const live = { live: true, models: [{ value: "sonnet", name: "sonnet", resolved: "" }] };
  expect(await cli.list()).toEqual(live);
  now = 9 * 60_000;
  expect(await cli.list()).toEqual(live);
  expect(asked).toBe(1);
  script = "process.exit(1)";
  const fallback = await cli.list(true);
  expect([fallback.live, values(fallback.models)]).toEqual([false, ["haiku", "sonnet", "opus"]]);
  // The failed refresh left the kept answer and its time, 0, untouched: at 9 minutes it still
  // counts, at 11 a third question is asked and fails.
  expect(await cli.list()).toEqual(live);
  now = 11 * 60_000;
  expect(await cli.list()).toEqual(fallback);
  expect(asked).toBe(3);
});

test("a CLI that is missing or says nothing is not waited for", async () => {
  const missing: CliLaunch = ({ cwd }) => spawn(join(folder, "missing"), { cwd });
  const silent: CliLaunch = ({ cwd }) => spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"], { cwd });
  const refuses: CliLaunch = () => {
    throw new Error("no CLI");
  };
  // Three ways to fail: an error event after the spawn, the 50 ms limit, and a throw before any
  // process exists.
  for (const launch of [missing, silent, refuses]) {
    expect(await new ClaudeModels({ cwd: folder, launch, timeoutMs: 50 }).list()).toMatchObject({ live: false });
  }
});

test("only names that the CLI takes back are offered, the cheapest first", () => {
  const odd = ["default", "sonnet", "sonnet", "has blank", "-x", 7].map((value) => ({
    value,
    displayName: "x".repeat(80),
  }));
  // The null entry and the number 7 become empty names and are dropped without spoiling the rest;
  // the second "sonnet" is a duplicate, and 80 letters are cut to 60.
  expect(readModels(answer([null, ...odd]))).toEqual([{ value: "sonnet", name: "x".repeat(60), resolved: "" }]);
  for (const line of ["", "{", "null", answer([]), answer({}), '{"type":"system"}'])
    expect(readModels(line)).toBeUndefined();
  const models = ["claude-opus-5", "opus", "claude-haiku-5-5"].map((value) => ({ value, name: value, resolved: "" }));
  // Equal resolved names give equal prices, so the tie puts the short "opus" before the full name.
  models[1].resolved = "claude-opus-5";
  models[0].resolved = "claude-opus-5";
  expect(values(cheapestFirst(models))).toEqual(["claude-haiku-5-5", "opus", "claude-opus-5"]);
});
