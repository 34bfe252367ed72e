/*
 * Checks the lists of rights against the real tools, both by samples and by what a tool's name
 * promises.
 */
import { expect, test } from "vitest";
import { TOOLS } from "./families.ts";
import * as rights from "./rights.ts";

/**
 * Goes through every export of rights.ts, so a new list there shows up in the expectations below
 * as soon as it holds one of these tools. Sets and Maps both answer has(), so an export must be
 * one of them.
 */
const listsOf = (tool: string) => Object.entries(rights).flatMap(([name, list]) => (list.has(tool) ? [name] : []));

test.each([
  ["get_positions", "READ_TOOLS CORE_TOOLS"],
  ["pause_trading", "CHANGING_TOOLS READ_TOOLS"],
  ["resume_trading", "CHANGING_TOOLS"],
  ["delete_journal_note", "CHANGING_TOOLS DATA_TOOLS"],
  ["pause_alert", "CHANGING_TOOLS DATA_TOOLS"],
  ["preview_order", "CHANGING_TOOLS PREVIEW_TOOLS DECIDING_TOOLS ORDER_TOOLS CORE_TOOLS"],
  ["preview_close_positions", "CHANGING_TOOLS CLOSING_TOOLS PREVIEW_TOOLS DECIDING_TOOLS ORDER_TOOLS"],
  ["confirm_trade", "CHANGING_TOOLS CLOSING_TOOLS SENDING_TOOLS DECIDING_TOOLS ORDER_TOOLS TIME_LIMITS"],
  ["quick_order", "CHANGING_TOOLS SENDING_TOOLS DECIDING_TOOLS"],
  ["close_all_now", "CHANGING_TOOLS CLOSING_TOOLS SENDING_TOOLS DECIDING_TOOLS ORDER_TOOLS"],
])("%s is in: %s", (tool, lists) => {
  // Sorted on both sides, so the order of names in the table doesn't matter.
  expect(listsOf(tool).sort()).toEqual(lists.split(" ").filter(Boolean).sort());
});

test("no record says less than its name: one that was copied from a harmless tool would go to every AI", () => {
  for (const { name, does } of TOOLS) {
    if (/^(confirm|place|quick|close|guard)_/.test(name)) expect(does, name).toBe("sends");
    if (/^(save|set|add|update|rename|delete|remove|cancel)_/.test(name)) expect(does, name).not.toBe("reads");
    // Holds in both directions: a preview tool must be named preview_, and a tool so named must do
    // no more than preview.
    expect(does === "previews", name).toBe(name.startsWith("preview_"));
  }
});
