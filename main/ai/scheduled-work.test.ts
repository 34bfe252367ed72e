/*
 * Exercises how a ScheduledWork ties terminal sessions to tasks and when it lets go of them. Times
 * are passed in as plain numbers counted from 0, so ten minutes or an hour go by without waiting.
 * The tests begin tasks in sessions, feed in notes, typing, stops or answers, then query
 * neighbouring sessions too, to show that a step in one doesn't leak into another. Where a table
 * holds functions, they run in their order on the prepared object, as a later step may depend on
 * an earlier one.
 */
import { expect, test, vi } from "vitest";
import type { Note } from "../../shim/endpoint.ts";
import { sleeper } from "../../test/sleep-at.ts";
import { ScheduledWork } from "./scheduled-work.ts";

const MINUTE = 60_000;

// Without a "prompt" the work lasts 10 minutes from its begin, so 9 passes and 11 doesn't. The
// first "prompt", noted at half a minute, moves the end to 2 hours after it, hence 60 still
// passes. A "stop" before that prompt changes nothing; a "stop" or second "prompt" after it ends
// the work at once.
test.each<[string, Note[], number, boolean]>([
  ["an AI that tells nothing", [], 9, true],
  ["one that told nothing for long", [], 11, false],
  ["one that ends the turn before", ["stop"], 1, true],
  ["one in a long turn", ["stop", "prompt", "ask", "resume"], 60, true],
  ["one that has ended it", ["prompt", "stop"], 1, false],
  ["one that was interrupted by its user's next prompt", ["prompt", "prompt"], 1, false],
])("%s (%j, %i min) works for the task: %s", (_, notes, minutes, works) => {
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0);
  for (const note of notes) work.noted(note, 2, MINUTE / 2);
  expect(work.at(2, minutes * MINUTE)?.account).toBe(works ? "Demo:1" : undefined);
  expect([7, 8].map((task) => work.isFor(task, minutes * MINUTE))).toEqual([works, false]);
});

// NaN falls back to the session begun last, here 3, while session 1 has no work of its own and so
// finds none.
test("an AI that its user talks with in another tab works for no task, and ends none", () => {
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0);
  work.begin(8, "Demo:3", 3, 0);
  for (const note of ["prompt", "stop"] as const) work.noted(note, 1, MINUTE);
  const accounts = [1, 2, 3, Number.NaN].map((session) => work.at(session, 2 * MINUTE)?.account);
  expect(accounts).toEqual([undefined, "Demo:1", "Demo:3", "Demo:3"]);
});

test("whether an AI goes on with its task is unsure once its user has typed, unless it tells of its turns", () => {
  const work = new ScheduledWork();
  const isSure = () => work.at(2, MINUTE)?.isSure;
  work.begin(7, "Demo:1", 2, 0);
  expect(isSure()).toBe(true);
  work.typed(2);
  expect(isSure()).toBe(false);
  work.noted("prompt", 2, MINUTE / 2);
  expect(isSure()).toBe(true);
});

// Without an AI program left, unexpired work is "cut", unless that program told of no turn, had
// called a tool and was typed to. A "stop" after the "prompt" sets the end to 0, which gives
// "over" before any of that is looked at.
test.each<[string, Note[], boolean, boolean, "cut" | "over"]>([
  ["had called nothing", [], false, true, "cut"],
  ["tells nothing, and ended under its user's hand", [], true, true, "over"],
  ["tells nothing, and ended with the window", [], true, false, "cut"],
  ["was in its turn", ["prompt"], true, true, "cut"],
  ["had ended its turn", ["prompt", "stop"], true, false, "over"],
])("the work of an AI that has ended and %s is %5$s", (_, notes, called, typed, state) => {
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0);
  // Only the first call reports the task: it marks the work as called, and the second finds
  // nothing left to report.
  if (called) expect([work.calls(2, 1), work.calls(2, 1)]).toEqual([[7], []]);
  if (typed) work.typed(2);
  for (const note of notes) work.noted(note, 2, 1);
  expect(work.stateIn(7, 2, false, MINUTE)).toBe(state);
});

