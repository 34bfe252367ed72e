/*
 * Makes report pages from a simulated terminal's deals and compares what a reader would see with
 * sums worked out here. Each test gets a core of its own, started after the date has been frozen.
 * connect then joins a terminal that runs on the same clock, the test gives it trades, orders or a
 * fault, and render calls the tool, reads the written page and strips it down to its text.
 * Expected sums are kept in whole cents, so the pages can be held to exact amounts.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { asProgram, begin, callerNamed } from "../core/call/call.ts";
import { APP_ALERT } from "../core/store/events.ts";
import { end } from "../core/team/moves/turns.ts";
import { setCoreLang } from "../core/text/ct.ts";
import { setLang } from "../shared/i18n/t.ts";
import { because } from "../shared/refusals/refusals.ts";
import type { SimulatedTerminal, TerminalOptions } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";

/**
 * These pages can be asked for without any input, so loops go over them by name. monthly_statement
 * is added where it's wanted, as is grid_report, which is given a symbol.
 */
const TOOLS = ["performance_report", "breakdown_report", "risk_report", "daily_report", "weekly_review"];

let core: Awaited<ReturnType<typeof startCore>>;

// Only Date is frozen; timers and file or network work run on, which the core needs to talk to its
// terminals. It has to happen before the core starts, so that periods and file names can be
// written out in the tests.
beforeEach(async () => {
  // A Wednesday.
  vi.useFakeTimers({ now: new Date("2026-01-14T09:30:00Z"), toFake: ["Date"] });
  core = await startCore();
  for (const speak of [setLang, setCoreLang]) speak("en");
});
afterEach(async () => {
  await core.stop();
  for (const speak of [setLang, setCoreLang]) speak("id");
  vi.useRealTimers();
});

/**
 * The terminal asks for the time through a function, so it follows when a test moves the clock.
 * The options come last and can replace the login and the server.
 */
const connect = (options: Partial<TerminalOptions> = {}) =>
  core.terminal({ login: 1, server: "Demo", clock: () => Date.now(), ...options });

/** The tool's answer, with the page's source and what a reader sees of it. */
async function render(name: string, input: Record<string, unknown> = {}) {
  const answer = await core.call(`render_${name}`, input);
  const source = readFileSync(answer.file, "utf8");
  // Scripts and styles go first, together with their content; were tags cut first, code would
  // stand in the text. A tag becomes a space, so neighbouring cells such as XAUUSD and BUY stay
  // two words.
  const text = source
    .replace(/<(script|style)[\s\S]*?<\/\1>/g, "")
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ");
  // Holds for each page that a test renders: no failed number and no unfilled placeholder such as
  // {name} may show. Only the main part is searched, since a script outside it may rightly contain
  // these.
  expect(source.slice(source.indexOf("<main>"), source.indexOf("</main>"))).not.toMatch(
    /NaN|Infinity|undefined|\{\w+\}/,
  );
  return { ...answer, source, text };
}

/**
 * Drops the sign, which signed and moved put back: −200280 gives "2,002.80", "−2,002.80" and "down
 * 2,002.80 USC". The minus is the typographic one, as on the pages, and not a hyphen.
 */
const money = (cents: number) => (Math.abs(cents) / 100).toLocaleString("en-US", { minimumFractionDigits: 2 });
const signed = (cents: number) => (cents < 0 ? "−" : "+") + money(cents);
const moved = (cents: number) => `${cents < 0 ? "down" : "up"} ${money(cents)} USC`;

type Deals = SimulatedTerminal["account"]["deals"];
/**
 * Rounded deal by deal before adding up, so that binary fractions can't build up over a long
 * history.
 */
const cents = (deals: Deals) =>
  deals.reduce((sum, { profit, swap, commission }) => sum + Math.round((profit + swap + commission) * 100), 0);

