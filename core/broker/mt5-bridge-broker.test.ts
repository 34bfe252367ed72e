/*
 * Drives Mt5BridgeBroker against a fake bridge and checks both the answers it returns and the
 * exact commands it sends. The fake looks up replies in a table, so a test changes what the
 * terminal "knows" by editing that table or the variables its functions read. Sent commands pile
 * up as text until a test takes them, which is how a cached answer is told from a fresh request.
 * Time is simulated, so the limits for snapshots, retries and waits are tested to the millisecond.
 * The later tests are about deal history: when kept deals may be reused, and when they must be
 * read again.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Refusal } from "../../shared/refusals/refusals.ts";
import { reasonOf } from "../bridge/expert-words.ts";
import type { Deal } from "../bridge/records.ts";
import { Mt5BridgeBroker } from "./mt5-bridge-broker.ts";
import { unitsPerUsd } from "./usd-rates.ts";

/**
 * In seconds, like the deal times and the server time below, whereas the fake timers count
 * milliseconds.
 */
const DAY = 86_400;
/**
 * The server's clock as the expert reports it. It is independent of the fake timers, so advancing
 * those doesn't age a deal.
 */
const NOW = 1_700_000_000;

/** A bridge whose expert answers from a table; a text is a refusal. */
function expert(answers: Record<string, unknown>, ea = "1.27") {
  const sent: string[] = [];
  const bridge = {
    connectedAt: new Date(),
    connected: true,
    isConnected: () => bridge.connected,
    // Null leaves broker_connected undefined in the account record, and the broker takes only an
    // explicit false as a lost connection. toEqual ignores undefined fields, so records still
    // match the table.
    brokerUp: () => null,
    infoOf: () => (bridge.connected ? { login: "1", ea, connectedAt: bridge.connectedAt } : {}),
    drop: vi.fn(() => {
      bridge.connected = false;
    }),
    async request<T>(_account: string, cmd: string, params: object = {}, ms?: number): Promise<T> {
      // Leaves out parameters that are undefined but keeps zeros, so an unused p3=0 still shows in
      // the command.
      const given = Object.entries(params).filter(([, value]) => value !== undefined);
      sent.push([cmd, ...given.map(([name, value]) => `${name}=${value}`), ...(ms ? [`${ms}ms`] : [])].join(" "));
      const answer = answers[cmd];
      // A function may return a promise, which lets a test hold an answer back for as long as it
      // likes.
      const data = typeof answer === "function" ? await answer(params) : answer;
      if (typeof data === "string") throw new Refusal([reasonOf(data)]);
      return data as T;
    },
  };
  // Empties the list as it returns it, so each expectation sees only what was sent since the last
  // take.
  const take = () => sent.splice(0);
  return { bridge, take, broker: new Mt5BridgeBroker(bridge, "Srv:1") };
}

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs a function returned from beforeEach as the cleanup after each test.
  return () => vi.useRealTimers();
});

test("each operation is one command", async () => {
  // Every command gets an empty array, which passes the check for a list and also the one for a
  // record, since an array is an object.
  const { broker, take } = expert(new Proxy({}, { get: () => [] }));
  await broker.getCandles("EURUSD", "H1", 200);
  await broker.getCandles("EURUSD", "H1", 200, 500);
  await broker.getTickBars("EURUSD", "S", 5, 300);
  await broker.getMt5Indicator("EURUSD", "H1", "bb", [20, 2], 10);
  await broker.listSymbols(true);
  // The start is rounded down from 1.9 to 1, and an empty currency list is not sent at all.
  await broker.getCalendar({ from: 1.9, to: 5, currencies: [], minImportance: "high" });
  await broker.trade({ action: "cancel", ticket: 7 }, true);
  expect(take()).toEqual([
    "candles symbol=EURUSD tf=H1 count=200 15000ms",
    "candles symbol=EURUSD tf=H1 count=200 start=500 15000ms",
    "candles symbol=EURUSD tf=S5 count=300 20000ms",
    "indicator symbol=EURUSD tf=H1 name=bb p1=20 p2=2 p3=0 count=10 20000ms",
    "symbols market_watch=1 20000ms",
    "calendar from=1 to=5 min_importance=high 15000ms",
    "trade action=cancel ticket=7 dry=1 30000ms",
  ]);
});

const snapshot = {
  account: { currency: "USD", server_time: NOW },
  positions: [{ ticket: 1 }],
  orders: [],
  limits: { magic: 5 },
  symbol: { symbol: "XAUUSDm" },
};

