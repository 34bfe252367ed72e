/*
 * Checks when the core holds back a trade because something like it was prepared, sent, set or
 * closed in the meantime. Each test starts its own core and terminal, changes the account through
 * tools or directly at the terminal, and reads the result from the terminal's positions and
 * orders. An AI's call runs inside begin() with its caller, while a bare core.call counts as the
 * user's own. The usual path is a preview, then an event, then a confirmation that is refused with
 * the news, then the same call again, which goes. The order of the awaits is therefore part of
 * what is checked.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { toUser } from "../../../shared/refusals/refusals.ts";
import { startCore } from "../../../test/core-runtime.ts";
import { begin, type Caller, callerNamed, going, OWNER, type Press, type Thread } from "../../call/call.ts";
import { noteUnsent } from "../../risk/found-again.ts";
import { steadyNow } from "../../steady-clock.ts";

const CHAT = { kind: "ai", client: "chat" } as const;
/**
 * toThrow with a string looks for it as a part of the message, so the rest of the refusal can
 * change freely.
 */
const REPEATED = "only the newest preview of it can be sent";

test("an AI that previews the same order twice sends it once; one more is previewed after the first was sent", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  // The name serves as the session too, so “Model” and “Other” are two separate AIs. The thread is
  // a new object for each call, so nothing can carry over from one call to the next through it.
  const call = (tool: string, input: Record<string, unknown>, name = "Model") =>
    begin({ kind: "ai", client: "mcp", session: name, name }, () => core.call(tool, input), { thread: {} });
  const { positions, orders } = terminal.account;
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  // Adds up open positions and waiting orders alike, because a market order ends up among the
  // former and a grid's limit orders among the latter. One total then serves all three tools
  // below.
  const lots = () => [...positions.values(), ...orders.values()].reduce((sum, { volume }) => sum + volume, 0);
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  // Three orders of 0.01 each, hence the change of 0.03 in the table below.
  const grid = { ...buy, kind: "limit", orders: 3, step: 2 };

  for (const [tool, input, change] of [
    ["preview_order", buy, 0.01],
    ["preview_grid", grid, 0.03],
    ["preview_close_position", { ticket, volume: 0.04 }, -0.04],
  ] as const) {
    // Taken anew in each round, so that the change is measured for one tool alone. For the close,
    // the position of 0.1 goes to 0.06 and then to 0.02.
    const before = lots();
    // The awaits inside the array run one after the other, so first really is the older preview.
    // Only the second names a token in instead_of, that of the one it replaces.
    const [first, second] = [await call(tool, input), await call(tool, input)];
    expect([first.instead_of, second.instead_of]).toEqual([undefined, [first.confirm_token]]);
    // The older token has to be tried before the newer one is sent: here the refusal comes from
    // the newer preview that still waits, not from an order that has gone out.
    await expect(call("confirm_trade", { confirm_token: first.confirm_token })).rejects.toThrow(REPEATED);
    await call("confirm_trade", { confirm_token: second.confirm_token });
    // toBeCloseTo allows for less than 0.005 by default. That absorbs rounding in the sum of lots
    // and still tells one order of 0.01 from none or from two.
    expect(lots() - before).toBeCloseTo(change);
    // The same input once more, but now the earlier one has been sent and no longer waits. It
    // counts as a new order and goes at the first confirmation, which doubles the change.
    const { confirm_token } = await call(tool, input);
    await call("confirm_trade", { confirm_token });
    expect(lots() - before).toBeCloseTo(2 * change);
  }

  // Another AI's is another order, and so is one that is told apart.
  const three = [
    await call("preview_order", buy),
    await call("preview_order", { ...buy, comment: "second" }),
    await call("preview_order", buy, "Other"),
  ];
  const before = lots();
  // A token is confirmed by the AI that prepared it: index 2 belongs to “Other”, the first two to
  // “Model”.
  const confirm = (i: number) =>
    call("confirm_trade", { confirm_token: three[i].confirm_token }, i === 2 ? "Other" : "Model");
  // The second may have been meant instead of the first: that goes once it is asked for again.
  await expect(confirm(0)).rejects.toThrow(`prepared BUY MARKET 0.01 XAUUSD (confirm_token ${three[1].confirm_token})`);
  // The refusal has named the second preview, so asking again for the first shows that both are
  // meant. The second then goes without being held.
  await confirm(0);
  await confirm(1);
  // For “Other” it is the order that “Model” sent that matters here, not one that waits, so the
  // message differs from the one for the first token.
  await expect(confirm(2)).rejects.toThrow("“Model” has sent BUY MARKET 0.01 XAUUSD");
  await confirm(2);
  // Three orders of 0.01 have gone out, so each refusal above sent nothing and each repeat sent
  // exactly once.
  expect(lots() - before).toBeCloseTo(0.03);
  await core.stop();
});

test("an AI's earlier preview for the same position or order is stopped once, and names what it does", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const { positions, orders } = terminal.account;
  const call = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { ...input }), { thread: {} });
  const confirm = ({ confirm_token }: { confirm_token: string }) => call("confirm_trade", { confirm_token });
  const open = (symbol: string) => terminal.open({ symbol, side: "BUY", volume: 0.1, own: true }).ticket;
  // Two positions of one symbol and one of another: what counts below is the ticket, not the
  // symbol.
  const [gold, more, euro] = [open("XAUUSD"), open("XAUUSD"), open("EURUSD")];
  // Two limit orders are placed but only the ticket of the first, at 0.8, is kept. The other must
  // survive the cancelling below.
  const [ticket] = [0.8, 0.7].map(
    (price) => terminal.place({ symbol: "EURUSD", type: "BUY_LIMIT", volume: 0.1, price, own: true }).ticket,
  );

  // Each row is an earlier preview and a later one that touches the same ticket. It need not be
  // the same tool: closing two positions is corrected by closing one of them, and cancelling
  // everything that waits by cancelling one order.
  for (const [tool, input, then, correction] of [
    ["preview_close_position", { ticket: gold }, "preview_close_position", { ticket: gold, volume: 0.05 }],
    ["preview_modify_position", { ticket: euro, tp: 2 }, "preview_modify_position", { ticket: euro, tp: 3 }],
    ["preview_close_positions", { tickets: [gold, euro] }, "preview_close_position", { ticket: euro }],
    ["preview_bulk_action", { action: "cancel_pending" }, "preview_cancel_order", { ticket }],
  ] as const) {
    const [earlier, newer] = [await call(tool, input), await call(then, correction)];
    // The refusal names both orders and the token of the newer one, so the AI can go on with the
    // right one without another preview.
    await expect(confirm(earlier)).rejects.toThrow(
      `this is ${earlier.order}, and since its preview you have prepared ${newer.order} (confirm_token ${newer.confirm_token})`,
    );
    // The newer one goes at once, with no question about the earlier one that still waits.
    expect(await confirm(newer)).toMatchObject({ executed: true, order: newer.order });
  }
  // What the newer previews leave behind: gold was closed by half only, more was never touched,
  // euro is gone, and one of the two limit orders still waits. Had an earlier preview gone
  // through, gold or the second order would be missing.
  expect([[...positions.keys()], orders.size]).toEqual([[gold, more], 1]);

  // Prepared together, each of them is meant; and asked for again, so is an earlier one.
  const [first, second] = [
    await call("preview_close_position", { ticket: gold }),
    await call("preview_close_position", { ticket: more }),
  ];
  // Prepared after second and for the same ticket, so it stands against second but not against
  // first, which closes another position.
  const part = await call("preview_close_position", { ticket: more, volume: 0.04 });
  // 0.05 is what the first row above left of gold's 0.1, and the close takes all of it.
  expect(await confirm(first)).toMatchObject({ result: { filled_volume: 0.05, left_open: 0 } });
  await expect(confirm(second)).rejects.toThrow("nothing was sent now");
  // 0.04 of the 0.1 lots in more are closed, so 0.06 stay open for second to close afterwards.
  expect(await confirm(part)).toMatchObject({
    result: { filled_volume: 0.04, left_open: 0.06, realized_result: expect.any(Number) },
  });
  // This is asked for a second time, so it goes and closes what is left, although its preview was
  // made for a larger position.
  await confirm(second);
  expect(positions.size).toBe(0);
  await core.stop();
});