test("a deal that turned a position round counts with the lots that it closed", async () => {
  const terminal = await connect({ netting: true });
  terminal.setPrice("XAUUSD", 2350, 0);
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.4 });
  // On a netting account this sale first closes the 0.4 lots and then opens 0.2 the other way. The
  // deal itself says 0.6, so the pages must go by closed_volume and show a BUY trade of 0.40.
  terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.6 });
  const closed = async () => (await core.call("get_trade_history", { days: 1 })).deals;
  await vi.waitFor(async () => expect(await closed()).toMatchObject([{ volume: 0.6, closed_volume: 0.4 }]));
  await vi.waitFor(async () => expect((await render("daily_report")).text).toMatch(/XAUUSD +BUY +0\.40? /));
  expect((await render("weekly_review")).text).toMatch(/XAUUSD +BUY +0\.40? /);
});

test("the pages agree to the cent with the terminal's own deals", async () => {
  const terminal = await connect({ currency: "USC", historyDays: 90, commission: 3, lively: true });
  const all = terminal.account.deals;
  // The deposit has no symbol and drops out here. Results are summed over these deals, balances
  // over all of them.
  const traded = all.filter(({ symbol }) => symbol);
  // A day without a time is midnight UTC in milliseconds, while deals carry seconds. Periods built
  // on this include their first midnight and not their last, so no deal falls into two of them.
  const before = (day: string) => (deal: Deals[number]) => deal.time < Date.parse(day) / 1000;
  const between = (from: string, to: string) => traded.filter((deal) => !before(from)(deal) && before(to)(deal));

  const performance = await render("performance_report", { last: 2 });
  expect(performance).toMatchObject({ periods: 2, net_profit: cents(traded) / 100, warnings: [] });
  expect(performance.text).toContain(`Balance ${moved(cents(traded))} since 15 October 2025`);
  expect(performance.text).toContain(`Closing balance ${money(cents(all))}`);

  const statement = await render("monthly_statement", { months_ago: 1 });
  const december = between("2025-12-01", "2026-01-01");
  expect(statement.text).toContain(`December 2025: balance ${moved(cents(december))}`);
  const [start, end] = ["2025-12-01", "2026-01-01"].map((day) => money(cents(all.filter(before(day)))));
  expect(statement.text).toContain(`Balance from ${start} to ${end} USC`);
  expect(statement.text).toContain("In three currencies");
  expect(statement.text).not.toContain("when the report was made");
  expect(statement.trades).toBe(december.filter(({ entry }) => entry === "OUT").length);
  expect((await render("monthly_statement")).text).toContain("Equity when the report was made");
  await expect(render("monthly_statement", { month: "2999-01" })).rejects.toThrow("has not begun yet");

  const week = await render("weekly_review", { weeks_ago: 2 });
  expect(week.text).not.toContain("this week");
  expect(week.text).toContain(
    `Week of 29 December – 4 January: balance ${moved(cents(between("2025-12-29", "2026-01-05")))}`,
  );
  expect(week.text).not.toContain("still running");
  expect((await render("weekly_review")).text).toContain("The week is still running.");

  // A position counts once it has a closing deal, and then with its opening deals too, whose
  // commission would be missed if only "OUT" deals were added up. Costs of positions still open
  // stay out.
  const closed = new Set(traded.filter(({ entry }) => entry === "OUT").map((deal) => deal.position_id));
  const gold = traded.filter((deal) => deal.symbol === "XAUUSD" && closed.has(deal.position_id));
  const breakdown = await render("breakdown_report", { symbol: "xauusd", by: "side" });
  expect(breakdown.file).toMatch(/breakdown-XAUUSD-20260114T0930\.html$/);
  expect(breakdown.text).toContain(`Net profit ${signed(cents(gold))} USC`);

  expect((await render("risk_report")).text).toContain(`Balance ${money(cents(all))} USC`);
});

test("a balance that a deposit has raised isn't said to have moved by the trading result", async () => {
  const terminal = await connect();
  // Picks the words that open the headline. After the deposit the balance has grown by 9,000 that
  // no trade earned, so the page has to speak of the trading result.
  const headline = async () =>
    /Performance report.*? (Balance|Trading result) \S+/.exec((await render("performance_report")).text)?.[1];
  expect(await headline()).toBe("Balance");
  terminal.deposit(9000);
  expect(await headline()).toBe("Trading result");
});

