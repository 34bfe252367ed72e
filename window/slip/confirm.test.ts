import { expect, test } from "vitest";
import { consequence } from "./confirm.tsx";
import type { SlipPreview } from "./preview.ts";

test.each([
  ["auto", "mengubah aturan stop otomatis di EA. Aturan itu hanya berjalan selama MT5 terbuka"],
  ["modify", "mengubah yang sudah ada di broker."],
])("the slip of %j tells who carries it out", (action, told) => {
  const text = consequence({ mode: "LIVE", about: { action } } as SlipPreview);
  expect(text).toContain(told);
});
