/*
 * Plays the broker's side in a simulated terminal and checks what is told when a waiting order
 * goes: dropped, expired, cancelled, or filled in full or in part. Only an order already noted in
 * `core.rt.waitingOrders` can be missed later, hence the polls of `waiting` before the account is
 * touched. The tests then change orders, money and price behind the program's back, poll until a
 * look has settled the matter, and read the warnings from `core.rt.events`. An order must be
 * missing for three seconds before it is judged, so these polls need long timeouts. Ends of orders
 * are counted on the broker's clock, `terminal.market.clock.server()`.
 */
import { expect, test } from "vitest";
import type { Reason } from "../../shared/refusals/wording.ts";
import { startCore } from "../../test/core-runtime.ts";
import "../../test/owners-call.ts";
import { begin, callerNamed } from "../call/call.ts";

const GOLD = { symbol: "XAUUSD", volume: 0.07, own: true } as const;

test("an order that its broker drops as its price comes is told, and one that expires; one that fills or is cancelled isn't", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 1000 } });
  const terminal = await core.terminal({ balance: 1000, leverage: 100 });
  terminal.setPrice("XAUUSD", 4700);
  terminal.open({ ...GOLD, side: "SELL" });
  // `more` is spread last, so it can replace the type, the volume and even `own`.
  const place = (price: number, more = {}) => terminal.place({ ...GOLD, type: "BUY_STOP", price, ...more }).ticket;
  const soon = terminal.market.clock.server() + 4;
  const lock = place(4730, { comment: "ZUV grid 7" });
  const small = place(4725, { volume: 0.01 });
  const [byHand, byUs, farther] = [place(4800), place(4720), place(4900)];
  const expired = place(4710, { expiration: soon });
  const others = place(4731, { own: false });
  // The bid is there already, the ask isn't.
  const nearly = place(4700.01, { type: "BUY_LIMIT" });
  // Eight orders were placed, but the one with `own: false` is never noted, which leaves seven.
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!).length, { timeout: 5000 }).toBe(7);

  const { confirm_token } = await core.call("preview_cancel_order", { ticket: byUs });
  await core.call("confirm_trade", { confirm_token });
  // Neither deletion leaves a cancel in the audit, so only the price can tell these from dropped
  // orders: the bid never comes to 4800, and the ask never falls to 4700.01.
  for (const ticket of [byHand, nearly]) terminal.account.orders.delete(ticket);
  // The order at 4710 has to expire before the price moves, or 4731 would reach it, too.
  await expect.poll(() => terminal.account.orders.has(expired), { timeout: 8000 }).toBe(false);
  // This leaves too little for 0.07 lots but enough for 0.01. With 700 left, the SELL from 4700
  // loses about 217 at 4731 and holds about 329 of margin at a leverage of 100. Of the remaining
  // 154 or so, another 0.07 lots would take about 331, and 0.01 only about 47.
  terminal.deposit(-300);
  terminal.setPrice("XAUUSD", 4731);
  expect([...terminal.account.orders.keys()]).toEqual([farther]);
  expect([...terminal.account.positions.keys()]).toContain(small);
  expect([...terminal.account.positions.keys()]).not.toContain(others);

  const order = { type: "BUY STOP", volume: 0.07 };
  const events = () => core.rt.events.recent({ account: core.rt.active, kind: "warning" }).map(({ data }) => data);
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!).length, { timeout: 12_000 }).toBe(1);
  expect(events().flatMap(({ why }) => why)).toEqual(
    expect.arrayContaining([
      { code: "order_dropped", facts: { ...order, ticket: lock, price: 4730 } },
      { code: "order_expired", facts: { ...order, ticket: expired, price: 4710 } },
    ]),
  );
  expect(events()).toHaveLength(2);
  // An expiry is dated to the order's own end and not to the later moment at which a look found it
  // gone.
  expect(events().find(({ why }) => JSON.stringify(why).includes("order_expired"))?.time).toBe(soon);
  // Only a dropped order is kept until it has been told; the expired one is forgotten once its
  // warning is out.
  expect(core.rt.waitingOrders.untold()).toMatchObject([{ ticket: lock, type: "BUY_STOP" }]);
  const cancelled = core.rt.waitingOrders.cancelled(core.rt.active!).map(({ why }) => why.facts);
  expect(cancelled).toEqual([byHand, byUs, nearly].map((ticket) => expect.objectContaining({ ticket })));

  core.rt.waitingOrders.told([lock]);
  expect(core.rt.waitingOrders.untold()).toEqual([]);

  // The same while nobody is there to see it.
  const unseen = place(4735);
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!).length, { timeout: 5000 }).toBe(2);
  // What the price did in the second in which it was placed may have been before it.
  const placed = terminal.market.clock.server();
  await expect.poll(() => terminal.market.clock.server(), { timeout: 5000 }).toBeGreaterThan(placed + 1);
  await terminal.offline();
  // The price is back below 4735 before the terminal returns, so the current price shows nothing:
  // only the bars of the time away prove that the order was reached.
  terminal.setPrice("XAUUSD", 4736);
  terminal.setPrice("XAUUSD", 4725);
  await terminal.online();
  await expect.poll(() => core.rt.waitingOrders.untold(), { timeout: 12_000 }).toMatchObject([{ ticket: unseen }]);
  await core.stop();
}, 40_000);

