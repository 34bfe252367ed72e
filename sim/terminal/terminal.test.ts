/*
 * Runs the simulated terminal against a bare protocol server over a real local socket and checks
 * what comes back through it. A shared helper starts both with a clock that stands still and with
 * the quote and heartbeat timers off, so the market moves only when a test sets a price, advances
 * the time or takes the broker away. Commands make the terminal catch up before they are carried
 * out, and the events of that catching up are written ahead of the answer. A test can therefore
 * read events straight after an awaited answer.
 */
import { afterEach, expect, test } from "vitest";
import type { CalendarEvent } from "../../core/bridge/records.ts";
import { PlainServer } from "./plain-server.ts";
import { startTerminal, type TerminalOptions } from "./terminal.ts";

const ends: (() => Promise<void>)[] = [];
// Emptying the list while taking its entries keeps a later test from ending the same pair twice.
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
});

/** A Wednesday, 10:00 UTC; time stands still until a test moves it. */
async function begin(options: Partial<TerminalOptions> = {}) {
  // The server must listen first, because the terminal needs the port that the system picked.
  const server = await new PlainServer().listen();
  const time = { now: Date.UTC(2026, 2, 11, 10) };
  const terminal = await startTerminal({
    port: server.port,
    // Read afresh at every call, so a test moves the terminal's time just by assigning to
    // time.now.
    clock: () => time.now,
    quoteEvery: 0,
    heartbeatEvery: 0,
    reconnectEvery: 5,
    ...options,
  });
  // The terminal stops first; with its server gone but itself still running, it would try to
  // connect again every 5 ms.
  ends.push(async () => {
    await terminal.stop();
    await server.close();
  });
  // The greeting proves that the server holds the socket. A command sent before that would be
  // written nowhere and its promise would never end.
  await server.line(/^zuvara/);
  return { server, terminal, time };
}

/**
 * A complete order that tests spread and override. With dry 0 it is really sent, and terminal.sent
 * counts it.
 */
const market = { action: "open", symbol: "EURUSD", side: "BUY", type: "market", volume: 0.1, deviation: 20, dry: 0 };

// The token is given outright because a login alone would change it to "sim7". Version 1.24 is
// also just too old for the broker flag in the heartbeat, so the HB line ends after the time:
// 10:00 UTC plus 3 hours, in seconds.
test("greets, tells the broker's time and answers by number", async () => {
  const { server, terminal } = await begin({ login: 7, token: "sim", server: "Srv", ea: "1.24" });
  expect(server.lines[0]).toBe("zuvara\tsim\t7\tSrv\t5320\t1.24");
  terminal.heartbeat();
  expect(await server.line(/^HB/)).toBe(`HB\t${Date.UTC(2026, 2, 11, 13) / 1000}`);
  expect(await server.ask("account")).toMatchObject({ login: 7, balance: 10_000, equity: 10_000, margin_level: 0 });
});

// Pairs an expert version with a request that it must refuse. The last row asks for a name that
// every plain object inherits, which must be no more of a command than any other unknown word.
test.each([
  ["1.10", "quotes", { symbol: "EURUSD" }, "unknown command: quotes"],
  ["1.11", "trade", { action: "modify_order" }, "unknown trade action: modify_order"],
  ["1.14", "candles", { symbol: "EURUSD", tf: "S5" }, "unknown timeframe: S5"],
  ["1.14", "indicator", { symbol: "EURUSD", tf: "H1", name: "sma" }, "unknown command: indicator"],
  ["1.27", "indicator", { symbol: "EURUSD", tf: "H1", name: "sma", p1: 1e300 }, "cannot create indicator: sma"],
  ["1.25", "indicator", { symbol: "EURUSD", tf: "H1", name: "wma" }, "unknown indicator: wma"],
  ["1.19", "snapshot", {}, "unknown command: snapshot"],
  ["1.20", "trade", { action: "close_many" }, "unknown trade action: close_many"],
  ["1.21", "quotes_many", { symbols: "EURUSD" }, "unknown command: quotes_many"],
  ["1.23", "cond_list", {}, "unknown command: cond_list"],
  ["1.26", "baskets", {}, "unknown command: baskets"],
  ["1.27", "constructor", {}, "unknown command: constructor"],
])("expert %s refuses %s", async (ea, command, params, text) => {
  const { server } = await begin({ ea });
  await expect(server.ask(command, params)).rejects.toThrow(text);
});

