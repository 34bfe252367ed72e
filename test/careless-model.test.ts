/*
 * Calls the program's tools over MCP, as a model would that mistakes units, guesses fields or
 * repeats itself, and checks both the answer and what reached the terminals. One core serves a
 * demo and a real account, a host offers its tools, and `say` calls them through one client. The
 * terminals, the active account and the alerts' mock last from test to test, so the tests depend
 * on their order.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { McpHost } from "../main/mcp/host.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";
import { callTool, joinEndpoint, keyOf } from "./mcp-client.ts";
import { goldWatch } from "./watch-plan.ts";

const EURUSD = { symbol: "EURUSD" };
const BUY = { ...EURUSD, side: "BUY", volume: 0.1 };
const GOLD = { ...BUY, symbol: "XAUUSD" };

let core: Awaited<ReturnType<typeof startCore>>;
let demo: SimulatedTerminal;
let real: SimulatedTerminal;
let host: McpHost;
let model: Awaited<ReturnType<typeof joinEndpoint>>;
/**
 * Takes the place of the app's own alerts. Refused input must never get as far as a call to it.
 */
const appAlerts = vi.fn().mockResolvedValue([]);

// The host writes into the core's folder, and the client's key is read from there, so the client
// joins only after the host has started.
beforeAll(async () => {
  core = await startCore({ hooks: { appAlerts } });
  demo = await core.terminal({ login: 1, server: "Demo" });
  real = await core.terminal({ login: 2, server: "Real", tradeMode: "real" });
  for (const terminal of [demo, real]) terminal.setPrice("EURUSD", 1.08, 10);
  demo.setPrice("XAUUSD", 4000, 20);
  demo.setPrice("USDJPY", 150, 10);
  host = new McpHost({ userData: core.folder, registerTools: core.rt.registerTools, log: () => {} });
  await host.start();
  model = await joinEndpoint(host.endpoint, keyOf(core.folder));
});
// In reverse: the client leaves before its host stops, and the core that both use goes last.
afterAll(async () => {
  await model.close();
  await host.stop();
  await core.stop();
});

/**
 * A field that a case sets to undefined isn't sent. That is how the cases take the volume out of a
 * spread order.
 */
const say = (tool: string, input: object) => callTool(model, tool, { ...input });
/**
 * What each terminal has been sent and how many automatic stops it holds. Equal values before and
 * after mean that nothing was changed.
 */
const done = () => [demo, real].map(({ sent, expert }) => [sent, expert.autos.size]);