test("a snapshot answers the reads of the next 300 ms, until an order changes the account", async () => {
  const answers = { snapshot, positions: [], symbol_info: { symbol: "XAUUSD" }, trade: {} };
  const { bridge, broker, take } = expert(answers);
  // The symbol takes precedence: the ticket is left out of the command when both are given.
  await broker.prime({ symbol: "XAUUSDm", ticket: 3, history: true });
  vi.advanceTimersByTime(300);
  expect(await broker.getPositions()).toEqual([{ ticket: 1 }]);
  expect(await broker.getAccount()).toEqual(snapshot.account);
  await broker.getSymbolInfo("XAUUSDm");
  // A dry run changes nothing at the broker, so the snapshot stays valid and still answers the
  // limits below.
  await broker.trade({ action: "cancel", ticket: 7 }, true);
  expect(await broker.getTradeLimits()).toEqual({ magic: 5 });
  await broker.getSymbolInfo("XAUUSD");
  expect(take()).toEqual([
    "snapshot symbol=XAUUSDm history=30",
    "trade action=cancel ticket=7 dry=1 30000ms",
    "symbol_info symbol=XAUUSD",
  ]);
  // At 300 ms the snapshot still counted; at 301 ms the positions are asked for, and the table's
  // empty list comes back.
  vi.advanceTimersByTime(1);
  expect(await broker.getPositions()).toEqual([]);

  await broker.prime({});
  await broker.trade({ action: "cancel", ticket: 7 }, false);
  expect(await broker.getPositions()).toEqual([]);

  // One that was asked for before the order arrives after it: another takes its place.
  take();
  // Not awaited, so the order leaves while the snapshot is on its way. The change counter then
  // differs from the one noted before the request, and the snapshot is thrown away and asked for
  // again.
  const primed = broker.prime({});
  await broker.trade({ action: "cancel", ticket: 7 }, false);
  await primed;
  expect(await broker.getPositions()).toEqual([{ ticket: 1 }]);
  expect(take()).toEqual(["snapshot", "trade action=cancel ticket=7 dry=0 30000ms", "snapshot"]);

  await broker.prime({});
  vi.advanceTimersByTime(2000);
  // Measured by the wall clock, the snapshot's age would be 2,000 - 3,600,000 ms, a negative
  // number that passes for fresh. The steady clock says 2,000 ms, which is too old.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(await broker.getPositions()).toEqual([]);

  await broker.prime({});
  bridge.connected = false;
  expect(await broker.getPositions()).toEqual([]);
});

test("an older expert is not asked again for a minute", async () => {
  const { broker, take } = expert({ snapshot: "Unknown command", quotes_many: "unknown command: quotes_many" }, "1.19");
  await broker.prime({});
  await broker.prime({});
  // No symbols need no command, so this is an empty list and not the null that means the expert
  // can't do it.
  expect(await broker.getQuotesMany([], false)).toEqual([]);
  expect(await broker.getQuotesMany(["A", "B"], true)).toBeNull();
  expect(await broker.getQuotesMany(["A"], true)).toBeNull();
  expect(take()).toEqual(["snapshot", "quotes_many symbols=A,B change=1"]);
  // The pause ends at exactly 60,000 ms, as the broker holds back only while the time is below the
  // limit.
  vi.advanceTimersByTime(60_000);
  await broker.prime({});
  expect(take()).toEqual(["snapshot"]);
});

test("reading an account never waits for its currency's rate", async () => {
  let release = (_: unknown) => {};
  const symbols = () => new Promise((resolve) => (release = resolve));
  const info = { contract_size: 1, tick_size: 1, tick_value: 4, currency_profit: "USD" };
  const { broker } = expert({ account: { currency: "PLN" }, symbols, symbol_info: info });
  expect(await broker.getAccount()).toEqual({ currency: "PLN" });
  // The symbol list is still pending here, yet the account has already been answered.
  expect(unitsPerUsd("PLN")).toBeUndefined();
  release([{ symbol: "EURUSD" }]);
  await vi.waitFor(() => expect(unitsPerUsd("PLN")).toBe(4));
});

test("a terminal that has logged in elsewhere is dropped, and nothing of it counts", async () => {
  const elsewhere = { login: 2, currency: "USD", server_time: NOW };
  const { bridge, broker } = expert({ account: elsewhere, snapshot: { ...snapshot, account: elsewhere } });
  await expect(broker.getAccount()).rejects.toThrow("MT5 bridge is not connected for account Srv:1.");
  // The drop has cut the connection, and without one the bridge tells no login to compare with.
  // Connecting again lets the snapshot path find the mismatch too; prime swallows the error, so
  // only the second drop shows it.
  bridge.connected = true;
  await broker.prime({});
  expect(bridge.drop.mock.calls).toEqual(Array(2).fill(["Srv:1", "the terminal of Srv:1 has logged in to 2"]));
});

