/*
 * Checks two promises of log: control characters from others are made harmless to the terminal,
 * and a terminal that stops reading blocks neither the running program nor its exit. The second
 * needs a real pseudo-terminal, because log writes directly when the output is no TTY.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { spawn } from "@lydell/node-pty";
import { build } from "vite";
import { expect, onTestFinished, test, vi } from "vitest";
import { isRunning } from "../desktop/processes.ts";
import { freshFolder } from "../test/fresh-folder.ts";
import { unixTest } from "../test/platform.ts";
import { log } from "./log.ts";

test("what an expert writes doesn't steer the terminal", () => {
  const write = vi.spyOn(process.stdout, "write").mockReturnValue(true);
  onTestFinished(() => void write.mockRestore());
  // ESC, BEL, the C1 code 9B and the carriage return each become one U+FFFD; tab and newline stay.
  log("EA Srv:1:", "\x1b]0;title\x07 \x9b2J\r done", "a\n\tb");
  expect(write).toHaveBeenCalledWith("[zuv] EA Srv:1: \uFFFD]0;title\uFFFD \uFFFD2J\uFFFD done a\n\tb\n");
});

unixTest("a terminal that stands still holds up neither the program nor its end", async () => {
  const folder = freshFolder();
  // Built to plain JavaScript, so that the spawned Node can import ./log.js from the folder.
  await build({ configFile: false, logLevel: "error", build: { ssr: "main/log.ts", outDir: folder } });
  const script = `
    import { writeFileSync } from "node:fs";
    import { log } from "./log.js";
    for (let i = 0; i < 5000; i++) log("x".repeat(100));
    writeFileSync("went on", "");
    setTimeout(() => process.exit(), 200);`;
  const terminal = spawn(process.execPath, ["--input-type=module", "--eval", script], { cwd: folder });
  onTestFinished(() => terminal.kill("SIGKILL"));
  // Nothing reads the output from here on, so 5000 lines of 107 characters can't drain.
  terminal.pause();
  await expect.poll(() => existsSync(join(folder, "went on")), { timeout: 5000 }).toBe(true);
  // The script exits after 200 ms, past the 100 ms after which log's exit handler kills a process
  // with a stuck write.
  await expect.poll(() => isRunning(terminal.pid), { timeout: 5000 }).toBe(false);
});
