import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import type { SlipPreview } from "./preview.ts";
import { slipRemarks } from "./remarks.ts";

test("what came of earlier orders isn't told above what came of this one", () => {
  const absent = because("order_absent", { symbol: "XAUUSD", side: "BUY", count: 1, others: false });
  const preview = { why: [absent, because("no_stop_loss")] } as unknown as SlipPreview;
  expect([slipRemarks(preview, false).length, slipRemarks(preview, true).length]).toEqual([2, 1]);
});
