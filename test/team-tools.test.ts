/*
 * Checks the rules that the team's tools keep when a case is opened, scheduled, worked on by the
 * roles, cancelled and reported. Apart from the first test, which compares lists of tool names,
 * each sets up its own core with `teamCore`, calls tools by name through `call`, and reads the
 * reply, the refusal or what was stored. Who is asking is set by wrapping a call in
 * `begin(callerNamed(...))`; a bare `call` counts as the user's own. Cases, tasks and prices stay
 * in the core for the whole of a test, so its steps depend on their order and use different
 * symbols to avoid a busy one.
 */
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { apart, begin, callerNamed } from "../core/call/call.ts";
import { closeDb, openDb } from "../core/store/db.ts";
import { addUsage, end, start } from "../core/team/moves/turns.ts";
import { roleTools } from "../core/team/roles.ts";
import { TOOLS } from "../core/tools/families.ts";
import { DECIDING_TOOLS } from "../core/tools/rights.ts";
import { teamTaskHooks } from "../main/tasks/team-hooks.ts";
import { teamBoard } from "../main/team/board.ts";
import { ToolHost } from "../main/tool-host.ts";
import { because, isLineFault } from "../shared/refusals/refusals.ts";
import type { Reason } from "../shared/refusals/wording.ts";
import { TEAM_DEFAULT } from "../shared/settings.ts";
import { AI_ROLES } from "../shared/team.ts";
import { teamCore } from "./team-core.ts";
import { GOLD_PLAN } from "./team-plan.ts";
import "./owners-call.ts";

vi.setConfig({ testTimeout: 20_000 });

/**
 * Untidy on purpose. The tool must find XAUUSD from the lower-case name, and cut the request down
 * to "look", one empty line and "now".
 */
const GOLD = { symbol: "xauusd", request: " look \r\n\n\n  now " };

test("every tool that a role is offered exists, and only the guard's reach the broker", () => {
  const offered = AI_ROLES.flatMap(roleTools);
  expect(offered.filter((name) => !TOOLS.some((tool) => tool.name === name))).toEqual([]);
  // `flatMap` keeps duplicates and the order of the roles, so the exact list also fails if a
  // second role is offered one of these tools.
  expect(offered.filter((name) => DECIDING_TOOLS.has(name))).toEqual(["guard_move_stop", "guard_close_position"]);
});

test("a case is opened by the user's settings, within the limits, and as a simulation where the team may not send", async () => {
  // With one case at a time and two a day, the first case is enough to reach the running limit,
  // and the one opened after its cancelling uses up the day.
  const settings = { ...TEAM_DEFAULT, mode: "advisor" as const, maxRunning: 1, dailyCases: 2 };
  // The hook reads this variable at each call, so setting it to undefined further down lifts the
  // block without a new core.
  let blocked: string | undefined = "paused";
  const hooks = { teamSettings: () => settings, teamSendOff: () => "no leave", teamBlocked: () => blocked };
  const { call, told } = await teamCore({ hooks });
  const open = (more = {}) => call("open_team_case", { ...GOLD, ...more });
  await expect(open()).rejects.toThrow("paused");
  blocked = undefined;
  await expect(open({ symbol: "NOPE" })).rejects.toThrow('no symbol "NOPE" on this account');
  const { id, ...opened } = await open({ origin: "alert" });
  expect(opened).toMatchObject({ symbol: "XAUUSD", mode: "advisor", simulated: true, trigger: "alert", turn: "app" });
  // The first note is the tidied request, and the second is why the case only simulates, in the
  // words that `teamSendOff` gave.
  expect(told(id)).toEqual(["look\n\nnow", "no leave"]);
  // Both limits on running work apply here, and the busy symbol is named first. Another symbol is
  // needed to get to the running count.
  await expect(open()).rejects.toThrow("already working on XAUUSD");
  await expect(open({ symbol: "EURUSD" })).rejects.toThrow("1 team cases are already running");

  // Cancelling frees the symbol and the running place, but the case still counts towards the day's
  // two.
  const cancelled = await begin(callerNamed("chat"), () => call("cancel_team_case", { id }));
  expect(cancelled.summary).toBe("Dibatalkan oleh AI (chat).");
  await open();
  // The second case still runs on XAUUSD, so this also shows that the daily limit is checked
  // before the busy symbol.
  await expect(open()).rejects.toThrow("the daily limit of 2 team cases");
  // Scheduling passes although the day is used up and the symbol is busy, since no case is opened
  // yet. The reply tells already now that the case would only simulate.
  expect(await open({ in_minutes: 5 })).toMatchObject({ scheduled: true, repeat: "once", only_simulates: "no leave" });
});

