/*
 * Checks how an application holds its data folder and how it quits. Several instances within this
 * one process stand for separate starts of the program. Each test takes fresh folders, so that no
 * lock of one test is in the way of another.
 */
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { chmodSync, realpathSync, statSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, it, vi } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { Application, userDataFolder } from "./application.ts";

/** For a busy machine. */
const PATIENT = { timeout: 10_000 };

// A process.exit or TMPDIR left replaced would reach into the tests that follow.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

it("lets one instance have a data folder, and tells it of the next start", async () => {
  const folder = freshFolder();
  const first = new Application("Test", folder);
  expect(await first.lock()).toBe(true);
  // Listens before the second start, because `once` misses an event that has already been sent.
  const told = once(first, "second-instance");
  expect(await new Application("Test", folder).lock(["--route", "a b"], "/work")).toBe(false);
  expect(await told).toEqual([["--route", "a b"], "/work"]);
  // The same name in another folder gets its lock: the folder decides, not the name.
  expect(await new Application("Test", freshFolder()).lock()).toBe(true);
});

it("has one lock for a folder however its name is spelt, on a disk that doesn't mind the letter case", async () => {
  const folder = freshFolder();
  // Both spellings resolve to one path here, so the test doesn't depend on the disk it runs on.
  vi.spyOn(realpathSync, "native").mockReturnValue(join(folder, "Data"));
  expect(await new Application("Test", join(folder, "Data")).lock()).toBe(true);
  expect(await new Application("Test", join(folder, "data")).lock()).toBe(false);
});

it("has one lock for a folder with a long name, wherever each start keeps its temporary files", async () => {
  // The last part of the path alone has 120 characters, more than the path of a Unix socket can
  // hold on common systems.
  const [folder, temporary] = [join(freshFolder(), "long".repeat(30)), freshFolder()];
  expect(await new Application("Test", folder).lock()).toBe(true);
  // Differs only at the very end, so a lock name that was merely cut short would clash here.
  expect(await new Application("Test", `${folder}er`).lock()).toBe(true);
  vi.stubEnv("TMPDIR", temporary);
  expect(await new Application("Test", folder).lock()).toBe(false);
});

it.skipIf(process.platform === "win32")("takes over from an instance that was killed, once", async () => {
  const folder = freshFolder();
  // SIGKILL gives the process no chance to tidy up, so its socket file stays behind with nobody
  // listening.
  const listen = `require("net").createServer().listen(process.argv[1], () => process.kill(process.pid, "SIGKILL"))`;
  spawnSync(process.execPath, ["-e", listen, join(folder, "lock")]);
  const both = [new Application("Test", folder), new Application("Test", folder)];
  // Either of the two may win; sorting puts false first whichever it was.
  expect((await Promise.all(both.map((one) => one.lock()))).sort()).toEqual([false, true]);
});

it("ends when nobody holds the quit back, after its windows have closed", async () => {
  // The real exit would end the test run itself.
  const exit = vi.spyOn(process, "exit").mockImplementation((() => {}) as never);
  const application = new Application("Test", freshFolder());
  const done: string[] = [];
  application.closeAtEnd(async () => void done.push("closed"));
  application.on("will-quit", () => done.push("will-quit"));
  // Holds back the first quit only, as the listener is gone after one call.
  application.once("before-quit", (question) => question.hold());
  application.quit();
  await new Promise(setImmediate);
  expect(done).toEqual([]);
  application.quit();
  // A second quit while the first is under way must not close or exit twice.
  application.quit();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledOnce(), PATIENT);
  expect(done).toEqual(["closed", "will-quit"]);
});

it.skipIf(process.platform === "win32")("closes a data folder that others could read", () => {
  const folder = freshFolder();
  chmodSync(folder, 0o777);
  new Application("Test", folder);
  // The mask leaves the permission bits and drops those for the file type.
  expect(statSync(folder).mode & 0o777).toBe(0o700);
});

it("keeps the user's data where the variable says", () => {
  expect(userDataFolder("Test", { ZUV_USER_DATA_DIR: "/elsewhere" })).toBe("/elsewhere");
});
