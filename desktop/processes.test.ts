/*
 * Starts real process trees and checks that `endTree` ends the whole of one and nothing beside it;
 * the Windows branch runs with a stubbed platform and a mocked `taskkill`.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { descendants, endTree, runningProcesses } from "./processes.ts";
import { runProgram, windowsProgram } from "./system-program.ts";

// With `spy` the real functions still run, but their calls are recorded.
vi.mock("./system-program.ts", { spy: true });
afterEach(() => void vi.unstubAllGlobals());

/** Starts itself again, each time in a group of its own, and the last one says so. */
const NESTED = `
  const depth = Number(process.argv[1]);
  const how = { stdio: "inherit", detached: true };
  if (depth > 0) require("child_process").spawn(process.execPath, [...process.execArgv, depth - 1], how);
  else console.log("up");
  setTimeout(() => {}, 30000);`;

/**
 * The processes share one stdout, so the "up" of the last one means that the whole chain runs.
 */
async function nested(depth: number) {
  const child = spawn(process.execPath, ["-e", NESTED, String(depth)]);
  onTestFinished(() => endTree(child));
  await once(child.stdout, "data");
  return child;
}

test("a child ends with all that it started, and nobody else does", async () => {
  const [child, other] = await Promise.all([nested(2), nested(0)]);
  const tree = [child.pid!, ...descendants(child.pid!)];
  // Depth 2 gives the child, its child and a grandchild.
  expect(tree.length).toBeGreaterThanOrEqual(3);
  await endTree(child);
  // `other` is looked for too: it must be the one id left. Killed processes may take a moment to
  // vanish, hence the poll.
  const left = () => runningProcesses().flatMap(({ id }) => ([...tree, other.pid].includes(id) ? [id] : []));
  await expect.poll(left, { timeout: 10_000 }).toEqual([other.pid]);
});

test("Windows is asked to end the tree, but never by the id of a child that has ended", async () => {
  const child = await nested(0);
  const ended = once(child, "exit");
  // `endTree` reads the platform before its first await, so the stub can go as soon as the call
  // has returned.
  vi.stubGlobal("process", { platform: "win32" });
  vi.mocked(runProgram).mockClear().mockResolvedValueOnce({ code: 0, output: "" });
  const ending = endTree(child);
  vi.unstubAllGlobals();
  await Promise.all([ending, ended]);
  vi.stubGlobal("process", { platform: "win32" });
  // The child has exited by now, so this call returns early and adds no second `taskkill` to the
  // list below.
  void endTree(child);
  vi.unstubAllGlobals();
  expect(vi.mocked(runProgram).mock.calls).toEqual([
    [windowsProgram("taskkill.exe"), ["/F", "/T", "/PID", String(child.pid)]],
  ]);
});
