/*
 * Checks what the core tells of orders, grids and bulk changes whose sending was cut short. The
 * order tests end one core with an outcome unrecorded or unanswered and start a second on the same
 * folder; the grid tests write the outgoing note by hand while the terminal is offline, then bring
 * it online. What is told arrives later through hooks, so the tests poll for it. A hook that
 * returns lets the core go on to settle the note, while one that throws leaves it to be told
 * again.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { isFor } from "../../../shared/refusals/refusals.ts";
import { startTerminal } from "../../../sim/terminal/terminal.ts";
import { startCore } from "../../../test/core-runtime.ts";
import { begin, type Caller, OWNER } from "../../call/call.ts";
import { type CutChanges, type CutGrid, type CutOrder, isGridLeft, stillUnset } from "./cut-grids.ts";
import { announce } from "./under-way.ts";
import "../../../test/owners-call.ts";

test.each([false, true])(
  "what was on its way when the program ended is told, closed since: %s, and stands on previews like it until then",
  async (hasClosed) => {
    const first = await startCore();
    // The next core has to listen on this same port, as the terminal keeps trying to reconnect
    // there every 20 ms.
    const port = Number(first.rt.bridge.address.split(":")[1]);
    const terminal = await startTerminal({ port, reconnectEvery: 20 });
    await expect.poll(() => first.rt.online().length).toBe(1);
    // As if the program had been killed before it noted the outcome.
    first.rt.audit.record = () => {};
    // Just the SELL with dry "0" is lost, and before the terminal acts on it. The BUY therefore
    // opens the one position, and the two orders end up as one that arrived and one that didn't.
    terminal.fault("trade", { drop: "before", match: ({ dry, side }) => dry === "0" && side === "SELL" });
    const order = { symbol: "XAUUSD", volume: 0.02 };
    await first.call("quick_order", { ...order, side: "BUY" });
    await first.call("quick_order", { ...order, side: "SELL" }).catch(() => {});
    expect(terminal.account.positions.size).toBe(1);
    const [ticket] = terminal.account.positions.keys();
    if (hasClosed) terminal.close(ticket);
    const account = first.rt.active!;
    const { guard } = first.rt.accounts.get(account)!;
    announce(guard, { token: "cut", action: "bulk", symbol: "", request: { bulk: true } }, false);
    await first.stop();

    const told: CutOrder[] = [];
    // Both helpers use `second` ahead of its declaration. That works as long as no hook runs
    // before startCore has resolved and the constant is set.
    const warnings = async ({ side }: Pick<CutOrder, "side">, by: Caller = OWNER) => {
      const { guard } = second.rt.accounts.get(account)!;
      const { why = [] } = await begin(by, () => guard.previewOpen({ ...order, side, type: "market" }));
      return why.filter((one) => isFor([one], "order_still_out", "order_arrived", "order_closed_since")).length;
    };
    const warned: number[] = [];
    const changes: CutChanges[] = [];
    const second = await startCore({
      folder: first.folder,
      cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
      hooks: {
        settledMs: 100,
        lostMs: 50,
        // The preview is asked for inside the hook, while the order still counts as untold; once
        // the hook has returned, the core marks it as announced and the warning goes away for its
        // user.
        onOrderCut: async (cut) => {
          warned.push(await warnings(cut));
          told.push(cut);
        },
        onChangesCut: async (cut) => void changes.push(cut),
      },
    });
    const sent = { account, ...order, type: "market", at: expect.any(String), why: [] };
    await expect
      .poll(() => told, { timeout: 20_000 })
      .toEqual([
        { ...sent, side: "BUY", hasArrived: true, ticket, left: hasClosed ? [] : [ticket] },
        { ...sent, side: "SELL", hasArrived: false, left: [] },
      ]);
    // The note is removed only after the hook has returned. Without this wait, the last count on
    // the next line could still meet the warning that should be gone by then.
    await expect.poll(() => second.rt.audit.outgoing.cutOrders(account)).toEqual([]);
    expect([...warned, await warnings({ side: "BUY" })]).toEqual([1, 1, 0]);
    // Its user has read of it, but not the AI that they ask for it again.
    expect(await warnings({ side: "BUY" }, { kind: "ai", client: "chat" })).toBe(1);
    // The request that was announced has no grid_id, so the hook gets it as undefined, which
    // toEqual treats like a missing key.
    expect(changes).toEqual([{ account, symbol: "" }]);
    await terminal.stop();
    await second.stop();
  },
  30_000,
);

/** Starts the program anew on this data and port: what it tells of orders that were cut short. */
async function toldByNextStart(folder: string, port: number): Promise<CutOrder[]> {
  // Callers get this array before the hook has filled it, so they must poll it and not read it at
  // once.
  const told: CutOrder[] = [];
  const second = await startCore({
    folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { settledMs: 100, lostMs: 50, onOrderCut: async (cut) => void told.push(cut) },
  });
  onTestFinished(second.stop);
  return told;
}

