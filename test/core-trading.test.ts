/*
 * Runs whole trading scenarios through a started core, calling its tools by name and steering the
 * connected terminal's prices, faults and account by hand. Most scenarios preview something, take
 * the confirm token from the answer and confirm it, then look at what the terminal holds, what the
 * caller was told and what the events or the audit log kept. The variable core is shared by the
 * helpers and tests, so it must be assigned before a helper is used, and a test that restarts has
 * to stop the old one first. Calls made outside begin count as the user's own, while begin runs
 * them as an AI or another named caller. Much of what is checked settles after the call has
 * returned, which is why those checks poll.
 */
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, describe, expect, test, vi } from "vitest";
import { runAutomations } from "../core/automation/runner.ts";
import { asProgram, begin, type Caller, callerNamed, OWNER } from "../core/call/call.ts";
import { lookForMissing, setMissing } from "../core/risk/missing-levels.ts";
import { TerminalAsks } from "../main/ai/terminal-asks.ts";
import type { ConfirmResult } from "../shared/orders.ts";
import { type CoreOptions, startCore } from "./core-runtime.ts";

/**
 * A used token and one that a restart has dropped give this same text. toThrow with a string looks
 * for it anywhere in the message.
 */
const UNKNOWN = "unknown or already used confirm token; run the preview again";
const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
/**
 * It hits modify commands alone, so an order still opens and just the later attempt to give its
 * position the levels is refused. Without times it goes on refusing until it is undone.
 */
const REFUSES_LEVELS = { refuse: "Invalid stops", match: ({ action }: { action?: unknown }) => action === "modify" };

let core: Awaited<ReturnType<typeof startCore>>;
/**
 * Tests that need terminal options, such as netting, call startCore themselves and assign core,
 * because this helper opens the terminal with its defaults.
 */
const start = async (options?: CoreOptions) => {
  core = await startCore(options);
  return core.terminal();
};
// The real clock comes back first, so that neither the stop nor the next test runs on a shifted
// date, even when a test has failed halfway.
afterEach(async () => {
  vi.useRealTimers();
  await core.stop();
});

/**
 * Keys of input win over those of buy, so a test names only what differs from a market buy of 0.01
 * lots.
 */
const previewed = async (input = {}) => (await core.call("preview_order", { ...buy, ...input })).confirm_token;
const confirm = (confirm_token: string) => core.call("confirm_trade", { confirm_token });

test("DRY_RUN sends nothing, and nothing of it is sent after the change to LIVE", async () => {
  const terminal = await start({ cfg: { dryRun: true } });
  expect(await confirm(await previewed())).toMatchObject({ mode: "DRY_RUN", executed: false });
  expect(await core.call("quick_order", buy)).toMatchObject({ executed: false });
  // This token is made in DRY_RUN and left unused. The switch to LIVE must void it, or something
  // prepared as a rehearsal would go out as a real order.
  const earlier = await previewed();
  core.rt.setDryRun(false);
  await expect(confirm(earlier)).rejects.toThrow("the user has switched between DRY_RUN and LIVE");
  expect(terminal.sent).toBe(0);
});

test("LIVE sends what was previewed, once, and only in time", async () => {
  const terminal = await start({ limits: { confirm_ttl_seconds: 60 } });
  const token = await previewed({ sl: 1000 });
  expect(await confirm(token)).toMatchObject({ mode: "LIVE", executed: true });
  await expect(confirm(token)).rejects.toThrow(UNKNOWN);
  // The stop of 1000 was given to the preview alone. Finding it on the position shows that the
  // token carries the whole order, as confirm passes nothing but the token.
  expect([...terminal.account.positions.values()]).toMatchObject([{ symbol: "XAUUSD", volume: 0.01, sl: 1000 }]);

  const late = await previewed();
  // Only Date is replaced. Real timers still run, so the exchange with the terminal goes on, while
  // the clock stands 61 s ahead, one second past the 60 s that the token lives.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 61_000 });
  await expect(confirm(late)).rejects.toThrow("confirm token expired after 60 s; run the preview again");
  // One confirmed order and two previews give a count of 1, so previews don't count as sent.
  expect(terminal.sent).toBe(1);
});

test("a press that the program reads too late, as it had hung, opens nothing, but the next one does; what closes still goes", async () => {
  const terminal = await start();
  const { ticket } = terminal.open({ ...buy, side: "BUY", own: true });
  // The default deadline is worked out anew at each call and lies 1 ms in the past, so the press
  // has come too late before the program even reads it.
  const pressed = (tool: string, input: object, leaves_by = Date.now() - 1) => core.call(tool, { ...input, leaves_by });
  await expect(pressed("quick_order", buy)).rejects.toThrow("waited longer");
  const grid = { ...buy, kind: "limit", orders: 2, step: 2, sl_mode: "distance", sl: 10 };
  const tokens = [await previewed(), (await core.call("preview_grid", grid)).confirm_token];
  // A refusal for lateness must not use up the token, since the same two tokens are confirmed
  // successfully further down.
  for (const confirm_token of tokens) {
    await expect(pressed("confirm_trade", { confirm_token })).rejects.toThrow("waited longer");
  }
  expect(terminal.sent).toBe(0);
  await pressed("quick_order", buy, Date.now() + 5000);
  // What has begun in time goes as a whole, however slow the terminal answers.
  const undo = terminal.fault("*", { delay: 300 });
  // The deadline of 250 ms is shorter than the 300 ms that the terminal takes for one answer. Both
  // still succeed, as the deadline is held against the start of the work and not its end.
  for (const confirm_token of tokens) await pressed("confirm_trade", { confirm_token }, Date.now() + 250);
  undo();
  // Four positions: the one opened at the terminal, the quick order, the previewed order and the
  // first order of the grid, which goes at market. The grid's second order is the one that waits.
  expect([terminal.account.positions.size, terminal.account.orders.size]).toEqual([4, 1]);
  const { confirm_token } = await core.call("preview_close_position", { ticket });
  // The default deadline has already passed here, yet the close is carried out: lateness holds
  // back what opens and not what closes.
  await pressed("confirm_trade", { confirm_token });
  expect(terminal.account.positions.has(ticket)).toBe(false);
});

test("a press on a slip waits for what is being sent before it, however long that takes; a quick one doesn't", async () => {
  const turns: [string, boolean][] = [];
  // The hook notes each token with a flag, which is false while the press waits and true once its
  // turn has come.
  const terminal = await start({ hooks: { onTurn: (...turn) => turns.push(turn) } });
  const grid = await core.call("preview_grid", { ...buy, kind: "limit", orders: 4, step: 2 });
  const [slip, quick] = [await previewed(), await previewed()];
  // dry is "0" for real orders, so checks stay fast. With four orders at 100 ms or more each, the
  // grid keeps the queue busy for about 400 ms, twice the 200 ms that the presses below allow.
  terminal.fault("trade", { delay: 100, match: ({ dry }) => dry === "0" });
  const sending = confirm(grid.confirm_token);
  // Both presses get the same deadline and differ only in waits_turn, so that flag alone must
  // account for the different ends.
  const pressed = (confirm_token: string, waits_turn?: true) =>
    core.call("confirm_trade", { confirm_token, waits_turn, leaves_by: Date.now() + 200 });
  const after = pressed(slip, true);
  await expect(pressed(quick)).rejects.toThrow("waited longer");
  await Promise.all([sending, after]);
  // The slip was first told to wait and later got its turn. Other tokens go through the same hook,
  // hence the filter.
  expect(turns.filter(([token]) => token === slip)).toEqual([
    [slip, false],
    [slip, true],
  ]);
  // The grid gives one position and three waiting orders, and the slip adds the second position.
  // The quick press has left nothing.
  expect([terminal.account.positions.size, terminal.account.orders.size]).toEqual([2, 3]);
});

