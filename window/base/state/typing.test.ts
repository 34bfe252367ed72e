/*
 * Takes one wait through two spells of typing on a mocked clock.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { typing, typingEnds } from "./typing.ts";

test("what waits for the user's typing comes after the press that ended it, and after what they type next", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const comes = vi.fn();
  typing.set(true);
  void typingEnds()?.then(comes);
  typing.set(false);
  await vi.advanceTimersByTimeAsync(200);
  // The 500 ms after the first end aren't over, so the wait finds typing again and starts anew. No
  // key was pressed, so no pause ends it.
  typing.set(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(comes).not.toHaveBeenCalled();
  typing.set(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(comes).toHaveBeenCalledOnce();
});
