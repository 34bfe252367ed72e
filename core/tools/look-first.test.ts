/*
 * Plays AI clients against a core with a simulated terminal, and checks what they may send after a
 * trade whose answer they didn't get. The usual path is to set a fault on "trade", send, see the
 * "MAY have been" error, be refused, read the lists in which the trade would show, and ask again.
 * What counts as read hangs on the thread that a call is made with, while the lost trade itself is
 * remembered by the core. Each test starts a core of its own, so they share constants and no
 * state.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { because, reasonsOf } from "../../shared/refusals/refusals.ts";
import { startCore } from "../../test/core-runtime.ts";
import { begin, going, type Press, type Thread } from "../call/call.ts";
import { unreadBeside } from "../risk/unread.ts";
import { steadyNow } from "../steady-clock.ts";
import { lookingFirst } from "./look-first.ts";
import type { AnyTool } from "./tool.ts";

/**
 * The terminal refuses one request in a way that leaves its outcome open to the core. Dry runs
 * don't match, so a preview passes and the fault waits for the real request. Nothing is opened by
 * it: the first test ends its first part with one position after one good order.
 */
const LOST = { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }: { dry?: string }) => dry === "0" };
/**
 * The words that tell this refusal from the others that can follow a look, such as "the user
 * already has".
 */
const UNREAD = "you have not looked everywhere since";

/** A core with a terminal, called by an AI client. */
async function aiCore() {
  // Stopping is registered before the terminal is started, so the core also ends when a later step
  // of the setup fails.
  const core = await startCore();
  onTestFinished(core.stop);
  const terminal = await core.terminal();
  // The thread is made when client() is called, and all calls of that client share it. A second
  // client() has the same name but a new thread, which is how the tests play a client that was
  // ended and has come back.
  const client =
    (thread: Thread = {}, signal?: AbortSignal) =>
    (tool: string, input: Record<string, unknown> = {}) =>
      begin({ kind: "ai", client: "mcp", name: "Model" }, () => core.call(tool, input), { thread, signal });
  return { core, terminal, client, call: client(), account: String(terminal.options.login) };
}

// The two halves show the same rule for an entry and for a partial close: each could do harm if it
// were made twice.
test("a client whose order may have been executed gets no new one before it has looked", async () => {
  const { core, terminal, call, account } = await aiCore();
  const buy = () => call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 });

  terminal.fault("trade", LOST);
  await expect(buy()).rejects.toThrow("MAY have been executed: check get_positions");
  // Asked twice, because other refusals here let the second try through. This one doesn't: being
  // refused is no look.
  for (const _ of [1, 2]) await expect(buy()).rejects.toThrow(UNREAD);
  // The newest entry comes first, so the two refused tries stand before the lost order, whose
  // outcome is "unknown".
  const { key } = core.rt.resolve(account);
  // The day's report of what AIs did counts these, too.
  expect(core.rt.audit.recent(3, key).map(({ outcome }) => outcome)).toEqual(["rejected", "rejected", "unknown"]);
  // It may have been opened and stopped out already.
  await call("get_positions");
  // One list isn't enough for a market order. With the positions read, the refusal now asks for
  // the history alone.
  await expect(buy()).rejects.toThrow(/call get_trade_history for that account/);
  await call("get_trade_history");
  expect(await buy()).toMatchObject({ executed: true });
  expect(terminal.account.positions.size).toBe(1);

  // The same part closed twice may be all of the position. All of it can't be closed twice.
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, time: 0 });
  // If the lost close of 0.05 did go through, 0.05 is left of the 0.1, and a second one would end
  // the position.
  const half = () => call("preview_close_position", { ticket, volume: 0.05 });
  const { confirm_token } = await half();
  terminal.fault("trade", LOST);
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("MAY have been closed");
  await expect(half()).rejects.toThrow(UNREAD);
  // Without a volume the whole position is meant, and that needs no look first.
  expect(await call("preview_close_position", { ticket })).toMatchObject({ volume: 0.1 });
});