// The number is how many single waiting orders remain. Closing all positions drops the queued
// market order and lets the limit order through, which leaves 1; cancelling the waiting orders
// does the reverse, which leaves 0.
test.each([
  ["all positions are closed", "close_all_now", 1],
  ["all waiting orders are cancelled", "preview_bulk_action", 0],
])("an order that still waits for its turn when %s isn't sent after that", async (_, tool, waiting) => {
  const terminal = await start();
  const grid = await core.call("preview_grid", { ...buy, kind: "limit", orders: 9, step: 2 });
  const tokens = [await previewed(), await previewed({ type: "limit", price: 1500 })];
  // Only opening is slowed. The close or cancel itself isn't held up by the fault, so it can
  // overtake the two queued orders.
  terminal.fault("trade", { delay: 100, match: ({ dry, action }) => dry === "0" && action === "open" });
  const sending = confirm(grid.confirm_token);
  // A first waiting order at the terminal proves that the grid is under way, with most of its nine
  // orders still to come. What is confirmed now has to queue behind it.
  await expect.poll(() => terminal.account.orders.size).toBeGreaterThan(0);
  const queued = Promise.allSettled(tokens.map(confirm));
  const { confirm_token } = await core.call(tool, tool === "close_all_now" ? {} : { action: "cancel_pending" });
  // One way acts at once and the other gives a token first, so confirming depends on whether a
  // token came back.
  if (confirm_token) await confirm(confirm_token);
  await sending;
  const [atMarket, limit] = await queued;
  expect([atMarket.status, limit.status]).toEqual(waiting ? ["rejected", "fulfilled"] : ["fulfilled", "rejected"]);
  // The grid's own orders carry its comment and are left out, so only the queued limit order can
  // be counted.
  const alone = [...terminal.account.orders.values()].filter(({ comment }) => !comment.startsWith("ZUV grid"));
  expect(alone).toHaveLength(waiting);
});

test("an order that may have waited for longer than it was good for, while the program stood still, isn't sent", async () => {
  const terminal = await start();
  // The date jumps by 8 s while real timers don't, which looks to the program like a standstill.
  // An order good for 3 s may have waited longer than that and is refused; one good for 30 s is
  // still in time.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 8000 });
  await expect(core.call("quick_order", { ...buy, within_seconds: 3 })).rejects.toThrow("while the app stood still");
  expect(terminal.sent).toBe(0);
  expect(await core.call("quick_order", { ...buy, within_seconds: 30 })).toMatchObject({ executed: true });
});

test("who loosens a stop reads after the change, too, that an automatic rule moves it back", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 4000, 20);
  const { ticket } = terminal.open({ ...buy, side: "BUY", sl: 3990 });
  // The rule trails 5 behind the price. At 4100 that puts the stop at 4095, the figure the warning
  // names below.
  await confirm((await core.call("preview_auto_stop", { ticket, trail: 5 })).confirm_token);
  terminal.setPrice("XAUUSD", 4100, 20);
  const moved = async (sl: number) =>
    (await confirm((await core.call("preview_modify_position", { ticket, sl })).confirm_token)).result;
  // 3980 is looser than the rule's 4095, so the rule would pull the stop back, and the confirmed
  // result has to say so. 4097 is tighter than 4095, so there is nothing to warn of.
  expect(await moved(3980)).toMatchObject({ why: [{ code: "auto_stop_moves_back", facts: { to: 4095 } }] });
  expect(await moved(4097)).not.toHaveProperty("warning");
});

test("no close of its user's waits until the broker has validated it", async () => {
  const terminal = await start();
  const { ticket } = terminal.open({ ...buy, side: "BUY", own: true });
  // Closing one position and closing a list take different tools, so both have to report that the
  // broker's check was skipped.
  const previews = [
    core.call("preview_close_position", { ticket }),
    core.call("preview_close_positions", { tickets: [ticket], of_all: true }),
  ];
  expect(await Promise.all(previews)).toMatchObject([{ broker_check: "skipped" }, { broker_check: "skipped" }]);
});

test("the events tell which positions were closed from here, whoever had opened them", async () => {
  const terminal = await start();
  // own says who opened the position. The one called theirs is opened with own set but closed by
  // another expert, so the test can tell the opener from the closer.
  const [ours, theirs, copied] = [true, true, false].map((own) => terminal.open({ ...buy, side: "BUY", own }).ticket);
  terminal.close(theirs, undefined, "EXPERT");
  await confirm((await core.call("preview_close_positions", { tickets: [ours, copied] })).confirm_token);
  const closes = async () =>
    (await core.call("get_events")).events.flatMap(({ data }: { data: Record<string, unknown> }) =>
      data.entry === "OUT" ? [[data.position_id, data.closed_here]] : [],
    );
  // The newest comes first. closed_here is true for the copied position, which wasn't opened from
  // here, and unset for the one that was but that an expert closed: only the closing counts.
  await expect.poll(closes).toEqual([
    [copied, true],
    [ours, true],
    [theirs, undefined],
  ]);
});

test("on a netting account the events know who has closed a position that was turned round", async () => {
  core = await startCore();
  const terminal = await core.terminal({ netting: true });
  // A buy of 0.01 followed by a sell of 0.03 leaves one short position of 0.02 on a netting
  // account. The ticket is that of what the second order left.
  const turned = (symbol: string) => {
    terminal.open({ ...buy, symbol, side: "BUY" });
    return terminal.open({ ...buy, symbol, side: "SELL", volume: 0.03 }).ticket;
  };
  const [gold, euro] = [turned("XAUUSD"), turned("EURUSD")];
  const asAi = <T>(work: () => T) => begin({ kind: "ai", client: "mcp", name: "MT5" }, work);
  // The AI only prepares the close and the user confirms it. The event still has to name the AI,
  // as the expectation below shows.
  await confirm((await asAi(() => core.call("preview_close_position", { ticket: gold }))).confirm_token);
  terminal.close(euro, undefined, "EXPERT");
  const closes = async () =>
    (await core.call("get_events", { kind: "deal" })).events.flatMap(({ data }: { data: Record<string, unknown> }) =>
      data.entry === "OUT" ? [[data.symbol, data.closed_here, data.ai]] : [],
    );
  await expect.poll(closes).toEqual([
    ["EURUSD", undefined, undefined],
    ["XAUUSD", true, "mcp:MT5"],
  ]);
});

// Each case starts from a short position of 0.1 at 2000 with its stop at 2020 and its target at
// 1980. A sell limit at 2010 is reached before the stop and adds to it; a buy stop of 0.2 there
// turns it round. Buying 0.05 at 2005 leaves 0.05, so 0.1 at 2010 turns that round too. Exactly
// 0.1 just closes it, and at 2030 the stop has already ended the position.
test.each([
  ["adds to it before its stop", true, [["SELL_LIMIT", 2010, 0.1]], true],
  ["adds to it before its target", true, [["SELL_STOP", 1995, 0.1]], true],
  ["turns it round", true, [["BUY_STOP", 2010, 0.2]], true],
  [
    "turns round what another has left",
    true,
    [
      ["BUY_STOP", 2005, 0.05],
      ["BUY_STOP", 2010, 0.1],
    ],
    true,
  ],
  ["only closes it", true, [["BUY_STOP", 2010, 0.1]], false],
  [
    "comes after its stop, as does the next",
    true,
    [
      ["BUY_STOP", 2030, 0.1],
      ["BUY_STOP", 2040, 0.1],
    ],
    false,
  ],
  ["is a position of its own", false, [["SELL_LIMIT", 2010, 0.1]], false],
] as const)(
  "get_positions tells whether a waiting order takes a position's levels away: one that %s",
  async (_, netting, orders, isTold) => {
    core = await startCore();
    const terminal = await core.terminal({ netting });
    terminal.setPrice("XAUUSD", 2000, 20);
    terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.1, sl: 2020, tp: 1980 });
    for (const [type, price, volume] of orders) terminal.place({ symbol: "XAUUSD", type, price, volume });
    const { positions } = await core.call("get_positions");
    expect(positions).toMatchObject([{ sl: 2020 }]);
    // The key must be missing altogether when there is nothing to tell, so its presence is tested
    // and not its value.
    expect("levels_to_be_replaced" in positions[0]).toBe(isTold);
  },
);

