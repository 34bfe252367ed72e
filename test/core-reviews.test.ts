/*
 * Runs the core against a simulated MT5 terminal and checks what the daily report and the weekly
 * review tell of orders, closes, notes, alerts and automations. Before a test, a fresh core and
 * terminal are started with the date frozen, and the tests then feed them through the guard, the
 * audit log, pushed events or tool calls and read the report back. Three clocks meet here: UTC for
 * the system time, WIB for the bounds of a daily report, and the broker's clock for event times
 * and weeks. Most expected values follow from shifting a time between these.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { endUnsent } from "../core/automation/outcome.ts";
import { CUT_SHORT } from "../core/automation/records.ts";
import { begin, callerNamed } from "../core/call/call.ts";
import { renderDailyHtml } from "../core/report/daily-page.ts";
import { buildDailyReport, dailyFigures } from "../core/report/daily-report.ts";
import { weekStart } from "../core/report/weekly-review.ts";
import { outcome } from "../main/tasks/outcome.ts";
import { because } from "../shared/refusals/refusals.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";
import { until } from "./harness.ts";
import "./owners-call.ts";

const ACCOUNT = "Demo:1";
const BUY = { symbol: "XAUUSD", side: "BUY", volume: 0.1 } as const;
/**
 * Seconds, as events carry them. For an event the text is read on the broker's clock, so 20:00 "Z"
 * in such a call means 17:00 UTC while the broker is three hours ahead.
 */
const unix = (time: string) => Date.parse(time) / 1000;

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: SimulatedTerminal;

// Only Date is faked: it stands still until a test sets it, while real timers go on running, which
// the connection and the polling helpers need.
beforeEach(async () => {
  // In WIB it is Wednesday the 4th already; the broker's clock is three hours ahead of UTC.
  vi.useFakeTimers({ now: new Date("2026-03-03T23:30:00Z"), toFake: ["Date"] });
  core = await startCore();
  terminal = await core.terminal({ login: 1, server: "Demo", clock: () => Date.now() });
  // The second number is the spread in points: a BUY fills at 4000.2 and is closed at 4000, which
  // the profits further down rely on.
  terminal.setPrice("XAUUSD", 4000, 20);
});
afterEach(async () => {
  await core.stop();
  vi.useRealTimers();
});

const DAY = 86_400_000;
/**
 * Builds the report inside the account's context. The day is counted back from the faked date, so
 * the same call tells of another day once a test has moved the clock.
 */
const report = (daysAgo = 0) => core.rt.withAccount(ACCOUNT, () => buildDailyReport(core.rt, daysAgo));

