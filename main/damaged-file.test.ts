import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { setAside } from "./damaged-file.ts";
import { lostFiles } from "./lost-files.ts";

test("a data file of no length is damaged, and not lost as well", () => {
  const folder = freshFolder();
  for (const used of ["data", "browser"]) mkdirSync(join(folder, used));
  for (const file of ["risk.json", "settings.json", "data/audit.sqlite", "data/chat.sqlite"])
    writeFileSync(join(folder, file), "{}");
  writeFileSync(join(folder, "data", "store.sqlite"), "");
  expect(lostFiles(folder)).toEqual([]);
});

test("limits that were set aside count as lost, also where nothing else tells that the folder was in use", () => {
  const folder = freshFolder();
  writeFileSync(join(folder, "risk.json"), "{");
  expect(lostFiles(folder)).toEqual([]);
  setAside(join(folder, "risk.json"));
  expect(lostFiles(folder)).toContain("risk.json");
});

test("settings copied alone from a folder that was in use have lost the rest; prepared ones have not", () => {
  const folder = freshFolder();
  const settings = join(folder, "settings.json");
  writeFileSync(settings, JSON.stringify({ dryRun: false, onboardingDone: true }));
  expect(lostFiles(folder)).toEqual([]);
  writeFileSync(settings, JSON.stringify({ dryRun: false, activeAccount: "Broker:1" }));
  expect(lostFiles(folder)).toContain("risk.json");
});

test("what the window remembers is lost where neither its browser nor the folder's copy has it", () => {
  const folder = freshFolder();
  const [copy, browser] = [join(folder, "window.json"), join(folder, "browser")];
  writeFileSync(copy, JSON.stringify({ alerts: "[]" }));
  expect(lostFiles(folder)).not.toContain("window.json");
  writeFileSync(copy, '{"alerts":"[');
  expect(lostFiles(folder)).toContain("window.json");
  mkdirSync(browser);
  expect(lostFiles(folder)).not.toContain("window.json");
});
