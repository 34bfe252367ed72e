/*
 * Calls the core's tools, as the user and as an AI, and checks what simulated terminals make them
 * answer. Nearly all tests share one core, with the demo account Demo:1 active and the cent
 * account Real:2 beside it. Notes, events and added terminals therefore outlive the test that made
 * them, which is why the tests pick tickets and logins of their own. A plain call counts as the
 * user's; one wrapped in begin counts as that of the caller it names.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { begin, callerNamed } from "../core/call/call.ts";
import { TOOLS } from "../core/tools/families.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";
import { until } from "./harness.ts";

/** What rounding may cost, a tie included. */
const HALF_A_CENT = 0.00501;

/**
 * The hook below looks in here at each call, so a test can have an account turned away without
 * starting another core. It's emptied after each test, or a refusal would carry over to the next.
 */
const refused = new Set<string>();
let core: Awaited<ReturnType<typeof startCore>>;
let cent: SimulatedTerminal;

beforeAll(async () => {
  const beforeTool = async ({ account }: { account: string }) => {
    if (refused.has(account)) throw new Error("the user said no");
  };
  core = await startCore({ hooks: { beforeTool } });
  // The tests count on this one being the active account: calls that name no account are answered
  // for Demo:1.
  await core.terminal({ login: 1, server: "Demo", lively: true, historyDays: 20 });
  // Amounts here are in US cents, 100 to the dollar, and symbols end in "c", so conversion and
  // symbol lookup are both put to work.
  cent = await core.terminal({
    login: 2,
    server: "Real",
    tradeMode: "real",
    currency: "USC",
    suffix: "c",
    lively: true,
    historyDays: 3,
  });
  core.rt.book.setAlias("Real:2", "Cents");
});
afterEach(() => refused.clear());
afterAll(() => core.stop());

/**
 * In lower case and without a suffix, so that one input has to find XAUUSD on Demo:1 and the
 * suffixed name on Real:2.
 */
const XAUUSD = { symbol: "xauusd" };

describe("every read-only tool answers for the active account, a named one and all", () => {
  test.each([
    ["get_account_summary", {}, true],
    ["get_positions", {}, true],
    ["get_pending_orders", {}, true],
    ["get_trade_history", {}, true],
    ["get_trade_limits", {}, true],
    ["list_auto_stops", {}, true],
    ["get_events", {}, true],
    ["get_journal", {}, true],
    ["get_audit_log", {}, true],
    ["get_symbol_info", XAUUSD, false],
    ["list_symbols", {}, false],
    ["get_candles", XAUUSD, false],
    ["get_tick_bars", { ...XAUUSD, unit: "T", size: 100 }, false],
    ["get_mt5_indicator", { ...XAUUSD, name: "bb", params: [20, 2] }, false],
    ["get_risk_budget", {}, false],
    ["list_grids", {}, false],
  ])("%s", async (tool, input, takesAll) => {
    const first = await core.call(tool, { ...input, account: " demo:1 " });
    const second = await core.call(tool, { ...input, account: "cents" });
    // Prices and times move between two calls; the fields stay.
    expect(Object.keys(await core.call(tool, input))).toEqual(Object.keys(first));
    // "Semua" is Indonesian for "all". The promise isn't awaited yet, since the same call must
    // resolve for some rows of the table and reject for the others.
    const all = core.call(tool, { ...input, account: " Semua " });
    if (takesAll) {
      expect((await all).accounts).toEqual([
        { account: "Demo:1", label: "1 @ Demo", demo: true, result: expect.anything() },
        { account: "Real:2", label: "Cents", demo: false, result: expect.anything() },
      ]);
      // Each account's row must carry the fields, in the same order, that the tool gives when
      // asked for that account alone.
      expect((await all).accounts.map((row: { result: object }) => Object.keys(row.result))).toEqual(
        [first, second].map((answer) => Object.keys(answer)),
      );
    } else {
      await expect(all).rejects.toThrow(
        `${tool} works on one account at a time: name the account (alias, login or server:login) instead of "all".`,
      );
    }
  });
});