test("an AI whose waiting order was deleted in MT5 hears of it before it places that again; one that has expired is no such no", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 200 } });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4700);
  const { orders } = terminal.account;
  // Runs each tool as the AI of that name, because what was declined has to be remembered for the
  // one that had asked for it.
  const call = (name: string, tool: string, input: object) =>
    begin(callerNamed("mcp", name), () => core.call(tool, { ...input }), { thread: {} });
  const order = { symbol: "XAUUSD", side: "BUY", type: "limit", volume: 0.01, price: 4600 };
  const place = async (name: string): Promise<number> => {
    const { confirm_token } = await call(name, "preview_order", order);
    return (await call(name, "confirm_trade", { confirm_token })).result.order;
  };
  const waiting = () => core.rt.waitingOrders.waiting(core.rt.active!).length;
  const [late, deleted] = [await place("Knight"), await place("Bishop")];
  // A look must still list the order with this new end, since `settle` judges by the noted
  // `time_expiration` once the order itself is gone.
  orders.get(late)!.time_expiration = terminal.market.clock.server() + 1;
  await expect.poll(() => orders.has(late), { timeout: 5000 }).toBe(false);
  orders.delete(deleted);
  await expect.poll(waiting, { timeout: 12_000 }).toBe(0);
  const isTold = async (name: string) =>
    JSON.stringify((await call(name, "preview_order", order)).why ?? []).includes("declined_before");
  // The price stays at 4700, far from 4600, so neither order was reached. Knight's had passed its
  // end and Bishop's hadn't, so only Bishop's counts as deleted by somebody.
  expect([await isTold("Knight"), await isTold("Bishop")]).toEqual([false, true]);
  await core.stop();
}, 30_000);

test("orders whose cancels were refused or never came to the broker go on waiting, for AIs and until their end", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 200, lostMs: 50 } });
  const terminal = await core.terminal();
  Object.assign(core.rt.accounts.get(core.rt.active!)!.guard.opts, { lateMs: 100 });
  terminal.setPrice("XAUUSD", 4700);
  const { orders } = terminal.account;
  const place = () => terminal.place({ ...GOLD, type: "BUY_LIMIT", price: 4600 }).ticket;
  const [lost, refused, gone] = [place(), place(), place()];
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!).length).toBe(3);

  const { confirm_token } = await core.call("preview_bulk_action", { action: "cancel_pending" });
  // Each fault strikes once, and only the real request for that ticket: the dry run before it
  // passes, and the third order is cancelled as asked.
  for (const [of, refuse] of [
    [lost, "retcode 10012"],
    [refused, "retcode 10006"],
  ] as const)
    terminal.fault("trade", { refuse, times: 1, match: ({ dry, ticket }) => dry === "0" && ticket === String(of) });
  await core.call("confirm_trade", { confirm_token });
  expect([...orders.keys()]).toEqual([lost, refused]);
  const told = () => core.rt.events.recent({ account: core.rt.active, kind: "warning" }).map(({ data }) => data.why);
  const undone = [{ code: "lost_request_undone", facts: { ticket: lost, left: "order" } }];
  // The whole list is compared, so the plainly refused cancel must not add a warning of its own.
  await expect.poll(told, { timeout: 15_000 }).toEqual([undone]);
  const order = { symbol: "XAUUSD", side: "BUY", type: "limit", volume: 0.01, price: 4600 };
  const { why } = await begin(callerNamed("mcp", "Rook"), () => core.call("preview_order", order), { thread: {} });
  const deleted = why.find(({ code }: Reason) => code === "replaces_deleted");
  // Only the order that really went counts as deleted; the two whose cancels failed still wait and
  // must not be named.
  expect(deleted.facts.orders).toMatchObject([{ tickets: [gone] }]);

  orders.get(lost)!.time_expiration = terminal.market.clock.server() + 3;
  const expired = [{ code: "order_expired", facts: { ticket: lost } }];
  // The newest warning comes first. An expiry is told only where the audit has no cancel of that
  // order, so this also proves that the failed cancel wasn't counted as one.
  await expect.poll(told, { timeout: 12_000 }).toMatchObject([expired, undone]);
  await core.stop();
}, 40_000);

