/*
 * Searches the offered studies' English names and line labels for leftover Indonesian words or
 * decimal commas; the language is set first because the catalogue keeps the texts of its first
 * use.
 */
import { expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { offeredStudies } from "./definitions.ts";

test("an English window names every study and line in English", () => {
  setLang("en");
  const names = offeredStudies().flatMap(({ name, plots }) => [name, ...plots.map(({ label }) => label)]);
  expect(names.filter((name) => /\b(dengan|pasar|pita|garis|terdekat)\b|\d,\d/i.test(name))).toEqual([]);
});