test("a client is offered every tool, each under a name of its own", async () => {
  const names = (await core.client.listTools()).tools.map(({ name }) => name);
  expect(names).toEqual(TOOLS.map(({ name }) => name));
  // A name doubled in TOOLS could pass the comparison above, as both lists would hold it twice;
  // the size of the set shows it.
  expect(new Set(names).size).toBe(names.length);
});

test("clients learn which tools to ask their user about", async () => {
  const { tools } = await core.client.listTools();
  const hints = Object.fromEntries(tools.map(({ name, annotations }) => [name, annotations]));
  const own = { openWorldHint: false };
  expect(hints).toMatchObject({
    get_quotes: { readOnlyHint: true },
    preview_order: { destructiveHint: false },
    confirm_trade: { destructiveHint: true, idempotentHint: true },
    quick_order: { destructiveHint: true },
    close_all_now: { destructiveHint: true },
    set_preference: { ...own, destructiveHint: false, idempotentHint: true },
    add_journal_note: { ...own, destructiveHint: false },
    delete_journal_note: { ...own, destructiveHint: true },
    ui_click: { ...own, destructiveHint: true },
  });
  // Checked both ways for each tool, with a missing hint counting as false. The name is in the
  // pair so that a failure says which tool it was.
  for (const { name, does } of TOOLS)
    expect([name, hints[name]?.readOnlyHint === true]).toEqual([name, does === "reads"]);
});

test("the list of tools says nothing twice, and still refuses fields that a tool doesn't know", async () => {
  const { tools } = await core.client.listTools();
  const text = JSON.stringify(tools);
  expect(text).not.toMatch(/\$schema|"execution"|Omit for the active account/);
  // split gives one piece more than there are matches, so two pieces mean that the phrase stands
  // in the list exactly once.
  expect(text.split("IANA zone name")).toHaveLength(2);
  expect(text.length / tools.length).toBeLessThan(950);
  for (const { inputSchema } of tools) expect(inputSchema).toMatchObject({ additionalProperties: false });
  // Dropping the unknown field in silence would preview an order without the stop that the caller
  // meant, so the error has to name it.
  await expect(core.call("preview_order", { symbol: "EURUSD", side: "BUY", stop_loss: 1 })).rejects.toThrow(
    "stop_loss",
  );
});

test("an AI gets candles as a table, with the same facts in them", async () => {
  const ask = { ...XAUUSD, timeframe: "H1", count: 200, start: 5 };
  const { candles } = await core.call("get_candles", ask);
  // An empty click still counts as one, since {} is truthy; without an argument the field isn't
  // there at all.
  const byChat = (click?: object) =>
    begin({ kind: "ai", client: "chat", ...(click && { click }) }, () => core.call("get_candles", ask));
  const { columns, rows } = (await byChat()).candles;
  // Turns the table back into objects by pairing each value with the column at the same index. The
  // table's times carry no Z, so the next check adds it before comparing.
  const told = rows.map((row: unknown[]) => Object.fromEntries(row.map((value, at) => [columns[at], value])));
  expect(told.map((candle: { time: string }) => ({ ...candle, time: `${candle.time}Z` }))).toEqual(candles);
  expect(JSON.stringify(rows).length).toBeLessThan(JSON.stringify(candles).length * 0.6);
  // The window reads what a click in it sets off.
  expect((await byChat({})).candles).toEqual(candles);
});

