/*
 * Checks that the program keeps its promises for orders whose positions the terminal lists only
 * later: stops, break-even rules, shared targets and limits. `holdBack` keeps newly opened
 * positions out of the simulated terminal's list until the test releases them. Between the two
 * moments the tests run the program's own searches and read its stored notes of what it still
 * owes. Neither a missing entry nor an empty list may be taken for a closed position.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import { type SimulatedTerminal, startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { asProgram } from "../call/call.ts";
import { setLateRules } from "./cut-brackets.ts";
import { lookForLate } from "./filled.ts";
import { leftAtStops } from "./loss.ts";
import { lookForMissing } from "./missing-levels.ts";
import type { NewOrder } from "./previews/new-order.ts";
import "../../test/owners-call.ts";

/** What opens from now on is listed only once this is called. */
function holdBack({ account: { positions } }: SimulatedTerminal): () => void {
  // Only tickets that the map doesn't know yet are queued; a change to a listed position passes at
  // once.
  const late: (() => void)[] = [];
  const set = positions.set.bind(positions);
  positions.set = (ticket, position) => {
    if (positions.has(ticket)) set(ticket, position);
    else late.push(() => set(ticket, position));
    return positions;
  };
  // Emptying the queue first means that each call lists what has opened since the last one. The
  // replaced `set` stays in place, so what opens after a release is held back again.
  return () => {
    for (const list of late.splice(0)) list();
  };
}

// The grid is placed before anything is held back, so its basket exists. The later order and both
// legs join it through the same comment, and their tickets must be in the basket though the
// terminal lists none of them.
test("what is added to a grid closes with it at its total target, however late its terminal lists it", async () => {
  const core = await startCore();
  onTestFinished(core.stop);
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4000);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
  const grid = { ...order, kind: "limit", orders: 2, step: 5, tp_mode: "basket", basket_profit: 20 };
  const { comment, confirm_token: ofGrid } = await core.call("preview_grid", grid);
  await core.call("confirm_trade", { confirm_token: ofGrid });
  holdBack(terminal);
  const { confirm_token } = await core.call("preview_order", { ...order, comment });
  const { result } = await core.call("confirm_trade", { confirm_token });
  const { legs } = await core.call("place_bracket_order", { ...order, sl: 3900, tps: [4100, 4200], comment });
  const tickets = legs.map((leg: { result: { order: number } }) => leg.result.order);
  const [basket] = terminal.expert.baskets.values();
  expect(basket.tickets).toEqual(expect.arrayContaining([result.order, ...tickets]));
}, 20_000);

test("a position that is listed long after its order's answer gets its stop, also after the program's next start", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  // Started apart from the core, so that it outlives the first program and finds the second one on
  // the same port.
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  // The broker leaves out the stops, so the program owes them once the positions show up.
  terminal.account.takesLevels = false;
  const list = holdBack(terminal);
  const tickets: number[] = [];
  for (const sl of [4000, 4010]) {
    const { confirm_token } = await first.call("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl });
    tickets.push((await first.call("confirm_trade", { confirm_token })).result.order);
  }
  const account = first.rt.active!;
  // The debt must be on record before the first program stops, as the second one learns of it only
  // from the shared folder.
  await expect.poll(() => first.rt.audit.owed.lateLevels(account), { timeout: 5000 }).toEqual(tickets);
  await first.stop();

  const cfg = { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } };
  const second = await startCore({ folder: first.folder, cfg });
  onTestFinished(async () => {
    await second.stop();
    await terminal.stop();
  });
  await expect.poll(() => second.rt.online().length).toBe(1);
  const look = () => asProgram(() => lookForLate(second.rt.online()[0]), second.rt.online()[0]);
  // A look while nothing is listed must keep both notes: dropping them here would leave the
  // positions without a stop for good.
  await look();
  expect(second.rt.audit.owed.lateLevels(account)).toEqual(tickets);
  list();
  // One position closes before the program has seen it listed. Its note must go without a message,
  // while the other gets its stop at 4010 and is the only one named in the warning.
  const [closed, open] = tickets;
  terminal.close(closed);
  await expect.poll(() => look().then(() => second.rt.audit.owed.lateLevels(account))).toEqual([]);
  expect(terminal.account.positions.get(open)).toMatchObject({ sl: 4010 });
  const told = second.rt.events.recent({ kind: "warning" }).map(({ data }) => data.why);
  expect(told).toEqual([[because("levels_set_late", { tickets: [open] })]]);
}, 20_000);