describe("on a netting account of which the expert doesn't tell", () => {
  // It starts a new core and a new terminal each time. The folder is the one thing that can carry
  // knowledge over from an earlier start.
  const withPosition = async (folder?: string) => {
    core = await startCore({ folder });
    const terminal = await core.terminal({ netting: true, ea: "1.26" });
    // With 0.05 lots, the sell of 0.01 below reduces the position and neither closes it nor turns
    // it round.
    terminal.open({ ...buy, side: "BUY", volume: 0.05 });
    return terminal;
  };

  test("the events know who has added to a position", async () => {
    await withPosition();
    await confirm(await previewed());
    const owns = async () =>
      (await core.call("get_events", { kind: "deal" })).events.map(({ data }: { data: { own?: boolean } }) => data.own);
    // The newer deal, sent from here, is marked as own. The one that opened the position at the
    // terminal is not, although both belong to the same position.
    await expect.poll(owns).toEqual([true, undefined]);
    const told = async () => (await core.call("get_events", { kind: "warning" })).events;
    // The second buy joining the position instead of standing beside it is what gives the account
    // away as netting, and this is told as a warning.
    await expect.poll(told).toMatchObject([{ data: { why: [{ code: "netting_shown" }] } }]);
  });

  test("an order that has reduced a position still shows it after a new start", async () => {
    const sell = { ...buy, side: "SELL" } as const;
    await withPosition();
    await confirm(await previewed(sell));
    // The old core has to stop before withPosition assigns a new one, or nothing would stop it any
    // more and two would share one folder.
    await core.stop();
    const terminal = await withPosition(core.folder);
    // The same order, as its broker lists it.
    terminal.open(sell);
    // Reading the history lets the new start see the reducing deal before the quick order asks
    // what kind of account this is.
    await core.call("get_trade_history", { days: 1 });
    await expect(core.call("quick_order", buy)).rejects.toThrow("this is a netting account");
  });
});

test("a hedging account that two positions have shown is still known after a new start", async () => {
  const options = { netting: false, ea: "1.26" };
  core = await startCore();
  const terminal = await core.terminal(options);
  // A buy and a sell of the same symbol can stand side by side only on a hedging account, so the
  // pair settles the question without the expert's word.
  for (const side of ["BUY", "SELL"] as const) terminal.open({ ...buy, side });
  // The program has to have seen both positions before it stops, as they are not opened again
  // afterwards.
  await core.call("get_positions");
  await core.stop();
  core = await startCore({ folder: core.folder });
  // A single position fits either kind of account. If the warning stays away now, the knowledge
  // can have come only from the folder.
  (await core.terminal(options)).open({ ...buy, side: "BUY" });
  const { why } = await core.call("preview_order", buy);
  expect(why).not.toContainEqual(expect.objectContaining({ code: "netting_untold" }));
});

test("the events tell which AI has opened or closed a position, whoever has sent it, and what its user has closed", async () => {
  const terminal = await start();
  const asAi = <T>(work: () => T) => begin({ kind: "ai", client: "mcp", name: "MT5" }, work);
  await confirm(await previewed());
  // Prepared by the AI and confirmed by the user: the deal is credited to whoever prepared it.
  await confirm((await asAi(() => core.call("preview_order", buy))).confirm_token);
  // A Map keeps the order of insertion, so the first ticket is the user's position and the second
  // the AI's.
  const tickets = [...terminal.account.positions.keys()];
  await confirm((await core.call("preview_close_position", { ticket: tickets[1] })).confirm_token);
  await confirm((await asAi(() => core.call("preview_close_positions", { tickets: [tickets[0]] }))).confirm_token);
  const senders = async () =>
    (await core.call("get_events", { kind: "deal" })).events.map(
      ({ data }: { data: { ai?: string; by_user?: true } }) => data.ai ?? data.by_user,
    );
  for (const read of [senders, () => asAi(senders)]) {
    // Newest first: the AI's close of the user's position, the user's close of the AI's, the AI's
    // opening and the user's opening, which carries neither mark. The AI reads the same as its
    // user.
    await expect.poll(read).toEqual(["mcp:MT5", true, "mcp:MT5", undefined]);
  }
});

test("where two AIs close one position at the same time, its event names the one that has", async () => {
  const terminal = await start();
  const { ticket } = terminal.open({ ...buy, side: "BUY", own: true });
  const ais = ["Knight", "Bishop"].map((name) => ({ kind: "ai", client: "mcp", name }) as const);
  // Both previews are finished before either is confirmed, so two valid tokens for the same
  // position exist at once.
  const previews = await Promise.all(ais.map((by) => begin(by, () => core.call("preview_close_position", { ticket }))));
  const ends = await Promise.allSettled(ais.map((by, at) => begin(by, () => confirm(previews[at].confirm_token))));
  // Knight's confirmation starts first and wins, and Bishop's fails. The event must follow the one
  // that went through, not whoever prepared a close last.
  expect(ends.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  const closer = async () => (await core.call("get_events", { kind: "deal", limit: 1 })).events[0]?.data.ai;
  await expect.poll(closer).toBe("mcp:Knight");
});

test("the events tell what an AI has changed, placed or cancelled, but not what its user has sent", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 4000, 20);
  const asAi = <T>(work: () => T) => begin({ kind: "ai", client: "mcp", name: "MT5" }, work);
  const done = async (tool: string, input: Record<string, unknown>) =>
    confirm((await core.call(tool, input)).confirm_token);
  const { ticket } = terminal.open({ ...buy, side: "BUY", own: true, sl: 3900, tp: 4100 });
  await done("preview_modify_position", { ticket, sl: 3910 });
  // Events up to this id are left out later. The user's own change of the stop to 3910 came before
  // it, which is why the last change below starts from 3910.
  const mark = core.rt.events.lastId();
  // The whole function runs inside one begin, so every call in it counts as the AI's, also those
  // after an await.
  const order = await asAi(async () => {
    // A target of 0 takes it off, which the event records as a change from 4100 to 0.
    await done("preview_modify_position", { ticket, tp: 0 });
    const { result } = await done("preview_order", { ...buy, type: "limit", price: 3950, sl: 3900 });
    await done("preview_modify_order", { ticket: result.order, price: 3940 });
    await done("preview_bulk_action", { action: "cancel_pending" });
    // Found out later: its answer is lost.
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    // The fault matches dry "0" alone, so the preview passes and the confirmation is hit. The
    // change is carried out, but its answer is lost and the call fails. The caught error isn't the
    // point: the event has to appear once the program finds the new stop.
    await done("preview_modify_position", { ticket, sl: 3920 }).catch(() => {});
    return result.order;
  });
  // It reads the stored events directly, oldest first, and strips the event name and the time,
  // which the comparison can't foresee.
  const changes = () =>
    core.rt.events
      .after(mark, core.rt.active)
      .flatMap(({ kind, data: { event: _, time, ...data } }) => (kind === "ai_change" ? data : []));
  const by = { ai: "mcp:MT5", symbol: "XAUUSD" };
  await expect.poll(changes, { timeout: 5000 }).toEqual([
    { ...by, action: "modify", ticket, changed: { tp: { from: 4100, to: 0 } } },
    { ...by, action: "open", ticket: order, type: "BUY_LIMIT", volume: 0.01, price: 3950 },
    { ...by, action: "modify_order", ticket: order, changed: { price: { from: 3950, to: 3940 } } },
    { ...by, action: "cancel", ticket: order },
    { ...by, action: "modify", ticket, changed: { sl: { from: 3910, to: 3920 } } },
  ]);

  const { confirm_token } = await asAi(() => core.call("preview_order", { ...buy, type: "limit", price: 3930 }));
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  // With the answer lost the program can't know the outcome, so it must not claim that the order
  // failed. The event follows once the order is found at the terminal.
  await expect(asAi(() => confirm(confirm_token))).rejects.toThrow("MAY have been executed");
  const placed = { ...by, action: "open", ticket: order + 1, type: "BUY_LIMIT", volume: 0.01, price: 3930 };
  // The first five changes were checked above. The ticket is the next after the earlier order's,
  // because the failed call did place one.
  await expect.poll(() => changes().slice(5), { timeout: 5000 }).toEqual([placed]);
});

