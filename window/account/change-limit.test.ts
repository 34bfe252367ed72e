import { expect, test, vi } from "vitest";
import { changeLimit } from "./change-limit.ts";

test.each([
  [
    { ok: true, data: { override: { max_lot_per_order: 0.1, max_spread_points: 9 } } },
    [["A:1", { max_lot_per_order: 0.5, max_spread_points: 9 }]],
  ],
  [{ ok: true, data: { override: {} } }, [[{ max_lot_per_order: 0.5, max_spread_points: 30 }]]],
  [{ ok: false, error: "Unreadable." }, []],
])("a limit is changed where it comes from: %j", async (own, saved) => {
  const save = vi.fn().mockResolvedValue({ ok: true });
  const riskGet = vi.fn().mockResolvedValue({ ok: true, data: { max_lot_per_order: 0.2, max_spread_points: 30 } });
  const api = { riskAccountGet: vi.fn().mockResolvedValue(own), riskGet, riskAccountSave: save, riskSave: save };
  expect((await changeLimit(api, "A:1", "max_lot_per_order", () => 0.5)).ok).toBe(own.ok);
  expect(save.mock.calls).toEqual(saved);
});
