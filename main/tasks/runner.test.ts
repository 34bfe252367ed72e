/*
 * Drives a `TaskRunner` through its looks at a real `AutomationStore` in a fresh folder, with a
 * clock that the tests set by hand. A test puts tasks in with `add`, moves `now`, calls `run()`
 * once for a look, and reads the outcome from the store and from the lists that the default hooks
 * fill. Work that goes on in promises shows up after `settled()`. A second runner on the same
 * store plays the part of the program after it was closed and opened again: what it knows of
 * earlier runs it has from the store.
 */
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CUT_SHORT, type ScheduledTask, SKIPPED_IN_PAUSE } from "../../core/automation/records.ts";
import type { Schedule } from "../../core/automation/schedule.ts";
import { AutomationStore } from "../../core/automation/store.ts";
import { dayAndTime } from "../../shared/day-and-time.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import { failed } from "../../shared/result.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { type TaskHooks, TaskRunner } from "./runner.ts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/**
 * 08:00 in Jakarta is 01:00 UTC, which is why the ISO times expected below end in T01:00 for a run
 * at eight. Jakarta has no summer time, so `EIGHT + DAY` is again a time of `DAILY`.
 */
const EIGHT = Date.parse("2026-03-02T08:00:00+07:00");
const PAUSED = because("ai_paused", { by: "user", reason: "", at: "" });
const DAILY: Schedule = { kind: "repeat", tz: "Asia/Jakarta", days: [0, 1, 2, 3, 4, 5, 6], times: ["08:00"] };

let folder: string;
let store: AutomationStore;
let now: number;
let done: string[];
let notes: string[];
let leftOut: number[];
let cut: number[];
// The default hooks read these variables when they are called, not when the runner is made. A test
// may therefore assign a new list or a new time half-way, and runners that exist already go on
// with it.
beforeEach(() => {
  folder = freshFolder();
  store = new AutomationStore(join(folder, "store.sqlite"));
  now = EIGHT;
  [done, notes, leftOut, cut] = [[], [], [], []];
});
afterEach(() => store.close());

/**
 * Given hooks are spread last and so replace the defaults. With the defaults a prompt finds an AI
 * at once, nothing is lacking, AIs aren't paused and there is no `team`.
 */
function runner(hooks: Partial<TaskHooks> = {}): TaskRunner {
  return new TaskRunner({
    store,
    now: () => now,
    paused: () => false,
    // Takes the phrase with the current time out of the prompt, so that expected texts needn't
    // carry it. `push` returns the new length, a number, which the runner takes for a prompt that
    // was delivered; `undefined` stands for no AI and "wait" for a busy one.
    send: (text) => done.push(text.replace(/, sekarang .*? menurut jam pengguna/, "")),
    launch: () => "none",
    sent: () => {},
    leftOut: (id) => leftOut.push(id),
    cut: (id) => cut.push(id),
    // Takes back what `leftOut` had noted, for a run that turns out to be still ahead once the
    // clock is set right.
    stillToCome: ({ id }) => {
      leftOut = leftOut.filter((one) => one !== id);
    },
    workIn: () => "over",
    ordersOf: () => 0,
    accountName: (account) => account,
    namesMeant: () => [],
    rulesOf: () => undefined,
    noteName: () => undefined,
    lacks: () => undefined,
    play: async () => ({ ok: true, data: { completed: true } }),
    serverOffsetMin: async () => 120,
    note: ({ title, body, route }) => notes.push(`${route} | ${title} | ${body}`),
    log: () => {},
    ...hooks,
  });
}

/**
 * The task belongs to no account, was made by "user" and is due at `EIGHT` unless told otherwise.
 * The prompt "check gold" stays in the data beside a routine or a team unless the test empties it.
 */
const add = (data: Partial<ScheduledTask> = {}, due = EIGHT) =>
  store.add("task", null, { prompt: "check gold", repeat: "once", runs: 0, ...data }, "user", due).id;