test("the event of a stop that was hit tells where it stood, not only at what price it closed", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 4000, 20);
  terminal.open({ ...buy, side: "BUY", sl: 3990 });
  // The price jumps over the stop from 4000 to 3985, so the closing price alone wouldn't show that
  // the stop stood at 3990.
  terminal.setPrice("XAUUSD", 3985, 20);
  const first = async () => (await core.call("get_events")).events[0].data;
  await expect.poll(first).toMatchObject({ reason: "SL", stop: 3990, net: expect.any(Number) });
});

test("an order that was filled in part says how much, and so does a close", async () => {
  const terminal = await start();
  terminal.account.filledPart = 0.5;
  // The terminal fills half of each order: 0.24 of 0.48 lots here.
  const { result } = await confirm(await previewed({ volume: 0.48 }));
  expect(result.filled_volume).toBe(0.24);
  // What its user closes in MT5 in the same second is no part of it.
  terminal.close(result.order, 0.04);
  // After the user's 0.04 the position holds 0.20. Closing that fills half again, which gives 0.1
  // of 0.2. The user's 0.04 must not turn this into 0.14.
  const close = await core.call("preview_close_position", { ticket: result.order });
  const facts = { ticket: result.order, filled: 0.1, volume: 0.2 };
  expect((await confirm(close.confirm_token)).result).toMatchObject({
    filled_volume: 0.1,
    why: [{ code: "closed_in_part", facts }],
  });
  // So does whoever asks later, such as the conversation in which it was prepared.
  expect(core.rt.outcomeOf(close.confirm_token)).toMatchObject({
    data: { result: { why: [{ code: "closed_in_part", facts }] } },
  });
  // The log comes as an object with entries when an AI asks, whereas the user gets a plain list.
  const { entries } = await begin(callerNamed("mcp"), () => core.call("get_audit_log"));
  expect(entries.flatMap(({ warning = [] }) => warning)).toEqual([
    expect.stringContaining("only 0.1 of 0.2 lots"),
    "only 0.24 of 0.48 lots were filled",
  ]);
});

test("a close tells its own lots, not those that its user closed by hand in the same second", async () => {
  const terminal = await start();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.5 });
  const { confirm_token } = await core.call("preview_close_position", { ticket, volume: 0.2 });
  // The clock is frozen here so that the close by hand and the one from here bear the same second
  // and can't be told apart by time.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() });
  terminal.close(ticket, 0.1);
  // 0.5 less the 0.1 closed by hand leaves 0.4, which is what shown_lots states. The result must
  // be the 0.2 asked for, not the 0.3 that went in this second.
  const { result } = await core.call("confirm_trade", { confirm_token, shown_lots: { [ticket]: 0.4 } });
  expect(result.filled_volume).toBe(0.2);
});

test("so do a quick click, a grid and an entry with several targets", async () => {
  const { account } = await start();
  account.filledPart = 0.5;
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.4 };
  expect((await core.call("quick_order", order)).result.filled_volume).toBe(0.2);
  const grid = await core.call("preview_grid", { ...order, kind: "limit", orders: 2, step: 2 });
  const { steps } = (await confirm(grid.confirm_token)).result;
  // The first step is filled by half. The second is a waiting order of which nothing is filled
  // yet, so it has no volume to tell, which differs from a volume of 0.
  expect([steps[0].filled_volume, steps[1].filled_volume]).toEqual([0.2, undefined]);
  const { legs } = await core.call("place_bracket_order", { ...order, sl: 1000, tps: [8000, 9000] });
  // The entry splits 0.4 lots over two targets, 0.2 each, and half of each is filled.
  expect([legs[0].result.filled_volume, legs[1].result.filled_volume]).toEqual([0.1, 0.1]);
  const { events } = await core.call("get_events", { kind: "warning" });
  // The quick order, the grid and the entry leave one warning apiece; the two legs of the entry
  // share theirs.
  expect(events).toHaveLength(3);
});

test("a level that the broker leaves out and won't take is told on every way to an order, and kept among the events", async () => {
  const terminal = await start();
  terminal.account.takesLevels = false;
  // The two settings work together: the broker opens without the levels, and the fault then
  // refuses the attempts to add them. With the first alone the levels would just be set late.
  terminal.fault("trade", REFUSES_LEVELS);
  const told = "WITHOUT the stop loss";
  const order = { ...buy, volume: 0.04, sl: 1000 };
  expect((await confirm(await previewed(order))).result).toMatchObject({ warning: expect.stringContaining(told) });
  const grid = { ...order, kind: "limit", orders: 2, step: 2, sl_mode: "price" };
  const { confirm_token } = await core.call("preview_grid", grid);
  expect((await confirm(confirm_token)).result.warning).toContain(told);
  const later = { data: { result: { warning: expect.stringContaining(told) } } };
  // The outcome kept under the token has to carry the warning as well, for whoever asks after the
  // answer has gone.
  expect(core.rt.outcomeOf(confirm_token)).toMatchObject(later);
  const bracket = await core.call("place_bracket_order", { ...order, tps: [8000, 9000] });
  const tickets = [expect.any(Number)];
  const missing = ["opened_without_stop", "opened_without_target"].map((code) => ({ code, facts: { tickets } }));
  // The first leg stands without its stop, so the second target's order is held back. That is the
  // one unsent, and its own reason says why.
  const unsent = { code: "targets_unsent", facts: { unsent: 1, why: [{ code: "stop_still_missing" }] } };
  expect(bracket.why).toMatchObject([unsent, ...missing]);
  // The explicit undefined values override the stop that the spread brings in. This grid has a
  // target alone, so only the missing target may be told.
  const aimed = await core.call("preview_grid", {
    ...grid,
    sl_mode: undefined,
    sl: undefined,
    tp_mode: "price",
    tp: 9000,
  });
  expect((await confirm(aimed.confirm_token)).result.why).toMatchObject([{ code: "opened_without_target" }]);
  const { events } = await core.call("get_events", { kind: "warning" });
  // Newest first: the grid with a target, the entry, the grid with a stop and the single order.
  // The entry's warning holds two reasons, one fewer than its direct answer.
  expect(events.map((event: { data: { why: unknown[] } }) => event.data.why.length)).toEqual([1, 2, 1, 1]);
});

test.each<Caller>([OWNER, { kind: "ai", client: "mcp" }])(
  "what $kind sends is given at once what the broker left out",
  async (by) => {
    const terminal = await start();
    terminal.setPrice("XAUUSD", 2000, 0);
    terminal.account.takesLevels = false;
    const levels = { sl: 1990, tp: 2010 };
    // Each call gets a copy of the input and runs as the caller of this round, so the user and the
    // AI go through the same steps.
    const asThem = (tool: string, input: object) => begin(by, () => core.call(tool, { ...input }), { thread: {} });
    const { confirm_token } = await asThem("preview_order", { ...buy, ...levels });
    const single = await asThem("confirm_trade", { confirm_token });
    terminal.setPrice("EURUSD", 1.1, 0);
    const targets = [1.11, 1.12];
    const asked = { symbol: "EURUSD", side: "BUY", volume: 0.02, sl: 1.09, tps: targets };
    const bracket = await asThem("place_bracket_order", asked);
    // 0.02 lots over two targets make two positions that share the stop and have a target of their
    // own.
    const each = targets.map((tp) => ({ sl: 1.09, tp }));
    expect([...terminal.account.positions.values()]).toMatchObject([levels, ...each]);
    // Both levels are in place by the time of the answer, but it still says that they came late,
    // as the position stood without them for a moment.
    expect([single.result.why, bracket.why]).toMatchObject([
      [{ code: "levels_set_late" }],
      [{ code: "levels_set_late" }],
    ]);
  },
);

test("an order's result follows what became of the levels that the broker left out", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  const account = core.rt.online()[0];
  const codes = ({ result }: ConfirmResult) => (result as { why: { code: string }[] }).why.map(({ code }) => code);
  // With two refusals neither level gets in. With one, the first attempt fails, the stop then gets
  // in and the target stays missing. The first answer must tell these apart.
  for (const [times, ...told] of [
    [2, "opened_without_stop", "opened_without_target"],
    [1, "stop_set_late", "opened_without_target"],
  ] as const) {
    terminal.fault("trade", { ...REFUSES_LEVELS, times });
    const confirm_token = await previewed({ sl: 1990, tp: 2010 });
    expect(codes(await confirm(confirm_token))).toEqual(told);
    // Each poll runs the search for missing levels once and reads the outcome again. It ends when
    // the stored outcome speaks of late levels instead of missing ones.
    const later = async () => {
      await asProgram(() => lookForMissing(account), account);
      return codes((core.rt.outcomeOf(confirm_token) as { data: ConfirmResult }).data);
    };
    await expect.poll(later, { timeout: 10_000 }).toEqual(["levels_set_late"]);
  }
});