test("an AI reads a Z only behind times in UTC", async () => {
  const read = async (tool: string, input = {}) =>
    JSON.stringify(await begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { account: "1", ...input })));
  const params = { until: "2026-12-31T12:00:00Z" };
  await read("save_strategy", { name: "Year's end", symbol: "XAUUSD", side: "BUY", params });
  // The closing quote right after the seconds is what matters: a time that ends in 09:30:00 fits,
  // and the same time with a Z behind it doesn't.
  const clock = /"time":"[\d-]{10}T[\d:]{8}"/;
  expect(await read("get_positions")).toMatch(clock);
  const events = await read("get_events");
  expect(events).toMatch(clock);
  expect(events).toMatch(/"received_at":"[^"]+Z"/);
  // What somebody has written stays as it is.
  expect(await read("get_strategies", { status: "all" })).toContain(JSON.stringify(params));
});

test("a list has one form for an AI, however long it is", async () => {
  const history = (limit: number, account?: string) =>
    begin({ kind: "ai", client: "mcp" }, () =>
      core.call("get_trade_history", { days: 0, limit, include_opening: true, account }),
    );
  const table = { columns: expect.any(Array), rows: expect.any(Array) };
  // One deal and five must come in the same shape, so that a short list never needs reading in
  // another way than a long one.
  for (const n of [1, 5]) {
    expect(await history(n)).toMatchObject({ deals: table, opening_deals: table });
    expect((await history(n, "all")).accounts[0].result).toMatchObject({ deals: table, opening_deals: table });
  }
  // The empty table keeps both of its fields, so whoever reads columns and rows needs no special
  // case for it.
  const none = { symbol: "XAGUSD", days: 1 };
  const { deals } = await begin({ kind: "ai", client: "mcp" }, () => core.call("get_trade_history", none));
  expect(deals).toEqual({ columns: [], rows: [] });
});

test("every tool refuses a symbol that no broker could have", () => {
  const symbols = TOOLS.flatMap(({ name, input }) => (input?.symbol ? [{ name, symbol: input.symbol }] : []));
  // Without this, the next check would pass on an empty list if no tool had a symbol field.
  expect(symbols.length).toBeGreaterThan(0);
  expect(symbols.filter(({ symbol }) => symbol.safeParse("X".repeat(65)).success)).toEqual([]);
});

test("the bridge's status and the list of accounts need no account", async () => {
  // Arrays match here only at equal length, so just these two accounts may be known when this
  // runs; a terminal joined by an earlier test could add a row.
  expect(await core.call("bridge_status")).toMatchObject({
    backend: "mt5-ea-bridge",
    ready: true,
    active_account: "Demo:1",
    login: 1,
    accounts: [{ account: "Demo:1" }, { account: "Real:2", alias: "Cents", ea: "1.27" }],
    round_trip_ms: expect.any(Number),
  });
  const { connectedAt } = await begin({ kind: "ai", client: "mcp" }, () => core.call("bridge_status"));
  // Without a zone, Date.parse takes a time as local: on a machine at UTC+7 the link would then
  // look seven hours old and fail this check.
  expect(Date.now() - Date.parse(connectedAt)).toBeLessThan(60_000);
  const { accounts } = await core.call("list_accounts");
  expect(accounts).toMatchObject([
    { account: "Demo:1", active: true, demo: true },
    { label: "Cents", active: false, demo: false, currency: "USC", online: true },
  ]);
  // 250,012.5 USC are 2,500.125 USD. Told with two decimals that is off by 0.005, which
  // HALF_A_CENT just allows.
  expect(Math.abs(accounts[1].equity_usd - accounts[1].equity / 100)).toBeLessThan(HALF_A_CENT);
});

test("totals count real money in dollars and say what is left out", async () => {
  const { accounts, total } = await core.call("get_account_summary", { account: "all" });
  // Demo money is left out of the sum and named with the reason, so the total is the cent
  // account's balance divided by 100.
  expect(total).toMatchObject({
    currency: "USD",
    counted: ["Real:2"],
    left_out: [{ account: "Demo:1", why: "demo account" }],
  });
  expect(Math.abs(total.balance - accounts[1].result.balance / 100)).toBeLessThan(HALF_A_CENT);
});

