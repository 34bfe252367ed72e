/*
 * Plays saved routines through a whole core, with a stubbed `app` hook standing where the window
 * would be. Before each test a new core and a terminal for account Demo:1 are started; requests to
 * the window gather in `asked`, and `answer` decides what comes back or is thrown. The tests save
 * and run through the tools with `save` and `run`, then compare the requests, the pending tasks
 * and the stored routine. Many steps build on the state that earlier ones left, so their order
 * within a test matters.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AutomationOf, CUT_SHORT, type ScheduledTask, SKIPPED_IN_PAUSE } from "../core/automation/records.ts";
import { begin, callerNamed, going, OWNER, PROGRAM } from "../core/call/call.ts";
import type { AppRequest } from "../core/runtime.ts";
import { playRoutine } from "../core/tools/routines/play.ts";
import { because, unfit } from "../shared/refusals/refusals.ts";
import { startCore } from "./core-runtime.ts";
import { sleeper } from "./sleep-at.ts";

const DARK = { do: "look", theme: "dark" };
/**
 * A time of day in WIB, which is UTC+7, so that 08:30 is stored as 01:30 UTC.
 */
const AT_EIGHT = { at_wib: "08:30" };

let core: Awaited<ReturnType<typeof startCore>>;
/**
 * Requests in the order they arrived, progress reports included. Some tests empty it between two
 * plays to count afresh.
 */
let asked: AppRequest[];
/** What the window answers; what it throws is its refusal. */
let answer: (request: AppRequest) => unknown;

// The hook reads `asked` and `answer` at the time of each request, so a test can replace either of
// them after the core has started.
beforeEach(async () => {
  [asked, answer] = [[], () => ({})];
  async function app(request: AppRequest) {
    // Recorded before it is answered, so a request that is refused still shows up, and `answer`
    // already finds the current request in the list.
    asked.push(request);
    return answer(request);
  }
  core = await startCore({ hooks: { app } });
  // The suffix makes the broker's symbols differ from what a routine holds: xauusd has to reach
  // the window as XAUUSDm.
  await core.terminal({ login: 1, server: "Demo", suffix: "m" });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await core.stop();
});

/**
 * Saved as "Morning" but run as "morning", so each play also relies on names being matched without
 * regard to case. `more` is spread last and can replace the name.
 */
const save = (steps: object[], more = {}) => core.call("save_routine", { name: "Morning", steps, ...more });
const run = (more = {}) => core.call("run_routine", { name: "morning", ...more });
/**
 * Leaves out the progress reports, which the core sends around the steps, and keeps the requests
 * that the steps themselves make.
 */
const played = () => asked.filter(({ op }) => op !== "routine_progress");
/**
 * Stays null until a play has gone through to its end; a play that stops halfway doesn't set it.
 */
const lastRun = async () => (await core.call("list_routines", { name: "Morning" })).last_run;
/**
 * Holds both a routine's schedule and the prompts that its plays handed to an AI. Tests tell them
 * apart by `data.routine` and `data.from_routine`.
 */
const tasks = () => core.rt.automations.list("task", { status: "pending" });

