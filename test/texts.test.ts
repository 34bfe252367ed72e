/*
 * Checks the translation tables in two directions. The first test walks each group of tables and
 * gathers all faults before it fails, so one run shows them all. The second reads the program's
 * sources as one string and lists the texts that are quoted nowhere in it.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { CORE_TABLES } from "../core/text/en/index.ts";
import { TABLES } from "../shared/i18n/en/index.ts";

/**
 * Sorted, since a translation may put its placeholders in another order; a repeated one still
 * counts twice.
 */
const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort().join();

test.each([
  ["the window and the main process", TABLES],
  ["the core", CORE_TABLES],
])("every text of %s has one English text with the same placeholders", (_, tables) => {
  const faults: string[] = [];
  const seen = new Set<string>();
  for (const [text, english] of tables.flatMap((table) => Object.entries<string>(table))) {
    // Keys can't repeat within one object, so this finds a text that two tables share.
    if (seen.has(text)) faults.push(`twice: ${text}`);
    seen.add(text);
    if (english === "") faults.push(`no English: ${text}`);
    else if (placeholders(text) !== placeholders(english)) faults.push(`other placeholders: ${text} = ${english}`);
  }
  expect(faults).toEqual([]);
});

/**
 * The dots after the folder names stand for either path separator.
 */
const NOT_THE_PROGRAM = /\.(test|bench)\.|^window.dev\b|^shared.i18n.en\b/;

/** A text is written out whole where it is said, never put together: so one that no source holds is shown by nothing. */
test("every text of the window and the main process is said somewhere", () => {
  const root = join(import.meta.dirname, "..");
  const source = ["window", "main", "shared", "core"]
    .flatMap((room) =>
      readdirSync(join(root, room), { recursive: true, encoding: "utf8" }).map((file) => join(room, file)),
    )
    .filter((file) => /\.tsx?$/.test(file) && !NOT_THE_PROGRAM.test(file))
    .map((file) => readFileSync(join(root, file), "utf8"))
    .join("\n");
  // Finds nearly all at once; only the rest is searched for.
  const plain = new Set(source.match(/"[^"\n]*"/g));
  // The other spellings cover texts with escapes and those in single quotes or backticks.
  const isSaid = (text: string) =>
    plain.has(`"${text}"`) ||
    [JSON.stringify(text), `'${text}'`, `\`${text}\``].some((written) => source.includes(written));
  expect(TABLES.flatMap((table) => Object.keys(table)).filter((text) => !isSaid(text))).toEqual([]);
});
