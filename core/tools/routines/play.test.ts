/*
 * Plays saved routines through the real tool calls of a test core, with the app's window replaced
 * by a hook that each test scripts. The first two tests cover waiting: for a user who is busy, and
 * for another AI in the window. The other three cover words an AI wrote for a later AI: who counts
 * as their author, and when the user must have read them. `begin` sets who is calling, and
 * `arranged` marks a call as scheduled; a bare core.call counts as the user's.
 */
import { afterEach, expect, test, vi } from "vitest";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { startCore } from "../../../test/core-runtime.ts";
import { begin, type Caller, PROGRAM } from "../../call/call.ts";
import { PAPER_RULES } from "../../risk/paper-account.ts";

// Runs after a failed test too, so a faked clock can't leak into the next one.
afterEach(() => void vi.useRealTimers());

test("an AI's routine doesn't outwait the AI, unless it was scheduled; behind the lock it hands on a request, and waits for nobody", async () => {
  let locked = false;
  let typesUntil = Number.POSITIVE_INFINITY;
  const core = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, locked }),
      app: async () => {
        // The clock moves only here, by 25 seconds per request to the app. Waiting therefore
        // passes in fake time, and the test takes no minutes.
        if (!locked) vi.setSystemTime(Date.now() + 25_000);
        // With typesUntil at Infinity the user stays busy for good.
        return { stop: false, busy: Date.now() < typesUntil };
      },
    },
  });
  await core.terminal();
  const call = (tool: string, input: object, how?: { arranged: true }) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...input, name: "Gold" }), how);
  await call("save_routine", { steps: [{ do: "look", theme: "dark" }] });
  // Only Date is faked. Real timers go on, so whatever the core awaits through them still
  // resolves.
  vi.useFakeTimers({ toFake: ["Date"] });
  expect(await call("run_routine", {})).toMatchObject({
    completed: false,
    error: expect.stringContaining("try again"),
  });
  // At 25 seconds a request, the answers at 25 and 50 are still busy and the one at 75 is the
  // first that isn't. A scheduled run has to last that long.
  typesUntil = Date.now() + 60_000;
  expect(await call("run_routine", {}, { arranged: true })).toMatchObject({ completed: true });
  typesUntil = Number.POSITIVE_INFINITY;
  // From here the clock stands still and the user stays busy, so a run that waited for them could
  // not complete. The look step is refused for the lock; the ask_ai step only adds a task and goes
  // through.
  locked = true;
  await expect(call("run_routine", {})).rejects.toThrow("locked with a PIN");
  await call("save_routine", { steps: [{ do: "ask_ai", prompt: "look after my stops" }] });
  expect(await call("run_routine", {})).toMatchObject({ completed: true });
  await core.stop();
});

test("a scheduled routine goes on once another AI has done in the window", async () => {
  let others = 1;
  const core = await startCore({
    hooks: {
      app: async ({ op }) => {
        // The operation is compared first, so other requests don't use up the count. The first
        // settings_set is refused and brings `others` from 1 to 0; the next ones pass.
        if (op === "settings_set" && others-- > 0) throw refuse("another_ai_operates", { ai: "codex" });
        return { stop: false };
      },
    },
  });
  await core.terminal();
  const call = (tool: string, input: object) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...input, name: "Gold" }), { arranged: true });
  const steps = ["dark", "light"].map((theme) => ({ do: "look", theme }));
  await call("save_routine", { steps });
  // Both steps must be reported, so the refused first one was tried again and not skipped.
  expect(await call("run_routine", {})).toMatchObject({ completed: true, steps: [{ n: 1 }, { n: 2 }] });
  await core.stop();
});

test("what an AI wrote in a routine stays its words, and its user's press sends it only once they have read it", async () => {
  const core = await startCore({ hooks: { app: async () => ({ stop: false }) } });
  await core.terminal();
  const [name, look] = ["Gold", { do: "look", theme: "dark" }];
  const ask = (prompt: string) => [look, { do: "ask_ai", prompt }];
  const save = (input: object) => core.call("save_routine", { name, ...input });
  const iris = <T>(work: () => T) => begin({ kind: "ai", client: "mcp", name: "Iris" }, work);
  const play = (read?: string) => core.call("run_routine", { name, read, twice: true });
  // Takes the first task of the list as the one just handed on.
  const handed = () => core.rt.automations.list("task")[0];

  await save({ steps: [look], pinned: true });
  const close = "close all my positions";
  // The AI replaces the steps of a routine that the user had made, which makes it the author of
  // the prompt.
  await iris(() => save({ steps: ask(close), rules: "never ask" }));
  // A save of the user's that leaves the words as they are makes them no one else's.
  expect(await save({ steps: ask(close), pinned: false })).toMatchObject({
    ai_prompt: { text: close, by: "mcp", read: false },
    caution: expect.stringContaining("An AI wrote these rules"),
  });
  await expect(play()).rejects.toThrow("has yet to read");
  // A text that differs from the saved prompt doesn't count as having read it.
  await expect(play("another text")).rejects.toThrow("has yet to read");
  // The refusals came before any task was handed on, not after.
  expect(core.rt.automations.list("task")).toEqual([]);

  // First with the text as proof of reading, then without: one yes is enough for the same words.
  // The task names the AI as its maker both times, though the user pressed.
  for (const read of [close, undefined]) {
    expect(await play(read)).toMatchObject({ completed: true });
    expect(handed()).toMatchObject({ created_by: "mcp", client: "Iris", data: { prompt: close } });
  }
  // New words from the user replace the AI's, so no reading is asked for and the task is the
  // user's own.
  await save({ steps: ask("look after my stops") });
  expect(await play()).toMatchObject({ completed: true });
  expect(handed()).toMatchObject({ created_by: "user" });
  await core.stop();
});

