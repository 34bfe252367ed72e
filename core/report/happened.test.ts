/*
 * Runs sample events through `happened` in IDR and compares only the `on` text; the last row shows
 * an unknown kind reaching the default branch, which yields just the symbol.
 */
import { expect, test } from "vitest";
import { happened } from "./happened.ts";

test.each([
  ["alert", { kind: "price_above", symbol: "XAUUSD", threshold: 4850.5, id: 1 }, "XAUUSD harga naik ke atas 4.850,50"],
  ["alert", { kind: "equity_below", symbol: "", threshold: 9000 }, "equity di bawah 9.000,00 IDR"],
  ["auto_sl", { symbol: "XAUUSD", ticket: 7, sl: 4800.25 }, "XAUUSD, tiket 7, SL 4.800,25"],
  ["basket", { id: 5, target: 80 }, "80,00 IDR"],
  ["something new", { symbol: "XAUUSD", time: 1_798_375_281 }, "XAUUSD"],
])("%s with %o is about %j", (kind, data, on) => {
  expect(happened({ kind, data }, "IDR").on).toBe(on);
});
