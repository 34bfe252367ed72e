/*
 * Checks, with a running core and the terminal of the test runtime, how the profit target of a
 * whole grid reaches the expert, follows the grid as it changes and ends it. The helper withGrid
 * previews a grid with a target of 20 and returns its confirmation as `send`, so that a test can
 * arrange faults between the two. From there the tests move the price and compare what the expert
 * watches, in `terminal.expert.baskets`, with what the account holds. Much of this happens after a
 * call has returned, so they poll for state and warning events.
 */
import { expect, onTestFinished, test } from "vitest";
import { recordOf } from "../../../shared/is-record.ts";
import { type CoreOptions, startCore } from "../../../test/core-runtime.ts";
import "../../../test/owners-call.ts";
import { begin } from "../../call/call.ts";
import type { StoredEvent } from "../../store/events.ts";

/**
 * At 0.01 lot one unit of price is worth 1 in profit, which the figures below rest on: bought at
 * 2000 and priced at 2030, a position brings 30, above the target of 20.
 */
const waiting = { symbol: "XAUUSD", side: "BUY", volume: 0.01 } as const;

/** With a grid that is to close at its total target, ready to be sent. */
async function withGrid(grid: { orders: number; first_price?: number }, hooks?: CoreOptions["hooks"]) {
  const core = await startCore({ hooks });
  // Registered before anything else can throw, so the core stops also when a test fails halfway.
  onTestFinished(core.stop);
  const terminal = await core.terminal({ reconnectEvery: 20 });
  // The price has to stand before the preview: a grid without `first_price` starts at the market,
  // here at 2000.
  terminal.setPrice("XAUUSD", 2000, 0);
  const asked = { ...waiting, ...grid, kind: "limit", step: 5, tp_mode: "basket", basket_profit: 20 };
  const { comment, confirm_token } = await core.call("preview_grid", asked);
  // Confirming is left to the caller, since some tests need a fault in place before the first
  // order leaves.
  return { core, terminal, comment, send: () => core.call("confirm_trade", { confirm_token }) };
}

test("an order that comes to a grid later closes with it at its total target, also after a lost answer", async () => {
  // Both orders, at 1990 and 1985, lie below the market, so nothing fills and the members of the
  // grid are its waiting orders alone.
  const { core, terminal, comment, send: sendGrid } = await withGrid({ orders: 2, first_price: 1990 });
  await sendGrid();
  const send = async (price: number) => {
    const order = { ...waiting, type: "limit", price, comment };
    return core.call("confirm_trade", { confirm_token: (await core.call("preview_order", order)).confirm_token });
  };
  // Both lists are sorted in the same default way, so they compare as sets whatever order the
  // tickets were given in.
  const watched = () => [...terminal.expert.baskets.values()].flatMap(({ tickets }) => tickets).sort();
  const members = () => [...terminal.account.orders.keys()].sort();

  await send(1980);
  expect(members()).toHaveLength(3);
  expect(watched()).toEqual(members());

  // The order is carried out and only its answer is lost: the caller reads that it may have been
  // executed, while the account already has a fourth member. The expert gets that ticket later,
  // hence the poll.
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await expect(send(1975)).rejects.toThrow("MAY have been executed");
  expect(members()).toHaveLength(4);
  await expect.poll(watched, { timeout: 10_000 }).toEqual(members());

  // Only the handing over of the target is refused here. The order itself goes through and keeps
  // its ticket, with the reason beside it.
  terminal.fault("trade", { refuse: "no more", match: ({ action }) => action === "basket" });
  const { result } = await send(1970);
  expect(result).toMatchObject({ order: expect.any(Number), why: [{ code: "grid_target_misses" }] });
}, 30_000);

