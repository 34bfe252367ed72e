/*
 * Tests how a play and its bar state follow the reports of progress, the tool's answer and the
 * user's replies. The tool call, the layers and the market screen are mocked, and time is faked,
 * while the stores in play.ts are real. Those stores are shared by all tests here, so closePlay
 * resets the bar after each one. Tests that count calls first clear the mock, because its calls
 * would otherwise carry over.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { asActor } from "../base/data/actor.ts";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { closePlay, playQuestion, playRoutine, playState, routineProgress, stopPlay } from "./play.ts";
import type { RoutineView } from "./saved.ts";

/**
 * vi.mock is moved above the imports, so the functions its factories use must be hoisted as well.
 */
const { callTool, screenHeld, lostWithScreen } = vi.hoisted(() => ({
  callTool: vi.fn(),
  screenHeld: vi.fn(() => false),
  lostWithScreen: vi.fn(),
}));
vi.mock("../base/widgets/layers.ts", () => ({ screenHeld, lostWithScreen }));
vi.mock("../base/data/call-tool.ts", () => ({ callTool }));
// Any snapshot, even an empty object, makes a play undoable; that is why canUndo is expected to be
// true below.
vi.mock("../market/handles/reach.ts", () => ({
  marketScreen: () => ({ snapshot: () => ({}) }),
}));
vi.stubGlobal("location", { hash: "#/pasar" });

beforeEach(() => void vi.useFakeTimers());
// The play is closed while time is still faked, so that its pending timer is cleared on the same
// clock that set it.
afterEach(() => {
  closePlay();
  vi.useRealTimers();
});

/**
 * Only the number of steps matters here: two entries make the bar end at 2 of 2.
 */
const COMPLETED = { ok: true, data: { completed: true, steps: [1, 2] } };
const MORNING = { name: "Pagi", steps: [], schedule: null };

test("a stop reaches the play that was shown, and no other", () => {
  const report = (name: string, at: number) => routineProgress({ name, at, of: 4 }).stop;
  expect(report("Pagi", 2)).toBe(false);
  stopPlay();
  // The order counts: the report for Sore takes over the bar and starts with no stop of its own.
  expect([report("Pagi", 3), report("Sore", 1)]).toEqual([true, false]);
});

test("a play whose last report was lost is done all the same, and leaves after twelve seconds", async () => {
  callTool.mockResolvedValue(COMPLETED);
  await playRoutine(MORNING);
  // One millisecond short of the twelve seconds, the bar must still be there.
  vi.advanceTimersByTime(11_999);
  expect(playState.get()).toMatchObject({ done: true, at: 2, of: 2, mine: true, canUndo: true });
  vi.advanceTimersByTime(1);
  expect(playState.get().on).toBe(false);
});

test("the step under way is told in the user's words", () => {
  routineProgress({ name: "Pagi", at: 1, of: 2, step: { do: "look", theme: "dark" } });
  expect(playState.get().text).toBe("Tema Gelap");
  routineProgress({ name: "Pagi", at: 2, of: 2, step: { do: "ask_ai", prompt: "read the chart" }, done: true });
  expect(playState.get().text).toContain("begitu siap");
});

test("a refusal stays, with nothing to undo, also when it follows a play that was about to leave", async () => {
  // Leaves a closing timer running. The new play must clear it, or runAllTimers would close the
  // bar with the refusal in it.
  routineProgress({ name: "Sore", at: 1, of: 1, done: true });
  callTool.mockResolvedValue({ ok: false, error: "no routine" });
  await playRoutine(MORNING);
  vi.runAllTimers();
  expect(playState.get()).toMatchObject({ on: true, failed: "no routine", canUndo: false });
});

test("a play that returns late leaves the one that took the bar alone", async () => {
  callTool.mockResolvedValue(COMPLETED);
  // Not awaited: the play has already taken the bar and waits for the tool when the report for
  // Sore arrives.
  const own = playRoutine(MORNING);
  routineProgress({ name: "Sore", at: 1, of: 3 });
  await own;
  expect(playState.get()).toMatchObject({ name: "Sore", done: false, mine: false, canUndo: false });
});

test("where its user has left, a play that nobody called for waits only for a dialog in which they have done something", () => {
  screenHeld.mockReturnValue(true);
  // One value for each of the two reports below: first something would be lost, then nothing.
  lostWithScreen.mockReturnValueOnce(true).mockReturnValueOnce(false);
  const busy = [1, 1].map((at) => routineProgress({ name: "Sore", at, of: 3 }).busy);
  // Reset before the expectation, so that a failure here doesn't leave the screen held for later
  // tests.
  screenHeld.mockReturnValue(false);
  expect(busy).toEqual([true, false]);
});

test("a routine that is scheduled on another account plays on this one only after its user's yes", async () => {
  callTool.mockClear().mockResolvedValue(COMPLETED);
  setCurrentAccountKey("real");
  const scheduledOn = (account: string) => ({ ...MORNING, schedule: { account } as RoutineView["schedule"] });
  await playRoutine(scheduledOn("real"));
  expect(callTool).toHaveBeenCalledOnce();

  // The question is set before playRoutine first waits, so it can be answered at once. Up to then
  // the tool has only the call from the first play.
  const [declined, allowed] = [false, true].map((yes) => {
    const play = playRoutine(scheduledOn("demo"));
    expect(callTool).toHaveBeenCalledOnce();
    playQuestion.get()?.answer(yes);
    return play;
  });
  // What was agreed to is that account, whichever is on the screen by now.
  setCurrentAccountKey("euro");
  // Both plays took their account when they started, so the switch to euro changes nothing and the
  // call still names real.
  expect([await declined, await allowed]).toEqual([undefined, COMPLETED]);
  expect(callTool.mock.calls.slice(1)).toEqual([["run_routine", { name: "Pagi", account: "real" }]]);
  setCurrentAccountKey(undefined);
});

test("a play whose request the AI still has is made once more only after its user's yes", async () => {
  const why = [{ code: "routine_asked", facts: { name: "Pagi" } }];
  for (const yes of [false, true]) {
    // The first call is refused with the code that raises the question; a second one would
    // succeed.
    callTool.mockReset().mockResolvedValueOnce({ ok: false, error: "twice", why }).mockResolvedValue(COMPLETED);
    const play = playRoutine(MORNING);
    // This question comes only after the tool has answered, so it has to be waited for.
    await vi.waitFor(() => expect(playQuestion.get()).toMatchObject({ twice: "twice" }));
    playQuestion.get()?.answer(yes);
    expect(await play).toEqual(yes ? COMPLETED : undefined);
    expect(callTool.mock.calls.map(([, { twice }]) => twice)).toEqual(yes ? [undefined, true] : [undefined]);
  }
});

test("a request that an AI wrote is shown to the user before it is played, but not to the AI that plays it", async () => {
  callTool.mockClear().mockResolvedValue(COMPLETED);
  const text = "close all";
  const changed = { ...MORNING, ai_prompt: { text, by: "mcp", read: false } };
  const play = playRoutine(changed);
  expect(playQuestion.get()).toMatchObject({ unread: text, elsewhere: false });
  playQuestion.get()?.answer(true);
  await play;
  await playRoutine({ ...changed, ai_prompt: { ...changed.ai_prompt, read: true } });
  await asActor({ source: "mcp" }, () => playRoutine(changed));
  // The words go along only where the user has just agreed to them. Once they are read, or when an
  // AI plays, no question is asked and read stays undefined.
  expect(callTool.mock.calls.map(([, { read }]) => read)).toEqual([text, undefined, undefined]);
});