test("the day's report tells what AIs did, and not what the user did", async () => {
  const { guard } = core.rt.resolve();
  // Made outside any named caller, so it counts as the user's own order and must be missing from
  // the actions expected below.
  await guard.quickOpen({ ...BUY, symbol: "EURUSD" });
  const { result } = await begin(callerNamed("mcp"), async () => {
    // Refused because 2 lots exceed the limit of 1. The error is swallowed so that the same caller
    // goes on to its next order, and the refusal still has to show up as a row.
    await guard.previewOpen({ ...BUY, type: "limit", price: 3900, volume: 2 }).catch(() => {});
    return guard.quickOpen(BUY);
  });
  begin(callerNamed("chat"), () =>
    core.rt.audit.record("unknown", { action: "close", request: { ticket: 7 }, account: ACCOUNT }),
  );
  const { confirm_token } = await begin(callerNamed("chat"), () => guard.previewOpen({ ...BUY, type: "market" }));
  // Confirmed outside the chat's call: the row comes out with a null source, yet is told, because
  // the order was prepared by an AI.
  await guard.confirm(confirm_token);
  begin(callerNamed("mcp"), () =>
    core.rt.audit.record("executed", { action: "basket", request: { id: 7, target: 5 }, account: ACCOUNT }),
  );
  await core.call("log_decision", { action: "bought", reasoning: "trend" });
  await core.call("add_journal_note", { note: "mine" });
  await core.call("save_trade_plan", {
    symbol: "XAUUSD",
    side: "BUY",
    entry_from: 3900,
    entry_to: 3950,
    sl: 3800,
    reasoning: "r",
  });
  await core.call("set_conditional_order", { ...BUY, condition: "close_above", level: 4100, sl: 4000 });
  await core.call("schedule_task", { prompt: "briefing", in_minutes: 5 });

  const data = await report();
  // toMatchObject wants arrays of equal length, so these seven actions are the whole list and an
  // eighth, such as the EURUSD order, would fail. Numbers are in Indonesian style: 4000.2 becomes
  // 4000,2.
  expect(data).toMatchObject({
    day: "2026-03-04",
    mode: "LIVE",
    paused: null,
    actions: [
      { action: "buka BUY 2 limit", outcome: "rejected", detail: "Lot 2 melebihi batas 1 lot per order." },
      { action: "buka BUY 0,1", outcome: "previewed", detail: "" },
      { source: "mcp", outcome: "executed", detail: `#${result.order} @ 4000,2` },
      { action: "tutup #7", outcome: "unknown" },
      { source: "chat", outcome: "previewed" },
      { source: null, action: "buka BUY 0,1", outcome: "executed" },
      { action: "target total grid", outcome: "executed" },
    ],
    plans: [{ entry: "3900 – 3950", status: "planned" }],
    automations: [{ what: "BUY 0,1 XAUUSD bila candle H1 menutup di atas 4100" }, { what: "briefing" }],
  });
  // Two opens were executed but only one counts as sent; the grid target counts as a change. The
  // user's own journal note isn't among the decisions, which leaves the logged one.
  expect(dailyFigures(data)).toMatchObject({
    orders: { sent: 1, changes: 1, refused: 1, prepared: 2, unknown: 1 },
    decisions: 1,
  });
  // The frozen moment lies in the 4th by WIB, so the 3rd must stay empty even though UTC still
  // calls it the 3rd.
  expect(await report(1)).toMatchObject({ day: "2026-03-03", actions: [], decisions: [], plans: [], automations: [] });
});

test("the day's report names what AIs did in words, also in the window, and how much of it was closed", async () => {
  const { audit } = core.rt;
  const row = { account: ACCOUNT, symbol: "*" };
  begin(callerNamed("mcp"), () => {
    audit.record("previewed", { ...row, action: "grid_modify", request: { sl: 1 } });
    audit.record("previewed", { ...row, action: "bulk_clear_sl", request: {} });
    audit.record("previewed", { ...row, token: "t", action: "grid_close", request: {} });
    const sent = [{ ticket: 7 }, { ticket: 8 }];
    audit.record("executed", { ...row, action: "close_many", request: { tickets: "7,8" }, detail: { sent } });
  });
  // Recorded without a caller but with the token of the grid_close preview above, as when a user
  // answers what an AI prepared.
  audit.record("rejected", { ...row, token: "t", action: "grid_action", request: { grid_id: 3 } });
  const done = { at: "2026-03-04T03:00:00Z", source: "mcp", ok: true, detail: "", scheduled: false };
  // Stands in for the window's own log of what AIs did there. The time, 03:00 UTC on the 4th, is
  // 10:00 WIB, within the reported day.
  core.rt.hooks.app = async () => [
    { ...done, op: "style_set", what: "style_set" },
    { ...done, op: "ui_click", what: "e2", ok: false },
    { ...done, op: "delete_alert", what: "XAUUSD" },
    { ...done, op: "undo", what: "Kembalikan", detail: "theme, chart, data 16, orders left 8" },
  ];
  // Tags become bars, so finding a phrase between two bars proves that it is the whole text of its
  // element and not a piece of a longer one.
  const page = renderDailyHtml(await report()).replace(/<[^>]*>/g, "|");
  expect(page).not.toContain("grid_action");
  for (const words of [
    "Grid: ubah SL/TP",
    "hapus SL",
    "beberapa simbol",
    "#7, #8",
    "Mengubah tampilan chart",
    "Mengklik tombol di aplikasi",
    "Menghapus alert: XAUUSD",
    "chart, pengaturan. 16 perubahan data. 8 order atau perubahan posisi darinya tidak dikembalikan",
  ])
    expect(page).toContain(`|${words}|`);
});

