/*
 * Checks how resultText shortens a tool's answer that exceeds 60,000 characters. Dated rows are
 * built around the present moment, since their age is measured from now, and the shortened JSON is
 * parsed again to see which rows were left. The lists come oldest first, newest first and mixed,
 * so that the choice must follow the dates and not the position.
 */
import { expect, test } from "vitest";
import { resultText } from "./result-text.ts";

const HOUR = 3_600_000;
/**
 * Cutting to 19 characters drops the zone, so this UTC time is read back as local time. All rows
 * shift about alike, by less than the day that ageOf allows.
 */
const at = (hours: number) => new Date(Date.now() + hours * HOUR).toISOString().slice(0, 19);
const filler = "x".repeat(50);

test("a table that is too long keeps its newest rows, and says first what is missing", () => {
  // Each row takes about 82 characters, so 1000 exceed the limit and some 730 fit.
  const rows = Array.from({ length: 1000 }, (_, i) => [at(i - 999), 4700 + i, filler]);
  const text = resultText({ symbol: "XAUUSD", count: 1000, candles: { columns: ["time", "close", "x"], rows } });
  const { candles, symbol } = JSON.parse(text);
  const left = candles.rows.length;
  expect(text.length).toBeLessThanOrEqual(60_000);
  expect([symbol, candles.rows, left > 700]).toEqual(["XAUUSD", rows.slice(-left), true]);
  expect(text.slice(0, 120)).toContain(`missing here: ${1000 - left} of 1000 candles`);
});

test("so does one with a row for each day", () => {
  const rows = Array.from({ length: 900 }, (_, i) => ({ period: at(24 * (i - 899)).slice(0, 10), profit: i, filler }));
  const told = JSON.parse(resultText({ period: "daily", rows }));
  expect(told.rows).toEqual(rows.slice(-told.rows.length));
});

// The count of rows to keep applies to each list by itself, which is why both accounts remain.
test("lists of several accounts, newest first or in any order, keep their newest; no account goes", () => {
  const deals = Array.from({ length: 900 }, (_, i) => ({ ticket: i, time: at(-i), filler }));
  const mixed = [...deals.slice(450), ...deals.slice(0, 450)];
  const accounts = [deals, mixed].map((list, i) => ({ account: `Real:${i}`, result: { deals: list } }));
  const told = JSON.parse(resultText({ account: "all", accounts })).accounts;
  expect(told.map(({ account }: { account: string }) => account)).toEqual(["Real:0", "Real:1"]);
  for (const { result } of told) expect(result.deals).toContainEqual(deals[0]);
  expect(told[0].result.deals).not.toContainEqual(deals[899]);
});

// These reach 300 hours ahead. Beyond one day the distance from now counts as age, so the farthest
// go first.
test("of what is still to come, the nearest stays", () => {
  const events = Array.from({ length: 900 }, (_, i) => ({ time: at(i / 3), filler }));
  const told = JSON.parse(resultText({ events })).events;
  expect(told).toEqual(events.slice(0, told.length));
});

// Plain text has no rows to drop, so no trial fits and the cut by length takes over. Exactly
// 60,000 characters still pass whole.
test("of anything else that is too long only the beginning is left, which is said first", () => {
  expect(resultText("a".repeat(60_000))).toHaveLength(60_000);
  expect(resultText("a".repeat(60_001))).toMatch(/^\[dipotong: .*\]\na{60000}$/);
});