test("what an AI has prepared or sent since stops its earlier preview once, and its user's press never", async () => {
  const told: string[] = [];
  // Notes the waiting token together with the last order of the list that the hook gets, so told
  // shows in which order the news came in.
  const core = await startCore({
    hooks: { onAlsoSent: (token, orders) => void told.push(`${token} ${orders.at(-1)?.order}`) },
  });
  const terminal = await core.terminal();
  const by = callerNamed("mcp", "Model");
  const call = (tool: string, input: object) => begin(by, () => core.call(tool, { ...input }), { thread: {} });
  const prepare = async (volume: number, more = {}): Promise<string> =>
    (await call("preview_order", { symbol: "XAUUSD", side: "BUY", volume, ...more })).confirm_token;
  const confirm = (confirm_token: string) => call("confirm_trade", { confirm_token });
  // Puts the price between the stop at 4780 and the targets at 4820 and 4830 that the bracket
  // order below uses.
  terminal.setPrice("XAUUSD", 4800);

  const [whole, elsewhere] = [await prepare(0.2), await prepare(0.03, { symbol: "EURUSD" })];
  const half = await prepare(0.1);
  // Half the volume still counts as a possible correction of the first order: symbol, side and
  // type are the same.
  await expect(confirm(whole)).rejects.toThrow(`you have prepared BUY MARKET 0.1 XAUUSD (confirm_token ${half})`);
  await confirm(half);
  // Both waiting tokens are told of the order, even the one for EURUSD. Being told isn't being
  // stopped: that one is confirmed right below at the first try.
  expect(told).toEqual([`${whole} BUY MARKET 0.1 XAUUSD`, `${elsewhere} BUY MARKET 0.1 XAUUSD`]);
  await confirm(elsewhere);
  // The 0.2 never went out: its only confirmation was refused and nobody asked for it again.
  expect([...terminal.account.positions.values()].map(({ volume }) => volume)).toEqual([0.1, 0.03]);

  const [one, other] = [await prepare(0.05), await prepare(0.06)];
  // Empties the array in place, because the hook keeps writing into this same one.
  told.length = 0;
  const targets = { symbol: "XAUUSD", side: "BUY", volume: 0.05, sl: 4780, tps: [4820, 4830] };
  // The call may be refused at first because of what is already open, and then the same call is
  // made again. The catch runs only on a refusal, so an order that went out isn't sent twice.
  await call("place_bracket_order", targets).catch(() => call("place_bracket_order", targets));
  // The bracket goes out in parts for its two targets. The entry grows with them, from 0.03 to the
  // whole 0.05, instead of each part being listed as an order of its own. Other waiting tokens may
  // be told too, hence the filter.
  expect(told.filter((text) => text.startsWith(one))).toEqual([
    `${one} BUY MARKET 0.03 XAUUSD`,
    `${one} BUY MARKET 0.05 XAUUSD`,
  ]);
  await expect(confirm(other)).rejects.toThrow("you have sent BUY MARKET 0.05 XAUUSD, and");
  // Without begin() this is the user's press. It goes at once, although the same orders stand
  // against this token as against the other one, which was just refused to the AI.
  expect(await core.call("confirm_trade", { confirm_token: one })).toMatchObject({ executed: true });
  await core.stop();
});

test("an AI reads in its preview which earlier order its user isn't asked for any more", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.05 };
  const prepare = (source: string, more: object = {}) =>
    begin(callerNamed(source), () => core.call("preview_order", { ...buy, ...more }), { thread: {} });
  const first = await prepare("mcp");
  expect(first.next).not.toContain("instead of");
  const replaced = `instead of BUY MARKET 0.05 XAUUSD (confirm_token ${first.confirm_token})`;
  // Another volume of the same symbol, side and type is taken as a correction, so next names the
  // order that drops out and its token.
  expect((await prepare("mcp", { volume: 0.03 })).next).toContain(replaced);
  // A difference in side, symbol or type makes it an order of its own, and the earlier one keeps
  // waiting.
  for (const other of [{ side: "SELL" }, { symbol: "EURUSD" }, { type: "limit", price: 3000 }]) {
    expect((await prepare("mcp", other)).next).not.toContain("instead of");
  }
  // In AI Chat both slips wait for their answers.
  await prepare("chat");
  expect((await prepare("chat", { volume: 0.03 })).next).not.toContain("instead of");

  // A change that leaves out some of the one that it corrects.
  terminal.setPrice("XAUUSD", 4800);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 4780, own: true });
  const change = (levels: object) =>
    begin(callerNamed("mcp"), () => core.call("preview_modify_position", { ticket, ...levels }), { thread: {} });
  // Sets both levels, while the next change sets only the target. That one still replaces this
  // one, since it has no level that this one lacks.
  const both = await change({ sl: 0, tp: 4850 });
  const target = await change({ tp: 4850 });
  expect(target.next).toContain(`this change instead of ${both.order} (confirm_token ${both.confirm_token})`);
  // A new stop doesn't correct a change of the target alone. Only the token of target is ruled out
  // here, so it stays open whether the text names the change that had a stop as well.
  expect((await change({ sl: 4790 })).next).not.toContain(target.confirm_token);
  await core.stop();
});