test("a client that has looked hears once that its lost order went through", async () => {
  const { terminal, call } = await aiCore();
  const buy = () => call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 });
  // With "after" the terminal carries the order out and the connection drops before the answer, so
  // here the order exists. With LOST it doesn't.
  terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
  await expect(buy()).rejects.toThrow("MAY have been executed");
  // The call fails until the terminal is connected again. Swallowing the error gives undefined,
  // which doesn't match, so the poll goes on. The call that succeeds is also the client's look at
  // the positions.
  await expect.poll(() => call("get_positions").catch(() => {})).toMatchObject({ positions: [{}] });
  await call("get_trade_history");
  // Both lists are read, yet the same order is held back one more time, now with the ticket that
  // was found. Having been told, the client may ask again and gets a second order.
  await expect(buy()).rejects.toThrow(/whose answer was lost did go through: #\d+\. Send this one only if/);
  expect(await buy()).toMatchObject({ executed: true });
});

// Two separate reasons hold back the same sale, and they must come one after the other. If the
// look settled both, the client would never hear that its sale opens a position against the one it
// has.
test("a look for a lost order doesn't answer what another order is asked about", async () => {
  const { terminal, call } = await aiCore();
  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true });
  terminal.fault("trade", LOST);
  await expect(call("quick_order", { symbol: "XAUUSD", side: "SELL", volume: 0.01 })).rejects.toThrow("MAY have been");
  const sell = () => call("quick_order", { symbol: "EURUSD", side: "SELL", volume: 0.1 });
  // The lost order was in XAUUSD and this one is in EURUSD: an unread order holds up new ones in
  // other symbols as well.
  await expect(sell()).rejects.toThrow(UNREAD);
  await call("get_positions");
  await call("get_trade_history");
  // The look has settled the first reason, so the second one comes up now. It is said once, and
  // the next call goes through.
  await expect(sell()).rejects.toThrow("BUY 0.1 EURUSD is open, and this order doesn't reduce it");
  expect(await sell()).toMatchObject({ executed: true });
});

test("an entry that was sent in part isn't sent again as a whole before its client has looked", async () => {
  const { terminal, call } = await aiCore();
  // The price is fixed so that the stop at 1990 lies below it and both targets, 2010 and 2020, lie
  // above it, as a buy needs.
  terminal.setPrice("XAUUSD", 2000);
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl: 1990, tps: [2010, 2020] };
  // The volume of 0.04 is split over two targets, 0.02 each. This refuses the half with the target
  // 2020 and lets the other pass. The terminal gets its fields as text, hence the conversion.
  const refused = ({ dry, tp }: { dry?: string; tp?: string }) => dry === "0" && Number(tp) === 2020;
  terminal.fault("trade", { refuse: "Requote", times: 1, match: refused });
  expect(await call("place_bracket_order", entry)).toMatchObject({ executed: true, fate: "sent" });

  const again = call("place_bracket_order", entry);
  // The refusal names what is still missing: 0.04 less the 0.02 that was sent leaves 0.02, with
  // the target 2020.
  await expect(again).rejects.toThrow(/call get_positions for that account.* volume 0.02 .* tps \[2020\]/);
  await call("get_positions");
  // After the look the whole entry is still held back, since it would bring the total to 0.06. The
  // missing half alone is accepted and makes it 0.04.
  await expect(call("place_bracket_order", entry)).rejects.toThrow("the user already has BUY 0.02 XAUUSD");
  expect(await call("place_bracket_order", { ...entry, volume: 0.02, tps: [2020] })).toMatchObject({ executed: true });
  expect([...terminal.account.positions.values()].map(({ volume, tp }) => [volume, tp])).toEqual([
    [0.02, 2010],
    [0.02, 2020],
  ]);
});