test("which of two orders alike has arrived isn't claimed where both were cut short", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  onTestFinished(() => terminal.stop());
  await expect.poll(() => first.rt.online().length).toBe(1);
  first.rt.audit.record = () => {};
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
  for (const _ of [1, 2]) await first.call("quick_order", order);
  // Removing the second position and the last deal leaves one trace for two notes that are alike.
  // Nothing at the terminal can tell which of the two orders it belongs to.
  const [ticket, refused] = terminal.account.positions.keys();
  terminal.account.positions.delete(refused);
  terminal.account.deals.splice(-1);
  await first.stop();

  const told = await toldByNextStart(first.folder, port);
  await expect.poll(() => told, { timeout: 20_000 }).toHaveLength(2);
  // The one ticket may be claimed by a single note, and even there with the reason that it could
  // be the other order's. Both orders are told, but the second as not arrived.
  expect(told.filter(({ hasArrived }) => hasArrived)).toMatchObject([
    { left: [ticket], why: [{ code: "lost_order_or_another", facts: { ticket } }] },
  ]);
}, 30_000);

test("a waiting order that was found once and is cancelled before its user has read of it isn't told as unsent", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  const order = { symbol: "XAUUSD", side: "BUY", type: "limit", price: 1500, volume: 0.02 };
  const { confirm_token } = await first.call("preview_order", order);
  // Muted only after the preview, so that the confirmed order reaches the terminal while its
  // outcome is never recorded and its note stays outgoing.
  first.rt.audit.record = () => {};
  await first.call("confirm_trade", { confirm_token });
  const [ticket] = terminal.account.orders.keys();
  await first.stop();

  const told: CutOrder[] = [];
  const startAgain = () =>
    startCore({
      folder: first.folder,
      cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
      hooks: {
        settledMs: 100,
        lostMs: 50,
        async onOrderCut(cut) {
          told.push(cut);
          // Throwing keeps the core from reaching the step that settles the note, so the third
          // start has the same order to tell again.
          throw new Error("the program was closed before this was answered");
        },
      },
    });
  const sent = { type: "limit", price: 1500, hasArrived: true };
  const second = await startAgain();
  await expect.poll(() => told, { timeout: 20_000 }).toMatchObject([{ ...sent, left: [ticket] }]);
  await second.stop();
  // With the waiting order wiped from the account, a search finds nothing. That hasArrived is
  // still true rests on the ticket that the second start noted for this order when it saw it.
  terminal.account.orders.clear();
  const third = await startAgain();
  await expect.poll(() => told[1], { timeout: 20_000 }).toMatchObject({ ...sent, left: [] });
  expect(JSON.stringify(await third.call("preview_order", order))).not.toContain("had no answer yet");
  await terminal.stop();
  await third.stop();
}, 60_000);

test.each([0, 1500])(
  "an order that is sent again while the lost one is looked for isn't taken for that, its answer %s ms late",
  async (delay) => {
    const first = await startCore();
    const port = Number(first.rt.bridge.address.split(":")[1]);
    const terminal = await startTerminal({ port, reconnectEvery: 20 });
    await expect.poll(() => first.rt.online().length).toBe(1);
    first.rt.audit.record = () => {};
    const match = ({ dry }: Record<string, string>) => dry === "0";
    terminal.fault("trade", { drop: "before", times: 1, match });
    const order = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
    await first.call("quick_order", order).catch(() => {});
    await first.stop();

    const told: CutOrder[] = [];
    const second = await startCore({
      folder: first.folder,
      cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
      hooks: { settledMs: 100, lostMs: 200, onOrderCut: async (cut) => void told.push(cut) },
    });
    onTestFinished(second.stop);
    onTestFinished(() => terminal.stop());
    await expect.poll(() => second.rt.online().length).toBe(1);
    // At 1500 ms the answer takes longer than the 200 ms that the search pauses. The new order's
    // position can then be there while its ticket isn't noted yet, which is when it is easiest to
    // mistake for the lost one.
    terminal.fault("trade", { delay, times: 1, match });
    const { confirm_token } = await second.call("preview_order", { ...order, type: "market" });
    // While it is looked for.
    await sleep(300);
    await second.call("confirm_trade", { confirm_token });
    expect(terminal.account.positions.size).toBe(1);
    // The one open position belongs to the order sent again. The lost one must be told as not
    // arrived although both have the same symbol, side and volume.
    await expect.poll(() => told, { timeout: 20_000 }).toMatchObject([{ hasArrived: false, left: [] }]);
  },
  30_000,
);

