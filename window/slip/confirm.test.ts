/*
 * Pins fragments of the text that `consequence` returns for LIVE previews, with and without a
 * trading block.
 */
import { expect, test } from "vitest";
import { consequence } from "./confirm.tsx";
import type { SlipPreview } from "./preview.ts";

// Without an account the grid row gets the real-money wording; its fragment spans the join to the
// sentence that a nonzero `basket_profit` appends.
test.each([
  ["auto", {}, "mengubah aturan stop otomatis di EA. Aturan itu hanya berjalan selama MT5 terbuka"],
  ["modify", {}, "mengubah yang sudah ada di broker."],
  ["grid", { basket_profit: 20 }, "dengan uang asli. Target total hanya berjalan selama MT5 terbuka"],
])("the slip of %j %j tells who carries it out", (action, more, told) => {
  const text = consequence({ mode: "LIVE", about: { action }, ...more } as SlipPreview);
  expect(text).toContain(told);
});

// The block is checked before the deed, so all three actions get the same sentence.
test.each(["close", "modify", "open"])("while MT5 blocks trading, the slip of %j promises nothing", (action) => {
  const preview = { mode: "LIVE", about: { action } } as SlipPreview;
  expect(consequence(preview, undefined, true)).toContain("tidak bisa mengirim apa pun");
});