// The 30 minute row outlasts the 10 minute limit on purpose: for a known session whose AI never
// took a prompt, a stop doesn't expire. Being told and being asked must both have happened to lift
// it; either alone isn't enough.
test.each<[string, number, boolean, ((work: ScheduledWork) => unknown)[]]>([
  ["as its AI may still come to its trades", 30, true, []],
  ["also once its user has typed to an AI that hasn't read of that", 1, true, [(work) => work.asked(2)]],
  ["until they ask one that has for something else", 1, false, [(work) => work.told(2), (work) => work.asked(2)]],
  [
    "until the AI tells that it has ended its turn",
    1,
    false,
    [(work) => work.noted("prompt", 2, 1), (work) => work.noted("stop", 2, 1)],
  ],
  ["until its user lets it go on", 1, false, [(work) => work.answer(7, true)]],
  ["unless they do so", 1, true, [(work) => work.answer(7, false)]],
  ["until the next task begins there", 1, false, [(work) => work.begin(8, "Demo:1", 2, 1)]],
])("a task that its user has stopped stays so %s", (_, minutes, isStopped, then) => {
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0);
  work.begin(9, "Demo:1", 3, 0);
  // An earlier run of the same task.
  work.begin(7, "Demo:1", 4, -60 * MINUTE);
  // Session 4 began at minus 60 minutes and ran out at minus 50, so this stop passes it over
  // though it holds the same task.
  work.stop(7, true, 1);
  for (const step of then) step(work);
  const stopped = [2, 3, 4].map((session) => work.stopped(session, minutes * MINUTE));
  expect(stopped).toEqual([isStopped ? 7 : undefined, undefined, undefined]);
});

test.each<[string, number, boolean, ((work: ScheduledWork) => unknown)[]]>([
  ["for minutes", 3, true, []],
  ["for a minute", 1, false, []],
  ["until its user asks for something", 3, false, [(work) => work.asked(4)]],
  ["after its end", 3, false, [(work) => work.noted("prompt", 2, 1), (work) => work.noted("stop", 2, 1)]],
])("the computer sleeps over a task %s, %i min: %s", (_, minutes, isSleptOver, then) => {
  const sleepFor = sleeper();
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0);
  // The sleep has to come after `begin`, which records how much sleep there was before the task,
  // and before the steps, since a request resets that record.
  sleepFor(minutes * MINUTE);
  for (const step of then) step(work);
  // NaN stands for session 2 here, the last begun. The row that asks in session 4, where no task
  // runs, still clears session 2, as a request resets the record of every work.
  const overslept = [2, Number.NaN, 3].map((session) => work.overslept(session, MINUTE));
  expect(overslept).toEqual([isSleptOver, isSleptOver, false]);
});

test.each<[string, number, boolean, ((work: ScheduledWork) => unknown)[]]>([
  ["for as long as its AI may work", 30, true, []],
  ["also when they only press Enter", 1, true, [(work) => work.asked(2, false)]],
  ["until they ask for something there", 1, false, [(work) => work.asked(2)]],
  ["also when they answer within its turn", 1, true, [(work) => work.noted("prompt", 2, 1), (work) => work.asked(2)]],
  ["until its turn is over", 1, false, [(work) => work.noted("prompt", 2, 1), (work) => work.noted("stop", 2, 1)]],
])("a task whose text wants no order leaves new ones to its user %s", (_, minutes, leaves, then) => {
  const held = { said: "Don't buy", by: "text" } as const;
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0, held);
  work.begin(8, "Demo:1", 3, 0);
  for (const step of then) step(work);
  expect([2, 3].map((session) => work.orderless(session, minutes * MINUTE))).toEqual([
    leaves ? { task: 7, ...held } : undefined,
    undefined,
  ]);
});

test("what would trade for a stopped task waits for its user's answer, and they hear if that came too late", async () => {
  const work = new ScheduledWork();
  work.begin(7, "Demo:1", 2, 0);
  work.stop(7, true, 1);
  const heard = vi.fn();
  const waiting = work.answered(2).then(heard);
  // Session 3 has no work, so this resolves at once. As it starts after the wait above, `heard`
  // would have run by now if that one weren't held up.
  await work.answered(3);
  expect(heard).not.toHaveBeenCalled();
  expect(work.answer(7, true)).toBe(false);
  await waiting;
  // Not asking settles the stop immediately; otherwise the next line would wait for an answer.
  work.stop(7, false, 1);
  await work.answered(2);
  work.told(2);
  expect(work.answer(7, true)).toBe(true);
});

test("a task's answer is found where an AI was last given it, also once that has got another task", () => {
  const work = new ScheduledWork();
  for (const [task, session] of [
    [7, 1],
    [7, 2],
    [8, 2],
  ])
    work.begin(task, "Demo:1", session, 0);
  // Task 7 is still found in session 2 after task 8 took that over, because sessions are kept by
  // task, apart from the work now in them.
  expect([7, 8, 9].map((task) => work.sessionOf(task))).toEqual([2, 2, undefined]);
});