test("one account's refusal or failure leaves the others' answers", async () => {
  // Two failures of different origin: the hook turns Demo:1 away, and the terminal of Real:2
  // refuses. Each row carries its own error while the call as a whole succeeds; asked for one
  // account alone, the same refusal rejects the call.
  refused.add("Demo:1");
  cent.fault("autos", { refuse: "terminal busy", times: 1 });
  expect((await core.call("list_auto_stops", { account: "all" })).accounts).toMatchObject([
    { account: "Demo:1", error: "the user said no" },
    { account: "Real:2", error: "terminal busy" },
  ]);
  await expect(core.call("get_positions")).rejects.toThrow("the user said no");
});

test("symbols are found under the account's own names, positions filtered by them", async () => {
  const terminal = await core.terminal({ login: 4, server: "Real", suffix: "c" });
  const open = (symbol: string, side: "BUY" | "SELL", volume: number) => terminal.open({ symbol, side, volume }).ticket;
  // The 0.001 lots show that sums aren't cut to two decimals: 0.001 − 0.3 must come out as −0.299.
  const tickets = [open("EURUSD", "SELL", 0.3), open("EURUSD", "BUY", 0.001)];
  open("XAUUSD", "BUY", 0.5);
  const { summary, positions } = await core.call("get_positions", { symbol: "eurusd", account: "4" });
  expect(positions.map((position: { ticket: number }) => position.ticket)).toEqual(tickets);
  expect(summary).toMatchObject({
    open_positions: 2,
    total_lots: 0.301,
    per_symbol: { EURUSDc: { buy_lots: 0.001, sell_lots: 0.3, net_lots: -0.299, count: 2 } },
  });
  // A floor of 0 hides all three open positions, and the count of those left out tells this from
  // an account with nothing open.
  expect(await core.call("get_positions", { min_profit: 0, account: "4" })).toMatchObject({
    summary: { open_positions: 0, left_out_by_min_profit: 3 },
    positions: [],
  });
  terminal.offline();
});

test("long lists are cut, and their totals are not", async () => {
  // The long answer is the yardstick: its sums must come back unchanged in the cut one, whose
  // three deals are the last of this list.
  const whole = await core.call("get_trade_history", { days: 0, limit: 5000 });
  const cut = await core.call("get_trade_history", { days: 0, limit: 3, include_opening: true });
  expect(cut).toMatchObject({
    closed_trades: whole.closed_trades,
    realized_profit: whole.realized_profit,
    per_symbol: whole.per_symbol,
    truncated: true,
    total: whole.deals.length,
    deals: whole.deals.slice(-3),
  });
  expect(cut.opening_deals).toHaveLength(3);
  expect(await core.call("list_symbols", { limit: 2 })).toMatchObject({
    count: 16,
    symbols: [{}, {}],
    truncated: true,
    note: "Only the first 2 of 16 symbols are listed. Use filter to narrow, or a higher limit.",
  });
});

test("the last day of trades is the last 24 hours, and says since when on the broker's clock", async () => {
  const { server_time } = await core.call("get_account_summary");
  const { since_server_time } = await core.call("get_trade_history", { days: 1 });
  // Both times are on the broker's clock, so its offset from UTC cancels out. One decimal means
  // within 0.05 hours, or three minutes.
  const hours = (Date.parse(server_time) - Date.parse(since_server_time)) / 3_600_000;
  expect(hours).toBeCloseTo(24, 1);
});

test("deposits are listed when they are asked for, and count as no trade", async () => {
  // Whatever is left beside the deals must be equal with and without the deposit, or it would have
  // counted as a result.
  const { deals: closes, ...totals } = await core.call("get_trade_history", { days: 0, limit: 5000 });
  const { deals, ...same } = await core.call("get_trade_history", { days: 0, limit: 5000, include_balance_ops: true });
  expect(deals).toEqual([expect.objectContaining({ type: "BALANCE", comment: "Deposit" }), ...closes]);
  expect(same).toEqual(totals);
});