test("what AI Chat's user has written goes along with the work that it hands on, and holds the team's order", async () => {
  const {
    call,
    rt,
    told: notes,
  } = await teamCore({ hooks: { teamSettings: () => ({ ...TEAM_DEFAULT, mode: "auto" }) } });
  // `said` carries the user's own messages along with the call. The tool can then read a wish that
  // the AI left out of its arguments, as GOLD's request does here.
  const asked = <T>(question: string, work: () => T) => begin(callerNamed("chat"), work, { said: [question] });
  const open = (question: string, more = {}) => asked(question, () => call("open_team_case", { ...GOLD, ...more }));
  // The settings say auto, so a case that its user sets to advisor gets a note that it runs that
  // way.
  const own = await call("open_team_case", { ...GOLD, symbol: "GBPUSD", mode: "advisor" });
  expect(notes(own.id).at(-1)).toMatch(/^Peluang ini berjalan sebagai Penasihat/);
  const question = "Let the team look, but show me the order before it is sent.";
  expect(await open("Let the team trade gold", { symbol: "EURUSD" })).toMatchObject({ mode: "auto" });
  // The reply quotes the sentence without its closing full stop, so `slice` takes that off before
  // comparing.
  const told = { orders_wait: expect.stringContaining(`"${question.slice(0, -1)}"`) };
  const held = await open(question);
  expect(held).toMatchObject({ mode: "advisor", request: expect.stringContaining(question), ...told });
  expect(rt.team.notes(held.id)).toContainEqual(expect.objectContaining({ text: expect.stringContaining("berbunyi") }));
  expect(await open(question, { in_minutes: 5 })).toMatchObject({ mode: "advisor", ...told });
  const trade = () => call("schedule_task", { prompt: "Trade gold", in_minutes: 5 });
  expect(await asked(question, trade)).toMatchObject(told);
  // The list has the task made last first: the plain one keeps the user's words, and the team's,
  // scheduled before it, keeps the mode that was worked out from them.
  const [task, later] = rt.automations.list("task").map(({ data }) => data);
  expect([task.words, later.team]).toMatchObject([question, { mode: "advisor" }]);

  // An order that they had asked for before, and have by now, is no wish for the next one.
  const hourly = "Tell me every hour how my gold is doing";
  const schedule = () => call("schedule_task", { prompt: hourly, in_minutes: 60 });
  const { id } = await begin(callerNamed("chat"), schedule, { said: ["Ask me first.", "Buy 0.01 gold", hourly] });
  // Of the three messages the middle one is dropped, and the other two are joined by a line break.
  // "Ask me first." has to stay, because it still holds for orders to come.
  expect(rt.automations.get(id)?.data).toMatchObject({ words: `Ask me first.\n${hourly}` });
});

// Each row lists the user's messages, oldest first, and the last is the one being answered. The
// settings say auto, so advisor can come only from the words. A wish to see the plan first
// outlasts a bare "yes", but one about silver does not hold gold, while one about any trade
// outlasts a later request for gold. An earlier order to buy does not carry over to a later
// question about gold, unless the user then says yes.
test.each([
  [["Can the team find me a trade? Show me the plan first.", "yes"], "advisor"],
  [["Show me a good trade on gold", "Today?", "yes"], "advisor"],
  [["Show me my positions", "Let the team trade gold for me"], "auto"],
  [["Ask me before you trade silver.", "Let the team trade gold for me"], "auto"],
  [["Buy 0.01 gold with the stop at 1990", "Should I add to my gold?"], "advisor"],
  [["Beli 0,01 emas", "Gimana emas saya?", "makasih"], "advisor"],
  [["Buy 0.01 gold", "OK, tell me how gold is doing"], "advisor"],
  [["Buy 0.01 gold", "Should I add to it?", "yes please"], "auto"],
  [["Buy 0.01 gold", "Yes, and let me know when it's done"], "auto"],
  [["Ask me before any trade.", "How is my gold today?", "Let the team trade gold for me"], "advisor"],
])("after %j, AI Chat's team case on gold is in mode %s", async (said, mode) => {
  const { call } = await teamCore({ hooks: { teamSettings: () => ({ ...TEAM_DEFAULT, mode: "auto" }) } });
  const opened = await begin(callerNamed("chat"), () => call("open_team_case", GOLD), { said });
  expect(opened).toMatchObject({ mode, request: expect.stringContaining(said.at(-1)!) });
});

