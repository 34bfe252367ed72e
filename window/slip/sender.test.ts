/*
 * Pins the name that `senderOf` gives to an AI, by a table of offers with the name expected in
 * English.
 */
import { expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { senderOf } from "./sender.ts";

test.each([
  [{ client: "chat" }, "AI Chat"],
  [{ name: "claude-code", ai: "terminal" }, "Claude"],
  [{ name: "gemini-cli-mcp-client", ai: "terminal" }, "Gemini"],
  [{ name: "stranger", ai: "terminal" }, "the AI in the Terminal"],
  [{ name: "claude-ai", ai: "mcp:claude-ai" }, "Claude"],
  [{ name: "gemini", ai: "mcp:gemini" }, "AI “gemini”"],
])("a slip of %o names %s", (offer, name) => {
  // The fallback for an unknown terminal client is worded by language.
  setLang("en");
  expect(senderOf(offer)).toBe(name);
});
