/*
 * Runs the money tools against simulated terminals and compares their answers with sums worked by
 * hand or with what the terminal itself books afterwards. One core serves the whole run: a USD
 * account and a cent account connect first, and later tests add accounts under other logins. A
 * call that names no account lands on account 1. Prices, faults and limits changed on the shared
 * accounts are put back when a test ends, since later cases count on gold at 4000. Order matters
 * as well, because trades made late in the run stay in the history.
 */
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { balanceAfter } from "../core/analysis/deals.ts";
import { unitsPerUsd } from "../core/broker/usd-rates.ts";
import { begin } from "../core/call/call.ts";
import { toUser } from "../shared/refusals/refusals.ts";
import type { Fault } from "../sim/terminal/faults.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";

let core: Awaited<ReturnType<typeof startCore>>;
/** One long of 0.5 lots from 4010, with a limit order below it; gold stands at 4000. */
let plain: SimulatedTerminal;
/**
 * An account in US cents, 100 USC to the dollar, that brings 60 days of deals with it.
 */
let cents: SimulatedTerminal;

const XAUUSD = { symbol: "xauusd" };
const ON_CENTS = { account: "2" };
/**
 * Gives the currency cases a login each, from 10 to 13, so that no case meets the positions of
 * another.
 */
let asked = 0;

beforeAll(async () => {
  core = await startCore();
  plain = await core.terminal({ login: 1, server: "Demo", utcOffset: 5.5 });
  cents = await core.terminal({ login: 2, currency: "USC", suffix: "c", lively: true, historyDays: 60, commission: 3 });
  // A spread of 20 points puts the ask at 4000.2, where a BUY enters. A SELL enters at the bid,
  // 4000.
  plain.setPrice("XAUUSD", 4000, 20);
  // Closes at the bid: 10 in price × 0.1 lot × 100 per lot makes the 100 USD of realized profit.
  // The export test reads the odd comment back.
  plain.close(plain.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, price: 3990, comment: "=1+1" }).ticket);
  // At 4000 this floats at -10 × 0.5 × 100 = -500 USD, the figure that several tests below rest
  // on.
  plain.open({ symbol: "XAUUSD", side: "BUY", volume: 0.5, price: 4010 });
  plain.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.5, price: 3950 });
});
afterAll(() => core.stop());

/**
 * The fault works at once. What plain.fault returns lifts it again, and that runs at the end of
 * the test, whether it passed or failed.
 */
const bend = (command: string, fault: Fault) => onTestFinished(plain.fault(command, fault));
const total = (rows: Record<string, number>[], key: string) => rows.reduce((sum, row) => sum + row[key], 0);

describe("what did I earn", () => {
  test("two months of deals add up to the broker's balance, by period and by group", async () => {
    // Needs a history without gaps: a difference of 0 means that the deals add up to the balance
    // that the broker states.
    const answer = await core.call("get_performance", { ...ON_CENTS, period: "daily" });
    expect(answer).toMatchObject({ currency: "USC", balance_check: { difference: 0 }, warnings: [] });
    expect(answer.overall.closed_trades).toBeGreaterThan(20);
    expect(total(answer.rows, "profit")).toBeCloseTo(answer.overall.net_profit, 2);
    const latest = await core.call("get_performance", { ...ON_CENTS, period: "daily", last: 2 });
    const { open_now } = latest;
    // The option last cuts the rows only, and the totals still cover the whole history. The
    // floating part is taken from the second answer, as it may have moved between the two calls.
    expect(latest).toEqual({ ...answer, open_now, rows: answer.rows.slice(-2) });

    const { closed_trades, groups } = await core.call("get_performance_breakdown", { ...ON_CENTS, by: "weekday" });
    expect(closed_trades).toBe(answer.overall.closed_trades);
    expect(total(groups, "net_profit")).toBeCloseTo(answer.overall.gross_profit - answer.overall.gross_loss, 2);
    // Zero days stands for the whole history, so the sum has to meet that of the weekday groups.
    // It is compared to one decimal only.
    const { realized_profit } = await core.call("get_trade_history", { ...ON_CENTS, days: 0 });
    expect(realized_profit).toBeCloseTo(total(groups, "net_profit"), 1);
  });

  test("what is open is told beside the closed trades, which may look good", async () => {
    const answer = await core.call("get_performance", { account: "1" });
    // The closed trade made 100 while the open one stands at -500. Net profit alone would hide
    // that.
    expect(answer).toMatchObject({ overall: { net_profit: 100 }, open_now: { floating: -500 } });
  });

  test.each([
    "get_performance",
    "get_performance_breakdown",
    "get_equity_curve",
    "render_performance_report",
    "render_breakdown_report",
  ])("%s says since when the last days count: the top bar has another today", async (tool) => {
    // One day means today by the broker's clock, from its midnight on, and not the last 24 hours.
    // The expected start is therefore cut from the server's own date.
    const { server_time } = await core.call("get_account_summary", { account: "1" });
    const { counted } = await core.call(tool, { account: "1", days: 1 });
    expect(counted.since_server_time).toBe(`${server_time.slice(0, 10)}T00:00:00Z`);
    expect(counted.note).toContain("00:00 WIB");
    // Without days nothing is left out, so there is no start to tell.
    expect(await core.call(tool, { account: "1" })).not.toHaveProperty("counted");
  });

  test.each(["hour", "weekday", "session"])("a breakdown by %s says that it goes by the opening", async (by) => {
    const { note } = await core.call("get_performance_breakdown", { ...ON_CENTS, by });
    expect(note).toContain("the position was opened");
  });

  test("hours come in Indonesian time where the broker's clock allows it", async () => {
    const whole = await core.call("get_performance_breakdown", { ...ON_CENTS, ...XAUUSD, by: "hour" });
    expect(whole).toMatchObject({ symbol: "XAUUSDc", server_utc_offset_hours: 3 });
    // WIB is UTC+7 and WIT is UTC+9, so a server at UTC+3 is 4 and 6 hours behind them. The
    // remainder by 24 carries over midnight: a group of 21:00 becomes 01:00 WIB.
    const { group, wib, wit } = whole.groups.at(-1);
    const later = (hours: number) => `${String((Number.parseInt(group, 10) + hours) % 24).padStart(2, "0")}:00`;
    expect([wib, wit]).toEqual([later(4), later(6)]);

    // At UTC+5.5 a full server hour falls on half an hour in Indonesia. The groups then keep the
    // server's time, and the wib field is left out instead of being rounded.
    const half = await core.call("get_performance_breakdown", { by: "hour" });
    expect(half).toMatchObject({ server_utc_offset_hours: 5.5, groups: [{ net_profit: 100 }] });
    expect(half.note).toContain("no WIB conversion");
    expect(half.groups[0]).not.toHaveProperty("wib");
  });

  test.each(["get_performance", "get_performance_breakdown", "get_exposure", "get_equity_curve"])(
    "%s answers for all accounts, each in its currency",
    async (tool) => {
      const { accounts } = await core.call(tool, { account: "all" });
      const currency = tool === "get_exposure" ? "account_currency" : "currency";
      // The array has to match in length too, so exactly two accounts may be connected here. Tests
      // that add an account without stopping it have to come later.
      expect(accounts).toMatchObject([{ result: { [currency]: "USD" } }, { result: { [currency]: "USC" } }]);
    },
  );
});

