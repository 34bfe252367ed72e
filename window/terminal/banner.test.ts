/*
 * Checks the smallest terminal that gets a banner, and the width reported for it.
 */
import { expect, test } from "vitest";
import { terminalBanner } from "./banner.ts";

test("the banner needs 48 columns and 8 rows", () => {
  expect([terminalBanner("1.2", 47, 8), terminalBanner("1.2", 48, 7)]).toEqual([null, null]);
  // The version, 9 characters, is longer than the name, so it sets the width: 10 + 9 = 19.
  expect(terminalBanner("1.2", 48, 8)?.width).toBe(10 + "versi 1.2".length);
});