test("so do the targets of an entry that an AI adds, which it reads before and after", async () => {
  const { core, terminal, comment, send } = await withGrid({ orders: 2, first_price: 1990 });
  await send();
  const entry = { ...waiting, volume: 0.02, type: "limit", price: 1980, sl: 1970, tps: [2010, 2020], comment };
  const add = () => begin({ kind: "ai", client: "mcp" }, () => core.call("place_bracket_order", entry));
  // The first call sends nothing and tells the AI that its entry would join the grid. The same
  // call made again counts as having read that.
  await expect(add()).rejects.toThrow("becomes part of the BUY grid");
  expect((await add()).why).toContainEqual({ code: "joins_grid", facts: { symbol: "XAUUSD", side: "BUY" } });
  const [{ tickets }] = terminal.expert.baskets.values();
  // Two orders of the grid and one for each of the two targets make four.
  expect(tickets).toHaveLength(4);
  expect(tickets).toEqual(expect.arrayContaining([...terminal.account.orders.keys()]));
});

test("an order that is added closes no grid whose profit had passed the target without the expert's knowing", async () => {
  const grid = { orders: 2, first_price: 1990 };
  const { core, terminal, comment, send } = await withGrid(grid, { waitingOrdersMs: 100, settledMs: 100 });
  await send();
  // Opened at the terminal itself, after the expert got its tickets: the comment makes it part of
  // the grid, but the expert doesn't count its profit.
  const unknown = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, comment, own: true });
  terminal.setPrice("XAUUSD", 2010, 0);
  const order = { ...waiting, type: "limit", price: 1980, comment };
  const { confirm_token } = await core.call("preview_order", order);
  // 0.1 lot bought at 2000 brings 100 at 2010. Handing over the ticket now would close the grid at
  // once, so joinTarget answers with this reason instead.
  const passed = { code: "grid_target_passed", facts: { target: 20, profit: 100 } };
  expect((await core.call("confirm_trade", { confirm_token })).result.why).toEqual([passed]);
  expect([...terminal.account.positions.keys()]).toEqual([unknown.ticket]);
  // At 2001 the position brings 10, below the target of 20, so the tickets can be handed over: two
  // of the grid, the unknown position and the added order.
  terminal.setPrice("XAUUSD", 2001, 0);
  const watched = () => [...terminal.expert.baskets.values()].flatMap(({ tickets }) => tickets);
  await expect.poll(watched, { timeout: 5000 }).toHaveLength(4);
});

test("the target holds while the grid is still being sent, and ends it: what was on its way goes as well", async () => {
  const { terminal, send } = await withGrid({ orders: 6 });
  // Slow answers leave time to move the price while later orders are still to be sent.
  terminal.fault("trade", { delay: 1100, match: ({ dry }) => dry === "0" });
  const sending = send();
  await expect.poll(() => terminal.expert.baskets.size, { timeout: 5000 }).toBe(1);
  // The first order opens at the market, so two waiting orders mean that three of the six have
  // arrived.
  await expect.poll(() => terminal.account.orders.size, { timeout: 5000 }).toBe(2);
  terminal.setPrice("XAUUSD", 2030, 0);
  const { result } = await sending;
  expect(result).toMatchObject({ comment: "3 of 6 done", why: [{}, { code: "grid_target_reached" }] });
  expect([terminal.account.positions.size, terminal.account.orders.size]).toEqual([0, 0]);
  expect(terminal.expert.baskets.size).toBe(0);
}, 30_000);

