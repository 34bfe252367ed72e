import { expect, test } from "vitest";
import { chatTimeLabel, toolStepLabel } from "./labels.ts";
import { withoutThinking } from "./transcript.ts";

test.each([
  ["get_candles", { timeframe: "H1", symbol: "XAUUSD" }, "Membaca candle XAUUSD H1"],
  ["get_candles", { symbol: { name: "XAUUSD" }, timeframe: "H1" }, "Membaca candle H1"],
  ["get_positions", { symbol: "XAUUSD" }, "Membaca posisi terbuka"],
  ["render_weekly_review", {}, "Membuat report"],
  ["quick_order", {}, "Mengirim order market satu langkah"],
  ["constructor", {}, "Menjalankan alat “constructor”"],
])("the step %s with %j reads %s", (name, input, label) => {
  expect(toolStepLabel(name, input)).toBe(label);
});

test.each([
  ["<think>\nBuy?\n</think>\n\n**Wait** <think>", "**Wait** <think>"],
  ["<think>Buy", ""],
  ["Use <think>x</think>", "Use <think>x</think>"],
])("an answer begins after its model's thinking: %j", (text, shown) => {
  expect(withoutThinking(text)).toBe(shown);
});

test.each([
  [new Date(2026, 5, 15, 9, 5).toISOString(), "09.05"],
  [new Date(2026, 2, 3, 12).toISOString(), "3 Mar"],
  [new Date(2025, 2, 3, 12).toISOString(), "3 Mar 2025"],
  ["never", ""],
])("a conversation of %s is dated %j", (time, label) => {
  expect(chatTimeLabel(time, new Date(2026, 5, 15, 12).getTime())).toBe(label);
});