describe("how much may I risk", () => {
  // A lot of gold moves 100 USD per 1.00 in price. A stop 5 away loses 500 a lot, so 100 USD pay
  // for 0.2 lot. For the SELL, 100 / 300 = 0.3333 is cut down to 0.33 and loses 99. Where both
  // stops are given, sl_distance wins: 0.5 away would pay for 2 lots, and the limit leaves 1.
  test.each([
    [{ sl_distance: 5 }, { entry_price: 4000.2, stop_price: 3995.2, lots: 0.2, loss_at_stop_usd: 100, notes: [] }],
    [
      { side: "SELL", sl_price: 4003 },
      { lots: 0.33, exact_lots_before_rounding: 0.3333, loss_at_stop_usd: 99, loss_per_min_lot_usd: 3 },
    ],
    [
      { entry_price: 3000, sl_price: 2000, sl_distance: 0.5 },
      {
        lots: 1,
        loss_at_stop_usd: 50,
        notes: [
          "Sized for a stop at 2999.5, by sl_distance. With the stop at 2000 this lot loses another amount.",
          "The risk would pay for 2 lot, but the limit is 1 lot per order.",
        ],
      },
    ],
    [
      { sl_distance: 150 },
      {
        lots: 0,
        loss_at_stop_usd: 0,
        notes: ["The risk is too small for this stop: even the minimum lot 0.01 loses 150 USD."],
      },
    ],
    [
      { ...ON_CENTS, sl_distance: 100 },
      { loss_at_stop_usd: 100, loss_at_stop_account_currency: 10_000 },
    ],
  ])("100 USD with %j", async (stop, size) => {
    // The case is spread last, so its account or entry price takes the place of the defaults.
    expect(await core.call("calc_lot_size", { ...XAUUSD, risk_usd: 100, ...stop })).toMatchObject(size);
  });

  // A stop at 4000.2 is the entry of a BUY itself. Its distance is zero, which counts as no stop
  // given, since no size can be divided out of it.
  test.each([
    [{}, "Give sl_price or sl_distance"],
    [{ sl_price: 4000.2 }, "Give sl_price or sl_distance"],
    [{ sl_price: 4005, sl_distance: 5 }, "for a BUY the stop must be below the entry 4000.2"],
    [{ side: "SELL", sl_price: 3990 }, "for a SELL the stop must be above the entry 4000"],
  ])("no size for %j", async (stop, refusal) => {
    await expect(core.call("calc_lot_size", { ...XAUUSD, risk_usd: 100, ...stop })).rejects.toThrow(refusal);
  });

  test("no more is sized than one order may risk, though its loss would round to the limit", async () => {
    const { key } = core.rt.resolve("1");
    // The limits belong to the shared account 1. Saving null at the end brings back the defaults
    // that the other cases expect.
    core.rt.saveAccountLimits(key, { max_risk_per_trade_usd: 20 });
    onTestFinished(() => void core.rt.saveAccountLimits(key, null));
    // 0.02 lot would lose 0.02 × 100 × 10.002 = 20.004 USD, which reads as 20.00 but is above the
    // limit. The comparison has to use the unrounded loss, and so 0.01 lot is left.
    expect(
      await core.call("calc_lot_size", { ...XAUUSD, account: "1", risk_usd: 50, sl_distance: 10.002 }),
    ).toMatchObject({
      lots: 0.01,
      notes: ["Sized for 20 USD, not 50: that is the limit of risk per order."],
    });
  });

  test("nor more than the symbol takes in one order", async () => {
    const { key } = core.rt.resolve("1");
    // Lifts the account's own limit out of the way, so that the symbol's maximum of 20 lots is the
    // one that binds.
    core.rt.saveAccountLimits(key, { max_lot_per_order: 500 });
    onTestFinished(() => void core.rt.saveAccountLimits(key, null));
    const bitcoin = { symbol: "BTCUSD", account: "1", risk_usd: 10_000, sl_distance: 100 };
    // 10,000 USD over a stop 100 away pay for 100 lots, at 1 USD per lot and point of price.
    expect(await core.call("calc_lot_size", bitcoin)).toMatchObject({
      lots: 20,
      notes: ["The risk would pay for 100 lot, but the limit is 20 lot per order."],
    });
  });

  test("a limit below the symbol's smallest lot leaves none, whatever the risk would pay for", async () => {
    const info = await core.call("get_symbol_info", XAUUSD);
    // Takes the real answer and changes one field, so everything else about the symbol stays
    // plausible.
    bend("symbol_info", { answer: { ...info, volume_min: 2 } });
    const limit = "The limit of 1 lot per order is below the symbol's smallest lot, 2: no order of it can be sent.";
    // A lot loses 500 at this stop, so the risk pays for 2 and for 10 lots. Both reach the
    // smallest lot of 2, and still the limit of 1 lot leaves nothing to send.
    for (const risk_usd of [1000, 5000]) {
      expect(await core.call("calc_lot_size", { ...XAUUSD, risk_usd, sl_distance: 5 })).toMatchObject({
        lots: 0,
        loss_at_stop_usd: 0,
        notes: [limit],
      });
    }
  });

  test("a stop between two steps of the price is sized for the step on which its order gets it", async () => {
    const info = await core.call("get_symbol_info", XAUUSD);
    // With steps of 0.25 the stop at 3995.1 becomes 3995. That is 20 steps of 25 USD, or 500 a
    // lot, so 0.2 lot loses 100. Counted from 3995.1 the loss would be told as 98.
    bend("symbol_info", { answer: { ...info, tick_size: 0.25, tick_value: 25 } });
    expect(
      await core.call("calc_lot_size", { ...XAUUSD, risk_usd: 100, entry_price: 4000, sl_price: 3995.1 }),
    ).toMatchObject({ stop_price: 3995, lots: 0.2, loss_at_stop_usd: 100 });
  });

  test("a stop inside the spread is sized for the whole spread, which it loses", async () => {
    const { bid, ask } = await core.call("get_symbol_info", { symbol: "BTCUSD", account: "1" });
    const near = { symbol: "BTCUSD", account: "1", risk_usd: 1, sl_distance: 1 };
    const { exact_lots_before_rounding: lots, notes } = await core.call("calc_lot_size", near);
    // The stop is 1 away and the spread is wider. A BUY filled at the ask could be closed only at
    // the bid, so the divisor is the whole spread and not the distance asked for.
    expect(lots).toBeCloseTo(1 / (ask - bid), 3);
    expect(notes[0]).toContain("the order would be stopped out as it fills");
  });

  test("a stop nearer than the broker takes is told", async () => {
    const info = await core.call("get_symbol_info", XAUUSD);
    bend("symbol_info", { answer: { ...info, stops_level: 100 } });
    const sized = (sl_distance: number) => core.call("calc_lot_size", { ...XAUUSD, risk_usd: 50, sl_distance });
    // 100 points are 1.00 in price. At 0.9 the note appears and at exactly 1 it doesn't, so the
    // minimum itself is allowed.
    expect((await sized(0.9)).notes).toEqual([
      "SL is closer than the broker minimum distance (100 points, 1 in price)",
    ]);
    expect((await sized(1)).notes).toEqual([]);
  });

  test("a whole size comes out whole on an account in euros, whose rate has moved since it was learnt", async () => {
    const euros = await core.terminal({ login: 3, currency: "EUR" });
    const ask = { ...XAUUSD, account: "3", sl_distance: 10 };
    // The euro rate is learnt some time after the account connects. The call is repeated until a
    // rate is there, as the sums below can't be made without one.
    await vi.waitFor(() =>
      core.call("get_account_summary", { account: "3" }).then(() => expect(unitsPerUsd("EUR")).toBeGreaterThan(0)),
    );
    const info = await core.call("get_symbol_info", { ...XAUUSD, account: "3" });
    // Moves the tick value 0.03 percent away from the known rate. A lot would then lose about
    // 1000.3 USD, and 50 USD would pay for 0.04998 lot. Cutting that down gives 0.04, where the
    // user expects 0.05.
    onTestFinished(euros.fault("symbol_info", { answer: { ...info, tick_value: info.tick_value * 1.0003 } }));
    expect(await core.call("calc_lot_size", { ...ask, risk_usd: 50 })).toMatchObject({
      lots: 0.05,
      loss_at_stop_usd: 50,
    });
    // A symbol that tells quite another rate isn't believed.
    const odd = euros.fault("symbol_info", { answer: { ...info, contract_size: 10 * info.contract_size } });
    // 55 USD at 1000 a lot make 0.055, cut down to 0.05. The tenfold contract size must not change
    // that.
    expect((await core.call("calc_lot_size", { ...ask, risk_usd: 55 })).lots).toBe(0.05);
    odd();
    // What the tool tells as the loss of 0.07 lot is enough for 0.07 lot.
    const { loss_at_stop_usd } = await core.call("calc_lot_size", { ...ask, sl_distance: 3.333, risk_usd: 23.34 });
    // The plain sum for 0.07 lot is 0.07 × 333.3 = 23.331 USD. If that were told as 23.33 and the
    // size simply cut down, the told loss would come back as 0.06 lot.
    expect(await core.call("calc_lot_size", { ...ask, sl_distance: 3.333, risk_usd: loss_at_stop_usd })).toMatchObject({
      lots: 0.07,
    });
    // Their user reads it in euros, as the loss of a lot, and in the dollars that they have typed.
    const { loss_per_min_lot_usd, why } = await core.call("calc_lot_size", { ...ask, risk_usd: 1 });
    expect(loss_per_min_lot_usd).toBe(10);
    // The reason is kept apart from its wording. Only toUser turns it into Indonesian, with a
    // comma for decimals and the amount in both currencies.
    expect(why?.map(toUser)).toEqual([expect.stringMatching(/lot terkecil 0,01 pun rugi \d,\d\d EUR \(10 USD\)\.$/)]);
  });

  // A loss is converted at the rate that holds at the stop, not at today's. From 142.6 down to 120
  // a BUY loses 22.6 yen per dollar of volume: 0.188 USD at 120, but only 0.158 at 142.6. Sizing
  // by today's rate would risk too much. The euro account on EURUSD has the same effect, and
  // EURUSD in dollars is the plain case beside them.
  test.each([
    ["USD", "USDJPY", "BUY", 142.6, 120, 150],
    ["USD", "USDJPY", "SELL", 142.6, 160, 130],
    ["EUR", "EURUSD", "BUY", 1.1, 1, 1.2],
    ["USD", "EURUSD", "BUY", 1.1, 1, 1.2],
  ] as const)(
    "an account in %s that has %s as a %s from %d loses at its stop at %d what it was told",
    async (...row) => {
      const [currency, symbol, side, price, sl, tp] = row;
      const login = 10 + asked++;
      const terminal = await core.terminal({ login, currency, balance: 100_000 });
      terminal.setPrice(symbol, price, 0);
      const account = String(login);
      await vi.waitFor(() =>
        core.call("get_account_summary", { account }).then(() => expect(unitsPerUsd(currency)).toBeGreaterThan(0)),
      );
      const { key } = core.rt.resolve(account);
      // The default limits would cut the size or refuse the symbol before the sums are put to the
      // test.
      core.rt.saveAccountLimits(key, { max_risk_per_trade_usd: 1000, allowed_symbols: [symbol] });
      onTestFinished(() => void core.rt.saveAccountLimits(key, null));

      const size = await core.call("calc_lot_size", { symbol, account, side, risk_usd: 1000, sl_price: sl });
      const order = { symbol, account, side, type: "market", volume: size.lots, sl, tp };
      const told = await core.call("preview_order", order);
      // One step more than the size has to break the limit of 1000, which shows that the size was
      // the largest one allowed.
      await expect(core.call("preview_order", { ...order, volume: size.lots + 0.01 })).rejects.toThrow("1000");
      const { ticket } = terminal.open({ symbol, side, volume: size.lots });
      const moved = await core.call("preview_modify_position", { account, ticket, sl, tp });
      // The stop is written straight into the terminal's position, after the preview was taken.
      // The next price, exactly at the stop and without a spread, then closes it there.
      terminal.account.positions.get(ticket)!.sl = sl;
      terminal.setPrice(symbol, sl, 0);
      const lost = terminal.account.deals.at(-1)!.profit;
      expect(lost).toBeLessThan(0);
      // The loss from sizing is positive and the two previews give negative results, so the first
      // one is turned round before all three meet the booked deal.
      for (const loss of [-size.loss_at_stop_account_currency, told.loss_if_sl, moved.result_at_sl]) {
        expect(loss).toBeCloseTo(lost, 1);
      }
      expect(moved.result_at_tp).toBe(told.profit_if_tp);
    },
  );

  test("without a tick value nothing is sized, and no account is said to be safe", async () => {
    // The fault answers any symbol_info request with the same data, so the symbol's name has to be
    // changed along with the tick value.
    bend("symbol_info", {
      answer: { ...(await core.call("get_symbol_info", { symbol: "EURUSD" })), symbol: "GBPUSD", tick_value: 0 },
    });
    const refusal = "the broker gave no tick value for GBPUSD";
    await expect(core.call("calc_lot_size", { symbol: "GBPUSD", risk_usd: 5, sl_distance: 0.01 })).rejects.toThrow(
      refusal,
    );
    await expect(core.call("get_stress_test", { symbol: "GBPUSD" })).rejects.toThrow(refusal);
  });

  test("a symbol without a price, as on a holiday's morning, hides only itself", async () => {
    const closed = await core.terminal({ login: 4 });
    for (const symbol of ["XAUUSD", "BTCUSD"]) closed.open({ symbol, side: "BUY", volume: 0.01 });
    // The quotes stop only after both positions are open, as no position could be opened without a
    // price.
    closed.setSymbol("XAUUSD", { noTicks: true });
    const account = { account: "4" };
    expect(await core.call("get_exposure", account)).toMatchObject({
      per_symbol: [{ symbol: "BTCUSD" }],
      unvalued_symbols: ["XAUUSD"],
    });
    // The reports leave gold out and go on with BTCUSD. A test asked for gold itself has nothing
    // to work from and is refused.
    expect((await core.call("render_risk_report", account)).stop_out).toMatchObject([{ symbol: "BTCUSD" }]);
    expect(await core.call("get_stress_test", { symbol: "BTCUSD", ...account })).toMatchObject({
      rows: expect.arrayContaining([expect.objectContaining({ status: "ok" })]),
    });
    await expect(core.call("get_stress_test", { ...XAUUSD, ...account })).rejects.toThrow("no tick data");
  });

  test("an order that fills takes the margin that the terminal asks for it, whatever else is open", async () => {
    const mixed = await core.terminal({ login: 5 });
    const account = { account: "5" };
    mixed.setPrice("EURUSD", 1.1, 10);
    mixed.setPrice("US30", 48_400, 0);
    mixed.open({ symbol: "EURUSD", side: "BUY", volume: 1 });
    mixed.place({ symbol: "US30", type: "BUY_LIMIT", volume: 5, price: 48_200 });
    // This name hides vitest's own test within the case. It is a function so that the same
    // question can be asked again under the fault.
    const test = () => core.call("get_stress_test", { symbol: "US30", moves: [-300], ...account });
    // A fall of 300 from 48,400 ends at 48,100 and passes the limit order at 48,200. The level
    // therefore includes the margin of 5 lots that aren't open yet.
    const [{ margin_level_pct: level }] = (await test()).rows;
    // While the terminal refuses to tell the margin, the row says unknown instead of giving a
    // guess.
    const refused = mixed.fault("trade", { refuse: "No money" });
    expect((await test()).rows).toMatchObject([{ status: "unknown" }]);
    const { stop_out } = await core.call("render_risk_report", account);
    expect(stop_out).toContainEqual(expect.objectContaining({ symbol: "US30", note: expect.any(String) }));
    refused();

    // It fills at its own price.
    for (const bid of [48_200, 48_100]) mixed.setPrice("US30", bid);
    // The price went down in two steps, so the order has filled at 48,200. The level foretold may
    // differ from the terminal's by half a percent at most.
    expect(level / mixed.account.info().margin_level).toBeCloseTo(1, 2);
  });

  test("the grid report tells a winning grid where its profit ends, and a losing one the way to break even", async () => {
    const terminal = await core.terminal({ login: 8 });
    onTestFinished(() => terminal.stop());
    terminal.setPrice("XAUUSD", 4836, 0);
    terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.1 });
    const at = async (bid: number) => {
      terminal.setPrice("XAUUSD", bid, 0);
      const { file } = await core.call("render_grid_report", { account: "8", ...XAUUSD });
      return readFileSync(file, "utf8");
    };
    // The single SELL from 4836 breaks even there. At 4826 it is winning and the report names the
    // rise of 10 that would use the profit up; at 4846 it names the fall of 10 that is needed.
    expect(await at(4826)).toContain("Untung semua posisi habis bila harga naik 10,00 ke 4.836,00.");
    expect(await at(4846)).toContain("Harga perlu turun 10,00 ke 4.836,00 agar semua posisi impas.");
  });

  test("what is left of a hedge takes its margin, also while another symbol is open", async () => {
    const terminal = await core.terminal({ login: 18 });
    onTestFinished(() => terminal.stop());
    terminal.setPrice("XAUUSD", 4000, 20);
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.2 });
    // The take profit at 3960 lies on the way of the fall by 50, so the test ends with the BUY
    // alone and without its hedge.
    const { ticket } = terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.19, tp: 3960 });
    terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1 });
    const test = () => core.call("get_stress_test", { account: "18", ...XAUUSD, moves: [-50] });
    const { rows } = await test();
    // EURUSD loses its price, but gold has to be valued all the same.
    terminal.setSymbol("EURUSD", { noTicks: true });
    expect(await test()).toMatchObject({ rows: [{ status: "ok" }] });
    terminal.close(ticket);
    // Closing the SELL by hand leaves the same positions as the move did, so the terminal's margin
    // can stand beside the one foretold.
    expect(rows[0].margin / terminal.account.info().margin).toBeCloseTo(1, 2);
  });

  test("a stress test closes a grid at its total target, and sends the conditional orders", async () => {
    const terminal = await core.terminal({ login: 7 });
    onTestFinished(() => terminal.stop());
    const { equity } = terminal.account.info();
    const on = { account: "7", symbol: "EURUSD" };
    const order = { ...on, side: "BUY", volume: 0.1, sl: 1.05 };
    terminal.setPrice("EURUSD", 1.1, 0);
    // The grid has one BUY at 1.1 and a limit order at 1.099. As a basket it closes when all of it
    // together is 10 USD in profit.
    const grid = { kind: "limit", orders: 2, step: 0.001, sl_mode: "price", tp_mode: "basket", basket_profit: 10 };
    const { confirm_token } = await core.call("preview_grid", { ...order, ...grid });
    await core.call("confirm_trade", { confirm_token });
    await core.call("set_conditional_order", { ...order, condition: "price_below", level: 1.098, valid_minutes: 60 });
    // Upwards, 0.1 lot earns the 10 USD after 0.001, and the basket closes long before the move
    // ends. Downwards, at 1.09, the first position loses 100, which makes 270 with the two below.
    // The stop at 1.05 isn't reached.
    const { rows } = await core.call("get_stress_test", { ...on, moves: [0.01, -0.01] });
    // The limit order loses 90, the conditional one 80.
    expect(rows).toMatchObject([
      { equity: equity + 10, net_lots: 0 },
      { equity: equity - 270, net_lots: 0.3 },
    ]);
  });

  test("a Stop Limit that a move triggers only places a limit order, and fills nothing", async () => {
    const terminal = await core.terminal({ login: 9 });
    onTestFinished(() => terminal.stop());
    const on = { account: "9", ...XAUUSD };
    terminal.setPrice("XAUUSD", 4000, 0);
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
    // At 4010 this becomes a limit order at 4004. The price goes on to 4045, so that order waits
    // below the market and never fills.
    const order = { ...on, side: "BUY", type: "stop_limit", volume: 0.5, price: 4010, limit_price: 4004 };
    const { confirm_token } = await core.call("preview_order", order);
    await core.call("confirm_trade", { confirm_token });
    const { rows } = await core.call("get_stress_test", { ...on, moves: [45] });
    const grid = await core.call("analyze_grid", { ...on, target_price: 4045 });
    // Only the open 0.1 lot counts: 45 × 0.1 × 100 = 450. The order is listed as pending, but adds
    // nothing to the result.
    expect(grid).toMatchObject({ pending_orders: { count: 1 }, result_at_target: { result: 450 } });
    expect(grid).not.toHaveProperty("result_with_waiting_orders");

    // The price stops at the trigger first and then goes on, so that the terminal takes the same
    // path as the stress test.
    terminal.setPrice("XAUUSD", 4010, 0);
    terminal.setPrice("XAUUSD", 4045, 0);
    expect([...terminal.account.orders.values()]).toMatchObject([{ type: "BUY_LIMIT", price_open: 4004 }]);
    expect(rows).toMatchObject([{ filled_orders: 0, equity: terminal.account.info().equity }]);
  });

  test("an AI reads beside the profit of a close what the broker takes in commission, and beside a break-even", async () => {
    const terminal = await core.terminal({ login: 21, commission: 7 });
    onTestFinished(() => terminal.stop());
    const account = { account: "21" };
    const open = () => terminal.open({ symbol: "EURUSD", side: "BUY", volume: 1 }).ticket;
    const preview = (tool: string, input: object) =>
      begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...account, ...input }));
    terminal.setPrice("EURUSD", 1.1, 0);
    const tickets = [open(), open()];
    terminal.setPrice("EURUSD", 1.10004, 0);
    const many = () => preview("preview_close_positions", { tickets, only_profit: true });
    // Nothing has been closed on this account so far. The first closed trade, one line below, is
    // what brings the commission into the answers.
    expect(await many()).not.toHaveProperty("commission");
    terminal.close(open());
    // Two lots gain 0.00004 each, or 4 USD a lot. The broker takes 7 when a lot opens and 7 when
    // it closes, 28 for both. The profit is told without it, so 8 is in truth a loss of 20.
    expect(await many()).toMatchObject({ estimated_result: 8, commission: 28 });
    for (const tool of ["analyze_grid", "render_grid_report"]) {
      const { warnings } = await preview(tool, { symbol: "EURUSD" });
      expect(warnings).toContainEqual(expect.stringContaining("commission: about 28 USD"));
    }
    const half = { ticket: tickets[0], volume: 0.5 };
    // Half a lot carries half of both: 2 USD of profit and 7 of commission.
    expect(await preview("preview_close_position", half)).toMatchObject({ estimated_result: 2, commission: 7 });
    const [ticket] = tickets;
    const breakEven = await preview("preview_auto_stop", { ticket, be_trigger: 0.01 });
    // A break-even stop gives 0 by price alone, and the commission of 14 is still to be paid.
    expect(breakEven).toMatchObject({ result_at_break_even: 0, commission: 14 });
    expect(await preview("preview_modify_position", { ticket, sl: 1.0999 })).toMatchObject({ commission: 14 });

    const order = { symbol: "EURUSD", side: "BUY", risk_usd: 50 };
    const onTop = expect.stringContaining("comes on top of the loss at the stop: 14 USD");
    const sized = { lots: 1, loss_at_stop_usd: 50, notes: [onTop] };
    expect(await preview("calc_lot_size", { ...order, sl_distance: 0.0005 })).toMatchObject(sized);
    // The price stands at 1.10004, so this stop is 0.0005 away like the one above, and the size is
    // again 1 lot.
    const levels = { sl: 1.09954, tps: [1.11] };
    const place = () => preview("place_bracket_order", { ...order, ...levels });
    // The first call is turned down. The same call made once more goes through, so the order of
    // these two lines can't be changed.
    await expect(place()).rejects.toThrow("already");
    expect(await place()).toMatchObject({ sizing: { lots: 1, loss_at_stop: 50, note: onTop } });
  });

  test("the terminal's equity after a move is what the stress test and the grid said", async () => {
    // The deposit and the closed trade make a balance of 10,100. At 3980 the open 0.5 lot loses
    // 1500, which leaves 8600. At 3940 it loses 3500, and the limit order filled at 3950 loses 500
    // more, which leaves 6100.
    const { rows, stop_out_price } = await core.call("get_stress_test", { ...XAUUSD, moves: [-20, -60] });
    const grid = await core.call("analyze_grid", { ...XAUUSD, target_price: 3980 });
    expect(rows).toMatchObject([{ equity: 8600 }, { equity: 6100, filled_orders: 1, net_lots: 1 }]);
    expect(grid).toMatchObject({ breakeven_price_all: 4010, pending_orders: { count: 1 } });
    // The grid's rough estimate does not count the order that fills on the way.
    expect(stop_out_price).toBeGreaterThan(grid.stop_out_estimate.approx_price);
    // One percent is taken from the middle of the spread: 4000.1 × 0.01 × 0.5 lot × 100 = 2000.05.
    expect((await core.call("get_exposure")).per_symbol).toMatchObject([{ change_per_1pct_move: 2000.05 }]);

    plain.setPrice("XAUUSD", 3980, 20);
    // The account is shared, and tests below need gold back at 4000.
    onTestFinished(() => plain.setPrice("XAUUSD", 4000, 20));
    expect(plain.account.info()).toMatchObject({ equity: rows[0].equity, profit: grid.result_at_target.result });
  });
});