test("candles of all sizes agree, and the same seed gives the same ones", async () => {
  const { server } = await begin({ utcOffset: 2 });
  const other = await begin({ utcOffset: 2 });
  const read = (tf: string, count: number, start = 0) => server.ask("candles", { symbol: "XAUUSD", tf, count, start });
  const minutes = await read("M1", 6 * 1440);
  // A second terminal with the default seed and the same frozen time must produce identical bars,
  // so nothing may depend on chance or on earlier requests.
  expect(await other.server.ask("candles", { symbol: "XAUUSD", tf: "M1", count: 6 * 1440 })).toEqual(minutes);
  for (const [tf, size] of Object.entries({ M5: 300, M20: 1200, H1: 3600, H4: 14_400, D1: 86_400 })) {
    // Bars come oldest first and the last is still growing, so the middle one of three is
    // finished. On D1 that is Tuesday, which the six days' worth of minutes cover.
    const [, bar] = await read(tf, 3);
    const inside = minutes.filter((m: { time: number }) => m.time >= bar.time && m.time < bar.time + size);
    expect(bar, tf).toMatchObject({
      open: inside[0].open,
      high: Math.max(...inside.map((m: { high: number }) => m.high)),
      low: Math.min(...inside.map((m: { low: number }) => m.low)),
      close: inside.at(-1).close,
      tick_volume: inside.reduce((sum: number, m: { tick_volume: number }) => sum + m.tick_volume, 0),
    });
  }
  // A start of 50 skips the 50 newest bars, so the two pages join without a gap or a repeated bar.
  expect([...(await read("H1", 50, 50)), ...(await read("H1", 50))]).toEqual(await read("H1", 100));
  // Thursday before last back to Wednesday: no bars on the weekend between
  const days = (await read("D1", 7)).map(({ time }: { time: number }) => new Date(time * 1000).getUTCDay());
  // getUTCDay counts from Sunday as 0, so this is Tuesday to Friday, then Monday to Wednesday.
  expect(days).toEqual([2, 3, 4, 5, 1, 2, 3]);
  const ticks = await read("T100", 20);
  expect(ticks).toHaveLength(20);
  // The last bar is left out because it may still be filling.
  expect(ticks.slice(0, -1).every((bar: { tick_volume: number }) => Math.abs(bar.tick_volume - 100) <= 3)).toBe(true);
});

// 0.1 lot of EURUSD over 0.01 gains 100 dollars: 100 / 1.1 = 90.91 in euros and 100 * 150 = 15,000
// in yen. USDJPY gains 10,000 yen, and 10,000 / 151 = 66.23 dollars.
test.each([
  ["USD", "EURUSD", 100, 21.99],
  ["USC", "EURUSD", 100, 21.99],
  ["EUR", "EURUSD", 90.91, 20],
  ["JPY", "EURUSD", 15_000, 3299.04],
  ["USD", "USDJPY", 66.23, 20],
])("a %s account counts 100 pips of 0.1 lot %s right", async (currency, symbol, gain, margin) => {
  const { server, terminal } = await begin({ currency, balance: 1_000_000 });
  // Both rates are pinned with no spread, since either may be needed for conversion and a spread
  // would eat into the gain.
  terminal.setPrice("USDJPY", 150, 0);
  terminal.setPrice("EURUSD", symbol === "EURUSD" ? 1.09 : 1.1, 0);
  const { order } = await server.ask("trade", { ...market, symbol });
  terminal.setPrice(symbol, symbol === "EURUSD" ? 1.1 : 151);
  const account = await server.ask("account");
  expect(account.profit).toBeCloseTo(gain, 1);
  expect(account.equity).toBeCloseTo(1_000_000 + gain, 1);
  // A ratio lets one tolerance of 5% serve yen and dollars alike; 10,000 euros at 1.1 with
  // leverage 500 need about 22 dollars.
  expect(account.margin / margin).toBeCloseTo(1, 1);
  const facts = await server.ask("symbol_info", { symbol });
  // 100 pips are 1000 points, so a tick value of 1 dollar per lot gives 1000 * 1 * 0.1 = 100. This
  // ties the published tick value to the profit that the account books.
  expect((100 * 10 * facts.tick_value * 0.1).toFixed(1)).toBe(gain.toFixed(1));
  await server.ask("trade", { action: "close", ticket: order, dry: 0 });
  expect((await server.ask("account")).balance).toBeCloseTo(1_000_000 + gain, 1);
});

