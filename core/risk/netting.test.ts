/*
 * Runs the guard against a simulated terminal whose account nets: orders of one symbol merge into
 * one position, which a fill can enlarge, shrink or turn round. Most tests put positions or orders
 * there directly, ask the guard for a preview, change what is held, and then confirm the token, so
 * what counts is the gap between preview and confirmation. Others run an older expert that doesn't
 * report the kind of account, which the guard must then learn from what it sees. Calls wrapped in
 * `begin(callerNamed("mcp"), …)` come as an AI's and are held to stricter rules than the user's
 * own.
 */
import { expect, onTestFinished, test } from "vitest";
import type { TerminalOptions } from "../../sim/terminal/terminal.ts";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { begin, callerNamed } from "../call/call.ts";
import "../../test/owners-call.ts";
import { heldAgainst, noteFilled } from "./filled.ts";
import { unclosed } from "./ownership.ts";

/**
 * The usual order, spread and overridden below. At the starting price it fills at the ask, 2350.2,
 * which the worked sums further down rest on.
 */
const buy = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.02 } as const;

/**
 * Starts a terminal of its own for each test and has it stopped when the test ends. The given
 * options are spread last, so a test can turn netting off or name another expert. The price is a
 * bid of 2350 with a spread of 20 points, thus an ask of 2350.2.
 */
async function start(options: Partial<TerminalOptions>) {
  const running = await guardedTerminal({}, { netting: true, ...options });
  onTestFinished(running.stop);
  running.terminal.setPrice("XAUUSD", 2350, 20);
  return running;
}

test("a netting account takes no new order of any kind, but is read, protected and closed", async () => {
  const { guard, terminal } = await start({});
  const { ticket } = terminal.open({ ...buy, sl: 2300, tp: 2400 });
  const grid = { ...buy, kind: "limit", orders: 3, step: 2 } as const;
  // Kept as functions, so that each call starts only when its own turn comes and its rejection is
  // awaited at once.
  for (const opens of [
    () => guard.previewOpen({ ...buy, sl: 2340 }),
    () => guard.quickOpen(buy),
    () => guard.previewGrid(grid),
    () => guard.bracket({ ...buy, sl: 2340, tps: [2360, 2370] }),
  ]) {
    await expect(opens()).rejects.toThrow(/^this is a netting account/);
  }
  expect(await guard.condProblems("XAUUSD", 0.01)).toMatchObject([{ code: "netting_account" }]);
  expect(await guard.budget()).toMatchObject({ can_open_now: false });
  // What `terminal.open` puts there directly isn't counted: only what the guard sends is, and it
  // has refused everything so far.
  expect(terminal.sent).toBe(0);

  const send = async (preview: Promise<{ confirm_token: string }>) => guard.confirm((await preview).confirm_token);
  await send(guard.previewModify(ticket, 2310));
  await send(guard.previewClose(ticket, 0.01));
  // Half of the 0.02 lots is left. The stop has moved and the target has stayed, though the change
  // named only a stop.
  expect(terminal.account.positions.get(ticket)).toMatchObject({ volume: 0.01, sl: 2310, tp: 2400 });
  await guard.closeAll();
  expect(terminal.account.positions.size).toBe(0);
});

// All three previews are made while 0.07 lots are held. The last argument of `confirm` gives the
// lots that the slip showed for each ticket, and the guard compares these with what is held at the
// press.
test("a position that has grown closes as the slip shows it, and one that was turned round not at all", async () => {
  const { guard, terminal } = await start({});
  const { ticket } = terminal.open({ ...buy, volume: 0.07 });
  const [whole, part, last] = [
    await guard.previewClose(ticket),
    await guard.previewClose(ticket, 0.03),
    await guard.previewClose(ticket),
  ];
  const press = ({ confirm_token }: { confirm_token: string }, shown: number) =>
    guard.confirm(confirm_token, undefined, undefined, { [ticket]: shown });
  terminal.open({ ...buy, volume: 0.05 });
  await expect(press(whole, 0.07)).rejects.toThrow("held 0.07 lots at the preview and holds 0.12 now");
  // 0.12 lots bought less 0.2 sold leaves a sell of 0.08. Even a press that shows just these 0.08
  // lots fails, as the old ticket no longer leads to a position.
  terminal.open({ ...buy, side: "SELL", volume: 0.2 });
  for (const preview of [part, last]) await expect(press(preview, 0.08)).rejects.toThrow("position not found");
  expect([...terminal.account.positions.values()]).toMatchObject([{ type: "SELL", volume: 0.08 }]);
});

