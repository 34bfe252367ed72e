/*
 * Checks the search against three small sections by joining the ids it finds, in guide order, and
 * comparing them with the expected string.
 */
import { expect, test } from "vitest";
import { matchingSections } from "./search.ts";
import type { GuideSection } from "./written.ts";

const SECTIONS: GuideSection[] = [
  { id: "ea", title: "The EA", steps: ["Add 127.0.0.1 (the address)."], qa: [["Which Ports?", "Only one."]] },
  { id: "ai", title: "The AI", intro: "Ask support.", table: { head: ["Action"], rows: [["Order", "Never"]] } },
  { id: "keys", title: "Keys", points: ["Press Ctrl+D for one more."], note: "Cmd on a Mac." },
];

// "PORT" must find "Ports" in ea but not "support" in ai, and "[\\?" shows that a query is taken
// literally, not as a pattern.
test.each([
  ["  ", "ea ai keys"],
  ["PORT", "ea"],
  ["one", "ea keys"],
  ["mac  one", "keys"],
  ["never action", "ai"],
  ["127.0.0.1", "ea"],
  ["127.0.0..", ""],
  ["(the", "ea"],
  ["ctrl+d", "keys"],
  ["[\\?", ""],
])("%j finds %j", (query, ids) => {
  const found = matchingSections(SECTIONS, query).map(({ id }) => id);
  expect(found.join(" ")).toBe(ids);
});
