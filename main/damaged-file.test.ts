import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { setAside } from "./damaged-file.ts";
import { lostFiles } from "./lost-files.ts";

test("limits that were set aside count as lost, also where nothing else tells that the folder was in use", () => {
  const folder = freshFolder();
  writeFileSync(join(folder, "risk.json"), "{");
  expect(lostFiles(folder)).toEqual([]);
  setAside(join(folder, "risk.json"));
  expect(lostFiles(folder)).toContain("risk.json");
});
