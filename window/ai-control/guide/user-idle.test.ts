/*
 * Checks on a fake clock that userBusy heeds a press of the user's own, and lets go of it after a
 * while.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { isPressHeld } from "../../base/state/held-presses.ts";
import { whyNotTaken } from "../../base/state/untaken-presses.ts";
import { userBusy } from "./user-idle.ts";

test("whoever trades or closes at one press is busy until their hand has rested, and an AI's press keeps nobody busy", () => {
  vi.useFakeTimers();
  vi.stubGlobal("document", { querySelector: () => null });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
  whyNotTaken(() => isPressHeld("account"));
  expect(userBusy()).toBeUndefined();
  isPressHeld("account");
  // 4 seconds after the press is still within ON_WAY_MS, which is 5; the next 2 make it 6.
  vi.advanceTimersByTime(4000);
  expect(userBusy()).toBeInstanceOf(Promise);
  vi.advanceTimersByTime(2000);
  expect(userBusy()).toBeUndefined();
});