test("an order is known as waiting as soon as it was sent: its user may close the program right away", async () => {
  // With an hour between looks none is due during the test, so the order can only be noted by the
  // sending itself.
  const core = await startCore({ hooks: { waitingOrdersMs: 3_600_000 } });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4700);
  const order = { symbol: "XAUUSD", side: "BUY", type: "stop", volume: 0.01, price: 4710 };
  const { confirm_token } = await core.call("preview_order", order);
  const { order: ticket } = (await core.call("confirm_trade", { confirm_token })).result;
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!)).toMatchObject([{ ticket }]);
  await core.stop();
});

test("a stop order that the price jumps over is told with what it risks by now, a grid once for all of it", async () => {
  const core = await startCore({ limits: { max_risk_per_trade_usd: 60 }, hooks: { waitingOrdersMs: 500 } });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4700, 0);
  const place = (volume: number, more = {}) =>
    terminal.place({ ...GOLD, volume, type: "BUY_STOP", price: 4710, sl: 4705, ...more });
  const grid = { comment: "ZUV grid 7" };
  // At 4710 each order risks at most 20 dollars. Filled at 4721, the first loses 16 x 4 = 64 down
  // to its stop, and the one with its stop at 4709 loses 48, which is within the 60. The two of
  // the grid lose 128 together; both give the same reason, so it is told once. The foreign one is
  // left out.
  for (const order of [{}, { own: false }, { sl: 4709 }, grid, grid]) place(0.04, order);
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!).length, { timeout: 5000 }).toBe(4);
  // One jump with no price between, so the stops fill at 4721 and not at their 4710.
  terminal.setPrice("XAUUSD", 4721);
  await expect.poll(() => core.rt.waitingOrders.waiting(core.rt.active!).length, { timeout: 12_000 }).toBe(0);
  const told = core.rt.events.recent({ account: core.rt.active, kind: "warning" }).flatMap(({ data }) => data.why);
  const risks = (loss: number) => ({ code: "filled_above_risk", facts: { loss, most: 60 } });
  expect(told).toEqual(expect.arrayContaining([risks(64), risks(128)]));
  expect(told).toHaveLength(2);
  await core.stop();
}, 30_000);

test("what the expert cancels of a grid at its target was not dropped, though the price comes to it right after", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 1000 } });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4750, 0);
  const leg = { ...GOLD, comment: "ZUV grid 7" };
  const tickets = [
    terminal.open({ ...leg, side: "BUY" }).ticket,
    terminal.place({ ...leg, type: "BUY_LIMIT", price: 4747 }).ticket,
  ];
  // The basket's id has to match the number in the comment, by which `settle` finds the closing of
  // the order's grid.
  terminal.expert.baskets.set(7, { id: 7, target: 20, tickets });
  const waiting = () => core.rt.waitingOrders.waiting(core.rt.active!).length;
  await expect.poll(waiting, { timeout: 5000 }).toBe(1);
  // At 4756 the BUY from 4750 has gained 6 x 7 = 42, above the target of 20, so the expert closes
  // the grid and cancels the limit order. 4744 then passes 4747, which would look like a drop if
  // the grid's closing weren't checked first.
  for (const price of [4756, 4744]) terminal.setPrice("XAUUSD", price, 0);
  await expect.poll(waiting, { timeout: 12_000 }).toBe(0);
  expect(core.rt.events.recent({ account: core.rt.active, kind: "warning" })).toEqual([]);
  await core.stop();
}, 30_000);

test("a stop-limit order that went while nobody looked was dropped only if its limit was reached after its trigger", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 500 } });
  const terminal = await core.terminal({ balance: 1000, leverage: 100 });
  // A terminal that comes back and lists nothing at all may still be loading.
  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.01 });
  terminal.setPrice("XAUUSD", 4714, 0);
  const order = { symbol: "XAUUSD", side: "SELL", type: "stop_limit", volume: 0.07, price: 4712 };
  const send = async (limit_price: number) => {
    const { confirm_token } = await core.call("preview_order", { ...order, limit_price, expires_in_minutes: 5 });
    return (await core.call("confirm_trade", { confirm_token })).result.order;
  };
  // Both limits lie below the starting price of 4714, so a check that ignored the trigger at 4712
  // would take both for reached.
  const [expired, dropped] = [await send(4713.5), await send(4712.5)];
  const waiting = () => core.rt.waitingOrders.waiting(core.rt.active!);
  const placed = terminal.market.clock.server();
  const end = placed + 7;
  terminal.account.orders.get(expired)!.time_expiration = end;
  // The new end has to be noted before the line goes, as nothing can be read while the terminal is
  // away.
  await expect.poll(() => waiting().map(({ time_expiration }) => time_expiration), { timeout: 5000 }).toContain(end);
  const tick = async (after: number) =>
    expect.poll(() => terminal.market.clock.server(), { timeout: 9000 }).toBeGreaterThan(after);
  // The bar of the second in which an order was noted is left out, so the price may only move
  // after it.
  await tick(placed + 1);

  await terminal.offline();
  terminal.deposit(-900);
  terminal.setPrice("XAUUSD", 4711.8, 0);
  // Puts the trigger and the rise into different bars of a second. In the trigger's own bar only
  // the last price counts, here 4711.8. The next move to 4713 reaches the limit of 4712.5 but not
  // that of 4713.5.
  await tick(terminal.market.clock.server());
  terminal.setPrice("XAUUSD", 4713, 0);
  await tick(end);
  await terminal.online();
  await expect.poll(waiting, { timeout: 15_000 }).toEqual([]);
  const told = core.rt.events.recent({ account: core.rt.active, kind: "warning" }).flatMap(({ data }) => data.why);
  expect(told).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ code: "order_expired", facts: expect.objectContaining({ ticket: expired }) }),
      expect.objectContaining({ code: "order_dropped", facts: expect.objectContaining({ ticket: dropped }) }),
    ]),
  );
  expect(told).toHaveLength(2);
  await core.stop();
}, 40_000);

