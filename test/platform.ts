import { statSync } from "node:fs";
import { expect, test } from "vitest";

export const WINDOWS = process.platform === "win32";

/** A test that needs what Windows hasn't: a POSIX shell, signals, file modes, links or sockets that are files. */
export const unixTest = test.skipIf(WINDOWS);

/** Windows has no such modes: there a file has the rights of its folder. */
export function expectOwnerOnly(file: string): void {
  if (!WINDOWS) expect(statSync(file).mode & 0o777, file).toBe(0o600);
}