test("what a loss wipes out is rounded once", async () => {
  const terminal = await connect();
  terminal.setPrice("XAUUSD", 4000, 0);
  // With the price at 4,000, these 0.1 lots win 100.00 and then lose 84.70. That is 0.847, shown
  // as 0.8; rounding to 0.85 first would make it 0.9.
  for (const price of [3990, 4008.47])
    terminal.close(terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, price }).ticket);
  expect((await render("performance_report")).text).toContain("One loss wipes out 0.8 ");
});

test("a terminal that holds only the latest deals still tells a period's true balances", async () => {
  const terminal = await connect({ historyDays: 90, commission: 3 });
  const all = terminal.account.deals;
  const before = (day: string) => all.filter(({ time }) => time < Date.parse(day) / 1000);
  // From here on the terminal leaves out its older deals, the deposit among them. A plain sum of
  // what it still sends would give wrong balances, so the expected ones come from the full list.
  terminal.fault("history", { answer: all.slice(before("2025-11-20").length) });
  const balances = ["2025-12-01", "2026-01-01", "2025-12-29"].map((day) => cents(before(day)) / 100);

  const statement = await render("monthly_statement", { month: "2025-12" });
  expect(statement.summary).toMatchObject({ start_balance: balances[0], end_balance: balances[1] });
  // The week asked for ends where the third day in the list begins, so its closing balance is
  // balances[2], the sum of the deals before that midnight.
  const week = await render("weekly_review", { weeks_ago: 3 });
  expect(week.text).toContain(`Closing balance of the week ${money(balances[2] * 100)}`);
  // Nothing tells that no later deal is missing.
  for (const { text } of [statement, week]) expect(text).toContain("may not hold all deals of this period");

  const { curve, ...equity } = await core.call("get_equity_curve");
  expect(curve[0].balance).toBeCloseTo(cents(before("2025-11-20")) / 100, 0);
  expect(equity.warnings).toHaveLength(1);
  for (const days of [0, 30])
    expect((await render("breakdown_report", { days })).text).toContain("may not have loaded");
});

test("where a trade's opening was paid for in another month, the page says why its sums differ", async () => {
  const terminal = await connect({ commission: 7 });
  terminal.setPrice("XAUUSD", 4000, 20);
  const time = Date.parse("2025-12-30T10:00:00Z") / 1000;
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.2, price: 4100, time });
  terminal.close(ticket);
  const why = "The total differs from the period";
  const { text, summary } = await render("monthly_statement");
  // −2,000.00 from the price and −1.40 commission for closing 0.2 lots. The other 1.40 was charged
  // in December, when the trade was opened, so the table by symbol shows −2,002.80 for the whole
  // trade.
  expect(summary.profit).toBe(-2001.4);
  expect(text).toContain(`By symbol ${why}`);
  expect(text).toContain("XAUUSD 1 0.0% −2,002.80");
  expect((await render("weekly_review")).text).toContain(why);
  expect((await render("monthly_statement", { month: "2025-12" })).text).not.toContain(why);
});

test("where a position stayed open overnight, the pages say why a day differs from what its closes made", async () => {
  const why = "Each cost counts on the day it was charged";
  const pages = async () => [await render("monthly_statement"), await render("weekly_review")];
  const terminal = await connect({ commission: 7 });
  const trade = (hoursAgo: number) => {
    const time = Math.floor(Date.now() / 1000) - hoursAgo * 3600;
    terminal.close(terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.2, time }).ticket);
  };
  trade(0);
  for (const { text } of await pages()) expect(text).not.toContain(why);
  // Opened 24 hours ago, so the commission for opening fell on the day before the close. The first
  // trade had both costs on one day, which leaves nothing to explain.
  trade(24);
  for (const { text } of await pages()) expect(text).toContain(why);
});