test("a symbol without prices is asked once more, a moment later", async () => {
  const { broker, take } = expert({ symbol_info: "No tick data for EURUSD" });
  // The expectation is attached before time moves on, so the rejection is already handled when it
  // comes.
  const outcome = expect(broker.getSymbolInfo("EURUSD")).rejects.toThrow("No tick data");
  await vi.advanceTimersByTimeAsync(1199);
  expect(take().length).toBe(1);
  await vi.advanceTimersByTimeAsync(1);
  await outcome;
  expect(take().length).toBe(1);
});

test("the expert's identity is asked once a connection", async () => {
  const { bridge, broker, take } = expert({ limits: { ownership: "ticket", magic: 5, max_lot: 0 } });
  await broker.getEaIdentity();
  expect(await broker.getEaIdentity()).toEqual({ ownership: "ticket", magic: 5 });
  // Connections are told apart by the Date object itself, so a new one counts even if it holds the
  // same time.
  bridge.connectedAt = new Date();
  await broker.getEaIdentity();
  expect(take()).toEqual(["limits", "limits"]);
});

test.each([
  ["", false, false],
  ["1.3", false, false],
  ["1.23", false, false],
  ["1.24", true, false],
  ["1.27", true, true],
  ["2.0", true, true],
])("an expert of version '%s'", (ea, conditions, baskets) => {
  // Version parts compare as whole numbers: 1.3 is older than 1.24 because 3 is below 24.
  const { broker } = expert({}, ea);
  expect([broker.condSupported(), broker.basketSupported()]).toEqual([conditions, baskets]);
});

test("an answer of the wrong kind fails loudly, but never makes a sent order look like a failed one", async () => {
  const { broker } = expert({ positions: undefined, account: null, trade: undefined });
  await expect(broker.getPositions()).rejects.toThrow("The EA answered 'positions' without a list");
  await expect(broker.getAccount()).rejects.toThrow("The EA answered 'account' without a record");
  // The expert has accepted the order by now. An error here could lead the caller to send it a
  // second time.
  expect(await broker.trade({ action: "cancel", ticket: 7 }, false)).toEqual({});
});

const deal = (ticket: number, time: number) =>
  ({ ticket, time, position_id: ticket, profit: 0, swap: 0, commission: 0, magic: 5 }) as Deal;

test("deals are read again only when they changed, and then only the last 30 days", async () => {
  // One deal a day, numbered by its age.
  let deals = Array.from({ length: 200 }, (_, age) => deal(1000 - age, NOW - age * DAY - 1));
  let stamp: number | undefined = 1;
  let now = NOW;
  const { broker, take } = expert({
    snapshot: () => ({ account: { currency: "USD", server_time: now }, deals_stamp: stamp }),
    history: ({ days }: { days: number }) => deals.filter((deal) => days === 0 || deal.time >= now - days * DAY),
  });
  const reads = () => take().filter((command) => command.startsWith("history"));
  const count = async (days: number) => (await broker.getHistory(days)).length;

  // Deals of age 0 to 6 days lie within 7 days, each being one second older than its full days.
  // Both calls share one request.
  expect(await Promise.all([count(7), count(7)])).toEqual([7, 7]);
  expect(await count(30)).toBe(30);
  expect(await count(7)).toBe(7);
  expect(reads()).toEqual(["history days=7 balance=0 15000ms", "history days=30 balance=0 15000ms"]);

  expect(await count(90)).toBe(90);
  stamp = 2;
  now += DAY;
  deals = [deal(1001, now - 1), ...deals];
  // The changed stamp costs a read of 30 days only; the older deals come from what was kept.
  expect(await count(90)).toBe(90);
  expect((await broker.getHistory(80)).map((deal) => deal.ticket).sort()).toEqual(
    deals
      .slice(0, 80)
      .map((deal) => deal.ticket)
      .sort(),
  );
  expect(reads()).toEqual(["history days=90 balance=0 15000ms", "history days=30 balance=0 15000ms"]);

  expect(await count(0)).toBe(201);
  stamp = 3;
  now += 29 * DAY;
  await count(7);
  expect(reads()).toEqual(["history days=0 balance=0 60000ms", "history days=0 balance=0 60000ms"]);

  // A deal may have come since, and have grown too old for the stamp to tell.
  now += 30 * DAY;
  await count(7);
  expect(reads()).toEqual(["history days=0 balance=0 60000ms"]);

  // Without a stamp nothing tells whether kept deals still hold, so just the days asked for are
  // read.
  stamp = undefined;
  await count(7);
  await broker.getHistory(7, true);
  expect(reads()).toEqual(["history days=7 balance=0 15000ms", "history days=7 balance=1 15000ms"]);
});