test("a netting account has one position a symbol, with the levels of the last order", async () => {
  const { server, terminal } = await begin({ netting: true });
  const trade = (order: object, price: number) => {
    terminal.setPrice("EURUSD", price, 0);
    return server.ask("trade", { ...market, ...order });
  };
  const { order: ticket } = await trade({ sl: 1.05, tp: 1.2 }, 1.1);
  const joined = await trade({}, 1.12);
  // Equal volumes at 1.1 and 1.12 average to 1.11. The second order carried no levels, and that
  // wipes the stop and the target of the first.
  expect(await server.ask("positions")).toMatchObject([{ ticket, volume: 0.2, price_open: 1.11, sl: 0, tp: 0 }]);
  // What turns the position round gives it its ticket, while the deals keep the first.
  const { order: turned } = await trade({ side: "SELL", volume: 0.3 }, 1.13);
  const left = { ticket: turned, type: "SELL", volume: 0.1, price_open: 1.13 };
  expect(await server.ask("positions")).toMatchObject([left]);
  await trade({}, 1.13);
  expect(await server.ask("positions")).toEqual([]);
  const deals = await server.ask("history", { days: 1 });
  expect(deals[1]).toMatchObject({ order: joined.order, position_id: ticket });
  expect(deals[3]).toMatchObject({ position_id: ticket });
  expect(deals.map(({ entry }: { entry: string }) => entry)).toEqual(["IN", "IN", "INOUT", "OUT"]);
  // Selling 0.3 at 1.13 closes 0.2 bought at 1.11, which is 0.02 * 20,000 = 400; the remaining 0.1
  // opens and closes at 1.13 for nothing.
  expect((await server.ask("account")).balance).toBe(10_400);
});

test("the balance is the sum of all deals, also of made-up months", async () => {
  const { server } = await begin({ historyDays: 90, commission: 3.5, lively: true });
  // The deposit has to be among these deals, or the sum would fall 10,000 short of the balance.
  const deals = await server.ask("history", { days: 0, balance: 1 });
  const sum = deals.reduce((total: number, deal: Record<string, number>) => {
    return total + deal.profit + deal.swap + deal.commission;
  }, 0);
  expect(deals.length).toBeGreaterThan(100);
  expect((await server.ask("account")).balance).toBeCloseTo(sum, 2);
  expect(deals.map((deal: { time: number }) => deal.time)).toEqual(
    deals.map((deal: { time: number }) => deal.time).sort((a: number, b: number) => a - b),
  );
});