test("the morning's report tells what the night left undone, and never to try a lost order again", async () => {
  const { automations } = core.rt;
  const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1, comment: "" } as const;
  const condition = { type: "price_above", level: 4100 } as const;
  // 19:00 UTC is 02:00 WIB on the 4th. The automations are made at 15:00 UTC, still 22:00 WIB on
  // the 3rd, so they start on one day and end on the next.
  const night = Date.parse("2026-03-03T19:00:00Z");
  vi.setSystemTime("2026-03-03T15:00:00Z");
  const wait = () =>
    automations.add("conditional", ACCOUNT, { symbol: "XAUUSD", condition, order, after_bar: 0 }, "mcp", night);
  const [over, refused] = [wait(), wait()];
  const task = automations.add("task", ACCOUNT, { prompt: "briefing", repeat: "daily", runs: 0 }, "mcp", night);

  vi.setSystemTime(night);
  automations.claim(over.id, "pending", "expired");
  endUnsent(core.rt, refused, "refused", [because("conditional_passed", { level: 4100, price: 4200 })]);
  automations.patch(task.id, outcome(task, undefined, "missed: MT5 was not connected at its time", false, night));
  // The answer is dropped after the terminal has taken the request, and only for a real send: a
  // dry run has another flag and gets its answer. The order may therefore exist although the call
  // fails.
  terminal.fault("trade", { drop: "after", match: ({ dry }) => dry === "0" });
  await expect(begin(callerNamed("mcp"), () => core.rt.resolve().guard.quickOpen(BUY))).rejects.toThrow("MAY");

  vi.setSystemTime("2026-03-03T23:30:00Z");
  const data = await report();
  const missed = "Terakhir terlewat: MT5 tidak terhubung pada waktunya";
  expect(data.automations.map(({ status }) => status)).toEqual(["failed", "expired", missed]);
  expect(data.actions.at(-1)?.detail).toMatch(/^MT5 tidak menjawab. Order MUNGKIN sudah terkirim/);

  // What came later isn't told of that day, nor of the day before.
  const stored = automations.get(task.id) as typeof task;
  // Notes a successful run one day ahead and puts the task back to pending, so that the stored
  // state now holds something newer than the day reported above.
  automations.patch(task.id, {
    ...outcome(stored, undefined, "sent to the terminal AI", true, Date.now() + DAY),
    status: "pending",
  });
  vi.setSystemTime(Date.now() + DAY);
  automations.cancel(task.id);
  const states = async (daysAgo: number) => (await report(daysAgo)).automations.map(({ status }) => status);
  // Today is now the 5th. The two conditional orders ended the day before and drop out, which
  // leaves the task that ran and was then cancelled.
  expect(await states(0)).toEqual(["Sudah berjalan, jadwal dibatalkan"]);
  const { data: ran } = automations.get(task.id) as typeof task;
  automations.patch(task.id, { data: { ...ran, routine: "Emas malam" } });
  const unfinished = { what: "Putar rutinitas Emas malam", status: "Mungkin belum selesai, jadwal dibatalkan" };
  const asked = { prompt: "buy", repeat: "once", runs: 1, from_routine: "Emas malam" } as const;
  const handed = automations.add("task", ACCOUNT, asked, "user", Date.now());
  // Either a refused order or a run that was cut short makes the routine's own row say that it may
  // be unfinished. Data is rebuilt from the same base in each round, so one case can't hide the
  // other.
  for (const left of [{ refused: ["BUY"] }, { last_result: CUT_SHORT }]) {
    automations.patch(handed.id, { data: { ...asked, ...left } });
    expect((await report(0)).automations).toContainEqual(expect.objectContaining(unfinished));
  }
  // The 4th still reads as it did before the later run and the cancelling, and the 3rd shows the
  // automations as they stood before the night.
  expect(await states(1)).toEqual(["failed", "expired", missed]);
  expect(await states(2)).toEqual(["pending", "pending", "created"]);
});

test("an order that was found after a lost answer, and a close that turned out to be done, are told as done, once", async () => {
  const { audit } = core.rt;
  const request = { type: "market", side: "BUY", volume: 0.1 };
  const row = { symbol: "XAUUSD", account: ACCOUNT };
  begin(callerNamed("mcp"), () => {
    audit.record("unknown", { ...row, token: "lost", action: "open", request });
    audit.record("unknown", { ...row, token: "closes", action: "close", request: { ticket: 7 } });
  });
  // Settles the lost open by hand with ticket 12. The close is settled differently, by a later
  // executed record under the same token, and both ways must turn the unknown row into one
  // executed row instead of adding another.
  audit.lost.noteFound(ACCOUNT, audit.lost.unanswered(ACCOUNT).find(({ token }) => token === "lost")!, 12);
  audit.record("executed", { ...row, token: "closes", action: "close", request: { ticket: 7 } });
  const { actions } = await report();
  expect(actions).toMatchObject([{ outcome: "executed", detail: "#12" }, { outcome: "executed" }]);
});