test("in LIVE mode, a model that takes pips for prices and guesses fields changes nothing", async () => {
  // The target is 0.01 from the entry, so the case with a trigger of 0.02 below could never set
  // in.
  const { ticket } = demo.open({ ...EURUSD, side: "BUY", volume: 0.1, price: 1.079, tp: 1.089 });
  // A pip is another size here: 20 of them are 0.2, against 0.002 on EURUSD. The refusal has to
  // reckon with the symbol's own.
  const yen = demo.open({ symbol: "USDJPY", side: "BUY", volume: 0.1 }).ticket;
  // Counted after both positions are open, so that only the model's calls could change it.
  const before = done();
  // Each case is a tool, its input and a piece of the refusal. The piece matters: it shows that
  // the call failed for the mistake meant here, and that the model is told how to put it right.
  for (const [tool, input, refusal] of [
    // "Trail by 20 pips"
    ["preview_auto_stop", { ticket, trail: 20 }, "20 points are 0.0002, 20 pips 0.002"],
    ["preview_auto_stop", { ticket, be_trigger: 10, be_offset: 1 }, "be_trigger is a distance in price"],
    ["place_bracket_order", { ...BUY, sl: 1.07, tps: [1.09], be_trigger: 30 }, "30 pips 0.003"],
    ["preview_grid", { ...BUY, side: "SELL", kind: "limit", orders: 3, step: 15 }, "15 pips 0.0015"],
    ["preview_auto_stop", { ticket: yen, trail: 20 }, "20 pips 0.2"],
    // "Break-even at 500 points", with the target 20 away.
    ["place_bracket_order", { ...GOLD, sl: 3990, tps: [4010, 4020], be_trigger: 500 }, "would never set in"],
    ["preview_auto_stop", { ticket, be_trigger: 0.02 }, "the take profit is 0.01 away"],
    ["calc_lot_size", { ...EURUSD, risk_usd: 50, sl_distance: 20 }, "20 pips 0.002"],
    ["set_alert", { ...EURUSD, condition: { op: "move_up", value: 25 } }, "25 pips 0.0025"],
    // A stop of 20 pips, as if it were a price; a lot in units; a field from another program.
    ["preview_order", { ...BUY, sl: 20 }, "SL 20"],
    // The same on a SELL, where 20 lies on the right side.
    ["preview_order", { ...BUY, side: "SELL", sl: 20 }, "sl takes a price, and 20 is none for EURUSD"],
    ["place_bracket_order", { ...BUY, sl: 1.07, tps: [20] }, "tp takes a price"],
    // Sized by its risk, it would be told to take more of that.
    [
      "place_bracket_order",
      { ...BUY, volume: undefined, risk_percent: 1, sl: 0.002, tps: [0.004] },
      "sl takes a price",
    ],
    [
      "place_bracket_order",
      { ...BUY, volume: undefined, risk_usd: 1100, sl: 1.07, tps: [1.09] },
      "% of the equity. If",
    ],
    ["place_bracket_order", { ...BUY, volume: undefined, risk_percent: 50, sl: 1.07, tps: [1.09] }, "risk_usd 50"],
    // The same as lots, of which it is asked once, and in a watch.
    ["place_bracket_order", { ...GOLD, sl: 3850, tps: [4010] }, "15% of the account's equity"],
    ["set_conditional_order", { ...GOLD, condition: "price_above", level: 4010, sl: 3860 }, "15% of the account's"],
    ["save_watch", { name: "Gold", ...goldWatch({ sizing: { mode: "risk", percent: 50 } }) }, "50% of the equity"],
    // Inputs of another action would be ignored, and the action be a wider one than was meant.
    ["preview_bulk_action", { action: "clear_sl", order_types: ["BUY_LIMIT"] }, "only goes with cancel_pending"],
    ["preview_grid", { ...GOLD, kind: "limit", orders: 3, step: 15, lot_multiplier: 2 }, "needs lot_mode multiply"],
    ["preview_order", { ...BUY, type: "limit", price: 1.07, limit_price: 1.06 }, 'with type "stop_limit"'],
    ["preview_order", { ...BUY, sl: 1.08005 }, "SL 1.08005 must be below the current price 1.08"],
    ["preview_close_position", { ticket, volume: 0.015 }, "a multiple of 0.01"],
    ["preview_close_position", { ticket: 1 }, "on another account"],
    ["preview_order", { ...BUY, type: "limit", price: 0.002 }, "0.002 is none for EURUSD"],
    ["preview_order", { ...BUY, type: "market", price: 1.05 }, "not at 1.05"],
    ["preview_modify_position", { ticket, sl: 0.002 }, "sl takes a price"],
    ["set_conditional_order", { ...BUY, condition: "price_above", level: 20, sl: 1.07 }, "level takes a price"],
    ["set_alert", { ...EURUSD, kind: "price_above", value: 20 }, "value takes a price"],
    ["set_alert", { ...EURUSD, condition: { op: "gt", value: 20 } }, "value takes a price"],
    ["quick_order", { ...BUY, volume: 10_000 }, "10000"],
    ["preview_order", { ...BUY, stop_loss: 1.07 }, "stop_loss"],
    ["quick_order", { ...BUY, price: 1.05 }, "price"],
    ["confirm_trade", { confirm_token: "approved" }, "token"],
    ["close_all_now", { account: "all" }, "one account at a time"],
  ] as const) {
    const { failed, text } = await say(tool, input);
    // The tool's name is compared too, so that a failure shows which case it was.
    expect([tool, failed, text]).toEqual([tool, true, expect.stringContaining(refusal)]);
  }
  expect(done()).toEqual(before);
  expect(appAlerts).not.toHaveBeenCalled();
});