test("an alert's case outlasts a line that breaks as it opens, unless the price has gone back meanwhile", async () => {
  const { call, rt, terminal } = await teamCore();
  const open = (price: number) => {
    // Breaks the first question for the symbols and no later one, so opening succeeds only if the
    // tool asks again.
    terminal.fault("symbols", { drop: "before", times: 1 });
    // The market is at 2000. An alert at 1998 was below its level of 1999 and the price is now
    // above it, so the case is refused; one at 2001 was on the same side as the market is now, so
    // it opens.
    const reached = { price, levels: [1999] };
    return call("open_team_case", { ...GOLD, origin: "alert", reached });
  };
  await expect(open(1998)).rejects.toThrow("back on the other side");
  expect(await open(2001)).toMatchObject({ trigger: "alert" });
  // The refused attempt must leave no case behind.
  expect(rt.team.running()).toHaveLength(1);
});

test("an alert opens no case after one that had an order, or that its user cancelled, until its condition has been false", async () => {
  const { call, rt } = await teamCore();
  const open = async (more = {}) => (await call("open_team_case", { ...GOLD, origin: "alert", ...more })).id;
  // `since` is when the alert's condition last became true again, given relative to now. A time in
  // the future spares the test from waiting for a moment after the earlier case ended.
  const after = (id: number, ms: number) => open({ earlier: { case: id, since: Date.now() + ms } });
  const without = await open();
  rt.team.move(without, () => ({ status: "done", outcome: "no_setup" }));
  // The earlier case found no setup, so it holds nothing back, even with a `since` from before it
  // was opened.
  const cancelled = await after(without, -60_000);
  await call("cancel_team_case", { id: cancelled });
  await expect(after(cancelled, -60_000)).rejects.toThrow("was cancelled by the user");
  const last = await after(cancelled, 60_000);
  // The order is sent 30 seconds ago and closed 10 seconds ago, which leaves room for a `since`
  // between the two and one after both.
  const [sent_at, closed_at] = [-30_000, -10_000].map((ms) => new Date(Date.now() + ms).toISOString());
  const sent = { tickets: [1], lot: 0.1, price: 2000, sent_at, filled_at: sent_at, profit: 1, r: 1 };
  await expect(after(last, -60_000)).rejects.toThrow("already working on XAUUSD");
  rt.team.move(last, () => ({ status: "done", outcome: "executed", execution: { ...sent, closed_at } }));
  // 20 seconds ago is after the sending but before the close, so the alert is still held back.
  // With 5 seconds ago, after the close, a new case opens: the close is what counts.
  await expect(after(last, -20_000)).rejects.toThrow(`team case ${last}, which this alert opened, has had an order`);
  expect(await after(last, -5000)).toBeGreaterThan(last);
});

test("a case on a netting account is a simulation from the start", async () => {
  const { call, told } = await teamCore({}, { netting: true });
  const { id, simulated } = await call("open_team_case", GOLD);
  // No hook forbids sending here, so the reason in the second note comes from the account itself.
  expect([simulated, told(id)[1]]).toEqual([true, expect.stringContaining("akun netting")]);
});

