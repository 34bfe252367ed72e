/*
 * Drives the clock module with fake time, by hand. That module compares a reading with the one
 * before and keeps its state across both tests, so the order of the steps matters.
 */
import os from "node:os";
import { expect, test, vi } from "vitest";
import { clockSteps, sleepCount, steadyNow, stoodStill } from "./steady-clock.ts";

const HOUR = 3_600_000;

test("ages count on when the computer's clock is set back, and through its sleep", () => {
  vi.useFakeTimers();
  const start = steadyNow();
  const age = () => Math.round(steadyNow() - start);
  vi.advanceTimersByTime(2000);
  vi.setSystemTime(Date.now() - 7 * HOUR);
  // The gap is 2000 - 7 h while the ticks grew by 2000, so 7 h go into `ahead` and cancel the
  // setback.
  expect(age()).toBe(2000);
  vi.advanceTimersByTime(3000);
  expect(age()).toBe(5000);
  // Asleep, only the time of day goes on.
  vi.setSystemTime(Date.now() + HOUR);
  expect(age()).toBe(HOUR + 5000);
  // A virtual machine that stood still looks like a clock that is set forward.
  const sleeps = sleepCount();
  const running = os.uptime();
  vi.spyOn(os, "uptime").mockReturnValue(running);
  vi.setSystemTime(Date.now() + HOUR);
  expect([age(), sleepCount() - sleeps, clockSteps()]).toEqual([2 * HOUR + 5000, 1, [-7 * HOUR, HOUR]]);
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("what is read right after the program stood still may be as old as that; what comes later isn't", () => {
  vi.useFakeTimers();
  steadyNow();
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return Math.round(stoodStill());
  };
  // Gets past the moment of 1000 ms that the jump back to real time may have started.
  after(1500);
  // 1500 is below the limit of 2000; 8000 is above it and is still told 900 ms later, but not
  // after 1100.
  expect([1500, 8000, 900, 200].map(after)).toEqual([0, 8000, 8000, 0]);
  vi.useRealTimers();
});