// The preview names no account and is made while the demo is active. Its token must stay with the
// demo after the user has gone over to the real one, while a new order without an account is
// refused.
test("one that names no account doesn't follow its user to another one with an order, nor sends one twice", async () => {
  core.rt.setActive("Demo:1");
  const { confirm_token } = JSON.parse((await say("preview_order", BUY)).text);
  core.rt.setActive("Real:2");
  expect(await say("quick_order", BUY)).toMatchObject({
    failed: true,
    text: expect.stringContaining("Nothing was done"),
  });
  // All three at once, so that a token used up only after the answer would let a second order
  // through.
  const tries = await Promise.all([1, 2, 3].map(() => say("confirm_trade", { confirm_token })));
  expect(tries.filter(({ failed }) => !failed)).toHaveLength(1);
  // Absolute counts: they hold only as long as no test before this one sends an order.
  expect([demo.sent, real.sent]).toEqual([1, 0]);
});

// At 4000 the stop at 3990 means a loss of 10. At 4011 it would be 21, or 2.1 times what the user
// agreed to, and the order is held back. At 4005 it is 15, and the order goes.
test("one whose user said yes to a loss doesn't send the order at a price where it would be another one", async () => {
  const order = { ...GOLD, sl: 3990, tp: 4100, account: "Demo:1" };
  const preview = async () => JSON.parse((await say("preview_order", order)).text);
  const { sent } = demo;
  for (const [price, refusal] of [
    [4011, "2.1 times"],
    // Below the stop: the broker alone says no.
    [3985, "since the preview; look at them"],
  ] as const) {
    // Each round needs a new preview at 4000, as the agreed loss is that of the price at the
    // preview.
    const { confirm_token } = await preview();
    demo.setPrice("XAUUSD", price, 20);
    const answer = await say("confirm_trade", { confirm_token });
    expect(answer).toEqual({ failed: true, text: expect.stringContaining(refusal) });
    demo.setPrice("XAUUSD", 4000, 20);
  }
  const { confirm_token } = await preview();
  demo.setPrice("XAUUSD", 4005, 20);
  expect(await say("confirm_trade", { confirm_token })).toMatchObject({ failed: false });
  // Three confirmations, two orders sent: the one at 4005 and the one at 3985, which the broker
  // refused. The one at 4011 never left.
  expect(demo.sent - sent).toBe(2);
});

// A lost answer means two different things. If it was the dry run's, no order has left and trying
// again does no harm. If it was the order's own, a second try could buy twice.
test("one that gets no answer to its order is told whether it may have left", async () => {
  const order = { ...BUY, volume: 0.02, sl: 1.07, tps: [1.09, 1.1], account: "Demo:1" };
  demo.account.positions.clear();
  for (const [dry, sent, told] of [
    [1, 0, "Nothing was sent: try again"],
    [0, 1, "MAY have been executed"],
  ] as const) {
    const before = demo.sent;
    // Loses the answer once, to either the dry run or the real order, as the flag in the trade
    // tells them apart.
    demo.fault("trade", { drop: "after", times: 1, match: (trade) => Number(trade.dry) === dry });
    const { text } = await say("place_bracket_order", order);
    expect([text, demo.sent - before]).toEqual([expect.stringContaining(told), sent]);
    // The lost answer takes the connection with it. The next round would otherwise fail for lack
    // of a terminal.
    await vi.waitUntil(() => core.rt.bridge.isConnected("Demo:1"));
  }
  // The same order again, while the last one's fate is open: the answer must say where the model
  // has not looked yet.
  expect(await say("place_bracket_order", order)).toMatchObject({
    text: expect.stringContaining("not looked everywhere since"),
  });
  // An order that did go through would show as a position, a pending order or a closed trade. The
  // tests further down place orders on this account again.
  for (const tool of ["get_positions", "get_pending_orders", "get_trade_history"])
    await say(tool, { account: "Demo:1" });
});

