import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { nodeForProgram } from "./install.mjs";

/** Runs before all tests, however Vitest was started; the function that it answers runs after them. */
export function setup() {
  // Tests start their processes with this Node.
  process.execPath = nodeForProgram();
  // The folders that tests make lie in this one.
  const folder = mkdtempSync(join(tmpdir(), "zuv-tests-"));
  process.env[process.platform === "win32" ? "TEMP" : "TMPDIR"] = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
