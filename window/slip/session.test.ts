/*
 * Drives a `SlipDesk` and its sessions from outside, with the tools, the gate and the user's hand
 * played by the test. The helper `desk` keeps every tool call open until the test answers it, so
 * the test decides what arrives first. Outcomes also come as pushes such as `answered`, `leaves`
 * and `progressed`, which find their slip by its confirm token. Deadlines follow `clock.now`,
 * which a test moves by hand; where the desk sets timers of its own, fake timers are advanced as
 * well.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { BundleProgress, PreviewSubject } from "../../shared/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { AccountView } from "../../shared/status.ts";
import type { AiActor } from "../../shared/ui-control.ts";
import { asActor } from "../base/data/actor.ts";
import { typedCalls } from "../base/data/tools.ts";
import { listen } from "../base/state/events.ts";
import { SlipDesk } from "./desk.ts";
import type { SlipRequest } from "./open-slip.ts";
import { type SlipSession, type SlipSurroundings, secondsLeft } from "./session.ts";

/**
 * The shared subject. Tests spread it and change the action, side, type or ticket to ask a
 * different question.
 */
const about = { action: "open", symbol: "XAUUSD", side: "BUY", type: "market" };
/**
 * Token "a", account Real:1 and 300 seconds to live: adding 300_000 to the clock makes it run out.
 */
const preview = { mode: "LIVE", about, account: "Real:1", confirm_token: "a", expires_in_s: 300, next: "" } as const;
/**
 * The symbol doubles as the confirm token, so a test can open several previews and tell by the
 * token which of them is shown.
 */
const ofSymbol = (symbol: string) => ({ ...preview, about: { ...about, symbol }, confirm_token: symbol });
const account = (key: string, online = true) => ({ key, label: key, online }) as AccountView;
/**
 * The starting point for `follow`: both accounts online, the first one active, mode LIVE. Tests
 * spread it and change a single part.
 */
const around: SlipSurroundings = {
  accounts: [account("Real:1"), account("Real:2")],
  active: "Real:1",
  mode: "LIVE",
};
/**
 * An order that went out. It serves both as a tool's reply and, through `answered`, as a push.
 */
const sent: IpcResult = { ok: true, data: { mode: "LIVE", executed: true, result: { order: 7 } } };

/** A desk whose tools answer when the test says so. */
function desk(first: Partial<SlipSurroundings> = {}) {
  // Calls in the order in which the desk made them. Each promise stays open until the test calls
  // `answer`, or `lose`, which rejects it as a call whose reply got lost.
  const asked: { tool: string; args: Record<string, unknown>; answer(result: IpcResult): void; lose(): void }[] = [];
  // Milliseconds. Moving it fires no timer; it only changes what the desk reads through `now`.
  const clock = { now: 1_000_000 };
  // Promises that the desk gets from `userOnWay` and `userBusy`. Undefined means that nothing
  // holds a slip back. They are read anew at every call, so a test may set or clear them halfway.
  const hand: { onWay?: Promise<void>; busy?: Promise<void> } = {};
  // What reaches the gate: tokens withdrawn and tokens whose outcome was read. `hasLeft` is the
  // gate's reply to a decline, and `isCutOff` makes a decline fail.
  const gate = { declined: [] as string[], read: [] as string[], hasLeft: false, isCutOff: false };
  const desk = new SlipDesk({
    call: typedCalls(
      (tool, args) =>
        new Promise((answer, reject) => {
          asked.push({ tool, args, answer, lose: () => reject(new Error("gone")) });
        }),
    ),
    decline: async (token, how) => {
      if (gate.isCutOff) throw new Error("gone");
      // A decline with a reason is noted as in "replaced b", one without as the bare token. The
      // tests tell a user's plain no from other withdrawals by this.
      gate.declined.push(how ? `${how} ${token}` : token);
      // True means that the no came too late because the order has left already.
      return gate.hasLeft;
    },
    read: (token) => gate.read.push(token),
    userOnWay: () => hand.onWay,
    userBusy: () => hand.busy,
    now: () => clock.now,
  });
  // The surroundings come before the first slip, since a slip opened without a preview takes its
  // account from the active one.
  desk.follow({ ...around, ...first });
  const open = ({
    preview,
    alsoSent,
    aside,
    sent,
    talk,
    ai,
    at,
    ...rest
  }: Pick<
    SlipRequest,
    | "preview"
    | "from"
    | "ai"
    | "at"
    | "sender"
    | "ofChat"
    | "talk"
    | "alsoSent"
    | "aside"
    | "sent"
    | "onAside"
    | "onDone"
    | "onClose"
  > = {}) => {
    // With a preview the slip opens ready and calls no tool. Without one it carries arguments
    // alone and asks `preview_order`, so that call is the first in `asked`; `talk`, `ai`, `at` and
    // the others named in the first branch are then dropped.
    const what = preview
      ? { preview, talk, ai, at, alsoSent, aside, sent }
      : ({ args: { symbol: "XAUUSD", side: "BUY" } } as const);
    desk.open({ title: "Order", tool: "preview_order" as const, ...what, ...rest });
    // This is the slip on the screen, not necessarily the one just opened. Where the new one
    // waits, is held back or lies aside, it is another slip or, in spite of the `!`, undefined.
    return desk.shown()!;
  };
  const tell = (token: string, done: number, fate?: string) => {
    // Reports one step of a bundle of nine. `done` also names the step, so `tell("a", 2)` reports
    // "order 2".
    const report = { token, done, total: 9, ok: done, failed: 0, step: { step: `order ${done}`, fate } };
    desk.progressed(report as BundleProgress);
  };
  return { desk, asked, clock, open, tell, gate, hand };
}

test("a slip asks for its preview on the account it was opened on, and sends the token once", async () => {
  const { open, asked, clock } = desk();
  const slip = open();
  // The form gave only symbol and side; the account was added on opening.
  expect(asked[0]).toMatchObject({ tool: "preview_order", args: { symbol: "XAUUSD", account: "Real:1" } });
  asked[0].answer({ ok: true, data: preview });
  await vi.waitFor(() => expect(slip.phase.at).toBe("ready"));
  expect(secondsLeft(slip.phase, clock.now)).toBe(300);

  // Both presses come before any answer. The second must find the slip on its way already, or the
  // token would be sent twice.
  const pressed = [slip.confirm(), slip.confirm()];
  // A press is given five seconds to leave, counted on the desk's clock.
  const leaves_by = clock.now + 5000;
  expect(asked.slice(1).map(({ tool, args }) => [tool, args])).toEqual([
    ["confirm_trade", { confirm_token: "a", leaves_by, waits_turn: true }],
  ]);
  asked[1].answer(sent);
  await Promise.all(pressed);
  // A press on a finished slip sends nothing either: the count below stays at two calls, one
  // preview and one confirmation.
  await slip.confirm();
  expect(slip.phase).toMatchObject({ at: "done", answer: sent.data });
  expect(asked).toHaveLength(2);
});

test("the gate hears of its user's no to a slip that an AI's click has opened, and never of the AI's own", async () => {
  const { desk: slips, open, asked, gate } = desk();
  const ai = { source: "chat" } as const;
  // Both rounds open the slip by the AI's click. They differ in who declines it: the AI itself
  // first, then its user.
  for (const by of [ai, undefined]) {
    const slip = asActor(ai, () => open());
    asked.at(-1)!.answer({ ok: true, data: preview });
    await vi.waitFor(() => expect(slip.phase.at).toBe("ready"));
    await asActor(by, () => slips.decline(slip));
    // The slip goes in both rounds, but the gate gets the token only from the user's round.
    expect([slips.shown(), gate.declined]).toEqual([undefined, by ? [] : ["a"]]);
  }
});

test.each([true, false])(
  "the stop of an AI is a no to the slip that its click has opened, be its preview there (%s) or not",
  async (isThere) => {
    const { desk: slips, open, asked, gate } = desk();
    // The session "one" belongs to the actor that opens the slip; `declineAis` is later given this
    // name to find it.
    const slip = asActor({ source: "mcp", session: "one" }, () => open());
    const answer = () => asked[0].answer({ ok: true, data: preview });
    // Without this answer the slip is still previewing and has no token that could be declined.
    if (isThere) answer();
    await vi.waitFor(() => expect(slip.phase.at).toBe(isThere ? "ready" : "previewing"));
    // Another session's stop must leave this slip alone.
    await slips.declineAis("two");
    expect(slips.shown()).toBe(slip);
    await slips.declineAis("one");
    expect(slips.shown()).toBeUndefined();
    // Where the preview was there, this settles a promise that is settled already and does
    // nothing. In the other case the token arrives after the slip has gone, and the gate must
    // still be told to withdraw it.
    answer();
    await vi.waitFor(() => expect(gate.declined).toEqual(["a"]));
  },
);

test("a change that others have overtaken is prepared anew, and only its new token is sent", async () => {
  const { open, asked } = desk();
  const slip = open();
  for (const confirm_token of ["old", "new"]) {
    // In the second round `asked.at(-1)` is the call that `renew` has made, so the same line
    // answers the old preview first and the new one after it.
    asked.at(-1)!.answer({ ok: true, data: { ...preview, confirm_token } });
    await vi.waitFor(() => expect(slip.phase.at).toBe("ready"));
    if (confirm_token === "old") slip.renew();
  }
  // A press after the renewal may use only the token that came last; the old one must not turn up
  // among the calls.
  void slip.confirm();
  expect(asked.map(({ tool }) => tool)).toEqual(["preview_order", "preview_order", "confirm_trade"]);
  expect(asked[2].args).toMatchObject({ confirm_token: "new" });
});

test("an expired preview can't be confirmed", async () => {
  const { open, asked, clock } = desk();
  const slip = open({ preview });
  // Exactly at the limit: a preview of 300 seconds is over once 300 seconds have passed, not a
  // moment later.
  clock.now += 300_000;
  await slip.confirm();
  // The phase stays "ready" although the time is over. Whoever needs to know must compare the
  // clock as well, as `secondsLeft` takes it.
  expect(slip.phase.at).toBe("ready");
  expect(asked).toEqual([]);
});

// Only the slip's own account and the mode matter. An account that is missing from the list isn't
// taken for one that is offline, so the question stays open.
test.each([
  ["the expert drops", "rejected", { accounts: [account("Real:1", false)] }],
  ["the mode changes", "rejected", { mode: "DRY_RUN" }],
  ["another account's expert drops", "ready", { accounts: [account("Real:1"), account("Real:2", false)] }],
  ["the account is forgotten", "ready", { accounts: [] }],
] as const)("when %s under a question, the slip is %s", (_, at, change) => {
  const { desk: slips, open } = desk();
  const slip = open({ preview });
  slips.follow({ ...around, ...change });
  expect(slip.phase.at).toBe(at);
});

test("what happens to the account or the mode does not touch an order on its way", () => {
  const { desk: slips, open } = desk();
  const slip = open({ preview });
  // Not awaited, because the call is left unanswered and the slip has to stay on its way until the
  // end.
  void slip.confirm();
  // All at once: the account goes offline, another becomes active, the mode changes and the user
  // pauses the AIs. The first and the third would each end an open question.
  slips.follow({
    accounts: [account("Real:1", false)],
    active: "Real:2",
    mode: "DRY_RUN",
    pause: { by: "user", at: "" },
  });
  // So soon after the press a close has no effect, and the slip stays to tell the outcome.
  slips.close(slip);
  expect(slip.phase.at).toBe("confirming");
  expect(slips.shown()).toBe(slip);
});