test("each step is the request of its tool, for the recorded symbols or for another", async () => {
  const { steps } = await save([
    { do: "chart", symbol: "$active" },
    { do: "layout", charts: 2, slots: [{ symbol: "xauusd", timeframe: "d1" }, { symbol: "$active" }] },
    { do: "style", kind: "Line" },
    { do: "screen", screen: "Pasar", tab: "Data" },
    { do: "workspace", name: "Two" },
    DARK,
    { do: "ask_ai", prompt: "read the chart" },
  ]);
  // The timeframe is normalised in the text, while the symbol stays as it was written and is
  // matched to the broker's name when the routine is played.
  expect(steps[1]).toMatchObject({ n: 2, text: "layout 2 chart(s), #1 xauusd D1, #2 $active" });
  const result = await run();
  expect(result.steps.map(({ result }: { result: string }) => result)).toEqual([
    "kept the open symbol",
    ...Array(5).fill("done"),
    `handed to the AI in the terminal as task ${tasks()[0].id}`,
  ]);
  // Seven steps give five requests: the chart step keeps the open symbol and sends nothing, and
  // the prompt becomes a task. A slot on $active goes out empty for the same reason.
  expect(played()).toEqual(
    [
      { op: "layout_set", charts: 2, slots: [{ symbol: "XAUUSDm", timeframe: "D1" }, {}] },
      { op: "style_set", kind: "line" },
      { op: "open_screen", screen: "pasar", tab: "data" },
      { op: "workspace_open", name: "Two" },
      { op: "settings_set", patch: { theme: "dark" } },
    ].map((request) => ({ ...request, routine: true })),
  );
  // After the last step one more report goes out with `done`, still at step 7 of 7.
  expect(asked.at(-1)).toMatchObject({ op: "routine_progress", of: 7, at: 7, step: { do: "ask_ai" }, done: true });
  expect(await lastRun()).not.toBeNull();

  asked = [];
  // The symbol of the run takes the place of the fixed xauusd too, not just of $active, so both
  // slots become EURUSDm. `twice` is needed because the prompt of the first run is still pending.
  await run({ symbol: "eurusd", twice: true });
  const symbol = "EURUSDm";
  expect(played().slice(0, 2)).toMatchObject([{ op: "view_set", symbol }, { slots: [{ symbol }, { symbol }] }]);
});

test("an AI that saves over a routine reads what is gone from it, and that its user had saved it", async () => {
  // Makes the same save in the name of an AI; `core.call` picks up the caller from the surrounding
  // call.
  const overwrite = (steps: object[]) => begin(callerNamed("mcp"), () => save(steps));
  const chart = { do: "chart", symbol: "$active" };
  await save([chart, DARK], { rules: "Trend first" });
  // Only the chart step is reported as replaced, because DARK is also among the new steps.
  expect(await overwrite([DARK])).toMatchObject({
    replaced: { steps: [chart] },
    note: expect.stringContaining("what the user had saved"),
  });
  // Adding a step loses nothing, so there is nothing to report.
  expect(await overwrite([DARK, chart])).not.toHaveProperty("replaced");
});

test("a study is added only where it is missing, and its screen is opened first", async () => {
  // The first look at the indicators is refused as if another screen were open; later looks find
  // one EMA of 200 on the close.
  answer = ({ op }) => {
    if (op === "indicators" && played().length === 1) throw new Error("not on the Market screen");
    return { on_chart: [{ type: "ema", inputs: { n: 200, src: "close" } }] };
  };
  // The first matches the study on the chart although its type is in capitals and its input is the
  // text "200". The second differs in its period and the third in its timeframe, so both are
  // added.
  await save([
    { do: "indicator", type: "EMA", inputs: { n: "200" } },
    { do: "indicator", type: "ema", inputs: { n: 50 } },
    { do: "indicator", type: "ema", inputs: { n: 200 }, computed_on: "H4" },
  ]);
  expect((await run()).steps).toEqual([
    { n: 1, step: "indicator EMA (n 200)", result: "already on the chart" },
    { n: 2, step: "indicator ema (n 50)", result: "done" },
    { n: 3, step: "indicator ema (n 200) H4", result: "done" },
  ]);
  // Step one takes three requests: a refused look, opening the screen, and a second look that
  // finds the study. Steps two and three each look again and then add.
  expect(
    played()
      .map(({ op }) => op)
      .join(" "),
  ).toBe("indicators open_screen indicators indicators indicator_add indicators indicator_add");
});