test("a validation sends nothing and tells the margin; what the broker would refuse is refused", async () => {
  const { server, terminal } = await begin({ balance: 100 });
  terminal.setPrice("EURUSD", 1.1, 10);
  const checked = await server.ask("trade", { ...market, dry: 1 });
  // 10,000 euros at about 1.1 with leverage 500 take 22 of the 100 dollars.
  expect(checked.check).toMatchObject({ margin: 22, margin_free: 78 });
  expect(checked.order).toBeUndefined();
  expect(terminal.sent).toBe(0);
  // Each change breaks one rule: 5 lots need about 1100 dollars, 0.015 is no multiple of 0.01, the
  // stop lies above the price of a buy, and a buy limit must not stand above the market.
  const refusals = {
    "retcode 10019 No money": { volume: 5 },
    "retcode 10014 Invalid volume": { volume: 0.015 },
    "retcode 10016 Invalid stops": { sl: 1.2 },
    "retcode 10015 Invalid price": { type: "limit", price: 1.2 },
    "unknown symbol: EURUSDx": { symbol: "EURUSDx" },
  };
  for (const [text, change] of Object.entries(refusals))
    await expect(server.ask("trade", { ...market, ...change })).rejects.toThrow(text);
  expect(await server.ask("positions")).toEqual([]);
});

test("pending orders fill, stops and targets close, and each is told", async () => {
  const { server, terminal, time } = await begin();
  terminal.setPrice("EURUSD", 1.1, 10);
  const waiting = { ...market, sl: 1.08, tp: 1.12 };
  const limit = await server.ask("trade", { ...waiting, type: "limit", price: 1.095 });
  const stop = await server.ask("trade", { ...waiting, type: "stop_limit", price: 1.105, stoplimit: 1.104 });
  const soon = terminal.market.clock.server() + 60;
  await server.ask("trade", { ...waiting, type: "limit", price: 1.09, expiration: soon });
  time.now += 61_000;
  // A buy fills at the ask: 1.0949 plus 10 points is 1.095, just the limit's price. The third
  // order never sees it, as its 60 seconds ran out one second ago.
  terminal.setPrice("EURUSD", 1.0949);
  expect((await server.ask("positions")).map((p: { ticket: number }) => p.ticket)).toEqual([limit.order]);
  // Passing 1.105 only turns the stop-limit order into a limit at 1.104; it does not fill while
  // the ask is 1.1061.
  terminal.setPrice("EURUSD", 1.106);
  expect(await server.ask("orders")).toMatchObject([{ ticket: stop.order, type: "BUY_LIMIT", price_open: 1.104 }]);
  terminal.setPrice("EURUSD", 1.1035);
  expect(await server.ask("orders")).toEqual([]);
  terminal.setPrice("EURUSD", 1.125);
  expect(await server.ask("positions")).toEqual([]);
  const deals = server.events("deal").map(({ entry, reason, price }) => [entry, reason, price]);
  // Fills take the price that the market has reached, not the level asked for: the limit at 1.104
  // gets 1.1036, and the targets at 1.12 get 1.125.
  expect(deals).toEqual([
    ["IN", "EXPERT", 1.095],
    ["IN", "EXPERT", 1.1036],
    ["OUT", "TP", 1.125],
    ["OUT", "TP", 1.125],
  ]);
});

test("the worst position is closed when the margin is gone", async () => {
  const { server, terminal } = await begin({ balance: 1000 });
  terminal.setPrice("EURUSD", 1.1, 0);
  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 2 });
  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1 });
  // The fall of 0.0038 costs 760 on 2 lots and 38 on 0.1, leaving 202 of equity against a margin
  // of about 460. Once the large position is gone, 202 covers the remaining 22 easily, so closing
  // must stop there.
  terminal.setPrice("EURUSD", 1.0962);
  expect(await server.ask("positions")).toMatchObject([{ volume: 0.1 }]);
  expect(server.events("deal").at(-1)).toMatchObject({ reason: "SO", volume: 2, profit: -760 });
});