test.each([
  ["what a slow terminal left open", "read", [because("levels_unchecked"), because("volume_unread")]],
  ["a level that the broker left out", "set", [because("opened_without_stop", { tickets: [7] })]],
])("%s goes from the slip once it is %s; what else was wrong stays", async (_, __, openEnded) => {
  const { desk: slips, open, asked } = desk();
  const slip = open({ preview });
  const pressed = slip.confirm();
  // Builds the answer of an executed order. The warning is there only together with reasons.
  const told = (...why: Reason[]) => {
    const result = { order: 7, ...(why.length > 0 && { warning: "late", why }) };
    return { ok: true, data: { mode: "LIVE", executed: true, result } } as const;
  };
  // This reason isn't one that a later look settles, so it has to outlast the second answer.
  const other = because("auto_stops_move_back", { n: 1 });
  asked[0].answer(told(other, ...openEnded));
  await pressed;
  // The later answer brings a new reason and none of the open ones. The open ones go, `other`
  // keeps its place and the new one follows it; the warning stays as long as any reason is left.
  slips.answered("a", told(because("filled_in_part", { filled: 1, volume: 2 })));
  const why = [other, { code: "filled_in_part" }];
  expect(slip.phase).toMatchObject({ at: "done", answer: { result: { order: 7, warning: "late", why } } });
});

test("what was sent before the page was loaded anew is told one by one, as its user's, whether or not the expert is there", () => {
  const { desk: slips, open, clock } = desk({ accounts: [account("Real:1", false)] });
  // Three seconds before now. The slips must take this as the start of their outcome, not the
  // moment at which the push arrives.
  const at = clock.now - 3000;
  // `sent` marks an order whose yes was given before. A sender is named too, yet `sentBy` must
  // stay undefined, since it was the user who sent it.
  open({ preview, sent: { at }, from: "claude", sender: "Claude" });
  open({ preview: ofSymbol("BTCUSD"), sent: { at } });
  // A refusal with `spent` says that the token was used, not what came of the order. The slip must
  // go on waiting for the real outcome.
  slips.answered("a", { ok: false, error: "used", spent: true });
  for (const token of ["a", "BTCUSD"]) slips.answered(token, sent as never);
  // The slip opened last is told first. The one with token "a" is the XAUUSD order, as that is the
  // shared preview's symbol.
  for (const symbol of ["BTCUSD", "XAUUSD"]) {
    const slip = slips.shown()!;
    expect(slip).toMatchObject({ sentBy: undefined, phase: { at: "done", since: at, preview: { about: { symbol } } } });
    slips.close(slip);
  }
  expect(slips.shown()).toBeUndefined();
});

test("what still waited for its turn when the page was loaded anew says so, and can be stopped", async () => {
  const { desk: slips, open, clock, gate } = desk();
  const slip = open({ preview, sent: { at: clock.now, waits: true } });
  expect(slip.phase).toMatchObject({ at: "confirming", progress: { waits: true } });
  // Stopping declines the token at the gate but leaves the slip where it is, since something may
  // still come of the order.
  await slip.stop();
  expect(gate.declined).toEqual(["a"]);
  // The order leaves in spite of the stop. The slip must follow what happened and no longer say
  // that it waits.
  slips.leaves("a");
  expect(slip.phase).toMatchObject({ at: "confirming", progress: { waits: false } });
});

test("a stopped slip can be put away, and comes back with what came of the orders", async () => {
  const { desk: slips, open, asked, gate } = desk();
  const slip = open({ preview });
  const pressed = slip.confirm();
  // Before the stop this close does nothing, as the order has only just been sent.
  slips.close(slip);
  expect(slips.shown()).toBe(slip);
  // Two stops at once reach the gate as a single decline.
  await Promise.all([slip.stop(), slip.stop()]);
  expect(gate.declined).toEqual(["a"]);
  expect(slips.shown()).toBe(slip);
  // After the stop the same close works, though no time has passed: the stop has lifted the wait.
  slips.close(slip);
  expect(slips.shown()).toBeUndefined();
  // The outcome finds the slip off the screen and brings it back. It then takes another close to
  // put it away for good.
  asked[0].answer(sent);
  await pressed;
  expect(slips.shown()).toBe(slip);
  slips.close(slip);
  expect(slips.shown()).toBeUndefined();
});

test.each([
  ["an order that hangs", {}],
  ["a grid that takes long", { legs: [{}, {}] }],
])("the slip of %s can be put away, and comes back with what came of it", async (_, more) => {
  const { desk: slips, open, asked, clock } = desk();
  const slip = open({ preview: { ...preview, ...more } });
  const pressed = slip.confirm();
  // One millisecond short of three seconds after the press the slip can't be closed yet; at 3000
  // it can.
  clock.now += 2999;
  slips.close(slip);
  expect(slips.shown()).toBe(slip);
  clock.now += 1;
  await slips.leave(slip);
  expect(slips.shown()).toBeUndefined();
  // The fate is unknown, so the slip comes back as failed but unsure: the order may have gone out.
  asked[0].answer({ ok: false, error: "no answer", fate: "unknown" });
  await pressed;
  expect(slips.shown()?.phase).toMatchObject({ at: "failed", unsure: true });
});

test("a slip that can't tell what came of its order tells it once the program has found out", async () => {
  const { desk: slips, open, asked } = desk();
  const slip = open({ preview });
  const pressed = slip.confirm();
  asked[0].answer({ ok: false, error: "no answer", fate: "unknown" });
  await pressed;
  // A refusal without a reason doesn't settle what became of the order, so the doubt must stay.
  slips.answered("a", { ok: false, error: "paused", fate: "refused" });
  expect(slip.phase).toMatchObject({ at: "failed", unsure: true });
  // This reason does settle it: the order was looked for and isn't there. The slip still ends as
  // failed, but no longer unsure.
  const why = [because("lost_order_absent", { symbol: "XAUUSD", side: "BUY", volume: 0.1 })];
  slips.answered("a", { ok: false, error: "not there", fate: "refused", why });
  expect(slip.phase).toMatchObject({ at: "failed", unsure: false });

  // The same doubt in another shape: the call succeeded, and the unknown fate stands inside its
  // data. The slip is then "done", and the later answer replaces the earlier one.
  const grid = open({ preview: { ...preview, confirm_token: "b" } });
  const sent = grid.confirm();
  const answer = (fate: string) => ({ ok: true, data: { mode: "LIVE", executed: true, fate, result: {} } }) as never;
  asked[1].answer(answer("unknown"));
  await sent;
  slips.answered("b", answer("sent"));
  expect(grid.phase).toMatchObject({ at: "done", answer: { fate: "sent" } });
});

test.each(["closed", "given way to its user's next one"])(
  "a slip that was %s before it could tell what came of its order comes back with that, and tells nobody else anew",
  async (how) => {
    const { desk: slips, open, asked } = desk();
    const over = vi.fn();
    const part = { ok: true, data: { mode: "LIVE", executed: true, fate: "unknown", result: {} } };
    // Two kinds of doubt, one per round: a failed call with an unknown fate, and a successful
    // answer that carries the unknown fate in its data.
    for (const [i, lost] of [{ ok: false, error: "no answer", fate: "unknown" }, part].entries()) {
      const slip = open({ preview: { ...preview, confirm_token: `${i}` }, onClose: over });
      const pressed = slip.confirm();
      asked[i].answer(lost as never);
      await pressed;
      // Closing gives undefined, opening gives the new slip. In both cases `next` is what the
      // screen must show afterwards, now and once the returned slip has been closed.
      const next = how === "closed" ? slips.close(slip) : open({ preview: { ...preview, confirm_token: "next" } });
      expect(slips.shown()).toBe(next);
      // `onClose` runs when the slip first goes. Its return and second closing must not run it
      // again, or whoever opened it would hear of the same end twice.
      expect(over).toHaveBeenCalledOnce();
      slips.answered(`${i}`, sent as never);
      expect(slips.shown()).toBe(slip);
      slips.close(slip);
      expect(slips.shown()).toBe(next);
      expect(over).toHaveBeenCalledOnce();
      // The mock serves both rounds, so its count has to start from zero again.
      over.mockClear();
      if (next) slips.close(next);
    }
  },
);

// The number is the time in milliseconds between the outcome's arrival and the close; the boolean
// says whether the outcome was told at all.
test.each([
  ["heard of when they put away the slip that told it", 1000, true, ["a"]],
  ["not heard of where the slip told it only just then", 0, true, []],
  ["not heard of where the slip never told it", 0, false, []],
  ["not heard of where an AI puts the slip away", 1000, true, [], { source: "mcp" } as const],
])("that its user knows what became of a lost order is %s", async (_, later, isTold, read, by?: AiActor) => {
  const { desk: slips, open, asked, clock, gate } = desk();
  const slip = open({ preview });
  const pressed = slip.confirm();
  asked[0].answer({ ok: false, error: "no answer", fate: "unknown" });
  await pressed;
  // The slip has been on the screen for five seconds by now. That doesn't help the second case:
  // what counts is the time since the outcome was told.
  clock.now += 5000;
  if (isTold) slips.answered("a", sent as never);
  clock.now += later;
  // The same close in an AI's name doesn't show that the user has read anything.
  if (by) asActor(by, () => slips.close(slip));
  else slips.close(slip);
  expect(gate.read).toEqual(read);
});

test("what came of an order that hung is shown over the next questions until its user has closed it", async () => {
  const { desk: slips, open, asked, clock } = desk();
  const first = open({ preview });
  const pressed = first.confirm();
  // Three seconds after the press is the earliest moment at which a slip on its way can be put
  // away.
  clock.now += 3000;
  slips.close(first);
  const again = open({ preview: { ...preview, confirm_token: "b" } });
  expect(slips.shown()).toBe(again);
  // The outcome arrives while the next question is open and is put over it, as its user must not
  // send the same again without knowing of it.
  asked[0].answer(sent);
  await pressed;
  expect(slips.shown()).toBe(first);
  // Neither an AI's question nor the user's own form gets past the outcome. `open` returns what is
  // shown, so both calls give back `first`.
  expect(open({ preview: { ...preview, confirm_token: "c" }, from: "manager" })).toBe(first);
  expect(open()).toBe(first);
  slips.close(first);
  // The form opened last comes next. It is still previewing, because its call in `asked` was left
  // unanswered.
  expect(slips.shown()?.phase.at).toBe("previewing");
});

// The number says how many of the two steps went through: with 2 both did, with 1 the second was
// refused.
test.each([
  ["went well", 2, undefined],
  ["left something undone", 1, "first"],
])("a close that %s doesn't cover what its user has opened since: that names it", async (_, done, later) => {
  const { desk: slips, open, asked, clock } = desk();
  const closing = (confirm_token: string) =>
    ({ ...preview, about: { action: "grid_close_all", symbol: "XAUUSD" }, confirm_token }) as const;
  const first = open({ preview: closing("a") });
  const pressed = first.confirm();
  clock.now += 4000;
  await slips.leave(first);
  const second = open({ preview: closing("b") });
  // Steps beyond `done` are marked as not sent and carry an error, which makes the close one that
  // left something undone.
  const steps = [1, 2].map((n) => ({ step: `order ${n}`, sent: n <= done, ...(n > done && { error: "refused" }) }));
  asked[0].answer({ ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: { steps } } });
  await pressed;
  // The open question keeps the screen, and the finished close is listed in `passed` for it to
  // name.
  expect([slips.shown(), slips.passed()]).toEqual([second, [first]]);
  slips.close(second);
  // Where all went well, putting away the question settles the outcome too. With a step undone,
  // being named isn't enough, and the close gets the screen itself.
  expect([slips.shown(), slips.passed()]).toEqual([later && first, []]);
});