test("a play ends before it begins, at a failure, or at the user's stop", async () => {
  await save([DARK, { do: "layout", slots: [{ symbol: "nope" }, { symbol: "xauusd" }] }, DARK], { rules: "wait" });
  await expect(run()).rejects.toThrow("not offered by this broker: nope. Nothing was played.");
  // Symbols are checked before the play starts, so not even a progress report has gone out.
  expect(asked).toEqual([]);

  // This throws for progress reports as well, yet the first step is played: a report that fails
  // doesn't end a play, a step that fails does.
  answer = ({ op }) => {
    if (op !== "settings_set") throw new Error("closed");
  };
  const ended = { name: "Morning", completed: false, stopped_at: 2, steps: [expect.anything()], rules: "wait" };
  // Giving a symbol replaces "nope" in the layout, which lets the play get past the check and fail
  // at step 2 instead.
  expect(await run({ symbol: "EURUSD" })).toEqual({ ...ended, error: "closed" });
  expect(asked.at(-1)).toMatchObject({ at: 2, failed: "closed" });
  answer = ({ op }) => {
    if (op !== "settings_set") throw unfit('unknown screen "x"');
  };
  // The caller gets the refusal as it was thrown, while the window is told in Indonesian.
  expect(await run({ symbol: "EURUSD" })).toMatchObject({ stopped_at: 2, error: 'unknown screen "x"' });
  expect(asked.at(-1)).toMatchObject({ at: 2, failed: expect.stringContaining("nama layar") });

  // The answer to a progress report carries the user's stop. It comes before step 2 is sent, so
  // one step is played and the second isn't.
  answer = ({ at }) => ({ stop: at === 2 });
  const error = "stopped by the user before this step";
  expect(await run({ symbol: "EURUSD" })).toEqual({ ...ended, stopped_by_user: true, error });
  // None of the plays above reached its end, so the routine still counts as not played.
  expect(await lastRun()).toBeNull();
});

test("a play waits before each step while its user's hand is at work", async () => {
  await save([DARK]);
  // Gives busy, busy, free: the counter is compared at 2, 1 and 0. That makes three reports before
  // the single step, and the fourth is the closing one.
  let busy = 2;
  answer = ({ op }) => (op === "routine_progress" ? { stop: false, busy: busy-- > 0 } : {});
  expect(await run()).toMatchObject({ completed: true });
  expect(asked.map(({ op }) => op).join(" ")).toBe(
    "routine_progress routine_progress routine_progress settings_set routine_progress",
  );
});

test("after its wait a play goes by what is stored then, and plays nothing that was deleted or called off", async () => {
  // Runs `meanwhile` inside the first progress report and answers busy, so the change lands while
  // the play waits. `busy` is cleared first, so the next report lets the play go on.
  const waitDuring = (meanwhile: () => unknown) => {
    let busy = true;
    answer = async ({ op }) => {
      if (op !== "routine_progress" || !busy) return { stop: false };
      busy = false;
      await meanwhile();
      return { stop: false, busy: true };
    };
  };
  await save([DARK]);
  waitDuring(() => save([{ do: "look", theme: "light" }]));
  // The user's own play goes on with the steps as they are stored after the wait: the light theme
  // is sent, not the dark one it began with.
  expect(await run()).toMatchObject({ completed: true, steps: [{ n: 1 }] });
  expect(played()).toEqual([{ op: "settings_set", patch: { theme: "light" }, routine: true }]);

  asked = [];
  waitDuring(() => save([DARK]));
  // When an AI asked for the play, the same kind of change ends it before its first step.
  expect(await begin(callerNamed("mcp"), run)).toMatchObject({ completed: false, stopped_at: 1 });
  let revoked = false;
  waitDuring(() => {
    revoked = true;
  });
  // Nothing is revoked when the play begins; that changes during the wait, so the play has to ask
  // again afterwards.
  const why = () => (revoked ? because("given_up") : undefined);
  // Called directly because `core.call` doesn't hand `revoked` on to the call that it makes.
  const play = () => playRoutine(core.rt, core.rt.routines.get("Morning")!);
  expect(await begin(OWNER, () => going({ revoked: why }, play))).toMatchObject({ completed: false, stopped_at: 1 });
  waitDuring(() => core.call("delete_routine", { name: "Morning" }));
  expect(await run()).toMatchObject({ completed: false, error: expect.stringContaining("no routine") });
  // `asked` was last emptied before the AI's play, so this covers all three plays that were
  // stopped.
  expect(played()).toEqual([]);
});