test("the expert keeps stops, profit targets and alerts by itself", async () => {
  const { server, terminal } = await begin();
  terminal.setPrice("EURUSD", 1.1, 0);
  const first = await server.ask("trade", market);
  await server.ask("trade", {
    action: "auto",
    ticket: first.order,
    be_trigger: 0.002,
    be_offset: 0.0005,
    trail: 0.004,
    dry: 0,
  });
  await server.ask("trade", { action: "basket", id: 5, target: 80, tickets: first.order, dry: 0 });
  // Nothing has been gained yet, so the floating profit of 0 is already below 60 and the alert
  // fires with that value.
  await server.ask("alert_set", { kind: "floating_below", value: 60 });
  terminal.setPrice("EURUSD", 1.102);
  terminal.setPrice("EURUSD", 1.107);
  terminal.setPrice("EURUSD", 1.106);
  expect(await server.ask("alerts")).toMatchObject([{ state: "fired" }]);
  // At 1.102 the break-even trigger sets 1.1 + 0.0005. At 1.107 the trail sets 1.107 - 0.004.
  // Falling back to 1.106 would give 1.102, and a stop never moves back, so there is no third
  // event.
  expect(server.events("auto_sl").map(({ sl }) => sl)).toEqual([1.1005, 1.103]);
  expect(server.events("alert")).toMatchObject([{ kind: "floating_below", threshold: 60, value: 0 }]);
  // 0.008 on 10,000 euros is 80, exactly the basket's target.
  terminal.setPrice("EURUSD", 1.108);
  expect(await server.ask("baskets")).toEqual([]);
  expect(server.events("basket")).toMatchObject([{ id: 5, profit: 80 }]);
  expect(await server.ask("positions")).toEqual([]);
});

/**
 * Zero switches a limit off, but tsend works the other way round: it has to be 1 for orders to go
 * out.
 */
const noLimits = {
  dry: 0,
  paused: 0,
  tsend: 1,
  max_lot: 0,
  max_entries: 0,
  day_loss: 0,
  risk_trade: 0,
  spread: 0,
  h_from: 0,
  h_to: 0,
  news: 0,
};

/**
 * The time is on the broker's clock, three hours ahead of UTC. Tests begin at 13:00 there, so the
 * release is 20 minutes away: outside a news window of 15 minutes and inside one of 30.
 */
const release: CalendarEvent = {
  id: 1,
  time: Date.UTC(2026, 2, 11, 13, 20) / 1000,
  currency: "USD",
  event: "Payrolls",
  importance: "high",
  actual: null,
  forecast: null,
  previous: null,
};

// The volume of 90 stays below the symbol's maximum of 100, so it is the margin of almost 20,000
// dollars that the broker check refuses.
test.each([
  [{}, {}, "sent"],
  [{ news: 15 }, {}, "sent"],
  [{ news: 30 }, {}, "high-impact news for USD (Payrolls) is near"],
  [{ dry: 1 }, {}, "dry_run"],
  [{ paused: 1 }, {}, "trading by AI is paused"],
  [{ tsend: 0 }, { by: "terminal" }, "slip mode"],
  [{ max_lot: 0.05 }, {}, "above the limit of 0.05"],
  [{ risk_trade: 100 }, {}, "a stop loss is required"],
  [{ risk_trade: -1 }, { sl: 1.1 }, "cannot be converted"],
  [{ h_from: 0, h_to: 60 }, {}, "outside the trading hours"],
  [{}, { volume: 90 }, "broker check failed: retcode 10019 No money"],
])("a conditional order comes true under %o with %o: %s", async (guard, order, outcome) => {
  const { server, terminal } = await begin();
  terminal.setPrice("EURUSD", 1.1);
  terminal.setCalendar([release]);
  await server.ask("cond_guard", { ...noLimits, ...guard });
  const { action: _action, dry: _dry, ...plain } = market;
  // The due time lies far ahead so that the condition cannot expire here. The row's own fields
  // come last and so can replace the volume or the sender.
  const armed = { id: 3, cond: "price_above", level: 1.11, after: 0, due: 9e9, by: "mcp", ...plain, ...order };
  expect(await server.ask("cond_add", armed)).toEqual({ id: 3, status: "pending" });
  // A bid exactly at the level is enough to make the condition come true.
  terminal.setPrice("EURUSD", 1.11);
  const [entry] = await server.ask("cond_list");
  expect(`${entry.status} ${entry.result}`).toContain(outcome);
  // The outcome is told once, whether the order was sent, refused or only tried dry.
  expect(server.events("cond")).toHaveLength(1);
  expect(terminal.account.positions.size).toBe(entry.status === "sent" ? 1 : 0);
});

