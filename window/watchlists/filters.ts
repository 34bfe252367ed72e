/*
 * Defines what a watchlist can be filtered by, and how a filter is checked, applied and put into
 * words. The two field tables feed the schema, the editor's choices and the chip texts, so a new
 * field starts there. A number field is compared with a number, a word field with one of its keys,
 * and matching itself is left to the screener's passes.
 */
import { z } from "zod";
import { RATING } from "../../core/analysis/rating.ts";
import { MAX_SCREEN_FILTERS, passes, SCREEN_OPS } from "../../core/analysis/screener.ts";
import { type Phrase, t, tText } from "../../shared/i18n/t.ts";
import { LEAN_WORDS } from "../analysis/lean.ts";
import { figureText } from "../base/format.ts";
import { keyOf } from "../base/state/schemas.ts";
import { figuresOf, type WatchScanRow } from "./scan.ts";

export const MAX_WATCH_FILTERS = MAX_SCREEN_FILTERS;

/**
 * The satisfies check keeps the exact keys in the type, which WatchFilter is built from, and still
 * refuses a label that is not a known phrase.
 */
export const WATCH_NUMBER_FIELDS = {
  rsi: "RSI",
  adx: "ADX",
  change_pct: "Perubahan hari ini (%)",
  spread_points: "Spread (poin)",
} satisfies Record<string, Phrase | "RSI" | "ADX">;

const wordField = (label: Phrase, words: Record<string, Phrase>) => ({ label, words });
const SIDES = { above: "di atas", below: "di bawah" } as const;

/**
 * The keys of words are what a filter stores, the phrases what is shown. For rating, the position
 * of a name in RATING picks its phrase from LEAN_WORDS, so the two must stay in step.
 */
export const WATCH_WORD_FIELDS = {
  price_vs_ema20: wordField("Harga vs EMA 20", SIDES),
  price_vs_ema50: wordField("Harga vs EMA 50", SIDES),
  price_vs_ema200: wordField("Harga vs EMA 200", SIDES),
  ema_alignment: wordField("Susunan EMA", { bullish: "naik", bearish: "turun", mixed: "campur" }),
  regime: wordField("Kondisi pasar", { trending: "tren", ranging: "mendatar", transitional: "peralihan" }),
  direction: wordField("Arah", { up: "naik", down: "turun", mixed: "campur" }),
  rating: wordField("Rating", Object.fromEntries(RATING.map((name, lean) => [name, LEAN_WORDS[lean]]))),
};

/** The comparisons that the editor offers. */
export const WATCH_OP_SIGNS = { lt: "<", lte: "≤", gt: ">", gte: "≥" };
/**
 * Wider than the editor's choice, because the schema takes every one of SCREEN_OPS for a number
 * field.
 */
const ALL_SIGNS = { ...WATCH_OP_SIGNS, eq: "=", ne: "≠" };

/**
 * The field decides which branch fits, as the tables share no key. A word's value may be any
 * string, even one its field doesn't list.
 */
export const watchFilter = z.union([
  z.object({ field: keyOf(WATCH_NUMBER_FIELDS), op: z.enum(SCREEN_OPS), value: z.number() }),
  z.object({ field: keyOf(WATCH_WORD_FIELDS), op: z.enum(["eq", "ne"]), value: z.string() }),
]);
export type WatchFilter = z.infer<typeof watchFilter>;

/**
 * Asks for own keys only, so an inherited name such as "toString" is no field.
 */
export const isWordField = (field: string): field is keyof typeof WATCH_WORD_FIELDS =>
  Object.hasOwn(WATCH_WORD_FIELDS, field);

/** A symbol that wasn't read, or couldn't be, meets no filter. */
export function matchWatchFilter(row: WatchScanRow | undefined, filter: WatchFilter): boolean {
  // Without figures even "ne" fails: a symbol whose scan failed doesn't pass "rating is not sell".
  const figures = figuresOf(row);
  return figures !== undefined && passes(figures, filter);
}

export function watchFilterText({ field, op, value }: WatchFilter): string {
  // The value is already a number here; Number() is for the type, which the check on field doesn't
  // narrow. An rsi filter "lt" 29.5 reads "RSI < 29,50".
  if (!isWordField(field)) return `${tText(WATCH_NUMBER_FIELDS[field])} ${ALL_SIGNS[op]} ${figureText(Number(value))}`;
  const { label, words } = WATCH_WORD_FIELDS[field];
  // A word that the field doesn't list is shown as it was stored.
  const word = Object.hasOwn(words, value) ? t(words[value]) : value;
  return `${t(label)}: ${op === "ne" ? `${t("bukan")} ` : ""}${word}`;
}