test("where money was taken out, the title tells the result and not the balance", async () => {
  const terminal = await connect({ historyDays: 90 });
  terminal.deposit(-500);
  for (const name of ["performance_report", "monthly_statement", "weekly_review"])
    expect((await render(name)).text).toMatch(/rading result [+−][\d,.]+ USD/);
});

test("a grid with its break-even, and the risk that it carries", async () => {
  const terminal = await connect();
  terminal.setPrice("XAUUSD", 4000, 20);
  await expect(render("grid_report", { symbol: "xauusd" })).rejects.toThrow(
    "No open positions or pending orders on XAUUSD",
  );
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.5, price: 3980 });
  expect((await render("grid_report", { symbol: "XAUUSD" })).text).toContain("no positions yet, floating 0.00 USD");

  // At 4,000 these are 30, 11 and 10 dollars down; times 0.1 lots of 100 ounces that makes
  // −510.00. Their average, 4,017, is the break-even, 17.00 above the price.
  for (const price of [4030, 4011, 4010]) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, price });
  const grid = await render("grid_report", { symbol: "XAUUSD" });
  expect(grid.text).toContain("0.30 lots BUY on XAUUSD, floating −510.00 USD");
  expect(grid.text).toContain("go up 17.00 to 4,017.00");
  expect(grid.text).toContain("Positions without a stop loss: 3 of 3.");
  expect(grid.text).toContain("too far away to draw");
  // For buys, a higher stop-out price is the nearer one. The page has to show the one from the
  // stress test, which lies above the tool's own approx_price.
  const { stop_out_price: stopOut } = await core.call("get_stress_test", { symbol: "XAUUSD" });
  expect(stopOut).toBeGreaterThan(grid.stop_out_estimate.approx_price);
  expect(grid.text).toContain(`Rough stop-out estimate at ${money(stopOut * 100)}`);
  // Bands of 5 dollars with count, lots and floating result: 4,011 and 4,010 share one and lose
  // 110 + 100. The last band holds no position, only the waiting order.
  expect(grid.text).toContain(
    "4,030 – 4,035 1 0.10 −300.00 0 0.00 4,010 – 4,015 2 0.20 −210.00 0 0.00 3,980 – 3,985 0",
  );
  expect((await render("risk_report")).text).toContain("Equity 9,490.00 USD, 5.1% below balance");

  // With a tick value of 0 a price move can't be turned into money. The page must name the symbol,
  // or a risk that can't be worked out would look like none.
  terminal.fault("symbol_info", { bend: (info) => Object.assign({}, info, { tick_value: 0 }) });
  const blind = await render("risk_report");
  expect(blind.text).toContain("no tick value: XAUUSD");
  expect(blind.text).not.toContain("Safe");
});

test("an order that may never protect makes no page call the account safe", async () => {
  const terminal = await connect();
  terminal.setPrice("XAUUSD", 4000, 20);
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.9 });
  // Once filled, this sale would offset the 0.9 lots bought. But its own stop lies just above, at
  // 3,985, and could close it again, so the pages must still state a stop-out and say that such
  // orders may not help.
  terminal.place({ symbol: "XAUUSD", type: "SELL_STOP", volume: 0.9, price: 3980, sl: 3985 });
  const pages = [await render("grid_report", { symbol: "XAUUSD" }), await render("risk_report")];
  for (const { text } of pages) {
    expect(text).toMatch(/stop-out (estimate|of XAUUSD) at 3,/);
    expect(text).toContain("Pending orders that protect your positions may not fill");
  }
});

test("the account's risk opens with the nearest stop-out", async () => {
  const terminal = await connect();
  terminal.setPrice("XAUUSD", 4000, 20);
  // Opened first and with more lots, yet listed second below: the order goes by how near the
  // stop-out is.
  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 1 });
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.9 });
  const { text, stop_out } = await render("risk_report");
  expect(text).toContain("Estimated stop-out of XAUUSD at 3,");
  expect(stop_out).toMatchObject([{ symbol: "XAUUSD" }, { symbol: "EURUSD" }]);
});

