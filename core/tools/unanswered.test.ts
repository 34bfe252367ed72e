/*
 * Runs the tools against a started core and simulated terminals, and checks what their answers
 * tell an AI beyond the bare result: positions that opened meanwhile, a hedge left one-sided, and
 * orders or tasks that may still open something. Calls go through begin with an AI as caller,
 * because waitingAfter and the counts of tasks and watches return nothing for anybody else. Within
 * a test the terminal's state carries over from step to step, so the order of the steps matters.
 */
import { expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { begin } from "../call/call.ts";

test("whoever closes all is told of what another AI's order has opened meanwhile", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4800);
  const call = (tool: string, input: object = {}) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...input }));
  const { ticket } = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1 });
  const isOrder = ({ dry, action }: { dry?: string; action?: string }) => dry === "0" && action === "open";
  // Only real opening orders are held up for 200 ms; dry checks and closes pass at once. That is
  // well within the 20 seconds openedSince waits, so it can name tickets instead of answering that
  // it is unsure.
  terminal.fault("trade", { delay: 200, match: isOrder });
  // Asked for before the order is sent, so that the wait below can't miss it. Closing starts only
  // once the order is on its way.
  const left = terminal.next("trade");
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl: 4780, tps: [4810, 4820] };
  const sent = call("place_bracket_order", entry);
  await left;
  const { positions, opened_since } = await call("close_all_now");
  const open = [...terminal.account.positions.keys()];
  expect(open).toHaveLength(2);
  expect(open).not.toContain(ticket);
  // One position was closed, the EURUSD one. The two take profits of the bracket made two
  // positions, and both must be named.
  expect({ positions, tickets: opened_since.tickets }).toEqual({ positions: 1, tickets: open });
  await sent;
  expect(await call("close_all_now")).not.toHaveProperty("opened_since");
  await core.stop();
});

test("an AI that has closed what held a position, and its user, are told that it stands open by itself", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const call = (tool: string, input = {}) => begin({ kind: "ai", client: "mcp" }, () => core.call(tool, input));
  const hedge = () => {
    terminal.setPrice("GBPUSD", 1.37, 10);
    const open = (side: "BUY" | "SELL") => terminal.open({ symbol: "GBPUSD", side, volume: 0.5, own: true }).ticket;
    return [open("BUY"), open("SELL")];
  };
  const facts = { symbol: "GBPUSD", side: "SELL", volume: 0.5, stops: "none", isClosed: true };
  const alone = [{ code: "hedge_loosened", facts }];
  const events = () => core.rt.events.recent({ account: core.rt.active }).filter(({ kind }) => kind === "warning");

  const [, sell] = hedge();
  terminal.setPrice("GBPUSD", 1.371, 10);
  // At 1.371 the BUY from 1.37 is in profit and the SELL is not, so only the BUY closes and the
  // SELL stands alone.
  expect((await call("close_all_now", { only_profit: true })).result).toMatchObject({ why: alone });
  await expect.poll(events).toMatchObject([{ data: { symbol: "GBPUSD", why: alone } }]);
  terminal.close(sell);

  // Both were in profit when it was previewed.
  const tickets = hedge();
  // A SELL from 1.3705 gains at 1.37 but loses at 1.371, so by the time of the confirmation it no
  // longer counts as profitable and stays open.
  terminal.account.positions.get(tickets[1])!.price_open = 1.3705;
  const preview = await call("preview_close_positions", { tickets, only_profit: true });
  terminal.setPrice("GBPUSD", 1.371, 10);
  expect((await call("confirm_trade", { confirm_token: preview.confirm_token })).result).toMatchObject({ why: alone });
  expect(await call("close_all_now")).not.toHaveProperty("result.why");

  // Its user was first.
  const [closing, closed] = [hedge(), hedge()[1]];
  // Three tickets: both sides of the first pair and the SELL of the second. Both SELLs are gone
  // before the confirmation, which leaves one close to send, and the hedge was already loosened
  // without the AI.
  const last = await call("preview_close_positions", { tickets: [...closing, closed] });
  for (const one of [closing[1], closed]) terminal.close(one);
  const { result } = await call("confirm_trade", { confirm_token: last.confirm_token });
  expect(result.sent).toHaveLength(1);
  expect(result).not.toHaveProperty("why");
  await core.stop();
});

test("an AI is told what an answer leaves out, or that none came", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const other = await core.terminal({ login: 7, server: "Other" });
  const account = String(terminal.options.login);
  // With two terminals connected the account is named in each call. It stands before the input, so
  // a call can override it, as the one with "all" does.
  const call = (tool: string, input = {}) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { account, ...input }));

  terminal.fault("alert_set", { garbage: "{", times: 1 });
  const alert = { kind: "price_above", symbol: "XAUUSD", value: 9000 };
  await expect(call("set_alert", alert)).rejects.toThrow("MAY have been done all the same: look first (list_alerts");

  terminal.setPrice("XAUUSD", 4800);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  expect(await call("close_all_now", { only_profit: true })).toMatchObject({
    note: expect.stringContaining("skipped"),
  });

  // A buy limit at 1 is far below the market, so it stays pending throughout.
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.1, price: 1 });
  const closes = [call("preview_close_position", { ticket }), call("preview_close_positions", { tickets: [ticket] })];
  for (const preview of await Promise.all(closes)) {
    expect(preview).toMatchObject({ still_waiting: { pending_orders: 1 } });
  }
  const { ticket: euro } = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1 });
  terminal.place({ symbol: "EURUSD", type: "BUY_LIMIT", volume: 0.1, price: 1 });
  // XAUUSD is still open, so only EURUSD becomes flat: one of the two pending orders counts, and
  // the symbol is named with it.
  expect(await call("preview_close_position", { ticket: euro })).toMatchObject({
    still_waiting: { pending_orders: 1, only_on_symbols: ["EURUSD"] },
  });
  // The first round closes both positions, the second finds none, yet the two pending orders are
  // reported each time.
  for (const executed of [true, false]) {
    expect(await call("close_all_now")).toMatchObject({ executed, still_waiting: { pending_orders: 2 } });
  }

  await call("schedule_task", { prompt: "Buy 0.01 gold if it is above 4790", in_minutes: 60 });
  const tasks = { still_waiting: { scheduled_tasks: 1 } };
  expect(await call("get_pending_orders")).toMatchObject({ count: 2, ...tasks });
  expect(await call("close_all_now")).toMatchObject(tasks);

  const order = { symbol: "XAUUSD", condition: "price_above", level: 9000, side: "SELL", volume: 0.01, sl: 9100 };
  await call("set_conditional_order", order);
  const still_waiting = { conditional_orders: 1 };
  expect(await call("preview_bulk_action", { action: "cancel_pending" })).toMatchObject({ still_waiting });
  expect(await call("get_pending_orders")).toMatchObject({ count: 2, still_waiting });
  // For one symbol only conditional orders are counted, not tasks, and the one waiting here is on
  // XAUUSD.
  expect(await call("get_pending_orders", { symbol: "EURUSD" })).not.toHaveProperty("still_waiting");

  await other.offline();
  await expect.poll(() => core.rt.online().length).toBe(1);
  expect(await call("get_positions", { account: "all" })).toMatchObject({ not_connected: ["Other:7"] });
  await core.stop();
});