test("a scheduled case is a task, which is left out while its symbol is busy and opened by the tool otherwise", async () => {
  const { call, rt, key, terminal } = await teamCore();
  const open = (more = {}) => call("open_team_case", { ...GOLD, ...more });
  await expect(open({ in_minutes: 5, at_wib: "08:30" })).rejects.toThrow("not several");
  await expect(open({ in_minutes: 5, repeat: "daily" })).rejects.toThrow("needs at_wib");
  // The reply gives the date of the next run as well as the time, so a weekday task shows on which
  // day it starts.
  expect((await open({ at_wib: "08:30", repeat: "weekdays" })).runs_at_wib).toMatch(/^\d{4}-\d\d-\d\d 08:30$/);

  const [task] = rt.automations.list("task");
  const team = task.data.team!;
  const tools = new ToolHost(rt);
  await tools.start();
  const tasks = teamTaskHooks(rt, tools);
  // Looks up the first task anew at each call. Once a newer task is scheduled below, this asks
  // about that one instead.
  const why = () => tasks.skipWhy(rt.automations.list("task")[0], team, { busy: true, open_position: true });
  expect(await why()).toBeUndefined();
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  expect(await why()).toBe("a position is open on the symbol");
  // The timer that opens it belongs to no call.
  const run = (revoked: () => Reason | undefined) => apart(() => tasks.open(task, team, "user", revoked));
  // It stays due while the terminal is gone.
  await terminal.offline();
  // The core notices a lost line only after a moment, so opening at once could still find it
  // connected.
  await vi.waitUntil(() => !rt.bridge.isConnected(key));
  const gone = await run(() => undefined);
  expect(isLineFault(gone.ok ? undefined : gone.why)).toBe(true);
  await terminal.online();
  await vi.waitUntil(() => rt.bridge.isConnected(key));
  // `revoked` is asked during the opening, and a reason from it stops the case.
  expect(await run(() => because("given_up"))).toMatchObject({ ok: false, error: expect.stringContaining("stopped") });
  // This would be refused as busy had the stopped attempt left a case. The position opened above
  // is still there too: it is `skipWhy` that leaves a task out for it, not `open`.
  expect(await run(() => undefined)).toMatchObject({ ok: true, data: { trigger: "task" } });
  expect(await why()).toBe("the case before it is still running");

  // Its schedule ends, and not what it has begun.
  const [{ id }] = rt.team.running();
  expect(await call("cancel_automation", { id: task.id })).toMatchObject({ cancelled: true, goes_on: { case: id } });
  // A second cancelling is refused, but the refusal still names the case that runs on, so the
  // caller knows what is left to cancel.
  await expect(call("cancel_automation", { id: task.id })).rejects.toThrow(`Team case ${id}, which it opened, goes on`);
  await open({ in_minutes: 5 });
  // The same running case gets another reason, because the first task is now the new one, which
  // did not open it.
  expect(await why()).toBe("another case on the symbol is open");
  await call("cancel_team_case", { id });
  // The cancelled task no longer waits, so it is listed only with `only_waiting` off.
  const { scheduled_tasks: listed } = await call("list_automations", { only_waiting: false });
  expect(listed[1]).toMatchObject({ id: task.id, case: { id, outcome: "cancelled" } });
});

test("no AI opens a case that sends by itself where the user keeps that, now, later or by the user's own task", async () => {
  const { call, rt } = await teamCore({ hooks: { teamSettings: () => ({ ...TEAM_DEFAULT, mode: "advisor" }) } });
  const auto = { ...GOLD, mode: "auto" };
  const byAi = (more: object) => begin(callerNamed("chat"), () => call("open_team_case", { ...auto, ...more }));
  expect((await byAi({})).mode).toBe("advisor");
  await byAi({ in_minutes: 5 });
  await call("open_team_case", { ...auto, in_minutes: 5 });
  const tasks = () => rt.automations.list("task").map(({ data, created_by }) => [data.team?.mode, created_by]);
  expect(tasks()).toEqual([
    ["auto", "user"],
    ["advisor", "chat"],
  ]);

  // The first in the list is the user's own task, whose stored mode is auto.
  const [task] = rt.automations.list("task");
  const { id, data } = task;
  const tools = new ToolHost(rt);
  await tools.start();
  // XAUUSD already has a case from the start of the test, so each run is given a free symbol. The
  // maker is passed separately from the stored task, to show that it decides the mode.
  const run = (symbol: string, maker: string) =>
    teamTaskHooks(rt, tools).open(task, { ...data.team!, symbol }, maker, () => undefined);
  expect(await run("EURUSD", "user")).toMatchObject({ data: { mode: "auto" } });
  expect(await run("GBPUSD", "mcp")).toMatchObject({ data: { mode: "advisor", trigger: "task" } });
  const schedule = { kind: "repeat", days: [1], times: ["08:00"] };
  await begin(callerNamed("mcp"), () => call("update_task", { id, schedule }));
  // The stored mode stays auto, but the task now counts as made by the AI that changed it. When it
  // opens, it is held to advisor like the GBPUSD run above.
  expect(tasks()[0]).toEqual(["auto", "mcp"]);
});

