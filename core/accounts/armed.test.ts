/*
 * Runs a core against simulated terminals to check what it still knows of positions, waiting
 * orders, stops and grid targets once a terminal is gone or the core has restarted. Two tests stop
 * a first core and start a second on the same folder; the third keeps one core and takes its
 * terminal offline.
 */
import { once } from "node:events";
import { expect, test } from "vitest";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { recordEquity } from "./recording.ts";

const XAU = { symbol: "XAUUSD", side: "BUY", volume: 0.01 } as const;

test("after a restart the limit keeps out only accounts where nothing is open or waits", async () => {
  // The hook reads this variable when it is called, so setting it to 1 before the second start is
  // enough to lower the limit.
  let maxAccounts = 10;
  const hooks = { maxAccounts: () => maxAccounts, waitingOrdersMs: 50, settledMs: 50 };
  const before = await startCore({ hooks });
  const server = "Srv";
  const on = (login: number) => before.terminal({ login, server });
  await on(1);
  const holder = await on(2);
  holder.open(XAU);
  await on(3);
  // Account 3 has no position; what holds its place is a condition set as far off as 100000, to be
  // still waiting at the restart.
  const level = { condition: "price_above", level: 1e5, sl: 100 };
  await before.call("set_conditional_order", { account: "3", ...XAU, ...level });
  await on(4);
  const preview = await before.call("preview_order", { account: "4", ...XAU, type: "limit", price: 100 });
  await before.call("confirm_trade", { confirm_token: preview.confirm_token });
  // The second core works from the folder, so the first must have noticed the order of account 4
  // and the position of account 2 before it stops.
  await expect.poll(() => before.rt.waitingOrders.waiting("Srv:4")).toHaveLength(1);
  await on(5);
  await expect.poll(() => before.rt.book.get("Srv:2")?.last?.positions).toBe(1);
  await before.stop();

  maxAccounts = 1;
  const core = await startCore({ folder: before.folder, hooks });
  // Account 1 is idle but comes first and takes the single place; 2, 3 and 4 get in beyond the
  // limit because of what is open or waits there.
  for (const login of [1, 2, 3, 4]) await core.terminal({ login, server });
  const port = Number(core.rt.bridge.address.split(":")[1]);
  // Listening starts before the terminal does, as `once` would miss an event emitted earlier.
  const refused = once(core.rt.bridge, "rejected");
  const idle = await startTerminal({ login: 5, server, port });
  await refused;
  const why = "as many accounts are connected as the user's settings allow (1)";
  await expect(core.call("close_all_now", { account: "5" })).rejects.toThrow(why);
  expect(await core.call("list_accounts")).toMatchObject({
    turned_away: [{ account: "Srv:5", error: expect.stringContaining(why) }],
  });
  await idle.stop();
  await core.stop();
});

test("after a start without MT5, it may keep only the stops and grid targets whose positions were open last", async () => {
  const before = await startCore({ hooks: { waitingOrdersMs: 50, settledMs: 50 } });
  const terminal = await before.terminal();
  const { rt } = before;
  const account = rt.active!;
  // Sets up both sides by hand, without a preview: the simulated expert gets the basket with its
  // tickets as a list, the audit gets the rule with the ticket as text.
  const grid = (id: number) => {
    const { ticket } = terminal.open({ ...XAU, own: true, comment: `ZUV grid ${id}` });
    terminal.expert.baskets.set(id, { id, target: 50, tickets: [ticket] });
    rt.audit.rules.keep(account, { action: "basket", id, target: 50, tickets: String(ticket) });
    return ticket;
  };
  const stop = async () => {
    const { ticket } = terminal.open({ ...XAU, own: true });
    const { confirm_token } = await before.call("preview_auto_stop", { ticket, trail: 5 });
    await before.call("confirm_trade", { confirm_token });
    return ticket;
  };
  // One grid and one stop lose their position, the other two keep theirs. Two of four rules stay
  // in force, which gives the 1 and 1 expected after the restart.
  const closing = [grid(7), await stop()];
  grid(8);
  await stop();
  for (const ticket of closing) terminal.close(ticket);
  await expect.poll(() => rt.audit.rules.inForce(account)).toHaveLength(2);
  await expect.poll(() => rt.book.get(account)?.last?.positions).toBe(2);
  await before.stop();

  // No terminal is started for this core, so the counts rest on what the first run left behind.
  const core = await startCore({ folder: before.folder });
  const { armed } = await core.call("list_automations", { account });
  const [{ standing_still, maybe_kept_by_mt5 }] = armed;
  expect([standing_still, maybe_kept_by_mt5]).toEqual([undefined, { auto_stops: 1, grid_targets: 1 }]);
  await core.stop();
});

test("without MT5, it may keep the target of a grid whose orders all wait as well", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 50, settledMs: 50 } });
  const terminal = await core.terminal();
  // The first price lies 50 below the bid so that the buy limits stay unfilled: the grid has a
  // target but no position.
  const { bid } = terminal.market.quote(terminal.market.named("XAUUSD"));
  const grid = {
    ...XAU,
    kind: "limit",
    orders: 2,
    step: 2,
    first_price: bid - 50,
    tp_mode: "basket",
    basket_profit: 20,
  };
  const { confirm_token } = await core.call("preview_grid", grid);
  await core.call("confirm_trade", { confirm_token });
  const account = core.rt.active!;
  await recordEquity(core.rt, account);
  await terminal.offline();
  // The list may still be empty when polling begins; `?.` then gives undefined and the poll tries
  // again instead of failing.
  const unseen = async () => (await core.call("list_automations", { account })).armed[0]?.maybe_kept_by_mt5;
  await expect.poll(unseen).toEqual({ auto_stops: 0, grid_targets: 1 });
  await core.stop();
});