test("an order that another AI or the user has sent since stops an AI's preview once, and stands in its slip", async () => {
  const told = new Map<string, unknown>();
  // The hook gives the whole list each time, so the last value set for a token holds all the
  // orders that it was told of.
  const core = await startCore({ hooks: { onAlsoSent: (token, orders) => void told.set(token, orders) } });
  const terminal = await core.terminal();
  const call = (name: string, tool: string, input: object) =>
    begin(callerNamed("mcp", name), () => core.call(tool, { ...input }), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.05 };
  const { confirm_token } = await call("Bishop", "preview_order", buy);
  // Shows where the news ends: orders that others send for XAUUSD don't reach a preview for
  // EURUSD. The AI's own order did reach one of another symbol in the test above.
  const elsewhere = await call("Bishop", "preview_order", { ...buy, symbol: "EURUSD" });
  await call("Knight", "quick_order", buy);
  // The user's order goes the other way, and yet it counts: it changes what the AI had in mind at
  // its preview just as much.
  await core.call("quick_order", { ...buy, side: "SELL" });
  // toMatchObject wants an array of the same length, so a third entry or a missing one would fail
  // here.
  expect(told.get(confirm_token)).toMatchObject([
    { by: "mcp:Knight", order: "BUY MARKET 0.05 XAUUSD" },
    { by: "user", order: "SELL MARKET 0.05 XAUUSD" },
  ]);
  expect(told.has(elsewhere.confirm_token)).toBe(false);
  // Both orders stand in one refusal. If they were told one by one, the AI would be stopped twice.
  await expect(call("Bishop", "confirm_trade", { confirm_token })).rejects.toThrow(
    "since this preview “Knight” has sent BUY MARKET 0.05 XAUUSD and the user has sent SELL MARKET 0.05 XAUUSD, and",
  );
  // Only the orders of Knight and the user are open, so the refused confirmation sent nothing.
  expect(terminal.account.positions.size).toBe(2);
  expect(await call("Bishop", "confirm_trade", { confirm_token })).toMatchObject({ executed: true });
  await core.stop();
});

test("a press in a slip is held once for an AI's order like it that its user can't have read of yet", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const call = (name: string, tool: string, input: object) =>
    begin({ kind: "ai", client: "mcp", session: name, name }, () => core.call(tool, { ...input }), { thread: {} });
  const sell = { symbol: "XAUUSD", side: "SELL", volume: 0.05 };
  const prepare = async (name: string, more = {}): Promise<string> =>
    (await call(name, "preview_order", { ...sell, ...more })).confirm_token;
  const [asked, other, against] = [
    await prepare("Bishop"),
    await prepare("Knight"),
    await prepare("Rook", { side: "BUY" }),
  ];
  // The user presses, whichever AI has prepared the order, so the call runs outside begin().
  const press = (confirm_token: string) => core.call("confirm_trade", { confirm_token, waits_turn: true });
  // Keeps the next trade under way for 200 ms. The press after 50 ms then comes while Knight's
  // order has no answer yet, which is the moment when the user can't know of it.
  terminal.fault("trade", { delay: 200, times: 1 });
  // Not awaited on purpose, since the press has to overlap with it.
  const sending = call("Knight", "confirm_trade", { confirm_token: other });
  await sleep(50);
  await expect(press(asked)).rejects.toThrow("“Knight” has sent SELL MARKET 0.05 XAUUSD");
  await sending;
  // The slip has told of it by then, but only just.
  await expect(press(asked)).rejects.toThrow("nothing was sent now");
  // Rook's order is a BUY and so isn't like the SELL that has just gone out. It needs no wait.
  expect(await press(against)).toMatchObject({ executed: true });
  // Here time decides and not the number of presses: two were refused in quick succession, and the
  // third goes once the news has stood in the slip for a while.
  await sleep(1000);
  expect(await press(asked)).toMatchObject({ executed: true });
  await core.stop();
});

test("an AI's yes is held once for what its user has opened or placed in MT5 right before", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const call = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Bishop"), () => core.call(tool, { ...input }), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.05 } as const;
  // One pair for a position and one for a waiting order, since these are two different lists at
  // the terminal.
  for (const [more, byHand] of [
    [{}, () => terminal.open(buy)],
    [{ type: "limit", price: 4700 }, () => terminal.place({ ...buy, type: "BUY_LIMIT", price: 4700 })],
  ] as const) {
    const { confirm_token } = await call("preview_order", { ...buy, ...more });
    // Falls between the preview and the yes, and nothing waits for the core to notice it. The
    // confirmation itself has to find out what is new.
    byHand();
    // An order that came in through MT5 doesn't show whether a person or a program has sent it, so
    // the message leaves it open.
    await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(
      "the user or another program in MT5 has sent",
    );
    expect(await call("confirm_trade", { confirm_token })).toMatchObject({ executed: true });
  }
  await core.stop();
});

test("a conditional order that another AI has set since stops an AI's preview once, while it waits, and stands in its slip", async () => {
  const told = new Map<string, unknown>();
  const core = await startCore({ hooks: { onAlsoSent: (token, orders) => void told.set(token, orders) } });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const call = (name: string, tool: string, input: object) =>
    begin(callerNamed("mcp", name), () => core.call(tool, { ...input }), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.05, sl: 4780 };
  const prepare = async (): Promise<string> =>
    (await call("Bishop", "preview_order", { ...buy, type: "stop", price: 4900 })).confirm_token;
  // Aims at the same level of 4900 as the stop order in the preview. If both were sent, the price
  // would open two positions there.
  const set = () => call("Knight", "set_conditional_order", { ...buy, condition: "price_above", level: 4900 });

  const confirm_token = await prepare();
  const { id } = await set();
  const condition = { type: "price_above", level: 4900 };
  // No position exists yet for the conditional order. The entry carries its condition, so that it
  // can't be read as an order that was sent.
  expect(told.get(confirm_token)).toMatchObject([{ by: "mcp:Knight", order: "BUY MARKET 0.05 XAUUSD", condition }]);
  await expect(call("Bishop", "confirm_trade", { confirm_token })).rejects.toThrow(
    `since this preview “Knight” has set the conditional order BUY MARKET 0.05 XAUUSD on price_above 4900 (id ${id}), and`,
  );
  expect(await call("Bishop", "confirm_trade", { confirm_token })).toMatchObject({ executed: true });

  await call("Knight", "cancel_automation", { id });
  const next = await prepare();
  // A first attempt may be refused because of what is already there, so set is called once more in
  // that case. The order is then cancelled before anyone confirms.
  await call("Knight", "cancel_automation", { id: (await set().catch(set)).id });
  const confirm = () => call("Bishop", "confirm_trade", { confirm_token: next });
  // A conditional order that is gone again still stops the yes once, now with the news that it was
  // cancelled. The AI might have counted on it or might have been told of it before.
  await expect(confirm()).rejects.toThrow("nothing was sent yet: “Knight” has cancelled BUY MARKET 0.05 XAUUSD");
  expect(await confirm()).toMatchObject({ executed: true });
  await core.stop();
});

