import { expect, test, vi } from "vitest";
import { startCore } from "./core-runtime.ts";

test("a terminal that isn't logged in yet is never read as an account without positions", async () => {
  const core = await startCore();
  const { account } = await core.terminal({ lively: true });
  account.brokerConnected = false;
  try {
    expect((await core.call("get_positions")).note).toContain("last known");
    account.positions.clear();
    account.orders.clear();
    expect((await core.call("get_positions", { account: "all" })).total.left_out).toHaveLength(1);
    for (const tool of ["get_positions", "get_pending_orders", "get_exposure", "close_all_now"]) {
      await expect(core.call(tool), tool).rejects.toThrow("not an empty list");
    }
    await expect(core.call("preview_close_position", { ticket: 1 })).rejects.toThrow("not an empty list");
    expect((await core.call("get_risk_budget")).can_open_now).toBe(false);
    expect((await core.call("get_account_summary")).note).toContain("last known");
    expect((await core.call("list_accounts")).accounts[0]).not.toHaveProperty("open_positions", 0);

    account.brokerConnected = true;
    // What was read for the close answers for a moment more.
    await vi.waitFor(async () => expect((await core.call("get_positions")).positions).toEqual([]));
  } finally {
    await core.stop();
  }
});