// A limit order that waits shows among the pending orders, so that list is needed besides the
// positions and the history. A list of another account, or one narrowed so that the order could be
// missing from it, proves nothing.
test("only a list in which the lost order would stand counts as a look", async () => {
  const { core, terminal, call, account } = await aiCore();
  // A second account on the same core, to show that looks and refusals are kept apart by account.
  const other = String((await core.terminal({ login: 7, server: "Other" })).options.login);
  const order = {
    symbol: "XAUUSD",
    side: "BUY",
    type: "limit",
    price: Math.round(terminal.market.quote(terminal.market.named("XAUUSD")).bid * 0.9),
    account,
  };
  const { confirm_token } = await call("preview_order", order);
  terminal.fault("trade", LOST);
  // Its user may look at the other account's by now.
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(`get_pending_orders of account "${account}"`);
  // The stored outcome names the account too, so whoever asks for it later knows where to look.
  expect(core.rt.outcomeOf(confirm_token)).toMatchObject({ why: [{ facts: { account } }] });

  // The refusal must hold after every one of these calls. The first four are of the wrong account,
  // the wrong symbol or filtered by profit. The last two are proper looks, but the pending orders
  // of the right account are still unread after them.
  for (const [tool, input] of [
    ["get_positions", { account: other }],
    ["get_pending_orders", { account: other }],
    ["get_pending_orders", { account, symbol: "EURUSD" }],
    ["get_positions", { account, min_profit: 5 }],
    ["get_positions", { account }],
    ["get_trade_history", { account }],
  ] as const) {
    await call(tool, input);
    await expect(call("preview_order", order)).rejects.toThrow(UNREAD);
  }
  // The positions and the history have been read by now, so the one list left to read is named.
  await expect(call("preview_order", order)).rejects.toThrow(
    /call get_pending_orders for that account.*of the first is there$/,
  );
  // While the broker is away the client isn't sent to read a list, because no look would count.
  terminal.brokerUp(false);
  await expect(call("preview_order", order)).rejects.toThrow(/no look counts yet/);
  terminal.brokerUp(true);
  // The other account has no lost order, so nothing holds up an order there.
  expect(await call("preview_order", { ...order, account: other })).toHaveProperty("confirm_token");
  // A filter does no harm if the lost order would pass it: this one was in XAUUSD.
  await call("get_pending_orders", { account, symbol: "XAUUSD" });
  expect(await call("preview_order", order)).toHaveProperty("confirm_token");
});

// What is lost here is a cancel, not an entry. It holds up new orders as well, and the refusal
// says what kind of thing to look for.
test("a client is told what it must look for, and when that speaks against its next order", async () => {
  const { terminal, call } = await aiCore();
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1500, own: true });
  const { confirm_token } = await call("preview_bulk_action", { action: "cancel_pending" });
  terminal.fault("trade", LOST);
  // A bulk action whose outcome is open returns normally and says so in its fate, where a single
  // order is rejected with an error.
  expect(await call("confirm_trade", { confirm_token })).toMatchObject({ fate: "unknown" });
  const other = call("preview_order", { symbol: "EURUSD", side: "BUY", volume: 0.01 });
  await expect(other).rejects.toThrow(/\(a cancel\).*Then ask for this order again; if it repeats the first, only if/);
});

test("it is told once a client has looked for all that it has lost; a lost change of a stop holds up no order", async () => {
  const { terminal, client } = await aiCore();
  // The thread carries this callback, and the core calls it when the client has looked for
  // everything it lost. The calls below pin down when that is.
  const looked = vi.fn();
  const call = client({ looked });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const { ticket, price_open } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, time: 0 });
  const { confirm_token } = await call("preview_modify_position", { ticket, sl: Math.round(price_open * 0.9) });
  terminal.fault("trade", LOST);
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("MAY have been");
  // A stop that was changed or not can't open a position twice, so a new order is free at once.
  expect(await call("preview_order", order)).toHaveProperty("confirm_token");
  await call("get_trade_history");
  // With no order to look for, reading a list isn't reported as a finished look.
  expect(looked).not.toHaveBeenCalled();
  terminal.fault("trade", LOST);
  await expect(call("quick_order", order)).rejects.toThrow("MAY have been executed");
  await call("get_positions");
  expect(looked).not.toHaveBeenCalled();
  await call("get_trade_history");
  // One read too many on purpose: the look was complete with the history, and must not be reported
  // again.
  await call("get_positions");
  expect(looked).toHaveBeenCalledOnce();
});