/**
 * The same price change serves the earlier and the later order, so the table's cases differ in
 * what is changed and not by how much.
 */
const move = { from: 4840, to: 4838 };
const ofEntry = (action: string, ticket = 7) => ({ about: { action, symbol: "XAUUSD", ticket } });
/**
 * The position holds 0.03 lots: a part of 0.03 closes it whole, one of 0.01 leaves the rest open,
 * with whatever was changed on it.
 */
const closes = (part: number) => ({ ...ofEntry("close"), order: `CLOSE ${part} of BUY 0.03 XAUUSD (ticket 7)` });
// The boolean says whether the earlier change still needs telling. It is false where the later
// action sets the same price again or ends the order itself, and true where the earlier change
// could still stand beside it.
test.each([
  ["the same price is changed again", { ...ofEntry("modify_order"), price: move }, false],
  ["another level is changed", { ...ofEntry("modify_order"), sl: move }, true],
  ["another order is changed", { ...ofEntry("modify_order", 8), price: move }, true],
  ["the order is cancelled", ofEntry("cancel"), false],
  [
    "all that wait are cancelled",
    { about: { action: "bulk_cancel_pending", symbol: "*" }, steps: ["#6", "#7"] },
    false,
  ],
  ["its position is closed", { ...closes(0.03), volume: 0.03 }, false],
  ["a part of its position is closed", { ...closes(0.01), volume: 0.01 }, true],
])("once %s, what came of an earlier change that hung is told by a slip of its own: %s", async (_, later, isTold) => {
  // The first change ends with an unknown fate in both rounds. What differs is whether its answer
  // comes before or after that of the second.
  for (const isLost of [false, true]) {
    const { desk: slips, open, asked, clock } = desk();
    const first = open({ preview: { ...preview, ...ofEntry("modify_order"), price: move } as never });
    const pressed = first.confirm();
    clock.now += 3000;
    slips.close(first);
    const second = open({ preview: { ...preview, ...later, confirm_token: "b" } as never });
    // The later change is pressed while the first still has no answer, so two confirmations are
    // open: `asked[0]` is the first's, `asked[1]` the second's.
    const again = second.confirm();
    const answers = [
      { ok: false, error: "no answer", fate: "unknown" },
      { ok: true, data: { fate: "sent", result: {} } },
    ];
    // Where the later one waits for its turn, the lost answer is given up before.
    for (const i of isLost ? [0, 1] : [1, 0]) {
      asked[i].answer(answers[i] as never);
      await (i ? again : pressed);
      // The second slip is closed as soon as it is done, so what is shown at the end can only be
      // the first one's outcome.
      if (i) slips.close(second);
    }
    expect(slips.shown()).toBe(isTold ? first : undefined);
  }
});

// The list holds the senders in the order in which their changes go out; undefined stands for the
// user, whose slip has no `from`.
test.each([
  ["an AI's, its user's", ["robot", undefined]],
  ["its user's, an AI's", [undefined, "robot"]],
])("of two changes of the same, %s, the last one's slip names the first", async (_, senders) => {
  const { desk: slips, open, asked, clock } = desk();
  const change = (confirm_token: string) =>
    ({ ...preview, ...ofEntry("modify_order"), price: move, confirm_token }) as never;
  const own = open({ preview: change("own") });
  // Where the user comes first, the press happens here and the slip is put away after three
  // seconds. Otherwise the press waits until the AI's change is done.
  let pressed = senders[0] ? undefined : own.confirm();
  clock.now += 3000;
  if (pressed) slips.close(own);
  open({ from: "robot", preview: change("robot") });
  // The AI sends its change itself, without a press: the push that it leaves and then its outcome
  // are all that the desk learns.
  slips.leaves("robot");
  slips.answered("robot", { ok: true, data: { fate: "sent", result: {} } } as never);
  clock.now += 1000;
  // Presses now unless that was done above; in both cases `pressed` is the promise of the one
  // confirmation in `asked[0]`.
  pressed ??= own.confirm();
  // If the user's change is the last, it succeeds; if it is the first, its fate stays unknown, and
  // the slip that names it has something left to learn.
  const ownAnswer = senders[0] ? { ok: true, data: { fate: "sent", result: {} } } : { ok: false, fate: "unknown" };
  asked[0].answer(ownAnswer as never);
  await pressed;
  const [first, last] = senders;
  expect([slips.shown()!.request.from, slips.passed().map(({ request }) => request.from)]).toEqual([last, [first]]);
  // Kept to compare identities: when a named slip learns its outcome, `passed` must return a new
  // array, so that a reader who compares references notices the change.
  const before = slips.passed();
  slips.answered(first ?? "own", sent as never);
  expect(slips.passed()).not.toBe(before);
  expect(slips.passed()[0].phase.at).toBe("done");
  // Putting away the last slip also settles the first, which it has named.
  slips.close(slips.shown()!);
  expect(slips.shown()).toBeUndefined();
});

test("a grid whose slip was put away can be stopped from elsewhere, and no other one by that", async () => {
  const { desk: slips, open, clock, gate } = desk();
  const slip = open({ preview: { ...preview, about: { ...about, action: "grid" }, grid_id: 5 } as never });
  // Before the press nothing is being sent, so there is nothing to stop.
  expect(slips.sendingGrid("Real:1", 5)).toBeUndefined();
  void slip.confirm();
  clock.now += 3000;
  slips.close(slip);
  expect(slips.shown()).toBeUndefined();
  // Account and grid number must both match: neither grid 6 here nor grid 5 on the other account
  // may find this slip.
  expect([slips.sendingGrid("Real:1", 6), slips.sendingGrid("Real:2", 5)]).toEqual([undefined, undefined]);
  // The stop works on a slip that is off the screen and withdraws its token as usual.
  await slips.sendingGrid("Real:1", 5)?.stop();
  expect(gate.declined).toEqual(["a"]);
  // Once stopped, the grid is no longer offered for stopping.
  expect(slips.sendingGrid("Real:1", 5)).toBeUndefined();
});

test("a slip whose stop didn't get through doesn't claim that the rest stays unsent", async () => {
  const { open, gate } = desk();
  const slip = open({ preview });
  void slip.confirm();
  // From here on the decline throws, so the stop can't have reached the gate.
  gate.isCutOff = true;
  await expect(slip.stop()).rejects.toThrow("gone");
  // The flag may be set only after the gate has taken the stop. Set before, it would tell the user
  // that the remaining orders stay unsent while they may still go out.
  expect(slip.isStopped).toBe(false);
});

test("a slip of an offline account says so at once, and keeps saying it when the preview comes", async () => {
  const { open, asked } = desk({ accounts: [account("Real:1", false)] });
  const slip = open();
  expect(slip.phase.at).toBe("rejected");
  // The preview was asked for although the slip was rejected at once. Its late answer must not
  // turn the rejection back into a question.
  asked[0].answer({ ok: true, data: preview });
  await Promise.resolve();
  expect(slip.phase.at).toBe("rejected");
});

test("with the active account a form's slip goes, an AI's stays", () => {
  const { desk: slips, open } = desk();
  const onClose = vi.fn();
  open({ onClose });
  // The form was filled in for Real:1, so its slip ends with the switch, and whoever opened it
  // hears of that through `onClose`.
  slips.follow({ ...around, active: "Real:2" });
  expect(slips.shown()).toBeUndefined();
  expect(onClose).toHaveBeenCalledOnce();

  // The offer names its own account, Real:1, while Real:2 is active. Switching the active account
  // therefore changes nothing for it.
  const offered = open({ preview });
  slips.follow(around);
  expect(slips.shown()).toBe(offered);
});

test.each([
  ["refused", false],
  ["unknown", true],
  [undefined, true],
] as const)(
  "a confirmation that ends as %s, whatever its words, leaves the order's fate open: %s",
  async (fate, unsure) => {
    const { open, asked } = desk();
    const slip = open({ preview });
    const pressed = slip.confirm();
    // The words say the opposite of the fate in both cases, so a slip that read the text instead
    // of `fate` would fail here. A call that is lost altogether has no fate and counts as unsure.
    if (fate) asked[0].answer({ ok: false, error: unsure ? "no" : "It MAY have been executed", fate });
    else asked[0].lose();
    await pressed;
    expect(slip.phase).toMatchObject({ at: "failed", unsure });
  },
);

/**
 * The reply to a second use of a token. `spent` tells it from an ordinary refusal: this press sent
 * nothing, but an earlier use may have.
 */
const USED: IpcResult = {
  ok: false,
  error: "unknown or already used confirm token; run the preview again",
  fate: "refused",
  spent: true,
};
/**
 * The order was handed over and no answer came back, so neither "sent" nor "refused" may be
 * claimed.
 */
const UNKNOWN: IpcResult = {
  ok: false,
  error: "No answer from MT5 (x). The order MAY have been executed: check",
  fate: "unknown",
};

// `elsewhere` is the push with the outcome of the AI's confirmation, `own` the reply to the user's
// press, undefined where there was none.
test.each([
  ["before the press", sent, undefined, { at: "done", answer: sent.data }],
  ["before the press, its answer lost", UNKNOWN, undefined, { at: "failed", unsure: true }],
  ["and the press came too late", sent, USED, { at: "done", answer: sent.data }],
  ["too late", USED, UNKNOWN, { at: "failed", unsure: true }],
])("a slip tells what came of an order that an AI confirmed %s", async (_, elsewhere, own, end) => {
  // With a press, reply and push may come in either order and must end alike. Without one there is
  // only the push.
  for (const first of own ? ["press", "push"] : ["push"]) {
    const { desk: slips, open, asked } = desk();
    const slip = open({ preview });
    // An outcome for another token must leave this slip as it is.
    slips.answered("b", elsewhere as never);
    // Undefined where the user didn't press; awaiting it below is then harmless.
    const pressed = own && slip.confirm();
    if (first === "push") slips.answered("a", elsewhere as never);
    if (own) asked[0].answer(own);
    await pressed;
    if (first === "press") slips.answered("a", elsewhere as never);
    expect(slip.phase).toMatchObject(end);
  }
});

test.each([
  ["", [sent]],
  [", also once its lost answer is known", [UNKNOWN, sent]],
])("an order that its AI has sent is told as the AI's, and not as its user's%s", async (_, answers) => {
  const { desk: slips, open, asked } = desk();
  // Both slips name a sender, so the name alone doesn't show who sent the order. What decides is
  // whether the slip was confirmed here, as `own` is next.
  const [theirs, own] = [open({ preview, sender: "“robot”" }), open({ preview, sender: "“robot”" })];
  const pressed = own.confirm();
  asked[0].answer(answers[0] as never);
  await pressed;
  // Given to the slip itself and not through the desk, as both slips carry the token "a".
  for (const later of answers.slice(1)) own.answered("a", later as never);
  expect([own.phase.at, own.sentBy]).toEqual(["done", undefined]);
  for (const answer of answers) theirs.answered("a", answer as never);
  expect([theirs.phase.at, theirs.sentBy]).toEqual(["done", "“robot”"]);
  slips.close(own);
});

