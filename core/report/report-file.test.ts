/*
 * Checks how a report finds its file name when two accounts write under the same name and stamp,
 * and that names with a slash or too many letters still fit.
 */
import { readdirSync, readFileSync } from "node:fs";
import { basename } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { BY_MINUTE, BY_SECOND, writeReport } from "./report-file.ts";

afterEach(() => vi.useRealTimers());

// Demo:1 takes the first name, Démo:2 finds it owned and gets "-2". Each then overwrites its own
// file, so four writes leave two files holding "d" and "c".
test.each([
  ["grid-BTC/USD", BY_MINUTE, "grid-BTC_USD-20261022T1459.html", "grid-BTC_USD-20261022T1459-2.html"],
  ["daily", BY_SECOND, "daily-145959.html", "daily-145959-2.html"],
  ["x".repeat(130), BY_MINUTE, `${"x".repeat(100)}-20261022T1459.html`, `${"x".repeat(100)}-20261022T1459-2.html`],
])("a report replaces its own account's, and steps aside for another's: %#", (name, stamping, first, next) => {
  vi.useFakeTimers({ now: new Date("2026-10-22T14:59:59Z") });
  const folder = freshFolder();
  const write = (account: string, page: string) => writeReport({ folder, account, name, page }, stamping).file;
  const files = [write("Demo:1", "a"), write("Démo:2", "b"), write("Démo:2", "c"), write("Demo:1", "d")];
  expect(files.map((file) => basename(file))).toEqual([first, next, next, first]);
  expect(files.map((file) => readFileSync(file, "utf8")[0])).toEqual(["d", "c", "c", "d"]);
  expect(readdirSync(folder)).toHaveLength(2);
});
