/*
 * Moves the system clock apart from the timers, as sleep does, to check when `Power` tells of it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Power } from "./power.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("notices that the computer has slept, and isn't misled by a busy minute", () => {
  const power = new Power();
  const told: string[] = [];
  power.on("sleep", () => told.push("sleep"));
  power.on("wake", () => told.push("wake"));
  vi.advanceTimersByTime(60_000);
  // The next tick sees a gap of 12 s, below the limit of 20 s; the hour further down exceeds it.
  vi.setSystemTime(Date.now() + 10_000);
  vi.advanceTimersByTime(4000);
  expect(told).toEqual([]);
  vi.setSystemTime(Date.now() + 3600_000);
  vi.advanceTimersByTime(2000);
  expect(told).toEqual(["sleep", "wake"]);
  power.stop();
});