test("whoever gives a position one of the levels that it lacks still gets the other", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  const accept = terminal.fault("trade", REFUSES_LEVELS);
  await confirm(await previewed({ sl: 1990, tp: 2010 }));
  const [position] = terminal.account.positions.values();
  expect(position).toMatchObject({ sl: 0, tp: 0 });
  // This sets the target at the terminal itself, as the user could there. It happens while changes
  // are still refused, so the program can't get in first.
  position.tp = 2020;
  accept();
  const account = core.rt.online()[0];
  await vi.waitFor(async () => {
    await asProgram(() => lookForMissing(account), account);
    // The stop comes from the order, while the user's 2020 stays instead of the order's 2010.
    // position is the terminal's own object, so later changes show in it.
    expect(position).toMatchObject({ sl: 1990, tp: 2020 });
  }, 10_000);
});

test("a level that its user takes off before the position has it isn't set later", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  const accept = terminal.fault("trade", REFUSES_LEVELS);
  await confirm(await previewed({ sl: 1990, tp: 2010 }));
  accept();
  const [position] = terminal.account.positions.values();
  // A stop of 0 is a wish to have none. It counts as much as a new price, so the 1990 of the
  // original order may no longer be set.
  const { confirm_token } = await core.call("preview_modify_position", { ticket: position.ticket, sl: 0, tp: 2030 });
  await confirm(confirm_token);
  const account = core.rt.online()[0];
  await asProgram(() => lookForMissing(account), account);
  expect(position).toMatchObject({ sl: 0, tp: 2030 });
  // The debt itself has to be gone too. If it stayed on record, a later search or a new start
  // could bring the stop back.
  await expect.poll(() => core.rt.audit.owed.missingLevels(core.rt.active!)).toEqual([]);
});

test("a position doesn't stand without its stop for as long as its order's answer is out", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  const confirm_token = await previewed({ sl: 1990, tp: 2010 });
  // It is set after the preview, so it hits the confirmation. The order is carried out, but no
  // answer comes.
  terminal.fault("trade", { silent: true, times: 1 });
  // The confirmation is left unawaited, as the point is what happens meanwhile. The empty catch
  // keeps its later failure from ending the run as an unhandled rejection.
  void confirm(confirm_token).catch(() => {});
  const account = core.rt.online()[0];
  await vi.waitFor(async () => {
    await asProgram(() => lookForMissing(account), account);
    expect([...terminal.account.positions.values()]).toMatchObject([{ sl: 1990, tp: 2010 }]);
  }, 10_000);
});

test("what its user gives one position while another gets what it lacks stays", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  // These are opened without any levels. The levels are handed to setMissing below as if they had
  // been asked for.
  for (let n = 0; n < 2; n++) await core.call("quick_order", buy);
  terminal.fault("trade", { delay: 500, times: 1, match: REFUSES_LEVELS.match });
  const account = core.rt.online()[0];
  // This list is read before the user's change and still shows the second position without a stop,
  // so relying on it would overwrite 1995 with 1990.
  const opened = (await account.broker.getPositions()).map((position) => ({ position, sl: 1990, tp: 2010 }));
  const set = asProgram(() => setMissing(account.guard, opened), account);
  const { positions } = terminal.account;
  // Once both debts are noted the work has begun, and the first change is held up for 500 ms. The
  // user's stop therefore lands before the second position's turn.
  await expect.poll(() => core.rt.audit.owed.missingLevels(core.rt.active!).length).toBe(2);
  [...positions.values()][1].sl = 1995;
  await set;
  // The second position keeps the user's 1995 and still gets the target it lacked.
  expect([...positions.values()]).toMatchObject([
    { sl: 1990, tp: 2010 },
    { sl: 1995, tp: 2010 },
  ]);
});

test.each<[string, (levels: { sl: number; tp: number }) => Promise<unknown>]>([
  [
    "an entry with several targets",
    ({ sl }) => core.call("place_bracket_order", { ...buy, volume: 0.02, sl, tps: [2010, 2020], be_trigger: 5 }),
  ],
  [
    "a grid",
    async ({ sl }) => {
      // With the stop at one fixed price, the first order at market lacks it just as the two
      // waiting ones follow. That is the gap in which they must not leave.
      const grid = { ...buy, kind: "stop", orders: 3, step: 2, sl_mode: "price", sl };
      return confirm((await core.call("preview_grid", grid)).confirm_token);
    },
  ],
  [
    "orders that were confirmed together",
    async (levels) => Promise.all([await previewed(levels), await previewed(levels)].map(confirm)),
  ],
])("nothing more of %s leaves while a position lacks the stop that its broker has left out", async (_, send) => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  // The small delay on everything gives orders sent side by side the time to overlap, so a missing
  // wait would show.
  terminal.fault("*", { delay: 30 });
  const left: string[] = [];
  // This serves as an observer: it always returns false, so the fault never takes effect, but it
  // sees each trade command as the terminal gets it.
  const note = ({ dry, action, ticket }: { dry?: string; action?: string; ticket?: string }) => {
    // A command with a ticket is judged by that position alone; one without it, such as a new
    // order, by all positions that are open.
    const behind = [...terminal.account.positions.values()].filter((one) => !ticket || one.ticket === Number(ticket));
    const isBare = behind.some(({ sl }) => sl === 0);
    // Checks and changes don't count: a check sends nothing, and a change may be the very one that
    // brings the missing stop.
    if (dry === "0" && action !== "modify") left.push(isBare ? `${action} behind a bare position` : "safe");
    return false;
  };
  terminal.fault("trade", { match: note });
  await send({ sl: 1990, tp: 2010 });
  // Had only one order left, there would have been nothing to hold back and the next check would
  // prove nothing.
  expect(left.length).toBeGreaterThan(1);
  expect(new Set(left)).toEqual(new Set(["safe"]));
});

test("an entry goes no further once its first position had to be closed at the stop that the broker left out", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  // It runs when the reply to the first order is ready, so the position exists already and the
  // price falls to 1980 before the program learns of it.
  const fall = (reply: unknown) => {
    terminal.setPrice("XAUUSD", 1980, 0);
    return reply;
  };
  terminal.fault("trade", { times: 1, match: ({ dry, action }) => dry === "0" && action === "open", bend: fall });
  const { legs } = await core.call("place_bracket_order", { ...buy, volume: 0.02, sl: 1990, tps: [2010, 2020] });
  // At 1980 the price is past the stop of 1990, which can't be set any more, so the position is
  // closed instead. The second leg stays unsent, or it would enter a trade whose stop has already
  // been passed.
  expect(legs).toMatchObject([{ sent: true }, { sent: false, why: [{ code: "closed_past_level" }] }]);
  expect(terminal.account.positions.size).toBe(0);
});

test("a stop that the broker left out of the first order of a grid, and refuses, keeps the rest from leaving", async () => {
  const terminal = await start();
  terminal.setPrice("XAUUSD", 2000, 0);
  terminal.account.takesLevels = false;
  terminal.fault("trade", REFUSES_LEVELS);
  const grid = { ...buy, kind: "stop", orders: 3, step: 2, sl_mode: "price", sl: 1990 };
  const { steps } = (await confirm((await core.call("preview_grid", grid)).confirm_token)).result;
  const unsent = { sent: false, why: [{ code: "stop_still_missing" }] };
  // The first step went out and remains. The other two name the missing stop as their reason, and
  // the terminal holds no waiting order.
  expect(steps).toMatchObject([{ sent: true }, unsent, unsent]);
  expect(terminal.account.orders.size).toBe(0);
});

