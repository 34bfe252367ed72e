import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";

/** An empty folder for one test, also from its `beforeEach`; it goes when the test and its hooks have ended. */
export function freshFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "zuv-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}
