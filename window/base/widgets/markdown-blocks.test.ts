/*
 * Checks into how many pieces a text is cut, and that joined they give it back, save for blanks at
 * its end.
 */
import { expect, test } from "vitest";
import { markdownBlocks } from "./markdown-blocks.ts";

// The long list has 60 items of 21 characters: it passes 1000 with the 48th, so one cut follows.
test.each([
  ["paragraphs", "a\n\nb\nc", 2],
  ["code with a blank line", "```\na\n\nb\n```\n\nc", 2],
  ["code that is still open", "````\n```\n\nb", 1],
  ["a loose list and what follows it", "1. a\n\n   more\n\n2. b\n\nc", 2],
  ["a long list", "- twenty letters ...\n".repeat(60), 2],
  ["a link that is defined elsewhere", "[a]\n\n[a]: https://example.com", 1],
])("%s", (_, text, count) => {
  const blocks = markdownBlocks(text);
  expect(blocks).toHaveLength(count);
  expect(blocks.join("").trimEnd()).toBe(text.trimEnd());
});
