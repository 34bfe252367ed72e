/*
 * Runs a core against simulated terminals and checks what it stores, warns of and lists as
 * accounts come, go away and come back. The tests connect terminals, take them away or change
 * them, and then read the book, the events or a tool's answer. Much of this follows a connection
 * in the background, so such results are polled for.
 */
import { expect, test } from "vitest";
import type { SimulatedTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { begin } from "../call/call.ts";
import { recordEquity } from "./recording.ts";

const DAY_S = 86_400;

// Recovery asks for at least 32 days of history, and for more after a longer absence: 5 days away
// still give 32, which lies between 28 and 38, while 50 give 51 or 52, between 45 and 55. The
// terminal's 60 days lie beyond both.
test.each([
  [50, 45],
  [5, 28],
])("after %i days away the deals of the last %i days are known, and not all of the history", async (away, days) => {
  const core = await startCore();
  core.rt.book.seen("Demo:1", "1", "Demo", new Date(Date.now() - away * DAY_S * 1000));
  await core.terminal({ login: 1, server: "Demo", lively: true, historyDays: 60 });
  // Until a deal is stored this is NaN, which passes no comparison, so the poll goes on.
  const reach = () => {
    const oldest = core.rt.events.recent({ kind: "deal", account: "Demo:1", limit: 10_000 }).at(-1);
    return (Date.now() / 1000 - Number(oldest?.data.time)) / DAY_S;
  };
  await expect.poll(reach, { timeout: 5000 }).toBeGreaterThan(days);
  expect(reach()).toBeLessThan(days + 10);
  await core.stop();
});

test("a real account that comes later tells of the default limits that were made for another", async () => {
  const core = await startCore({ limits: { max_lot_per_order: 3 } });
  const join = (login: number, tradeMode: "real" | "demo") => core.terminal({ login, server: "Live", tradeMode });
  const told = () =>
    core.rt.events.recent({ account: null, kind: "warning" }).map(({ account, data }) => [account, data.why]);
  // The first has no other account beside it and the second is a demo, so neither is warned.
  await join(1, "real");
  await join(2, "demo");
  const last = await join(3, "real");
  const why = [{ code: "limits_on_new_account", facts: { most: 3 } }];
  await expect.poll(told).toEqual([["Live:3", why]]);
  last.drop();
  await expect.poll(() => core.rt.bridge.isConnected("Live:3")).toBe(true);
  expect(told()).toHaveLength(1);
  core.rt.saveAccountLimits("Live:3", { max_lot_per_order: 0.5 });
  await last.offline();
  await expect.poll(() => core.rt.forget("Live:3")).toBe(true);
  await last.online();
  // Once these figures are there, `meetAccount` has also settled on its warning, as it awaits
  // nothing between the two.
  await expect.poll(() => core.rt.book.get("Live:3")?.last).toBeTruthy();
  expect(told()).toHaveLength(1);
  await core.stop();
});

test("after its broker has renamed the server, an account's own limits are said to hold no more until its user decides", async () => {
  const core = await startCore({ limits: { max_lot_per_order: 3 } });
  const { rt } = core;
  const [old, renamed] = ["Live:1", "Live02:1"];
  await core.terminal({ login: 2, server: "Live", tradeMode: "real" });
  const terminal = await core.terminal({ login: 1, server: "Live", tradeMode: "real" });
  await expect.poll(() => rt.book.get(old)?.last).toBeTruthy();
  rt.saveAccountLimits(old, { max_lot_per_order: 0.01 });
  // An old account counts only while it is disconnected, so it has to go before its login appears
  // under the new server.
  await terminal.offline();
  terminal.options.server = "Live02";
  await terminal.online();
  const why = [{ code: "limits_left_behind", facts: { account: "1 @ Live", most: 3 } }];
  const told = () => rt.events.recent({ account: renamed, kind: "warning" }).map(({ data }) => data.why);
  // The loose default of 3 lots would be a reason too, but `meetAccount` looks for it only if no
  // limits were left behind.
  await expect.poll(told).toEqual([why]);

  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.1, account: renamed };
  terminal.setPrice("XAUUSD", 4000, 20);
  const byAi = () => begin({ kind: "ai", client: "mcp" }, () => core.call("quick_order", order));
  const preview = async () => (await core.call("preview_order", { ...order, sl: 3990 })).why ?? [];
  expect(await preview()).toMatchObject(why);
  // Nobody reads this one before it is sent.
  await expect(byAi()).rejects.toThrow("set for 1 @ Live alone do NOT hold");
  // The refusal comes once: the same order passes when the AI sends it again.
  await byAi();
  rt.saveAccountLimits(renamed, { max_lot_per_order: 0.5 });
  expect(await preview()).toEqual([]);
  await core.stop();
});

test.each<[string, (terminal: SimulatedTerminal) => unknown]>([
  ["its broker", (terminal) => terminal.brokerUp(false)],
  ["its MT5", (terminal) => terminal.offline()],
])("an account that has lost %s is told by the newest figures that anybody has read", async (_, lose) => {
  const core = await startCore();
  const terminal = await core.terminal({ login: 1, server: "Live", balance: 10_000 });
  terminal.setPrice("XAUUSD", 4000, 20);
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 1 });
  // Leaves an older record at 4000 without a pending order, which the later reads at 3950 must
  // replace.
  await recordEquity(core.rt, "Live:1");
  terminal.setPrice("XAUUSD", 3950, 20);
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 1, price: 3900 });
  await core.call("get_positions");
  await core.call("get_pending_orders");
  const { equity } = await core.call("get_account_summary");
  await lose(terminal);
  const listed = async () => (await core.call("list_accounts")).accounts[0];
  await expect.poll(listed).toMatchObject({ as_of: expect.any(String), equity, open_positions: 1, pending_orders: 1 });
  expect(core.rt.book.get("Live:1")?.last).toMatchObject({ equity, positions: 1, orders: 1 });
  await core.stop();
});