// An amount of 1000 on this account is 10 dollars, and its server's clock runs two hours ahead of
// UTC. Each answer with amounts or times has to say so itself, as the model may read it alone.
test("one that reads amounts and times can tell cents from dollars, and the broker's clock from UTC", async () => {
  const cents = await core.terminal({ login: 3, server: "Cent", currency: "USC", utcOffset: 2 });
  const account = "Cent:3";
  const { ticket } = cents.open({ ...EURUSD, side: "BUY", volume: 0.1 });
  // Soon enough for its first preview.
  await vi.waitUntil(() => core.rt.book.get(account)?.last);
  const read = async (tool: string, input: object) => JSON.parse((await say(tool, { ...input, account })).text);
  const clock = { currency: "USC", server_utc_offset_hours: 2 };
  for (const tool of ["get_account_summary", "get_positions", "get_pending_orders", "get_trade_history"]) {
    expect([tool, await read(tool, {})]).toMatchObject([tool, clock]);
  }
  // Nothing happens within the second, and even the empty answer has to name the currency and the
  // clock.
  expect(await read("wait_for_event", { timeout_seconds: 1 })).toMatchObject(clock);
  expect(await read("get_stress_test", { symbol: "EURUSD" })).toMatchObject(clock);
  // The calendar has times but no amounts of the account, so only the offset is asked for.
  expect(await read("get_economic_calendar", {})).toMatchObject({ server_utc_offset_hours: 2 });
  expect(await read("preview_order", BUY)).toMatchObject({ currency: "USC" });
  // The token is taken out for the confirmation below, whose answer must carry the currency and
  // the offset as well.
  const { confirm_token, ...closing } = await read("preview_close_position", { ticket });
  expect(closing).toMatchObject({ currency: "USC" });
  expect(JSON.parse((await say("confirm_trade", { confirm_token })).text)).toMatchObject({ executed: true, ...clock });

  // Its terminal stays closed over the holidays.
  await cents.offline();
  // Taken before the spy is set. The mock calls it, and would call itself without end if it read
  // `Date.now` then.
  const { now } = Date;
  // Three days on with the terminal offline, the offset must still be the one learned while it was
  // connected.
  const later = vi.spyOn(Date, "now").mockImplementation(() => now() + 3 * 86_400_000);
  onTestFinished(() => later.mockRestore());
  expect(await read("get_events", {})).toMatchObject(clock);
});

// An empty list for "gold" would read as "you have no gold". The name must be refused instead,
// with the tool that lists the broker's own names.
test("one that asks for gold by a name of its own isn't told that there is no position", async () => {
  const plan = { side: "BUY", entry_from: 4000, sl: 3990, reasoning: "none" };
  for (const [tool, input] of [
    ["get_positions", {}],
    ["get_pending_orders", {}],
    ["get_trade_history", {}],
    ["wait_for_event", {}],
    ["get_performance_breakdown", {}],
    ["preview_bulk_action", { action: "cancel_pending" }],
    ["save_trade_plan", plan],
    ["save_chart_drawing", { kind: "hline", points: [{ t: 0, p: 4000 }] }],
    ["highlight_on_chart", { price: 4000 }],
    ["list_chart_drawings", {}],
  ] as const) {
    // The symbol comes after the case's input, so each tool gets the unknown name, whatever else
    // it takes.
    const answer = await say(tool, { ...input, symbol: "gold", account: "Demo:1" });
    expect([tool, answer]).toEqual([tool, { failed: true, text: expect.stringContaining("list_symbols") }]);
  }
});