test("an order that was filled in part, and a close, tell the lots that it was filled with, also while MT5 is away", async () => {
  const { guard } = core.rt.resolve();
  // The terminal now fills half of what is asked: 0.4 lots become 0.2, and the close of 0.1
  // becomes 0.05.
  terminal.account.filledPart = 0.5;
  await begin(callerNamed("mcp"), async () => {
    const { result } = await guard.quickOpen({ ...BUY, volume: 0.4 });
    const { confirm_token } = await guard.previewClose(result.order!, 0.1);
    await guard.confirm(confirm_token);
  });
  // Keeps the details of executed rows only, since the preview of the close is an action too and
  // would upset the comparison.
  const told = async () => (await report()).actions.flatMap((row) => (row.outcome === "executed" ? row.detail : []));
  const details = [/^#\d+ @ 4000,2\. Baru terisi 0,2 dari 0,4 lot\.$/, /\. Baru terisi 0,05 dari 0,1 lot\.$/].map(
    (text) => expect.stringMatching(text),
  );
  expect(await told()).toEqual(details);
  terminal.offline();
  // Going offline is noticed by the bridge a little later; reading at once could still test the
  // connected case.
  await until("the terminal is away", () => !core.rt.bridge.connected);
  expect(await told()).toEqual(details);
});

test("each close of a busy day counts", async () => {
  const close = { event: "deal", type: "BUY", entry: "OUT", profit: 1, time: unix("2026-03-03T20:00:00Z") };
  // The deals share one time and one profit and differ by number alone. Their time is 17:00 UTC,
  // the first second of the 4th in WIB.
  for (let deal = 1; deal <= 501; deal++) core.rt.events.addPushed({ ...close, deal }, ACCOUNT);
  expect(dailyFigures(await report()).closed).toMatchObject({ count: 501, net: 501 });
});

test("a close belongs to the day of its own time, also while the terminal is away", async () => {
  const close = {
    event: "deal",
    symbol: "XAUUSD",
    type: "BUY",
    entry: "OUT",
    profit: -12.5,
    swap: -0.3,
    commission: -0.7,
  };
  // The first is one second before midnight in WIB and belongs to the 3rd, the second is on
  // midnight and opens the 4th. The other two aren't closes to tell: one is an entry, the other
  // has no profit.
  for (const event of [
    { ...close, time: unix("2026-03-03T19:59:59Z") },
    { ...close, time: unix("2026-03-03T20:00:00Z") },
    { ...close, time: unix("2026-03-04T02:30:00Z"), entry: "IN" },
    { ...close, time: unix("2026-03-04T02:30:00Z"), profit: undefined },
  ]) {
    core.rt.events.addPushed(event, ACCOUNT);
  }
  // Profit includes swap and commission: -12.5 - 0.3 - 0.7 = -13.5. A BUY deal that goes out
  // closes a SELL position, hence the side, and a volume that the event lacks is told as 0.
  const closed = [{ at: "2026-03-03T17:00:00.000Z", symbol: "XAUUSD", side: "SELL", volume: 0, profit: -13.5 }];
  expect(await report()).toMatchObject({ closed, currency: "USD", warnings: [] });
  expect((await report(1)).closed).toMatchObject([{ at: "2026-03-03T16:59:59.000Z" }]);
  await terminal.offline();
  expect(await report()).toMatchObject({ closed, currency: "USD", warnings: [because("closes_unread")] });
});