// The lost order is kept by the core and not by the thread, so a new thread doesn't get rid of it.
// The looks must then be made on the new thread.
test("a client that comes back must look as well", async () => {
  const { terminal, client } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  terminal.fault("trade", LOST);
  await expect(client()("quick_order", order)).rejects.toThrow("MAY have been executed");
  const again = client();
  await expect(again("quick_order", order)).rejects.toThrow(UNREAD);
  await again("get_positions");
  await again("get_trade_history");
  expect(await again("quick_order", order)).toMatchObject({ executed: true });
});

// The program searches for lost orders itself. Once it has the ticket, there is nothing left for a
// client to look for, but the like of that order is still held back once, with the ticket named.
test("a client that comes back looks for no order that the program has found, and is told of it before it sends the like", async () => {
  const { core, terminal, client } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
  await expect(client()("quick_order", order)).rejects.toThrow("MAY have been executed");
  const [{ key }] = core.rt.accounts.values();
  const found = () => core.rt.audit.knownTickets(key);
  // The client makes no call meanwhile, so the ticket can come from the program's own search
  // alone. The poll allows it up to 15 seconds.
  await expect.poll(found, { timeout: 15_000 }).toEqual([...terminal.account.positions.keys()]);
  const again = client();
  // An order in another symbol passes without any look, unlike in the tests where the outcome is
  // still open.
  expect(await again("preview_order", { symbol: "EURUSD", side: "BUY", volume: 0.01 })).toHaveProperty("confirm_token");
  await expect(again("quick_order", order)).rejects.toThrow(String(found()[0]));
  expect(terminal.account.positions.size).toBe(1);
});

test("nor does it look for a grid whose orders were all answered, and only its total target wasn't", async () => {
  const { terminal, client } = await aiCore();
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, volume: 0.01, step: 10 };
  const { confirm_token } = await client()("preview_grid", { ...grid, tp_mode: "basket", basket_profit: 1000 });
  // This matches the request that sets the total target and no other, so both orders of the grid
  // are answered. It has no limit of times, so asking again for the target fails too.
  terminal.fault("trade", { refuse: LOST.refuse, match: ({ action }) => action === "basket" });
  const { result } = await client()("confirm_trade", { confirm_token });
  expect(result.basket.why).toMatchObject([{ code: "grid_target_unsure" }]);
  const order = { symbol: "EURUSD", side: "BUY", volume: 0.01 };
  // The unsure target is reported with the grid's result, but it is no order that could be
  // doubled, and the next order is free.
  expect(await client()("preview_order", order)).toHaveProperty("confirm_token");
});