test("why an AI's own confirmation was refused is told in the user's words", () => {
  const { desk: slips, open } = desk();
  const slip = open({ preview });
  const why = [{ code: "ai_paused", facts: { by: "user", at: "2026-01-02T03:04:05Z" } }];
  // The `error` is worded for the AI. The slip must build its text from the reason's code instead;
  // the language is Indonesian here, where "dijeda" means "paused".
  slips.answered("a", { ok: false, error: "Do not look for another way.", fate: "refused", why } as never);
  expect(slip.phase).toMatchObject({ at: "failed", error: expect.stringContaining("dijeda") });
});

test.each([
  ["a refusal", { ok: false, error: "No money", fate: "refused" }],
  ["a warning", { ok: true, data: { mode: "LIVE", executed: true, result: { warning: "No stop" } } }],
])("an Escape that meets %s just as it comes doesn't put it away unread", async (_, answer) => {
  const { desk: slips, open, clock } = desk();
  const slip = open({ preview });
  slips.answered("a", answer as never);
  // The first Escape meets an outcome that is no time old and must leave the slip up. A second
  // later the same key puts it away.
  for (const seen of [true, false]) {
    await slips.leave(slip);
    expect(slips.shown() === slip).toBe(seen);
    clock.now += 1000;
  }
});

test("an AI's order that is out is never told as not sent, though the expert has dropped", () => {
  const { desk: slips, open } = desk();
  const slip = open({ preview });
  // This turns the question into "rejected", which would say that nothing was sent. The push that
  // follows must override it, as the order may be out.
  slips.follow({ ...around, accounts: [account("Real:1", false)] });
  slips.answered("a", UNKNOWN as never);
  expect(slip.phase).toMatchObject({ at: "failed", unsure: true });
});

test("a slip whose orders its AI is just sending neither asks about them nor says that they stay unsent", () => {
  const { desk: slips, open, tell } = desk();
  const slip = open({ preview, from: "manager" });
  // The dropped account rejects the question first. The report of a step proves that the AI's
  // orders are going out all the same, so the slip changes to "confirming".
  slips.follow({ ...around, accounts: [account("Real:1", false)] });
  tell("a", 1);
  expect(slip.phase).toMatchObject({ at: "confirming", progress: { last: { done: 1 } } });
  slips.answered("a", sent as never);
  expect(slip.phase.at).toBe("done");
});

test("a close whose position had changed under the press is asked again, with what the slip shows by then", async () => {
  const { open, asked } = desk();
  const slip = open({ preview, from: "manager" });
  const about = { ...preview.about, ticket: 7 };
  // Presses with the preview as the slip shows it at that moment. The lots held stand in the order
  // text, and `shown_lots` sends them along by ticket, here 0.07 and then 0.04.
  const shows = (lots: number) =>
    slip.confirm({ ...preview, about, order: `CLOSE 0.03 of BUY ${lots} XAUUSD (ticket 7)` });
  const pressed = shows(0.07);
  // The refusal means that the position holds other lots than were shown, so the yes was given to
  // something that is no longer true.
  asked[0].answer({
    ok: false,
    error: "",
    fate: "refused",
    why: [because("position_grown", { ticket: 7, held: 0.07, now: 0.12 })],
  });
  await pressed;
  // This refusal isn't an end: the slip asks again, has counted one missed press and doesn't pass
  // for sent.
  expect([slip.phase.at, slip.timesMissed, slip.isSent]).toEqual(["ready", 1, false]);
  void shows(0.04);
  expect(asked.map(({ args }) => args.shown_lots)).toEqual([{ 7: 0.07 }, { 7: 0.04 }]);
});

test("a press that was held up, or came with an AI's order like it, leaves the question open, and counts from when it was made", async () => {
  const { open, asked, clock } = desk();
  const slip = open({ preview });
  // The second argument is the age of the press in milliseconds. Made 9000 ago and given 5000 to
  // leave, it was due 4000 ms before now.
  const pressed = slip.confirm(undefined, 9000);
  expect(asked[0].args.leaves_by).toBe(clock.now - 4000);
  asked[0].answer({ ok: false, error: "", fate: "refused", why: [because("click_too_old")] });
  await pressed;
  // `missed` keeps why the press didn't count, so that the slip can say so beside the open
  // question.
  expect([slip.phase.at, slip.missed]).toEqual(["ready", "held up"]);
  const again = slip.confirm();
  const facts = { symbol: "XAUUSD", prepared: [], sent: [], others: [] };
  // The same refusal with another reason: an order like this one has gone out since. The question
  // stays, but the cause told is a different one.
  asked[1].answer({ ok: false, error: "", fate: "refused", why: [because("order_left_behind", facts)] });
  await again;
  expect([slip.phase.at, slip.missed]).toEqual(["ready", "also sent"]);
});

test("what waits for others to be sent isn't told as being sent, and counts from its turn on", () => {
  const { desk: slips, open, clock } = desk();
  const slip = open({ preview });
  void slip.confirm();
  // False outside "confirming", otherwise whether the order waits and since when the current stage
  // has run.
  const told = () => slip.phase.at === "confirming" && [slip.phase.progress.waits, slip.phase.progress.begun];
  const pressed = clock.now;
  slips.waits("a");
  // While it waits, `begun` is still the time of the press.
  expect(told()).toEqual([true, pressed]);
  clock.now += 9000;
  slips.leaves("a");
  // With its turn the count starts again: the nine seconds of waiting don't make the order look as
  // if it hung.
  expect(told()).toEqual([false, clock.now]);
});

test("a slip whose order its AI is just sending doesn't ask about it any more", () => {
  const { desk: slips, open } = desk();
  const slip = open({ preview, from: "manager" });
  // Another token's departure must not touch this slip.
  slips.leaves("b");
  expect(slip.phase.at).toBe("ready");
  slips.leaves("a");
  expect(slip.phase.at).toBe("confirming");
  // The user never pressed here and may not know that the order went out, so the outcome is marked
  // as unread.
  slips.answered("a", UNKNOWN as never);
  expect([slip.phase.at, slip.isUnread]).toEqual(["failed", true]);
});

test("an order that may have gone out is told before its AI's next question", () => {
  const { desk: slips, open, clock } = desk();
  const first = open({ preview, from: "manager" });
  // Nobody has confirmed anything on this slip; the push alone turns the question into an outcome
  // in doubt.
  slips.answered("a", UNKNOWN as never);
  open({ preview: { ...preview, confirm_token: "b" }, from: "manager" });
  expect(slips.shown()).toBe(first);
  // After a second on the screen the outcome counts as seen, and the close takes effect.
  clock.now += 1000;
  slips.close(first);
  expect(slips.shown()?.request.preview?.confirm_token).toBe("b");
});

test("progress is that of the slip's own token, its last four steps", async () => {
  const { open, tell, asked } = desk();
  const slip = open({ preview });
  const pressed = slip.confirm();
  // A report for another token, which must not show up in this slip's steps.
  tell("b", 1);
  for (const done of [1, 2, 3, 4]) tell("a", done);
  // A step with an unknown fate is counted in `unsure` until something more is known.
  tell("a", 5, "unknown");
  expect(slip.phase).toMatchObject({ progress: { last: { done: 5 }, unsure: 1 } });
  const { recent } = (slip.phase as Extract<typeof slip.phase, { at: "confirming" }>).progress;
  // Five steps were reported and four are kept, so "order 1" has dropped out.
  expect(recent.map(({ step }) => step)).toEqual(["order 2", "order 3", "order 4", "order 5"]);
  // It was found since.
  tell("a", 5, "sent");
  // The second report of step 5 replaces the first instead of adding an entry, and the doubt is
  // taken back from the count.
  expect(slip.phase).toMatchObject({
    progress: { unsure: 0, recent: [{}, {}, {}, { step: "order 5", fate: "sent" }] },
  });
  asked[0].answer(sent);
  await pressed;
});

test("a replaced slip ends as if it was closed", async () => {
  const { open, asked } = desk();
  const calls: string[] = [];
  // `onDone` runs with the outcome, `onClose` when the slip goes, so the order of the two in
  // `calls` matters.
  const first = open({ preview, onDone: () => calls.push("done"), onClose: () => calls.push("close") });
  const pressed = first.confirm();
  asked[0].answer(sent);
  await pressed;
  // Opening this one ends the first slip, whose "close" comes now. It is replaced itself before
  // anything was sent, so "never" must not be added.
  open({ preview, onDone: () => calls.push("never"), onClose: () => calls.push("second") });
  expect(calls).toEqual(["done", "close"]);
  open({ preview });
  expect(calls).toEqual(["done", "close", "second"]);
});

test("an order on its way comes back with its outcome after the slip that covered it", async () => {
  const { desk: slips, open, asked } = desk();
  const onClose = vi.fn();
  const first = open({ preview, onClose });
  const pressed = first.confirm();
  // Covers the first slip while its order is on its way; that is no end for the first one.
  const second = open({ preview: { ...preview, confirm_token: "b" } });
  asked[0].answer(sent);
  await pressed;
  const third = open({ preview });
  // The outcome is known by now, yet the user's newest question keeps the screen until it is put
  // away.
  expect(slips.shown()).toBe(third);
  slips.close(second);
  slips.close(third);
  expect(slips.shown()).toBe(first);
  expect(first.phase.at).toBe("done");
  // Being covered doesn't run `onClose`. It comes when the outcome itself is closed, and then
  // once.
  expect(onClose).not.toHaveBeenCalled();
  slips.close(first);
  expect(onClose).toHaveBeenCalledOnce();
});

test("what an AI asks waits behind the user's own order and behind another AI's question", async () => {
  const { desk: slips, open, asked } = desk();
  // Makes an offer from a named AI with its own token, as the AI and the subject decide what
  // replaces what.
  const ofAi = (from: string, confirm_token: string) => ({ from, preview: { ...preview, confirm_token } });
  const shownToken = () => slips.shown()?.request.preview?.confirm_token;
  const own = open();
  asked[0].answer({ ok: true, data: preview });
  await vi.waitFor(() => expect(own.phase.at).toBe("ready"));
  const onClose = vi.fn();
  open({ ...ofAi("manager", "m1"), onClose });
  open(ofAi("analyst", "a1"));
  open(ofAi("alerter", "l1"));
  // Three AIs have asked by now, and the user's own slip hasn't moved.
  expect(slips.shown()).toBe(own);
  // An AI's next order takes the place of its earlier one, wherever that stands.
  open(ofAi("manager", "m2"));
  expect(onClose).toHaveBeenCalledOnce();
  slips.close(own);
  expect(shownToken()).toBe("a1");
  // On the screen as well as in the queue: the newer question of the same AI about the same takes
  // the older one's place.
  open(ofAi("analyst", "a2"));
  expect(shownToken()).toBe("a2");
  // Its AI sent it meanwhile: nobody has to answer any more, but its user learns of it.
  slips.answered("l1", sent as never);
  // This one was refused before its user ever saw it. No slip of its own comes up for that: after
  // "l1" the screen is empty.
  slips.answered("m2", { ok: false, error: "no", fate: "refused" });
  await slips.decline(slips.shown()!);
  expect([shownToken(), slips.shown()?.phase.at]).toEqual(["l1", "done"]);
  await slips.decline(slips.shown()!);
  expect(slips.shown()).toBeUndefined();
});