test("the oldest day that a report may be about is whole, also on an account that has just been met", async () => {
  await terminal.offline();
  // 20:30 at the broker is 17:30 UTC, or 00:30 WIB on 2 February, exactly thirty days before 4
  // March. The trade opens and closes while the terminal is away, so the report has to get it from
  // history after reconnecting, which is why it is polled.
  const time = unix("2026-02-01T20:30:00Z");
  const position = terminal.open({ ...BUY, price: 4000, time });
  terminal.account.close(position, 0.1, 4001, "CLIENT", time + 60);
  await terminal.online();
  await expect.poll(async () => (await report(30)).closed).toMatchObject([{ at: "2026-02-01T17:31:00.000Z" }]);
});

test("after the broker's clock has changed, a day and a week before it keep what was theirs", async () => {
  // The broker is two hours ahead here: 19:20 on its clock is 17:20 UTC, 00:20 WIB on the 26th.
  // Read with three hours, it would slip to 16:20 UTC and into the 25th.
  vi.setSystemTime("2026-03-25T17:20:00Z");
  const close = { event: "deal", symbol: "XAUUSD", type: "SELL", entry: "OUT", profit: 30 };
  core.rt.events.addPushed({ ...close, time: unix("2026-03-25T19:20:00Z") }, ACCOUNT);
  // One of that week that the expert told an hour late.
  core.rt.events.addPushed({ ...close, time: unix("2026-03-25T18:20:00Z") }, ACCOUNT);
  // With two hours, 22:00 UTC on Sunday is Monday's midnight at the broker. With three, the note a
  // second earlier would wrongly join that week as well.
  core.rt.journal.add({ note: "Monday at the broker", account: ACCOUNT }, new Date("2026-03-22T22:00:00Z"));
  core.rt.journal.add({ note: "still Sunday", account: ACCOUNT }, new Date("2026-03-22T21:59:59Z"));

  vi.setSystemTime("2026-03-30T05:00:00Z");
  expect((await report(4)).closed).toMatchObject([{ at: "2026-03-25T17:20:00.000Z", profit: 30 }]);
  expect((await report(5)).closed).toMatchObject([{ at: "2026-03-25T16:20:00.000Z" }]);
  expect(await core.call("get_weekly_review", { weeks_ago: 1 })).toMatchObject({
    counted: expect.stringContaining("the broker's clock"),
    server_utc_offset_hours: 2,
    journal: [{ note: "Monday at the broker" }],
  });
});

test("a close is told with all that it cost", async () => {
  const other = await core.terminal({ login: 2, server: "Demo", clock: () => Date.now(), commission: 7 });
  other.setPrice("XAUUSD", 4000, 20);
  // A rise of 10 on 0.1 lot earns 100. Commission of 7 per lot is taken on the way in and out, 0.7
  // each, which leaves 98.6.
  other.close(other.open({ ...BUY, price: 3990 }).ticket);
  const closed = await until("the close", async () => {
    const data = await core.rt.withAccount("Demo:2", () => buildDailyReport(core.rt, 0));
    return data.closed.length > 0 && data.closed;
  });
  expect(closed).toMatchObject([{ side: "BUY", profit: 98.6 }]);
  const told = async () => (await core.call("get_events", { account: "Demo:2" })).events[0].data;
  expect(await told()).toMatchObject({ profit: 100, net: 98.6 });
  // The net must still be known forty days later, when the trade is long past.
  vi.setSystemTime(Date.now() + 40 * 86_400_000);
  expect(await told()).toMatchObject({ net: 98.6 });
});

