/*
 * Counts the plays of an alert sound on fake timers, with the tones mocked so that no audio is
 * needed.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { playAlertSound } from "./alert-sound.ts";
import { playTones } from "./tones.ts";

const silence = vi.fn();
vi.mock("./tones.ts", () => ({ playTones: vi.fn(() => silence) }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

// The three plays of "lonceng" start at 0, 1.4 and 2.8 seconds; a fourth would end at 4 × 1.4 =
// 5.6, past 5.
test.each([
  ["ding", 0, 1],
  ["lonceng", 5, 3],
  ["", 5, 0],
  ["constructor", 5, 0],
])("%j for %i seconds is played %i times", (key, seconds, plays) => {
  playAlertSound(key, seconds);
  vi.runAllTimers();
  expect(playTones).toHaveBeenCalledTimes(plays);
});

test("a stop ends what sounds and what would follow", () => {
  playAlertSound("alarm", 30)();
  vi.runAllTimers();
  expect(playTones).toHaveBeenCalledOnce();
  expect(silence).toHaveBeenCalledOnce();
});