test("who closes a part of a position reads in the preview which part was just closed, also by the same AI or in MT5", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.08, own: true });
  const call = (name: string, tool: string, input: object) =>
    begin(callerNamed("mcp", name), () => core.call(tool, { ...input }), { thread: {} });
  // Gives the facts of just this one reason, or undefined when the preview doesn't have it.
  // Without a volume the preview is for the whole position.
  const told = async (name: string, volume?: number) => {
    const { why = [] } = await call(name, "preview_close_position", { ticket, volume });
    return why.find(({ code }: { code: string }) => code === "part_just_closed")?.facts;
  };
  const { confirm_token, why } = await call("Bishop", "preview_close_position", { ticket, volume: 0.04 });
  // Nothing was closed before, so the first partial close comes without a reason.
  expect(why).toBeUndefined();
  await call("Bishop", "confirm_trade", { confirm_token });
  // 0.08 less 0.04 leaves 0.04. These facts are the same for the AI that closed the part and for
  // another one.
  const closed = { ticket, closed: [{ by: "mcp:Bishop", volume: 0.04 }], left: 0.04 };
  expect(await told("Knight", 0.02)).toEqual(closed);
  // Who closes the whole position can't close the same part twice by mistake, so an AI's earlier
  // part isn't mentioned.
  expect(await told("Knight")).toBeUndefined();
  expect(await told("Bishop", 0.04)).toEqual(closed);
  // By hand in MT5: its user knows, and no AI does.
  terminal.close(ticket, 0.02);
  const byHand = { ticket, closed: [...closed.closed, { by: "mt5", volume: 0.02 }], left: 0.02 };
  // The core learns of a close by hand only after a moment, so the preview is repeated until it
  // shows. Of the 0.04 that were left, 0.02 remain.
  await expect.poll(() => told("Knight", 0.02)).toEqual(byHand);
  // The user made that close, so the user's own preview doesn't mention it.
  const { why: own = [] } = await core.call("preview_close_position", { ticket, volume: 0.01 });
  expect(JSON.stringify(own)).not.toContain("mt5");
  await core.stop();
});

test("an AI that closes all of a position reads that its user has just closed a part of it and kept the rest", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const hold = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.08, own: true }).ticket;
  const [one, other] = [hold(), hold()];
  const call = (tool: string, input: object, name = "Knight") =>
    begin({ kind: "ai", client: "mcp", session: name, name }, () => core.call(tool, { ...input }), { thread: {} });
  const ways = Object.entries({
    preview_close_position: { ticket: one },
    preview_close_positions: { tickets: [one, other] },
  });
  const before: [string, string][] = [];
  // Each preview is made under a caller named after its tool. The two are thus separate AIs, and
  // neither is taken as a correction of the other. The name is kept because the confirmation below
  // must come from the same caller.
  for (const [tool, input] of ways) before.push([tool, (await call(tool, input, tool)).confirm_token]);
  // The user's own preview, made while the position still held 0.08. It is confirmed at the end,
  // after the position has shrunk.
  const own = await core.call("preview_close_position", { ticket: one });
  // Who has just read what it holds closes it without another look.
  await sleep(1600);
  terminal.close(one, 0.04);
  const part = await core.call("preview_close_position", { ticket: one, volume: 0.01 });
  await core.call("confirm_trade", { confirm_token: part.confirm_token });
  // 0.04 closed by hand and 0.01 by the user through the core leave 0.03 of 0.08. The close in MT5
  // comes last in the list although it happened first, so the list isn't in order of time.
  const closed = [
    { by: "user", volume: 0.01 },
    { by: "mt5", volume: 0.04 },
  ];
  // Both ways of closing are asked about the same ticket. The second also takes in a position that
  // nobody has touched, and that one gets no entry.
  for (const [tool, input] of ways) {
    const told = { code: "part_just_closed", facts: { ticket: one, closed, left: 0.03 } };
    await expect.poll(async () => (await call(tool, input)).why).toEqual([told]);
  }
  for (const [name, confirm_token] of before) {
    await expect(call("confirm_trade", { confirm_token }, name)).rejects.toThrow(
      "held 0.08 lots at the preview and holds 0.03",
    );
  }
  // The close for both tickets was refused as a whole: the untouched position is still open too.
  expect(terminal.account.positions.size).toBe(2);
  // The user knows of the smaller position, so the old token closes what is left of it without a
  // question.
  expect(await core.call("confirm_trade", { confirm_token: own.confirm_token })).toMatchObject({ executed: true });
  const { confirm_token } = await call("preview_close_position", { ticket: other });
  expect(await call("confirm_trade", { confirm_token })).toMatchObject({ executed: true });
  await core.stop();
});

test("the user's new order names those like it that an AI has just sent by itself", async () => {
  const core = await startCore();
  // The terminal comes back quickly after the lost connection further down.
  const terminal = await core.terminal({ reconnectEvery: 100 });
  terminal.setPrice("XAUUSD", 4800);
  const byAi = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Knight"), () => core.call(tool, { ...input }), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const { confirm_token } = await byAi("preview_order", buy);
  // The AI has prepared this one but the user confirms it. It isn't an order that the AI sent by
  // itself, so the next preview doesn't name it.
  await core.call("confirm_trade", { confirm_token });
  expect(await core.call("preview_order", buy)).not.toHaveProperty("also_sent");

  const sell = { ...buy, side: "SELL" };
  const targets = { ...sell, volume: 0.05, sl: 4820, tps: [4790, 4780] };
  await byAi("place_bracket_order", targets).catch(() => byAi("place_bracket_order", targets));
  // Both parts of the bracket show as one order of 0.05. The AI that sent it doesn't get the field
  // in its own preview, and neither does the user for the opposite side.
  expect((await core.call("preview_order", sell)).also_sent).toMatchObject([
    { by: "mcp:Knight", order: "SELL MARKET 0.05 XAUUSD" },
  ]);
  expect(await byAi("preview_order", sell)).not.toHaveProperty("also_sent");
  expect(await core.call("preview_order", buy)).not.toHaveProperty("also_sent");
  expect(await core.call("quick_order", sell)).toMatchObject({ executed: true });

  // One whose answer was lost counts until it is known that it never came.
  const [{ guard }] = core.rt.accounts.values();
  const { confirm_token: lost } = await byAi("preview_order", buy);
  // Loses one trade request before it arrives, and only one whose dry is "0". Any other trade
  // request passes and leaves the fault for the real one.
  terminal.fault("trade", { drop: "before", times: 1, match: ({ dry }) => dry === "0" });
  await expect(byAi("confirm_trade", { confirm_token: lost })).rejects.toThrow("MAY have been executed");
  // While the terminal is away the preview fails. The catch turns that into an empty answer
  // without the field, so polling goes on until the connection is back.
  const back = expect.poll(() => core.call("preview_order", buy).catch(() => ({})), { timeout: 10_000 });
  await back.toHaveProperty("also_sent");
  // Reports that the order with this token never arrived. Up to now it had to count, because
  // nobody could tell whether it was open.
  noteUnsent(guard, {
    token: lost,
    symbol: "XAUUSD",
    request: { ...buy, side: "BUY", action: "open", type: "market", comment: "", deviation: 0 },
  });
  expect(await core.call("preview_order", buy)).not.toHaveProperty("also_sent");
  await core.stop();
});