test("it is told a moment later where the terminal is slow to list the position", async () => {
  const terminal = await start();
  terminal.account.takesLevels = false;
  const confirm_token = await previewed({ sl: 1000 });
  // The first listing after the order is empty, so the program can't see yet that the stop is
  // missing. The answer therefore has no warning, and an event has to make up for it.
  terminal.fault("positions", { answer: [], times: 1 });
  expect((await confirm(confirm_token)).result).not.toHaveProperty("warning");
  const told = async () => (await core.call("get_events", { kind: "warning" })).events.length;
  await expect.poll(told, { timeout: 5000 }).toBe(1);
});

test("what a slow terminal can't tell in time is not told as success, and in its place what it tells later", async () => {
  const terminal = await start();
  terminal.account.takesLevels = false;
  const codes = ({ why = [] }: { why?: { code: string }[] }) => why.map(({ code }) => code);
  const confirm_token = await previewed({ sl: 1000 });
  // Positions tell whether the levels are there, and the history tells how much was filled. Each
  // being slow adds a doubt of its own to the answer.
  terminal.fault("positions", { delay: 1500 });
  terminal.fault("history", { delay: 1500 });
  expect(codes((await confirm(confirm_token)).result)).toEqual(["levels_unchecked", "volume_unread"]);
  const later = () => codes((core.rt.outcomeOf(confirm_token) as { data: ConfirmResult }).data.result);
  // The late findings replace the doubts and aren't added to them: the stop was set late, and the
  // volume gives no cause for a remark.
  await expect.poll(later, { timeout: 15_000 }).toEqual(["levels_set_late"]);
});

test("what it couldn't tell in time before it went away it tells once it is back", async () => {
  // The short lostMs makes the program take the terminal for lost soon after it goes offline.
  const terminal = await start({ hooks: { lostMs: 50 } });
  terminal.account.takesLevels = false;
  const confirm_token = await previewed({ sl: 1000 });
  const undo = terminal.fault("positions", { delay: 1500 });
  expect((await confirm(confirm_token)).result.why).toMatchObject([{ code: "levels_unchecked" }]);
  await terminal.offline();
  undo();
  // Two seconds outlast both the 1500 ms of the delayed listing and the 50 ms of lostMs, so what
  // is told later has to come from after the return.
  await sleep(2000);
  await terminal.online();
  const later = () => (core.rt.outcomeOf(confirm_token) as { data: ConfirmResult }).data.result;
  await expect.poll(later, { timeout: 10_000 }).toMatchObject({ why: [{ code: "levels_set_late" }] });
}, 20_000);

test("a fill that puts the loss at the stop above the limit is told with that loss", async () => {
  const { account, market } = await start({ limits: { max_risk_per_trade_usd: 110 } });
  const { ask } = market.quote(market.named("XAUUSD"));
  // At 0.01 lots, a move of 1 in gold is worth 1 USD. A stop 90 below the ask risks about 90 USD,
  // which is within the limit of 110 when the order is checked.
  const sl = Math.round(ask - 90);
  account.slippage = 100;
  const { result } = await confirm(await previewed({ sl }));
  expect(result.why).toMatchObject([{ code: "filled_above_risk", facts: { most: 110 } }]);
  // Filled 100 higher, the position loses about 190 USD at the stop. The loss told has to follow
  // the actual fill and not the previewed price.
  expect(result.why[0].facts.loss).toBeCloseTo(result.fill_price - sl, 2);
  // Half of two targets is within the limit, both together aren't.
  account.slippage = 25;
  // The stop is now about 40 below the ask. With 25 of slippage each of the two legs risks about
  // 65 USD, within 110, but together they risk 130.
  const { why } = await core.call("place_bracket_order", { ...buy, volume: 0.02, sl: sl + 50, tps: [8000, 9000] });
  expect(why).toMatchObject([{ code: "filled_above_risk" }]);
});

test("where prices go in steps of a quarter, a grid keeps to them, and a stop between them is refused for that", async () => {
  const terminal = await start();
  terminal.setSymbol("XAUUSD", { tickSize: 0.25, spread: 25 });
  terminal.setPrice("XAUUSD", 2000);
  const grid = { ...buy, kind: "limit", orders: 3, step: 1.1, sl_mode: "distance", sl: 10.1, first_price: 1990 };
  const { legs } = await core.call("preview_grid", grid);
  // Steps of 1.1 from 1990 give 1988.9 and 1987.8, which go to the nearest quarters, 1989 and
  // 1987.75. The stop 10.1 below 1990 would be 1979.9 and becomes 1980.
  expect(legs.map(({ price, sl }: { price: number; sl: number }) => [price, sl])).toEqual([
    [1990, 1980],
    [1989, 1979],
    [1987.75, 1977.75],
  ]);
  // A grid's prices are worked out by the program and may be rounded. A stop that was typed in is
  // refused instead, so that it isn't changed unnoticed.
  await expect(previewed({ sl: 1990.1 })).rejects.toThrow(
    "go in steps of 0.25, and the broker takes nothing between them: 1990.1",
  );
});

test("an automatic stop keeps to them, too, and is never worse than it was asked for", async () => {
  const terminal = await start();
  terminal.setSymbol("XAUUSD", { tickSize: 0.25, spread: 25 });
  terminal.setPrice("XAUUSD", 2000);
  const rule = { be_trigger: 2, be_offset: 0.03 };
  // The spread puts the buy at 2000.25. With the offset of 0.03 that is 2000.28, which goes up to
  // 2000.5. The sell at 2000 gives 1999.97, which goes down to 1999.75. Both round towards more
  // profit.
  for (const [side, stop, price] of [
    ["BUY", 2000.5, 2003],
    ["SELL", 1999.75, 1997],
  ] as const) {
    const { ticket } = terminal.open({ symbol: "XAUUSD", side, volume: 0.01, own: true });
    const preview = await core.call("preview_auto_stop", { ticket, ...rule, trail: 4.1 });
    expect(preview).toMatchObject({
      break_even: { stop_moves_to: stop },
      trailing: { stop_follows_at_distance: 4 },
    });
    await confirm(preview.confirm_token);
    terminal.setPrice("XAUUSD", price);
    // At 2003 the trailing stop would stand at 1999, which is worse than break even, so the stop
    // rests at 2000.5. The sell mirrors this.
    await expect.poll(() => terminal.account.positions.get(ticket)?.sl, { timeout: 4000 }).toBe(stop);
    terminal.close(ticket);
    // The price goes back to 2000 so that the sell starts from the same place as the buy.
    terminal.setPrice("XAUUSD", 2000);
  }
  const { legs } = await core.call("place_bracket_order", { ...buy, ...rule, sl: 1990, tps: [2010] });
  // The offset is rounded up to a whole quarter here too, from 0.03 to 0.25, so that it stays
  // above zero.
  expect(legs).toMatchObject([{ break_even: { be_trigger: 2, be_offset: 0.25 } }]);
});

test("a refused close is kept among the events, of one position and of several together", async () => {
  const terminal = await start();
  const [ticket, other] = ["XAUUSD", "EURUSD"].map(
    (symbol) => terminal.open({ symbol, side: "BUY", volume: 0.5, own: true }).ticket,
  );
  const one = await core.call("preview_close_position", { ticket });
  // Both previews are made before any close is refused, so the first ticket is in each and gets
  // two refusals, one on its own and one in the list.
  const both = await core.call("preview_close_positions", { tickets: [ticket, other] });
  terminal.fault("trade", { refuse: "retcode 10018 Market closed", times: 2 });
  await expect(confirm(one.confirm_token)).rejects.toThrow();
  await expect(confirm(both.confirm_token)).rejects.toThrow();
  const { events } = await core.call("get_events", { kind: "refused" });
  expect(events).toMatchObject([
    { data: { symbol: "", why: [{ code: "closes_refused", facts: { tickets: [ticket, other] } }] } },
    { data: { symbol: "XAUUSD", why: [{ code: "close_refused", facts: { ticket } }] } },
  ]);
});

