/*
 * Caps the tool list's size, counted in characters of its JSON.
 */
import { expect, test } from "vitest";
import { TOOLS } from "./families.ts";
import { listing } from "./listing.ts";

test("a model pays for the whole list before its user has said a word", () => {
  expect(JSON.stringify(listing(TOOLS)).length).toBeLessThan(152_900);
});