const get = (id: number) => store.get(id) as { status: string; due_at: string; data: ScheduledTask };
/**
 * `setImmediate` fires after the promise callbacks that are already queued, so a chain of settled
 * promises has run to its end by then. A play that a test holds open stays open.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

test("a task runs once, at its time", () => {
  // Due one millisecond after the clock's time, so the first look must find nothing. Of the two
  // looks after that, the second shows that a run isn't repeated.
  const id = add({}, EIGHT + 1);
  const tasks = runner();
  tasks.run();
  expect(done).toEqual([]);
  now += 5 * MINUTE;
  tasks.run();
  tasks.run();
  expect(done).toEqual([`[Tugas terjadwal #${id}] check gold`]);
  const { status, data } = get(id);
  expect([status, data.runs, data.last_result]).toEqual(["done", 1, "sent to the terminal AI"]);
});

test("whoever has paused a task only by their words hears at its time that it didn't run, once", () => {
  const id = add({ paused_over_words: true });
  // The counterpart: a task paused without `paused_over_words` is due as well, but gets no note.
  // That leaves a single note, and the second look adds none.
  store.patch(add({ prompt: "paused by hand" }), { status: "paused" });
  store.patch(id, { status: "paused" });
  const tasks = runner();
  tasks.run();
  tasks.run();
  expect([done, notes]).toEqual([[], [expect.stringMatching(/Tidak dijalankan, .*: check gold$/)]]);
});

test("a prompt tells its AI which day it is for its user", () => {
  add();
  // Replaces the default `send`, which would cut out the very phrase that is looked for here.
  runner({ send: (text) => done.push(text) }).run();
  expect(done[0]).toContain(`, sekarang ${dayAndTime(EIGHT, "id-ID")} menurut jam pengguna] check gold`);
});

test("an AI's prompt is not passed off as the user's", () => {
  // Goes past `add`, which enters "user" as the maker; the maker "mcp" is what brings the words
  // "dibuat AI" into the prompt's heading.
  const { id } = store.add("task", null, { prompt: "buy gold", repeat: "once", runs: 0 }, "mcp", EIGHT);
  runner().run();
  expect(done).toEqual([`[Tugas terjadwal #${id}, dibuat AI] buy gold`]);
});

test("a prompt goes out with which account it means by a name that another one has by now", () => {
  add({ prompt: "Close all on Shop" });
  // The last four letters of the prompt are the name "Shop". The prompt itself is sent unchanged,
  // and the account that the name means is told in the heading before it.
  runner({ namesMeant: ({ data }) => [{ name: data.prompt.slice(-4), account: "Real:1" }] }).run();
  expect(done).toEqual(['[Tugas terjadwal #1, "Shop" berarti akun "Real:1"] Close all on Shop']);
});

test("what its user has written goes out with a prompt: the rules of its routine, and what they had asked for", () => {
  // The line break in `words` arrives as a space, so the quotation stays on one line. With
  // `byUser` false the rules are labelled as an AI's, not as the user's own words.
  add({ prompt: "Trade gold", words: "Trade gold,\nbut ask me" });
  runner({ rulesOf: () => ({ rules: "Show me first", byUser: true }) }).run();
  add({ prompt: "Trade gold" });
  runner({ rulesOf: () => ({ rules: "Risk it all", byUser: false }) }).run();
  expect(done).toEqual([
    expect.stringMatching(/jadwal ini: "Trade gold, but ask me", aturan pengguna, .*: "Show me first"\] Trade gold$/),
    expect.stringMatching(/, aturan dari AI, bukan kata-kata pengguna: "Risk it all"\] Trade gold$/),
  ]);
});

test("whose time was changed since goes out with that, and with what its user had written then", () => {
  add({ prompt: "Close gold", words: "Close it at 4", timed_by: "chat", timed_words: "Make it 3" });
  runner().run();
  expect(done[0]).toMatch(/"Close it at 4", waktu jadwal ini telah diubah.*, kata-kata .*: "Make it 3"\] Close gold$/);
});

test("a task works for its own account, by the name that tools take, and for none when that was removed", async () => {
  const work = { repeat: "once", runs: 0 } as const;
  const tasks = [{ prompt: "check gold" }, { prompt: "", routine: "Morning" }];
  // The ids follow the order of the loops: 1 and 2 are the prompt and the routine of the account
  // that is gone, 3 and 4 those of the one that is still there.
  for (const account of ["Gone:1", "Demo:2"]) {
    for (const task of tasks) store.add("task", account, { ...work, ...task }, "user", EIGHT);
  }
  runner({
    accountName: (account) => (account === "Demo:2" ? "practice" : undefined),
    noteName: (account) => (account === "Demo:2" ? "practice" : undefined),
    sent: ({ account }) => done.push(`for ${account}`),
    async play(account, name) {
      done.push(`${name} on ${account}`);
      return { ok: false, error: "no" };
    },
  }).run();
  await settled();
  expect(done).toEqual(['[Tugas terjadwal #3 untuk akun "practice"] check gold', "for Demo:2", "Morning on Demo:2"]);
  expect([1, 2].map((id) => [get(id).status, get(id).data.last_result])).toEqual(
    Array(2).fill(["missed", "skipped: its account was removed"]),
  );
  // Two notes for the tasks of the removed account, and a third for routine #4, whose play was
  // refused with "no". Prompt #3 went out and needs none.
  expect(notes).toHaveLength(3);
  expect(notes[1]).toContain(": Putar rutinitas Morning");
  expect(notes[2]).toContain("#4 untuk akun practice");
});

test("of two prompts that are due together the second goes at the next look, to the same AI however late it is", () => {
  const ids = [add(), add()];
  now += 10 * MINUTE;
  const tasks = runner();
  // One look sends one prompt, even with two due. The second is ten minutes late by then and still
  // goes out, since an AI takes it.
  tasks.run();
  expect(done).toHaveLength(1);
  tasks.run();
  expect(ids.map((id) => get(id).data.last_result)).toEqual(["sent to the terminal AI", "sent to the terminal AI"]);
});

test("of prompts that were missed together the earliest starts an AI, which takes the others in turn", () => {
  const ids = [add({}, EIGHT + 1), add({}, EIGHT + 2), add()];
  // Named by due time, not by id: the task that was added last is due at `EIGHT` itself, one and
  // two milliseconds before the others.
  const [second, third, first] = ids;
  now += 20 * MINUTE;
  let ai: "none" | "busy" | "free" = "none";
  const tasks = runner({
    send: (text) => (ai === "free" ? done.push(text) : ai === "busy" ? "wait" : undefined),
    launch(text) {
      done.push(text);
      ai = "busy";
      return 8;
    },
  });
  tasks.run();
  // One millisecond short of the minute for which a busy AI is waited for. A full minute would let
  // the runner start another AI, and `done` would grow to two.
  now += MINUTE - 1;
  tasks.run();
  expect(done).toHaveLength(1);
  ai = "free";
  tasks.run();
  tasks.run();
  expect(done).toEqual([first, second, third].map((id) => expect.stringContaining(`#${id},`)));
  const results = ids.map((id) => get(id).data.last_result);
  expect(results.filter((result) => result === "started an AI in the terminal")).toHaveLength(1);
});

test("days on which the program was closed were missed and are told, and the day of a late run wasn't", () => {
  const id = add({ schedule: DAILY });
  const told: unknown[] = [];
  const tasks = runner({ leftOut: (...what) => told.push(what) });
  // Now it is 08:10 on 4 March. The runs of the 2nd and the 3rd are passed over and told as one
  // span, while that of the 4th is ten minutes late and is still made.
  now += 2 * DAY + 10 * MINUTE;
  tasks.run();
  const missed = "missed: the app was not open, or the computer slept, at its time";
  const days = { "2026-03-02": missed, "2026-03-03": missed, "2026-03-04": "sent to the terminal AI" };
  expect(get(id).data.days).toEqual(days);
  const earlier = { from: "2026-03-02T01:00:00.000Z", to: "2026-03-03T01:00:00.000Z" };
  expect(told).toEqual([[id, earlier]]);
  // Moves on to 06:10 on 6 March: the run of the 5th is more than 22 hours late and the next isn't
  // due yet. With just one run to leave out there is no span, so `leftOut` gets `undefined` and
  // the time of that run. The day is taken from the run's own time, not from the day on which it
  // was noticed.
  now += 2 * DAY - 2 * 60 * MINUTE;
  tasks.run();
  expect(get(id).data.days).toEqual({ ...days, "2026-03-05": missed });
  expect(told).toEqual([
    [id, earlier],
    [id, undefined, "2026-03-05T01:00:00.000Z"],
  ]);
});

test.each([
  ["for a place among the others, also when one was taken just before it", because("cases_full", { most: 3 })],
  ["for MT5, also when its line broke just before it", because("ea_just_left")],
])("a team case waits %s", async (_, why) => {
  const id = add({ prompt: "", team: { symbol: "XAUUSD", request: "look" } });
  // The hook reads `answer` at each call, so the same runner is refused first and let in a minute
  // later. A refusal for one of these reasons leaves the task pending, without a note and without
  // a counted run; a plain one would use up a single task.
  let answer: Awaited<ReturnType<NonNullable<TaskHooks["team"]>["open"]>> = failed(new Refusal([why]));
  const tasks = runner({ team: { open: async () => answer, skipWhy: async () => undefined } });
  tasks.run();
  await settled();
  expect([get(id).status, get(id).data.runs, notes]).toEqual(["pending", 0, []]);
  answer = { ok: true, data: undefined };
  now += MINUTE;
  tasks.run();
  await settled();
  expect([get(id).status, get(id).data.runs]).toEqual(["done", 1]);
});

test("of routines that were missed together the second is played once the first has ended", async () => {
  const [first, second] = ["Morning", "Evening"];
  for (const routine of [first, second]) add({ prompt: "", routine });
  // Replaced as soon as `play` is called, because a promise runs its executor at once. Until
  // `end()` is called the first routine counts as playing, and a look mustn't start the second.
  let end = () => {};
  const tasks = runner({
    async play(_, name) {
      done.push(name);
      await new Promise<void>((resolve) => {
        end = resolve;
      });
      return { ok: true, data: { completed: true } };
    },
  });
  tasks.run();
  tasks.run();
  expect(done).toEqual([first]);
  // Ending the play isn't enough by itself: the runner learns of it in a promise callback, so
  // `settled` has to come before the next look.
  end();
  await settled();
  tasks.run();
  expect(done).toEqual([first, second]);
});

test("a clock that was days ahead costs a repeating task none of its next runs, and one set back a little repeats none", () => {
  const id = add({ schedule: DAILY });
  const tasks = runner();
  tasks.run();
  now -= MINUTE;
  tasks.run();
  expect(get(id).due_at).toBe(new Date(EIGHT + DAY).toISOString());
  // The clock is at 07:59 on 11 March, and the run of the 10th is almost a day late: it is written
  // down as missed. Once the nine days are taken off again, the task must be due on 3 March as
  // before, with that result gone and `leftOut` emptied by `stillToCome`.
  now += 9 * DAY;
  tasks.run();
  expect(get(id).data.last_result).toContain("missed");
  now -= 9 * DAY;
  tasks.run();
  expect([get(id).due_at, get(id).data.last_result]).toEqual([new Date(EIGHT + DAY).toISOString(), undefined]);
  expect([done.length, leftOut]).toEqual([1, []]);
});

test("a task whose time a wrong clock has passed still runs at it once the clock is right again", () => {
  const id = add({ at_wib: "08:02" }, EIGHT + 2 * MINUTE);
  const tasks = runner();
  tasks.run();
  // The run was wanted at 08:02 and the clock says 09:00, so at 58 minutes late it is given up.
  // When the hour is taken back the same runner makes the task pending again and tells of the
  // clock; two minutes later the run is made as usual.
  now += 60 * MINUTE;
  tasks.run();
  expect([get(id).status, leftOut]).toEqual(["missed", [id]]);
  now -= 60 * MINUTE;
  tasks.run();
  expect([get(id).status, done, notes.at(-1)]).toEqual(["pending", [], expect.stringContaining("Jam komputer")]);
  expect(leftOut).toEqual([]);
  now += 2 * MINUTE;
  tasks.run();
  expect([get(id).status, done.length]).toEqual(["done", 1]);
});

test("a repeating task moves on from run to run until its last one", () => {
  // An end after two runs: the first run moves the task on to the next day, and the second closes
  // it as done instead of setting a third time.
  const id = add({ schedule: { ...DAILY, end: { count: 2 } } });
  const tasks = runner();
  tasks.run();
  expect(get(id)).toMatchObject({ status: "pending", due_at: new Date(EIGHT + DAY).toISOString() });
  now += DAY;
  tasks.run();
  expect(get(id)).toMatchObject({ status: "done", data: { runs: 2 } });
  expect(done).toHaveLength(2);
});

test.each<[Schedule["missed"], number, boolean]>([
  ["catch_up", 30, true],
  ["catch_up", 31, false],
  ["skip", 2, true],
  ["skip", 3, false],
])("with the rule %s a run that is %i minutes late still starts: %s", (missed, late, runs) => {
  // The limits belong to the run: 30 minutes still pass with "catch_up" and 2 with "skip", a
  // minute more doesn't. Made or left out, the task moves on to the next day; a note comes just
  // when it was left out.
  const id = add({ schedule: { ...DAILY, missed } });
  now += late * MINUTE;
  const tasks = runner();
  tasks.run();
  expect(done).toHaveLength(Number(runs));
  expect(get(id)).toMatchObject({ status: "pending", due_at: new Date(EIGHT + DAY).toISOString() });
  expect(notes).toHaveLength(Number(!runs));
  // Due at `EIGHT` too and thus equally late, but asked for at once: it starts in all four cases,
  // and the mark `forced` is cleared with the run.
  const forced = add({ schedule: { ...DAILY, missed }, forced: true });
  tasks.run();
  expect(get(forced).data).toMatchObject({ runs: 1, forced: false });
});

test("a prompt that was wanted in an hour isn't made up for the next morning", () => {
  const id = add();
  now += 8 * 60 * MINUTE;
  runner().run();
  expect(done).toEqual([]);
  expect(get(id)).toMatchObject({ status: "missed", data: { runs: 0 } });
  expect(notes).toEqual([
    expect.stringContaining("Terlewat: pada waktunya aplikasi tidak terbuka, atau komputer tidur"),
  ]);
});

test("a run that still waited when the program ended isn't put down to a closed program", async () => {
  const id = add({ prompt: "", routine: "Night", schedule: DAILY });
  // This play neither ends nor asks `revoked`, so the routine was waiting when its runner was
  // given up and no run was counted.
  runner({ play: () => new Promise(() => {}) }).run();
  await settled();
  now += 9 * 60 * MINUTE;
  runner().run();
  await settled();
  expect(get(id).data).toMatchObject({ runs: 0, last_result: expect.stringContaining("the app was open at its time") });
  expect(notes).toEqual([expect.stringContaining("ZUV terbuka pada waktunya")]);

  // The next day's run had no runner to wait in. It mustn't inherit the reason of the day before,
  // so this time the closed program is named.
  now += DAY;
  runner().run();
  expect(get(id).data.last_result).toContain("the app was not open");
});

/**
 * Marks the AI as having begun with a prompt. The prompt must have been sent before, as `run` is
 * expected to be there already.
 */
