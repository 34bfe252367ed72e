/*
 * Pins the Indonesian number style for parameters, where 2450 reads 2.450 and null a dash, and the
 * wording for the user, named AIs and unnamed ones.
 */
import { expect, test } from "vitest";
import { authorText, parameterText } from "./facts.ts";

test("a strategy's parameters read as they are", () => {
  expect([2450, 0.5, 0.0025, null, false, "H1"].map(parameterText)).toEqual([
    "2.450",
    "0,50",
    "0,0025",
    "–",
    "false",
    "H1",
  ]);
});

test("an outside AI is named, where its name is known", () => {
  expect(["user", "mcp:Claude", "mcp"].map(authorText)).toEqual([
    "ditulis Anda",
    "ditulis AI “Claude”",
    "ditulis AI (mcp)",
  ]);
});
