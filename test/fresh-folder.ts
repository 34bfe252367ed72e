import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** An empty folder. It goes after the whole run: Windows removes none in which a test still has a file open. */
export const freshFolder = (): string => mkdtempSync(join(tmpdir(), "zuv-"));
