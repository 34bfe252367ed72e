/*
 * Checks which settings place `toLimit` writes to the hash, with an account whose only own limit
 * is `max_lot_per_order`.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { toLimit } from "./to-limit.ts";

vi.mock("../base/api.ts", () => ({
  windowApi: { riskAccountGet: async () => ({ ok: true, data: { override: { max_lot_per_order: 0.03 } } }) },
}));
beforeEach(() => void vi.stubGlobal("location", { hash: "" }));

test.each([
  ["max_lot_per_order", "Broker Live:7", "/pengaturan/akun/own-max_lot_per_order-of-Broker%20Live%3A7"],
  ["max_spread_points", "Broker Live:7", "/pengaturan/order/limit-max_spread_points"],
  ["max_lot_per_order", undefined, "/pengaturan/order/limit-max_lot_per_order"],
])("%s of %s is set at %s", async (limit, account, place) => {
  await toLimit(limit, account);
  expect(location.hash).toBe(place);
});
