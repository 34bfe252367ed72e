/*
 * Holds the written guide against the window's phrase tables, so that a renamed control can't
 * leave an old name in the text. Names stand in square brackets, in the wording of the source
 * phrases for both languages.
 */
import { expect, test } from "vitest";
import { TABLES } from "../../shared/i18n/en/index.ts";
import { HELP_SECTIONS_EN, HELP_SECTIONS_ID } from "./guide.ts";
import { helpSearchText } from "./search.ts";
import { WRITTEN_SECTIONS } from "./sections/index.ts";
import type { Both } from "./written.ts";

/**
 * Each entry is a pair of Indonesian and English. The flattening takes off one level only, which
 * keeps the pairs whole.
 */
const texts: Both[] = WRITTEN_SECTIONS.flatMap(({ title, intro, note, steps = [], points = [], qa = [], table }) =>
  [title, intro, note, ...steps, ...points, ...qa.flat(), ...(table ? [table.head, ...table.rows].flat() : [])].filter(
    (text) => text !== undefined,
  ),
);

/**
 * A path counts as its parts: "[A > B]" gives "A" and "B".
 */
const namesIn = (text: string) => [...text.matchAll(/\[([^\]]+)\]/g)].flatMap(([, path]) => path.split(" > "));

/** The window writes these alike in both languages, so no table holds them. */
const UNTRANSLATED =
  "AI,AI Chat,Area,Auto,Beast,Data,Ok,One-click,Report,TAKE CUAN,TAKE CUANS,Template,Toolbox,Trading,Watchlist";

test("whatever the guide names is a text of the window", () => {
  const known = new Set([...TABLES.flatMap((table) => Object.keys(table)), ...UNTRANSLATED.split(",")]);
  const named = new Set(texts.flat().flatMap(namesIn));
  expect([...named].filter((name) => !known.has(name))).toEqual([]);
});

// Sorted before comparing, since word order may differ between the languages; a name used twice
// must be so in both.
test("both languages name the same controls", () => {
  const names = (text: string) => namesIn(text).sort().join();
  expect(texts.filter(([indonesian, english]) => names(indonesian) !== names(english))).toEqual([]);
});

test("a name is quoted as the window writes it in the reader's language", () => {
  const at = WRITTEN_SECTIONS.findIndex(({ id }) => id === "mode");
  expect(helpSearchText(HELP_SECTIONS_ID[at])).toContain("“pengaturan > order dan risiko”");
  expect(helpSearchText(HELP_SECTIONS_EN[at])).toContain("“settings > orders and risk”");
});