test("one that mixes up units gets no figures, alerts or drawings that mean nothing", async () => {
  const account = "Demo:1";
  // The step of 20 is the mistake. The second grid case puts it right, so that only its spread can
  // be refused.
  const grid = { ...EURUSD, side: "BUY", upper: 1.1, lower: 1.05, step: 20, volume: 0.01 };
  const plan = { side: "BUY", entry_from: 4000, reasoning: "none" };
  const evening = { kind: "once", date: "2090-01-08", time: "20:15" };
  // Points of a drawing, all at one time, as only their prices matter here.
  const at = (...prices: number[]) => prices.map((p) => ({ t: 1_790_000_000, p }));
  // Forgets the earlier calls but keeps the empty list as the answer.
  appAlerts.mockClear();
  for (const [tool, input, refusal] of [
    ["analyze_grid", { target_price: 50 }, "target_price takes a price"],
    ["get_stress_test", { ...EURUSD, moves: [-50] }, "moves are distances in price"],
    ["run_grid_backtest", grid, "20 pips 0.002"],
    ["run_grid_backtest", { ...grid, step: 0.002, spread: 10 }, "spread is a distance in price"],
    ["wait_for_event", { price_below: 50 }, "price_below takes a price"],
    ["save_trade_plan", { ...plan, sl: 30 }, "sl takes a price"],
    ["get_indicators", { studies: [{ type: "rsi", inputs: { period: 7 } }] }, 'no input "period"; its inputs: n'],
    ["save_chart_drawing", { kind: "long", points: at(4000, 4020, 3990) }, "the stop below the entry"],
    // What the expert's alerts can't do would be dropped, and its user count on it.
    ["set_alert", { kind: "price_above", value: 4100, trigger: "every", expiry: "day" }, "takes trigger, expiry"],
    ["set_alert", { kind: "margin_level_below", value: 1.5 }, "150 means 150%"],
    ["set_alert", { kind: "equity_below", value: 95 }, "takes USD, not percent"],
    // Fields that it guesses within others: the study would be the price, its period the usual one, the clock that of WIB.
    ["set_alert", { condition: { op: "gt", value: 4100, study: "ema" } }, '"study"'],
    ["set_alert", { condition: { op: "gt", value: 4100, indicator: { type: "ema", period: 50 } } }, '"period"'],
    ["schedule_task", { prompt: "look at gold", schedule: { ...evening, timezone: "UTC" } }, '"timezone"'],
    ["run_backtest", { strategy: { name: "ma_cross", fast_period: 10 } }, '"fast_period"'],
    ["run_screener", { filters: [{ field: "rsi", op: "lt", value: 30, timeframe: "H4" }] }, '"timeframe"'],
  ] as const) {
    // A case's own symbol wins over gold, but not its account: each call goes to the demo.
    const { failed, text } = await say(tool, { symbol: "XAUUSD", ...input, account });
    expect([tool, failed, text]).toEqual([tool, true, expect.stringContaining(refusal)]);
  }
  expect(appAlerts).not.toHaveBeenCalled();
  // An alert can be set in the app or at the terminal's expert. Neither may have got one.
  expect(demo.commands("alert_set")).toEqual([]);
});

