/*
 * Runs the clock follower against a started core whose wall clock is faked, so that a jump made by
 * a test looks like somebody setting the computer's clock. The setup starts a core, collects what
 * it asks of the app in `notes`, and follows once to take the starting point. From there
 * `setClock` jumps and follows in one go, and the tests read end times back as minutes left by the
 * moved clock, or look for notes with the clock's title.
 */
import os from "node:os";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startCore } from "../test/core-runtime.ts";
import { GOLD_BUY, goldWatch } from "../test/watch-plan.ts";
import { runAutomations } from "./automation/runner.ts";
import { asProgram } from "./call/call.ts";
import { followClock } from "./clock-set.ts";
import type { AppRequest } from "./runtime.ts";
import "../test/owners-call.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

let core: Awaited<ReturnType<typeof startCore>>;
let notes: AppRequest[];
const app = async (request: AppRequest) => void notes.push(request);
const isOfClock = (request: AppRequest) => request.op === "notify" && request.title === "Jam komputer diubah";
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  // Only `Date` is faked, so `performance.now()` runs on undisturbed and the uptime doesn't jump
  // with the wall clock. The division gives seconds, the unit of `os.uptime()`.
  vi.spyOn(os, "uptime").mockImplementation(() => performance.now() / 1000);
  notes = [];
  core = await startCore({ hooks: { app } });
  // The first call for a runtime counts the steps so far as already looked at. Without it here, a
  // test's first jump would be taken for part of the starting point and move nothing.
  follow();
});
afterEach(async () => {
  await core.stop();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const follow = () => asProgram(() => followClock(core.rt));
/**
 * `by` is in milliseconds, and negative sets the clock back. It follows at once, so each jump has
 * been dealt with before the next one.
 */
function setClock(by: number): void {
  vi.setSystemTime(Date.now() + by);
  follow();
}

/** In how many minutes it is due. */
const left = (id: number) => Math.round((Date.parse(core.rt.automations.get(id)!.due_at) - Date.now()) / MINUTE);
const task = async (when: object): Promise<number> =>
  (await core.call("schedule_task", { prompt: "Close gold before the news", ...when })).id;

// Each row lists the jumps before and after the task is made. In the fifth, the first jump puts
// `since` at start + 60 minutes; setting the clock back by 60 gives a `from` equal to the start,
// so the task counts as newer and its due time moves back too: 2 minutes stay 2.
test.each([
  ["ahead since the program's start", [], [-HOUR]],
  ["behind since the program's start", [], [HOUR]],
  ["wrong for a while", [], [HOUR, -HOUR]],
  ["set back for a while", [], [-HOUR, HOUR]],
  ["ahead when the task was made", [HOUR], [-HOUR]],
  ["ahead since the start, and wrong for a while before it was put right", [], [20 * MINUTE, -20 * MINUTE, -HOUR]],
])("what was to wait some minutes still does when the clock was %s", async (_, before, after) => {
  await core.terminal();
  for (const step of before) setClock(step);
  const id = await task({ in_minutes: 2 });
  for (const step of after) setClock(step);
  expect([left(id), notes.filter(isOfClock)]).toEqual([2, []]);
});

// A task that has a schedule and isn't forced is left out of the rows to move, so its due time
// must come back exactly as it was.
test("a time of day that was named stays when the clock is set back", async () => {
  await core.terminal();
  const id = await task({ at_wib: "14:08" });
  const { due_at } = core.rt.automations.get(id)!;
  setClock(-HOUR);
  expect(core.rt.automations.get(id)!.due_at).toBe(due_at);
});

test("a conditional order lasts no longer than asked for when the clock is set back, in the EA neither", async () => {
  const start = Date.now();
  const terminal = await core.terminal({ clock: () => start - HOUR, quoteEvery: 0 });
  terminal.setPrice("XAUUSD", 2000);
  const order = { symbol: "XAUUSD", condition: "price_above", level: 2010, side: "BUY", volume: 0.01, sl: 2000 };
  const { id } = await core.call("set_conditional_order", { ...order, valid_minutes: 5 });
  setClock(-HOUR);
  await runAutomations(core.rt, Date.now());
  expect(left(id)).toBe(5);
  const { status, params } = terminal.expert.conditions.get(id)!;
  expect([status, Math.round((Number(params.due) * 1000 - Date.now()) / MINUTE)]).toEqual(["pending", 5]);
  expect(core.rt.automations.get(id)).toMatchObject({ status: "pending", data: { runner: "ea" } });
});

test("a trade plan, a watch's find and the team's approval last no longer either", async () => {
  await core.terminal();
  const { rt } = core;
  const { plans, team, watches } = rt;
  const account = rt.active!;
  const plan = await core.call("save_trade_plan", {
    ...{ symbol: "XAUUSD", side: "BUY", reasoning: "The trend holds.", valid_minutes: 60 },
    ...(await core
      .call("get_symbol_info", { symbol: "XAUUSD" })
      .then(({ bid }) => ({ entry_from: bid, sl: bid - 10 }))),
  });
  const watch = watches.save(account, "Gold", goldWatch(), "user", { enabled: true });
  const round = watches.rounds.begin(watch.id, Date.now())!;
  const report = { summary: "Rising.", findings: [GOLD_BUY], actions: [] };
  const [found] = watches.report(round.id, report, Date.now()).findings;
  const asked = {
    symbol: "XAUUSD",
    request: "Buy",
    mode: "advisor",
    challenger: false,
    simulated: false,
    trigger: "user",
  };
  const { id } = rt.withAccount(account, () => team.open(asked as Parameters<typeof team.open>[0]));
  const [approved_at, expires_at] = [0, HOUR].map((later) => new Date(Date.now() + later).toISOString());
  team.move(id, ({ risk }) => ({ risk: { ...risk, lock: { hash: "", lot: 0.1, approved_at, expires_at } } }));
  setClock(-HOUR);
  const ends = [
    rt.withAccount(account, () => plans.get(plan.id)?.valid_until),
    watches.findings.get(found.id)?.valid_until,
    team.need(id).risk.lock?.expires_at,
  ];
  // An end that had stayed where it was would be 120 minutes away after the hour back; 60 shows
  // that it moved along.
  expect(ends.map((end) => Math.round((Date.parse(end!) - Date.now()) / MINUTE))).toEqual([60, 60, 60]);
});

// The columns are the jump while closed, the jump while open, the minutes left and the notes
// shown. First row: 300 - 120 leaves 180 at the start, and an hour back without moving the task
// makes 240. Third: the task seems made an hour after the start, so it moves back by that hour and
// 300 remain.
test.each([
  ["is told to its user if nobody knows by which clock", 2 * HOUR, -HOUR, 240, 1],
  ["is told, too, when the clock is set forward", 2 * HOUR, HOUR, 120, 1],
  ["waits no longer than asked for if the clock was put right meanwhile, and is told", -HOUR, 0, 300, 1],
  ["moves if it was made by a clock that was ahead", HOUR / 2, -HOUR, 270, 0],
])("what was set before the program's start %s", async (_, closed, open, minutes, told) => {
  await core.terminal();
  const id = await task({ in_minutes: 300 });
  await core.stop();
  vi.setSystemTime(Date.now() + closed);
  core = await startCore({ folder: core.folder, hooks: { app } });
  follow();
  if (open) setClock(open);
  const note = { body: expect.stringContaining(`#${id}`) };
  expect([left(id), notes.filter(isOfClock)]).toMatchObject([minutes, Array(told).fill(note)]);
});