test("a position that was turned round tells an AI its true commission, and no part of it as closed", async () => {
  const { guard, terminal } = await start({ commission: 3 });
  const preview = (ticket: number) => begin(callerNamed("mcp"), () => guard.previewClose(ticket));
  const { ticket: first } = terminal.open({ ...buy, volume: 1 });
  const { ticket } = terminal.open({ ...buy, side: "SELL", volume: 2 });
  expect((await preview(ticket)).why).toBeUndefined();
  // The turned position goes by the ticket of the second order, yet the first one counts as
  // unclosed until that position is closed.
  expect(await unclosed(guard, [first])).toEqual([first]);
  terminal.close(ticket);
  expect(await unclosed(guard, [first])).toEqual([]);
  // One lot at 3 for the way in and 3 for the way out makes 6. The order of 2 lots before it,
  // which closed one lot and opened another, must not distort this.
  expect(await preview(terminal.open({ ...buy, volume: 1 }).ticket)).toMatchObject({ commission: 6 });
});

test.each([
  ["turned round", { ...buy, side: "SELL", volume: 0.05 }, "position not found"],
  ["added to", { ...buy, volume: 0.08 }, "held 0.02 lots at the preview and holds 0.1 now"],
] as const)(
  "an AI's close, alone or of several, leaves open what was %s right after its preview",
  async (_, order, why) => {
    const { guard, terminal } = await start({});
    const { ticket } = terminal.open(buy);
    await begin(callerNamed("mcp"), async () => {
      // Both previews must exist before the order goes in, or they would already know the changed
      // position.
      const [one, several] = [await guard.previewClose(ticket), await guard.previewCloseMany([ticket])];
      terminal.open(order);
      await expect(guard.confirm(one.confirm_token)).rejects.toThrow(why);
      const all = guard.confirm(several.confirm_token);
      // A ticket that is gone is skipped and the rest of the list goes on, so this confirmation
      // succeeds with nothing sent. A position that has grown stops the whole call instead.
      if (order.side === "BUY") await expect(all).rejects.toThrow(why);
      else expect((await all).result).toMatchObject({ sent: [], skipped: [{ ticket, reason: "gone" }] });
    });
    expect(terminal.account.positions.size).toBe(1);
  },
);

test("a press that closes several is held to the lots that the slip shows, and a later press still can", async () => {
  const { guard, terminal } = await start({});
  const tickets = [terminal.open(buy), terminal.open({ ...buy, symbol: "EURUSD" })].map(({ ticket }) => ticket);
  const { confirm_token } = await guard.previewCloseMany(tickets);
  terminal.open({ ...buy, volume: 0.08 });
  const press = (lots: number) => guard.confirm(confirm_token, undefined, undefined, { [tickets[0]]: lots });
  // The refusal comes before anything is closed, so the EURUSD position is left too. It doesn't
  // use up the token: the same one works below, once the press shows the 0.1 lots now held.
  await expect(press(0.02)).rejects.toThrow("held 0.02 lots at the preview and holds 0.1 now");
  expect(terminal.account.positions.size).toBe(2);
  await press(0.1);
  expect(terminal.account.positions.size).toBe(0);
});

