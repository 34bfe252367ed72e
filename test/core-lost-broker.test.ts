/*
 * Switches off the simulated terminal's link to its broker and checks how the core words its
 * answers. While positions are still listed, reads succeed with a note; once the lists are
 * emptied, tools that would report nothing open must fail instead. The two tables feed these
 * phases, so the account may be cleared only after the first table has run.
 */
import { expect, test, vi } from "vitest";
import { begin, callerNamed } from "../core/call/call.ts";
import { startCore } from "./core-runtime.ts";

/** What reads as complete, or as in force, unless it says that the broker is away. */
const TELLING: [tool: string, input?: Record<string, unknown>][] = [
  ["get_trade_history"],
  ["get_weekly_review"],
  ["get_performance"],
  ["get_performance_breakdown"],
  ["get_events"],
  ["get_economic_calendar"],
  ["set_alert", { kind: "price_above", symbol: "XAUUSD", value: 9000 }],
  ["list_alerts"],
  ["list_auto_stops"],
  ["list_automations"],
  ["render_weekly_review"],
];

/** Everything that would say that nothing is open, or that an entry is gone. */
const ASKING: [tool: string, input?: Record<string, unknown>][] = [
  ["get_positions"],
  ["get_pending_orders"],
  ["get_exposure"],
  ["get_risk_budget"],
  ["list_grids"],
  ["close_all_now"],
  ["preview_close_position", { ticket: 1 }],
  ["preview_close_positions", { tickets: [1, 2] }],
  ["preview_modify_position", { ticket: 1, sl: 1 }],
  ["preview_auto_stop", { ticket: 1, trail: 1 }],
  ["preview_modify_order", { ticket: 1, sl: 1 }],
  ["preview_cancel_order", { ticket: 1 }],
  ["preview_bulk_action", { action: "cancel_pending" }],
  ["preview_grid_action", { grid_id: 1, action: "close_all" }],
];

test("a terminal that isn't logged in yet is never read as an account without positions", async () => {
  const core = await startCore();
  const { account } = await core.terminal({ lively: true });
  account.brokerConnected = false;
  try {
    expect((await core.call("get_positions")).note).toContain("last known");
    // Runs the tool on behalf of the caller "mcp"; without an input it asks about gold.
    const byAi = (tool: string, input: Record<string, unknown> = { symbol: "XAUUSD" }) =>
      begin(callerNamed("mcp"), () => core.call(tool, input));
    for (const tool of ["get_symbol_info", "get_technicals_rating", "analyze_grid"]) {
      expect((await byAi(tool)).note, tool).toContain("last known");
    }
    // The empty default matters: passing undefined on would make byAi fill in the gold symbol,
    // which these tools are not meant to get here.
    for (const [tool, input = {}] of TELLING) {
      expect((await byAi(tool, input)).note, tool).toContain("last known");
    }
    // From here on the terminal's lists really are empty, the very state that could be mistaken
    // for an account with nothing open.
    account.positions.clear();
    account.orders.clear();
    // Asked across all accounts, the call succeeds and counts the unreadable account as left out,
    // where a call for that account alone is rejected.
    expect((await core.call("get_positions", { account: "all" })).total.left_out).toHaveLength(1);
    for (const [tool, input] of ASKING) {
      await expect(core.call(tool, input), tool).rejects.toThrow("not an empty list");
    }
    expect((await core.call("get_account_summary")).note).toContain("last known");
    expect((await core.call("wait_for_event", { timeout_seconds: 1 })).note).toContain("much may have happened");
    // This passes if the field is absent or holds another value; what it forbids is a plain zero.
    expect((await core.call("list_accounts")).accounts[0]).not.toHaveProperty("open_positions", 0);

    account.brokerConnected = true;
    expect(await byAi("get_symbol_info")).not.toHaveProperty("note");
    // What was read for the close answers for a moment more.
    await vi.waitFor(async () => expect((await core.call("get_positions")).positions).toEqual([]));
  } finally {
    await core.stop();
  }
});

test("what such a terminal still lists leaves no room for a new order", async () => {
  const core = await startCore();
  const { account } = await core.terminal({ lively: true });
  account.brokerConnected = false;
  // The account is not cleared in this test, so the refusal does not depend on empty lists.
  expect((await core.call("get_risk_budget")).can_open_now).toBe(false);
  const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 };
  await expect(core.call("preview_order", order)).rejects.toThrow("MT5 is not connected to the broker's server");
  await core.stop();
});