// "a" stood on the screen when its fate was lost and "e" is the newest, so both are told in either
// case. "c" is unsure and was never shown; it is told only if a BUY position like it exists.
test.each([
  ["still open", [{ symbol: "XAUUSD", type: "BUY" }], ["a", "c", "e"]],
  ["closed or never came", [{ symbol: "XAUUSD", type: "SELL" }], ["a", "e"]],
])(
  "of what AIs have sent behind another slip the newest is told, and an unsure order that is %s",
  async (_, positions, told) => {
    // The desk waits before it looks for an unsure order, so the test has to be able to run its
    // timers.
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const { desk: slips, open, asked, clock } = desk();
    open({ preview, from: "robot" });
    slips.answered("a", UNKNOWN as never);
    for (const confirm_token of ["b", "c", "d", "e"]) {
      open({ preview: { ...preview, confirm_token }, from: "robot" });
      // "c" alone ends in doubt; the others are known to be sent.
      slips.answered(confirm_token, (confirm_token === "c" ? UNKNOWN : sent) as never);
    }
    clock.now += 1000;
    const shown: unknown[] = [];
    for (let slip = slips.shown(); slip; slip = slips.shown()) {
      shown.push(slip.request.preview?.confirm_token);
      slips.close(slip);
      // As long as another slip follows at once there is nothing to wait for; only an empty screen
      // may still get one after the look.
      if (slips.shown()) continue;
      // It may still arrive until then.
      await vi.advanceTimersByTimeAsync(10_000);
      // `splice(0)` empties the queue, so no call is answered twice in a later turn. Positions
      // come from the table, and there are no waiting orders.
      for (const { tool, answer } of asked.splice(0)) {
        answer({ ok: true, data: tool === "get_positions" ? { positions } : { orders: [] } });
      }
      // Gives the answers a chance to be worked through before the loop looks at the screen again.
      await vi.advanceTimersByTimeAsync(0);
    }
    expect(shown).toEqual(told);
  },
);

test("what gave way before its user had put it away is named by the next slip, until they have put that away", () => {
  const { desk: slips, open, clock } = desk();
  // The token is the AI's name, so an outcome can be pushed by that name.
  const ask = (from: string, action = "open") =>
    open({ from, preview: { ...preview, confirm_token: from, about: { ...about, action } } });
  const passed = () => slips.passed().map(({ request }) => request.from);
  const question = ask("asks");
  // Four AIs ask behind the open question. One of them wants a close, since a refused close is
  // told differently from a refused opening.
  for (const from of ["sends", "closes", "fails", "trades"]) ask(from, from === "fails" ? "close" : "open");
  const steps = [{ step: "order 1" }, { step: "order 2", error: "refused" }];
  slips.answered("sends", sent as never);
  slips.answered("closes", { ok: true, data: { mode: "LIVE", executed: true, result: { steps } } } as never);
  slips.answered("fails", { ok: false, error: "Market is closed", fate: "refused" } as never);
  slips.answered("trades", sent as never);
  // As long as the question stands there, none of the four outcomes is named yet.
  expect([slips.shown(), passed()]).toEqual([question, []]);
  slips.close(question);
  // Once it is gone, the newest outcome gets the screen and names the earlier ones, oldest first.
  expect([slips.shown()?.request.from, passed()]).toEqual(["trades", ["sends", "closes", "fails"]]);
  // On the screen as well: another AI's question takes its place.
  const next = ask("next");
  // The shown outcome gives way to a question before it was put away, so it joins the list that
  // the question names.
  expect([slips.shown(), passed()]).toEqual([next, ["sends", "closes", "fails", "trades"]]);
  clock.now += 1000;
  // After a second on the screen, this close puts away the slip together with everything it named.
  slips.close(next);
  expect([slips.shown(), passed()]).toEqual([undefined, []]);
});

test("what an AI has sent behind another's question is told in the order in which it was", () => {
  const { desk: slips, open, clock } = desk();
  const question = open({ from: "asks", preview });
  for (const symbol of ["EURUSD", "XAUUSD"]) open({ from: "sends", preview: ofSymbol(symbol) });
  for (const token of ["EURUSD", "XAUUSD"]) {
    // Without a step of the clock both outcomes would have the same time, and their order couldn't
    // be told from it.
    clock.now += 1000;
    slips.answered(token, sent as never);
  }
  slips.close(question);
  const tokenOf = ({ request }: SlipSession) => request.preview?.confirm_token;
  // The earlier one is in `passed` and the newest on the screen; read in this sequence they give
  // the order of sending.
  expect([...slips.passed(), slips.shown()!].map(tokenOf)).toEqual(["EURUSD", "XAUUSD"]);
});

// Both outcomes left something undone. Unlike an order that went well, such a slip doesn't give
// way to the next AI's question.
test.each([
  [
    "a grid of which a part was refused",
    "grid",
    { ok: true, data: { ...sent.data!, result: { steps: [{ step: "order 1", error: "no" }] } } },
  ],
  ["a close that was refused", "close", { ok: false, error: "no", fate: "refused" }],
])("%s stays on the screen until its user has put it away; the next question waits", async (_, action, answer) => {
  const { desk: slips, open } = desk();
  const first = open({ from: "one", preview: { ...preview, about: { ...about, action } } });
  slips.answered("a", answer as never);
  open({ from: "three", preview: ofSymbol("BTCUSD") });
  expect(slips.shown()).toBe(first);
  // The pause of the AIs may have cut it short.
  await slips.declineAis();
  expect(slips.shown()).toBe(first);
});

test("a slip that stays with its failure names what AIs have done since, in the order in which they did", () => {
  const { desk: slips, open, clock } = desk();
  const change = (from: string, answer: unknown) => {
    // Every change clears the stop of the same position, so each later one bears on what the first
    // had failed to do.
    const about = { action: "bulk_clear_sl", symbol: "XAUUSD" };
    open({ from, preview: { ...preview, about, steps: ["position 1111"], confirm_token: from } as never });
    clock.now += 1000;
    slips.answered(from, answer as never);
  };
  const refused = { fate: "refused", result: { steps: [{ step: "position 1111", error: "no" }] } };
  const done = { fate: "sent", result: { steps: [{ step: "position 1111" }] } };
  // This one is on the screen when its step fails, so it stays there while the others come and go.
  change("fails", { ok: true, data: refused });
  const failed = slips.shown()!;
  expect(slips.since()).toEqual([]);
  for (const from of ["repeats", "repeats again"]) change(from, { ok: true, data: done });
  const senders = (some: readonly SlipSession[]) => some.map(({ request }) => request.from);
  // What happened after the failure is in `since`, not in `passed`: it is later than what the slip
  // tells, and the slip must not pass it off as earlier.
  expect([slips.shown(), senders(slips.since()), slips.passed()]).toEqual([failed, ["repeats", "repeats again"], []]);
  slips.close(failed);
  // With the failure gone, the two are told the usual way: the newest on the screen, the one
  // before in `passed`.
  expect([senders([slips.shown()!]), senders(slips.passed()), slips.since()]).toEqual([
    ["repeats again"],
    ["repeats"],
    [],
  ]);
});

test("no AI's slip comes over a user who has put one away, until they rest; pausing the AIs is a no to all of them", async () => {
  const { desk: slips, open, gate, hand } = desk();
  const ask = (confirm_token: string, side = "BUY") =>
    open({ from: "robot", preview: { ...preview, confirm_token, about: { ...about, side } } });
  const shownToken = () => slips.shown()?.request.preview?.confirm_token;
  let rest = () => {};
  // Stands for a hand that is still moving; `rest` lets it come to rest.
  hand.onWay = new Promise((resolve) => {
    rest = resolve;
  });
  await slips.decline(ask("a"));
  // "c" asks the same as "b" and takes its place, while "d" sells and is a question of its own.
  ask("b");
  ask("c");
  ask("d", "SELL");
  expect(shownToken()).toBeUndefined();
  // The user's own form opens at once, hand on its way or not. Closing it must not let the AI's
  // questions in either.
  const own = open();
  slips.close(own);
  expect(shownToken()).toBeUndefined();
  rest();
  // After the rest the newest question comes up, not the one that has waited longest.
  await vi.waitFor(() => expect(shownToken()).toBe("d"));

  // A name that fits none of the askers withdraws nothing.
  await slips.declineAis("another");
  expect(shownToken()).toBe("d");
  await slips.declineAis("robot");
  // The stop also covers "c", which was still waiting. "b" is withdrawn along with it, as
  // replaced, since "c" had taken its place.
  expect([shownToken(), gate.declined]).toEqual([undefined, ["a", "c", "replaced b", "d"]]);
});

test("an AI's pause withdraws what it has asked itself, and the slip that its user reads tells of it", async () => {
  const { desk: slips, open, gate } = desk();
  const ofChat = (symbol: string) => open({ ofChat: true, from: "chat", ai: "chat", preview: ofSymbol(symbol) });
  // Leaves one question aside, so that the three below lie aside, on the screen and in the queue
  // when the pause comes.
  await slips.leave(ofChat("aside"));
  const read = ofChat("read");
  ofChat("waits");
  const at = "2026-01-02T03:04:05Z";
  const another = { by: "ai", ais: ["mcp:Another"], at } as const;
  // A pause that names only another AI must leave all three as they are.
  slips.follow({ ...around, pause: another });
  expect([read.phase.at, gate.declined]).toEqual(["ready", []]);

  slips.follow({ ...around, pause: { ...another, ais: [...another.ais, "chat"] } });
  // The pause is over again, but what it withdrew stays withdrawn: the gate no longer takes these
  // tokens.
  slips.follow(around);
  expect(slips.shown()).toBe(read);
  expect(read.phase).toMatchObject({ at: "rejected", why: [{ code: "withdrawn_by_pause" }] });
  await slips.decline(read);
  expect([slips.shown(), slips.isAside("aside")]).toEqual([undefined, false]);
  // All three tokens go with the reason "paused". The list may hold more, as the user has declined
  // the rejected slip since.
  expect(gate.declined).toEqual(expect.arrayContaining(["paused aside", "paused read", "paused waits"]));

  const asked = open({ from: "robot", ai: "mcp:Robot", preview });
  // A pause by the user doesn't reject the open question; an AI's own pause does.
  slips.follow({ ...around, pause: { by: "user", at } });
  expect(asked.phase.at).toBe("ready");
  // The window doesn't know yet that the pause is over.
  const pause = { by: "ai", ais: ["mcp:Robot"], at } as const;
  // Opens a question on a desk that starts out paused, made `ms` milliseconds after the pause
  // began. One made 1 ms after it can be answered; one made 1 ms before it was withdrawn by it.
  const openedAt = (ms: number) =>
    desk({ pause }).open({ from: "robot", ai: "mcp:Robot", preview, at: Date.parse(at) + ms }).phase.at;
  expect([openedAt(1), openedAt(-1)]).toEqual(["ready", "rejected"]);
});

test.each(["leave", "decline", "close"] as const)(
  "a press that meets what an AI has just put under the hand is no answer to that: %s",
  async (press) => {
    const { desk: slips, open, gate, clock, hand } = desk();
    const ask = (confirm_token: string, ticket: number) =>
      open({ from: "robot", preview: { ...preview, confirm_token, about: { ...about, action: "modify", ticket } } });
    // Presses while the hand is on its way, checks that the screen is empty, then lets the hand
    // rest so that whatever was held back can return.
    const rested = async () => {
      let rest = () => {};
      hand.onWay = new Promise((resolve) => {
        rest = resolve;
      });
      await slips[press](slips.shown()!);
      expect(slips.shown()).toBeUndefined();
      rest();
      await hand.onWay;
    };
    // Its AI sends it just before the user's no.
    const first = ask("a", 1);
    // The press below is aimed at a question, but by then the slip tells an outcome that nobody
    // has read.
    slips.answered("a", sent as never);
    await rested();
    expect([slips.shown(), first.phase.at]).toEqual([first, "done"]);
    // It asks about another position just before the user puts that away.
    const second = ask("b", 2);
    // A hundred milliseconds short of the second that a slip must have been there.
    clock.now += 900;
    await rested();
    // The press is no answer, so the question returns and is still open. The gate hears "unread b"
    // instead of a no.
    expect([slips.shown(), second.phase.at, gate.declined]).toEqual([second, "ready", ["unread b"]]);
    clock.now += 100;
    // With the full second reached, the same press counts, and the token is declined without a
    // reason.
    await slips.leave(second);
    expect([slips.shown(), gate.declined.at(-1)]).toEqual([undefined, "b"]);
  },
);