// Expert 1.26 doesn't say whether the account nets, so orders confirmed from a preview still go
// through at first.
test("an expert that doesn't tell is known by a position that a second order has joined", async () => {
  const { guard, terminal } = await start({ ea: "1.26" });
  // Takes the order's number off each deal, so that the guard can't go by it and has only the
  // positions of the deals to compare.
  const untold = (deals: unknown) => (deals as object[]).map((deal) => ({ ...deal, order: undefined }));
  terminal.fault("history", { bend: untold });
  const open = async () => guard.confirm((await guard.previewOpen(buy)).confirm_token);
  await open();
  const last = await guard.previewOpen(buy);
  await open();
  // This read brings the deals of both orders, which name one position. After it even the preview
  // made earlier is refused, since the kind of account is judged again at the confirmation.
  await guard.broker.getHistory(1);
  await expect(guard.confirm(last.confirm_token)).rejects.toThrow(/^this is a netting account/);
  await expect(open()).rejects.toThrow(/^this is a netting account/);
});

test("where the expert doesn't tell, an order whose fill shows a netting account holds back the next at once, also one that was held before", async () => {
  const { guard, terminal } = await start({ ea: "1.25" });
  terminal.open({ ...buy, sl: 2300, tp: 2400 });
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", price: 2345, volume: 0.01, sl: 2300, tp: 2400 });
  const order = () => begin(callerNamed("mcp"), () => guard.quickOpen(buy), { thread: {} });
  await expect(order()).rejects.toThrow("doesn't tell whether this is a netting account");
  // The ask is now 2344.2, so the limit order at 2345 fills and joins the position: 0.02 and 0.01
  // make 0.03. No history is read here; the next order itself has to notice it.
  terminal.setPrice("XAUUSD", 2344, 20);
  await expect(order()).rejects.toThrow(/^this is a netting account/);
  await expect(guard.previewOpen({ ...buy, side: "SELL" })).rejects.toThrow(/^this is a netting account/);
  expect([...terminal.account.positions.values()]).toMatchObject([{ volume: 0.03, sl: 2300, tp: 2400 }]);
});

// Without a position of the symbol there is nothing that the order could change, hence no warning
// and a click that goes through. Once one is held, a preview can carry the warning, but a click
// has nowhere to show it and is refused.
test("where the expert doesn't tell, a preview warns of the position that it may change, and a click without one isn't sent", async () => {
  const { guard, terminal } = await start({ ea: "1.19" });
  const codes = async () => (await guard.previewOpen(buy)).why?.map(({ code }) => code);
  expect(await codes()).not.toContain("netting_untold");
  await guard.quickOpen(buy);
  expect(await codes()).toContain("netting_untold");
  await expect(guard.quickOpen(buy)).rejects.toThrow("doesn't tell whether this is a netting account");
  expect(terminal.sent).toBe(1);

  // The confirmed order joins the held position. Once the history is read, the refusal no longer
  // says that the kind is untold but names a netting account.
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  await guard.broker.getHistory(1);
  await expect(guard.quickOpen(buy)).rejects.toThrow(/^this is a netting account/);
});

test.each([true, false])(
  "where the expert doesn't tell, an order against a position shows it (netting: %s): nothing untrue is said of it",
  async (netting) => {
    const { guard, terminal } = await start({ ea: "1.26", netting });
    terminal.open({ ...buy, sl: 2300 });
    const sell = { ...buy, side: "SELL", volume: 0.01 } as const;
    const told = async () => (await guard.previewOpen(sell)).why?.find(({ code }) => code === "opposite_held")?.facts;
    // As long as the kind is unknown, the fact `untold` goes with the warning, as the sell may
    // either stand beside the buy or take lots off it.
    expect(await told()).toMatchObject({ untold: true });
    const { result } = await guard.confirm((await guard.previewOpen(sell)).confirm_token);
    const after = await noteFilled(guard, [{ reply: result, order: sell }]);
    expect(after.map(({ code }) => code)).toEqual(netting ? ["netting_shown"] : []);
    expect((await heldAgainst(guard, sell)).map(({ code }) => code)).toEqual(netting ? [] : ["opposite_held"]);
    // When netted, the sell has only brought 0.02 down to 0.01 and opened nothing. On the other
    // account it is a position of its own and counts as one open entry.
    expect((await guard.budget()).entries.open).toBe(netting ? 0 : 1);
    // Buy and sell now stand side by side, which settles that the account doesn't net. The lines
    // after this hold for netting alone.
    if (!netting) return expect(await told()).not.toHaveProperty("untold");
    await expect(guard.quickOpen(buy)).rejects.toThrow(/^this is a netting account/);
    expect([...terminal.account.positions.values()]).toMatchObject([{ volume: 0.01, sl: 2300 }]);
  },
);

