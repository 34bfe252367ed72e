/*
 * Runs isLockKey over a table of key presses, in a terminal and outside one.
 */
import { expect, test } from "vitest";
import { isLockKey } from "./gate.tsx";

test.each([
  ["Ctrl+L", { key: "l", ctrlKey: true }, false, true],
  ["Ctrl+L with caps lock", { key: "L", ctrlKey: true }, false, true],
  ["Cmd+L in the terminal", { key: "l", metaKey: true }, true, true],
  ["Ctrl+L in the terminal", { key: "l", ctrlKey: true }, true, false],
  ["Ctrl+Shift+L", { key: "L", ctrlKey: true, shiftKey: true }, false, false],
  ["Ctrl+Alt+L", { key: "l", ctrlKey: true, altKey: true }, false, false],
  ["L alone", { key: "l" }, false, false],
])("%s", (_name, event, inTerminal, locks) => {
  // A row names only the keys that are down; it is spread last so that it overrides these
  // defaults.
  const keys = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false, ...event };
  expect(isLockKey(keys, inTerminal)).toBe(locks);
});