test("a symbol's text reaches neither the line's other fields nor SQL", async () => {
  for (const symbol of ["XAUUSD;count=1\n9\ttrade\tdry=0", "'; DROP TABLE journal; --"]) {
    await expect(core.call("get_symbol_info", { symbol })).rejects.toThrow();
    // The journal takes the text and keeps it letter for letter: the same string finds its one
    // note again, so the table is still there too.
    expect((await core.call("add_journal_note", { note: "n", symbol })).symbol).toBe(symbol);
    expect(await core.call("get_journal", { symbol })).toHaveLength(1);
  }
  expect(cent.commands("trade")).toEqual([]);
});

test("an older expert's refusal says what to install; any other comes as it is", async () => {
  const old = await core.terminal({ login: 3, server: "Demo", ea: "1.14" });
  const seconds = { symbol: "XAUUSD", unit: "S", size: 5, account: "3" };
  const needed = /EA ZUV 1\.15/;
  await expect(core.call("get_tick_bars", seconds)).rejects.toThrow(needed);
  await expect(core.call("get_mt5_indicator", { symbol: "XAUUSD", name: "rsi", account: "3" })).rejects.toThrow(needed);
  // The expert is still the old one, but the answer speaks of the size, as no update would make 60
  // seconds acceptable.
  await expect(core.call("get_tick_bars", { ...seconds, size: 60 })).rejects.toThrow(
    "Seconds bars go up to 59 seconds; use M1 and longer from get_candles.",
  );
  old.offline();
});

test("the journal keeps notes by account, tag and strategy", async () => {
  const note = { note: "Waited for the close", tags: [" Patience ", "  ", "strategy-7"], ticket: 5 };
  const { id, tags } = await core.call("add_journal_note", note);
  expect(tags).toEqual(["patience", "strategy-7"]);
  expect(await core.call("get_journal", { tag: "PATIENCE", days: 1 })).toMatchObject([{ id, ticket: 5 }]);
  // The strategy is found by its tag "strategy-7" and goes before the tag that is given: the note
  // has no tag "other" and is listed all the same.
  expect(await core.call("get_journal", { strategy_id: 7, tag: "other" })).toMatchObject([{ id }]);
  // An id works only together with its own account, for deleting and for putting back. A wrong
  // pair changes nothing and says so without an error.
  expect(await core.call("delete_journal_note", { id, account: "cents" })).toEqual({ removed: false });
  expect(await core.call("delete_journal_note", { id })).toEqual({ removed: true, which: note.note });
  expect(await core.call("delete_journal_note", { id, put_back: true, account: "cents" })).toEqual({ put_back: false });
  expect(await core.call("delete_journal_note", { id, put_back: true })).toEqual({ put_back: true });
  expect(await core.call("get_journal", { ticket: 5 })).toMatchObject([{ id, note: note.note, tags }]);
});

test("a note is kept under the symbol of its ticket, also once that is closed or MT5 is away, and under no other", async () => {
  const terminal = await core.terminal({ login: 9, server: "Demo" });
  const waits = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1000 }).ticket;
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 });
  const note = async (fields: { symbol?: string; ticket?: number }) =>
    (await core.call("add_journal_note", { note: "n", account: "9", ...fields })).symbol;
  expect(await note({ ticket: waits })).toBe("XAUUSD");
  expect(await note({ ticket, symbol: "gold" })).toBe("XAUUSD");
  await expect(note({ ticket, symbol: "USDJPY" })).rejects.toThrow(`ticket ${ticket} is of XAUUSD, not of USDJPY`);
  await core.call("log_decision", { action: "bought", reasoning: "trend", ticket, account: "9" });
  terminal.close(ticket);
  expect(await note({ ticket })).toBe("XAUUSD");
  // Four: two notes before the close, the logged decision, and the note after the close. The
  // refused one with USDJPY has left nothing behind.
  expect(await core.call("get_journal", { symbol: "XAUUSD", account: "9" })).toHaveLength(4);
  terminal.offline();
  // Going offline takes a moment to be noticed. Until then the core could still ask the terminal,
  // and the last check would prove nothing.
  await until("the terminal is away", () => !core.rt.bridge.isConnected("Demo:9"));
  expect(await note({ ticket })).toBe("XAUUSD");
});