test("where the expert doesn't tell, a grid warns of its own orders and a new order of one that waits, until two positions stand side by side", async () => {
  const { guard, terminal } = await start({ ea: "1.26", netting: false });
  const grid = { ...buy, kind: "limit", orders: 2, step: 2 } as const;
  // Counts the warnings of a grid and of a single order, in this order. The grid's two orders
  // could merge with each other, so it warns even where nothing is held; the single order needs
  // something that it could merge with.
  const warned = async () =>
    (await Promise.all([guard.previewGrid(grid), guard.previewOpen(buy)])).map(
      ({ why = [] }) => why.filter(({ code }) => code === "netting_untold").length,
    );
  expect(await warned()).toEqual([1, 0]);
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", price: 2345, volume: 0.01 });
  expect(await warned()).toEqual([1, 1]);
  const open = [terminal.open(buy), terminal.open(buy)];
  // The guard has to look while both positions are open. What it learns then outlasts their
  // closing: no warning comes back below, although the limit order still waits.
  await guard.previewOpen(buy);
  for (const { ticket } of open) terminal.close(ticket);
  expect(await warned()).toEqual([0, 0]);
});

// The waiting order has 0.02 lots. Against a held buy of 0.01 a sell turns the position round, so
// its levels apply to the 0.01 left over; against 0.02 it only closes, and its levels apply to
// nothing. EURUSD is another position, and expert 1.26 leaves the kind open.
test.each([
  ["1.27", buy, "BUY_LIMIT", "netting_levels"],
  ["1.27", { ...buy, volume: 0.01 }, "SELL_LIMIT", "netting_levels"],
  ["1.27", buy, "SELL_LIMIT", "netting_takes_off"],
  ["1.27", { ...buy, symbol: "EURUSD" }, "BUY_LIMIT", undefined],
  ["1.26", buy, "BUY_LIMIT", "netting_untold"],
] as const)(
  "EA %s, held %o: a changed %s warns of the position whose levels it will replace: %s",
  async (ea, held, type, code) => {
    const { guard, terminal } = await start({ ea });
    terminal.open(held);
    const [price, sl] = type === "BUY_LIMIT" ? [2340, 2330] : [2360, 2370];
    const { ticket } = terminal.place({ symbol: "XAUUSD", type, volume: 0.02, price, sl });
    const told = ({ why = [] }: { why?: readonly { code: string }[] }) => why.map((reason) => reason.code);
    expect(told(await guard.previewModifyOrder(ticket, { sl: sl + 1 }))).toEqual(code ? [code] : []);
    // Of the codes here, only `netting_takes_off` is left out when the stops of all orders are
    // cleared at once.
    const ofAll = code && code !== "netting_takes_off" ? [code] : [];
    expect(told(await guard.previewBulkAction({ action: "clear_sl", include: "orders" }))).toEqual(ofAll);
  },
);

