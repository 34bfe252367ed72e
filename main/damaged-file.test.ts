/*
 * Checks what lostFiles reports for folders in different states of damage, each test in a fresh
 * folder of its own. The line it draws runs between a file that is there but unreadable and one
 * that is gone, with setAside turning the first into the second.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { setAside } from "./damaged-file.ts";
import { lostFiles } from "./lost-files.ts";

test("a data file of no length is damaged, and not lost as well", () => {
  const folder = freshFolder();
  mkdirSync(join(folder, "data"));
  for (const file of ["risk.json", "settings.json", "data/audit.sqlite", "data/chat.sqlite"])
    writeFileSync(join(folder, file), "{}");
  writeFileSync(join(folder, "data", "store.sqlite"), "");
  expect(lostFiles(folder, false)).toEqual([]);
});

test("limits that were set aside count as lost, also where nothing else tells that the folder was in use", () => {
  const folder = freshFolder();
  // The broken file still stands under its name, so it is not lost yet. Only the rename by
  // setAside makes it count.
  writeFileSync(join(folder, "risk.json"), "{");
  expect(lostFiles(folder, false)).toEqual([]);
  setAside(join(folder, "risk.json"));
  expect(lostFiles(folder, false)).toContain("risk.json");
});

test("settings copied alone from a folder that was in use have lost the rest; prepared ones have not", () => {
  const folder = freshFolder();
  const settings = join(folder, "settings.json");
  // A finished onboarding alone proves no use. Once the settings name an active account, a missing
  // risk.json is a loss.
  writeFileSync(settings, JSON.stringify({ dryRun: false, onboardingDone: true }));
  expect(lostFiles(folder, false)).toEqual([]);
  writeFileSync(settings, JSON.stringify({ dryRun: false, activeAccount: "Broker:1" }));
  expect(lostFiles(folder, false)).toContain("risk.json");
});

test("what the window remembers is lost where neither its browser nor the folder's copy has it", () => {
  const folder = freshFolder();
  const copy = join(folder, "window.json");
  writeFileSync(copy, JSON.stringify({ alerts: "[]" }));
  expect(lostFiles(folder, true)).not.toContain("window.json");
  // Cut off in the middle, the copy no longer parses and counts as absent. It matters only with
  // true as the second argument: with false the same copy is no loss.
  writeFileSync(copy, '{"alerts":"[');
  expect(lostFiles(folder, true)).toContain("window.json");
  expect(lostFiles(folder, false)).not.toContain("window.json");
});