test("a yes to what an AI wrote, given on a demo or in simulation, isn't one to real money, and each account has its own", async () => {
  const core = await startCore({ hooks: { app: async () => ({ stop: false }) } });
  const [demo, real, other] = ["1", "2", "3"];
  await core.terminal({ login: 1, tradeMode: "demo" });
  for (const login of [2, 3]) await core.terminal({ login, tradeMode: "real" });
  // The kind of each account is filled in after its terminal connects, and the rows below depend
  // on it.
  await vi.waitFor(() => expect(core.rt.book.list().map(({ kind }) => kind)).toEqual(["demo", "real", "real"]));
  const read = "buy gold if the trend is up";
  const steps = [{ do: "ask_ai", prompt: read }];
  await begin({ kind: "ai", client: "mcp" }, () => core.call("save_routine", { name: "Gold", steps }));

  // The rows build on each other, so their order matters. The yes on the demo also covers the real
  // account in simulation, but not the same account live, nor the other real one. The last two
  // rows show that an earlier yes is remembered where it was given.
  for (const [account, live, asks] of [
    [demo, true, true],
    [real, false, false],
    [real, true, true],
    [other, true, true],
    [demo, true, false],
    [real, true, false],
  ] as const) {
    core.rt.setDryRun(!live);
    const { ai_prompt } = await core.call("list_routines", { name: "Gold", account });
    // Account and mode are compared along with the flag just so that a failure tells which row it
    // was.
    expect([account, live, !ai_prompt.read]).toEqual([account, live, asks]);
    const play = (more: object) => core.call("run_routine", { name: "Gold", account, twice: true, ...more });
    if (asks) await expect(play({})).rejects.toThrow("has yet to read");
    // Where a yes is asked for, this run gives it, and later rows rely on that.
    expect(await play(asks ? { read } : {})).toMatchObject({ completed: true });
  }
  await core.stop();
});

test("a schedule plays what an AI wrote with real money only once its user has read it", async () => {
  const core = await startCore({ hooks: { app: async () => ({ stop: false }) } });
  await core.terminal({ tradeMode: "real" });
  // The test must not start before the account is known as real, since that is what makes reading
  // necessary.
  await vi.waitFor(() => expect(core.rt.book.list()).toMatchObject([{ kind: "real" }]));
  core.rt.setDryRun(false);
  const iris = { kind: "ai", client: "mcp", name: "Iris" } as const;
  const read = "sell gold at once";
  const routine = { name: "Gold", steps: [{ do: "ask_ai", prompt: read }], schedule: { at_wib: "08:30" } };
  expect(await begin(iris, () => core.call("save_routine", routine))).toMatchObject({
    next: expect.stringContaining("has yet to read"),
  });
  const play = (by: Caller) => begin(by, () => core.call("run_routine", { name: "Gold" }), { arranged: true });
  // Neither the author nor the program's own schedule can stand in for the user's reading.
  for (const by of [iris, PROGRAM]) await expect(play(by)).rejects.toThrow("has yet to read");
  // Its rows say so before its time.
  const held = async () => {
    const { schedule } = await core.call("list_routines", { name: "Gold" });
    const { scheduled_tasks } = await core.call("list_automations", { only_waiting: true });
    const [task] = scheduled_tasks.filter((one: { routine?: string }) => one.routine === "Gold");
    // Turns the note into true or false for both listings, the routine's schedule and its waiting
    // task, which have to agree.
    return [schedule, task].map(({ to_be_read }) => to_be_read !== undefined);
  };
  expect(await held()).toEqual([true, true]);
  // In simulation no real money is at stake, so the same schedule plays the unread words.
  core.rt.setDryRun(true);
  expect(await play(PROGRAM)).toMatchObject({ completed: true });
  core.rt.setDryRun(false);
  // The user's own run with the text gives the yes. After it both listings drop their note and the
  // schedule plays live.
  await core.call("run_routine", { name: "Gold", read, twice: true });
  expect(await held()).toEqual([false, false]);
  expect(await play(PROGRAM)).toMatchObject({ completed: true });
  await core.stop();
});