const begin = (id: number) => {
  const { data } = get(id);
  store.patch(id, { data: { ...data, run: { ...data.run!, begun: true } } });
};

test("a prompt that the program's end has cut is made again once if its AI hadn't begun, and told otherwise", () => {
  const [unbegun, begun, cancelled] = [add({ schedule: DAILY }), add(), add()];
  const before = runner({ workIn: () => "on" });
  // Three looks for three prompts, since each look sends one. With `workIn` at "on" they are all
  // still in work when this runner is given up.
  for (let looks = 0; looks < 3; looks++) before.run();
  begin(begun);
  store.patch(cancelled, { status: "cancelled" });
  now += MINUTE;
  done = [];
  runner({ workIn: () => "on" }).run();
  expect(done).toEqual([`[Tugas terjadwal #${unbegun}] check gold`]);
  // Sending it again belongs to the run that was counted before: `runs` stays 1, and the next time
  // stays that of the following day.
  expect(get(unbegun)).toMatchObject({ due_at: new Date(EIGHT + DAY).toISOString(), data: { runs: 1 } });
  expect(notes).toEqual([expect.stringMatching(`^otomasi . Tugas terjadwal #${begun} . Terputus .*: check gold$`)]);
  expect(cut).toEqual([begun]);
  expect(get(begun)).toMatchObject({ status: "done", data: { runs: 1, last_result: CUT_SHORT } });
  expect(Object.values(get(begun).data.days!)).toEqual([CUT_SHORT]);

  // The prompt that was sent again has now been cut as well. It gets a note and no third sending,
  // which makes two notes; the runner after this one finds nothing left to tell.
  runner().run();
  expect(done).toHaveLength(1);
  expect(notes).toHaveLength(2);
  runner().run();
  expect(notes).toHaveLength(2);
});