test("what others open or place in MT5 meanwhile is told once to whoever is about to send a new order", async () => {
  const told = new Map<string, unknown>();
  const core = await startCore({
    hooks: { onAlsoSent: (token, orders) => void told.set(token, orders), waitingOrdersMs: 20 },
  });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const byAi = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { ...input }), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.03 };
  const byHand = { type: "BUY_LIMIT", symbol: "XAUUSD", volume: 0.02 } as const;
  // This order and the user's own one wait before the two previews are made, so neither is news to
  // them. That matters when they fill further down.
  terminal.place({ ...byHand, price: 4790 });
  const own = await core.call("preview_order", { ...buy, type: "limit", price: 4790 });
  await core.call("confirm_trade", { confirm_token: own.confirm_token });
  const [hers, ofAi] = [await core.call("preview_order", buy), await byAi("preview_order", buy)];

  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.03 });
  const first = { by: "mt5", order: "BUY MARKET 0.03 XAUUSD" };
  for (const { confirm_token } of [hers, ofAi]) {
    await expect.poll(() => told.get(confirm_token)).toMatchObject([first]);
  }
  // Those that waited before fill.
  terminal.setPrice("XAUUSD", 4780);
  await expect.poll(() => terminal.account.orders.size).toBe(0);
  terminal.place({ ...byHand, price: 4750 });
  const second = { by: "mt5", order: "BUY LIMIT 0.02 XAUUSD", price: 4750 };
  await expect.poll(() => told.get(hers.confirm_token)).toMatchObject([first, second]);
  // The user's slip shows the news while it waits. The AI learns of it here, at its own
  // confirmation.
  await expect(byAi("confirm_trade", { confirm_token: ofAi.confirm_token })).rejects.toThrow(
    "the user or another program in MT5 has sent BUY MARKET 0.03 XAUUSD",
  );
  await core.call("quick_order", buy);
  // The user's own quick order joins the list of the user's own slip as well, after the two from
  // MT5.
  await expect.poll(() => told.get(hers.confirm_token)).toMatchObject([first, second, { by: "user" }]);
  await core.stop();
});

test.each([
  ["quick_order", {}],
  ["place_bracket_order", { sl: 4780, tps: [4820, 4830] }],
])("%s that adds to what was just sent, or goes against it, is sent once its AI asks again", async (tool, levels) => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  // With the levels merged in, one body serves both tools. For quick_order they are empty.
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.02, ...levels };
  const send = (more: object = {}) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { ...buy, ...more }), { thread: {} });
  await send();
  const adds = "the user already has BUY 0.02 XAUUSD";
  // Two calls made together are both refused. Neither has seen the other's refusal, so the second
  // isn't a repeat that could mean yes.
  const both = await Promise.allSettled([send(), send()]);
  for (const one of both) expect(one).toMatchObject({ reason: { message: expect.stringContaining(adds) } });
  // Of more lots it isn't the order that was refused.
  await expect(send({ volume: 0.04 })).rejects.toThrow(adds);
  // The same 0.02 as in the refused calls, so this counts as asking again. The larger order in
  // between hasn't used up the notice.
  await send();
  // Now 0.04 are open, and the notice about 0.02 doesn't cover that. Each order that goes out
  // calls for a new question.
  await expect(send()).rejects.toThrow("the user already has BUY 0.04 XAUUSD");
  // For a SELL the stop has to be above the price of 4800 and the targets below it. Without sl in
  // levels the spread adds nothing.
  const sell = { side: "SELL", ...("sl" in levels && { sl: 4820, tps: [4780, 4770] }) };
  await expect(send(sell)).rejects.toThrow("BUY 0.04 XAUUSD is open, and this order doesn't reduce it");
  expect(await send(sell)).toMatchObject({ executed: true });
  // The user's own call isn't stopped, whatever is open.
  expect(await core.call(tool, buy)).toMatchObject({ executed: true });
  await core.stop();
});

test("an AI that was told at one call is told at another as well, and sends by the one that it repeats", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
  const send = (tool: string, levels: object = {}) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { ...buy, ...levels }), { thread: {} });
  const targets = { sl: 4780, tps: [4820, 4830] };
  await send("quick_order");
  await expect(send("quick_order")).rejects.toThrow("nothing was sent yet");
  // The first refusal was about quick_order, so a bracket of the same size doesn't pass as its
  // repeat and is held as well.
  await expect(send("place_bracket_order", targets)).rejects.toThrow("nothing was sent yet");
  expect(await send("place_bracket_order", targets)).toMatchObject({ executed: true });
  // This repeats the call from before, but the bracket has gone out since. 0.04 are open instead
  // of the 0.02 that the AI was told of, so it is asked again.
  await expect(send("quick_order")).rejects.toThrow("the user already has BUY 0.04 XAUUSD");
  await core.stop();
});

test("an AI's order without a preview is asked about with what is there at its turn, and after a lost answer", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const { positions } = terminal.account;
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
  const send = (name: string) =>
    begin(callerNamed("mcp", name), () => core.call("quick_order", { ...buy }), { thread: {} });
  const sent = ({ dry }: { dry?: string }) => dry === "0";

  // Holds the user's order for 300 ms. The three calls of the AIs are made while nothing is open
  // yet and get their turn when it is.
  terminal.fault("trade", { delay: 300, times: 1, match: sent });
  // Asked for before the click, so that the request can't slip by unseen. Once it resolves, the
  // user's order is known to be on its way.
  const left = terminal.next("trade");
  const click = core.call("quick_order", buy);
  await left;
  // Knight calls twice. The second is no repeat after a refusal, since both calls were made before
  // either had an answer.
  const behind = ["Knight", "Knight", "Rook"].map(send);
  for (const one of await Promise.allSettled(behind)) {
    expect(one).toMatchObject({ reason: { message: expect.stringContaining("already has BUY 0.02 XAUUSD") } });
  }
  await click;
  expect(positions.size).toBe(1);

  // Empties the terminal directly, so the refusals that follow can only be due to the order
  // without an answer.
  positions.clear();
  // The core takes this refusal as an open outcome and not as a clear no, so the error says that
  // the order may have gone out.
  terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: sent });
  await expect(send("Knight")).rejects.toThrow("MAY have been executed");
  // The open outcome of Knight's order stops another AI too. It could otherwise send a second one
  // beside an order that may still turn up.
  await expect(send("Rook")).rejects.toThrow("an earlier BUY order of XAUUSD had no answer yet");
  expect(positions.size).toBe(0);
  expect(await send("Rook")).toMatchObject({ executed: true });
  await core.stop();
});