test("nor does it look for a close of which the program knows by now what became", async () => {
  const { core, terminal, client } = await aiCore();
  const { ticket } = terminal.open({ symbol: "GBPUSD", side: "BUY", volume: 0.12, own: true });
  // Each call comes from a new client, so no looks can add up. Closing 0.04 of 0.12 leaves 0.08,
  // which makes a second part possible after the first went through.
  const part = () => client()("preview_close_position", { ticket, volume: 0.04 });
  const { confirm_token } = await part();
  terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
  await expect(client()("confirm_trade", { confirm_token })).rejects.toThrow("MAY have been closed");
  await expect(part()).rejects.toThrow(UNREAD);
  // Until the program has the outcome, the same part is refused as unread. From here on it gets a
  // preview, with the reason that the earlier close went through.
  await expect.poll(() => core.rt.outcomeOf(confirm_token)?.ok, { timeout: 15_000 }).toBe(true);
  expect((await part()).why).toMatchObject([{ code: "close_went_through" }]);
  expect(await client()("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 })).toHaveProperty(
    "confirm_token",
  );
});

// The order goes through unnoticed, and then another AI cancels it or closes its position. The
// first AI's lists no longer show it as open, so a look alone could make it seem that the order
// was never executed.
test.each([
  ["waited", { type: "limit", price: 4500 }, "preview_cancel_order", "cancelled or closed since by “Other”"],
  ["opened", { type: "market" }, "preview_close_position", "closed since by “Other”"],
])(
  "an order that %s although its answer was lost, and that another AI has ended since, isn't sent again unread",
  async (_, how, end, said) => {
    const { core, terminal, call } = await aiCore();
    const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
    const other = (tool: string, input: Record<string, unknown>) =>
      begin({ kind: "ai", client: "mcp", name: "Other" }, () => core.call(tool, input));
    const { confirm_token } = await call("preview_order", { ...order, ...how });
    terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
    await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("MAY have been executed");
    const [{ key }] = core.rt.accounts.values();
    await expect.poll(() => core.rt.audit.knownTickets(key), { timeout: 15_000 }).toHaveLength(1);
    const [ticket] = core.rt.audit.knownTickets(key);
    // The other AI goes the normal way, with a preview and then a confirmation of its token.
    await other("confirm_trade", { confirm_token: (await other(end, { ticket })).confirm_token });

    // All three lists are read, so that what follows can't come from a missing look.
    for (const list of ["get_positions", "get_pending_orders", "get_trade_history"]) await call(list);
    // A preview can carry the warning along. The quick order sends at once and has no such step,
    // so it is refused one time instead. Once the client has been told and has sent its order, the
    // warning is gone.
    expect((await call("preview_order", { ...order, ...how })).warnings).toContainEqual(expect.stringContaining(said));
    await expect(call("quick_order", order)).rejects.toThrow(said);
    expect(await call("quick_order", order)).toMatchObject({ executed: true });
    expect((await call("preview_order", order)).warnings).not.toContainEqual(expect.stringContaining(said));
  },
);

test("what an AI has closed a part of, and its user the rest, isn't told as closed by that AI", async () => {
  const { core, terminal, call } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.1 };
  terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
  await expect(call("quick_order", order)).rejects.toThrow("MAY have been executed");
  const [{ key }] = core.rt.accounts.values();
  await expect.poll(() => core.rt.audit.knownTickets(key), { timeout: 15_000 }).toHaveLength(1);
  const [ticket] = core.rt.audit.knownTickets(key);
  for (const list of ["get_positions", "get_trade_history"]) await call(list);
  await call("confirm_trade", {
    confirm_token: (await call("preview_close_position", { ticket, volume: 0.02 })).confirm_token,
  });
  // The AI closed 0.02 of the 0.1 and this closes the other 0.08 at the terminal, outside the
  // core. The last close decides whose it was.
  terminal.close(ticket);
  const preview = () => core.call("preview_order", order);
  const { why } = await begin({ kind: "ai", client: "mcp", name: "Other" }, preview);
  // The whole reason is compared, so a fact that named an AI would make this fail.
  expect(why).toContainEqual(because("order_closed_since", { symbol: "XAUUSD", side: "BUY", tickets: [ticket] }));
});

test("a stop that was lost isn't set again unread where another AI has set a newer one", async () => {
  const { core, terminal, call } = await aiCore();
  const other = (tool: string, input: Record<string, unknown>) =>
    begin({ kind: "ai", client: "mcp", name: "Other" }, () => core.call(tool, input));
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true, sl: 4600 });
  // The stop goes from 4600 to 4700 without an answer, then another AI sets it to 4750. Sending
  // 4700 again would undo the newer change, so the preview must say so.
  const lost = { ticket, sl: 4700 };
  const { confirm_token } = await call("preview_modify_position", lost);
  terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("only if nobody else has changed the same");
  const [{ key }] = core.rt.accounts.values();
  // The program has found that it was made.
  await expect.poll(() => core.rt.audit.recent(1, key)[0].outcome, { timeout: 15_000 }).toBe("executed");
  // This waits for the program to settle the lost change, so that the other AI's change is surely
  // the newer one.
  const newer = await other("preview_modify_position", { ticket, sl: 4750 });
  await other("confirm_trade", { confirm_token: newer.confirm_token });
  expect((await call("preview_modify_position", lost)).why).toContainEqual({
    code: "level_changed_by_others",
    facts: { what: "stop loss", now: 4750, to: 4700, ai: "mcp:Other" },
  });
});