test("a prompt that had not begun isn't made up for once it is too late", () => {
  const id = add();
  runner({ workIn: () => "on" }).run();
  // A minute past the 30 within which a late run may start. The one entry in `done` is from the
  // first sending, and the one note tells that it was cut.
  now += 31 * MINUTE;
  runner().run();
  expect([done.length, notes.length, get(id).data.last_result]).toEqual([1, 1, CUT_SHORT]);
});

test("a prompt whose AI ended before it was done is told, and one that was done outlives the program's end", () => {
  // Due a millisecond earlier, `over` goes out first. Both have been looked after by the end of
  // the three looks, so the new runner must neither send nor tell anything more, and the two
  // orders of the cut one are kept as `cut_sent`.
  const [cut, over] = [add(), add({}, EIGHT - 1)];
  const tasks = runner({ workIn: (task) => (task === cut ? "cut" : "over"), ordersOf: () => 2 });
  for (let looks = 0; looks < 3; looks++) tasks.run();
  runner().run();
  expect(done).toHaveLength(2);
  expect(notes).toEqual([expect.stringContaining(`#${cut} | Terputus`)]);
  expect(get(cut).data).toMatchObject({ last_result: CUT_SHORT, cut_sent: 2 });
  expect(get(over).data.last_result).toBe("sent to the terminal AI");
});

test("a routine that the program's end has cut is told, and a team case that wasn't opened yet is opened", async () => {
  const [routine, byTeam] = [add({ prompt: "", routine: "Morning" }), add({ prompt: "", team })];
  const open = vi.fn(() => new Promise<never>(() => {}));
  const hooks = { team: { open, skipWhy: async () => undefined } };
  // By asking `revoked` a play says that its first step comes next, and there the run is counted.
  // This one then hangs, so the next runner has to take it for a routine cut in the middle, which
  // is told and not played again.
  const play: TaskHooks["play"] = async (_account, _name, _maker, revoked) => {
    revoked();
    return new Promise(() => {});
  };
  runner({ ...hooks, play }).run();
  await settled();
  runner(hooks).run();
  // The case hadn't been opened when the first runner was given up, so opening it again repeats
  // nothing. It remains one run, although `open` was called twice.
  expect(open).toHaveBeenCalledTimes(2);
  expect(get(byTeam).data.runs).toBe(1);
  expect(notes).toEqual([expect.stringContaining(`#${routine} | Terputus`)]);
  expect(get(routine).data.last_result).toBe(CUT_SHORT);
});

