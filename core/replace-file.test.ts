/*
 * Checks that replacing a file outlasts a short hold on it, and that a lasting hold ends in an
 * error naming the file.
 */
import { readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { replaceFile, withoutWaiting } from "./replace-file.ts";

// Real file work goes on until a test gives a function another implementation.
vi.mock("node:fs", { spy: true });
afterEach(() => vi.mocked(renameSync).mockReset());

test("a file that something holds for a moment is written all the same; one that stays held is told by its name", () => {
  const file = join(freshFolder(), "settings.json");
  const held = () => {
    throw Object.assign(new Error("EBUSY: resource busy or locked"), { code: "EBUSY" });
  };
  // Thirty failures stay below the 80 tries, so the next rename reaches the disk.
  for (let tries = 0; tries < 30; tries++) vi.mocked(renameSync).mockImplementationOnce(held);
  replaceFile(file, "new");
  expect(readFileSync(file, "utf8")).toBe("new");
  vi.mocked(renameSync).mockImplementation(held);
  expect(() => replaceFile(file, "newer")).toThrow(`another program holds ${file}`);
  // Forgets the counted calls but leaves every rename failing.
  vi.mocked(renameSync).mockClear();
  expect(() => withoutWaiting(() => replaceFile(file, "newer"))).toThrow(`another program holds ${file}`);
  expect(renameSync).toHaveBeenCalledOnce();
});