test("the week runs from Monday to Monday on the broker's clock", async () => {
  // 2 March 2026 is a Monday. The bound is inclusive: one second earlier already belongs to the
  // week before, 604,800 seconds back.
  const monday = unix("2026-03-02T00:00:00Z");
  expect([weekStart(monday, 0), weekStart(monday - 1, 0), weekStart(monday, 1)]).toEqual([
    monday,
    monday - 604_800,
    monday - 604_800,
  ]);
  // Closed at 4000, these give 100, -100, 300 and 200, so 500 in total. They were opened a minute
  // before the week began and still count, by their close; from then to 02:30 on Wednesday is 3031
  // minutes.
  for (const price of [3990, 4010, 3970, 3980])
    terminal.close(terminal.open({ ...BUY, price, time: monday - 60 }).ticket);
  // Stays open, 1 above its price, and so adds 10 to equity but nothing to the closed trades or
  // the balance.
  terminal.open({ ...BUY, price: 3999 });
  core.rt.journal.add({ note: "Monday at the broker", account: ACCOUNT }, new Date("2026-03-01T21:00:00Z"));
  core.rt.journal.add({ note: "still Sunday", account: ACCOUNT }, new Date("2026-03-01T20:59:59Z"));
  core.rt.events.addPushed({ event: "alert", time: monday }, ACCOUNT);

  expect(await core.call("get_weekly_review")).toMatchObject({
    week: { from: "2026-03-02T00:00:00Z", to: "2026-03-09T00:00:00Z", in_progress: true },
    summary_usd: { profit: 500, end_balance: 10_500 },
    closed_trades: 4,
    by_side: [{ group: "BUY", wins: 3 }],
    best_trades: [{ result: 300, held_minutes: 3031 }, { result: 200 }, { result: 100 }],
    worst_trades: [{ result: -100 }],
    journal: [{ note: "Monday at the broker" }],
    alerts_and_auto_stops: [{ kind: "alert" }],
    open_now: { positions: 1, floating: 10, equity: 10_510 },
  });
  const empty = await core.call("get_weekly_review", { weeks_ago: 2 });
  expect(empty).toMatchObject({
    week: { in_progress: false },
    summary: null,
    end_balance: null,
    summary_usd: null,
    days: [],
    best_trades: [],
  });
  // The next week has no closes, so there is no summary, yet the balance is carried over. For the
  // empty week before the trades it was null.
  vi.setSystemTime("2026-03-11T09:30:00Z");
  expect(await core.call("get_weekly_review")).toMatchObject({ summary: null, end_balance: 10_500 });
});

test("an AI's many notes push none of the user's own out of the review, which counts what it leaves out", async () => {
  await core.call("add_journal_note", { note: "mine" });
  begin(callerNamed("mcp"), () => {
    for (let i = 0; i < 230; i++) core.rt.journal.add({ note: `${i}`, tags: ["ai"], account: ACCOUNT, by: "mcp" });
  });
  const { journal, not_shown } = await core.call("get_weekly_review");
  // 231 notes compete for 200 places. The user's is the oldest and would fall off by age, but it
  // stays and 31 of the AI's give way.
  expect([journal.length, journal[0].note, journal.at(-1)?.note]).toEqual([200, "229", "mine"]);
  expect(not_shown).toEqual({ journal: 31, events: 0 });
  const day = await report();
  // The daily list is cut to 200 as well, while the figure counts the full 230 and leaves the
  // user's note out.
  expect([day.decisions.length, dailyFigures(day).decisions]).toEqual([200, 230]);
});

test("an alert that has also rung at the expert, which keeps a copy of it, has fired once", async () => {
  const time = unix("2026-03-02T00:00:00Z");
  for (const id of [7, 8])
    core.rt.events.addPushed({ event: "alert", time, id, symbol: "XAUUSD", kind: "price_below" }, ACCOUNT);
  // The copy field names the expert's alert 7, so the two are told as one, under the window's
  // name. Alert 8 has no such counterpart and stays.
  core.rt.events.addPushed({ event: "app_alert", time, symbol: "XAUUSD", name: "Look", copy: 7 }, ACCOUNT);
  const { alerts_and_auto_stops: told } = await core.call("get_weekly_review");
  expect(told).toMatchObject([{ data: { name: "Look" } }, { data: { id: 8 } }]);
});

test("a busy week's deals and the window's alerts don't push the expert's out of the review", async () => {
  const monday = unix("2026-03-02T00:00:00Z");
  core.rt.events.addPushed({ event: "alert", time: monday }, ACCOUNT);
  for (let deal = 1; deal <= 200; deal++)
    core.rt.events.addPushed({ event: "deal", deal, time: monday + deal }, ACCOUNT);
  expect((await core.call("get_weekly_review")).alerts_and_auto_stops).toMatchObject([{ kind: "alert" }]);
  for (let i = 1; i <= 200; i++) core.rt.events.addPushed({ event: "app_alert", time: monday + i }, ACCOUNT);
  const { alerts_and_auto_stops: told, not_shown } = await core.call("get_weekly_review");
  // 201 alerts for 200 places: one of the window's is left out and counted, and the expert's stays
  // although it is the oldest.
  expect([told.length, told[0].kind, told.at(-1).kind, not_shown.events]).toEqual([200, "app_alert", "alert", 1]);
});
