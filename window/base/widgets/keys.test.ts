/*
 * Checks which key presses count as a written shortcut: a letter goes by its character with Mod
 * and by its position without, and a Shift or Ctrl that the shortcut doesn't name spoils the
 * match.
 */
import { expect, test } from "vitest";
import { isPress } from "./keys.ts";

/**
 * Alt and Shift are compared strictly with a boolean, so a row that left them undefined would
 * fail.
 */
const NONE = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };

test.each([
  ["Mod+Z", { key: "z", code: "KeyZ", ctrlKey: true }, true],
  ["Mod+Z", { key: "z", code: "KeyY", metaKey: true }, true],
  ["Mod+Z", { key: "y", code: "KeyZ", ctrlKey: true }, false],
  ["Mod+Z", { key: "Z", code: "KeyZ", ctrlKey: true, shiftKey: true }, false],
  ["Mod+Shift+Z", { key: "Z", code: "KeyZ", ctrlKey: true, shiftKey: true }, true],
  ["Mod+Z", { key: "z", code: "KeyZ" }, false],
  ["Alt+A", { key: "å", code: "KeyA", altKey: true }, true],
  // AltGr on Windows, which types a character.
  ["Alt+A", { key: "ą", code: "KeyA", altKey: true, ctrlKey: true }, false],
  ["Ctrl+`", { key: "Dead", code: "Backquote", ctrlKey: true }, true],
  ["Alt+Enter", { key: "Enter", code: "NumpadEnter", altKey: true }, true],
  ["Delete", { key: "Delete", code: "Delete", metaKey: true }, false],
])("%s and %o: %s", (keys, press, matches) => {
  expect(isPress(keys, { ...NONE, ...press })).toBe(matches);
});