test("a restart doesn't lift the limit of orders in an hour", async () => {
  await start({ limits: { max_orders_per_hour: 1 } });
  await core.call("quick_order", buy);
  const restart = async () => {
    await core.stop();
    // The limits aren't given again, so both the limit and the order already counted against it
    // have to come from the folder.
    await start({ folder: core.folder });
  };
  await restart();
  await expect(core.call("quick_order", buy)).rejects.toThrow("1 orders were sent in the last hour");
  // One hour on, the first order falls out of the window that the limit looks at. The restart
  // after it shows that the count follows the time of the order and not that of the start.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_600_000 });
  await restart();
  expect(await core.call("quick_order", buy)).toMatchObject({ executed: true });
});

test("who repeats a confirmation after a restart hears that the order has been sent", async () => {
  await start();
  const { confirm_token } = await core.call("preview_order", buy);
  const { result } = await core.call("confirm_trade", { confirm_token });
  const unsent = await core.call("preview_order", { ...buy, volume: 0.02 });
  await core.stop();
  await start({ folder: core.folder });
  // The sent token is recognised after the restart and answered with its ticket. Were it merely
  // unknown, the caller would be told to run the preview again and might order twice.
  await expect(core.call("confirm_trade", { confirm_token })).rejects.toThrow(`has the ticket ${result.order}`);
  // A token that was never confirmed dies with the restart, and nothing was sent for it.
  await expect(core.call("confirm_trade", { confirm_token: unsent.confirm_token })).rejects.toThrow(UNKNOWN);
});

test("the day's loss limit holds while a terminal that has just opened lacks some of today's deals", async () => {
  core = await startCore({ limits: { max_daily_loss_usd: 20 } });
  // The terminal's clock follows Date, so it moves along when the date is faked below.
  const terminal = await core.terminal({ clock: () => Date.now() });
  terminal.setPrice("XAUUSD", 2350, 0);
  const { result } = await confirm(await previewed({ volume: 0.1 }));
  const order = { ...buy, sl: 2395, condition: "price_above", level: 2400 };
  // It is set while trading is still allowed, so that there is something waiting when the day's
  // deals go missing.
  const { id } = await core.call("set_conditional_order", order);
  // From 2350 to 2347 at 0.1 lots is a loss of 30 USD, above the limit of 20.
  terminal.setPrice("XAUUSD", 2347, 0);
  terminal.close(result.order);
  // A deal counts once its second is over: the terminal's list may be as old as that.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 1000 });
  const reopen = async (deals: typeof terminal.account.deals) => {
    await terminal.offline();
    const taken = terminal.account.deals.splice(0);
    terminal.account.deals.push(...deals);
    // The listener has to exist before the terminal comes back, or the event could pass unheard
    // and the wait would never end.
    const back = once(core.rt.bridge, "connected");
    await terminal.online();
    await back;
    return taken;
  };
  // The terminal returns with an empty list. The opening and the closing are the 2 deals that the
  // program knows of and misses.
  const today = await reopen([]);
  for (const tool of ["quick_order", "preview_order"]) {
    await expect(core.call(tool, buy)).rejects.toThrow("lacks 2 of today's deals");
  }
  await expect(core.call("get_risk_budget")).rejects.toThrow("lacks 2 of today's deals");
  await core.rt.tellExperts();
  // The expert must not hold the condition while the day's loss is uncertain, since it could act
  // on it without asking the program.
  expect(terminal.expert.conditions.has(id)).toBe(false);
  terminal.setPrice("XAUUSD", 2400, 0);
  await asProgram(() => runAutomations(core.rt, Date.now()));
  // The price has reached 2400, but the order stays pending with the reason noted. It is neither
  // sent nor given up.
  const waits = { status: "pending", data: { blocked: [{ code: "day_deals_missing" }] } };
  expect(core.rt.automations.get(id)).toMatchObject(waits);
  await reopen(today);
  // With the deals back the loss can be counted again, and the refusal changes from missing deals
  // to the limit itself.
  await expect(core.call("quick_order", buy)).rejects.toThrow("the assistant is 30 USD down today");
});

test("a refusal lists every reason, and the audit log keeps them with who asked", async () => {
  await start({ limits: { max_lot_per_order: 0.01 } });
  const refusal = begin(callerNamed("mcp"), () => core.call("preview_order", { ...buy, symbol: "GBPUSD", volume: 2 }));
  // The symbol and the volume are both wrong. The pattern needs both reasons in this order, so
  // stopping at the first would fail.
  await expect(refusal).rejects.toThrow(/^Not allowed:\n- .*GBPUSD.*\n- volume 2 is above the limit of 0.01 lot/);
  const [row] = await core.call("get_audit_log");
  expect(row).toMatchObject({ outcome: "rejected", action: "open", symbol: "GBPUSD", source: "mcp" });
  expect(row.detail.reasons).toHaveLength(2);
});

test("a mistyped stop refuses the order instead of leaving it out", async () => {
  const terminal = await start();
  // The field is called sl. Dropping the unknown key without a word would open a position without
  // the stop that its sender believes in.
  await expect(core.call("quick_order", { ...buy, stop_loss: 1000 })).rejects.toThrow(/stop_loss/);
  expect(terminal.sent).toBe(0);
});

test("an AI that reads the last previews of the audit log learns that orders were sent before them", async () => {
  await start();
  await confirm(await previewed());
  await previewed();
  const read = (limit: number) => begin(callerNamed("mcp"), () => core.call("get_audit_log", { limit }));
  // The one row read is a preview, which by itself would suggest that nothing was sent.
  // sent_before corrects that.
  expect(await read(1)).toMatchObject({ truncated: true, sent_before: 1, entries: [{ outcome: "previewed" }] });
  // Three rows hold the whole log here, so there is nothing cut off to mention.
  expect(await read(3)).not.toHaveProperty("truncated");
});

test("an AI that reads the audit log finds no token that can still be confirmed", async () => {
  await start();
  const [sent, open] = [await previewed(), await previewed()];
  const { confirm_token: grid } = await core.call("preview_grid", { ...buy, kind: "limit", orders: 2, step: 5 });
  await confirm(sent);
  const tokensOf = (rows: { token: string }[]) => rows.map(({ token }) => token);
  // The user's own reading shows all the tokens, the two open ones included. This makes sure that
  // they are in the log before the AI's view is checked for leaving them out.
  expect(tokensOf(await core.call("get_audit_log"))).toEqual(expect.arrayContaining([sent, open, grid]));
  const read = tokensOf((await begin(callerNamed("mcp"), () => core.call("get_audit_log"))).entries);
  expect(read).toContain(sent);
  for (const token of new Set<string>(read)) {
    // Rows without a token are skipped. Any other that the AI can read has to be spent already, or
    // it could confirm what it was never given.
    if (token) await expect(confirm(token)).rejects.toThrow(UNKNOWN);
  }
  // The open token still works for the user, so it was hidden from the AI and not voided by the
  // reading.
  expect(await confirm(open)).toMatchObject({ executed: true });
});

test("a token finds the account that it was previewed on, and the mode is that of every account", async () => {
  const first = await start();
  const second = await core.terminal({ login: 2, server: "Real" });
  // The account is named for the preview alone. The token has to lead the confirmation to the
  // second terminal by itself.
  await confirm(await previewed({ account: "2" }));
  expect([first.sent, second.sent]).toEqual([0, 1]);
  core.rt.setDryRun(true);
  const modes = ["50012345", "2"].map(async (account) => (await core.call("preview_order", { ...buy, account })).mode);
  expect(await Promise.all(modes)).toEqual(["DRY_RUN", "DRY_RUN"]);
});

test("limits that are saved apply at once and void what was previewed under the old ones", async () => {
  await start();
  const earlier = await previewed();
  // The whole set of default limits is saved at once, so the present ones are spread in to change
  // a single value.
  core.rt.saveDefaultLimits({ ...core.rt.riskFile().default, max_lot_per_order: 0.5 });
  // The earlier order of 0.01 lots would fit the new limit of 0.5 too. A change of the limits
  // voids it all the same.
  await expect(confirm(earlier)).rejects.toThrow("the user has changed the risk limits since this was prepared");
  await expect(previewed({ volume: 0.6 })).rejects.toThrow("volume 0.6 is above the limit of 0.5 lot per order");
  expect((await core.call("get_trade_limits")).server_limits.max_lot_per_order).toBe(0.5);
});