test("after a yes to an AI's order its next one is asked about at once", async () => {
  const { desk: slips, open, asked, hand } = desk();
  // This hand never comes to rest, so anything that waited for it would stay away for good.
  hand.onWay = new Promise(() => {});
  const next = { ...preview, confirm_token: "b", about: { ...about, side: "SELL" } };
  const first = open({ from: "claude", preview });
  open({ from: "claude", preview: next });
  const pressed = first.confirm();
  asked[0].answer(sent);
  await pressed;
  slips.close(first);
  // A yes shows that the user is dealing with the AI's orders, so here the next question doesn't
  // wait for the hand.
  expect(slips.shown()?.request.preview).toBe(next);
});

test("an AI's order tells which others its AI has sent meanwhile, also while it waits behind another", () => {
  const { desk: slips, open } = desk();
  const order = { entry: "c", account: "Real:1", about, order: "BUY MARKET 0.04 XAUUSD" };
  const next = { ...preview, confirm_token: "b", about: { ...about, side: "SELL" } };
  // The order listed here went to Real:2, so it doesn't overtake a question about Real:1.
  const shown = open({ from: "claude", preview: next, alsoSent: [{ ...order, account: "Real:2" }] });
  open({ from: "claude", preview });
  // The push reaches a slip that is still waiting in the queue, and it must be there when that
  // slip comes up.
  slips.alsoSent("a", [order]);
  // No slip has this token; the push must pass without effect.
  slips.alsoSent("gone", [order]);
  expect([shown.alsoSent[0].account, shown.isOvertaken]).toEqual(["Real:2", false]);
  slips.close(shown);
  expect(slips.shown()).toMatchObject({ alsoSent: [order], isOvertaken: true });
});

test("the user's own order tells what an AI has sent right before and meanwhile", async () => {
  const { desk: slips, open, asked } = desk();
  const slip = open();
  const order = { entry: "c", by: "mcp:knight", account: "Real:1", about, order: "BUY MARKET 0.04 XAUUSD" };
  const before = { ...order, entry: "b" };
  // What the preview itself lists was sent before it was made, so its figures allow for that and
  // the slip isn't overtaken.
  asked[0].answer({ ok: true, data: { ...preview, also_sent: [before] } });
  await vi.waitFor(() => expect(slip.phase.at).toBe("ready"));
  expect([slip.alsoSent, slip.isOvertaken]).toEqual([[before], false]);
  // Its figures still hold while a conditional order only waits.
  const waits = { ...order, condition: { type: "price_above", level: 2400 } as const };
  // A push replaces the whole list: `before` is no longer in it.
  slips.alsoSent("a", [waits]);
  expect([slip.alsoSent, slip.isOvertaken]).toEqual([[waits], false]);
  slips.alsoSent("a", [order]);
  // Now the order has really gone out after the preview was made, so the figures may no longer
  // hold.
  expect([slip.alsoSent, slip.isOvertaken]).toEqual([[order], true]);
});

test("an AI's order that was prepared after its last one was sent says nothing of that", () => {
  const { desk: slips, open, clock } = desk();
  open({ from: "claude", preview });
  slips.answered("a", sent as never);
  // One millisecond is enough to place this preview after the sending.
  clock.now += 1;
  const next = open({ from: "claude", preview: { ...preview, confirm_token: "b" } });
  expect([slips.shown() === next, next.isOvertaken]).toEqual([true, false]);
});

test("behind the slip that its user reads, an AI's newest question is next; with other lots or levels it takes the old one's place", () => {
  const { desk: slips, open, clock } = desk();
  const ask = (confirm_token: string, about: PreviewSubject) =>
    open({ from: "claude", preview: { ...preview, confirm_token, about } });
  ask("up", { ...about, type: "stop" });
  ask("down", { ...about, type: "stop", side: "SELL" });
  // Same type and side as "up", so it takes that one's place on the screen. The next four differ
  // by ticket or grid number and all stay.
  ask("up again", { ...about, type: "stop" });
  ask("first", { action: "cancel", symbol: "XAUUSD", ticket: 11 });
  ask("second", { action: "cancel", symbol: "XAUUSD", ticket: 12 });
  ask("grid", { action: "grid_close", symbol: "XAUUSD", grid_id: 11 });
  ask("other grid", { action: "grid_close", symbol: "XAUUSD", grid_id: 12 });
  // Seven were asked and one was replaced: one is on the screen and five wait.
  expect(slips.waiting()).toHaveLength(5);
  clock.now += 1000;
  const shown: unknown[] = [];
  for (let slip = slips.shown(); slip; slip = slips.shown()) {
    shown.push(slip.request.preview?.confirm_token);
    slips.close(slip);
  }
  // The shown one first, then the waiting ones from newest to oldest.
  expect(shown).toEqual(["up again", "other grid", "grid", "second", "first", "down"]);
});

test("a change of another level is a question of its own; one that shares a level takes the older ones' place", () => {
  const { desk: slips, open } = desk();
  const ask = (confirm_token: string, levels: object) =>
    open({
      from: "rook",
      preview: { ...preview, confirm_token, about: { ...about, action: "modify", ticket: 7 }, ...levels },
    });
  // A level that a change leaves alone. It must not count as a level that two changes share.
  const stays = { from: 0, to: 0, stays: true };
  ask("stop", { sl: { from: 1.19, to: 1.205 }, tp: stays });
  ask("target", { sl: stays, tp: { from: 0, to: 1.22 } });
  // Shares the target with "target" and takes its place. "stop" touches the other level and stays.
  ask("other target", { sl: stays, tp: { from: 0, to: 1.23 } });
  const tokens = () => [slips.shown()!.request.preview!, ...slips.waiting()].map(({ confirm_token }) => confirm_token);
  expect(tokens()).toEqual(["stop", "other target"]);
  open({ from: "rook", preview: ofSymbol("EURUSD") });
  // The newest question goes to the front of the queue, right behind the slip that is being read.
  expect(tokens()).toEqual(["stop", "EURUSD", "other target"]);
  // Touches both levels and so takes the place of "stop" on the screen and of "other target" in
  // the queue.
  ask("both", { sl: { from: 1.19, to: 1.2 }, tp: { from: 0, to: 1.22 } });
  expect(tokens()).toEqual(["both", "EURUSD"]);
  // The AI has left out the stop that it had given by mistake.
  ask("target alone", { sl: stays, tp: { from: 0, to: 1.22 } });
  // One shared level is enough, though this change does less than "both" did.
  expect(tokens()).toEqual(["target alone", "EURUSD"]);
});

test("AI Chat's correction of a change waits behind it, and the older one names it", () => {
  const { desk: slips, open } = desk();
  const ask = (confirm_token: string, levels: object) =>
    open({
      ...ofChat,
      preview: { ...preview, confirm_token, about: { ...about, action: "modify", ticket: 7 }, ...levels },
    });
  const stays = { from: 1.19, to: 1.19, stays: true };
  // Takes the stop away, as its new level is 0, and sets a target. The next two changes each
  // correct one of these.
  const first = ask("both", { sl: { from: 1.19, to: 0 }, tp: { from: 0, to: 1.22 } });
  ask("stop", { sl: { from: 1.19, to: 1.2 }, tp: stays });
  ask("target", { sl: stays, tp: { from: 0, to: 1.22 } });
  // For the chat the older slip keeps the screen, so it has to point to the two that may have been
  // meant instead.
  expect([slips.shown(), slips.corrections(first).length]).toEqual([first, 2]);
  slips.close(first);
  // The remaining slips change different levels, so neither corrects the other.
  expect(slips.corrections(slips.shown()!)).toEqual([]);
});

test.each(["confirm", "decline"] as const)(
  "to %s an AI's newest slip withdraws those whose place it took",
  async (answer) => {
    const { desk: slips, open, gate } = desk();
    const ask = (confirm_token: string, side = "BUY") =>
      open({ from: "claude", preview: { ...preview, confirm_token, about: { ...about, side } } });
    ask("0.05");
    ask("sell", "SELL");
    ask("0.03");
    const last = ask("0.02");
    // A slip that took another's place isn't sent by a press until it counts as read, so the press
    // below needs this.
    last.markRead();
    if (answer === "confirm") void last.confirm();
    else await slips.decline(last);
    // The slip's own token reaches the list only by the decline and is filtered out. "sell" is
    // another question and must not be withdrawn.
    expect(gate.declined.filter((token) => token !== "0.02")).toEqual(["replaced 0.05", "replaced 0.03"]);
  },
);

test("a grid that its AI sends while another of the AI's questions stands there comes before it, so that it can be stopped", () => {
  const { desk: slips, open, tell } = desk();
  const grid = { ...preview, about: { ...about, action: "grid" } };
  const asking = open({ from: "ai", preview: ofSymbol("EURUSD") });
  open({ from: "ai", preview: grid });
  // The report belongs to the grid that still waits behind the other question: its AI is sending
  // it without the user's yes.
  tell("a", 1);
  const sending = slips.shown()!;
  // It comes to the front while it is being sent, as only then can its user stop the rest of it.
  expect([sending.phase.at, sending.isUnread]).toEqual(["confirming", true]);
  slips.answered("a", sent as never);
  slips.close(sending);
  // The question that had to give way wasn't lost and comes back.
  expect(slips.shown()).toBe(asking);
});

test("questions that ran out while they waited aren't asked any more, but told in one slip", async () => {
  const { desk: slips, open, clock, gate } = desk();
  const first = open({ preview, from: "manager" });
  open({ preview: ofSymbol("gold"), from: "analyst" });
  open({ preview: ofSymbol("oil"), from: "trader" });
  // All three run out together, the shown one as well as those behind it.
  clock.now += 300_000;
  slips.close(first);
  const told = slips.shown()!;
  const tokens = [told, ...slips.passed()].map(({ request }) => request.preview?.confirm_token);
  // The newest is shown as rejected and names the other, so its user learns of both with one slip.
  expect([tokens, told.phase.at]).toEqual([["oil", "gold"], "rejected"]);
  // Nobody has asked its user.
  await slips.decline(told);
  // The gate hears that the question's time was over and not that somebody said no.
  expect([gate.declined, slips.shown()]).toEqual([["over oil"], undefined]);

  open({ preview: ofSymbol("silver"), from: "manager" });
  clock.now += 300_000;
  // The slip that ran out on the screen gives way to the new question, which names it.
  open({ preview, from: "analyst" });
  expect(slips.passed().map(({ request }) => request.preview?.confirm_token)).toEqual(["silver"]);
});

