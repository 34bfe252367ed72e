import { expect, test, vi } from "vitest";
import { changeLimit } from "./change-limit.ts";

const USUAL = { max_lot_per_order: 0.2, max_spread_points: 30 };

test.each([
  ["A:1", { ok: true, data: { override: {}, effective: USUAL } }, [["A:1", { max_lot_per_order: 1.2 }]]],
  [
    "A:1",
    { ok: true, data: { override: { max_spread_points: 9 }, effective: { ...USUAL, max_spread_points: 9 } } },
    [["A:1", { max_lot_per_order: 1.2, max_spread_points: 9 }]],
  ],
  ["A:1", { ok: false, error: "Unreadable." }, []],
  [undefined, { ok: true }, [[{ ...USUAL, max_lot_per_order: 1.2 }]]],
])("a limit that is changed on account %s holds there alone: %j", async (account, own, saved) => {
  const save = vi.fn().mockResolvedValue({ ok: true });
  const riskGet = vi.fn().mockResolvedValue({ ok: true, data: USUAL });
  const api = { riskAccountGet: vi.fn().mockResolvedValue(own), riskGet, riskAccountSave: save, riskSave: save };
  expect((await changeLimit(api, account, "max_lot_per_order", (now) => now + 1)).ok).toBe(own.ok);
  expect(save.mock.calls).toEqual(saved);
});
