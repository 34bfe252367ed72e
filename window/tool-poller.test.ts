/*
 * Drives a ToolPoller through a made-up page in which nothing happens by itself: a call stays open
 * until the test answers it, and time passes only by `tick()`. Each request is added to `calls`,
 * so an index there tells which request is being answered, and a length tells how many were sent.
 * The tests answer, then compare `poller.state()`, often by identity, because an unchanged state
 * must stay the same object.
 */
import { expect, test } from "vitest";
import type { IpcResult } from "../shared/result.ts";
import { type PollerOutside, ToolPoller, type ToolRequest } from "./tool-poller.ts";

const A: ToolRequest = { name: "get_positions", args: "{}", account: "one" };
const B: ToolRequest = { ...A, account: "two" };

/** A page whose calls wait until the test answers them, and whose timer ticks when the test says so. */
function makePage() {
  // In the order of asking, and never emptied: `calls[1]` is the second request even after the
  // first was answered.
  const calls: { args: Record<string, unknown>; answer(result: IpcResult): Promise<void>; fail(error: Error): void }[] =
    [];
  const timers = new Set<() => void>();
  const watchers = new Set<() => void>();
  let visible = true;
  const page: PollerOutside = {
    call: (_name, args) =>
      new Promise((resolve, reject) => {
        const answer = async (result: IpcResult) => {
          // Resolving alone isn't enough: the poller takes the answer in later microtasks.
          // `setImmediate` runs after those, so the state is up to date once `answer` has been
          // awaited.
          resolve(result);
          await new Promise(setImmediate);
        };
        calls.push({ args, answer, fail: reject });
      }),
    every: (_ms, tick) => {
      timers.add(tick);
      return () => timers.delete(tick);
    },
    visible: () => visible,
    onVisibility: (listener) => {
      watchers.add(listener);
      return () => watchers.delete(listener);
    },
  };
  return {
    page,
    calls,
    tick: () => [...timers].forEach((run) => void run()),
    show: (next: boolean) => {
      // Set before the watchers run, because the poller's listener reads `visible()` again.
      visible = next;
      for (const watcher of watchers) watcher();
    },
  };
}

test("an unchanged answer draws nothing, and keeps unchanged rows when others change", async () => {
  const { page, calls, tick } = makePage();
  const poller = new ToolPoller(page);
  let drawn = 0;
  poller.start(A, 1000);
  // Subscribed after `start`, whose change from no account to "one" would otherwise count as a
  // drawing.
  poller.subscribe(() => (drawn += 1));
  await calls[0].answer({ ok: true, data: [{ id: 1 }, { id: 2, profit: 5 }] });
  const first = poller.state();
  tick();
  await calls[1].answer({ ok: true, data: [{ id: 1 }, { id: 2, profit: 5 }] });
  expect(poller.state()).toBe(first);
  expect(drawn).toBe(1);
  tick();
  await calls[2].answer({ ok: true, data: [{ id: 1 }, { id: 2, profit: 6 }] });
  const [row, changed] = poller.state().data as object[];
  expect(row).toBe((first.data as object[])[0]);
  expect(changed).toEqual({ id: 2, profit: 6 });
});

test("money of another account is never kept: not before the switch's answer, not from a late one", async () => {
  const { page, calls } = makePage();
  const poller = new ToolPoller(page);
  const stop = poller.start(A, 0);
  await calls[0].answer({ ok: true, data: { equity: 100 } });
  // A second request for A, still open when A is stopped. Numbers run on: start 1, this 2, the
  // stop 3, start of B 4. The answer to 2 is therefore dropped below, since the latest is 4.
  void poller.refresh(A);
  stop();
  poller.start(B, 0);
  expect(poller.state()).toMatchObject({ account: "two", data: undefined });
  expect(calls.map((call) => call.args.account)).toEqual(["one", "one", "two"]);
  await calls[1].answer({ ok: true, data: { equity: 101 } });
  expect(poller.state().data).toBeUndefined();
  await calls[2].answer({ ok: false, error: "away" });
  expect(poller.state()).toMatchObject({ data: undefined, error: "away" });
});

test("other arguments of the same account keep the old data until their own answer", async () => {
  const { page, calls } = makePage();
  const poller = new ToolPoller(page);
  const gold = { ...A, args: '{"symbol":"XAUUSD"}' };
  // Started and stopped at once. The stop raises the number past that of the open request, so its
  // answer is dropped although the account is the same.
  poller.start(A, 0)();
  await calls[0].answer({ ok: true, data: [1] });
  expect(poller.state().data).toBeUndefined();
  const stop = poller.start(A, 0);
  await calls[1].answer({ ok: true, data: [1] });
  stop();
  poller.start(gold, 0);
  // `of` still names A while gold's answer is awaited, which lets a reader tell that this data
  // belongs to the earlier question.
  expect(poller.state()).toMatchObject({ data: [1], of: A });
  await calls[2].answer({ ok: true, data: [1] });
  expect(poller.state().of).toBe(gold);
});

test("a failure keeps the last good data; so does a broken channel", async () => {
  const { page, calls, tick } = makePage();
  const poller = new ToolPoller(page);
  poller.start(A, 1000);
  await calls[0].answer({ ok: true, data: [1] });
  const { data } = poller.state();
  tick();
  await calls[1].answer({ ok: false, error: "busy" });
  expect(poller.state()).toMatchObject({ data: [1], error: "busy" });
  tick();
  // Rejects instead of answering; `refresh` catches it and turns it into a failed answer. Unlike
  // `answer`, this doesn't wait, hence the next line.
  calls[2].fail(new Error("channel closed"));
  await new Promise(setImmediate);
  expect(poller.state().error).toBe("channel closed");
  tick();
  await calls[3].answer({ ok: true, data: [1] });
  expect(poller.state().error).toBeUndefined();
  expect(poller.state().data).toBe(data);
});

test("never two polls at once, none while hidden, one as soon as the window shows again", async () => {
  const { page, calls, tick, show } = makePage();
  const poller = new ToolPoller(page);
  const stop = poller.start(A, 1000);
  // The first request is still open, so both ticks are skipped, not queued.
  tick();
  tick();
  expect(calls).toHaveLength(1);
  await calls[0].answer({ ok: true, data: 1 });
  show(false);
  tick();
  expect(calls).toHaveLength(1);
  show(true);
  expect(calls).toHaveLength(2);
  await calls[1].answer({ ok: true, data: 1 });
  tick();
  expect(calls).toHaveLength(3);
  await calls[2].answer({ ok: true, data: 1 });
  stop();
  // Stopping removed both the timer and the watcher, so neither a tick nor a shown window asks
  // again.
  tick();
  show(true);
  expect(calls).toHaveLength(3);
});