test("orders that wait alone are part of the account's risk", async () => {
  const terminal = await connect();
  terminal.setPrice("XAUUSD", 4000, 20);
  expect((await render("risk_report")).text).toContain("nothing to test");
  // At 3,960 all four have filled: 2 lots, 3,000 down. Each further dollar costs 200, so an
  // account of 10,000 would be used up near 3,925, and the stop-out belongs in the 3,900s.
  for (const price of [3990, 3980, 3970, 3960])
    terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.5, price });
  const { text } = await render("risk_report");
  expect(text).toContain("Estimated stop-out of XAUUSD at 3,9");
  expect(text).not.toContain("nothing to test");
});

test("the best of several is no part of a loss, and a trade's day can't be read as a month", async () => {
  const terminal = await connect();
  terminal.setPrice("XAUUSD", 4000, 20);
  terminal.setPrice("BTCUSD", 90_000, 20);
  // Gold wins 100.00 and bitcoin loses 500.00, so the best symbol is up while the sum is −400.00,
  // and the title has to keep the two apart.
  for (const [symbol, price] of [
    ["XAUUSD", 3990],
    ["BTCUSD", 95_000],
  ] as const)
    terminal.close(terminal.open({ symbol, side: "BUY", volume: 0.1, price }).ticket);
  expect((await render("breakdown_report")).text).toContain(
    "XAUUSD did best with +100.00 USD; all together −400.00 USD",
  );
  // Trade times go by the server's clock, here three hours ahead of the frozen 09:30 UTC.
  expect((await render("weekly_review")).text).toContain("14 Jan 12:30");
});

test("the week tells when an alert went off, however late the program heard of it", async () => {
  await connect({ currency: "USC" });
  // Stamped on the day before the one on which it is stored. The page must list the alert under
  // its own time and not under that of its arrival.
  const time = Date.parse("2026-01-13T08:15:00Z") / 1000;
  core.rt.events.addPushed(
    { event: "alert", kind: "equity_below", symbol: "", threshold: 2400, time },
    core.rt.active!,
  );
  const { text } = await render("weekly_review");
  expect(text).toContain("13 Jan 08:15, equity below 2,400.00 USC");
});

test("the week tells whose clock an alert's own text goes by", async () => {
  await connect();
  const text = "Triggered Jan 13, 15:15, while ZUV was not watching.";
  // The text says 15:15 while the event is stamped 08:15, so the page has to say that the two go
  // by different clocks.
  const fired = { event: APP_ALERT, time: Date.parse("2026-01-13T08:15:00Z") / 1000, name: "", text };
  core.rt.events.addPushed(fired, core.rt.active!);
  expect((await render("weekly_review")).text).toContain("MT5 server time. Times in the text of an alert are by the");
});

test("nobody is told that the EA moved no stop, as it may have done so unheard", async () => {
  await connect();
  const { text } = await render("weekly_review");
  // What happened while the app was closed isn't in the record, so an empty record proves nothing.
  // The page and both tools have to say so.
  expect(text).toContain("Stops that the EA moved while ZUV was closed");
  expect(text).toContain("no stop moved by the EA was recorded in the week.");
  expect((await core.call("get_weekly_review")).unrecorded).toContain("moved while this app was closed");
  expect((await core.call("get_events", { kind: "auto_sl" })).note).toContain("moved while this app was closed");
});

test("an account without a trade gets every page", async () => {
  await connect({ utcOffset: 5.5 }).then((terminal) => terminal.fault("history", { answer: [] }));
  const pages = await Promise.all([...TOOLS, "monthly_statement"].map((name) => render(name)));
  expect(pages.map(({ source }) => /<h1.*?>([^<>]+)</.exec(source)?.[1])).toEqual([
    "No transactions on this account yet",
    "No trades closed yet",
    "Equity 10,000.00 USD, same as balance",
    "AI did nothing on this day",
    "Week of 12–18 January: no transactions yet",
    "January 2026: no transactions",
  ]);
  expect(pages[0].text).toContain("There are no deals.");
});

