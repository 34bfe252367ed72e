/*
 * Checks whether a changed limit is saved for one account or in the shared settings, and that
 * nothing is saved after a failed read.
 */
import { expect, test, vi } from "vitest";
import { changeLimit } from "./change-limit.ts";

const USUAL = { max_lot_per_order: 0.2, max_spread_points: 30 };
const NONE = { ok: true, data: { override: {}, effective: USUAL } };
const OWN = { ok: true, data: { override: { max_lot_per_order: 0.1 }, effective: { max_lot_per_order: 0.1 } } };

test.each([
  ["one that it has of its own", "A:1", false, OWN, [["A:1", { max_lot_per_order: 1.1 }]]],
  ["one that it shares", "A:1", false, NONE, [[{ ...USUAL, max_lot_per_order: 1.2 }]]],
  ["one that it shares, for itself alone", "A:1", true, NONE, [["A:1", { max_lot_per_order: 1.2 }]]],
  ["one that can't be read", "A:1", true, { ok: false, error: "Unreadable." }, []],
  ["one of no account", undefined, true, NONE, [[{ ...USUAL, max_lot_per_order: 1.2 }]]],
])("a limit is changed where it is meant: %s", async (_, account, alone, own, saved) => {
  const save = vi.fn().mockResolvedValue({ ok: true });
  const riskGet = vi.fn().mockResolvedValue({ ok: true, data: USUAL });
  // Both saves share one spy, so the arguments tell them apart: an account's save has its key
  // first. It gets just the changed field, 0.2 + 1 = 1.2, while the shared save carries the other
  // limits along.
  const api = { riskAccountGet: vi.fn().mockResolvedValue(own), riskGet, riskAccountSave: save, riskSave: save };
  expect((await changeLimit(api, account, "max_lot_per_order", (now) => now + 1, alone)).ok).toBe(own.ok);
  expect(save.mock.calls).toEqual(saved);
});
