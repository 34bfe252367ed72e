/*
 * Shows that a demo named or a real account refused counts as speaking of a demo, while a refused
 * demo doesn't, nor does "real" or "live" describing the market.
 */
import { expect, test } from "vitest";
import { speaksOfDemo } from "./demo-words.ts";

test.each([
  "Beli emas di akun demo saja, jangan di akun real.",
  "Pakai akun demo.",
  "Demo dulu ya",
  "Jangan di akun asli",
  "Jangan beli emas di akun real dulu",
  "Buy pullbacks, on the demo only",
  "Don't trade this on my live account",
  "Not on the real one yet",
  "Paper trading for now",
])("%s speaks of a demo", (text) => expect(speaksOfDemo(text)).toBe(true));

test.each([
  "Beli emas di support, akun real.",
  "Bukan di akun demo, di akun real saja",
  "Don't use the demo, buy here",
  "No entries in real consolidation",
  "Never buy a live breakout",
])("%s doesn't", (text) => expect(speaksOfDemo(text)).toBe(false));
