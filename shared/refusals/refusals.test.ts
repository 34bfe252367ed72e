import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { toAi, toUser, WORDINGS } from "./refusals.ts";

const ENGLISH = /\b(the|is|are|was|were|not|of|and|with|must|can't|cannot|has|have|this|by|from)\b/i;

const namesIn = (text: unknown) => new Set(String(text).match(/(?<=\{)\w+(?=\})/g));
/** What a text says by itself; of a function, the words that it puts around its facts. */
const wordsOf = (text: unknown) =>
  typeof text === "string"
    ? text
    : (String(text).match(/`[^`]*`|"[^"]*"/g) ?? []).join(" ").replace(/\$\{[^}]*\}/g, "");

test.each(Object.entries(WORDINGS))("%s is said in two languages, of the same facts", (_, { ai, id, en }) => {
  if (typeof id === "string" && typeof en === "string") {
    expect(namesIn(en)).toEqual(namesIn(id));
    if (typeof ai === "string" && ai !== "{words}")
      expect([...namesIn(ai)]).toEqual(expect.arrayContaining([...namesIn(id)]));
  }
  expect(wordsOf(id)).not.toMatch(ENGLISH);
});

test("no family takes another's code, and none is left out", () => {
  const sources = readdirSync(import.meta.dirname).filter((name) => !name.endsWith(".test.ts"));
  const codes = sources.flatMap(
    (name) => readFileSync(`${import.meta.dirname}/${name}`, "utf8").match(/^ {2}\w+(?=: wording\b)/gm) ?? [],
  );
  expect(codes.map((code) => code.trim()).sort()).toEqual(Object.keys(WORDINGS).sort());
});

test("a stored reason without the facts that its words need by now is still said", () => {
  for (const code of Object.keys(WORDINGS)) {
    for (const facts of [{}, { why: "a text" }, undefined as never]) {
      expect([toAi({ code, facts }), toUser({ code, facts })]).toEqual([expect.any(String), expect.any(String)]);
    }
  }
});