test("an entry whose positions are listed late is sent as a whole, and they get their break-even once they are", async () => {
  const core = await startCore({ hooks: { lostMs: 20 } });
  onTestFinished(core.stop);
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 2000);
  const list = holdBack(terminal);
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2010, 2020], be_trigger: 5 };
  const { legs, why } = await core.call("place_bracket_order", entry);
  // Both legs count as sent and no reason is given, though neither position is listed yet:
  // lateness alone must not cut the entry short.
  expect([legs.map(({ sent }: { sent: boolean }) => sent), why]).toEqual([[true, true], undefined]);
  const look = () => asProgram(() => setLateRules(core.rt, core.rt.online()[0]));
  // This look finds no positions to rule; the rules must still be waiting when the list is
  // released.
  await look();
  list();
  const ruled = () => look().then(() => [...terminal.expert.autos.keys()]);
  await expect.poll(ruled).toEqual([...terminal.account.positions.keys()]);
  expect(core.rt.audit.outgoing.lateRules(core.rt.active!)).toEqual([]);
}, 20_000);

test("an order whose answer was lost isn't told as closed while its position is listed late, and gets its stop", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 20 } });
  onTestFinished(core.stop);
  const terminal = await core.terminal({ reconnectEvery: 20 });
  terminal.account.takesLevels = false;
  const list = holdBack(terminal);
  const { confirm_token } = await core.call("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl: 4000 });
  // The trade is carried out and only its answer is dropped, once, and only for a real send: trial
  // requests have another `dry` value.
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await expect(core.call("confirm_trade", { confirm_token })).rejects.toThrow("MAY have been executed");
  const late = () => core.rt.audit.owed.lateLevels(core.rt.active!);
  await expect.poll(late, { timeout: 5000 }).toHaveLength(1);
  // The lost answer would have held the ticket, so it is taken from what the program has noted by
  // itself.
  const tickets = late();
  list();
  const [account] = core.rt.online();
  await expect.poll(() => asProgram(() => lookForLate(account), account).then(late)).toEqual([]);
  expect(terminal.account.positions.get(tickets[0])).toMatchObject({ sl: 4000 });
  const told = () => core.rt.events.recent({ kind: "warning" }).map(({ data }) => data.why);
  // Compares the whole list of warnings, so a message that the position had closed would fail the
  // test too.
  await expect.poll(told).toEqual([[because("levels_set_late", { tickets })]]);
}, 20_000);

