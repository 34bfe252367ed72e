/*
 * Runs the real start scripts in a temporary folder with a fake npm, and checks when they install,
 * install again or refuse. Each test gets its own copy of the scripts, a lock file and an empty
 * bin folder, which goes first on the PATH so that the fake is found before the real npm. The fake
 * adds a line to a file at each call, and that count tells an install from a start that had
 * nothing to do.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, cpSync, existsSync, mkdirSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { text } from "node:stream/consumers";
import { beforeEach, expect, test } from "vitest";
import { Application } from "../desktop/application.ts";
import { freshFolder } from "./fresh-folder.ts";
import { unixTest } from "./platform.ts";

let folder: string;
beforeEach(() => {
  folder = freshFolder();
  cpSync("scripts", join(folder, "scripts"), { recursive: true });
  writeFileSync(join(folder, "package-lock.json"), "{}");
  mkdirSync(join(folder, "bin"));
});

/** In npm's place: notes that it was called, and then does as told. */
function npm(then: string): void {
  const file = join(folder, "bin", "npm");
  // The call is noted before the given command runs, so an install that fails or is killed counts
  // too.
  writeFileSync(file, `#!/bin/sh\necho "$1" >> calls\nmkdir -p node_modules\n${then}\n`);
  chmodSync(file, 0o755);
}
/**
 * Two calls leave two line ends, and splitting there gives three parts: hence one less.
 */
const calls = () =>
  existsSync(join(folder, "calls")) ? readFileSync(join(folder, "calls"), "utf8").split("\n").length - 1 : 0;

function start(script = 'import("./scripts/install.mjs").then(({ install }) => install())') {
  const env = { ...process.env, PATH: join(folder, "bin") + delimiter + process.env.PATH };
  const child = spawn(process.execPath, ["-e", script], { cwd: folder, env, stdio: "ignore" });
  return { child, code: once(child, "exit").then(([code]) => code) };
}

unixTest("two starts at once install once, and the next one has nothing to install", async () => {
  // The pause keeps the first install under way while the other start arrives.
  npm("sleep 0.5");
  expect(await Promise.all([start().code, start().code])).toEqual([0, 0]);
  expect(await start().code).toBe(0);
  expect(calls()).toBe(1);
});

unixTest("an install that failed or was killed is done again, also when the packages were whole before", async () => {
  npm("");
  expect(await start().code).toBe(0);
  // The same JSON but another text, which is enough to make an install due.
  writeFileSync(join(folder, "package-lock.json"), "{ }");
  npm("exit 1");
  expect(await start().code).toBe(1);
  npm("exec sleep 2");
  const killed = start();
  // The kill waits for the third noted call, so it falls in the midst of the install.
  await expect.poll(calls, { timeout: 10_000 }).toBe(3);
  killed.child.kill("SIGKILL");
  await killed.code;
  // This is the text of the first install, which succeeded. That success must not count any more,
  // so a fourth call is expected.
  writeFileSync(join(folder, "package-lock.json"), "{}");
  npm("");
  expect(await start().code).toBe(0);
  expect(calls()).toBe(4);
});

unixTest("the program's own Node runs again after its folder was copied by a disk that keeps no rights", async () => {
  const bin = join(folder, "node", "node_modules", "node-any", "bin");
  mkdirSync(bin, { recursive: true });
  // Written without the right to execute, as after such a copy. The exit code 7 proves that this
  // very file ran.
  writeFileSync(join(bin, "node"), "#!/bin/sh\nexit 7\n", { mode: 0o644 });
  // Makes the running Node pass for 20.20.0, so that nodeForProgram turns to the one in the
  // folder.
  const older = 'Object.defineProperty(process, "versions", { value: { node: "20.20.0" } });';
  const run = 'process.exit(require("child_process").spawnSync(nodeForProgram()).status)';
  const { code } = start(`${older} import("./scripts/install.mjs").then(({ nodeForProgram }) => ${run})`);
  expect(await code).toBe(7);
});

test("a start after an update takes no files from the program that still runs, and says what to do", async () => {
  npm("");
  const data = freshFolder();
  // The test itself plays the running program: it holds the lock on the data folder that the child
  // is given.
  const running = new Application("Zuvara", data);
  await running.lock();
  const called = once(running, "second-instance");
  const env = { ...process.env, ZUV_USER_DATA_DIR: data, PATH: join(folder, "bin") + delimiter + process.env.PATH };
  const child = spawn(process.execPath, ["scripts/zuvara.mjs", "start", "--route", "/alert"], { cwd: folder, env });
  const said = text(child.stderr);
  // The child tells its working folder with links resolved, and the system's temporary folder may
  // lie behind one.
  expect(await called).toEqual([["--route", "/alert"], realpathSync(folder)]);
  expect(await once(child, "exit")).toEqual([1, null]);
  expect(await said).toContain("Quit it, then start it again.");
  expect(calls()).toBe(0);
});
