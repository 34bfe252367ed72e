/*
 * Checks that any stored value is mended into complete preferences, and that the theme built from
 * them applies own colours to the right scheme.
 */
import { expect, test } from "vitest";
import { normaliseTerminalPrefs, TERMINAL_PREFS_DEFAULT, terminalTheme } from "./prefs.ts";

/**
 * With no `light` or `dark` in it, this record's colours are expected in both themes.
 */
const OLDER = { scheme: "dim", fg: "#AABBCC", bg: "" };

// Each row lists only what differs from the defaults. A line height of 1.33 goes to the nearest
// twentieth, 1.35; `null` is coerced to 0 and raised to 1; "many" is no number and falls to the
// default. "constructor" must not pass for a font merely because objects inherit that key.
test.each<[unknown, object]>([
  ["nonsense", { light: { scheme: "light", fg: "", bg: "" }, dark: { scheme: "dark", fg: "", bg: "" }, fontSize: 13 }],
  [OLDER, { light: OLDER, dark: OLDER }],
  [
    { fontSize: 22.3, lineHeight: 1.33, scrollback: 100 },
    { fontSize: 22, lineHeight: 1.35, scrollback: 500 },
  ],
  [
    { fontSize: "14.2", lineHeight: null, scrollback: "many" },
    { fontSize: 14, lineHeight: 1 },
  ],
  [{ contrast: "7", bold: 1, blink: 0, font: "constructor", cursor: "x" }, {}],
  [{ contrast: 7, light: { scheme: "pink", fg: "#fff" } }, { contrast: 7 }],
])("a stored look is mended field by field: %j", (found, mended) => {
  expect(normaliseTerminalPrefs(found)).toEqual({ ...TERMINAL_PREFS_DEFAULT, ...mended });
});

// The light theme has no colours of its own here, so it must keep its scheme's white background.
test("own colours hold for their theme only, and bright text keeps the text's", () => {
  const prefs = normaliseTerminalPrefs({ dark: { fg: "#112233", bg: "#445566" } });
  expect(terminalTheme(prefs, true)).toMatchObject({
    foreground: "#112233",
    brightWhite: "#112233",
    background: "#445566",
  });
  expect(terminalTheme(prefs, false).background).toBe("#ffffff");
});