describe("what was my real drawdown", () => {
  test("the curve ends at the broker's balance and keeps its lowest point", async () => {
    // Ten points are asked for and up to 12 may come, as the curve must not lose its lowest point
    // or its end when it is thinned out.
    const answer = await core.call("get_equity_curve", { ...ON_CENTS, points: 10 });
    expect(answer).toMatchObject({ timeframe: "H4", unvalued_symbols: [] });
    expect(answer.curve.length).toBeLessThanOrEqual(12);
    expect(answer.curve.at(-1).balance).toBe(answer.now.balance);
    expect(answer.curve).toContainEqual(expect.objectContaining({ equity_low: answer.stats.min_equity }));
  });

  test("a hedge is worth in the curve what it is at the broker, which counts the spread of both its sides", async () => {
    const terminal = await core.terminal({ login: 77 });
    onTestFinished(() => terminal.offline());
    // Both sides are closed across the spread of 0.50, so each lot loses 50 USD and the pair 100.
    // A curve valued at the bid alone would show only the 50 of the BUY.
    terminal.setPrice("XAUUSD", 4000, 50);
    for (const side of ["BUY", "SELL"] as const) terminal.open({ symbol: "XAUUSD", side, volume: 1 });
    const { now, curve } = await core.call("get_equity_curve", { account: "77" });
    expect(now.floating).toBeLessThan(0);
    expect(curve.at(-1).equity).toBe(now.equity);
  });

  test.each([7, 0])("a balance in the curve of %d days is that of its time", async (days) => {
    const { curve } = await core.call("get_equity_curve", { ...ON_CENTS, days, points: 500 });
    // Works the balance out once more from the terminal's own deals. One booked in the very second
    // of a point counts only from the next point on.
    const balanceAt = (time: string) =>
      balanceAfter(cents.account.deals.filter((deal) => deal.time < Date.parse(time) / 1000));
    expect(curve).toEqual(
      curve.map((point: { time: string }) => ({ ...point, balance: expect.closeTo(balanceAt(point.time), 1) })),
    );
  });

  test("a fall that a short period shows is in every longer one, whose candles are coarser", async () => {
    const terminal = await core.terminal({ login: 6, lively: true, historyDays: 300 });
    onTestFinished(() => terminal.stop());
    const falls: number[] = [];
    // The periods run from short to long, and the 0 at the end is the whole history. A longer
    // period contains the shorter ones, so its largest fall can't be smaller, even if coarser
    // candles blur the path.
    for (const days of [7, 30, 38, 60, 157, 200, 0]) {
      falls.push((await core.call("get_equity_curve", { account: "6", days })).stats.max_drawdown);
    }
    // Equal neighbours are fine here; only a fall that shrinks with a longer period would change
    // the order.
    expect(falls).toEqual(falls.toSorted((a, b) => a - b));
  });

  test("recorded equity is the account's own", async () => {
    const row = { balance: 1, floating: 0, margin: 0, margin_level: null, positions: 0 };
    // Account 1 gets 7, 5 and 5, a minute apart. The lowest value comes twice, and the earlier
    // time is the one told. The 1 recorded under Other:9 must not become the minimum.
    for (const [i, equity] of [7, 5, 5].entries()) core.rt.equityLog.add({ ...row, time: i * 60, equity }, "Demo:1");
    core.rt.equityLog.add({ ...row, time: 30, equity: 1 }, "Other:9");
    expect((await core.call("get_equity_curve")).recorded).toMatchObject({
      since: "1970-01-01T00:00:00Z",
      min_equity: 5,
      min_equity_time: "1970-01-01T00:01:00Z",
    });
  });

  test("money paid in while the market is closed raises no doubt about the history", async () => {
    const { bid } = await core.call("get_symbol_info", { ...ON_CENTS, ...XAUUSD });
    // The last candle is two days old and the deposit comes after it, as on a weekend. The balance
    // no longer fits the one at that candle, yet the report must not warn that the two differ.
    const friday = { time: cents.market.clock.server() - 2 * 86_400, open: bid, high: bid, low: bid, close: bid };
    onTestFinished(cents.fault("candles", { answer: [{ ...friday, tick_volume: 1, spread: 1 }] }));
    cents.deposit(50_000);
    const { file } = await core.call("render_risk_report", ON_CENTS);
    expect(readFileSync(file, "utf8")).not.toContain("tidak sama dengan saldo akun");
  });

  test.each(["refused", "far from the quote"])("candles that are %s leave their symbol unvalued", async (how) => {
    // A candle at 9 while gold is quoted near 4000 can't be of the same instrument, so it isn't
    // used for a value.
    const stale = [
      { time: plain.market.clock.server() - 60, open: 9, high: 9, low: 9, close: 9, tick_volume: 1, spread: 1 },
    ];
    bend("candles", how === "refused" ? { refuse: "no history" } : { answer: stale });
    const { unvalued_symbols, unread_symbols } = await core.call("get_equity_curve");
    // Both cases leave gold without a value, but only the refused request is also listed as
    // unread.
    expect([unvalued_symbols, unread_symbols]).toEqual([["XAUUSD"], how === "refused" ? ["XAUUSD"] : undefined]);
  });

  test("what was traded before its broker renamed all symbols counts under their new names, but for one that is gone", async () => {
    const terminal = await core.terminal({ login: 9, suffix: ".r", lively: true, historyDays: 60 });
    onTestFinished(() => terminal.offline());
    // Turns the past deals back to names without a suffix, and US30 into a name that the broker
    // doesn't have. Only that last one may stay unvalued.
    for (const deal of terminal.account.deals) deal.symbol = deal.symbol.replace(".r", "").replace("US30", "GONE");
    const asked = { account: "9" };
    const { unvalued_symbols, unread_symbols } = await core.call("get_equity_curve", asked);
    expect([unvalued_symbols, unread_symbols]).toEqual([["GONE"], undefined]);
    // Counts the closings under the old name. The trade made next is booked on top, so the group
    // must hold gold + 1 under either name, and as one group.
    const gold = terminal.account.deals.filter(({ symbol, entry }) => symbol === "XAUUSD" && entry === "OUT").length;
    terminal.close(terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 }).ticket);
    for (const symbol of ["XAUUSD", "XAUUSD.r"]) {
      const { groups } = await core.call("get_performance_breakdown", { ...asked, symbol });
      expect(groups).toMatchObject([{ group: "XAUUSD.r", trades: gold + 1 }]);
    }
  });
});