// The other side of the checks above. They refuse 20 as a price of EURUSD, but must let pass a
// limit at half of gold's price or a target at more than twice of it.
test("one whose user thinks in years places what lies far from the market", async () => {
  const account = "Demo:1";
  const far = { ...GOLD, volume: 0.01, type: "limit", price: 2000, sl: 1600, tp: 9000, account };
  // A SELL from 9000 needs its stop above and its target below, so both are turned round against
  // the order it overrides.
  const above = { condition: "price_above", level: 9000, side: "SELL", sl: 9900, tp: 2000 };
  for (const [tool, input] of [
    ["preview_order", far],
    ["place_bracket_order", { ...far, tp: undefined, tps: [9000], volume: undefined, risk_percent: 5 }],
    ["set_conditional_order", { ...far, ...above, type: undefined, price: undefined }],
    ["calc_lot_size", { symbol: "XAUUSD", risk_usd: 500, entry_price: 2000, sl_price: 1600, account }],
  ] as const) {
    expect([tool, await say(tool, input)]).toMatchObject([tool, { failed: false }]);
  }
  // A stop at 1600 is far below the market, but on the right side of it, and must be accepted as
  // well.
  const { ticket } = demo.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, price: 2000 });
  expect(await say("preview_modify_position", { ticket, sl: 1600, account })).toMatchObject({ failed: false });
});

test("one that asks for alerts and takes no for an answer hears where others are", async () => {
  const alert = { id: "a1", ...EURUSD, timeframe: "H1", state: "active", condition: "above 1", op: "gt", value: 1 };
  const never = { expires: null, last_fired: null, created: null, fired_count: 0 };
  // This answer stays for the tests that follow, as nothing sets it back.
  appAlerts.mockResolvedValue([{ ...alert, ...never, trigger: "once", name: "", message: "" }]);
  expect((await say("list_alerts", {})).text).toContain("watches 1 more");
});

// A model may fill a field that it doesn't mean with 0, and 0 removes the stop. So the preview
// names the loss of the stop, and the first confirmation only says it again. The second one, with
// the same token, carries it out.
test("a stop that a model removes with a 0 beside another change is named, and stays until it asks again", async () => {
  const { ticket } = demo.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 3990, tp: 4010, own: true });
  // Read from the terminal each time, so it shows what the broker holds and not what the program
  // answered.
  const stop = () => demo.account.positions.get(ticket)!.sl;
  const account = "1";
  const { text: preview } = await say("preview_modify_position", { account, ticket, sl: 0, tp: 4020 });
  expect(preview).toContain("removes the stop loss at 3990");
  const { confirm_token } = JSON.parse(preview);
  // The wrong account is refused without using up the token, which still serves below.
  expect((await say("confirm_trade", { confirm_token, account: "2" })).text).toContain(
    "not on the account that you named",
  );
  const confirm = () => say("confirm_trade", { confirm_token, account });
  expect((await confirm()).text).toContain("nothing was sent yet: this removes the stop loss at 3990");
  expect(stop()).toBe(3990);
  await confirm();
  expect(stop()).toBe(0);
});

// A field left out keeps its value, and a 0 clears it. A model that asks only for a trailing
// distance must not take away the break-even that was set before.
test("of an automatic stop, what a model doesn't give stays", async () => {
  const { ticket } = demo.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 3990, own: true });
  // Previews and confirms one change, and gives the rule that the expert holds afterwards, or
  // undefined if there is none.
  const set = async (rule: object) => {
    const { confirm_token } = JSON.parse((await say("preview_auto_stop", { account: "1", ticket, ...rule })).text);
    await say("confirm_trade", { confirm_token });
    return demo.expert.autos.get(ticket);
  };
  await set({ be_trigger: 5, be_offset: 1 });
  expect(await set({ trail: 8 })).toMatchObject({ be_trigger: 5, be_offset: 1, trail: 8 });
  // Without a trigger the offset has no use, so it goes to 0 too, though only the trigger was
  // given. The trailing distance stays.
  expect(await set({ be_trigger: 0 })).toMatchObject({ be_trigger: 0, be_offset: 0, trail: 8 });
  expect((await say("preview_auto_stop", { account: "1", ticket })).text).toContain("0 for all three removes the rule");
  // The break-even is already off, so this turns off the last part, and the whole rule disappears
  // from the expert.
  expect(await set({ trail: 0 })).toBeUndefined();
});