test("what one AI was told, another of the same name wasn't: it is told as well before it sends", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  // One name and two sessions: what an AI has been told must hang on the session, since the name
  // can't tell these two apart.
  const send = (session: string) =>
    begin({ kind: "ai", client: "mcp", session, name: "Model" }, () =>
      core.call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 }),
    );
  const told = "the user already has BUY 0.01 XAUUSD";
  await send("a");
  await expect(send("b")).rejects.toThrow(told);
  // A repeats its call by mistake.
  await expect(send("a")).rejects.toThrow(told);
  // Neither refusal has sent anything, not even the one for the AI whose own order is open.
  expect(terminal.account.positions.size).toBe(1);
  // a was refused in between, but that doesn't touch the notice that b has had. Its repeat goes.
  expect(await send("b")).toMatchObject({ executed: true });
  await core.stop();
});

/** What the window's buttons do: Beast sends at once, and one click confirms what it has just prepared. */
test.each([
  ["Beast", ["quick_order"]],
  ["one click", ["preview_order", "confirm_trade"]],
])(
  "an AI that presses %s once more is told first what is there, however often one reply asks for it",
  async (_, tools) => {
    const core = await startCore();
    const terminal = await core.terminal();
    const positions = () => terminal.account.positions.size;
    // Shared by all clicks of AI Chat here, unlike in the other tests. The time of the last reply
    // that was read is kept in it, and the clicks are compared with that.
    const thread: Thread = { talk: 1 };
    // The default press is made anew for each click, with the current time. Passing undefined
    // takes the default as well, while a press that is given keeps its old time. A list in
    // agreedBeside marks the click as one that its user was asked about.
    const click = (
      agreedBeside?: number[],
      press: Press | undefined = { thread, at: steadyNow() },
      by: Caller = CHAT,
    ) =>
      begin(by.kind === "ai" ? { ...by, click: { granted: "order", asked: agreedBeside !== undefined } } : by, () =>
        going({ press, agreedBeside }, async () => {
          const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
          let answer = await core.call(tools[0], order);
          // Each further tool gets the token from the answer before it. With quick_order alone the
          // loop doesn't run, as the first call has already sent the order.
          for (const tool of tools.slice(1)) answer = await core.call(tool, { confirm_token: answer.confirm_token });
          return answer;
        }),
      );
    // The pauses on both sides put the time of reading clearly after the click before it and
    // before the next one. Without them two readings of the clock could be equal.
    const reply = async () => {
      await sleep(2);
      thread.read = steadyNow();
      await sleep(2);
    };
    const told = "the user already has BUY 0.01 XAUUSD";

    await reply();
    await click();
    // Two refusals in the same reply. Asking again isn't enough here, because the AI hasn't read
    // the first answer before it clicks once more.
    for (const _ of [1, 2]) await expect(click()).rejects.toThrow(told);
    expect(positions()).toBe(1);
    await reply();
    await click();
    expect(positions()).toBe(2);
    // Other clients ask for several things at once, and their presses wait in the window.
    const client = { kind: "ai", client: "mcp", name: "Model" } as const;
    // Made once and used for all clicks of this client, so its time lies before the refusals that
    // follow. Such a press can't be an answer to them, however late it is carried out.
    const press = { thread: {}, at: steadyNow() };
    for (const _ of [1, 2]) {
      await sleep(2);
      await expect(click(undefined, press, client)).rejects.toThrow("the user already has BUY 0.02 XAUUSD");
    }
    // Its user has allowed this very click, and has read of all that is there; or has made it.
    const beside = [...terminal.account.positions.keys()];
    // Leaves out one of the two positions. The user's yes covers only what was read, so the click
    // is held for the one that is missing.
    await expect(click(beside.slice(1), press, client)).rejects.toThrow("the user already has BUY 0.02 XAUUSD");
    await click(beside, press, client);
    for (const _ of [1, 2]) await click(undefined, undefined, OWNER);
    // Two from AI Chat, one that the user agreed to beside the full list, and two clicks by the
    // user, which weren't held.
    expect(positions()).toBe(5);
    await core.stop();
  },
);

test("conditional orders and those that wait at the broker are told of each other", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const call = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { ...input }), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 4780 };
  const { id } = await call("set_conditional_order", { ...buy, condition: "price_above", level: 4810 });
  const beside = `BUY MARKET 0.02 XAUUSD on price_above 4810 (id ${id})`;
  // A preview sends nothing, so the conditional order is only a warning in it. The bracket below
  // would go out at once and is refused for the same reason.
  expect(await call("preview_order", { ...buy, type: "stop", price: 4810 })).toMatchObject({
    warnings: expect.arrayContaining([expect.stringContaining(beside)]),
  });
  const bracket = { ...buy, type: "stop", price: 4810, tps: [4820] };
  await expect(call("place_bracket_order", bracket)).rejects.toThrow(beside);
  expect(await call("place_bracket_order", bracket)).toMatchObject({ executed: true });

  // From here on only the bracket's stop order at 4810 is left to be told of.
  await call("cancel_automation", { id });
  // One away from the waiting order's 4810, which is still close enough to be taken as the same
  // entry.
  const like = { ...buy, condition: "price_above", level: 4811 };
  const waits = "BUY_STOP 0.02 XAUUSD waiting at 4810";
  await expect(call("set_conditional_order", like)).rejects.toThrow(waits);
  const { warnings, ...set } = await call("set_conditional_order", like);
  expect(warnings).toEqual([expect.stringContaining(waits)]);
  await call("cancel_automation", { id: set.id });
  // Its user was asked, and has read of what was there by then.
  const agreed = (agreedBeside: number[]) =>
    begin(callerNamed("mcp", "Other"), () => going({ agreedBeside }, () => core.call("set_conditional_order", like)));
  // An empty list means that the user agreed without reading of a waiting order, so the call is
  // held.
  await expect(agreed([])).rejects.toThrow(waits);
  expect(await agreed([...terminal.account.orders.keys()])).toMatchObject({ status: "pending" });
  await core.stop();
});

