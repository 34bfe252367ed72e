/*
 * Drives the polling queries through real observers while each tool call hangs until a test
 * answers it by its index in `calls`. `asker` pairs an observer with the last `Shown`, which
 * `nextShown` carries from one look to the next, so the tests see what a person would see after
 * switches, failures and refreshes. Time is faked throughout, so a test must pass time for polls
 * and answers to take effect.
 */
import { focusManager, QueryObserver } from "@tanstack/react-query";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { IpcResult } from "../../../shared/result.ts";
import { callTool } from "./call-tool.ts";
import { nextShown, polling, type Question, queries, refresh, type Shown } from "./questions.ts";

interface Call {
  name: string;
  args: Record<string, unknown>;
  answer(result: IpcResult): void;
  fail(error: Error): void;
}

/** A page whose calls wait until the test answers them. */
const calls = vi.hoisted(() => {
  const calls: Call[] = [];
  const tool = (name: string, args: Call["args"]) =>
    new Promise((answer, fail) => calls.push({ name, args, answer, fail }));
  // Hoisted code runs before the imports, so the globals are in place when the imported modules
  // load.
  vi.stubGlobal("window", {});
  vi.stubGlobal("zuv", { tool });
  return calls;
});

const A: Question = { name: "get_positions", args: "{}", account: "one" };
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const answer = (call: number, data: unknown) => {
  calls[call].answer({ ok: true, data });
  // The millisecond lets the promises settle and the observers' batched notices go out, which wait
  // for a timer.
  return pass(1);
};
const refuse = (call: number, error: string) => {
  calls[call].answer({ ok: false, error });
  return pass(1);
};

const stops: (() => void)[] = [];

/** What the hook does, without React. */
function asker(first: Question, intervalMs = 1000, enabled = true) {
  let question = first;
  let shown: Shown | undefined;
  const observer = new QueryObserver(queries, polling(question, intervalMs, enabled));
  const drawn = vi.fn();
  const stop = observer.subscribe(drawn);
  stops.push(stop);
  return {
    drawn,
    stop,
    ask(next: Question) {
      question = next;
      observer.setOptions(polling(next, intervalMs, true));
    },
    look() {
      const reply = observer.getCurrentResult().data;
      // `shown` moves on in `look` alone: an answer that no look has seen can't be kept as the
      // earlier one.
      shown = nextShown(shown, question, reply);
      return { data: shown?.data, of: shown?.of, error: reply?.error };
    },
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  // Emptied in place, because the hoisted `tool` pushes into this very array.
  calls.length = 0;
});
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  queries.clear();
  vi.useRealTimers();
});

test("an unchanged answer draws nothing, and keeps unchanged rows when others change", async () => {
  const { look, drawn } = asker(A);
  await answer(0, [{ id: 1 }, { id: 2, profit: 5 }]);
  const first = look().data as object[];
  await pass(1000);
  await answer(1, [{ id: 1 }, { id: 2, profit: 5 }]);
  // Identity is tested, not likeness: the second answer is a new, equal array, yet the first one
  // is still handed out.
  expect(look().data).toBe(first);
  expect(drawn).toHaveBeenCalledTimes(1);
  await pass(1000);
  await answer(2, [{ id: 1 }, { id: 2, profit: 6 }]);
  const [row, changed] = look().data as object[];
  expect(row).toBe(first[0]);
  expect(changed).toEqual({ id: 2, profit: 6 });
});

test("money of another account is never kept: not before the switch's answer, not from a late one", async () => {
  const { look, ask } = asker(A, 0);
  await answer(0, { equity: 100 });
  expect(look().data).toEqual({ equity: 100 });
  // Call 1 is now on its way for account one and is answered after the switch, when call 2 belongs
  // to account two.
  refresh(A);
  await pass(1);
  ask({ ...A, account: "two" });
  expect(look().data).toBeUndefined();
  expect(calls.map(({ args }) => args.account)).toEqual(["one", "one", "two"]);
  await answer(1, { equity: 101 });
  await refuse(2, "away");
  expect(look()).toMatchObject({ data: undefined, error: "away" });
  // Nor is the first account's old money shown when the user comes back to it.
  ask(A);
  expect(look().data).toBeUndefined();
});

