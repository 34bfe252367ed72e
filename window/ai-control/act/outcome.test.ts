/*
 * Checks what an AI is told after its press, above all whether something was sent, was surely not
 * sent, or may still arrive. Each test starts work inside `asActor`, asks `outcomeOf` for the same
 * actor, and then moves fake time or answers held calls. The later tests also check that work
 * whose caller has been answered or has given up doesn't go out afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { because } from "../../../shared/refusals/refusals.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { setOff, setOffUnsent, slipOpened } from "../../base/data/set-off.ts";
import { BeastQueue } from "../../market/quick-queue/queue.ts";
import { CLICK, filled, heldCalls } from "../../market/quick-queue/testing.ts";
import { dropWaiting, outcomeOf } from "./outcome.ts";

/**
 * Hoisted above the imports, so that the `window` and `zuv` globals already exist when the
 * imported modules load.
 */
const tool = vi.hoisted(() => {
  const tool = vi.fn();
  vi.stubGlobal("window", {});
  vi.stubGlobal("zuv", { tool });
  return tool;
});

// With fake timers the long waits cost no real time, and a case can stop at an exact moment.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What is answered after so many ms, if anything; an error where the answer is lost. */
type Work = [ms: number, answer?: IpcResult | Error];

/** What an AI's press is told that has set off this work. */
async function told(work: Work[]) {
  const actor = { source: "chat", granted: "order" } as const;
  // An entry without an answer resolves to undefined, which stands for a press that ended without
  // a result, while an Error rejects as a lost answer does.
  const begin = ([ms, answer]: Work) =>
    new Promise<IpcResult | undefined>((done, lost) =>
      setTimeout(() => (answer instanceof Error ? lost(answer) : done(answer)), ms),
    );
  asActor(actor, () => {
    for (const one of work) setOff(begin(one));
  });
  // Asked before time moves, so that the work is still pending, as it is right after a real press.
  // The 30 seconds that follow cover each delay in the table but the 90-second one, which
  // therefore never answers.
  const outcome = outcomeOf(actor);
  await vi.advanceTimersByTimeAsync(30_000);
  return outcome;
}

const SENT = { ok: true, data: { executed: true, fate: "sent", result: { order: 7 } } } as const;
const NO_SYMBOL = because("ea_absent");
const CHECK = { ok: false, error: "tidak bisa", why: [NO_SYMBOL] } as const;

// Matched with `toMatchObject`, so each row names only the fields that matter to it. In the second
// row the check fails after 10 ms and the order goes out at 90 ms: the later "sent" must win, or
// the AI would take the order for refused and press again.
test.each<[string, Work[], object]>([
  ["a slow fill", [[6000, SENT]], { fate: "sent", answers: [SENT.data] }],
  [
    "a check that failed before another way was taken",
    [
      [10, CHECK],
      [90, SENT],
    ],
    { fate: "sent" },
  ],
  ["a refusal", [[10, CHECK]], { done: false, fate: "refused", why: [NO_SYMBOL] }],
  ["a lost answer", [[10, new Error("gone")]], { fate: "unknown", answers: [{ error: "gone" }] }],
  ["one that hangs", [[90_000, SENT]], { fate: "unknown", outcome: expect.stringContaining("Do not press again") }],
  ["a slip that has opened", [[10]], { outcome: expect.stringContaining("nothing was sent") }],
  ["nothing", [], { outcome: expect.stringContaining("nothing was sent") }],
])("an AI's press is answered with what came of it: %s", async (_, work, outcome) => {
  expect(await told(work)).toMatchObject(outcome);
});

// The failed check comes from the same press as the slip, and the slip has to outweigh it.
// `toEqual` is used here so that a leftover `fate` or `why` of the refusal would fail the test.
test("a click whose order isn't sent at once, but asked about in a slip, is never told as refused", async () => {
  const actor = { source: "chat", granted: "order" } as const;
  const slip = { confirm_token: "t" };
  asActor(actor, () => {
    setOff(Promise.resolve(CHECK));
    slipOpened(slip);
  });
  const outcome = outcomeOf(actor);
  await vi.advanceTimersByTimeAsync(100);
  expect(await outcome).toEqual({ outcome: expect.stringMatching(/has opened a slip.*MT5/), slip });
});

// The second promise never settles, so the answer has to come while the check is still open.
// `setOffUnsent` makes the difference: the same silence under `setOff` would count as unknown.
test("a click whose slip still waits for the broker's check has sent nothing", async () => {
  const actor = { source: "chat", granted: "order" } as const;
  asActor(actor, () => {
    setOff(Promise.resolve({ ...CHECK, fate: "refused" }));
    setOffUnsent(new Promise(() => {}));
  });
  const outcome = outcomeOf(actor);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await outcome).toEqual({ outcome: expect.stringMatching(/^nothing was sent.*MT5/) });
});