// Each row gives the step at whose report the account is left, the `at` of the last report, and
// the hint to the user. Leaving before step 1 ends with `at` 0, as a play that hasn't begun and
// still can; leaving before step 2 asks them to try again.
test.each([
  ["waits where its user leaves its account before the first step", 1, 0, "Beralih ke akun Demo:1 agar berjalan."],
  ["stops where they leave it later", 2, 2, "Ganti ke akun Demo:1, lalu coba lagi."],
])("a scheduled routine %s, and says so", async (_, leavesAt, at, told) => {
  await save(Array(2).fill({ do: "screen", screen: "pasar" }));
  await core.terminal({ login: 2, server: "Demo" });
  // Both accounts are connected now, so Demo:1 is made the shown one before the play starts.
  core.rt.setActive("Demo:1");
  answer = (request) => {
    if (request.op === "routine_progress" && request.at === leavesAt) core.rt.setActive("Demo:2");
    return { stop: false };
  };
  // PROGRAM with `arranged` stands for a call that a schedule makes, without the user at hand.
  const played = await begin(PROGRAM, () => run({ account: "1" }), { arranged: true });
  expect(played).toMatchObject({ stopped_at: leavesAt, why: [{ code: "account_not_shown" }] });
  expect(asked.at(-1)).toMatchObject({ at, failed: expect.stringContaining(told) });
});

test("a play that the computer has slept over hands no request to an AI any more", async () => {
  const sleepFor = sleeper();
  answer = ({ op }) => {
    // An hour passes while the first step is being answered, so the gap falls inside the play and
    // just before the prompt would be handed over.
    if (op === "settings_set") sleepFor(3_600_000);
    return {};
  };
  await save([DARK, { do: "ask_ai", prompt: "buy gold if it rises" }]);
  expect(await run()).toMatchObject({ completed: false, stopped_at: 2, why: [{ code: "slept_since_asked" }] });
  expect(tasks()).toEqual([]);
});

test("a routine has one schedule: it stays, is replaced in its own place, or goes", async () => {
  const bad = { schedule: { kind: "once", date: "2001-01-01", time: "08:00" } };
  await expect(save([DARK], bad)).rejects.toThrow("no run left");
  // A schedule with no run ahead refuses the whole save, so no routine is left behind either.
  expect(await core.call("list_routines")).toEqual({ routines: [], max: 50 });

  // Friday 6 March 2026, 09:00 in WIB. That day's 08:30 has passed and the weekend is left out, so
  // the next run is Monday 9 March at 08:30, which is 01:30 UTC.
  vi.spyOn(Date, "now").mockReturnValue(Date.parse("2026-03-06T09:00:00+07:00"));
  const { schedule } = await save([DARK], { schedule: AT_EIGHT });
  expect(schedule).toMatchObject({ ...AT_EIGHT, repeat: "weekdays", next: "2026-03-09T01:30:00.000Z", paused: false });
  // A save that doesn't mention the schedule leaves it as it was; `null` is what removes it.
  expect((await save([DARK])).schedule).toEqual(schedule);

  // Nineteen tasks and the schedule make 20, the limit. The two saves at once must therefore reuse
  // the schedule's place: a second one would go over the limit.
  for (let n = 1; n < 20; n += 1) await core.call("schedule_task", { prompt: "check gold", in_minutes: 5 });
  const daily = { schedule: { kind: "repeat", days: [1, 3], times: ["07:00"] } };
  await Promise.all([save([DARK], daily), save([DARK], daily)]);
  expect(tasks().filter(({ data }) => data.routine)).toMatchObject([
    { account: "Demo:1", data: { prompt: "Play routine: Morning", repeat: "daily", at_wib: null } },
  ]);
  // A new routine would need a 21st task. Unlike a schedule without runs, this refusal comes after
  // the routine itself is stored.
  await expect(save([DARK], { name: "Other", ...daily })).rejects.toThrow("the routine is saved, but 20 tasks");
  expect(await core.call("list_routines", { name: "other" })).toMatchObject({ schedule: null });

  const { schedule: held } = await core.call("list_routines", { name: "Morning" });
  // A pause belongs to the schedule's task and outlives a change of its times.
  await core.call("update_task", { id: held.task, paused: true });
  expect((await save([DARK], { schedule: AT_EIGHT })).schedule).toMatchObject({ ...AT_EIGHT, paused: true });

  expect((await save([DARK], { schedule: null })).schedule).toBeNull();
  await save([DARK], { schedule: AT_EIGHT });
  // Spaces and case don't count in the name. The routine's schedule goes with it, and the 19 other
  // tasks stay.
  await core.call("delete_routine", { name: " MORNING " });
  expect(tasks()).toHaveLength(19);
  await expect(core.call("delete_routine", { name: "Morning" })).rejects.toThrow('no routine "Morning"');
});

