/*
 * Puts questions about prices, news, history and costs to one running core and compares the
 * answers with figures that can be worked out by hand. Two simulated terminals are logged in for
 * the whole run: calls without an account reach the first, whose clock stands still, and account
 * "2" reaches the other. Tests bend what a terminal answers and register the way back, which runs
 * after each test, so that a changed answer does not leak into the next one.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { brokerCandles, walk } from "../core/analysis/testing.ts";
import type { CalendarEvent } from "../core/bridge/records.ts";
import { begin } from "../core/call/call.ts";
import type { Fault } from "../sim/terminal/faults.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";

/** A Wednesday at 10:00 of the broker's clock; it stands still. */
const NOW = Date.UTC(2025, 5, 11, 7);
/**
 * Seconds on the broker's clock, three hours ahead of UTC. Calendar events are timed on this
 * scale, so release(90) falls at 11:30.
 */
const SERVER_NOW = NOW / 1000 + 3 * 3600;
const GOLD = { symbol: "xauusd" };

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;
/** With an expert that can't quote many symbols at once, and a clock that runs. */
let older: SimulatedTerminal;
/**
 * Holds what must be put back after the running test; faults set directly on the older terminal
 * have to be added by hand.
 */
const undo: (() => void)[] = [];

const bend = (command: string, fault: Fault) => undo.push(terminal.fault(command, fault));
/**
 * The minutes from now also serve as the id, so two releases in one calendar need different
 * minutes.
 */
const release = (minutes: number, currency = "USD"): CalendarEvent => ({
  id: minutes,
  time: SERVER_NOW + minutes * 60,
  currency,
  event: "CPI",
  importance: "high",
  actual: null,
  forecast: 0.3,
  previous: 0.2,
});

/** The terminal tells these facts of gold in place of its own. */
async function goldWith(facts: object) {
  // The true facts are read first and then answered as a fixed copy. A fact passed as undefined
  // overwrites the one read, which is how a test takes it away.
  bend("symbol_info", { answer: { ...(await core.call("get_symbol_info", GOLD)), ...facts } });
}

beforeAll(async () => {
  core = await startCore();
  terminal = await core.terminal({ login: 1, suffix: "c", currency: "USC", clock: () => NOW });
  older = await core.terminal({ login: 2, ea: "1.21", utcOffset: 2 });
});
afterEach(() => {
  // splice(0) empties the list while handing out its content, so nothing is undone a second time
  // after a later test.
  for (const back of undo.splice(0)) back();
  terminal.setCalendar();
});
afterAll(() => core.stop());

describe("is gold trending, and where would I buy", () => {
  test("each is one call, with the news first among the warnings", async () => {
    // Of the three, one warning is left: the euro release does not concern gold against the
    // dollar, and 200 minutes is too far ahead. The remaining 90 minutes read as "1 jam 30 menit".
    terminal.setCalendar([release(90), release(30, "EUR"), release(200)]);
    const news = expect.stringContaining("USD 1 jam 30 menit lagi: “CPI”");
    // At 10:00 the last finished M15 candle is the one that opened at 09:45. The times carry a Z
    // but tell the broker's clock, as it is 07:00 in UTC.
    expect(await core.call("get_market_regime", { ...GOLD, timeframes: ["M15", "H4"] })).toMatchObject({
      symbol: "XAUUSDc",
      bias_timeframe: "H4",
      summary: expect.stringMatching(/^H4 .+, M15 .+ Bacaan: /),
      news_warnings: [news],
      timeframes: [{ timeframe: "M15", bars_used: 699, last_closed_time: "2025-06-11T09:45:00Z" }, { timeframe: "H4" }],
    });

    await goldWith({ spread: 5000 });
    const { zones, warnings, ask } = await core.call("find_entry_zones", { ...GOLD, max_zones: 2 });
    expect([warnings[0], warnings.at(-1)]).toEqual([news, "Spread lebar (5000 points) relatif terhadap ATR H1"]);
    expect(zones).toHaveLength(2);
    for (const { suggested_sl, entry_price, suggested_tp } of zones) {
      // These are zones for buying: the entry waits below the current ask, with the stop under it
      // and the target above it.
      expect([suggested_sl < entry_price, entry_price < ask, entry_price < suggested_tp]).toEqual([true, true, true]);
    }
  });

  test("a short history fails the regime, and only its own part of the rating", async () => {
    // The candle still forming does not count, so 46 candles leave 45 closed ones, short of the 60
    // needed. The match keeps the fault to H4, and H1 stays readable.
    bend("candles", { answer: walk(46, 1), match: ({ tf }) => tf === "H4" });
    await expect(core.call("get_market_regime", GOLD)).rejects.toThrow("H4: need at least 60 closed bars, got 45");
    const rating = (input: object) => core.call("get_technicals_rating", { ...GOLD, ...input });
    expect(await rating({ timeframes: ["H4", "H1"] })).toMatchObject({
      timeframes: [{ timeframe: "H4", error: "not enough history: 45 closed candles, 60 needed" }, { bars_used: 699 }],
      pivots: { formula: "classic", from_day: "2025-06-10T00:00:00Z", levels: { length: 7 } },
    });
    expect((await rating({ pivots: "camarilla" })).pivots.note).toContain("P is the day's close");
    expect(await rating({ pivots: "none" })).not.toHaveProperty("pivots");
    // One daily candle is the day still running, which leaves no finished day to take pivots from.
    bend("candles", { answer: walk(1, 1), match: ({ tf }) => tf === "D1" });
    expect((await rating({})).pivots).toEqual({ formula: "classic", error: "no finished day in the history yet" });
  });
});