test("a grid that is over stays so: an order that opens before its answer comes is closed at once, and what is refused is tried again", async () => {
  const { core, terminal, send } = await withGrid({ orders: 6 }, { waitingOrdersMs: 200 });
  // The first order opens long before its answer comes, and has its target all the same.
  terminal.fault("trade", { delay: 5000, times: 1, match: ({ dry, action }) => dry === "0" && action === "open" });
  const sending = send();
  // The wait is shorter than the delay of the first answer, so the target must have been set
  // without it.
  await expect.poll(() => terminal.expert.baskets.size, { timeout: 4000 }).toBe(1);
  terminal.setPrice("XAUUSD", 2030, 0);
  await expect.poll(() => terminal.account.positions.size).toBe(0);
  const reached = () => core.rt.audit.owed.reachedGrids(core.rt.active!);
  await expect.poll(reached).toHaveLength(1);
  const [{ id }] = reached();
  // Refuses one close, so the late position below can only go if the core tries again.
  terminal.fault("trade", { refuse: "Off quotes", times: 1, match: ({ action }) => action === "close" });
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, comment: `ZUV grid ${id}`, own: true });
  await expect.poll(() => terminal.account.positions.size, { timeout: 4000 }).toBe(0);
  await sending;
  const told = core.rt.events.recent({ account: core.rt.active, kind: "warning" }).flatMap(({ data }) => data.why);
  // What ends in two looks is told twice.
  expect(new Set(told.map((reason) => recordOf(reason).code))).toEqual(new Set(["grid_rest_ended", "grid_rest_stays"]));
}, 30_000);

test("of a grid at its target, what was changed since it was sent and a position found late are left to their owner", async () => {
  const grid = { orders: 4, first_price: 1990 };
  const { core, terminal, comment, send } = await withGrid(grid, { waitingOrdersMs: 100 });
  await send();
  const { audit, bridge, events, active: account = "" } = core.rt;
  const id = Number(comment.split(" ").at(-1));
  const [first, second, third, fourth] = terminal.account.orders.values();
  // With nothing left to watch, the expert won't close the grid by itself when the price moves.
  // The event told further down is then the only sign that the target was reached.
  terminal.expert.baskets.clear();
  // As if the program had been away since then.
  audit.outgoing.note({ token: "cut", action: "grid", symbol: "XAUUSD", request: { grid_id: id, orders: 4 }, account });
  third.sl = 1900;
  // Fills the orders at 1990 and 1985 and leaves those at 1980 and 1975 waiting.
  terminal.setPrice("XAUUSD", 1984, 0);
  terminal.account.positions.get(first.ticket)!.tp = 2050;
  // Dated an hour back, so both positions opened after the grid had ended. The first also has a
  // changed target, which puts it among the changed ones; the second is kept as found late.
  bridge.tellEvent(account, { event: "basket", id, target: 20, profit: 21, time: bridge.brokerTime(account)! - 3600 });
  const told = () => events.recent({ account, kind: "warning" }).flatMap(({ data }) => data.why);
  const kept = (tickets: number[], isChanged: boolean) => ({ code: "grid_rest_kept", facts: { tickets, isChanged } });
  await expect.poll(() => terminal.account.orders.has(fourth.ticket)).toBe(false);
  await expect.poll(told).toHaveLength(3);
  expect(told()).toEqual(
    expect.arrayContaining([kept([first.ticket, third.ticket], true), kept([second.ticket], false)]),
  );
  expect([...terminal.account.positions.keys()]).toEqual([first.ticket, second.ticket]);
  expect([...terminal.account.orders.keys()]).toEqual([third.ticket]);
  audit.outgoing.arrived("cut");
  await expect.poll(() => audit.owed.reachedGrids(account)).toEqual([]);
}, 30_000);

