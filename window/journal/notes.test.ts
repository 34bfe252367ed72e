/*
 * Checks the journal's helper functions on plain data: merging the accounts' notes, collecting
 * their tags, and judging a typed draft.
 */
import { expect, test } from "vitest";
import { EMPTY_DRAFT, hasOlder, noteOf, noteProblem, shownNotes, tagsOf } from "./notes.ts";

const note = (id: number, at: string, tags: string[]) => ({
  id,
  at,
  tags,
  ticket: null,
  symbol: null,
  note: "",
  account: null,
  created_by: null,
  mode: null,
});

test("the notes of all accounts stand together, newest first, and know their account", () => {
  const answer = {
    accounts: [
      { account: "a", label: "A", demo: true, result: [note(3, "2026-03-03", ["news"]), note(1, "2026-03-01", [])] },
      { account: "b", label: "B", demo: true, error: "gone" },
      { account: "c", label: "C", demo: true, result: [note(2, "2026-03-02", ["news", "fomc"])] },
    ],
  };
  const notes = shownNotes(answer);
  // Notes are counted per account: "a" fills a limit of 2, but the three notes together don't fill
  // a limit of 3.
  expect([hasOlder(answer, 2), hasOlder(answer, 3)]).toEqual([true, false]);
  expect(notes.map(({ id, of }) => `${id}${of}`)).toEqual(["3a", "2c", "1a"]);
});

test("the tags offered are all those of the chosen account", () => {
  const journal = [
    { account: "a", tags: ["news"] },
    { account: "b", tags: ["fomc", "news"] },
  ];
  // "news" is in both accounts but offered once, and no choice offers nothing.
  expect(["a", "all", undefined].map((choice) => tagsOf(journal, choice))).toEqual([["news"], ["fomc", "news"], []]);
});

// Repeated tags count, so eleven times "a" exceeds 10, while blanks between commas don't: the last
// row has just ten.
test.each([
  [{ note: " \n" }, /^Tulis/],
  [{ ticket: "1.5" }, /^Ticket/],
  [{ ticket: "0" }, /^Ticket/],
  [{ ticket: "#" }, /^Ticket/],
  [{ ticket: " #300100167" }, /^none$/],
  [{ tags: "a,".repeat(11) }, /10 tag/],
  [{ tags: "a".repeat(31) }, /30 karakter/],
  [{ ticket: "7", tags: "a, ,".repeat(10) }, /^none$/],
])("%j is judged", (typed, told) => {
  expect(noteProblem(noteOf({ ...EMPTY_DRAFT, note: "why", ...typed })) ?? "none").toMatch(told);
});