test("other arguments of the same account keep the old data until their own good answer", async () => {
  const { look, ask } = asker(A, 0);
  const gold = { ...A, args: '{"symbol":"XAUUSD"}' };
  await answer(0, [1]);
  // Makes `[1]` the shown answer; without it there would be nothing to keep when the next question
  // is refused.
  look();
  ask(gold);
  await refuse(1, "busy");
  expect(look()).toEqual({ data: [1], of: A, error: "busy" });
  refresh(gold);
  await pass(1);
  await answer(2, [2]);
  expect(look()).toEqual({ data: [2], of: gold, error: undefined });
});

test("a failure keeps the last good data, stays until the next answer, and is soon asked again, but not at once", async () => {
  const { look } = asker(A, 60_000);
  await refuse(0, "not ready");
  // After 4,001 ms nothing has been asked again, after 5,001 ms it has, long before the 60,000 ms
  // poll.
  await pass(4000);
  expect(calls).toHaveLength(1);
  await pass(1000);
  expect(look().error).toBe("not ready");
  await answer(1, [1]);
  const { data } = look();
  await pass(60_000);
  calls[2].fail(new Error("channel closed"));
  await pass(5001);
  expect(look()).toMatchObject({ data: [1], error: "channel closed" });
  await answer(3, [1]);
  expect(look().error).toBeUndefined();
  expect(look().data).toBe(data);
});

test("an answer that lacks candles is soon asked again, until it is whole", async () => {
  asker(A, 300_000);
  // Each incomplete answer brings a new call within ten seconds, despite the interval of 300,000
  // ms; the whole one brings none in 299 seconds.
  for (const call of [0, 1]) {
    await answer(call, { unread_symbols: ["XAUUSD"] });
    await pass(10_000);
  }
  await answer(2, {});
  await pass(299_000);
  expect(calls).toHaveLength(3);
});

test("never two polls at once, none while hidden, one as soon as the window shows again", async () => {
  const { stop } = asker(A);
  asker({ ...A, name: "get_events" }, 1000, false);
  await pass(5000);
  expect(calls).toHaveLength(1);
  await answer(0, 1);
  focusManager.setFocused(false);
  await pass(60_000);
  expect(calls).toHaveLength(1);
  focusManager.setFocused(true);
  await pass(1);
  await answer(1, 1);
  await pass(1000);
  await answer(2, 1);
  stop();
  await pass(5000);
  expect(calls).toHaveLength(3);
});

test("two who ask the same share each call", async () => {
  const one = asker(A, 1000);
  const other = asker({ ...A }, 1500);
  for (const call of [0, 1, 2, 3]) {
    expect(calls).toHaveLength(call + 1);
    await answer(call, [call]);
    await pass(1000);
  }
  expect(one.look().data).toEqual([3]);
  expect(other.look().data).toBe(one.look().data);
});

test("an answer that was on its way before a refresh doesn't count", async () => {
  const { look } = asker(A, 0);
  // Call 1 goes out while call 0 is still open; they are then answered in reverse order, and the
  // older one must not overwrite the newer.
  refresh(A);
  await pass(1);
  await answer(1, "after");
  await answer(0, "before");
  expect(look().data).toBe("after");
});

test("each send goes out once, and what a run of them changed is read once, whatever came of them", async () => {
  asker(A, 0);
  // `list_symbols` isn't among the answers that a trade outdates, so it must not be read again.
  asker({ ...A, name: "list_symbols" }, 0);
  await answer(0, []);
  await answer(1, []);
  void callTool("confirm_trade", { confirm_token: "a" });
  await answer(2, {});
  // Sent within 100 ms of the first answer, so it clears the timer for the read; the expectation
  // is attached before the failure, or the rejection would go unhandled.
  const lost = expect(callTool("confirm_trade", { confirm_token: "a" })).rejects.toThrow("gone");
  await pass(5000);
  calls[3].fail(new Error("gone"));
  await lost;
  await pass(60_000);
  expect(calls.slice(2).map(({ name }) => name)).toEqual(["confirm_trade", "confirm_trade", "get_positions"]);
});