test("what the expert could not end of a grid at its target is closed and cancelled, but not what was added since", async () => {
  const grid = { orders: 3, first_price: 1999 };
  const { core, terminal, comment, send } = await withGrid(grid, { waitingOrdersMs: 500 });
  await send();
  // Two of the three orders, at 1999 and 1994, fill here, and the one at 1989 waits on.
  terminal.setPrice("XAUUSD", 1993, 0);
  const { positions, orders } = terminal.account;
  const [refused] = positions.keys();
  const added = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, comment, own: true });
  const [waits] = orders.keys();
  expect(await core.call("list_grids")).toMatchObject([{ basket_profit: 20, not_watched: [added.ticket] }]);
  terminal.account.tradeAllowed = false;
  expect(await core.call("list_grids")).toMatchObject([{ target_blocked_by: [expect.any(String)] }]);
  terminal.account.tradeAllowed = true;
  const { close } = terminal.account;
  // An own property hides the method of the account until it is deleted below. It has to be a
  // plain function, as it passes `this` on to the real one.
  terminal.account.close = function (position, ...rest) {
    if (position.ticket === refused) return undefined as never;
    return close.call(this, position, ...rest);
  };
  orders.delete = () => false;
  terminal.setPrice("XAUUSD", 2020, 0);
  // Both obstacles go only after the expert has made its attempt, so that what is left over can be
  // ended by the core.
  Reflect.deleteProperty(terminal.account, "close");
  Reflect.deleteProperty(orders, "delete");
  expect([...positions.keys(), ...orders.keys()]).toEqual([refused, added.ticket, waits]);
  const reached = async () => (await core.call("get_events")).events.find(({ kind }: StoredEvent) => kind === "basket");
  // One close went through, from 1993 to 2020, which is 27. The refused position isn't in it.
  await expect.poll(reached).toMatchObject({ data: { closed_so_far: 27 } });
  await expect.poll(() => [...positions.keys(), ...orders.keys()]).toEqual([added.ticket]);
  const told = () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why);
  await expect
    .poll(told)
    .toEqual([{ code: "grid_rest_ended", facts: { tickets: expect.arrayContaining([refused, waits]) } }]);
}, 30_000);

test.each(["is asked for again until it is taken", "ends all of it once the part is there", "ends all of it unheard"])(
  "a target that the expert has for a part of its grid, and refuses for the whole, %s",
  async (how) => {
    const { core, terminal, send } = await withGrid({ orders: 3 }, { waitingOrdersMs: 100, settledMs: 100 });
    terminal.fault("trade", { delay: 700, match: ({ dry, action }) => dry === "0" && action === "open" });
    // Lets the target through for one or two tickets and refuses it for three, so the expert holds
    // it for a part of the grid.
    const isWhole = ({ action, tickets = "" }: Record<string, string>) =>
      action === "basket" && tickets.split(",").length === 3;
    const allow = terminal.fault("trade", { refuse: "Trading is not allowed", match: isWhole });
    const { result } = await send();
    expect(result).toMatchObject({ comment: "3 of 3 done", why: [{ code: "grid_target_waits" }] });
    // Both figures are told side by side: the target that the expert has for a part, and the one
    // still owed for the whole.
    expect(await core.call("list_grids")).toMatchObject([{ basket_profit: 20, target_not_set_yet: 20 }]);
    if (how.startsWith("is asked")) {
      allow();
      const watched = () => [...terminal.expert.baskets.values()].flatMap(({ tickets }) => tickets);
      await expect.poll(watched, { timeout: 5000 }).toHaveLength(3);
      await expect.poll(() => core.call("list_grids")).toMatchObject([{ basket_profit: 20 }]);
      expect((await core.call("list_grids"))[0]).not.toHaveProperty("target_not_set_yet");
      return;
    }
    if (how.endsWith("unheard")) {
      await terminal.offline();
      terminal.setPrice("XAUUSD", 2030, 0);
      // Closed as the expert would, but with the line down and no event told. The core can learn
      // of it only from the deals once the terminal is back, and lastClosing counts a last close
      // only if the expert made it.
      for (const ticket of terminal.account.positions.keys()) terminal.close(ticket, undefined, "EXPERT");
      terminal.expert.baskets.clear();
      await terminal.online();
    } else terminal.setPrice("XAUUSD", 2030, 0);
    const { positions, orders } = terminal.account;
    await expect.poll(() => positions.size + orders.size, { timeout: 10_000 }).toBe(0);
    const told = () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why);
    await expect.poll(told).toContainEqual(expect.objectContaining({ code: "grid_rest_ended" }));
  },
  30_000,
);