describe("indicators", () => {
  test("they are the terminal's own, on the last closed bar", async () => {
    const asked = { ...ON_CENTS, ...XAUUSD, timeframe: "D1" };
    const answer = await core.call("get_indicators", { ...asked, studies: [{ type: "bb" }, { type: "sessions" }] });
    const own = async (name: string, params: number[]) => {
      // Three bars are read and the middle one is compared. The last is still forming and would
      // differ from one moment to the next.
      const { time, buffers } = await core.call("get_mt5_indicator", { ...asked, name, params, count: 3 });
      expect(time[1]).toBe(answer.last_closed_bar);
      return buffers[0][1];
    };
    // The sixth average in the list is the one over 200 bars. Comparing to one decimal leaves room
    // for rounding.
    expect(answer.moving_averages.values[5].value).toBeCloseTo(await own("sma", [200]), 1);
    expect(answer.rsi.value).toBeCloseTo(await own("rsi", [14]), 1);
    expect(answer.stochastic.k).toBeCloseTo(await own("stoch", [14, 3, 3]), 1);
    expect(answer.studies).toMatchObject([{ name: "BB 20 2" }, { type: "sessions" }]);
  });

  // More candles are read as the request needs a longer past: 260 by default and 760 with
  // exponential averages, which carry their early values along. A study over 400 bars takes it to
  // 1000.
  test.each([
    [{}, 260],
    [{ ma_type: "ema" }, 760],
    [{ ma_periods: [5], studies: [{ type: "sma", inputs: { src: "high" } }] }, 500],
    [{ studies: [{ type: "sma", inputs: { n: 400 } }] }, 1000],
    [{ timeframe: "M5", studies: [{ type: "pivots" }] }, 578],
  ])("%j reads %d candles", async (input, count) => {
    await core.call("get_indicators", { ...XAUUSD, ...input });
    // Looks at the last request that the terminal received, since the answer doesn't show how much
    // was read.
    expect(plain.commands("candles").at(-1)?.params).toMatchObject({ count: String(count) });
  });

  test("refusals", async () => {
    // A study that exists under this name is still refused as unknown, and the message lists the
    // ids that may be used.
    const hidden = core.call("get_indicators", { ...XAUUSD, studies: [{ type: "drawcheck" }] });
    await expect(hidden).rejects.toThrow('Unknown indicator "drawcheck". Built-in ids: sma, ');
    bend("candles", { answer: [] });
    await expect(core.call("get_indicators", XAUUSD)).rejects.toThrow("Not enough candles for XAUUSD H1");
  });

  test("a symbol goes with itself more than with any other", async () => {
    // xauusd and XAUUSDc are the same symbol on this account, so the three names give three pairs,
    // one of them gold with itself. That pair comes first with a correlation of 1.
    const { pairs } = await core.call("get_correlation", { ...ON_CENTS, symbols: ["eurusd", "xauusd", "XAUUSDc"] });
    expect(pairs).toHaveLength(3);
    expect(pairs[0]).toMatchObject({ a: "XAUUSDc", b: "XAUUSDc", correlation: 1, common_bars: 199 });
  });
});