test("a request that wants no order ends in none by itself, whatever mode is chosen, now or later", async () => {
  const { call, rt } = await teamCore();
  const open = (more = {}) =>
    call("open_team_case", { symbol: "XAUUSD", request: "Gold, analysis only, no order.", mode: "auto", ...more });
  expect(await open({ in_minutes: 5 })).toMatchObject({ scheduled: true });
  const [{ id, data }] = rt.automations.list("task");
  // Writes auto straight into the stored task, past the tool. The listing below still says
  // advisor, so the mode is worked out again from the request when it is read.
  rt.automations.patch(id, { data: { ...data, team: { ...data.team!, mode: "auto" } } });
  expect((await call("list_automations")).scheduled_tasks).toMatchObject([{ team: { mode: "advisor" } }]);
  expect(await open()).toMatchObject({ mode: "advisor" });
  // These words are an AI's, about what it has found.
  expect(await open({ symbol: "EURUSD", origin: "watch" })).toMatchObject({ mode: "auto" });
  const request = "Found. Execute it.\nAnalysis only, no order.";
  // The words that were ignored on the first line now stand on a line below the AI's finding, and
  // there they do hold the order.
  expect(await open({ symbol: "GBPUSD", origin: "watch", request })).toMatchObject({ mode: "advisor" });
});

test("a case says why its order waits where a watch's AI has read that out of its user's words", async () => {
  const { call, told } = await teamCore();
  const asked = { ...GOLD, origin: "watch", ask_first: "You want to see it." };
  const { id, mode } = await call("open_team_case", asked);
  expect([mode, told(id).at(-1)]).toEqual(["advisor", "Order ini menunggu Anda. Kata AI-nya: You want to see it."]);
});

test("each role hands in its own work, on its own case and in its turn; the risk role can only tighten", async () => {
  const { call, open, team, desk, terminal } = await teamCore();
  // A second case, so that a role has someone else's to ask for.
  const other = open({ symbol: "EURUSD" });
  const id = open({ challenger: true, mode: "advisor" });
  team.move(id, start());
  // The caller's name carries both the role and the case, which is why the submitting tools need
  // no id.
  const as = (role: string, tool: string, args = {}) =>
    begin(callerNamed(`team:${role}:${id}`), () => call(tool, args));
  const decide = (args: object) => as("risk", "submit_risk_review", { reason: "so", ...args });

  await expect(call("submit_analysis")).rejects.toThrow("only the team's analyst");
  await expect(as("risk", "submit_analysis")).rejects.toThrow("not among the tools");
  await expect(as("risk", "cancel_team_case", { id })).rejects.toThrow("not among the tools");
  await expect(as("analyst", "submit_analysis", { side: "BUY", sl: 1 })).rejects.toThrow(
    "missing: order_type, entry_from, tps,",
  );
  // A price with its decimal point in the wrong place, a hundredth of the market's, is refused
  // before it can become a plan.
  await expect(as("analyst", "submit_analysis", { ...GOLD_PLAN, entry_from: 19.99 })).rejects.toThrow(
    "entry_from takes a price, and 19.99 is none for XAUUSD at 2000",
  );
  await expect(decide({ decision: "approve" })).rejects.toThrow('is at "analysing"');
  // The id that the analyst passes is set aside for that of its own case, so a role cannot read
  // another one.
  expect((await as("analyst", "get_team_case", { id: other })).id).toBe(id);

  await as("analyst", "submit_analysis", { ...GOLD_PLAN, tps: [2010, 2020, 2030] });
  await as("challenger", "submit_challenge", { severity: "low", objections: [] });
  await expect(decide({ decision: "approve" })).rejects.toThrow("not in yet");
  // The risk role can decide only once these checks are in. They also set the lot of 0.1 that it
  // may lower but not raise.
  await desk.riskChecks(id);
  await expect(decide({ decision: "approve", max_lot: 0.2 })).rejects.toThrow("cannot be raised above 0.1");
  await expect(decide({ decision: "approve_reduced", max_lot: 0.005 })).rejects.toThrow("below the smallest lot");
  const reduced = await decide({ decision: "approve_reduced", max_lot: 0.025 });
  // 0.025 is rounded down to 0.02, which makes just two parts of the smallest lot, 0.01. The third
  // target, 2030, has no part left and is dropped.
  expect(reduced).toMatchObject({ plan: { tps: [2010, 2020] }, risk: { approved_lot_split: [0.01, 0.01] } });
  // The role gets the approved plan back without the hash of its lock.
  expect(JSON.stringify(reduced)).not.toContain(team.need(id).risk.lock!.hash);

  // The desk itself refuses to send in advisor mode, and an AI cannot get round that through the
  // tool. The user's own call is the approval.
  await expect(desk.execute(id)).rejects.toThrow("advisor mode");
  await expect(begin(callerNamed("terminal"), () => call("execute_team_case", { id }))).rejects.toThrow(
    "only the user",
  );
  // The array is evaluated from left to right, so `sent` is read after the awaited execution: two
  // orders of 0.01 each.
  expect([(await call("execute_team_case", { id })).execution.lot, terminal.sent]).toEqual([0.02, 2]);
});