test("an order that is on its way when the program is closed is told by the next start, as after a kill", async () => {
  const first = await startCore();
  const terminal = await first.terminal();
  onTestFinished(() => terminal.stop());
  // Resolves from within the fault's match, at the moment the real order reaches the terminal. The
  // core is then stopped inside the 300 ms before the answer, with no guess at the timing.
  const left = new Promise<void>((resolve) => {
    const match = ({ dry }: Record<string, string>) => {
      if (dry === "0") resolve();
      return dry === "0";
    };
    terminal.fault("trade", { delay: 300, match });
  });
  const sent = first.call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.02 }).catch(() => {});
  await left;
  await first.rt.stop();
  await sent;
  const second = await startCore({ folder: first.folder });
  onTestFinished(second.stop);
  const { outgoing } = second.rt.audit;
  outgoing.giveUp(first.rt.active!);
  // Read straight from the audit and not through onOrderCut: what counts here is that an orderly
  // stop leaves the note behind.
  expect(outgoing.cutOrders(first.rt.active!)).toMatchObject([{ request: { side: "BUY", volume: 0.02 } }]);
});

test("an order whose answer was lost just before the program ended is told by the next start", async () => {
  // A pause of a minute keeps the first core from finding the lost order by itself before it is
  // stopped, which would leave the next start nothing to tell.
  const first = await startCore({ hooks: { lostMs: 60_000 } });
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  onTestFinished(() => terminal.stop());
  await expect.poll(() => first.rt.online().length).toBe(1);
  // Dropped after the terminal has acted: the position exists, which is why the error says that
  // the order may have been executed and why a ticket can be read below.
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  const sent = first.call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.02 });
  await expect(sent).rejects.toThrow("MAY have been executed");
  const [ticket] = terminal.account.positions.keys();
  await first.stop();

  const told = await toldByNextStart(first.folder, port);
  await expect.poll(() => told, { timeout: 20_000 }).toMatchObject([{ hasArrived: true, ticket, left: [ticket] }]);
}, 30_000);

test("a grid that was cut short with its target set closes there with the orders that had come since, too", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50, onGridCut: async () => {} } });
  const terminal = await core.terminal();
  await terminal.offline();
  const leg = { symbol: "XAUUSD", side: "BUY", volume: 0.01, comment: "ZUV grid 7", own: true } as const;
  const tickets = [terminal.open(leg).ticket, terminal.open(leg).ticket];
  // The expert watches the target for the first ticket alone, as if the second order had come
  // after the rule was set. The core must add the second, or it would stay open when the target is
  // reached.
  terminal.expert.baskets.set(7, { id: 7, target: 20, tickets: tickets.slice(0, 1) });
  const request = { grid_id: 7, orders: 2, basket: 20 };
  core.rt.audit.outgoing.note({ token: "cut", action: "grid", symbol: "XAUUSD", request, account: core.rt.active });
  await terminal.online();
  await expect.poll(() => terminal.expert.baskets.get(7)?.tickets, { timeout: 10_000 }).toEqual(tickets);
  const isLeft = () => isGridLeft(core.rt, core.rt.active!, 7);
  expect(await isLeft()).toBe(true);
  for (const ticket of tickets) terminal.close(ticket);
  // isGridLeft also answers true when the grids can't be listed, so a false here means that the
  // listing worked and the grid wasn't in it.
  await expect.poll(isLeft).toBe(false);
  await core.stop();
}, 30_000);

test("a cut grid's target that the expert takes before its user has read of it isn't told as missing", async () => {
  const told: CutGrid[] = [];
  let read = () => {};
  // The hook hands out this promise, so the notice stays unread until the test calls read().
  // Whatever happens in between happens before the user knows of the missing target.
  const isRead = new Promise<void>((resolve) => (read = resolve));
  const onGridCut = (cut: CutGrid) => {
    told.push(cut);
    return isRead;
  };
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50, waitingOrdersMs: 50, onGridCut } });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal();
  const account = core.rt.active!;
  await terminal.offline();
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, comment: "ZUV grid 7", own: true });
  // Refuses the target for as long as the fault stands; calling the returned function lifts it,
  // and the expert can take the target on a later try.
  const taken = terminal.fault("trade", { refuse: "busy", match: ({ action }) => action === "basket" });
  const request = { grid_id: 7, orders: 1, basket: 20 };
  core.rt.audit.outgoing.note({ token: "cut", action: "grid", symbol: "XAUUSD", request, account });
  await terminal.online();
  await expect.poll(() => told, { timeout: 10_000 }).toMatchObject([{ unsetTarget: 20 }]);
  // Asks the expert anew and doesn't just repeat the notice: 20 while the target is refused,
  // undefined once it is watched.
  expect(await stillUnset(core.rt, told[0])).toBe(20);
  taken();
  await expect.poll(() => stillUnset(core.rt, told[0]), { timeout: 20_000 }).toBeUndefined();
  read();
  // The note is settled because both conditions hold by now: 1 order was noted and 1 was found,
  // and the target is no longer lacking. Otherwise the grid would be recorded as failed.
  await expect.poll(() => core.rt.audit.outgoing.grids(account)).toEqual([]);
  const codes = core.rt.events.recent({ account, kind: "warning" }).flatMap(({ data }) => data.why);
  // The late target is the sole warning. One that the target was cut would contradict what the
  // expert now watches.
  expect(codes).toEqual([{ code: "grid_target_late", facts: { target: 20 } }]);
}, 40_000);

