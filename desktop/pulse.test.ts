/*
 * Checks with fake timers that `watchPulse` reports changes only, and nothing after its end.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { watchPulse } from "./pulse.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("tells once when the page stops answering and once when it answers again", async () => {
  let answers = true;
  const told: boolean[] = [];
  const ask = async () => {
    if (!answers) throw new Error("no answer");
  };
  const end = watchPulse(ask, (hung) => told.push(hung));
  // Answers come at once, so 20 s hold four beats, one every 5 s; none of them changes the state.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toEqual([]);
  answers = false;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toEqual([true]);
  answers = true;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toEqual([true, false]);
  // The page fails again, but `end` has cleared the timer, so no beat is left to notice it.
  answers = false;
  end();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toEqual([true, false]);
});