// The position's stop goes from 2310 to 2330. A buy that waits with 2300 would put it back down as
// it fills, while one with 2330 changes nothing. The sell of 0.02 closes the position, so its stop
// never reaches it.
test.each([
  [{}, { type: "BUY_LIMIT", price: 2340, sl: 2300 }, "netting_waits"],
  [{}, { type: "BUY_LIMIT", price: 2340, sl: 2330 }, undefined],
  [{}, { type: "SELL_LIMIT", price: 2360, sl: 2370 }, undefined],
  [{ ea: "1.26" }, { type: "BUY_LIMIT", price: 2340 }, "netting_untold"],
  [{ netting: false }, { type: "BUY_LIMIT", price: 2340 }, undefined],
] as const)(
  "with %o, a position's new stop warns of a waiting %o that will undo it: %s",
  async (options, order, code) => {
    const { guard, terminal } = await start(options);
    const { ticket } = terminal.open({ ...buy, sl: 2310 });
    terminal.place({ symbol: "XAUUSD", volume: 0.02, ...order });
    const { why = [] } = await guard.previewModify(ticket, 2330);
    expect(why.map((reason) => reason.code)).toEqual(code ? [code] : []);
  },
);

test.each([true, false])(
  "what a grid has filled closes with it only where it is a position of its own (netting: %s)",
  async (netting) => {
    // The expert must be one that doesn't tell: a grid would be refused on an account known to
    // net.
    const { guard, terminal } = await start({ ea: "1.26", netting });
    const own = terminal.open({ ...buy, volume: 0.05 }).ticket;
    const { confirm_token } = await guard.previewGrid({ ...buy, kind: "limit", orders: 3, step: 2, first_price: 2348 });
    await guard.confirm(confirm_token);
    // The grid waits at 2348, 2346 and 2344. The ask of 2347.7 fills just the first, so 0.02 lots
    // are filled and two orders still wait.
    terminal.setPrice("XAUUSD", 2347.5, 20);
    const [{ grid_id }] = await guard.listGrids();
    const act = async (action: "close_all" | "cancel") =>
      guard.confirm((await guard.previewGridAction(grid_id, action)).confirm_token);
    if (netting) {
      // Closing what the grid filled would cut into the user's own 0.05 lots, as both are one
      // position. Cancelling takes away only the waiting orders and leaves 0.07.
      await expect(act("close_all")).rejects.toThrow("part of the one XAUUSD position");
      await act("cancel");
    } else await act("close_all");
    const { positions, orders } = terminal.account;
    expect([...positions.values()]).toMatchObject([{ ticket: own, volume: netting ? 0.07 : 0.05 }]);
    expect(orders.size).toBe(0);
  },
);

// The position is 0.2 lots at 2350.2, and a dollar of price is 100 USD a lot. With 0.1 at 2348 it
// is 0.3 at about 2349.47, which loses 584 at 2330. The sell at 2346 leaves a sell of 0.2: 200
// lost, 400 won. The one at 2340 comes after the position's own stop at 2345, so all 0.4 lots
// count. The last merely halves the position and has no result of its own.
test.each([
  ["BUY_LIMIT", { price: 2348, volume: 0.1, sl: 2345 }, { sl: 2330 }, [-584, null]],
  ["SELL_STOP", { price: 2346, volume: 0.4, sl: 2356 }, { tp: 2326 }, [-200, 400]],
  ["SELL_STOP", { price: 2340, volume: 0.4, sl: 2350 }, { tp: 2320 }, [-400, 800]],
  ["SELL_LIMIT", { price: 2360, volume: 0.1 }, { sl: 2365, tp: 2340 }, [null, null]],
] as const)(
  "a changed %s tells what its levels bring on the position that it leaves",
  async (type, order, to, brings) => {
    const { guard, terminal } = await start({});
    terminal.open({ ...buy, volume: 0.2, sl: 2345 });
    const { ticket } = terminal.place({ symbol: "XAUUSD", type, ...order });
    const { result_at_sl, result_at_tp } = await guard.previewModifyOrder(ticket, to);
    expect([result_at_sl, result_at_tp]).toEqual(brings);
  },
);

