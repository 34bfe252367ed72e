/*
 * Pins the names by which finished reports are told apart: the kind's name, then a period or
 * symbol, then the account, with absent parts simply left out.
 */
import { expect, test } from "vitest";
import { madeName } from "./kinds.ts";

test.each([
  [{ month: "2026-12" }, "888003", "Statement bulanan, Des 2026, 888003"],
  [{ week: { from: "2026-12-28T00:00:00Z" } }, undefined, "Statement bulanan, 28 Des 2026"],
  [{ symbol: "XAUUSD" }, undefined, "Statement bulanan, XAUUSD"],
  [{}, undefined, "Statement bulanan"],
])("a report about %j is told from others of its kind", (about, whose, name) => {
  expect(madeName({ name: "Statement bulanan" }, { file: "", ...about }, whose)).toBe(name);
});