test("orders of a grid that were cancelled before their user had read of it aren't told as never sent", async () => {
  const told: CutGrid[] = [];
  const core = await startCore({
    hooks: {
      settledMs: 100,
      lostMs: 50,
      async onGridCut(cut) {
        told.push(cut);
        throw new Error("the program was closed before this was answered");
      },
    },
  });
  const terminal = await core.terminal();
  await terminal.offline();
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", price: 1500, volume: 0.01, comment: "ZUV grid 7", own: true });
  const request = { grid_id: 7, orders: 3 };
  core.rt.audit.outgoing.note({ token: "cut", action: "grid", symbol: "XAUUSD", request, account: core.rt.active });
  await terminal.online();
  // One of the 3 orders is found waiting, and that count is kept with the note even though the
  // hook throws.
  await expect.poll(() => told, { timeout: 10_000 }).toMatchObject([{ filled: 0, waiting: 1, ended: 0 }]);
  await terminal.offline();
  terminal.account.orders.clear();
  await terminal.online();
  // Nothing is found any more, but 1 had been seen: sent is the larger of 0 and 1, and ended is 1
  // - 0 = 1. Without the kept count, the cancelled order would look as if it had never gone out.
  await expect.poll(() => told[1], { timeout: 10_000 }).toMatchObject({ filled: 0, waiting: 0, ended: 1 });
  await core.stop();
}, 30_000);

test("what is left of a grid that reached its target while the program was away is cancelled, and closed where it has filled", async () => {
  const told: CutGrid[] = [];
  const core = await startCore({
    hooks: { settledMs: 100, lostMs: 50, onGridCut: async (cut) => void told.push(cut) },
  });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 2000, 0);
  await terminal.offline();
  const leg = { symbol: "XAUUSD", volume: 0.01, comment: "ZUV grid 7", own: true } as const;
  const { ticket } = terminal.open({ ...leg, side: "BUY" });
  for (const price of [1995, 1990]) terminal.place({ ...leg, type: "BUY_LIMIT", price });
  const account = core.rt.active!;
  const rule = { action: "basket", id: 7, target: 20 } as const;
  terminal.expert.baskets.set(7, { ...rule, tickets: [ticket] });
  const request = { grid_id: 7, orders: 4, basket: 20 };
  core.rt.audit.outgoing.note({ token: "cut", action: "grid", symbol: "XAUUSD", request, account });
  // The rise to 2021 brings the basket to its target and closes the first position. The fall to
  // 1994 then fills the limit at 1995 but not the one at 1990, which leaves one position and one
  // waiting order with no rule over them.
  for (const price of [2021, 1994]) terminal.setPrice("XAUUSD", price, 0);
  expect([terminal.account.positions.size, terminal.account.orders.size]).toEqual([1, 1]);
  await terminal.online();
  // The 2 are the position closed at the target and the one filled at 1995, closed afterwards. The
  // order at 1990 was cancelled unfilled and isn't counted. As the grid is over, its target isn't
  // told as unset.
  const why = [{ code: "grid_ended_at_target", facts: { closed: 2 } }];
  await expect.poll(() => told, { timeout: 20_000 }).toMatchObject([{ isOpen: false, unsetTarget: undefined, why }]);
  expect([terminal.account.positions.size, terminal.account.orders.size, terminal.expert.baskets.size]).toEqual([
    0, 0, 0,
  ]);
  expect(core.rt.events.recent({ account, kind: "basket" })).toHaveLength(1);
  const warnings = core.rt.events.recent({ account, kind: "warning" }).map(({ data }) => data);
  expect(warnings).toMatchObject([{ why: [{ code: "grid_rest_ended" }] }]);
  await core.stop();
}, 30_000);
