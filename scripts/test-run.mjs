import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { nodeForProgram } from "./install.mjs";

/** Before all tests of a run, however Vitest was started. What it answers comes after them. */
export function setup() {
  // Their processes start on this.
  process.execPath = nodeForProgram();
  // The folders that tests make lie in this one.
  const folder = mkdtempSync(join(tmpdir(), "zuv-tests-"));
  process.env[process.platform === "win32" ? "TEMP" : "TMPDIR"] = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