test("the answer to an AI's order that went out without a preview tells beside what it stands", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const call = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { symbol: "XAUUSD", side: "BUY", ...input }));
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.09, price: 4790 });
  const signal = { type: "limit", price: 4790, volume: 0.09, sl: 4780, tps: [4810] };
  // The lots are those that stood there before the order, without its own.
  const added = (lots: number) => expect.stringContaining(`ADDED to what the user already had: BUY_LIMIT ${lots}`);
  await expect(call("place_bracket_order", signal)).rejects.toThrow("make the same call again");
  expect(await call("place_bracket_order", signal)).toMatchObject({ executed: true, warning: added(0.09) });
  const quick = { volume: 0.01 };
  await expect(call("quick_order", quick)).rejects.toThrow("make the same call again");
  // The order by hand and the bracket at the same price add up to 0.18. For this tool the warning
  // is inside result, for the bracket it is at the top of the answer.
  expect(await call("quick_order", quick)).toMatchObject({ executed: true, result: { warning: added(0.18) } });
  await core.stop();
});

test("the user's new order tells of one like it that waits at its price, at the broker or for a condition", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4850);
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.05, sl: 4825, tp: 4860 };
  // Puts the reasons into words through toUser, so the check covers the text that the user gets
  // and not only the codes.
  const told = async (order: object) => {
    const { why = [] } = await core.call("preview_order", { ...buy, type: "limit", ...order });
    return why.map(toUser).join(" ");
  };
  await core.call("set_conditional_order", { ...buy, condition: "price_below", level: 4840 });
  // The limit at 4842 and the condition at 4840 are near enough to count as one entry twice.
  expect(await told({ price: 4842 })).toContain("Sudah ada order bersyarat yang menunggu: BUY 0,05 XAUUSD");
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.05, price: 4842 });
  expect(await told({ price: 4842 })).toContain("Anda sudah punya BUY LIMIT 0,05 lot XAUUSD di 4842");
  // 4830 is 10 away from the condition and 12 from the waiting order, too far for either. A SELL
  // isn't like them on any level.
  for (const other of [{ price: 4830 }, { side: "SELL", price: 4855, sl: 4870, tp: 4830 }]) {
    expect(await told(other)).not.toMatch(/Sudah ada order bersyarat|Anda sudah punya/);
  }
  await core.stop();
});

test("an AI's order tells that it adds to those like it that are still there: in AI Chat to all, elsewhere to new ones, whoever has opened them", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const byAi = (tool: string, input: Record<string, unknown>) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, input), { thread: {} });
  const byChat = (tool: string, input: Record<string, unknown>) =>
    begin({ kind: "ai", client: "chat" }, () => core.call(tool, input), { thread: {} });
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 4700 };
  // Gives the orders listed under one reason, or undefined if the preview doesn't have that
  // reason. By default it looks for the one about recent orders, as an AI outside AI Chat.
  const told = async (call = byAi, order: object = buy, reason = "adds_to_recent") => {
    const { why = [] } = await call("preview_order", { ...order });
    return why.find(({ code }: { code: string }) => code === reason)?.facts.orders;
  };
  const send = async (order: object) => {
    const { confirm_token } = await core.call("preview_order", { ...order });
    return (await core.call("confirm_trade", { confirm_token })).result.order as number;
  };
  terminal.setPrice("XAUUSD", 4800);
  // Read from the terminal's own clock in seconds, so the position is an hour old by the same time
  // that new ones get.
  const anHourAgo = terminal.market.clock.server() - 3600;
  const old = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, time: anHourAgo });
  expect(await told()).toBeUndefined();
  // Whoever talks to AI Chat may mean one of any age.
  const one = { type: "BUY", volume: 0.1, tickets: [old.ticket], prices: [] };
  expect(await told(byChat, buy, "adds_to_held")).toEqual([one]);

  // Sent by the user through the core, while the position after it is opened at the terminal. Both
  // count for the AI, whoever has opened them.
  const waiting = await send({ ...buy, type: "limit", price: 4750 });
  const { ticket: held } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.02 });
  const open = { type: "BUY", volume: 0.02, tickets: [held], prices: [] };
  await expect(byAi("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.02 })).rejects.toThrow(
    `the user already has BUY 0.02 XAUUSD (#${held})`,
  );
  const recent = [open, { type: "BUY_LIMIT", volume: 0.02, tickets: [waiting], prices: [4750] }];
  expect(await told()).toEqual(recent);
  // An older one beside it makes it no less new.
  expect(await told(byChat)).toEqual(recent);
  expect(await told(core.call)).toBeUndefined();
  expect(await told(byAi, { ...buy, side: "SELL", sl: 4950 })).toBeUndefined();

  terminal.close(held);
  expect(await told()).toMatchObject([{ tickets: [waiting] }]);
  // Makes the order old by changing its time at the terminal, without waiting. Now nothing recent
  // is left.
  terminal.account.orders.get(waiting)!.time_setup = anHourAgo;
  expect(await told()).toBeUndefined();
  // What still waits at this order's price may be the same one, however old it is.
  const twin = { ...buy, type: "limit", price: 4751 };
  // 4751 is close to 4750 and is told in spite of the age, while 4760 is another entry.
  expect(await told(byAi, twin, "adds_to_held")).toMatchObject([{ tickets: [waiting], prices: [4750] }]);
  expect(await told(byAi, { ...twin, price: 4760 }, "adds_to_held")).toBeUndefined();
  const unread = { ...twin, tps: [4900] };
  await expect(byAi("place_bracket_order", unread)).rejects.toThrow(`BUY_LIMIT 0.02 XAUUSD waiting at 4750`);
  expect(await byAi("place_bracket_order", unread)).toMatchObject({ executed: true });
  await core.stop();
});