test("that the rest of an order is gone is told where only a part of it has filled", async () => {
  const core = await startCore({ hooks: { waitingOrdersMs: 300 } });
  const terminal = await core.terminal();
  const { account, market } = terminal;
  terminal.setPrice("XAUUSD", 4700, 0);
  const place = (more = {}) => terminal.place({ ...GOLD, volume: 0.25, type: "BUY_STOP", price: 4710, ...more }).ticket;
  const [atOnce, later, whole] = [place(), place(), place()];
  const expiring = place({ price: 4760, expiration: market.clock.server() + 8 });
  const waiting = () => core.rt.waitingOrders.waiting(core.rt.active!).map(({ volume }) => volume);
  await expect.poll(waiting, { timeout: 5000 }).toEqual([0.25, 0.25, 0.25, 0.25]);
  const placed = market.clock.server();
  await expect.poll(() => market.clock.server(), { timeout: 5000 }).toBeGreaterThan(placed + 1);

  /** The position has its order's number. */
  const fill = (ticket: number, volume: number) => {
    // Opens an ordinary position, then moves it and its deal to the order's number, by which
    // `settle` looks for what an order has filled. The deal must be the last one listed, so
    // nothing may trade in between.
    const { ticket: opened } = terminal.open({ ...GOLD, side: "BUY", volume });
    account.positions.set(ticket, { ...account.positions.get(opened)!, ticket });
    account.positions.delete(opened);
    Object.assign(account.deals.at(-1)!, { position_id: ticket, order: ticket });
  };
  // The price comes and leaves again, and the broker fills what it can.
  const orders = [...account.orders];
  // With no orders listed, the price can touch 4710 without the terminal filling them, yet the
  // bars record it. Nothing is awaited until they are back, so no look can find the list empty.
  account.orders.clear();
  terminal.setPrice("XAUUSD", 4711, 0);
  terminal.setPrice("XAUUSD", 4700, 0);
  for (const [ticket, order] of orders) account.orders.set(ticket, order);
  fill(later, 0.2);
  // The next look notes 0.05 but keeps the 0.25 and the time of the first note as `whole`. Without
  // that time, the visit to 4711 would lie before the order's note and the rest would not pass for
  // dropped.
  account.orders.get(later)!.volume = 0.05;
  fill(expiring, 0.1);
  account.orders.get(expiring)!.volume = 0.15;
  await expect.poll(waiting, { timeout: 5000 }).toEqual([0.25, 0.05, 0.25, 0.15]);
  // Filled and gone between two looks, so the note still says 0.25 and only the deal shows that
  // 0.1 was filled.
  fill(atOnce, 0.1);
  fill(whole, 0.25);
  for (const ticket of [atOnce, later, whole]) account.orders.delete(ticket);
  await expect.poll(waiting, { timeout: 12_000 }).toEqual([]);
  const told = core.rt.events.recent({ account: core.rt.active, kind: "warning" }).flatMap(({ data }) => data.why);
  const rest = (ticket: number, filled: number, price = 4710) => ({
    code: "order_rest_gone",
    facts: { ticket, type: "BUY STOP", price, filled, volume: 0.25 },
  });
  // `volume` is what was asked for at first, even where a smaller rest was noted since. The order
  // at 4760 was never reached and ends by its expiry, but gets the same code because a part of it
  // had filled.
  expect(told).toEqual(expect.arrayContaining([rest(atOnce, 0.1), rest(later, 0.2), rest(expiring, 0.1, 4760)]));
  expect(told).toHaveLength(3);
  await core.stop();
}, 30_000);