test("a close condition waits for a candle that opens later", async () => {
  const { server, terminal, time } = await begin();
  terminal.setPrice("EURUSD", 1.2);
  await server.ask("cond_guard", noLimits);
  // This is the broker's time, while the due time below is plain UTC; mixing them up would shift
  // either by three hours.
  const after = terminal.market.clock.server();
  const due = time.now / 1000 + 7200;
  await server.ask("cond_add", { ...market, id: 1, cond: "close_above", level: 1.15, tf: "M15", after, due });
  time.now += 15 * 60_000;
  terminal.step();
  // The candle that has just closed opened at 13:00, the very moment of "after", and so does not
  // count. The one from 13:15 to 13:30 is the first that does.
  expect((await server.ask("cond_list"))[0].status).toBe("pending");
  time.now += 15 * 60_000;
  terminal.step();
  expect((await server.ask("cond_list"))[0].status).toBe("sent");
});

test("a line that is cut after a send leaves the order standing, and the terminal comes back", async () => {
  const { server, terminal } = await begin();
  // Parameters reach the match as text, hence "0" and not 0. The dry order before the real one
  // passes without using up the single cut.
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await server.ask("trade", { ...market, dry: 1 });
  const lost = server.raw("trade", market);
  // Without this the wait below would find the first greeting and end before the terminal had come
  // back.
  server.lines.length = 0;
  await server.line(/^zuvara/);
  expect(terminal.sent).toBe(1);
  expect(await server.ask("positions")).toHaveLength(1);
  // The lost request must stay unanswered for good; a late answer to it would win this race over
  // the ping.
  expect(await Promise.race([lost, server.raw("ping")])).toContain("pong");
});

test("answers can be refused, garbled, replaced, delayed and withheld", async () => {
  const { server, terminal } = await begin();
  const undo = terminal.fault("account", { refuse: "busy" });
  await expect(server.ask("account")).rejects.toThrow("busy");
  undo();
  terminal.fault("account", { garbage: "{oops", times: 1 });
  // Read raw, because ask would fail on parsing the broken JSON.
  expect(await server.raw("account")).toBe("{oops");
  terminal.fault("limits", { answer: ({ x }: Record<string, string>) => ({ x }) });
  expect(await server.ask("limits", { x: 1 })).toEqual({ x: "1" });
  terminal.fault("orders", { delay: 20 });
  terminal.fault("positions", { silent: true });
  const answers: string[] = [];
  server.raw("positions").then(() => answers.push("positions"));
  const late = server.raw("orders").then(() => answers.push("orders"));
  // The ping overtakes the delayed answer, which shows that one slow answer does not hold up the
  // others. The withheld one never joins the list.
  await server.raw("ping").then(() => answers.push("ping"));
  await late;
  expect(answers).toEqual(["ping", "orders"]);
  expect(terminal.commands("limits")).toMatchObject([{ params: { x: "1" } }]);
});

test("without its broker prices stand still and orders are refused", async () => {
  const { server, terminal, time } = await begin();
  terminal.brokerUp(false);
  // The heartbeat timer is off, so this line comes from the change itself; its last field is 0
  // without a broker.
  expect(await server.line(/^HB/)).toMatch(/\t0$/);
  const before = await server.ask("symbol_info", { symbol: "XAUUSD" });
  time.now += 600_000;
  // Ten minutes have passed on the clock, yet the frozen market must give the same facts, and new
  // ones only after the broker is back.
  expect(await server.ask("symbol_info", { symbol: "XAUUSD" })).toEqual(before);
  await expect(server.ask("trade", market)).rejects.toThrow("MT5 is not connected to the broker's server");
  terminal.brokerUp(true);
  expect(await server.ask("symbol_info", { symbol: "XAUUSD" })).not.toEqual(before);
});