test("an AI that only left an order for later didn't do nothing", async () => {
  await connect();
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, type: "market", comment: "" } as const;
  const data = { symbol: "XAUUSD", condition: { type: "price_above", level: 5000 }, order, after_bar: 0 } as const;
  const arm = (by: string) => core.rt.automations.add("conditional", "Demo:1", data, by, Date.now() + 60_000);
  // An order armed by the user isn't the AI's doing, while one armed by "mcp" is, though neither
  // has been sent. Hence "did nothing" gives way to "sent no orders".
  arm("user");
  expect((await render("daily_report")).text).toContain("AI did nothing on this day");
  arm("mcp");
  expect((await render("daily_report")).text).toContain("AI sent no orders");
});

test("an order that went out on another account than its own stands in the reports of both, and names both", async () => {
  await connect();
  await connect({ login: 2 });
  const [own, other] = ["Demo:1", "Demo:2"];
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, type: "market", comment: "" } as const;
  const data = { symbol: "XAUUSD", condition: { type: "price_above", level: 5000 }, order, after_bar: 0 } as const;
  const { automations } = core.rt;
  const { id } = automations.add("conditional", own, data, "user", Date.now());
  const why = [because("conditional_elsewhere", { id, on: other, of: own, sent: true })];
  const triggered_at = new Date(Date.now() + 24 * 60 * 60_000).toISOString();
  // The record says sent from the start, but triggered_at lies a day ahead. On the first day the
  // order is therefore still told as waiting, on its own account alone; a day later both accounts
  // tell where it went.
  automations.note(id, { status: "sent", data: { ...data, triggered_at, done_on: other, result: { order: 7, why } } });
  const told = async () => {
    const pages = await Promise.all(["1", "2"].map((account) => render("daily_report", { account })));
    return pages.map(({ text }) => /conditional order (BUY .*?) You/.exec(text)?.[1]);
  };
  expect(await told()).toEqual([expect.stringMatching(/waiting/), undefined]);
  vi.setSystemTime(triggered_at);
  expect(await told()).toEqual(Array(2).fill(expect.stringMatching(/sent it there, not on account .* sent$/)));
});

test("a day on which a scheduled case was opened tells how that ended", async () => {
  await connect();
  const { rt } = core;
  const team = { symbol: "XAUUSD", request: "buy gold" };
  const days = { "2026-01-14": "opening the team case" };
  rt.automations.add("task", "Demo:1", { prompt: "", repeat: "daily", runs: 1, team, days }, "user", Date.now());
  const asked = { ...team, mode: "auto", challenger: false, simulated: false, trigger: "task" } as const;
  const onDemo = <T>(work: () => T) => asProgram(work, rt.accounts.get("Demo:1"));
  const { id } = onDemo(() => rt.team.open(asked));
  // The page looks up the present state of the case: the same task entry reads "still running"
  // here and "Cancelled" once the case has been moved to its end.
  expect((await render("daily_report")).text).toMatch(
    new RegExp(`AI Trading Team, XAUUSD: buy gold .*case #${id}: still running`),
  );
  onDemo(() => rt.team.move(id, end("cancelled", "no")));
  const { text } = await render("daily_report");
  expect(text).toContain(`case #${id}: Cancelled`);
  expect(text).toContain("AI sent no orders");
});

test("an order of unknown fate is never told as none sent", async () => {
  await connect();
  begin(callerNamed("chat"), () => core.rt.audit.record("unknown", { action: "open", request: {}, account: "Demo:1" }));
  const { text } = await render("daily_report");
  expect(text).toContain("Orders by AI that may have been sent: 1, refused: 0");
  // The frozen 09:30 UTC is shown as 16:30: this line goes by a clock seven hours ahead, unlike
  // the trade times in the weekly review.
  expect(text).toContain("16:30 AI Chat open – uncertain");
});

