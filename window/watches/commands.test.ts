/*
 * Checks the board's commands without a window: `board()` builds them over scripted tool answers
 * and records each tool call. The tests then look at two things, what was sent and what the view
 * shows. Calls through `api` succeed and aren't recorded, so `calls` counts tools alone. The PIN
 * answer, the language and the chosen account are shared between tests, so a test that changes one
 * puts it back.
 */
import { beforeEach, expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import type { IpcResult } from "../../shared/result.ts";
import { accountAsked, followChoice } from "../account/choice.ts";
import { typedCalls } from "../base/data/tools.ts";
import { madeUpBoard } from "../dev/watch-data.ts";
import { boardCommands } from "./commands.ts";

// The commands' texts are written in Indonesian and translated, while the notes expected below are
// English.
beforeEach(() => setLang("en"));

const {
  watches: [asking, automatic],
} = madeUpBoard(2, 1, 0);
const ok = (data: unknown = true): IpcResult => ({ ok: true, data });

let pinGiven = true;

/** Tools answer in this order; an error stands for a channel that broke. */
function board(...answers: (IpcResult | Error)[]) {
  const calls: unknown[] = [];
  const call = typedCalls(async (name, args) => {
    calls.push([name, args]);
    // Once the scripted answers are used up, a call succeeds, so tests that don't care about
    // answers pass none.
    const answer = answers.shift() ?? ok();
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const done = async () => ({ ok: true as const });
  const api = { watchLiftQuota: done, watchRate: done, watchLearn: done, watchBrief: done, watchRunNow: done };
  const refresh = () => {};
  const mayTrade = async () => pinGiven;
  return Object.assign(boardCommands({ account: "A:1", call, api, openSlip() {}, mayTrade, refresh }), { calls });
}

// The last column is the `enabled` that must be sent; undefined means that a question is shown and
// nothing is sent. In the fourth row `real` is false, which rules out `sendsReal`, so it is
// `writtenByAi` that makes `toggle` ask.
test.each([
  ["an automatic watch on a real account is asked about", automatic, true, undefined],
  ["on any other it starts at once", automatic, false, true],
  ["so does one that asks", { ...asking, enabled: false }, true, true],
  [
    "one that an AI has changed is asked about everywhere",
    { ...asking, enabled: false, config: automatic.config },
    false,
    undefined,
  ],
  ["stopping never asks", { ...automatic, enabled: true }, true, false],
])("%s", async (_, watch, real, enabled) => {
  const { toggle, view, calls } = board();
  await toggle(watch, real);
  expect(view.get().question?.about).toBe(enabled === undefined ? "on" : undefined);
  // Sent only when switching on: a stop must work whatever has changed in the watch since.
  const as_of = enabled ? watch.updated_at : undefined;
  const sent = ["switch_watch", { account: "A:1", name: watch.name, enabled, as_of }];
  expect(calls).toEqual(enabled === undefined ? [] : [sent]);
});

test("without the PIN that guards it, an automatic watch stays off and learns nothing; others, and any stop, need none", async () => {
  pinGiven = false;
  const { switchTo, learn, rate, calls } = board();
  await switchTo(automatic, true);
  expect(calls).toEqual([]);
  const lesson = { corrections: ["Enter always"] };
  const running = { ...automatic, enabled: true };
  // Both would add a correction to a running watch that enters by itself, so both need the PIN and
  // answer false without it.
  expect([await learn(running, lesson), await rate(1, "bad", { rule: "Enter always" }, running)]).toEqual([
    false,
    false,
  ]);
  // The first watch is off and the second lesson has no corrections; either is enough to need no
  // PIN.
  expect([await learn(automatic, lesson), await learn(running, { tell_results: true })]).toEqual([true, true]);
  await switchTo({ ...automatic, enabled: true }, false);
  await switchTo(asking, true);
  pinGiven = true;
  // The stop and the start of the asking watch. Lessons and ratings go through `api` and don't
  // count here.
  expect(calls).toHaveLength(2);
});

test("a yes is for the watch as it was when its user was asked", async () => {
  const { toggle, switchTo, calls } = board();
  await toggle(automatic, true);
  // The watch has changed since the question, but `switchTo` prefers the question's `as_of` over
  // the "later" that it is given.
  await switchTo({ ...automatic, updated_at: "later" }, true);
  expect(calls).toMatchObject([["switch_watch", { as_of: automatic.updated_at }]]);
});

test("on an account that its user hasn't accepted, what opens orders asks about that first", async () => {
  followChoice({ activeAccount: "A:1", chosenAccount: "B:2" });
  const { toggle, calls } = board();
  accountAsked.set(false);
  await toggle({ ...asking, enabled: false }, true);
  expect([accountAsked.get(), calls]).toEqual([true, []]);
  // Stopping skips the account question, so this call goes out at once.
  await toggle({ ...asking, enabled: true }, true);
  expect(calls).toHaveLength(1);
  followChoice({ activeAccount: "A:1", chosenAccount: "A:1" });
});

test.each<[IpcResult, object]>([
  [ok({ executed: true }), { note: "Order 7 cancelled." }],
  [ok({ executed: false }), { note: expect.stringContaining("was not sent") }],
  [{ ok: false, error: "Frozen.", fate: "refused" }, { error: "Frozen." }],
  [{ ok: false, error: "Silent.", fate: "unknown" }, { error: expect.stringContaining("MAY") }],
])("an order is only called cancelled when the broker did it: %j", async (answer, shown) => {
  // Cancelling takes two calls: the first answer is the preview with its token, the second is what
  // the confirmation gets.
  const { cancel, view } = board(ok({ mode: "LIVE", confirm_token: "token" }), answer);
  await cancel({ id: 1, ticket: 7 });
  // `running` is back at 0 after success and failure alike. `toEqual` passes over keys that are
  // undefined, such as a cleared `error`.
  expect(view.get()).toEqual({ running: 0, corrected: [], ...shown });
});

test("a round of a watch that is off says that nothing will be sent or touched", async () => {
  const { runNow, view } = board();
  for (const watch of [automatic, { ...asking, enabled: false }]) {
    await runNow(watch);
    expect(view.get().note).toContain("Nothing is sent");
  }
  await runNow({ ...automatic, enabled: true });
  // `run` clears the note of the round before, and a watch that is on brings none of its own.
  expect(view.get().note).toBeUndefined();
});