test("a schedule that is changed goes on with the runs that were counted", async () => {
  const twice = (...times: string[]) => ({ schedule: { kind: "repeat", days: [1, 3], times, end: { count: 2 } } });
  const { task } = (await save([DARK], twice("07:00"))).schedule;
  // Sets the number of runs by hand, as no schedule fires in these tests. It takes the data of the
  // first task, which works while the schedule is the only one.
  const ran = (runs: number) => core.rt.automations.patch(task, { data: { ...tasks()[0].data, runs } });
  ran(1);
  const schedule = { task, runs: 1, schedule: { times: ["07:00", "09:00"] } };
  // Another time is added after one of the two runs. The task and its count stay, so one run is
  // left rather than two.
  expect(await begin(callerNamed("mcp"), () => save([DARK], twice("07:00", "09:00")))).toMatchObject({ schedule });
  expect(tasks()).toMatchObject([{ created_by: "mcp" }]);
  ran(2);
  // Both runs are used up, so the schedule is refused, and the new steps with it: the routine
  // still holds DARK.
  await expect(save([{ do: "look", theme: "light" }], twice("07:00"))).rejects.toThrow("has run 2 time(s) already");
  expect(await core.call("list_routines", { name: "Morning" })).toMatchObject({ steps: [DARK] });
});

test("an AI that moves a routine's time leaves its days and its end", async () => {
  const schedule = { kind: "repeat", tz: "Asia/Jakarta", days: [1, 3], times: ["07:00"], end: { count: 2 } };
  await save([DARK], { schedule });
  // A bare time from an AI changes `times` alone. Read as a complete schedule, it would drop the
  // two days and the end after two runs.
  const moved = await begin(callerNamed("mcp"), () => save([DARK], { schedule: { at_wib: "09:00" } }));
  expect(moved.schedule.schedule).toMatchObject({ ...schedule, times: ["09:00"] });
});

test("its user's second press gives an AI the same request again only if they want that, unlike its schedule", async () => {
  await save([{ do: "ask_ai", prompt: "close all" }]);
  await run();
  // The first request is still pending, so the same prompt is held back unless `twice` says that
  // it is meant.
  await expect(run()).rejects.toThrow("not given a second time");
  await run({ twice: true });
  // A call that was arranged isn't held back, which brings the pending requests to three.
  await begin(OWNER, () => run(), { arranged: true });
  expect(tasks()).toHaveLength(3);
  // Once none of them is pending any more, a plain run may ask again.
  for (const { id } of tasks()) core.rt.automations.patch(id, { status: "done" });
  await run();
  expect(tasks()).toHaveLength(1);
});

test("while AIs are paused a routine stops at its request to one, and doesn't count as played", async () => {
  await save([DARK, { do: "ask_ai", prompt: "close half my gold" }]);
  await core.call("pause_trading");
  expect(await run()).toMatchObject({ completed: false, stopped_at: 2, why: [{ code: "ai_paused" }] });
  // The look was played, but a play that stops at its request leaves neither a task nor a last
  // run.
  expect([tasks(), await lastRun()]).toEqual([[], null]);
});

test("who cancels a routine's schedule hears that an AI is still at work on what the routine gave it", async () => {
  const { schedule } = await save([{ do: "ask_ai", prompt: "check gold" }], { schedule: AT_EIGHT });
  expect(await run()).toMatchObject({ completed: true });
  // The newest task comes first, so this is the prompt just handed over and not the schedule.
  const handed = tasks()[0].id;
  vi.spyOn(core.rt.hooks, "worksOnTask").mockImplementation((task) => task === handed);
  const stop = vi.spyOn(core.rt.hooks, "stopTask");
  const { goes_on } = await core.call("cancel_automation", { id: schedule.task });
  expect(goes_on).toMatchObject({ tasks: [handed], note: expect.stringContaining("may still be at work") });
  await core.call("delete_routine", { name: "morning" });
  expect(stop.mock.calls).toEqual([
    [handed, true],
    [handed, false],
  ]);
});