test("deals that the broker archives meanwhile don't count beside the balance carried over from them", async () => {
  const answers = { snapshot: { ...snapshot, deals_stamp: 1 }, history: [deal(1, NOW - 90 * DAY)] };
  const { broker } = expert(answers);
  await broker.getHistory(0, true);
  const carried = [{ ...deal(2, NOW), type: "CORRECTION", comment: "Archived" }];
  // Changes the table in place, because the fake bridge holds on to this same object.
  Object.assign(answers, { snapshot: { ...snapshot, deals_stamp: 2 }, history: carried });
  // Reading only the last 30 days would have kept the 90-day-old deal next to the correction that
  // replaces it, counting its money twice.
  expect(await broker.getHistory(0, true)).toEqual(carried);
});

test("a deal that the broker has corrected is read again, though its stamp is the same", async () => {
  // The correction from 150 to -50 moves the balance by 200, from 650 to 450. With the stamp
  // unchanged, that is the only sign of it.
  const of = (balance: number) => ({ account: { ...snapshot.account, balance }, deals_stamp: 1 });
  const answers = { snapshot: of(650), history: [{ ...deal(1, NOW), profit: 150 }] };
  const { broker } = expert(answers);
  await broker.getHistory(7);
  const corrected = [{ ...deal(1, NOW), profit: -50 }];
  Object.assign(answers, { snapshot: of(450), history: corrected });
  expect(await broker.getHistory(7)).toEqual(corrected);
});

test("old deals that the terminal has loaded meanwhile are there without a reconnect", async () => {
  const deals = [
    { ...deal(1, NOW - 90 * DAY), profit: 500 },
    { ...deal(2, NOW), profit: 20 },
  ];
  const account = { currency: "USD", server_time: NOW, balance: 520 };
  const answers = { snapshot: { account, deals_stamp: 1 }, history: deals.slice(1) };
  const { broker, take } = expert(answers);
  // The one listed deal explains 20 of a balance of 520. Once the deal of 500 is loaded the sum
  // fits, and the last two reads send no history command.
  expect(await broker.getHistory(0, true)).toHaveLength(1);
  expect(await broker.getHistory(120)).toHaveLength(1);
  answers.history = deals;
  expect(await broker.getHistory(120)).toHaveLength(2);
  expect(await broker.getHistory(0, true)).toHaveLength(2);
  take();
  await broker.getHistory(0, true);
  await broker.getHistory(120);
  expect(take().filter((command) => command.startsWith("history"))).toEqual([]);
});

test.each([
  ["a false deal, from another connection", [deal(9, NOW)], true, 1],
  ["a false deal, once the stamp has changed", [deal(9, NOW)], false, 2],
  ["no deal at all", [null], false, 1],
  ["a deal without its time", [{ ...deal(9, NOW), time: null }], false, 1],
])("the history is true again after %s", async (_, told, reconnects, nextStamp) => {
  const answers = { snapshot: { ...snapshot, deals_stamp: 1 }, history: told };
  const { broker, bridge } = expert(answers);
  // A malformed answer may make this read fail. What matters is only that nothing of it is left
  // for the next one.
  await broker.getHistory(30).catch(() => {});
  if (reconnects) bridge.connectedAt = new Date();
  Object.assign(answers, { snapshot: { ...snapshot, deals_stamp: nextStamp }, history: [deal(1, NOW)] });
  expect(await broker.getHistory(30)).toEqual([deal(1, NOW)]);
});

test("a headline can't fill the screen", async () => {
  const { broker } = expert({ calendar: [{ event: `CPI\n\u202Ey/y ${"and more ".repeat(500)}` }, { event: null }] });
  const [long, none] = await broker.getCalendar({ from: 1, to: 5 });
  expect(long.event).toMatch(/^CPI y\/y and more .*…$/);
  // The limit of 120 characters includes the ellipsis.
  expect(long.event).toHaveLength(120);
  expect(none.event).toBe("");
});