test("what an AI did to a stop is told, and a change or a close is no order", async () => {
  await connect();
  // A stop of 0 stands for none, so a change from 4824 to 0 is told as removed.
  const detail = { order: 7, changed: { sl: { from: 4824, to: 0 } } };
  const change = { action: "modify", request: { ticket: 7 }, account: "Demo:1", detail };
  begin(callerNamed("chat"), () => {
    core.rt.audit.record("executed", change);
    core.rt.audit.record("executed", { ...change, action: "close", detail: { order: 8 } });
  });
  const { text, orders } = await render("daily_report");
  expect(text).toContain("change SL/TP #7 – sent SL 4824 removed");
  expect(text).toContain("AI sent no orders");
  expect(text).toContain("Closes by AI: 1.");
  expect(orders).toMatchObject({ sent: 0, closes: 1, changes: 1 });
});

test("a failed read and a month that there isn't leave no file", async () => {
  const terminal = await connect();
  await expect(render("monthly_statement", { month: "2026-13" })).rejects.toThrow("01 to 12");
  terminal.fault("history", { refuse: "no history" });
  for (const name of TOOLS.filter((name) => name !== "daily_report"))
    await expect(render(name)).rejects.toThrow("no history");
  // Even the folder is missing, so neither the refused month nor the failed reads got as far as
  // writing.
  expect(existsSync(core.rt.cfg.reportsDir)).toBe(false);
});

test("two accounts at once keep a file each", async () => {
  await connect();
  await connect({ login: 2 });
  // All three fall in the same minute, and file names are no finer than that. The other account
  // still gets a name of its own, while the page asked for twice ends up in one file.
  await Promise.all(["1", "2", "1"].map((account) => render("risk_report", { account })));
  expect(readdirSync(core.rt.cfg.reportsDir)).toEqual(["risk-20260114T0930-2.html", "risk-20260114T0930.html"]);
});

test("a page names its account as the window does, and tells when its money isn't real", async () => {
  const hidesNumbers = vi.spyOn(core.rt.hooks, "hidesNumbers").mockResolvedValue(false);
  // Some pages tell what was recorded, and the first record may come between the two readings of them.
  vi.spyOn(core.rt.equityLog, "add").mockReturnValue();
  const terminal = await connect({ login: 71_330_218, server: "Harbour-Main", name: "Euro Trader", historyDays: 40 });
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  const pages = [...TOOLS, "monthly_statement", "grid_report"];
  const input = (name: string) => (name === "grid_report" ? { symbol: "XAUUSD" } : {});
  const all = async () => {
    const sources: string[] = [];
    for (const name of pages) sources.push((await render(name, input(name))).source);
    return sources;
  };
  const named = (source: string) => /<p class="acct"[^>]*>.*account (.*)<\/p>/.exec(source)?.[1];
  const shown = await all();
  expect(new Set(shown.map(named))).toEqual(new Set(["71330218 (Harbour-Main), Demo", "Harbour-Main:71330218, Demo"]));

  hidesNumbers.mockResolvedValue(true);
  const hidden = await all();
  expect(new Set(hidden.map(named))).toEqual(new Set(["•••218, Demo"]));
  for (const source of hidden) expect(source).not.toMatch(/71330218|Harbour-Main|Euro Trader/);
  // Masks the open pages by hand and compares them whole, so hiding may change the account's name
  // and nothing else. The holder's field is dropped, not masked. The frozen clock is what makes
  // two runs comparable.
  const masked = shown.map((source) =>
    source
      .replaceAll(/71330218 \(Harbour-Main\)|Harbour-Main:71330218/g, "•••218")
      .replace('"holder":"Euro Trader",', ""),
  );
  expect(hidden).toEqual(masked);

  // Numbers are still hidden at this point, and the alias is shown all the same in place of the
  // masked login.
  core.rt.book.setAlias("Harbour-Main:71330218", "Main");
  expect(named((await render("risk_report")).source)).toBe("Main, Demo");
});