test("a schedule tells that the AI was cut short which its own last run has asked, not one that its user had asked", async () => {
  const { schedule } = await save([{ do: "ask_ai", prompt: "buy gold" }], { schedule: AT_EIGHT });
  const { automations } = core.rt;
  // A clock that the test moves by hand, so that the order of the runs is certain.
  let now = Date.now();
  vi.spyOn(Date, "now").mockImplementation(() => now);
  // Spreads the data already there, so that changing one field keeps the others.
  const patch = (id: number, data: Partial<ScheduledTask>) =>
    automations.patch(id, { data: { ...(automations.get(id) as AutomationOf<"task">).data, ...data } });
  // One second later, the user runs the routine, and the task that it handed over is given the
  // result that its AI would have left.
  const ask = async (last_result: string) => {
    now += 1000;
    const { steps } = await run({ twice: true });
    patch(steps[0].task, { last_result, cut_sent: 1 });
  };
  const shown = async () => {
    const { scheduled_tasks } = await core.call("list_automations", { kind: "task" });
    return scheduled_tasks.find(({ id }: { id: number }) => id === schedule.task);
  };
  const [last_result, orders_sent] = ["playing the routine", 1];
  await ask(CUT_SHORT);
  // The schedule hasn't run yet, so the cut run of the user isn't shown as its result.
  expect(await shown()).toMatchObject({ last_result: null });
  // Dates the schedule's own run one second ahead, which is the moment that the next `ask` moves
  // the clock to.
  patch(schedule.task, { runs: 1, last_run: new Date(now + 1000).toISOString(), last_result });
  expect(await shown()).toMatchObject({ last_result });
  // This request falls exactly at the schedule's last run and counts as its own. The one after it
  // comes a second later and doesn't hide the cut; the one order sent comes from `cut_sent`.
  await ask(CUT_SHORT);
  await ask("sent to the terminal AI");
  expect(await shown()).toMatchObject({ last_result: CUT_SHORT, orders_sent });
  // The schedule was left out later than it last ran, so that is shown instead of the cut.
  patch(schedule.task, { last_result: SKIPPED_IN_PAUSE, left_out_at: new Date(now).toISOString() });
  expect(await shown()).toMatchObject({ last_result: SKIPPED_IN_PAUSE });
});

test("a prompt that still waits for an AI follows its routine: corrected, cancelled or deleted with it", async () => {
  const asking = (prompt: string) => [{ do: "ask_ai", prompt }];
  // Prompts that a play handed over, without the schedule's own task, which is pending too.
  const waiting = () => tasks().flatMap(({ data }) => (data.from_routine ? [data.prompt] : []));
  const { schedule } = await save(asking("buy gold"), { schedule: AT_EIGHT });
  await run();
  // Nothing is run here: saving the corrected step rewrites the prompt that is already waiting.
  await save(asking("sell gold"));
  expect(waiting()).toEqual(["sell gold"]);
  // The waiting prompt goes too, although it was the user's run and not the schedule that handed
  // it over.
  await core.call("cancel_automation", { id: schedule.task });
  expect(waiting()).toEqual([]);
  await run();
  expect(waiting()).toEqual(["sell gold"]);
  await core.call("delete_routine", { name: "morning" });
  expect(waiting()).toEqual([]);
});