test("the chat's next order comes after the one that was sent: as made before it, or as run out", async () => {
  const { desk: slips, open, asked, clock } = desk();
  const ofChat = (symbol: string) => open({ ofChat: true, from: "chat", preview: ofSymbol(symbol) });
  const first = ofChat("gold");
  ofChat("silver");
  ofChat("oil");
  void first.confirm();
  asked[0].answer(sent);
  await vi.waitFor(() => expect(first.phase.at).toBe("done"));
  slips.close(first);
  const next = slips.shown()!;
  // "silver" was prepared before "gold" went out, so its figures may have changed and it says so.
  expect([next.request.preview?.confirm_token, next.isOvertaken]).toEqual(["silver", true]);
  clock.now += 300_000;
  slips.close(next);
  // "oil" has run out while it waited. It is still shown, but no longer as something that can be
  // answered.
  expect([slips.shown()?.request.preview?.confirm_token, slips.shown()?.isUnderWay]).toEqual(["oil", false]);
});

test("a no withdraws an AI's token; putting its slip away does not", async () => {
  const { desk: slips, open, gate } = desk();
  // Closing leaves the token usable, so the gate must hear nothing.
  slips.close(open({ preview }));
  expect(gate.declined).toEqual([]);
  await slips.decline(open({ preview }));
  expect([gate.declined, slips.shown()]).toEqual([["a"], undefined]);
});

test("an AI's order whose terminal has left stays that account's, and closing its slip withdraws the token", async () => {
  // Another account is active from the start, so the slip's account can come only from its own
  // preview.
  const { desk: slips, open, gate } = desk({ active: "Real:2" });
  const slip = open({ preview });
  slips.follow({ ...around, active: "Real:2", accounts: [account("Real:1", false), account("Real:2")] });
  expect([slip.phase.at, slip.account]).toEqual(["rejected", "Real:1"]);
  await slips.decline(slip);
  // Two messages for one token: "cut" as the terminal leaves and "over" as the user puts away the
  // rejected slip. Neither is a plain no.
  expect([gate.declined, slips.shown()]).toEqual([["cut a", "over a"], undefined]);
});

test("putting away a slip whose position has changed is no no, but to one that ran out it is", async () => {
  const { desk: slips, open, gate, clock } = desk();
  // The second argument says that the position has changed. The gate then gets "over" instead of
  // the user's no.
  await slips.decline(open({ preview }), true);
  const late = open({ preview });
  clock.now += 300_000;
  // Here the user answers a question that had been put to them, so it counts as a plain no
  // although its time is up.
  await slips.decline(late);
  expect(gate.declined).toEqual(["over a", "a"]);
});

test("after a no that came too late the slip stays, and tells what came of the order", async () => {
  const { desk: slips, open, gate } = desk();
  const slip = open({ preview });
  // The gate answers the decline with "has left": the order is out and the slip can't simply go.
  gate.hasLeft = true;
  await slips.decline(slip);
  // That the token is spent was known already and says nothing of the outcome, so the slip goes on
  // waiting.
  slips.answered("a", USED as never);
  expect(slips.shown()?.phase.at).toBe("confirming");
  slips.answered("a", sent as never);
  expect(slip.phase.at).toBe("done");
});

test("the chat's orders wait for one another; one put aside comes back until it is answered", async () => {
  const { desk: slips, open, gate } = desk();
  const ofChat = (confirm_token: string) =>
    open({ ofChat: true, from: "chat", preview: { ...preview, confirm_token } });
  const shownToken = () => slips.shown()?.request.preview?.confirm_token;
  const first = ofChat("gold");
  open({ ofChat: true, from: "chat", preview: ofSymbol("silver") });
  expect(shownToken()).toBe("gold");
  // For a slip of the chat this puts it aside instead of ending it, and lets the next one up.
  await slips.leave(first);
  expect([shownToken(), slips.isAside("gold")]).toEqual(["silver", true]);
  await slips.decline(slips.shown()!);
  // A decline is an end: "silver" isn't kept aside, and its token is withdrawn.
  expect([slips.shown(), slips.isAside("silver"), gate.declined]).toEqual([undefined, false, ["silver"]]);

  slips.showAgain("gold");
  expect(slips.shown()).toBe(first);
  await slips.leave(first);
  // What its slip has said holds, also once the terminal is back.
  slips.follow({ ...around, accounts: [account("Real:1", false)] });
  slips.follow(around);
  // No slip aside has this token, so the call does nothing.
  slips.showAgain("0.01");
  // The account came back online, but a slip that has said "rejected" doesn't become a question
  // again.
  expect(first.phase.at).toBe("rejected");
  await slips.leave(first);
  // Leaving a rejected slip ends it: it isn't put aside a second time.
  expect([slips.isAside("gold"), gate.declined]).toEqual([false, ["silver", "cut gold", "over gold"]]);

  // Another of the same kind may be wanted beside it.
  await slips.leave(ofChat("one"));
  // The same subject again, yet the one aside isn't replaced, because the new preview doesn't name
  // it in `instead_of`.
  ofChat("one more");
  expect([slips.isAside("one"), shownToken()]).toEqual([true, "one more"]);
});

test("an order of the chat that was put aside stays there when the page is loaded anew", async () => {
  const { desk: before, open: openBefore } = desk();
  const onAside = vi.fn();
  await before.leave(openBefore({ ofChat: true, from: "chat", preview, onAside }));
  expect(onAside).toHaveBeenCalledOnce();
  // A second desk stands for the page after loading: it shares nothing with the first and knows
  // only what `open` tells it.
  const { desk: slips, open } = desk();
  open({ ofChat: true, from: "chat", preview, aside: true });
  // With `aside` the slip goes straight to the side without taking the screen.
  expect([slips.shown(), slips.isAside(preview.confirm_token)]).toEqual([undefined, true]);
});

/**
 * The two senders stand above the tables below, which read them while the module loads. Test
 * bodies further up may use them too, as those run afterwards.
 */
const ofAi = { from: "claude" };
const ofChat = { from: "chat", ofChat: true };
/**
 * The lots stand in the order text, so two previews with other lots differ there; `more` adds or
 * overrides fields.
 */
const lots = (volume: number, more = {}) => ({ ...preview, order: `BUY MARKET ${volume} XAUUSD`, ...more });

// "waits" means that the new slip queues behind the one being read, "instead" that it replaces it.
// For the chat, only a preview that names the old token in `instead_of` replaces it; for another
// AI, the same subject is enough.
test.each([
  ["the chat's second part", ofChat, lots(0.07), "waits"],
  ["the chat's with another stop", ofChat, lots(0.01, { sl: 1990 }), "waits"],
  ["the chat's very same order", ofChat, lots(0.01, { instead_of: ["a"] }), "instead"],
  ["the chat's that the gate tells apart", ofChat, lots(0.01), "waits"],
  ["another symbol", ofAi, ofSymbol("EURUSD"), "waits"],
  ["a close", ofAi, { ...preview, about: { ...about, action: "close", ticket: 7 } }, "waits"],
  ["the same with other lots", ofAi, lots(0.2), "instead"],
] as const)("behind or instead of the slip that its user reads: %s", async (_, ai, next, comes) => {
  const { desk: slips, open, asked, clock } = desk();
  const first = open({ ...ai, preview: lots(0.01) });
  clock.now += 8000;
  open({ ...ai, preview: { ...next, confirm_token: "b" } });
  clock.now += 8000;
  // The press comes right after the change. If the old slip is still there, it is sent; if a new
  // one stands in its place, nothing may go out, as its user had read something else.
  void slips.shown()!.confirm();
  expect(asked.map(({ args }) => args.confirm_token)).toEqual(comes === "waits" ? ["a"] : []);
  expect([slips.shown() === first, slips.waiting().length]).toEqual(comes === "waits" ? [true, 1] : [false, 0]);
  if (comes === "waits") return;
  // Once the new slip counts as read, the same press sends its token.
  slips.shown()!.markRead();
  void slips.shown()!.confirm();
  expect(asked.map(({ args }) => args.confirm_token)).toEqual(["b"]);
});

test.each([ofAi, ofChat])("closes of different positions of one symbol are each asked about: %j", (ai) => {
  const { desk: slips, open } = desk();
  const close = (confirm_token: string, ...tickets: number[]) => {
    const held = tickets.map((ticket) => ({ ticket, side: "BUY", volume: 0.01 }));
    const about = { action: "close_many", symbol: "EURUSD" };
    // Subject and order text are alike in all three, so the tickets in `held` alone tell the
    // closes apart.
    return open({ ...ai, preview: { ...preview, about, confirm_token, order: "CLOSE 2 positions: EURUSD", held } });
  };
  const first = close("a", 1, 2);
  close("b", 3, 4);
  // The same tickets as "b", so it takes that one's place, while "a" concerns other positions and
  // isn't touched.
  close("c", 3, 4);
  expect([slips.shown(), slips.corrections(first)]).toEqual([first, []]);
  expect(slips.waiting().map(({ confirm_token }) => confirm_token)).toEqual(["c"]);
});

test("who was about to put away what came of their order doesn't send the AI's next one with that press", async () => {
  const { desk: slips, open, asked } = desk();
  const own = open({ preview });
  void own.confirm();
  asked[0].answer(sent);
  await vi.waitFor(() => expect(own.phase.at).toBe("done"));
  // Opened while the outcome stands there, where the user's hand may already be on its way to
  // close it.
  const next = open({ ...ofAi, preview: ofSymbol("EURUSD") });
  // The new slip has the screen but refuses a press until it was read.
  expect([slips.shown(), next.mustBeRead]).toEqual([next, true]);
});

test("no AI's slip comes over what somebody is writing, or has open to act on", async () => {
  const { desk: slips, open, hand } = desk();
  let ends = () => {};
  // As long as this promise is open, the user is writing or has something open.
  hand.busy = new Promise((resolve) => {
    ends = resolve;
  });
  open({ preview, from: "one" });
  open({ preview: ofSymbol("oil"), from: "chat", ofChat: true });
  // Both questions are held back, so nothing is shown. The form of the user's own opens all the
  // same; it has no `from`.
  expect([slips.shown(), open().request.from]).toEqual([undefined, undefined]);
  slips.close(slips.shown()!);
  // Only now may a held question come up; closing the form before didn't bring one.
  ends();
  await hand.busy;
  expect(slips.shown()?.request.from).toBe("one");
});

test("what came of an order comes back over nothing that its user has open, unless that is the next order", async () => {
  const { desk: slips, open, asked, hand } = desk();
  const cancelling = { ...preview, about: { action: "grid_close_all", symbol: "XAUUSD" } } as const;
  // In the first round nothing follows, in the second the user opens their next order while the
  // outcome is held back.
  for (const [i, isNext] of [false, true].entries()) {
    const slip = open({ preview: { ...cancelling, confirm_token: `${i}` } });
    const pressed = slip.confirm();
    asked.at(-1)!.answer({ ok: false, error: "no answer", fate: "unknown" });
    await pressed;
    slips.close(slip);
    let ends = () => {};
    hand.busy = new Promise((resolve) => {
      ends = resolve;
    });
    // The outcome arrives while the user is busy, so it must not cover what they have open.
    slips.answered(`${i}`, sent as never);
    expect(slips.shown()).toBeUndefined();
    const next = isNext ? open({ preview }) : undefined;
    // The next order takes the outcome along in `passed`; without one, the outcome goes on
    // waiting.
    expect([slips.shown(), slips.passed()]).toEqual([next, next ? [slip] : []]);
    ends();
    await hand.busy;
    // Cleared, so that the second round's first slip opens unhindered.
    hand.busy = undefined;
    expect(slips.shown()).toBe(next ?? slip);
    slips.close(slips.shown()!);
  }
});