test("an AI's order against a position is stopped once when that has closed since, unless the AI closed it", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const call = (tool: string, input: object) =>
    begin(callerNamed("mcp", "Model"), () => core.call(tool, { ...input }), { thread: {} });
  const sell = { symbol: "XAUUSD", side: "SELL", volume: 0.05 };
  const open = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.5 }).ticket;
  // A market order, a stop order and a grid, each of them a SELL against the BUY of 0.5 that is
  // opened anew in each round.
  for (const [tool, input] of [
    ["preview_order", sell],
    ["preview_order", { ...sell, type: "stop", price: 4700 }],
    ["preview_grid", { ...sell, kind: "limit", orders: 2, step: 5 }],
  ] as const) {
    const ticket = open();
    const { confirm_token } = await call(tool, input);
    // Closed at the terminal and so not by the AI, after a preview that was made against an open
    // position.
    terminal.close(ticket);
    await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(
      "BUY 0.5 XAUUSD, which this order goes against, has closed since the preview",
    );
    expect(await call("confirm_trade", { confirm_token })).toMatchObject({ executed: true });
  }

  const ticket = open();
  // Two sells that were prepared against the same position. One is confirmed by the AI and the
  // other by the user.
  const [turned, pressed] = [await call("preview_order", sell), await call("preview_order", { ...sell, volume: 0.04 })];
  const { confirm_token } = await call("preview_close_position", { ticket });
  await call("confirm_trade", { confirm_token });
  // The user's press isn't held, although the position that the order went against is gone.
  expect(await core.call("confirm_trade", { confirm_token: pressed.confirm_token })).toMatchObject({ executed: true });
  const again = () => call("confirm_trade", { confirm_token: turned.confirm_token });
  // Held for the sell that has gone out, not for the closed position: the AI closed that itself.
  // An order that it prepared counts as sent by it even if the user pressed.
  await expect(again()).rejects.toThrow("since this preview you have sent SELL MARKET 0.04 XAUUSD");
  expect(await again()).toMatchObject({ executed: true });

  // So it is with a part, unless others close the rest.
  const held = open();
  // The position goes from 0.5 to 0.4, and the order passes because the AI itself closed that
  // part. In the second round it goes to 0.3, then the rest is closed by hand, and this stops the
  // order.
  for (const isClosed of [false, true]) {
    const against = await call("preview_order", sell);
    const part = await call("preview_close_position", { ticket: held, volume: 0.1 });
    await call("confirm_trade", { confirm_token: part.confirm_token });
    if (isClosed) terminal.close(held);
    const sent = call("confirm_trade", { confirm_token: against.confirm_token });
    if (isClosed) await expect(sent).rejects.toThrow("which this order goes against, has closed since the preview");
    else expect(await sent).toMatchObject({ executed: true });
  }
  await core.stop();
});

test("a position that its user and an AI have closed together isn't told as closed by that AI", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const as = <T>(name: string, work: () => T) => begin(callerNamed("mcp", name), work);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.05 } as const;
  const tickets: number[] = [];
  // The first position is closed by Cal alone. Of the second, 0.02 are closed by hand before Cal
  // closes the remaining 0.03.
  for (const byHand of [0, 0.02]) {
    const { ticket } = terminal.open({ ...order, own: true });
    tickets.push(ticket);
    if (byHand > 0) terminal.close(ticket, byHand);
    const { confirm_token } = await as("Cal", () => core.call("preview_close_position", { ticket }));
    await as("Cal", () => core.call("confirm_trade", { confirm_token }));
    const { why } = await as("Ben", () => core.call("preview_order", order));
    const { facts } = why.find(({ code }: { code: string }) => code === "reopens_closed");
    // The tickets add up over the rounds. As soon as one of the closes was partly by hand, ais is
    // left out altogether, even though Cal closed the first position alone.
    expect([facts.tickets, facts.ais]).toEqual([tickets, byHand > 0 ? undefined : ["mcp:Cal"]]);
  }
  await core.stop();
});

test("an AI reads that its order opens again what others have just closed, and is stopped once where it can't", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const { positions, orders } = terminal.account;
  terminal.setPrice("XAUUSD", 4800);
  const by = (name: string) => (tool: string, input?: Record<string, unknown>) =>
    begin(callerNamed("mcp", name), () => core.call(tool, input), { thread: {} });
  const [ben, cal] = [by("Ben"), by("Cal")];
  const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.05 };
  const open = () => terminal.open({ ...buy, side: "BUY", sl: 4700, own: true }).ticket;
  // One caller prepares and another may press. Without further arguments both are the user.
  const close = async (ticket: number, ask = core.call, press = ask) => {
    const { confirm_token } = await ask("preview_close_position", { ticket });
    await press("confirm_trade", { confirm_token });
  };
  // A fall to 4690 passes the stop at 4700 and closes the position. The price is then put back, so
  // that the orders that follow start from 4800 again.
  const stopOut = (ticket: number) => {
    terminal.setPrice("XAUUSD", 4690);
    expect(positions.has(ticket)).toBe(false);
    terminal.setPrice("XAUUSD", 4800);
  };

  const grid = { ...buy, kind: "limit", orders: 2, step: 5 };
  // Its own closes are no news to it, and of a stop the events tell.
  for (const [end, isTold, input = buy] of [
    [stopOut, false],
    [(ticket: number) => close(ticket, ben), false],
    [(ticket: number) => close(ticket, ben, core.call), false],
    [(ticket: number) => close(ticket), true],
    [(ticket: number) => close(ticket, cal), true],
    [(ticket: number) => terminal.close(ticket), true],
    [(ticket: number) => terminal.close(ticket), true, grid],
  ] as const) {
    const ticket = open();
    const { confirm_token } = await ben(input === buy ? "preview_order" : "preview_grid", input);
    await end(ticket);
    const confirm = () => ben("confirm_trade", { confirm_token });
    // The preview was made while the position was open, so it couldn't mention the close. Only
    // then is the confirmation stopped, and the same one goes right after.
    if (isTold) await expect(confirm()).rejects.toThrow(`BUY 0.05 XAUUSD (#${ticket}) was closed after the preview`);
    expect(await confirm()).toMatchObject({ executed: true });
    // Ben closes what is left, so that these closes aren't news to him in the next round. Closing
    // one takes it out of the map during the loop, which a Map's iterator allows.
    for (const ticket of positions.keys()) await close(ticket, ben);
    // The window lists them all the time.
    await core.call("get_pending_orders");
    // Removes the grid's orders directly, so that they don't stand beside the orders below.
    orders.clear();
  }

  const told = "was closed a moment ago";
  // One warning comes with each of these previews. Only Ben's BUY has the one about the close
  // besides, not his SELL and not the user's BUY.
  expect((await ben("preview_order", buy)).warnings).toEqual([expect.stringContaining(told), expect.anything()]);
  expect((await ben("preview_order", { ...buy, side: "SELL" })).warnings).toHaveLength(1);
  expect((await core.call("preview_order", buy)).warnings).toHaveLength(1);
  const bracket = { ...buy, sl: 4700, tps: [4900] };
  // The quick order is first refused for an open position, which is then closed. That refusal
  // mustn't pass for the news of a close, so the same call is refused once more below.
  const adding = open();
  await expect(ben("quick_order", buy)).rejects.toThrow("the user already has BUY 0.05");
  terminal.close(adding);
  const conditional = { ...buy, condition: "price_above", level: 4900, sl: 4700 };
  for (const [tool, input] of [
    ["quick_order", buy],
    ["place_bracket_order", bracket],
    ["set_conditional_order", conditional],
  ] as const) {
    // These tools send or set without a preview where the warning could stand, so they are refused
    // once. Having been told at one tool doesn't spare the AI at the next.
    await expect(ben(tool, input)).rejects.toThrow(told);
    await ben(tool, input);
    for (const ticket of positions.keys()) await close(ticket, ben);
  }
  await core.stop();
});