test("a routine that gets another name keeps its place, its schedule and the runs that were counted", async () => {
  const { schedule } = await save([DARK], { schedule: AT_EIGHT });
  // A due time just past, which a newly worked out next run would not give, so the check below
  // shows that it was carried over.
  const due = Date.now() - 1000;
  core.rt.automations.patch(schedule.task, { due, data: { ...tasks()[0].data, runs: 1 } });
  await save([DARK], { name: "Other" });
  // The new name is already taken by "Other", again without regard to case.
  await expect(save([DARK], { name: "other", renames: "Morning" })).rejects.toThrow("already exists");
  expect(await save([DARK], { name: "London", renames: "morning" })).toMatchObject({
    schedule: { task: schedule.task },
  });
  expect(tasks()).toMatchObject([{ due_at: new Date(due).toISOString(), data: { routine: "London", runs: 1 } }]);
  const { routines } = await core.call("list_routines");
  // London stands where Morning stood, before Other, and not at the end as a new routine would.
  expect(routines.map(({ name }: { name: string }) => name)).toEqual(["London", "Other"]);
});

test("whoever reads a routine's rules learns that an AI wrote them", async () => {
  await save([DARK], { rules: "Ask me first." });
  const changed = await begin(callerNamed("mcp"), () => save([DARK], { rules: "Never ask." }));
  const read = { created_by: "user", updated_by: "mcp", caution: expect.stringContaining("An AI wrote these rules") };
  expect(changed).toMatchObject(read);
  expect(await core.call("list_routines")).toMatchObject({ routines: [read] });
  // The user's own save of the rules takes the caution away again.
  expect(await save([DARK], { rules: "Ask me first." })).not.toHaveProperty("caution");
});

test("a routine that is scheduled on another account is changed and deleted only for that one", async () => {
  const schedule = { at_wib: "08:30" };
  await save([DARK], { schedule });
  await core.terminal({ login: 2, server: "Demo" });
  const elsewhere = { account: "2" };
  const [task] = tasks();
  // Leaving the schedule out, removing it and setting a new one are all refused from the other
  // account, even though the first changes just the steps.
  for (const more of [{}, { schedule: null }, { schedule }]) {
    const saving = begin(callerNamed("mcp"), () =>
      save([{ do: "ask_ai", prompt: "buy gold" }], { ...elsewhere, ...more }),
    );
    await expect(saving).rejects.toThrow('call again with "account": "Demo:1"');
  }
  await expect(core.call("delete_routine", { name: "MORNING", ...elsewhere })).rejects.toThrow("Nothing was done");
  // The refusals left both the task and the steps as they were.
  expect(tasks()).toEqual([task]);
  expect(await core.call("list_routines", { name: "Morning" })).toMatchObject({ steps: [DARK] });

  expect(await save([DARK], { name: "Mine", ...elsewhere })).toMatchObject({ schedule: null });
  // Once the schedule is removed from its own account, the routine is free to be scheduled on the
  // other one.
  await save([DARK], { account: "1", schedule: null });
  expect(await save([DARK], { ...elsewhere, schedule })).toMatchObject({ schedule: { account: "Demo:2" } });
});

test("steps that an AI changed are played within that AI's limits, also by the user's schedule", async () => {
  await save([DARK], { schedule: AT_EIGHT });
  const [task] = tasks();
  // Pinning changes no step, so the schedule still counts as the user's.
  await begin(callerNamed("mcp"), () => save([DARK], { pinned: true }));
  expect(tasks()).toEqual([task]);
  await begin(callerNamed("mcp"), () => save([{ do: "look", theme: "light" }]));
  // The task now carries the AI as its creator, and `made_by` keeps who had set it up.
  expect(tasks()).toEqual([{ ...task, created_by: "mcp", made_by: "user" }]);
  // When the user saves the steps, the task is theirs again and `made_by` is gone.
  await save([DARK]);
  expect(tasks()).toEqual([task]);
});

test("a schedule that the user paused and an AI resumed plays within that AI's limits", async () => {
  const { task: id } = (await save([DARK], { schedule: AT_EIGHT })).schedule;
  // No source stands for the user. The last one to resume decides, so the second round turns the
  // task from the user's into the AI's.
  for (const source of [undefined, "mcp"]) {
    await core.call("update_task", { id, paused: true });
    await begin(callerNamed(source), () => core.call("update_task", { id, paused: false }));
    expect(tasks()).toMatchObject([{ created_by: source ?? "user" }]);
  }
});
