/*
 * Checks which work of a scheduled task stands undone after its AI's tool calls, and when its user
 * is told. Each call is first recorded in an `AiActivity`, and the step that this returns goes
 * with the call into `RefusedWork`. From there `of` lists what stands, `untold` gives what is to
 * be told now, and `look` settles what was waiting by its token. All tests use task 7, and those
 * that compare words set the language first, as the expected lines are Indonesian.
 */
import { expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { AiActivity, type AiCallRecord } from "./activity.ts";
import { RefusedWork } from "./refused-work.ts";

/**
 * `text` is the answer of a call that worked, as an object, and is `CLOSED` when left out. A
 * failed call ignores it.
 */
type Called = [tool: string, ok: boolean, args?: AiCallRecord["args"], text?: object];

/**
 * The 7 here is an order's number, which one expected line shows as "tiket 7". It has nothing to
 * do with task 7.
 */
const CLOSED = { executed: true, mode: "LIVE", result: { order: 7 } };
const CLOSE = "preview_close_position";

// Each row holds a name, the calls in order and the lines that must stand after them. A success
// clears only an earlier refusal of the same work: closing ticket 2 leaves the refusal for ticket
// 1, and moving a stop doesn't stand for a close. The match needs neither the same tool nor the
// same volume: a refused BUY of 0.02 by `quick_order` is cleared by a BUY of 0.01 by
// `place_bracket_order`, while the SELL and the conditional order stay. A call that worked can
// still leave a line, when its answer has `left_out`.
test.each<[string, Called[], string[]]>([
  ["a refused close", [["close_all_now", false]], ["Tidak ditutup: semua posisi. Market closed"]],
  [
    "one that went at the second try",
    [
      ["close_all_now", false],
      ["close_all_now", true],
    ],
    [],
  ],
  [
    "one of two positions",
    [
      [CLOSE, false, { ticket: 1 }],
      [CLOSE, true, { ticket: 2 }, { confirm_token: "b" }],
      ["confirm_trade", true, { confirm_token: "b" }, CLOSED],
    ],
    ["Tidak dilakukan: Menyiapkan penutupan posisi. Market closed"],
  ],
  [
    "one that could be prepared, but not sent",
    [
      [CLOSE, true, { ticket: 1 }, { confirm_token: "a" }],
      ["confirm_trade", false, { confirm_token: "a" }],
      [CLOSE, true, { ticket: 1 }, { confirm_token: "b" }],
    ],
    ["Tidak dilakukan: Mengirim order yang disiapkan. Market closed"],
  ],
  [
    "one that left its user's own positions open",
    [["close_all_now", true, {}, { executed: false, mode: "LIVE", positions: 0, left_out: 2 }]],
    ["Tidak ditutup: semua posisi. Dilewati, bukan milik asisten: 2"],
  ],
  [
    "one that closed all but these",
    [["close_all_now", true, {}, { ...CLOSED, left_out: 1 }]],
    ["Ditutup sebagian: semua posisi. tiket 7, Dilewati, bukan milik asisten: 1"],
  ],
  [
    "one of several positions that left one of these out",
    [
      ["preview_close_positions", true, { tickets: [1, 2] }, { confirm_token: "a", left_out: 1 }],
      ["confirm_trade", true, { confirm_token: "a" }, CLOSED],
    ],
    ["Menyiapkan penutupan posisi. Dilewati, bukan milik asisten: 1"],
  ],
  [
    "a sale and a conditional order that a purchase followed",
    [
      ["place_bracket_order", false, { symbol: "XAUUSD", side: "SELL", volume: 0.05 }],
      ["set_conditional_order", false, { symbol: "XAUUSD", side: "BUY" }],
      ["quick_order", false, { symbol: "XAUUSD", side: "BUY", volume: 0.02 }],
      ["place_bracket_order", true, { symbol: "XAUUSD", side: "BUY", volume: 0.01 }],
    ],
    [
      "Tidak dilakukan: Mengirim SELL 0,05 XAUUSD. Market closed",
      "Tidak dilakukan: Memasang order bersyarat XAUUSD. Market closed",
    ],
  ],
  [
    "a close of a position whose stop was moved then",
    [
      [CLOSE, false, { ticket: 1 }],
      ["preview_modify_position", true, { ticket: 1, sl: 2340 }, { confirm_token: "a" }],
      ["confirm_trade", true, { confirm_token: "a" }, CLOSED],
    ],
    ["Tidak dilakukan: Menyiapkan penutupan posisi. Market closed"],
  ],
  ["a refused read", [["get_candles", false]], []],
])("what stands refused after %s", (_, calls, told) => {
  setLang("id");
  const [log, work] = [new AiActivity(), new RefusedWork()];
  work.begin(7);
  for (const each of calls) call(log, work, each);
  expect(work.of(7)).toEqual(told);
});

// Both calls work and both answers name an account, which the log is given a shorter name for.
// That name in a step's words must not be taken for a reason why something was left undone.
test("a preview that worked is no refusal where its step names one of several accounts", () => {
  const [log, work] = [new AiActivity(() => "50012345"), new RefusedWork()];
  call(log, work, ["preview_order", true, { symbol: "XAUUSD" }, { account: "50012345@Demo", confirm_token: "a" }]);
  call(log, work, ["place_bracket_order", true, { symbol: "XAUUSD" }, { ...CLOSED, account: "50012345@Demo" }]);
  expect(work.of(7)).toEqual([]);
});

/**
 * Records the call before passing it on, because `called` needs the step that `record` returns.
 * `now` serves as the time of both.
 */
function call(log: AiActivity, work: RefusedWork, [tool, ok, args = {}, answer = CLOSED]: Called, now = 1) {
  const record = { source: "terminal", tool, args, ok, text: ok ? JSON.stringify(answer) : "Market closed", at: now };
  work.called(7, record, log.record(record), now);
}

test("its user is told of a refusal once the AI has done or paused its work, unless that made it good", () => {
  setLang("id");
  const [log, work] = [new AiActivity(), new RefusedWork()];
  const told = (isAtWork: boolean, now: number) => work.untold(() => isAtWork, now).map(({ refused }) => refused);
  call(log, work, ["close_all_now", false]);
  // Nothing is told yet: the AI is still at work, and its last call was only 1 ms ago.
  expect(told(true, 2)).toEqual([]);
  call(log, work, ["close_all_now", true]);
  expect(told(false, 3)).toEqual([]);
  call(log, work, ["close_all_now", false]);
  // The AI still counts as at work, but its last call was at 1, so almost 70 seconds of quiet pass
  // for a pause. The next line shows that the same refusal isn't told twice.
  expect(told(true, 70_000)).toEqual(["Tidak ditutup: semua posisi. Market closed"]);
  expect(told(false, 70_001)).toEqual([]);
  const stopped = { source: "terminal", tool: "close_all_now", args: {}, ok: false, text: "", at: 1 };
  // A call refused because the task itself was stopped leaves nothing to tell, even with the AI no
  // longer at work.
  work.called(7, { ...stopped, why: [because("task_stopped", { number: 7 })] }, log.record(stopped), 1);
  expect(told(false, 70_002)).toEqual([]);
});

test("what was left to the slip stands undone until its user has sent it", () => {
  setLang("id");
  const [log, work] = [new AiActivity(), new RefusedWork()];
  const preview = { confirm_token: "a", about: { action: "close", side: "BUY", symbol: "XAUUSD" }, positions: 1 };
  const refused = { source: "terminal", tool: "close_all_now", args: {}, ok: false, text: "", at: 1 };
  // This reason leaves the close to the slip. The preview that follows brings token "a", by which
  // `offered` finds the task again.
  work.called(7, { ...refused, why: [because("terminal_prepares")] }, log.record(refused), 1);
  call(log, work, ["preview_close_positions", true, { tickets: [1] }, preview]);
  expect(work.offered("a")).toBe(7);
  // One line stands for both calls, and its words now come from the preview's `about` and
  // `positions` instead of "semua posisi".
  expect(work.of(7)).toEqual(["Tidak ditutup: BUY XAUUSD (1 posisi). Hanya disiapkan di slip, belum dikirim"]);
  // Without an outcome for the token, `look` changes nothing. `untold` stays silent too, though
  // the AI is no longer at work, since the slip has been offered.
  expect([work.look(() => undefined), work.untold(() => false, 2)]).toEqual([[], []]);
  const data = { ...CLOSED, mode: "LIVE" } as ConfirmResult;
  // `look` returns the tasks whose list has changed. It has to run before `of`, which the order
  // within the array ensures.
  expect([work.look(() => ({ ok: true, data })), work.of(7)]).toEqual([[7], []]);
});

test("an order that its AI has only prepared is told once that has ended its work, unless it may have been sent", () => {
  setLang("id");
  const [log, work] = [new AiActivity(), new RefusedWork()];
  const told = (isAtWork: boolean, now: number) => work.untold(() => isAtWork, now).map(({ refused }) => refused);
  const prepared = ["Menyiapkan BUY 0,01 XAUUSD. Hanya disiapkan, belum dikirim"];
  const args = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  call(log, work, ["preview_order", true, args, { confirm_token: "a" }]);
  // Unlike a refusal, a prepared order isn't told after a mere pause: 70 seconds of quiet change
  // nothing while the AI is at work.
  expect([told(true, 70_000), work.of(7)]).toEqual([[], []]);
  // The order of the two matters: only once `untold` has found the work ended does `of` list the
  // prepared order.
  expect([told(false, 70_001), work.of(7)]).toEqual([prepared, prepared]);
  const data = { ...CLOSED, mode: "LIVE" } as ConfirmResult;
  expect([work.look(() => ({ ok: true, data })), work.of(7)]).toEqual([[7], []]);
  call(log, work, ["preview_order", true, args, { confirm_token: "b" }]);
  const lost = {
    source: "terminal",
    tool: "place_bracket_order",
    args,
    ok: false,
    text: "",
    fate: "unknown",
    at: 1,
  } as const;
  // With its fate unknown, this order may have gone out. So neither the failed call nor the
  // preview "b" with the same arguments may be called undone.
  work.called(7, lost, log.record(lost), 1);
  expect([told(false, 70_002), work.of(7)]).toEqual([[], []]);
});