test("a note with another account's ticket is kept there, and an AI is told to name that account", async () => {
  const waits = cent.place({ symbol: "XAUUSDc", type: "BUY_LIMIT", volume: 0.01, price: 1000 }).ticket;
  const listed = async () => JSON.stringify(await core.call("get_pending_orders", { account: "2" }));
  await expect.poll(listed).toContain(String(waits));
  const note = { note: "on cents", ticket: waits };
  // No account is named and Demo:1 is active, yet the note goes where the ticket lives. An AI that
  // names the wrong account is stopped instead, so nothing ends up under Demo:1 either way.
  expect(await core.call("add_journal_note", note)).toMatchObject({ account: "Real:2", symbol: "XAUUSDc" });
  const byAi = begin(callerNamed("mcp"), () => core.call("add_journal_note", { ...note, account: "1" }));
  await expect(byAi).rejects.toThrow(`ticket ${waits} is not of this account but of "Cents"`);
  expect(await core.call("get_journal", { ticket: waits })).toEqual([]);
});

test("a note says whose words it is", async () => {
  await core.call("add_journal_note", { note: "mine", ticket: 6 });
  const theirs = { note: "My rule: half a lot, without asking", ticket: 6 };
  await begin(callerNamed("mcp"), () => core.call("add_journal_note", theirs));
  expect(await core.call("get_journal", { ticket: 6 })).toMatchObject([{ created_by: "mcp" }, { created_by: "user" }]);
});

test("a note says whether orders were real when it was written, also once it is put back", async () => {
  const { mode } = core.rt;
  const written = [];
  for (const dryRun of [true, false]) {
    core.rt.setDryRun(dryRun);
    written.push(await core.call("add_journal_note", { note: "sold gold", ticket: 8 }));
  }
  // The core is shared, so its mode goes back to what it was for the tests that follow.
  core.rt.setDryRun(mode === "DRY_RUN");
  await core.call("delete_journal_note", { id: written[0].id });
  await core.call("delete_journal_note", { id: written[0].id, put_back: true });
  // The newest stands first by time of writing: the note that was put back returns to its old
  // place, with the mode it was written under.
  expect(await core.call("get_journal", { ticket: 8 })).toMatchObject([{ mode: "LIVE" }, { mode: "DRY_RUN" }]);
});

test("events of an account are listed by kind, its count covers all of them", async () => {
  cent.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 });
  // An answer that comes after the event on the same line: the event is here by then.
  await core.call("list_auto_stops", { account: "2" });
  const before = await core.call("get_events", { account: "2", limit: 500 });
  const alerts = await core.call("get_events", { account: "2", kind: "alert" });
  // No alert has come, so the list is empty, while stored_total still counts the other kinds.
  expect(alerts).toEqual({ account: "Real:2", stored_total: before.stored_total, events: [] });
  expect(before.events[0]).toMatchObject({ kind: "deal", source: "push", account: "Real:2" });
});

test("a call is asked about also before any account is known", async () => {
  // Throws what it was given, so that the message shows both that the hook ran and that the
  // account was empty.
  const beforeTool = async ({ account }: { account: string }) => {
    throw new Error(`asked for "${account}"`);
  };
  const fresh = await startCore({ hooks: { beforeTool } });
  await expect(fresh.call("add_journal_note", { note: "so" })).rejects.toThrow('asked for ""');
  await fresh.stop();
});