test("a changed order counts on those that the price fills on its way there, in the order in which it meets them", async () => {
  const { guard, terminal } = await start({});
  const place = (type: "BUY_STOP" | "BUY_LIMIT" | "SELL_LIMIT", price: number, volume: number, sl: number) =>
    terminal.place({ symbol: "XAUUSD", type, price, volume, sl }).ticket;
  terminal.open({ ...buy, volume: 0.1 });
  const last = place("BUY_STOP", 2370, 0.1, 2350);
  place("SELL_LIMIT", 2365, 0.1, 0);
  place("BUY_STOP", 2360, 0.3, 2340);
  place("BUY_LIMIT", 2345, 0.5, 2340);
  const result = async (to: { price?: number; sl: number }) => (await guard.previewModifyOrder(last, to)).result_at_sl;
  // 0.1 at 2350.2 and 0.3 at 2360 are 0.4 at 2357.55, of which 0.3 are left at 2365.
  expect(await result({ sl: 2357 })).toBe(-146.5);
  // At 2355 it fills before the others above are reached: 0.1 at 2350.2 and 0.1 at 2355 are 0.2 at
  // 2352.6, 0.6 above the stop. The buy limit at 2345 lies the other way and counts in neither
  // case.
  expect(await result({ price: 2355, sl: 2352 })).toBe(-12);
});

test.each([
  ["turned round", { ...buy, side: "SELL", volume: 0.05 }, 2330],
  ["added to at another price", { ...buy, volume: 0.02 }, 2360],
] as const)("no change or automatic stop goes to a position that was %s since its preview", async (_, order, price) => {
  const { guard, terminal } = await start({});
  const { ticket } = terminal.open({ ...buy, sl: 2300 });
  const byAi = <T>(work: () => Promise<T>) => begin(callerNamed("mcp"), work);
  const previews = async () => [
    await guard.previewModify(ticket, 2310),
    await guard.previewAuto(ticket, { be_trigger: 5 }),
  ];
  const [level, rule] = await previews();
  const [levelOfAi, ruleOfAi] = await byAi(previews);
  terminal.setPrice("XAUUSD", price, 20);
  terminal.open({ ...order, sl: order.side === "SELL" ? 2370 : 2300 });
  const send = ({ confirm_token }: { confirm_token: string }) => guard.confirm(confirm_token);
  const remade = order.side === "SELL" ? /^position .*not found/ : "others have added to position";
  await expect(send(rule)).rejects.toThrow(remade);
  for (const preview of [levelOfAi, ruleOfAi]) await expect(byAi(() => send(preview))).rejects.toThrow(remade);
  // The slip has shown its user what the position holds by now.
  if (order.side === "BUY") await send(level);
  else await expect(send(level)).rejects.toThrow(remade);
  // Only the user's plain stop has gone through, and only on the enlarged position; the turned one
  // keeps the 2370 that its order brought.
  expect([...terminal.account.positions.values()]).toMatchObject([{ sl: order.side === "BUY" ? 2310 : 2370 }]);
  expect(terminal.expert.autos.size).toBe(0);
});

// Both orders wait at 2365 and are moved to 2352, nearer to the price. Each would give its stop to
// the whole position, whose stop is 2345: 2340 loosens that, 2346 tightens it.
test("an AI brings no order near whose stop would loosen its user's on the whole position, or pass the limit there", async () => {
  const { guard, terminal } = await start({});
  terminal.open({ ...buy, volume: 0.2, sl: 2345 });
  const place = (sl: number) =>
    terminal.place({ symbol: "XAUUSD", type: "BUY_STOP", price: 2365, volume: 0.01, sl }).ticket;
  const [looser, tighter] = [place(2340), place(2346)];
  const move = (ticket: number) =>
    begin(callerNamed("mcp"), async () =>
      guard.confirm((await guard.previewModifyOrder(ticket, { price: 2352 })).confirm_token),
    );
  await expect(move(looser)).rejects.toThrow("the user has set the stop");
  guard.limits.max_risk_per_trade_usd = 200;
  // The loss is that of the whole: 0.2 at 2350.2 and 0.01 at 2352 are 0.21 at about 2350.29, which
  // loses 216 down to 2340. The tighter stop would lose about 90 and passes.
  await expect(move(looser)).rejects.toThrow("loss at the new stop would be 216 USD; the limit is 200 USD");
  await move(tighter);
  expect(terminal.sent).toBe(1);
});