test("a calendar without events tells how far it looked", async () => {
  // 33 hours ahead lies outside the 24 hours looked at by default and inside the 48 asked for
  // below.
  terminal.setCalendar([release(33 * 60)]);
  const { count, note } = await core.call("get_economic_calendar", GOLD);
  expect([count, note]).toEqual([0, expect.stringContaining("in the next 24 hours")]);
  expect(await core.call("get_economic_calendar", { ...GOLD, hours_ahead: 48 })).toMatchObject({ count: 1 });
});

test("the calendar keeps the events nearest to now, in the order of time", async () => {
  terminal.setCalendar([release(300), release(20, "EUR"), release(10), release(-30), release(-200)]);
  const calendar = (input: object) => core.call("get_economic_calendar", { hours_back: 4, ...input });
  // Four dollar releases fall in the window, and the limit keeps those at 10 and -30 minutes. They
  // are chosen by nearness but listed by time, so -30 comes first; count still tells all four.
  expect(await calendar({ ...GOLD, limit: 2 })).toMatchObject({
    symbol: "XAUUSDc",
    currencies: ["USD"],
    count: 4,
    truncated: true,
    note: expect.stringContaining("Only the 2 events nearest to now are listed, of 4."),
    events: [{ minutes_from_now: -30, time: "2025-06-11T09:30:00Z" }, { minutes_from_now: 10 }],
  });
  // Currencies that are named win over those of the symbol, which is why symbol comes back as
  // null.
  expect(await calendar({ ...GOLD, currencies: ["eur"] })).toMatchObject({
    symbol: null,
    currencies: ["EUR"],
    count: 1,
  });
  expect(await calendar({})).toMatchObject({ currencies: "all", count: 5 });

  terminal.setCalendar([{ ...release(20), importance: "moderate" }]);
  // The moderate release is not counted, yet the note has to mention it, or zero would read as no
  // news at all.
  const { count, note } = await begin({ kind: "ai", client: "mcp" }, () => calendar(GOLD));
  expect([count, note]).toEqual([0, expect.stringContaining("have 1 of less")]);
});