// Closing everything may be repeated after a lost answer without a look, as the second call here
// shows. That holds for what was open then; positions opened by others since need a second
// request.
test("what others have opened since an AI closed everything without an answer is closed only when it asks once more", async () => {
  const { core, terminal, call } = await aiCore();
  const open = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true });
  open();
  terminal.fault("trade", { drop: "before", times: 1, match: LOST.match });
  await expect(call("close_all_now")).rejects.toThrow("MAY have been closed");
  // A dropped connection takes the account offline. The next call must wait until it is back, or
  // it would fail for that reason.
  await expect.poll(() => core.rt.online().length).toBe(1);
  // The first one didn't go through, so that the next is needed.
  terminal.fault("trade", { drop: "after", times: 1, match: LOST.match });
  await expect(call("close_all_now")).rejects.toThrow("MAY have been closed");
  await expect.poll(() => core.rt.online().length).toBe(1);
  expect(terminal.account.positions.size).toBe(0);
  const { ticket } = open();
  await expect(call("close_all_now")).rejects.toThrow(`others have opened #${ticket} since`);
  // The refusal came before anything was sent, so the new position is still there.
  expect(terminal.account.positions.size).toBe(1);
  expect(await call("close_all_now")).toMatchObject({ executed: true, positions: 1 });
});

test.each([
  ["is still being sent", false],
  ["had no answer, but it did close everything", true],
])("so it is where the AI has given up on its close, which %s", async (state, isThrough) => {
  const { terminal, client } = await aiCore();
  const open = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true });
  open();
  // The close takes 600 ms, which leaves time to give up on it and to open another position while
  // it is under way.
  terminal.fault("trade", { delay: 600, times: 1, match: LOST.match });
  const stop = new AbortController();
  // Asked for before the call, so that the request can't slip by unseen. Giving up waits for it,
  // because the close must have left by then.
  const left = terminal.next("trade");
  const first = client({}, stop.signal)("close_all_now");
  await left;
  stop.abort();
  // This is what sets the two cases apart: either the close has ended before the client asks
  // again, or it is still under way.
  if (isThrough) await first;
  const { ticket } = open();
  const again = () => client()("close_all_now");
  await expect(again()).rejects.toThrow(`${state}, and others have opened #${ticket} since`);
  await first;
  // The close took what was open when it was sent. The position opened meanwhile is untouched.
  expect([...terminal.account.positions.keys()]).toEqual([ticket]);
  // Having heard of the first ticket doesn't cover one that came later, so a newer position brings
  // a new refusal. After that both are closed, hence 2.
  const newer = open().ticket;
  await expect(again()).rejects.toThrow(`#${newer} since`);
  expect(await again()).toMatchObject({ executed: true, positions: 2 });
});

test("its refusal says whether the client's user knows of the lost order", async () => {
  const { core, terminal, client } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  terminal.fault("trade", LOST);
  await expect(client()("quick_order", order)).rejects.toThrow("MAY have been executed");
  const [account] = core.rt.online();
  // The check is called directly here, with just the fields of a tool that it is given to go by,
  // because the facts of its reason aren't in the error text that clients see.
  const quick = { name: "quick_order", does: "sends", opensRisk: true } as AnyTool;
  const refused = () =>
    begin({ kind: "ai", client: "mcp", name: "Model" }, () => lookingFirst(quick, order, account, () => ({})), {
      thread: {},
    }).catch(reasonsOf);
  expect(await refused()).toMatchObject([{ code: "order_unread", facts: { isTold: false } }]);
  // The core keeps each order without an answer under a token. Marking that token as told turns
  // the fact from false to true, while the order itself stays unread.
  const [{ token }] = account.guard.audit.lost.unanswered(account.key);
  account.guard.unsure.told([token]);
  expect(await refused()).toMatchObject([{ code: "order_unread", facts: { isTold: true } }]);
});