describe("exports", () => {
  async function exported(input: Record<string, unknown>) {
    // Checks what all exports share, the folder, the size in bytes and the mark at the start, and
    // returns the lines without that mark, which takes three bytes in UTF-8.
    const { file, rows, bytes } = await core.call("export_data", input);
    expect(dirname(file)).toBe(join(core.folder, "reports", "exports"));
    const text = readFileSync(file);
    expect(text).toHaveLength(bytes);
    expect(text.toString("utf8", 0, 3), "so that a spreadsheet reads every letter").toBe("\uFEFF");
    return { file, rows, lines: text.toString("utf8", 3).split("\n") };
  }

  test("candles, over several pages", async () => {
    const { file, rows, lines } = await exported({ what: "candles", ...XAUUSD, count: 2500 });
    expect(file).toMatch(/XAUUSD-H1-\d{8}T\d{4}\.csv$/);
    // 2500 rows, the header and the empty string after the last line break make 2502. The set
    // drops duplicates, so a candle repeated where two pages meet would lower the count.
    expect([rows, new Set(lines).size, lines[0]]).toEqual([2500, 2502, "time,open,high,low,close,tick_volume,spread"]);
    await expect(core.call("export_data", { what: "candles" })).rejects.toThrow("candles need a symbol");
  });

  test("deals with their deposits; a comment is no formula, and an earlier file stays", async () => {
    const first = await exported({ what: "history" });
    // The deposit comes first. In the next line the comment =1+1 has an apostrophe in front, so a
    // spreadsheet shows it as text and doesn't work it out.
    expect(first.lines[1]).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d,.*,BALANCE,/);
    expect(first.lines[2]).toMatch(/,XAUUSD,BUY,IN,0.1,3990,.*,'=1\+1,.+:1,USD,MT5 server$/);
    // The time in a file's name goes to the minute, so two exports made in a row need something
    // more to keep the second from overwriting the first.
    expect((await exported({ what: "history" })).file).not.toBe(first.file);
    const { lines } = await exported({ what: "history", ...XAUUSD });
    // Asked for one symbol, the export leaves out the deposit, which belongs to none, and keeps
    // everything else as it was.
    expect(lines).toEqual(first.lines.toSpliced(1, 1));
  });

  test("deals name their first day, and say where the account has older ones than a file can hold", async () => {
    const terminal = await core.terminal({ login: 20, historyDays: 400 });
    onTestFinished(() => terminal.stop());
    const asked = (account: string) => core.call("export_data", { what: "history", days: 365, account });
    const { since_server_time, note } = await asked("20");
    const known = await core.call("get_trade_history", { days: 365, account: "20" });
    // The two calls count their 365 days back from slightly different moments, so the starts may
    // be up to a minute apart.
    expect(Math.abs(Date.parse(since_server_time) - Date.parse(known.since_server_time))).toBeLessThan(60_000);
    expect(note).toContain("older deals");
    expect(await asked("1")).not.toHaveProperty("note");
  });

  test.each([
    ["export_data", { what: "history" }],
    ["get_trade_history", { days: 0 }],
    ["get_trade_history", { days: 365 }],
  ])("%s says to an AI that the terminal may not hold all deals", async (tool, input) => {
    const asked = () => begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { account: "1", ...input }));
    expect(await asked()).not.toHaveProperty("warnings");
    // Leaves out the oldest deal, the deposit. The list is fixed before the trade below, so that
    // trade's deals are missing from it as well.
    const latest = plain.account.deals.slice(1);
    bend("history", { answer: latest });
    // This trade stays on the shared account after the test, once for each case, so nothing that
    // counts the deals of account 1 may come later.
    plain.close(plain.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 }).ticket);
    expect((await asked()).warnings).toEqual([expect.stringContaining("may not hold all deals")]);
  });

  test("the journal of a symbol, oldest first", async () => {
    await core.call("add_journal_note", { ...XAUUSD, note: 'early, "again" – é', tags: ["a", "b"] });
    await core.call("add_journal_note", { note: "of no symbol" });
    await core.call("add_journal_note", { ...XAUUSD, note: "-5 R", ticket: 9 });
    // Written by an AI, so the note gets the tag ai after its own. The user's notes don't.
    await begin({ kind: "ai", client: "mcp" }, () =>
      core.call("add_journal_note", { ...XAUUSD, note: "an AI's", tags: ["a"] }),
    );
    const { lines } = await exported({ what: "journal", ...XAUUSD });
    // The header, the empty last line and the changing times are taken off first. Quotes inside a
    // note are doubled, tags are joined by spaces, and -5 R gets an apostrophe like a formula. The
    // note without a symbol is left out.
    expect(lines.slice(1, -1).map((line) => line.replace(/^.*?Z,/, ""))).toEqual([
      'XAUUSD,,a b,"early, ""again"" – é",Demo:1,LIVE',
      "XAUUSD,9,,'-5 R,Demo:1,LIVE",
      "XAUUSD,,a ai,an AI's,Demo:1,LIVE",
    ]);
  });
});