test.each(["while it waited", "while it stood there"])(
  "what an AI's slip asks about has closed %s: it goes, and its AI hears why",
  async (when) => {
    const { desk: slips, open, gate, hand } = desk();
    let ends = () => {};
    // In the other case nothing holds the slip back. `ends` then stays the empty function, and
    // `hand.busy` is undefined when awaited.
    if (when === "while it waited") {
      hand.busy = new Promise((resolve) => {
        ends = resolve;
      });
    }
    open({ ...ofAi, preview: { ...preview, about: { ...about, action: "modify", ticket: 7 } } });
    // Counts the question whether it is on the screen or held back.
    expect(slips.asked()).toHaveLength(1);
    await slips.withdrawGone("a");
    // The reason "gone" tells the AI that its question lost its object, not that the user refused.
    expect([slips.asked(), gate.declined]).toEqual([[], ["gone a"]]);
    ends();
    await hand.busy;
    expect(slips.shown()).toBeUndefined();
  },
);

test("what the chat had prepared before its user stopped it waits behind its step", async () => {
  const { desk: slips, open, clock, hand } = desk();
  const onClose = vi.fn();
  const ofChat = (symbol: string, expires_in_s = 300) =>
    open({ ofChat: true, from: "chat", preview: { ...ofSymbol(symbol), expires_in_s }, onClose });
  const first = ofChat("buy");
  ofChat("sell");
  // Lives ten seconds, so it has run out when the clock moves by twenty, while the other two are
  // still valid.
  ofChat("over", 10);
  let rest = () => {};
  hand.onWay = new Promise((resolve) => {
    rest = resolve;
  });
  await slips.leave(first);
  clock.now += 20_000;
  // Comes before the hand rests, so "sell" is put aside without having been shown.
  slips.putChatAside();
  rest();
  await hand.onWay;
  expect([slips.shown(), slips.isAside("sell"), slips.isAside("over")]).toEqual([undefined, true, false]);
  // Only "over" has really ended. The two that lie aside can still be answered, so their `onClose`
  // must wait.
  expect(onClose).toHaveBeenCalledOnce();
  slips.showAgain("sell");
  expect(slips.shown()?.request.preview?.confirm_token).toBe("sell");
});

test("what the chat had prepared before its user's next message, which may take it back, waits behind its step", async () => {
  const { desk: slips, open, hand } = desk();
  const ofTalk = (symbol: string) => open({ ...ofChat, talk: 1, preview: ofSymbol(symbol) });
  let rest = () => {};
  const type = () => {
    hand.busy = new Promise((resolve) => {
      rest = resolve;
    });
  };
  const stop = async () => {
    rest();
    await hand.busy;
    hand.busy = undefined;
  };
  // Sets the conversation that the user reads; slips of this talk may open by themselves.
  slips.readTalk(1);
  type();
  ofTalk("buy");
  // The user sends a message while "buy" is still held back. It may contradict the order, so the
  // slip goes aside and doesn't open when the hand is free.
  slips.chatAsked();
  await stop();
  expect([slips.shown(), slips.isAside("buy")]).toEqual([undefined, true]);
  // What its user has open stays, and tells of their message.
  const read = ofTalk("sell");
  expect(read.isWrittenSince).toBe(false);
  // The same message with a slip already on the screen: the slip isn't taken away, but is marked
  // as older than the message.
  slips.chatAsked();
  expect([slips.shown(), read.isWrittenSince]).toEqual([read, true]);
  await slips.decline(read);

  // They pressed Enter while it was still at work: nothing that it prepares before it has their text opens by itself.
  type();
  ofTalk("before");
  // From here until the next `chatAsked`, whatever the chat prepares goes aside, including
  // "after", which comes when the user is no longer busy.
  slips.chatInterrupted();
  await stop();
  ofTalk("after");
  expect([slips.shown(), slips.isAside("before"), slips.isAside("after")]).toEqual([undefined, true, true]);
  // The chat now has the user's text, so slips open by themselves again.
  slips.chatAsked();
  expect(ofTalk("meant").request.preview?.confirm_token).toBe("meant");
});

test("what the chat prepares in a conversation that its user has left stays there, and goes with it", async () => {
  const { desk: slips, open, gate, hand } = desk();
  const inTalk = (talk: number, symbol: string) => open({ ...ofChat, talk, preview: ofSymbol(symbol) });
  const shownToken = () => slips.shown()?.request.preview?.confirm_token;
  let rest = () => {};
  hand.busy = new Promise((resolve) => {
    rest = resolve;
  });
  slips.readTalk(1);
  inTalk(1, "held back");
  // The user moves to another conversation while "held back" still waits for their hand.
  slips.readTalk(2);
  rest();
  await hand.busy;
  hand.busy = undefined;
  // Arrives for a conversation that is no longer read and goes aside at once.
  inTalk(1, "late");
  expect([shownToken(), slips.isAside("held back"), slips.isAside("late")]).toEqual([undefined, true, true]);
  expect(slips.asideIn(1).map((each) => each.confirm_token)).toEqual(["held back", "late"]);

  inTalk(2, "meant");
  expect(shownToken()).toBe("meant");
  // Leaving a conversation also takes the slip on the screen aside.
  slips.readTalk(3);
  expect([shownToken(), slips.isAside("meant")]).toEqual([undefined, true]);
  slips.readTalk(2);
  slips.showAgain("meant");
  // The gate takes no earlier preview of the very same order any more, wherever that was asked for.
  open({ ...ofChat, talk: 1, preview: { ...ofSymbol("meant"), confirm_token: "again", instead_of: ["meant"] } });
  // The new preview names "meant" in `instead_of` and replaces it, though it comes from talk 1 and
  // the user reads talk 2.
  expect(shownToken()).toBe("again");

  slips.shown()!.markRead();
  void slips.shown()!.confirm();
  // Emptied, so that only what the withdrawal itself declines is compared.
  gate.declined = [];
  await slips.withdrawTalk(1);
  expect(gate.declined.toSorted()).toEqual(["over held back", "over late"]);
  // "again" also belongs to talk 1, but its order is on its way and can't be withdrawn with the
  // conversation.
  expect([slips.isAside("late"), slips.shown()?.phase.at]).toEqual([false, "confirming"]);
});

test("what the chat prepares once more takes the place of the one that waits aside, wherever its user reads", async () => {
  const { desk: slips, open, gate } = desk();
  const grid = { ...preview, about: { ...about, action: "grid" } };
  const ask = (talk: number, confirm_token: string, ...instead_of: string[]) =>
    open({ ...ofChat, talk, preview: { ...grid, confirm_token, instead_of } });
  // The tokens that lie aside in talk 1 and in talk 2.
  const waiting = () => [1, 2].map((talk) => slips.asideIn(talk).map(({ confirm_token }) => confirm_token));
  slips.readTalk(2);
  ask(1, "first");
  ask(1, "second", "first");
  expect([slips.shown(), waiting()]).toEqual([undefined, [["second"], []]]);
  // Prepared in the conversation being read, it opens on the screen and removes the one that lay
  // aside in the other.
  const last = ask(2, "third", "second");
  expect([last.request.preview?.confirm_token, waiting()]).toEqual(["third", [[], []]]);
  await slips.decline(last);
  // The chain is followed to its start: a no to "third" also withdraws "second" and, behind that,
  // "first".
  expect([slips.shown(), gate.declined]).toEqual([undefined, ["third", "replaced first", "replaced second"]]);
});

test.each<[string, Partial<SlipSurroundings>]>([
  ["the mode changes", { mode: "DRY_RUN" }],
  ["its terminal leaves", { accounts: [account("Real:1", false)] }],
])("a slip that waits aside ends once %s, and its step in the chat hears of that", async (_, now) => {
  const { desk: slips, open } = desk();
  const onClose = vi.fn();
  // Putting it aside must not run `onClose`; the single call comes from the change below.
  await slips.leave(open({ ...ofChat, preview, onClose }));
  slips.follow({ ...around, ...now });
  expect(onClose).toHaveBeenCalledOnce();
});

test("a slip that waits aside ends with its time, unless its user looks at it", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { desk: slips, open, clock } = desk();
  const onClose = vi.fn();
  // Talk 2 is being read, so both slips of talk 1 go aside without being shown.
  slips.readTalk(2);
  for (const symbol of ["left", "read"]) open({ ...ofChat, talk: 1, preview: ofSymbol(symbol), onClose });
  slips.showAgain("read");
  // The clock and the fake timers must move together: the timers make the desk look, and the clock
  // tells it that the time is over.
  clock.now += 300_000;
  await vi.advanceTimersByTimeAsync(300_000);
  // Both have run out, but the one on the screen isn't taken from under its reader's eyes.
  expect([slips.isUnanswered("left"), slips.shown()?.request.preview?.confirm_token]).toEqual([false, "read"]);
  expect(onClose).toHaveBeenCalledOnce();
});

test("the chat hears that a slip's time is over while that still waits behind what its user has open", async () => {
  vi.useFakeTimers();
  const heard = vi.fn();
  // The event by which the chat hears that an offer is over.
  const stop = listen("zuv:offer-closed", heard);
  onTestFinished(() => {
    vi.useRealTimers();
    stop();
  });
  const { desk: slips, open, clock, hand } = desk();
  // Never settles, so the slip can't reach the screen during this test.
  hand.busy = new Promise(() => {});
  open({ ...ofChat, preview });
  expect([slips.shown(), slips.isUnanswered("a")]).toEqual([undefined, true]);
  clock.now += 300_000;
  await vi.advanceTimersByTimeAsync(300_000);
  // The end is announced once, although the slip was never shown.
  expect([slips.shown(), slips.isUnanswered("a"), heard.mock.calls.length]).toEqual([undefined, false, 1]);
});

// The number counts the corrections. Symbol and side must be the same; lots and order type may
// differ.
test.each([
  ["other lots", lots(0.05), 1],
  ["a limit order in its place", { ...lots(0.05), about: { ...about, type: "limit" } }, 1],
  ["the other side", { ...lots(0.05), about: { ...about, side: "SELL" } }, 0],
  ["another symbol", ofSymbol("EURUSD"), 0],
])("a slip tells what its AI may have meant instead: %s", (_, next, n) => {
  const { desk: slips, open } = desk();
  const first = open({ ...ofChat, preview: lots(0.5) });
  open({ ...ofChat, preview: { ...next, confirm_token: "b" } });
  expect([slips.shown(), slips.corrections(first).length]).toEqual([first, n]);
});

test("an AI's order that hung and was closed meanwhile brings no slip back", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { desk: slips, open, asked, gate, clock } = desk();
  const onClose = vi.fn();
  const slip = open({ preview, from: "robot", onClose });
  // The no comes too late: the robot's order has left, so the slip waits for its outcome.
  gate.hasLeft = true;
  await slips.decline(slip);
  // Long enough on its way to be put away before the outcome is known.
  clock.now += 3000;
  slips.close(slip);
  slips.answered("a", UNKNOWN as never);
  expect(slips.shown()).toBeUndefined();
  // The desk looks for the lost order after a while, and only what it finds decides whether the
  // slip comes back.
  await vi.advanceTimersByTimeAsync(10_000);
  // One answer fits every call: there are neither positions nor waiting orders, so nothing is left
  // to tell.
  for (const { answer } of asked) answer({ ok: true, data: { positions: [], orders: [] } });
  await vi.advanceTimersByTimeAsync(0);
  expect(slips.shown()).toBeUndefined();
  // The one call is from the close above; the look afterwards doesn't end the slip a second time.
  expect(onClose).toHaveBeenCalledOnce();
});