test("while an order hangs that an AI has confirmed, no AI gets another, and then only after a look", async () => {
  const { terminal, client } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const first = client();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, time: 0 });
  terminal.fault("trade", { delay: 2500, times: 1, match: LOST.match });
  const sent = first("quick_order", order);
  // After 1500 of the 2500 ms the order still hangs, and about a second is left for the checks in
  // the loop.
  await sleep(1500);
  // Its caller waits no longer, or was ended and has come back.
  for (const call of [first, client()]) {
    await expect(call("quick_order", order)).rejects.toThrow("is still being sent");
    // Reading isn't refused meanwhile, but the note warns that the list may change. Closing a part
    // of another position isn't held up either.
    expect(await call("get_positions")).toMatchObject({ note: expect.stringContaining("still being sent") });
    await expect(call("preview_order", order)).rejects.toThrow("is still being sent");
    expect(await call("preview_close_position", { ticket, volume: 0.05 })).toHaveProperty("confirm_token");
  }
  const other = client();
  // This look is made while the order hangs, so it can't show how that ended. The loop below
  // proves that it doesn't count: the client is refused all the same.
  await other("get_positions");
  await sent;
  for (const call of [first, other]) {
    await expect(call("quick_order", order)).rejects.toThrow("is through by now, but you may have missed its answer");
    await call("get_positions");
    await call("get_trade_history");
    expect(await call("preview_order", order)).toHaveProperty("confirm_token");
  }
  // One position was there before and one came from the order. The tokens that were handed out
  // were not confirmed.
  expect(terminal.account.positions.size).toBe(2);
});

test("an order that left before its client gave up is looked for, also by the client that comes back", async () => {
  const { terminal, client } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const connection = new AbortController();
  terminal.fault("trade", { delay: 300, times: 1, match: LOST.match });
  const left = terminal.next("trade");
  const sent = client({}, connection.signal)("quick_order", order);
  await left;
  connection.abort();
  // The call ends without an error although its client has left, and the order was executed. As
  // nobody read the answer, it counts as unread.
  await sent;
  const again = client();
  await expect(again("quick_order", order)).rejects.toThrow(UNREAD);
  await again("get_positions");
  await again("get_trade_history");
  await expect(again("quick_order", order)).rejects.toThrow("the user already has BUY 0.01 XAUUSD");
  expect(await again("quick_order", order)).toMatchObject({ executed: true });
});

// The AI makes the preview and its user confirms it, so the answer goes to the user and not to the
// AI.
test("an order that its user sends for an AI is looked for like the AI's own: while it hangs, and once its answer is lost", async () => {
  const { core, terminal, client, call } = await aiCore();
  const order = { symbol: "XAUUSD", side: "SELL", type: "market", volume: 0.01 };
  const again = () => call("quick_order", { symbol: "XAUUSD", side: "SELL", volume: 0.01 });
  const look = async () => {
    await call("get_positions");
    await call("get_trade_history");
  };
  const send = async (fault: Parameters<typeof terminal.fault>[1]) => {
    const { confirm_token } = await call("preview_order", order);
    terminal.fault("trade", { ...fault, times: 1, match: LOST.match });
    // The confirmation runs outside begin, so it isn't the AI's call. The promise is handed back
    // inside an object, because an async function that returned it bare would wait for it, and the
    // order couldn't be caught hanging.
    return { confirm_token, sent: core.call("confirm_trade", { confirm_token }) };
  };

  const slow = await send({ delay: 400 });
  await expect(call("confirm_trade", { confirm_token: slow.confirm_token })).rejects.toThrow("may have been sent");
  await expect(again()).rejects.toThrow(UNREAD);
  await slow.sent;
  // The order has succeeded by now, but the AI hasn't seen that, so it must look just as before.
  await expect(again()).rejects.toThrow(UNREAD);
  await look();

  const lost = await send({ refuse: LOST.refuse });
  await expect(lost.sent).rejects.toThrow("MAY have been executed");
  // It was started anew meanwhile, or not.
  for (const one of [call, client()]) await expect(one("preview_order", order)).rejects.toThrow(UNREAD);
  await look();
  await expect(again()).rejects.toThrow("the user already has SELL 0.01 XAUUSD");
  expect(await again()).toMatchObject({ executed: true });
  // The slow order and the last one. The lost one in between was never opened.
  expect(terminal.account.positions.size).toBe(2);
});