test("an AI that compares two ATRs hears which average each of them is", async () => {
  // Both calls start inside the same AI caller. A simple average forgets a wide candle once it
  // leaves the window, while Wilder's average fades it slowly, so the two can differ on the same
  // candles.
  const [scan, study] = await begin({ kind: "ai", client: "mcp" }, () =>
    Promise.all([
      core.call("scan_symbols", { symbols: ["XAUUSD"] }),
      core.call("get_indicators", { ...GOLD, studies: [{ type: "atr" }] }),
    ]),
  );
  expect(scan.atr_note).toMatch(/Wilder's average.* far apart/);
  expect(study.studies[0].note).toContain("simple average");
});

describe("many symbols", () => {
  test("one that can't be read stands beside the others, and never matches", async () => {
    bend("candles", { answer: walk(46, 1), match: ({ symbol }) => symbol === "GBPUSDc" });
    // The first symbol answers late on purpose: rows must follow the order asked, not the order of
    // arrival.
    bend("candles", { delay: 30, match: ({ symbol }) => symbol === "EURUSDc" });
    const symbols = ["eurusd", "NOPE", "GBPUSD", "XAUUSD", "USDJPY"];
    const { failed, rows } = await core.call("scan_symbols", { symbols, watchlist: "" });
    expect([failed, rows]).toMatchObject([
      2,
      [
        { symbol: "EURUSDc", spread_points: 8, change_pct: expect.any(Number), rsi: expect.any(Number) },
        { symbol: "NOPE", error: expect.stringContaining("NOPE") },
        {
          symbol: "GBPUSDc",
          error: expect.stringContaining("not enough history yet: 45 closed H1 candles, 60 needed"),
        },
        { symbol: "XAUUSDc" },
        { symbol: "USDJPYc" },
      ],
    ]);
    const filters = [
      { field: "spread_points", op: "lt", value: 15 },
      { field: "bid", op: "gt", value: 0 },
    ];
    // The five symbols divide into two matches, two that could not be read, and gold, which was
    // read but fails a filter and so appears in neither list. USDJPYc has the higher bid and comes
    // first.
    expect(await core.call("run_screener", { symbols, filters, sort_by: "bid" })).toMatchObject({
      scanned: 5,
      matches: [rows[4], rows[0]],
      not_read: [rows[1], rows[2]],
    });
  });

  test("Market Watch is cut to thirty, and says so", async () => {
    // The cut counts entries, even equal ones: 45 less 30 leaves 15.
    bend("symbols", { answer: new Array(45).fill({ symbol: "EURUSDc" }) });
    expect(await core.call("get_quotes")).toMatchObject({ source: "market watch", count: 30, left_out: 15 });
  });

  test("quotes take one request, and an old expert answers the same rows without it", async () => {
    const symbols = ["EURUSD", "NOPE"];
    // Marks the place in the terminal's command log, so that requests of earlier tests are not
    // counted.
    const before = terminal.commands().length;
    const { rows } = await core.call("get_quotes", { symbols });
    const asked = terminal
      .commands()
      .slice(before)
      .map(({ command }) => command);
    // Lookups in the symbol list are set aside; the prices themselves must come in a single
    // request, however many symbols are named.
    expect(asked.filter((command) => command !== "symbols")).toEqual(["quotes_many"]);
    expect(rows[0].change_pct).toBeCloseTo((rows[0].bid / rows[0].prev_close - 1) * 100, 2);
    const old = await core.call("get_quotes", { symbols, account: "2" });
    // Compares the field names and their order, including those of the row that failed.
    expect(old.rows.map(Object.keys)).toEqual(rows.map(Object.keys));
    const plain = await core.call("get_quotes", { symbols, account: "2", with_change: false });
    expect(Object.keys(plain.rows[0])).toEqual(["symbol", "bid", "ask", "spread_points", "digits"]);
    // An answer without the symbol becomes an error in its row, and the call as a whole still
    // succeeds.
    bend("quotes_many", { answer: [] });
    expect((await core.call("get_quotes", { symbols })).rows[0]).toEqual({
      symbol: "EURUSDc",
      error: "no answer for this symbol",
    });
  });

  test("a watchlist holds the account's own names, and only those that its broker offers", async () => {
    const quotes = (watchlist: string, symbols?: string[]) => core.call("get_quotes", { watchlist, symbols });
    // One unknown name refuses the whole save: the next call still finds no list at all.
    await expect(core.call("save_watchlist", { name: "Metals", symbols: ["XAUUSD", "NOPE"] })).rejects.toThrow(
      "not offered by this broker: NOPE.",
    );
    await expect(quotes("Metals")).rejects.toThrow("on this account; none are saved yet (save_watchlist)");
    await core.call("save_watchlist", { name: "Metals", symbols: ["XAUUSD", "xagusd", "EURUSD"] });
    // Saving under an existing name replaces the list and reports what dropped out.
    const fewer = await core.call("save_watchlist", { name: "Metals", symbols: ["XAUUSD", "xagusd"] });
    expect(fewer).toMatchObject({ removed: ["EURUSDc"] });
    // Names are matched regardless of case, here and in the calls below, while the answers show
    // the name as it was saved.
    await core.call("rename_watchlist", { name: "metals", new_name: "Shiny" });
    expect((await core.call("list_watchlists")).watchlists).toMatchObject([
      { name: "Shiny", symbols: ["XAUUSDc", "XAGUSDc"] },
    ]);
    expect((await core.call("list_watchlists", { account: "2" })).count).toBe(0);
    expect(await quotes("SHINY")).toMatchObject({ source: "watchlist Shiny", count: 2 });
    await expect(quotes("Metals")).rejects.toThrow('no watchlist named "Metals" on this account; saved: Shiny');
    await expect(quotes("Shiny", ["EURUSD"])).rejects.toThrow("give symbols or a watchlist, not both");
    // Here the name comes back as the caller wrote it, not as "Shiny".
    expect(await core.call("delete_watchlist", { name: "shiny" })).toEqual({ removed: true, which: "shiny" });
  });
});

describe("what the past tells", () => {
  test("seasonality reads as far back as its years need, and warns of too few", async () => {
    const before = terminal.commands("candles").length;
    // Four full years need five entries: the running 2025, then 2024 back to 2021.
    const { full_years, months, years, warning } = await core.call("get_seasonality", { ...GOLD, years: 4 });
    expect([full_years, months[0].of_years, years[0].year, years[4].year, warning]).toEqual([
      4,
      4,
      2025,
      2021,
      undefined,
    ]);
    expect(terminal.commands("candles").length - before).toBe(2);
    expect((await core.call("get_seasonality", { ...GOLD, years: 1 })).warning).toContain("Only 1 full year(s)");
    bend("candles", { answer: walk(20, 1) });
    await expect(core.call("get_seasonality", GOLD)).rejects.toThrow("XAUUSDc: only 20 daily candles in the history");
  });

  test("sessions and spreads are told in the user's hours", async () => {
    const input = { ...GOLD, account: "2" };
    // 60 days of 24 hourly candles make 1440.
    expect(await core.call("get_session_stats", { ...input, days: 60 })).toMatchObject({
      candles: 1440,
      server_utc_offset_hours: 2,
      sessions: { london: { utc_hours: "07:00-16:00" } },
    });
    // The candles open at 00:00 of a clock at UTC+2, which is 05:00 WIB (UTC+7). The spreads thus
    // belong to 05:00 (30), 06:00 (10), 07:00 (20), 08:00 (10) and 09:00 (50). The equal tens stay
    // in order of time, and the 99 of the last, unfinished candle is ignored, or 10:00 would be
    // the widest.
    const hours = walk(6, 1).map((candle, i) => ({ ...candle, spread: [30, 10, 20, 10, 50, 99][i] }));
    undo.push(older.fault("candles", { answer: hours }));
    expect(await core.call("get_spread_history", input)).toMatchObject({
      tightest_hours_wib: ["06:00", "08:00", "07:00"],
      widest_hours_wib: ["09:00", "05:00", "07:00"],
    });
    // With the same spread in every hour no hour stands out, so both lists must be empty.
    undo.push(older.fault("candles", { answer: walk(6, 1).map((candle) => ({ ...candle, spread: 20 })) }));
    expect(await core.call("get_spread_history", input)).toMatchObject({
      tightest_hours_wib: [],
      widest_hours_wib: [],
    });
  });

  test("structure and patterns count from the last closed candle", async () => {
    const { candles, swings, last_swing_high, ...found } = await core.call("get_market_structure", GOLD);
    expect(candles).toBe(300);
    expect(found.order_blocks_note).toContain("the last 8 breaks");
    expect(swings).toContainEqual(expect.objectContaining({ kind: "high", ...last_swing_high }));
    // Twenty equal candles are followed by a strong rise and then the candle still forming. The
    // rise is the last closed one, at index 20, hence 20:00 and zero bars ago.
    bend("candles", { answer: brokerCandles([...new Array(20).fill([10, 11, 9, 9.5]), [9.4, 12, 9, 11.5], 50]) });
    expect((await core.call("detect_patterns", GOLD)).patterns[0]).toMatchObject({
      side: "bullish",
      time: "2024-01-01T20:00:00Z",
      bars_ago: 0,
    });
  });

  test("a backtest lists its latest trades and says how far to trust it", async () => {
    const run = (input: object) => core.call("run_backtest", { ...GOLD, strategy: { name: "breakout" }, ...input });
    const { strategy, candles, last_trades, caution, note, to } = await run({ list_trades: 2 });
    expect([strategy.lookback, candles, last_trades.length, to]).toEqual([20, 2000, 2, "2025-06-11T10:00:00Z"]);
    expect(caution).toContain("Results are from past candles only");
    expect(note).toMatch(/Signals not taken .*: [1-9]/);
    expect(await run({ candles: 200, list_trades: 0 })).toMatchObject({
      last_trades: [],
      caution: expect.stringContaining("Fewer than 30"),
    });
    // Only fast is given, so the check must also cover the slow value that is filled in.
    await expect(run({ strategy: { name: "ma_cross", fast: 50 } })).rejects.toThrow("ma_cross needs fast below slow");
    // One candle short of the minimum, to hold the limit exactly.
    bend("candles", { answer: walk(99, 1) });
    await expect(run({})).rejects.toThrow("only 99 candles of XAUUSDc H1 are available; a backtest needs at least 100");
  });

  test("a grid backtest says what it lacked, and refuses a tiny step before it reads a candle", async () => {
    const run = (input = {}) =>
      core.call("run_grid_backtest", { ...GOLD, side: "BUY", upper: 102, lower: 99, step: 1, volume: 0.01, ...input });
    const cautions = (...words: string[]) => words.map((part) => expect.stringContaining(part));
    bend("candles", { answer: walk(420, 3) });
    // The levels are 99, 100, 101 and 102, and take follows the step of 1. A cycle earns 1 x 0.01
    // lots x 100 = 1. 420 hourly candles are 17.5 days, told as 17. The cautions must match in
    // number and order, so an extra one fails the test too.
    expect(await run()).toMatchObject({
      take: 1,
      spread_used: 0.18,
      capital: 10_000,
      currency: "USC",
      levels: 4,
      profit_per_cycle: 1,
      note_history: "The broker gave 420 of the 20000 candles asked for: that is all its history of XAUUSDc H1.",
      caution: cautions(
        "only 17 days",
        "The order of high",
        "Times are",
        "Not modelled",
        "Swap is an estimate",
        "far end",
      ),
    });
    // Without a swap rate the estimate must be null, as a zero would claim that holding costs
    // nothing.
    await goldWith({ swap_long: undefined });
    expect(await run({ lower: 90 })).toMatchObject({
      low_first: { swap_estimate: null },
      caution: cautions("only 17 days", "The order of high", "Times are", "Not modelled", "no swap estimate"),
    });
    // Any reading of candles would now fail with this text, so the other message below proves that
    // the step is checked first.
    bend("candles", { refuse: "read after all" });
    await expect(run({ step: 1e-9 })).rejects.toThrow("a grid here holds up to 2000");
  });
});

describe("what a position would cost", () => {
  const position = { ...GOLD, side: "BUY", volume: 0.1 };

  test("margin is asked of the broker, or scaled from its smallest lot; nothing is ever sent", async () => {
    terminal.setPrice("XAUUSDc", 2000, 0);
    // Hands the price back to the simulation with a spread of 18, since later tests use the same
    // terminal.
    undo.push(() => terminal.setPrice("XAUUSDc", null, 18));
    // A tenth of a contract of 100, at 2000 and 1:500.
    expect(await core.call("calc_margin", position)).toMatchObject({
      margin_needed: 40,
      free_margin_after: 9960,
      enough: true,
      estimated: false,
    });
    // The smallest lot, 0.01, needs 4, and 100 lots are 10,000 times that: 40,000. From 10,000
    // this leaves -30,000, and 10,000 / 40,000 gives a level of 25 percent.
    expect(await core.call("calc_margin", { ...position, volume: 100 })).toMatchObject({
      margin_needed: 40_000,
      free_margin_after: -30_000,
      margin_level_after_pct: 25,
      enough: false,
      estimated: true,
    });
    bend("trade", { answer: { comment: "Market closed" } });
    await expect(core.call("calc_margin", position)).rejects.toThrow(
      'the broker gave no margin figures for XAUUSDc ("Market closed")',
    );
    // Margin is asked through the trade command, so this makes sure that no question went out as
    // an order. The counter covers the earlier tests on this terminal as well.
    expect(terminal.sent).toBe(0);
  });

  test("swap comes in the account's money and in dollars, and what isn't known is never told as none", async () => {
    // Three nights at -5.23 are -15.69 in cents, about -0.16 dollars.
    expect(await core.call("calc_swap", { ...position, nights: 3 })).toMatchObject({
      per_night_estimate: -5.23,
      total_estimate: -15.69,
      total_estimate_usd: -0.16,
      meaning: expect.stringContaining("a cost"),
    });
    // Both facts are missing at once: a BUY stumbles over the tick value, while a SELL must name
    // the missing swap.
    await goldWith({ tick_value: 0, swap_short: undefined });
    await expect(core.call("calc_swap", position)).rejects.toThrow("the broker gave no tick value for XAUUSDc: ");
    await expect(core.call("calc_swap", { ...position, side: "SELL" })).rejects.toThrow(
      "does not report the swap of XAUUSDc",
    );
  });
});