test("the limits count what was sent or has filled also while the terminal doesn't list it, until it has closed", async () => {
  const { guard, terminal, stop } = await guardedTerminal({ max_assistant_entries: 1, max_daily_loss_usd: 100 });
  onTestFinished(stop);
  terminal.setPrice("XAUUSD", 2000, 0);
  const send = async (order: Partial<NewOrder>) => {
    const asked = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 1960, ...order } as const;
    return (await guard.confirm((await guard.previewOpen(asked)).confirm_token)).result.order!;
  };
  // Entries left, then dollars left of the daily loss once each stop is counted as hit. A buy of
  // 0.01 lots at 2000 with its stop at 1960 risks 40 of 100, which leaves 60.
  const room = async () => [(await guard.status()).assistant_entries_left, (await leftAtStops(guard))?.left];
  const list = holdBack(terminal);
  const first = await send({});
  await expect.poll(room).toEqual([0, 60]);
  await expect(send({})).rejects.toThrow("already has 1 entries");
  list();
  // Closed at the price it opened at, so there is no loss and the full 100 is free again.
  terminal.close(first);
  await expect.poll(room).toEqual([1, 100]);

  // Bought at 1990 with the stop at 1960, this one risks 30 and leaves 70, both while it waits and
  // after it fills.
  const second = await send({ type: "limit", price: 1990 });
  await expect.poll(room).toEqual([0, 70]);
  terminal.setPrice("XAUUSD", 1990, 0);
  // The order has left the list of waiting ones and its position is still held back, so the
  // terminal shows neither. The room must not change in that gap.
  expect(terminal.account.orders.has(second)).toBe(false);
  await expect.poll(room).toEqual([0, 70]);
  list();
  terminal.close(second);
  await expect.poll(room).toEqual([1, 100]);

  // A cancelled order never becomes a position; it has to give back its entry and its risk as
  // well.
  await guard.confirm((await guard.previewCancel(await send({ type: "limit", price: 1980 }))).confirm_token);
  await expect.poll(room).toEqual([1, 100]);
});

test("what was open before its terminal started again counts, and still gets its stop, while nothing is listed yet", async () => {
  const core = await startCore({ limits: { max_assistant_entries: 2 }, hooks: { lostMs: 20 } });
  onTestFinished(core.stop);
  const terminal = await core.terminal({ reconnectEvery: 20 });
  terminal.setPrice("XAUUSD", 2000);
  terminal.account.takesLevels = false;
  // Refuses changes only, so the orders open but their stops stay owed until `busy` is called.
  const busy = terminal.fault("trade", { refuse: "retcode 10004 Requote", match: ({ action }) => action === "modify" });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 1960 };
  const send = async () => {
    const { confirm_token } = await core.call("preview_order", order);
    return (await core.call("confirm_trade", { confirm_token })).result.order;
  };
  const [open, closed] = [await send(), await send()];
  const { ticket: waiting } = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1950 });
  // Both lists are read while they are still complete; the answers after the restart must name the
  // same tickets although the terminal then sends empty lists.
  await core.call("get_positions");
  await core.call("get_pending_orders");
  await terminal.offline();
  // Closes while the line is down, so the program can't have seen it happen when the terminal
  // returns.
  terminal.close(closed);
  await sleep(2100);
  busy();
  // The terminal comes back with its snapshot refused and both lists empty, as if nothing were
  // open.
  const loads = [
    terminal.fault("snapshot", { refuse: "busy" }),
    terminal.fault("positions", { answer: [] }),
    terminal.fault("orders", { answer: [] }),
  ];
  await terminal.online();
  await expect.poll(() => core.rt.online().length).toBe(1);
  const [account] = core.rt.online();
  const look = () => asProgram(() => lookForMissing(account), account);
  // Several looks at an empty list must not make the program forget the owed stop, which the last
  // line finds set.
  for (let n = 0; n < 3; n++) await look();
  const read = await core.call("get_positions");
  expect(read).toMatchObject({ note: expect.stringContaining("just come back"), positions: [{ ticket: open }] });
  // Of two allowed entries one is still open. The closed one no longer counts, nor does the
  // waiting order, which was placed at the terminal and not through the program.
  expect((await account.guard.status()).assistant_entries_left).toBe(1);
  expect(await core.call("get_pending_orders")).toMatchObject({ orders: [{ ticket: waiting }] });
  await expect(core.call("preview_close_position", { ticket: closed })).rejects.toThrow("not an empty list");

  // Once the terminal answers in full again, the note about its return goes and the stop is set.
  for (const end of loads) end();
  expect(await core.call("get_positions")).not.toHaveProperty("note");
  await expect.poll(() => look().then(() => terminal.account.positions.get(open)?.sl)).toBe(1960);
}, 20_000);