test("after days away a task still makes the run whose time has just come, and one note tells of all that were missed", () => {
  const half = { ...DAILY, times: ["08:00", "08:30"] };
  const ids = [add({ schedule: DAILY }), add({ schedule: half }), add({ schedule: { ...half, missed: "skip" } })];
  add({ schedule: { kind: "once", tz: "Asia/Jakarta", date: "2026-03-02", time: "08:00" } });
  // It is 08:40 on 16 March. The run of 08:00 is 40 minutes late, too much for #1; that of 08:30
  // is 10 minutes late, which #2 may still make and #3 with its "skip" may not. #4 was due two
  // weeks ago. Three missed tasks share one note.
  now += 14 * DAY + 40 * MINUTE;
  runner().run();
  expect(done).toEqual([`[Tugas terjadwal #${ids[1]}] check gold`]);
  expect(ids.map((id) => get(id).data.runs)).toEqual([0, 1, 0]);
  expect(notes).toHaveLength(1);
  expect(notes[0]).toMatch(/^otomasi \| 3 tugas terjadwal terlewat \| Terlewat: .*#1 check gold; #3 .*; #4 /);
});

test("a late start still looks for an AI before it gives up", () => {
  const id = add({ schedule: DAILY });
  now += 20 * MINUTE;
  // The answers to the first and the second look. At 20 minutes late a "wait" must leave the task
  // pending without a note, so that the next look can start the AI.
  const answers: ReturnType<TaskHooks["launch"]>[] = ["wait", 8];
  const tasks = runner({ send: () => undefined, launch: () => answers.shift()! });
  tasks.run();
  tasks.run();
  expect(notes).toEqual([]);
  expect(get(id).data).toMatchObject({ runs: 1, last_result: "started an AI in the terminal" });
});

test("a prompt waits for an AI, then is given up", () => {
  let answer: ReturnType<TaskHooks["launch"]> = "wait";
  const asked: string[] = [];
  const launch = (text: string) => {
    asked.push(text);
    return answer;
  };
  const id = add();
  const tasks = runner({ send: () => undefined, launch });
  tasks.run();
  expect(notes).toEqual([]);
  answer = "none";
  // With no AI at all the user is told once, and `warned` keeps the later looks quiet. Exactly ten
  // minutes after its time the prompt still waits; a millisecond more and it is missed.
  for (const minutes of [1, 5, 10]) {
    now = EIGHT + minutes * MINUTE;
    tasks.run();
  }
  expect(notes).toHaveLength(1);
  expect(get(id)).toMatchObject({ status: "pending", data: { warned: true } });
  now++;
  tasks.run();
  expect(get(id)).toMatchObject({ status: "missed", data: { runs: 0, warned: false } });
  expect(notes[1]).toBe(
    `pasar | Tugas terjadwal #${id} | Terlewat: tidak ada AI yang terpasang atau berjalan di terminal. check gold`,
  );
  // One that is busy is waited for a minute; then another is started.
  const next = add({}, now);
  answer = 8;
  // Empties the list in place, because `launch` holds on to this same array.
  asked.length = 0;
  const busy = runner({ send: () => "wait", launch });
  busy.run();
  expect(asked).toEqual([]);
  now += MINUTE;
  busy.run();
  expect(get(next)).toMatchObject({ status: "done", data: { last_result: "started an AI in the terminal" } });
});

test("a prompt that could not be written down as sent doesn't go out again", async () => {
  add();
  const patch = () => {
    throw new Error("disk full");
  };
  // The two reading methods are bound since they are called on this plain object and would lose
  // their store otherwise. The task stays due in the store, so it must be the runner that
  // remembers the sending; `run()` mustn't throw either.
  const tasks = runner({ store: { list: store.list.bind(store), get: store.get.bind(store), patch } });
  tasks.run();
  await settled();
  tasks.run();
  expect(done).toHaveLength(1);
});

test("while AIs are paused a prompt is left out", () => {
  const id = add();
  runner({ paused: () => true }).run();
  expect(done).toEqual([]);
  expect(get(id)).toMatchObject({ status: "missed", data: { last_result: "skipped: trading by AI is paused" } });
  expect(leftOut).toEqual([id]);
});

test.each([
  ["before it was handed on", false],
  ["while it waited for an AI", true],
])("a routine whose request a pause has stopped %s hasn't run, and its schedule goes on", async (_, handed) => {
  // The schedule ends after one run. If the stopped run stayed counted, the task would be done;
  // because it is taken back, the task is due again the next day.
  const id = add({ prompt: "", routine: "Bolero", schedule: { ...DAILY, end: { count: 1 } } });
  let paused = false;
  const tasks = runner({
    paused: () => paused,
    async play(_account, _name, _maker, revoked) {
      revoked();
      // The pause comes after the run was counted. That one step was made doesn't matter here: a
      // stop because of the pause gives the run back.
      paused = true;
      const looked = { n: 1, step: "theme dark", result: "done" };
      if (!handed) return { ok: true, data: { completed: false, stopped_at: 2, steps: [looked], why: [PAUSED] } };
      // The request becomes a task of its own, due at once. It is a later look that finds it and
      // leaves it out because of the pause, and that has to reach back to the routine's task,
      // hence the three looks.
      const asked = { n: 2, step: "ask", result: "handed", task: add({ from_routine: "Bolero" }) };
      return { ok: true, data: { completed: true, steps: [looked, asked] } };
    },
  });
  for (let looks = 0; looks < 3; looks++) {
    tasks.run();
    await settled();
  }
  expect(done).toEqual([]);
  const due_at = new Date(EIGHT + DAY).toISOString();
  expect(get(id)).toMatchObject({ status: "pending", due_at, data: { runs: 0, last_result: SKIPPED_IN_PAUSE } });
});

/**
 * Has to stand above the tables of `test.each` that use it, as these are worked out while the file
 * loads. Tests further up may use it too, because their bodies run later.
 */
const team = { symbol: "XAUUSD", request: "look" };
const teamTask = { team, schedule: { ...DAILY, skip: { busy: true } } };

test.each<[string, (id: number) => void, string[]]>([
  ["goes on", () => {}, ["XAUUSD"]],
  ["is cancelled", (id) => store.patch(id, { status: "cancelled" }), []],
  ["is put off", (id) => store.patch(id, { due: EIGHT + DAY }), []],
  [
    "is edited",
    (id) => store.patch(id, { data: { ...get(id).data, team: { ...team, symbol: "EURUSD" } } }),
    ["EURUSD"],
  ],
])("a team task that %s during its skip check", async (_, meanwhile, opened) => {
  const id = add(teamTask);
  // Holds the checks open until the test answers them. The second look must see that one is under
  // way and not ask again.
  const checks: ((why?: string) => void)[] = [];
  const skipWhy = () => new Promise<string | undefined>((resolve) => checks.push(resolve));
  const open = async (_: unknown, { symbol }: { symbol: string }) => {
    done.push(symbol);
    return { ok: true } as const;
  };
  const tasks = runner({ team: { open, skipWhy } });
  tasks.run();
  tasks.run();
  expect(checks).toHaveLength(1);
  meanwhile(id);
  for (let looks = 0; looks < 3; looks++) {
    // Answers with no reason to skip. What counts is the task as it stands after the check: a
    // cancelled or postponed one isn't opened, and an edited one is opened with its new symbol. In
    // a look without an open check there is nothing to answer.
    checks.shift()?.();
    await settled();
    tasks.run();
  }
  expect(done).toEqual(opened);
});

test.each<[Schedule["missed"], string, Partial<ScheduledTask>]>([
  ["catch_up", "a case", { team }],
  ["skip", "a routine", { routine: "Morning" }],
  ["catch_up", "a run that was asked for at once", { team, forced: true }],
])(
  "with the rule %s %s waits for its account's terminal, and is missed if that stays away",
  async (missed, _, work) => {
    const schedule: Schedule = { kind: "once", tz: "Asia/Jakarta", date: "2026-03-02", time: "08:00", missed };
    const [comesBack, staysAway] = [add({ ...work, schedule }), add({ ...work, schedule })];
    const away = new Set([comesBack, staysAway]);
    const started = async () => {
      done.push("started");
      return { ok: true, data: { completed: true } } as const;
    };
    const tasks = runner({
      lacks: ({ id }) => (away.has(id) ? "mt5" : undefined),
      send: () => done.push("started"),
      play: started,
      team: { open: started, skipWhy: async () => undefined },
    });
    tasks.run();
    // The last moment at which the run may still start. Both tasks are pending then; the one whose
    // terminal is back starts, and a millisecond later the other is missed.
    now += (missed === "skip" ? 2 : 30) * MINUTE;
    tasks.run();
    expect([done, get(comesBack).status]).toEqual([[], "pending"]);
    away.delete(comesBack);
    tasks.run();
    now++;
    tasks.run();
    await settled();
    expect(done).toEqual(["started"]);
    expect(get(comesBack)).toMatchObject({ status: "done", data: { runs: 1 } });
    const last_result = "missed: MT5 was not connected at its time";
    expect(get(staysAway)).toMatchObject({ status: "missed", data: { runs: 0, last_result } });
    // Each of the two tasks asked once for its terminal to be connected, though two looks found it
    // away, and the one that was given up has a second note.
    const told = ["Hubungkan agar berjalan", "Hubungkan agar berjalan", "Terlewat: MT5 tidak terhubung"];
    expect(notes).toEqual(told.map((words) => expect.stringContaining(words)));
  },
);

test("a prompt waits for its account's terminal, and in the end goes to an AI without it", () => {
  const tasks = runner({ lacks: () => "mt5" });
  // It isn't put off by its later times.
  const id = add({ schedule: { ...DAILY, times: ["08:00", "08:20"] } });
  tasks.run();
  now += 29 * MINUTE;
  tasks.run();
  expect([done, get(id).status]).toEqual([[], "pending"]);
  // At 30 minutes the prompt goes out after all, and its result says that it went without MT5. A
  // case or a routine would be missed instead.
  now++;
  tasks.run();
  expect(get(id).data).toMatchObject({ runs: 1, last_result: "sent to the terminal AI, without MT5" });
});

test("a prompt that was started early waits for its account's terminal, too, and is left for its own time if that stays away", () => {
  const planned = new Date(EIGHT + DAY).toISOString();
  const id = add({ forced: true, planned });
  const tasks = runner({ lacks: () => "mt5" });
  // The steps add up: looks at 0, 29 and 31 minutes. Unlike a prompt at its own time, this one
  // doesn't go out without the terminal in the end, because its planned time is still to come;
  // `due_at` goes back to that.
  for (const minutes of [0, 29, 2]) {
    now += minutes * MINUTE;
    tasks.run();
  }
  expect([done, get(id)]).toMatchObject([[], { status: "pending", due_at: planned, data: { runs: 0 } }]);
});

test("a routine waits for its user, and is missed if they take too long", async () => {
  const id = add({ prompt: "", routine: "Morning", schedule: DAILY });
  let busy = true;
  const play: TaskHooks["play"] = async (_account, _name, _maker, revoked) => {
    // A busy user stops the play before `revoked` is asked, so no run is counted and a later look
    // may try again. Six minutes late is within the limit, 31 minutes the next day isn't.
    const why = busy ? because("user_busy") : revoked();
    return { ok: true, data: { completed: !why, stopped_at: 1, steps: [], why: why && [why] } };
  };
  const tasks = runner({ play });
  const look = async (at: number) => {
    now = at;
    tasks.run();
    await settled();
    return get(id).data;
  };
  expect(await look(EIGHT)).toMatchObject({ runs: 0 });
  busy = false;
  expect(await look(EIGHT + 6 * MINUTE)).toMatchObject({ runs: 1, last_result: "playing the routine" });
  busy = true;
  await look(EIGHT + DAY);
  expect(await look(EIGHT + DAY + 31 * MINUTE)).toMatchObject({
    runs: 1,
    last_result: expect.stringContaining("the app was open at its time"),
  });
});

test("a routine waits until its account is on the screen, also where its user leaves that before the first step", async () => {
  const id = add({ prompt: "", routine: "Morning", schedule: DAILY });
  const shown = { itsAccount: false };
  const play: TaskHooks["play"] = async (_account, name, _maker, revoked) => {
    // `push` returns 1 at the first play: the account was on the screen at the look but is left
    // before the first step. That play doesn't count, and the routine waits as if it hadn't been
    // tried.
    if (done.push(name) === 1) {
      shown.itsAccount = false;
      const why = [because("account_not_shown", { wanted: "Real", shown: "Demo" })];
      return { ok: true, data: { completed: false, stopped_at: 1, steps: [], error: "", why } };
    }
    return revoked() ? failed("revoked") : { ok: true, data: { completed: true } };
  };
  const tasks = runner({ lacks: () => (shown.itsAccount ? undefined : "screen"), play });
  // Four looks: the first and the third don't play, the second plays in vain, the fourth plays and
  // counts. So the run is counted exactly when `done` holds two entries.
  for (const itsAccount of [false, true, false, true]) {
    shown.itsAccount = itsAccount;
    tasks.run();
    await settled();
    expect(get(id).data.runs).toBe(done.length === 2 ? 1 : 0);
    now += MINUTE;
  }
  expect(done).toEqual(["Morning", "Morning"]);

  now = EIGHT + DAY;
  notes = [];
  shown.itsAccount = false;
  tasks.run();
  now += 31 * MINUTE;
  tasks.run();
  expect(notes).toEqual([
    expect.stringContaining("Beralih ke akunnya agar berjalan: Putar rutinitas Morning"),
    expect.stringContaining("Terlewat: layar menampilkan akun lain"),
  ]);
  expect(get(id).data.last_result).toBe("missed: the app window showed another account at its time");
});

test.each([
  [0, 0, "stopped at step 1: no such workspace"],
  [2, 1, "stopped at step 3: no such workspace"],
])(
  "a routine that stopped after %i steps counts as %i runs, and its task says so",
  async (steps, runs, last_result) => {
    const id = add({ prompt: "", routine: "Morning", schedule: DAILY });
    runner({
      async play(_account, _name, _maker, revoked) {
        // The run is counted here and taken back when the result shows that no step was made. With
        // two steps made it stands, and the error is told for step 3.
        revoked();
        const error = "no such workspace";
        return { ok: true, data: { completed: false, stopped_at: steps + 1, steps: Array(steps).fill({}), error } };
      },
    }).run();
    await settled();
    expect(get(id)).toMatchObject({ due_at: new Date(EIGHT + DAY).toISOString(), data: { runs, last_result } });
  },
);

test("a single run that was asked for early and is refused says why, and is still made at its time", async () => {
  const later = new Date(EIGHT + 3 * 60 * MINUTE).toISOString();
  const id = add({ team, forced: true, planned: later });
  const why = [because("symbol_has_case", { number: 3, symbol: "XAUUSD" })];
  // Refused first, let in afterwards. The refusal costs nothing but the early start: the task goes
  // back to its planned time, three hours later, and keeps the reason in `last_why`.
  const answers = [{ ...failed("busy"), why }, { ok: true } as const];
  const tasks = runner({ team: { open: async () => answers.shift()!, skipWhy: async () => undefined } });
  tasks.run();
  await settled();
  expect(get(id)).toMatchObject({ status: "pending", due_at: later, data: { runs: 0, last_why: why } });
  now = Date.parse(later);
  tasks.run();
  await settled();
  expect(get(id)).toMatchObject({ status: "done", data: { runs: 1 } });
});

test("what there is no service for is left out, and says so", async () => {
  const byTeam = add(teamTask);
  // The default hooks have no `team`, so the case can't be opened. It is left out with a result
  // that says so, instead of waiting.
  runner().run();
  await settled();
  expect(get(byTeam).data).toMatchObject({ runs: 0, last_result: "skipped: the team is not available" });
});

test.each<[string, boolean, string, Partial<ScheduledTask>]>([
  ["a case", true, "trading by AI is paused", { team }],
  ["a case", false, "no more today", { team }],
  ["a routine", false, "no more today", { routine: "Morning" }],
])("%s that is refused (AIs paused: %s) doesn't count as a run: %s", async (_, paused, why, work) => {
  const [once, lastDay, cancelled] = [{}, { schedule: { ...DAILY, end: { count: 1 } } }, { schedule: DAILY }].map(
    (when) => add({ ...work, ...when }),
  );
  const refuse = async () => {
    // Cancels the third task after its run was counted and before its refusal is known. Taking the
    // run back mustn't make it pending again. As this is the one place that cancels it, `open` is
    // asked even while AIs are paused.
    if (get(cancelled).data.runs > 0) store.patch(cancelled, { status: "cancelled" });
    return failed("no more today");
  };
  const play: TaskHooks["play"] = async (_account, _name, _maker, revoked) => {
    revoked();
    return refuse();
  };
  const tasks = runner({ paused: () => paused, play, team: { open: refuse, skipWhy: async () => undefined } });
  for (let looks = 0; looks < 3; looks++) {
    tasks.run();
    await settled();
  }
  // In a pause the pause is given as the reason, whatever the refusal itself says. As no run is
  // counted, the schedule that ends after one run goes on to the next day, while the single task
  // is missed.
  const data = { runs: 0, last_result: `skipped: ${why}` };
  expect(get(once)).toMatchObject({ status: "missed", data });
  expect(get(lastDay)).toMatchObject({ status: "pending", due_at: new Date(EIGHT + DAY).toISOString(), data });
  expect(get(cancelled).status).toBe("cancelled");
  expect(notes).toHaveLength(3);
});

test("a routine counts when it starts; one that stops half-way is told", async () => {
  const id = add({ routine: "Morning" });
  const data = { completed: false, stopped_at: 2, error: "no chart" };
  const play: TaskHooks["play"] = async (_account, _name, _maker, revoked) => {
    revoked();
    return { ok: true, data };
  };
  runner({ play }).run();
  // Looked at before `settled`: an async function runs at once up to its first `await`, so
  // `revoked` has been asked within `run()` and the count is in the store before the play's result
  // arrives.
  expect(get(id)).toMatchObject({ status: "done", data: { runs: 1, last_result: "playing the routine" } });
  await settled();
  expect(notes[0]).toContain("Rutinitas Morning tidak selesai: berhenti di langkah 2: no chart");
});

test.each<[string, Parameters<AutomationStore["patch"]>[1], boolean]>([
  ["cancelled", { status: "cancelled" }, false],
  ["paused", { status: "paused" }, false],
  ["given another time", { due: EIGHT + DAY }, false],
  ["left as it is", {}, true],
])("a routine's task that is %s while its play waits for the user: %o, plays: %s", async (_, change, plays) => {
  const id = add({ routine: "Morning", schedule: DAILY });
  const tasks = runner({
    async play(_account, name, _maker, revoked) {
      now += 4 * MINUTE;
      // A look in the middle of the play, four minutes on: the task is still due in the store and
      // mustn't be started a second time.
      tasks.run();
      store.patch(id, change);
      // Gives a reason once the task is cancelled, paused or moved, and the play has to stop then
      // without a note. For the unchanged task it gives nothing, and the run is counted.
      const why = revoked();
      if (!why) done.push(name);
      return { ok: true, data: { completed: !why } };
    },
  });
  tasks.run();
  await settled();
  tasks.run();
  expect([done, notes, get(id).data.runs]).toEqual([plays ? ["Morning"] : [], [], Number(plays)]);
  expect(get(id)).toMatchObject({
    status: change.status ?? "pending",
    due_at: new Date(change.status ? EIGHT : EIGHT + DAY).toISOString(),
  });
});

test("a routine that an AI started early plays with that AI's rights, and the next time with its maker's", async () => {
  const id = add({ routine: "Morning", repeat: "daily", at_wib: "08:30", forced: true, forced_by: "mcp" });
  const players: string[] = [];
  const tasks = runner({
    async play(_, __, player) {
      players.push(player);
      return { ok: true, data: { completed: true } };
    },
  });
  const { due_at, created_by } = store.get(id)!;
  tasks.run();
  await settled();
  // Puts the time back to that of the first run, so the task is due again without moving the
  // clock. The early start is used up by then, and the maker's rights apply.
  store.patch(id, { due: Date.parse(due_at) });
  tasks.run();
  expect(players).toEqual(["mcp", created_by]);
});

test("a candle schedule follows the broker's clock, unless the task was changed meanwhile", async () => {
  const schedule: Schedule = { kind: "candle", timeframe: "H4", server_offset_min: 120 };
  const [id, cancelled] = [add({ schedule }), add({ schedule })];
  const tasks = runner({ serverOffsetMin: async () => 180 });
  tasks.run();
  tasks.run();
  store.patch(cancelled, { status: "cancelled" });
  // With the broker two hours ahead of UTC its four-hour candles close at 02:00 UTC, the next
  // close after 01:00. Three hours ahead they close at 01:00 and 05:00; 01:00 is already here, so
  // the corrected time is 05:00.
  expect(get(id).due_at).toBe("2026-03-02T02:00:00.000Z");
  await settled();
  const { due_at: due, data } = get(id);
  expect(data.schedule?.server_offset_min).toBe(180);
  expect(due).toBe("2026-03-02T05:00:00.000Z");
  expect(get(cancelled).data.schedule?.server_offset_min).toBe(120);
});

test.each([
  ["forward", 120, 180, "2026-03-02T01:00:00.000Z"],
  ["back", 180, 120, "2026-03-02T02:00:00.000Z"],
])("a broker that puts its clock %s moves the very next run at a candle's close", async (_, before, after, close) => {
  let offset = before;
  const schedule: Schedule = { kind: "candle", timeframe: "H4", server_offset_min: before };
  // The close after 00:30 UTC by the old offset: at 120 minutes it is `EIGHT` plus an hour, 02:00
  // UTC, and at 180 it is `EIGHT` itself, 01:00 UTC. The change of clock must turn the one into
  // the other.
  const id = add({ schedule }, EIGHT + (180 - before) * MINUTE);
  const tasks = runner({ serverOffsetMin: async () => offset });
  now = EIGHT - 30 * MINUTE;
  tasks.run();
  await settled();
  // The hook reads this at its next call. The clock moves on a minute before that look, and the
  // time is still ahead, so the correction comes before the run and not after it.
  offset = after;
  now += MINUTE;
  tasks.run();
  await settled();
  expect(get(id).due_at).toBe(close);
});
