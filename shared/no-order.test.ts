import { expect, test } from "vitest";
import { wantsNoOrder } from "./no-order.ts";

test.each([
  "Hanya analisa, tanpa order",
  "hanya analisis XAUUSD ya. Tanpa order.",
  "EURUSD: analisa saja dulu",
  "Cari level penting, jangan kirim order dulu",
  "Tidak usah buka order saat ini",
  "Jangan eksekusi, saya mau lihat dulu",
  "Analysis only, no order",
  "EURUSD, ANALYSIS  ONLY, no order please",
  "Look at H4.\nNo orders!",
  "I don’t want any order, just tell me the trend",
  "Do not place an order before I say so",
])("%s: no order is wanted", (request) => expect(wantsNoOrder(request)).toBe(true));

test.each([
  "Cari setup sesi ini, eksekusi bila layak dengan risiko 1%",
  "Buy limit di support terdekat bila tren H4 naik",
  "Analisa H4, lalu pasang order. Jangan order kalau spread lebar",
  "Buy from the order block; there is no order block above",
  "Scalp the London open, no order without a stop loss",
  "Sell the retest, and don't trade against the trend",
  "Use the H4 analysis and order at support",
])("%s: an order is wanted", (request) => expect(wantsNoOrder(request)).toBe(false));
