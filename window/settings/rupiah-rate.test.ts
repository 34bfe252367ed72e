/*
 * Pins how typed text becomes a rate: empty gives 0, grouping points vanish, a decimal comma
 * stays, and shortened, oversized or non-numeric text gives an error.
 */
import { expect, test } from "vitest";
import { typedRupiahRate } from "./rupiah-rate.ts";

const inFull = { error: "Kurs rupiah per 1 USD: tulis lengkap, misalnya 16500." };

test.each([
  ["", { rate: 0 }],
  ["16.500", { rate: 16_500 }],
  ["16250,5", { rate: 16_250.5 }],
  ["16,5", inFull],
  ["165000", inFull],
  ["Rp 16500", { error: "Kurs rupiah per 1 USD: isi dengan angka." }],
])("a dollar for %j rupiah is read as %j", (text, read) => {
  expect(typedRupiahRate(text)).toEqual(read);
});
