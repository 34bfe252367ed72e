/*
 * Maps analysis values to words for the user. The tables hold untranslated phrases, and
 * translation happens at each lookup. Only a table's own keys count, so a value such as "toString"
 * comes back unchanged, and null gives an empty string.
 */
import { type Phrase, tText } from "../../../shared/i18n/t.ts";

type Words = Record<string, Phrase | "sideways" | "–">;

export const BIAS_LABELS: Words = { bullish: "Condong naik", bearish: "Condong turun", neutral: "Netral" };
export const REGIME_LABELS: Words = {
  trending: "tren",
  ranging: "sideways",
  transitional: "transisi",
  volatile: "volatil",
};
export const DIRECTION_LABELS: Words = { up: "naik", down: "turun", mixed: "campur", flat: "datar", none: "–" };
export const OSCILLATOR_ZONE_LABELS: Words = { overbought: "jenuh beli", oversold: "jenuh jual", neutral: "netral" };

/** A value without an entry is shown as it came. */
export const inWords = (words: Words, value: string | null): string =>
  value && Object.hasOwn(words, value) ? tText(words[value]) : (value ?? "");
