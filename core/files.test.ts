/*
 * Checks that a name from outside becomes one plain file name inside its folder, and that files
 * written at once under one name all survive.
 */
import { readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { fileIn, fileStamp, writeNewFile } from "./files.ts";

// The slashes go first, which gives ".._.._etc_passwd"; then each ".." becomes one "_", hence four
// in front.
test.each([
  ["#AAPL.x-H1", "#AAPL.x-H1.csv"],
  ["Boom 500/x..y", "Boom_500_x_y.csv"],
  ["../../etc\\passwd", "____etc_passwd.csv"],
  ["", "file.csv"],
  ["a".repeat(200), `${"a".repeat(120)}.csv`],
])("the name %j stays inside its folder", (name, file) => {
  expect(fileIn("reports", name, "csv")).toBe(join(process.cwd(), "reports", file));
});

test("an extension can't lead out of the folder", () => {
  expect(() => fileIn("reports", "a", "/../../b")).toThrow("the file name is not allowed");
});

test("the stamp is the UTC minute", () => {
  expect(fileStamp(new Date("2026-12-21T18:44:59Z"))).toBe("20261221T1844");
});

test.each(["gold.m-H1", "a".repeat(120)])("files of one name written at once are all kept", async (name) => {
  const folder = join(freshFolder(), "new", "exports");
  const paths = await Promise.all(["0", "1", "2"].map((text) => writeNewFile(folder, name, "csv", text)));
  expect(paths.map((path) => readFileSync(path, "utf8"))).toEqual(["0", "1", "2"]);
  // Which write gets which number is open, so the names are sorted; "-" sorts before ".", which
  // puts the plain name last.
  expect(paths.map((path) => basename(path)).sort()).toEqual([`${name}-2.csv`, `${name}-3.csv`, `${name}.csv`]);
});