// In the first row the check succeeds after 28 seconds, within the 30 that pass, so
// `confirm_trade` is tried and must be turned down before it reaches `tool`. In the second the
// check itself fails after 9 seconds; its "unknown" becomes "refused", because a lost check can't
// have sent anything.
test.each<[string, number, IpcResult, object]>([
  ["is late", 28_000, { ok: true, data: {} }, { outcome: expect.stringContaining("nothing was sent or closed") }],
  ["is lost", 9000, { ok: false, error: "No answer", fate: "unknown" }, { done: false, fate: "refused" }],
])("a press whose check %s has sent nothing, and sends nothing later", async (_, ms, checked, told) => {
  const actor = { source: "chat", granted: "position" } as const;
  // The mock is shared by both rows, so its calls are cleared first; otherwise the count of 1
  // below would fail in the second row.
  tool.mockReset().mockImplementation(() => new Promise((done) => setTimeout(done, ms, checked)));
  const closing = asActor(actor, async () => {
    const preview = await callTool("preview_close_position", { ticket: 1 });
    // Only a browser goes on as the same actor by itself.
    return preview.ok ? asActor(actor, () => callTool("confirm_trade", { confirm_token: "t" })) : preview;
  });
  const outcome = outcomeOf(actor);
  await vi.advanceTimersByTimeAsync(30_000);
  const answer = await outcome;
  expect(answer).toMatchObject(told);
  expect(answer.fate).not.toBe("unknown");
  expect(await closing).toMatchObject({ ok: false });
  expect(tool).toHaveBeenCalledTimes(1);
});

test("a click of an AI that waits behind others is answered once it went out, or was stopped", async () => {
  const tool = heldCalls();
  const queue = new BeastQueue({ call: tool.call, now: Date.now, onDone: () => {}, declined: () => {} });
  // Two separate objects with equal content: each must get the outcome of its own click, not that
  // of the other.
  const [first, second] = [{ source: "chat" }, { source: "chat" }] as const;
  for (const actor of [first, second]) asActor(actor, () => queue.push(CLICK));
  const outcomes = Promise.all([first, second].map((actor) => outcomeOf(actor)));
  // The first click is already held by the call, so withdrawing everything stops only the second;
  // the answer that follows then settles the first.
  queue.withdraw(() => true);
  await tool.answer(filled(2350.2));
  await vi.advanceTimersByTimeAsync(100);
  expect((await outcomes)[1]).toMatchObject({ done: false, why_not: expect.stringContaining("was not sent") });
});

// The work never finishes, so `onStop` can only be called because of `dropWaiting`. It must be
// called exactly once, with true for work begun by `setOff` and false for work that is only being
// checked.
test.each([
  ["an order is on its way", setOff, true],
  ["an order is only being checked", setOffUnsent, false],
])("whoever stops an AI while %s is told whether that may still come", async (_, begin, isOut) => {
  const actor = { source: "chat", granted: "order" } as const;
  asActor(actor, () => begin(new Promise(() => {})));
  const onStop = vi.fn();
  void outcomeOf(actor, 7, onStop);
  dropWaiting(7);
  await vi.advanceTimersByTimeAsync(100);
  expect(onStop.mock.calls).toEqual([[isOut]]);
});

test.each([
  ["the answer can wait no longer", () => vi.advanceTimersByTimeAsync(21_000)],
  ["its caller has given it up", async () => dropWaiting(7)],
])("a click of an AI that still waits behind its user's doesn't go out once %s", async (_, happens) => {
  const tool = heldCalls();
  const queue = new BeastQueue({ call: tool.call, now: Date.now, onDone: () => {}, declined: () => {} });
  // The queue itself would keep a click for 120 seconds, so after 21 it is the end of the AI's
  // wait that makes the click late, not its age in the queue.
  queue.rules = { limit: 10, ageSec: 120 };
  const actor = { source: "chat" } as const;
  // Pushed outside `asActor`, so it is the user's own. Its call is held and keeps the AI's click
  // waiting behind it.
  queue.push(CLICK);
  asActor(actor, () => queue.push(CLICK));
  const outcome = outcomeOf(actor, 7);
  await happens();
  // Answered only after the AI's wait has ended: this frees the queue, and the AI's click would go
  // out now if it were still valid. The final states show the user's click as sent and the AI's as
  // late.
  await tool.answer(filled(2350.2));
  await vi.advanceTimersByTimeAsync(100);
  expect(await outcome).toMatchObject({ done: false, fate: "refused", why_not: expect.stringContaining("too long") });
  expect(queue.state.get().jobs.map(({ st }) => st)).toEqual(["sent", "late"]);
});