test("grids are previewed, sent and listed as one", async () => {
  await start();
  const grid = { ...buy, kind: "limit", orders: 3, step: 5 };
  const { confirm_token, grid_id } = await core.call("preview_grid", grid);
  await confirm(confirm_token);
  // Times are given in UTC to the second, whatever form the terminal uses.
  const time = expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/);
  expect(await core.call("list_grids")).toMatchObject([
    { grid_id, filled: 1, waiting: 2, started: time, positions: [{ time }], orders: [{ time }, { time }] },
  ]);
});

test("a pause that the user set stays the user's, across a restart too", async () => {
  await start();
  const asAi = (tool: string, input = {}) => begin(callerNamed("terminal"), () => core.call(tool, input));

  expect(await asAi("resume_trading")).toEqual({ paused: false, note: "trading by AI was not paused" });
  // The blanks around the reason are trimmed before it is kept.
  expect(await asAi("pause_trading", { reason: " odd prices " })).toMatchObject({ by: "ai", reason: "odd prices" });
  await expect(asAi("preview_order", buy)).rejects.toThrow("trading by AI is paused");
  expect(await asAi("resume_trading")).toMatchObject({ paused: false, was: { by: "ai" } });

  // The note belongs to the answer and isn't stored, so it is taken off before the pause is
  // compared with later ones.
  const { note: _, ...pause } = await core.call("pause_trading", { reason: "stop" });
  // The AI gets back the user's pause, unchanged. Otherwise it could make the pause its own and
  // then lift it.
  expect(await asAi("pause_trading", { reason: "mine now" })).toMatchObject(pause);
  await expect(asAi("resume_trading")).rejects.toThrow("the user paused trading by AI in the app");

  const { folder } = core;
  await core.stop();
  await start({ folder });
  expect(core.rt.aiPause()).toEqual(pause);
  await expect(asAi("resume_trading")).rejects.toThrow("only the user can resume it there");
  // The pause holds for AIs only, so the user still previews and confirms while it lasts.
  await confirm(await previewed());
  expect(await core.call("resume_trading")).toEqual({ paused: false, was: pause });
});

test("an AI lifts only a pause that is its own alone, in the session that has paused", async () => {
  await start();
  // The session is the name unless given, so the same name can also stand for two different
  // sessions.
  const as = (name: string, tool: string, input = {}, session = name) =>
    begin({ kind: "ai", client: "mcp", session, name }, () => core.call(tool, input));
  const restart = async () => {
    const { folder } = core;
    await core.stop();
    await start({ folder });
  };

  await as("Claude", "pause_trading", { reason: "odd prices" });
  await restart();
  await expect(as("Helper", "preview_order", buy)).rejects.toThrow("by “Claude” (odd prices)");
  await expect(as("Helper", "resume_trading")).rejects.toThrow("paused by “Claude”, and you can lift only");
  await expect(begin(callerNamed("mcp"), () => core.call("resume_trading"))).rejects.toThrow("paused by “Claude”");
  // Even the AI that paused can't lift it here: after the restart, nothing shows that this is
  // still the same session.
  await expect(as("Claude", "resume_trading")).rejects.toThrow("that you alone have set, in this same session");
  await core.call("resume_trading");

  await as("Claude", "pause_trading", { reason: "odd prices" });
  await expect(as("Claude", "resume_trading", {}, "another")).rejects.toThrow(
    "paused by “Claude”, and you can lift only",
  );
  expect(await as("Claude", "resume_trading")).toMatchObject({ paused: false });
  const inChat = (talk: number, tool: string) =>
    begin(callerNamed("chat"), () => core.call(tool), { thread: { talk } });
  // In the chat it is the talk that decides. Another talk can't lift the pause, although both go
  // by the same source.
  await inChat(1, "pause_trading");
  await expect(inChat(2, "resume_trading")).rejects.toThrow("paused by AI Chat");
  await inChat(1, "resume_trading");

  // The first one's wish to go on doesn't end the second one's stop, also where both have the same name.
  await as("Claude", "pause_trading", { reason: "odd prices" });
  await as("Claude", "pause_trading", { reason: "no news" }, "another");
  await expect(as("Claude", "resume_trading")).rejects.toThrow("paused by “Claude”, and");
  await core.call("resume_trading");
  await as("Claude", "pause_trading", { reason: "odd prices" });
  await as("Helper", "pause_trading", { reason: "loss of the day" });
  for (const name of ["Claude", "Helper"]) {
    await expect(as(name, "resume_trading")).rejects.toThrow("paused by “Claude”, “Helper”");
  }
  // The second pause joins the first: the reasons are strung together, and neither AI can lift it,
  // as it is no longer its own alone.
  expect(core.rt.aiPause()).toMatchObject({ reason: "odd prices; loss of the day" });

  // An older program hasn't noted which AI it was.
  writeFileSync(
    join(core.folder, "ai-pause.json"),
    '{"paused":true,"by":"ai","reason":"","at":"2026-01-06T12:00:00Z"}',
  );
  // The restart reads the file just written, in which the pause has neither name nor session. No
  // AI can then prove that it is its own, so lifting it is left to the user.
  await restart();
  await expect(as("Claude", "resume_trading")).rejects.toThrow("paused by an AI client that was not noted");
  expect(await core.call("resume_trading")).toMatchObject({ paused: false });
});

test.each(["chat", "terminal"])(
  "%s lifts its own pause only until its user has written to it again",
  async (source) => {
    await start();
    const asks = new TerminalAsks();
    const inTerminal = asks.follow(1);
    let asked = 0;
    // One message is noted in both ways: the chat is told by the asked count in its thread, and
    // the terminal through TerminalAsks.
    const writes = () => {
      asked++;
      asks.noteWords(1);
    };
    // The chat's thread is built for each call, so it carries the present count and not that of
    // the first call.
    const ai = (tool: string) =>
      begin(callerNamed(source), () => core.call(tool), {
        thread: source === "chat" ? { talk: 1, asked } : inTerminal,
      });
    writes();
    expect(await ai("pause_trading")).toMatchObject({ lifting: expect.stringContaining("until the user writes") });
    // Words written in another terminal don't matter to the pause set in this one.
    asks.noteWords(2);
    expect(await ai("resume_trading")).toMatchObject({ paused: false });

    const { at } = await ai("pause_trading");
    writes();
    const refusal = "before the user has written to you again";
    await expect(ai("resume_trading")).rejects.toThrow(refusal);
    // Nor by a pause of its own instead of the first.
    expect(await ai("pause_trading")).toMatchObject({ at, ais: [source] });
    await expect(ai("resume_trading")).rejects.toThrow(refusal);
    expect(await core.call("resume_trading")).toMatchObject({ paused: false });
  },
);

test.each([
  ["preview_order", buy],
  ["place_bracket_order", { ...buy, sl: 1900, tps: [2100] }],
  ["set_conditional_order", { ...buy, condition: "price_above", level: 9000, sl: 1900 }],
])("%s takes a price without a type for a waiting order, not for one at the market", async (tool, input) => {
  const terminal = await start();
  await expect(core.call(tool, { ...input, price: 1950 })).rejects.toThrow("price needs a type");
  // Not even a check has reached the terminal. This is stricter than the count of sent orders,
  // which leaves previews out.
  expect(terminal.commands("trade")).toEqual([]);
});

// Each row has one value that the tool's input rules don't accept, such as 501 tickets or a
// negative volume. The refusal must name the tool and come before the terminal is asked.
test.each([
  ["preview_grid", { ...buy, kind: "stop", step: 1, orders: 101 }],
  ["preview_order", { ...buy, type: "limit", price: 1, expires_in_minutes: 1 }],
  ["preview_order", { ...buy, volume: -1 }],
  ["preview_close_positions", { tickets: Array(501).fill(1) }],
  ["confirm_trade", { confirm_token: "" }],
  ["get_audit_log", { limit: 201 }],
])("%s checks its input before anything is asked", async (tool, input) => {
  const terminal = await start();
  await expect(core.call(tool, input)).rejects.toThrow(`Invalid arguments for tool ${tool}`);
  expect(terminal.commands("trade")).toEqual([]);
});
