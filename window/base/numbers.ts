import { locale } from "../../shared/i18n/t.ts";

/*
 * Numbers are typed into text fields: a field of the type "number" drops the comma of "0,05" on a computer whose own
 * language writes a point, and a limit of 0.05 lots becomes one of 5.
 */

/** As a field shows it: with the reader's decimal sign, and nothing between the thousands; empty for none. */
export const numberText = (value: number | null): string =>
  value === null ? "" : value.toLocaleString(locale(), { useGrouping: false, maximumFractionDigits: 20 });

/**
 * Without the separators of thousands, where a decimal sign beside them leaves no doubt: "4.823,50" and "4,823.50" are
 * how prices are shown, and so how they are copied.
 */
export function ungrouped(typed: string): string {
  if (/^[-+]?\d{1,3}(\.\d{3})+,\d+$/.test(typed)) return typed.replaceAll(".", "");
  return /^[-+]?\d{1,3}(,\d{3})+\.\d+$/.test(typed) ? typed.replaceAll(",", "") : typed;
}

/**
 * A number as people type it, with a comma or a point; none for an empty text, NaN for what is no number. "1.000" may
 * mean a thousand, and is not guessed at; nor are other ways to write one, such as "1e3".
 */
export function typedNumber(text: string): number | undefined {
  const trimmed = ungrouped(text.trim());
  if (trimmed === "") return undefined;
  if (/^[1-9]\d{0,2}([.,]\d{3})+$/.test(trimmed) || !/^-?(\d+[.,]?\d*|[.,]\d+)$/.test(trimmed)) return Number.NaN;
  return Number(trimmed.replace(",", "."));
}

/** Whole minutes, 0 for none; NaN for the rest: "12.00" is a time of day to whoever typed it. */
export const typedMinutes = (text: string): number => (/^\d*$/.test(text.trim()) ? Number(text) : Number.NaN);