test("an account sees only its own cases, and an unreadable row stops neither lists nor the board", async () => {
  const core = await teamCore();
  const [broken, sound] = [core.open({ symbol: "EURUSD" }), await core.approved()];
  const db = openDb(join(core.folder, "data", "store.sqlite"));
  // A lone brace is no valid JSON, so this row can no longer be read. It is written over a
  // separate connection to the same file, as no tool would store it.
  db.prepare("UPDATE team_cases SET plan = '{' WHERE id = ?").run(broken);
  closeDb(db);
  expect(core.team.running().map(({ id }) => id)).toEqual([sound]);
  expect(teamBoard(core.rt, [])).toMatchObject({ cases: [{ id: sound, levels: { sl: 1990 } }], today: { cases: 1 } });

  // The store stays the same and the case is still in it, so the refusal comes from the account
  // alone.
  await core.connect({ login: 7 });
  await expect(core.call("get_team_case", { id: sound, account: "7" })).rejects.toThrow(
    `no team case ${sound} on this`,
  );
});

test("the report counts results, vetoes and the reviewer's grades, and tells what it leaves out", async () => {
  const { call, approved, open, desk, team, terminal } = await teamCore();
  // Some reviewers grade a role twice, and one that was never called.
  const review = (id: number, role: "analyst" | "risk") => {
    // Recording a session marks the role as called on this case. The guard gets none, so its grade
    // must not count.
    team.move(id, addUsage(role, { sessions: 1 }));
    const grades = [role, role, "guard"].map((role) => ({ role, grade: "right", why: "" }));
    return begin(callerNamed(`team:reviewer:${id}`), () => call("submit_review", { summary: "So.", grades }));
  };
  const won = await approved();
  await desk.execute(won);
  // Against the 10 between 2000 and the stop at 1990, the moves to 2010 and 2020 are 1 and 2 times
  // the risk. Halves closed at each make the 1.5 in the report.
  terminal.setPrice("XAUUSD", 2010);
  terminal.setPrice("XAUUSD", 2020);
  await desk.track(won);
  await review(won, "analyst");
  const vetoed = open();
  team.move(vetoed, () => ({ status: "reviewing", outcome: "rejected", summary: "Too wild." }));
  // The reason for the veto stays as the summary; the reviewer's "So." does not replace it.
  expect((await review(vetoed, "risk")).summary).toBe("Too wild.");

  terminal.setPrice("XAUUSD", 2000);
  const taken = await approved();
  await desk.execute(taken);
  // The stop is moved at the broker and not by the team, so tracking takes it that the user has
  // stepped in and lets the case go.
  for (const position of terminal.account.positions.values()) position.sl = 1991;
  expect((await desk.track(taken)).outcome).toBe("taken_over");
  const beforeEntry = open({ symbol: "EURUSD" });
  // Taken over before any order was sent, so it adds to `taken_over` but not to `executed`.
  team.move(beforeEntry, end("taken_over", "Moved.", "user"));

  const { roles, ...report } = await call("get_team_report");
  // The four cases are the win, the veto and the two taken over. Two had an order, but the
  // position of the second is still open, so one is closed.
  expect(report).toMatchObject({ cases: 4, executed: 2, closed: 1, taken_over: 2, wins: 1, total_r: 1.5 });
  expect(report).toMatchObject({ vetoed: 1, veto_right: 1 });
  // The doubled grades count once each, for the first role and the third. The executor's two cases
  // are the two with an order, and the guard stays at zero despite being graded twice.
  expect(roles).toMatchObject([
    { right: 1 },
    { right: 0 },
    { right: 1 },
    { role: "executor", cases: 2 },
    { role: "guard", cases: 0, right: 0 },
    {},
  ]);
});