test("so is an order that an AI sends by a click", async () => {
  const { core, terminal, client } = await aiCore();
  const [call, order] = [client(), { symbol: "XAUUSD", side: "BUY", volume: 0.01 }];
  const click = () =>
    begin({ kind: "ai", client: "mcp", name: "Model", click: { granted: "order" } }, () =>
      core.call("quick_order", order),
    );
  terminal.fault("trade", { delay: 1500, times: 1, match: LOST.match });
  const sent = click();
  // At 1200 of 1500 ms the click still hangs, with some 300 ms left for the two checks.
  await sleep(1200);
  expect(await call("get_positions")).toMatchObject({ note: expect.stringContaining("still being sent") });
  await expect(call("preview_order", order)).rejects.toThrow("is still being sent");
  await sent;
});

// Here a question in a chat has a thread of its own, and the time at which it was asked decides
// which answers it can have known.
test("a click that waited behind an order whose answer its AI has given up on needs a look, once for all questions of the talk", async () => {
  const { core, terminal } = await aiCore();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const looks = new Map();
  // Questions of the first talk share one map of looks, so lists read in different questions add
  // up. Another talk begins with an empty map.
  const ask = (talk = 1): Thread => ({ talk, asked: steadyNow(), looks: talk === 1 ? looks : new Map() });
  const click = (press: Press) =>
    begin(
      { kind: "ai", client: "chat", click: { granted: "order", asked: true } },
      async () => {
        // Its user has read of these in the question.
        const [{ guard }] = core.rt.online();
        const { all } = await unreadBeside(guard, { ...order, side: "BUY", type: "market" });
        // The press brings the thread and time of the question that was clicked, which needn't be
        // the latest one.
        return going({ press, agreedBeside: all }, () => core.call("quick_order", order));
      },
      { signal: new AbortController().signal },
    );
  const look = async (...threads: Thread[]) => {
    for (const [at, tool] of ["get_positions", "get_trade_history"].entries()) {
      await begin({ kind: "ai", client: "chat" }, () => core.call(tool), { thread: threads[at] });
    }
  };

  const stop = new AbortController();
  terminal.fault("trade", { delay: 300, times: 1, match: LOST.match });
  const left = terminal.next("trade");
  const sent = click({ thread: ask(), signal: stop.signal, at: steadyNow() });
  await left;
  stop.abort();
  // Made before the first order ends, so this question can't have known its answer. It must stay
  // refused after the order is through, however often it is clicked.
  const next = { thread: ask(), at: steadyNow() };
  await sent;
  // The second talk asks later, but the answer stands in the first talk, so it is refused as well.
  for (const press of [next, next, { thread: ask(2), at: steadyNow() }]) {
    await expect(click(press)).rejects.toThrow(UNREAD);
  }
  // The answer stands in the conversation by now.
  expect(await click({ thread: ask(), at: steadyNow() })).toMatchObject({ executed: true });
  // The older question is good again once both lists have been read in it.
  await look(next.thread, next.thread);
  expect(await click(next)).toMatchObject({ executed: true });

  terminal.fault("trade", LOST);
  await expect(click({ thread: ask(), at: steadyNow() })).rejects.toThrow("MAY have been executed");
  await expect(click({ thread: ask(), at: steadyNow() })).rejects.toThrow("(BUY 0.01 XAUUSD) hung");
  // One list in one question, the other in the next.
  await look(ask(), ask());
  // Its user is asked on a slip.
  await expect(click({ thread: ask(), at: steadyNow() })).rejects.toThrow("had no answer yet");
  // The order that was given up on, the one asked after its answer, and the older question after
  // its look. The lost one and the two refused ones added nothing.
  expect(terminal.account.positions.size).toBe(3);
});
