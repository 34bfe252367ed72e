/*
 * Pins down which sentences, Indonesian or English, count as a user keeping the closing of
 * positions to themselves, and which near misses don't.
 */
import { expect, test } from "vitest";
import { keepsClosing } from "./closing-words.ts";

test.each([
  "Beli emas. Jangan tutup posisinya, nanti saya tutup sendiri.",
  "Jangan tutup posisi. Saya tutup sendiri.",
  "Posisinya saya yang tutup",
  "Jangan ditutup sebelum kena TP",
  "Tidak usah menutup posisi saya",
  "Buy gold, don't close it, I close it myself",
  "Never close my positions without asking me",
  "Buy dips and let me close them",
  "I'll exit manually",
  "Leave closing to me",
])("%s keeps closing", (text) => expect(keepsClosing(text)).toBe(true));

// A reason after the verb, such as "saat rugi", leaves the ban partial; "candle" before the match
// makes it speak of price, not positions.
test.each([
  "Tutup posisi kalau tren berbalik",
  "Jangan tutup saat rugi",
  "Jangan tutup posisi hari Jumat",
  "Jangan entry saat pasar tutup",
  "Don't close too early",
  "Don't buy if the candle doesn't close above the EMA",
  "The candle must not close yet",
  "Close it yourself when the trend ends",
  "No close above 2000, no entry",
])("%s leaves it", (text) => expect(keepsClosing(text)).toBe(false));
