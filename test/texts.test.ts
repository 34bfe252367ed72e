import { expect, test } from "vitest";
import { CORE_TABLES } from "../core/text/en/index.ts";
import { TABLES } from "../shared/i18n/en/index.ts";

const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort().join();

test.each([
  ["the window and the main process", TABLES],
  ["the core", CORE_TABLES],
])("every text of %s has one English text with the same placeholders", (_, tables) => {
  const faults: string[] = [];
  const seen = new Set<string>();
  for (const [text, english] of tables.flatMap((table) => Object.entries<string>(table))) {
    if (seen.has(text)) faults.push(`twice: ${text}`);
    seen.add(text);
    if (english === "") faults.push(`no English: ${text}`);
    else if (placeholders(text) !== placeholders(english)) faults.push(`other placeholders: ${text} = ${english}`);
  }
  expect(faults).toEqual([]);
});
