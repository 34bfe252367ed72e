/*
 * Checks how long `Pipe` waits for answers, with fake timers and two in-memory streams in place of
 * the browser's pipes.
 */
import type { ChildProcess } from "node:child_process";
import { PassThrough } from "node:stream";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Pipe } from "./pipe.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a browser that starts slowly is waited for, and that is told; one that runs has to answer in time", async () => {
  const slow = vi.fn();
  const answers = new PassThrough();
  const pipe = new Pipe({ stdio: [null, null, null, new PassThrough(), answers] } as unknown as ChildProcess, { slow });
  const first = pipe.send("Page.enable");
  // Never answered: once `starting` is false, its next tick rejects it, after 70 s in all, so it
  // needs a handler.
  void pipe.send("Runtime.enable").catch(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  // Two calls wait, but only the oldest reports: six times, not twelve.
  expect(slow.mock.calls.flat()).toEqual([10_000, 20_000, 30_000, 40_000, 50_000, 60_000]);
  answers.write('{"id":1,"result":"here"}\0');
  expect(await first).toBe("here");

  pipe.starting = false;
  // The expectation is attached before the clock moves, so the rejection finds a handler.
  const hung = expect(pipe.send("Page.reload")).rejects.toThrow("Page.reload: no answer within 10000 ms");
  await vi.advanceTimersByTimeAsync(10_000);
  await hung;
});
