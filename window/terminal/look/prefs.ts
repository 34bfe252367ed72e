/*
 * Turns whatever was stored for the terminal's look into complete preferences, and these into the
 * emulator's theme and options. Stored values pass through `normaliseTerminalPrefs`, so that one
 * bad field costs only itself. `terminalTheme` and `terminalOptions` then read the result without
 * checks of their own.
 */
import type { ITerminalOptions } from "@xterm/xterm";
import { z } from "zod";
import { clamped, fields, keyOf } from "../../base/state/schemas.ts";
import { stored } from "../../base/state/stored.ts";
import { SYSTEM_FONT, TERMINAL_FONTS } from "./fonts.ts";
import { type SchemeId, TERMINAL_SCHEMES, type TerminalTheme } from "./schemes.ts";

/** Empty: the scheme's. */
const ownColour = z
  .string()
  .regex(/^#[\da-f]{6}$/i)
  .catch("");
/**
 * The fallback scheme differs by theme, so a record without colours still gets a light and a dark
 * look.
 */
const colours = (scheme: SchemeId) =>
  fields({ scheme: keyOf(TERMINAL_SCHEMES).catch(scheme), fg: ownColour, bg: ownColour });

/**
 * Clamps first, then rounds to a fraction: with 2 steps in one, 14.2 becomes 28.4, then 28, then
 * 14. Both limits must be multiples of the step, or rounding could leave the range.
 */
const stepped = (least: number, most: number, stepsInOne: number) =>
  z.coerce
    .number()
    .pipe(clamped(least, most))
    .transform((value) => Math.round(value * stepsInOne) / stepsInOne);

/**
 * The `catch` stands on the single fields and not on the whole, so a wrong font doesn't reset the
 * size.
 */
const PREFS = fields({
  light: colours("light"),
  dark: colours("dark"),
  font: keyOf(TERMINAL_FONTS).catch(SYSTEM_FONT),
  fontSize: stepped(10, 22, 2).catch(13),
  bold: z.boolean().catch(false),
  lineHeight: stepped(1, 1.8, 20).catch(1.3),
  cursor: z.enum(["block", "bar", "underline"]).catch("block"),
  blink: z.boolean().catch(true),
  scrollback: stepped(500, 50_000, 1).catch(5000),
  /** The least contrast that coloured text is brought to; 1 leaves it as it is. */
  contrast: z.literal([1, 4.5, 7]).catch(4.5),
});

export type TerminalPrefs = z.infer<typeof PREFS>;
/** What is kept for one of the program's two themes. */
export type TerminalColours = TerminalPrefs["light"];

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === "object" && value !== null;

/** An older record has one set of colours for both themes, at its top. */
export function normaliseTerminalPrefs(value: unknown): TerminalPrefs {
  const record = isRecord(value) ? value : {};
  // A missing set falls back to the whole record, whose top-level `scheme`, `fg` and `bg` then
  // serve that theme. Where these are missing too, the fields' own fallbacks apply.
  const setOf = (set: unknown) => (isRecord(set) ? set : record);
  return PREFS.parse({ ...record, light: setOf(record.light), dark: setOf(record.dark) });
}

/**
 * An empty record sends every field to its fallback, so the defaults are written down only once,
 * in the schema.
 */
export const TERMINAL_PREFS_DEFAULT = normaliseTerminalPrefs({});

/** The terminal's look; open sessions follow it at once. */
export const terminalPrefs = stored(
  "zuv.term.prefs",
  z.unknown().transform(normaliseTerminalPrefs),
  TERMINAL_PREFS_DEFAULT,
);

export const coloursInUse = (prefs: TerminalPrefs, dark: boolean): TerminalColours => (dark ? prefs.dark : prefs.light);
export const schemeInUse = (prefs: TerminalPrefs, dark: boolean): SchemeId => coloursInUse(prefs, dark).scheme;

export function terminalTheme(prefs: TerminalPrefs, dark: boolean): TerminalTheme {
  const { scheme, fg, bg } = coloursInUse(prefs, dark);
  // Own colours come after the scheme's so that they win; an empty one spreads nothing.
  // `brightWhite` follows the text colour, or bright text would keep the scheme's.
  return { ...TERMINAL_SCHEMES[scheme], ...(bg && { background: bg }), ...(fg && { foreground: fg, brightWhite: fg }) };
}

/**
 * `bold` thickens normal text to 500 only, so that text a program prints in bold still stands out.
 */
export const terminalOptions = (prefs: TerminalPrefs) =>
  ({
    fontFamily: TERMINAL_FONTS[prefs.font],
    fontSize: prefs.fontSize,
    lineHeight: prefs.lineHeight,
    fontWeight: prefs.bold ? 500 : "normal",
    fontWeightBold: "bold",
    cursorStyle: prefs.cursor,
    cursorBlink: prefs.blink,
    scrollback: prefs.scrollback,
    minimumContrastRatio: prefs.contrast,
  }) satisfies ITerminalOptions;
